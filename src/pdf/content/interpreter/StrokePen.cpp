#include "pdf/content/interpreter/StrokePen.h"

namespace QV::PDF::Content {

Drawing::StrokeStyle MakeSolidPen(const StrokeState& stroke)
{
    static constexpr Drawing::Cap caps[] = {Drawing::Cap::Flat, Drawing::Cap::Round, Drawing::Cap::Square};
    static constexpr Drawing::Join joins[] = {Drawing::Join::Miter, Drawing::Join::Round, Drawing::Join::Bevel};
    Drawing::StrokeStyle style;
    style.start_cap = style.end_cap = style.dash_cap = caps[stroke.cap];
    style.join = joins[stroke.join];
    style.miter_limit = stroke.miter_limit;
    return style;
}

} // namespace QV::PDF::Content
