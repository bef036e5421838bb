#include "pdf/annots/marks/TextMarkLines.h"

namespace QV::PDF {

/// On the way from the upper to the lower corner.
STextMarkLine GetTextMarkLine(const qv_quad& text, std::uint32_t type)
{
    const double share = type == AnnotationType::StrikeOut ? 0.5725 : type == AnnotationType::Squiggly ? 0.96 : 0.91;
    const double height = std::max((text.p2 - text.p0).GetLength(), (text.p3 - text.p1).GetLength());
    return {text.p0 + (text.p2 - text.p0) * share, text.p1 + (text.p3 - text.p1) * share, height / 16};
}

} // namespace QV::PDF
