#pragma once

#include "codecs/Filter.h"

namespace QV::Filters {

/// Data that break off give what they have.
class CRunLengthFilter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
    /// Encodes the whole input, whatever its position.
    void Encode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters
