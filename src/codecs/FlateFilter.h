#pragma once

#include "codecs/Filter.h"

namespace QV::Filters {

/// Filters whose output may pass through the predictor stage.
class CPredictedFilter : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) final;

protected:
    virtual void Expand(const StreamPtr& input, IStream& output) = 0;
};

class CFlateFilter final : public CPredictedFilter {
public:
    void Encode(const StreamPtr& input, IStream& output) override;

private:
    void Expand(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters
