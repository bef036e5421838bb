// Moves outlines on their way to another builder.
#pragma once

#include "base/Matrix.h"
#include "platform/text/GlyphBuilder.h"

namespace QV {

/// Passes everything on with its points mapped. Made on the stack; the target must outlive it. Without `pass_glyph` the
/// target doesn't hear where glyphs begin and end, so that several become one.
class CTransformGlyphBuilder final : public CRefCounter<IGlyphBuilder> {
public:
    CTransformGlyphBuilder(IGlyphBuilder& target, const qv_matrix& matrix, bool pass_glyph)
        : target_(target),
          matrix_(matrix),
          pass_glyph_(pass_glyph)
    {}

    void BeginGlyph(std::uint16_t glyph) override
    {
        if (pass_glyph_) target_.BeginGlyph(glyph);
    }
    void MoveTo(double x, double y) override
    {
        const qv_point point = Map(x, y);
        target_.MoveTo(point.x, point.y);
    }
    void LineTo(double x, double y) override
    {
        const qv_point point = Map(x, y);
        target_.LineTo(point.x, point.y);
    }
    void QuadTo(double control_x, double control_y, double x, double y) override
    {
        const qv_point control = Map(control_x, control_y), end = Map(x, y);
        target_.QuadTo(control.x, control.y, end.x, end.y);
    }
    void CubicTo(double x1, double y1, double x2, double y2, double x, double y) override
    {
        const qv_point first = Map(x1, y1), second = Map(x2, y2), end = Map(x, y);
        target_.CubicTo(first.x, first.y, second.x, second.y, end.x, end.y);
    }
    void ClosePath() override { target_.ClosePath(); }
    void EndGlyph() override
    {
        if (pass_glyph_) target_.EndGlyph();
    }

private:
    qv_point Map(double x, double y) const
    {
        qv_point point(x, y);
        matrix_.TransformPoint(point);
        return point;
    }

    IGlyphBuilder& target_;
    qv_matrix matrix_;
    bool pass_glyph_;
};

} // namespace QV
