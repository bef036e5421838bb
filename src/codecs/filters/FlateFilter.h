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

enum class FlateState : std::uint8_t {
    Whole,
    /// All is there but the sum behind it, which most readers don't miss.
    WithoutSum,
    BrokenOff
};
/// The filter itself forgives damage, other readers may not.
FlateState CheckFlate(const StreamPtr& data);

} // namespace QV::Filters
