#include "pdf/annots/shapes/SquareAndCircle.h"

namespace QV::PDF {

CSquareOrCircle::CSquareOrCircle(IDictionary* dictionary)
    : CInsetAnnot(dictionary),
      is_circle_(GetObject().GetNameValue("Subtype") == GetAnnotTypeName(AnnotationType::Circle))
{}

std::optional<SDrawnBox> CSquareOrCircle::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    const std::optional<qv_rect> rect = GetRect();
    if (kind != AppearanceKind::Normal || !rect || rect->IsEmpty()) return {};
    const double reach = SetShapePen(builder, GetObject(), false);
    qv_rect inner = GetMargins().GetInner(*rect);
    inner.Deflate(reach, reach);
    const double radius = CloudyBorder::GetRadius(GetObject());
    qv_rect box = *rect;
    box.InflateXY(radius, radius);
    if (is_circle_) {
        radius > 0 ? builder.AddCloudEllipse(inner, radius) : builder.AddEllipse(inner);
    } else if (radius > 0) {
        const qv_point corners[] = {inner.GetTopLeft(), inner.GetTopRight(), inner.GetBottomRight(), inner.GetOrigin()};
        builder.AddCloudPolygon(corners, radius);
    } else {
        builder.GetGraphics().AddRectangle(inner);
    }
    builder.PaintPath();
    return SDrawnBox{box, {}};
}

} // namespace QV::PDF
