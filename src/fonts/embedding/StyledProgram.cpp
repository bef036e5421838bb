#include "fonts/embedding/StyledProgram.h"

#include "pdf/content/interpreter/GlyphOutlines.h"

namespace QV::PDF {

void CStyledProgram::GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width) const
{
    const Drawing::GeometryPtr outline = Content::MakeGlyphOutline(program_, glyph, width, style_ & FontStyle::Bold);
    const double slant = style_ & FontStyle::Italic ? FontStyle::Slant : 0;
    const qv_matrix matrix = outline->GetMatrix() * qv_matrix(1, 0, slant, 1, 0, 0);
    const auto* next = outline->GetPath().points.data();
    const auto take = [&] {
        qv_point point(next->x, next->y);
        ++next;
        matrix.TransformPoint(point);
        return point;
    };
    builder.BeginGlyph(glyph);
    for (const Drawing::Verb verb : outline->GetPath().verbs) {
        if (verb == Drawing::Verb::Close) {
            builder.ClosePath();
            continue;
        }
        const qv_point point = take();
        if (verb == Drawing::Verb::LineTo) {
            builder.LineTo(point.x, point.y);
        } else if (verb == Drawing::Verb::CubicTo) {
            const qv_point second = take(), end = take();
            builder.CubicTo(point.x, point.y, second.x, second.y, end.x, end.y);
        } else {
            builder.MoveTo(point.x, point.y);
        }
    }
    builder.EndGlyph();
}

} // namespace QV::PDF
