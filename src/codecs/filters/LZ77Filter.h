#pragma once

#include "codecs/Filter.h"

namespace QV::Filters {

/// The text records of e-books. Not a PDF filter, so no name creates it. Code 0x4005, and no output, for damaged data.
class CLZ77Filter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters
