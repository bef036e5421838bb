#pragma once

#include "codecs/Filter.h"

namespace QV::Filters {

/// Black-and-white pages; black is 0. Damaged data end quietly with what could be read, which may be nothing.
///
/// "Width" and "Height" say which size is wanted; without them the page keeps its own.
class CJbig2Filter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters
