// The two encodings of bytes as text.
#pragma once

#include "codecs/Filter.h"

namespace QV::Filters {

/// The first character that is neither a digit nor white space ends the data.
class CASCIIHexFilter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
};

/// Code 0x4005 for characters that have no place there; what came before them stays in the output.
class CASCII85Filter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters
