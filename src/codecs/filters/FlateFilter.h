#pragma once

#include "codecs/Filter.h"
#include "system/ByteStream.h"

namespace QV::Filters {

/// Filters whose output may pass through the predictor stage.
class CPredictedFilter : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) final;

protected:
    /// Counts what it writes against the budget.
    virtual void Expand(const StreamPtr& input, IByteSink& output) = 0;
};

class CFlateFilter final : public CPredictedFilter {
public:
    void Encode(const StreamPtr& input, IStream& output) override;

private:
    void Expand(const StreamPtr& input, IByteSink& output) override;
};

} // namespace QV::Filters
