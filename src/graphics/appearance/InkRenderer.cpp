// Drawings by hand on drawing contexts.
#include "graphics/contexts/DrawingContext.h"
#include "platform/graphics/Ink.h"

namespace QV::Graphics {

namespace {

class CInkRenderer final : public IItemRenderer {
public:
    CInkRenderer(IDrawingContextEx& context, IInkImageEx& image) : context_(context), image_(image) {}

    void Draw(const qv_matrix& matrix) override
    {
        constexpr double points_per_inch = 72;
        Drawing::Target& target = context_.GetTarget();
        const std::uint32_t units_per_inch = image_.GetUnitsPerInch();
        if (units_per_inch == 0) return;
        const double scale = points_per_inch / units_per_inch;
        const Drawing::StateGuard guard(target);
        target.SetTransform(qv_matrix::Scaling(scale, scale) * matrix * target.GetTransform());
        target.GetState().is_aliased = false;
        qv_rect bounds;
        std::optional<Drawing::ClipGuard> clip;
        if (image_.GetBounds(bounds)) clip.emplace(target, *Drawing::Geometry::CreateRectangle(bounds));
        for (std::uint32_t index = 0; index < image_.GetStrokeCount(); ++index) DrawStroke(*image_.GetStroke(index));
    }

private:
    /// The pen keeps its shape, whatever the stroke's own transform does to its points.
    void DrawStroke(const IInkLineSegmentEx& stroke)
    {
        if (stroke.GetCount() < 2) return;
        const qv_matrix transform = stroke.GetTransform();
        Drawing::GeometryBuilder line;
        for (std::uint32_t index = 0; index < stroke.GetCount(); ++index) {
            const qv_point point = stroke.GetPoint(index).Transformed(transform);
            index == 0 ? line.MoveTo(point.x, point.y, false) : line.LineTo(point.x, point.y);
        }
        const CColorValue color = stroke.GetColor();
        Drawing::StrokeStyle pen;
        pen.start_cap = pen.end_cap = Drawing::Cap::Round;
        pen.join = Drawing::Join::Round;
        context_.GetTarget().DrawGeometry(
            *line.Finish(), *Drawing::Brush::CreateSolid(ToDrawingColor(color, color.ToRGBA().GetFloats()[3])),
            stroke.GetWidth(), pen);
    }

    IDrawingContextEx& context_;
    IInkImageEx& image_;
};

} // namespace

ItemRendererPtr CreateInkRenderer(IDrawingContextEx& context, IInkImageEx& image)
{
    return std::make_unique<CInkRenderer>(context, image);
}

} // namespace QV::Graphics
