// The lines by which text is marked: the same while a user draws them and in the finished annotation.
#pragma once

#include "base/Geometry.h"
#include "pdf/core/AnnotationTypes.h"

namespace QV::PDF {

struct STextMarkLine {
    qv_point from, to;
    double width = 0;
};

/// For a piece of text whose upper corners come first, from left to right. `type` is that of an underline, a wave or a
/// line through the text, see `AnnotationType`.
STextMarkLine GetTextMarkLine(const qv_quad& text, std::uint32_t type);

} // namespace QV::PDF
