/*
 * Places and draws rectangles and ellipses, with plain or cloudy outlines. The margins in `RD` lie
 * between the annotation's rectangle and the shape, and both setters check that they leave some
 * space inside. `Draw` takes rectangle and margins from the dictionary, insets the shape by them
 * and by the reach of the pen, and answers a box with room for the bumps of a cloud.
 */
#include "pdf/annots/SquareAndCircle.h"

namespace QV::PDF {

// The base must be set up first, since `GetObject` belongs to it. A subtype other than that of
// circles counts as a square.
CSquareOrCircle::CSquareOrCircle(IDictionary* dictionary)
    : CCloudyShape(dictionary),
      is_circle_(GetObject().GetNameValue("Subtype") == GetAnnotTypeName(AnnotationType::Circle))
{}

void CSquareOrCircle::SetRect(const qv_rect& rect)
{
    double left, top, right, bottom;
    GetRectDifferences(left, top, right, bottom);
    // Margins that just fill the rectangle are refused too: 5 and 5 don't fit into a width of 10.
    // Written as a negation so that a NaN fails as well.
    if (!(left + right < rect.width && bottom + top < rect.height)) ThrowError(Error::InvalidParam);
    CCloudyShape::SetRect(rect);
}

void CSquareOrCircle::GetRectDifferences(double& left, double& top, double& right, double& bottom) const
{
    const IArray* margins = GetObject().GetArray("RD");
    // A missing array, a short one or an entry that is no number gives 0 for that side.
    const auto get = [&](std::uint32_t index) {
        const INumeric* number = margins && index < margins->GetCount() ? margins->GetNumeric(index) : nullptr;
        return number ? number->GetValue() : 0;
    };
    // The file's order is left, bottom, right, top, unlike that of the parameters.
    left = get(0), bottom = get(1), right = get(2), top = get(3);
}

void CSquareOrCircle::SetRectDifferences(double left, double top, double right, double bottom)
{
    // Without a place the rectangle is empty, and not even margins of 0 fit, so this throws until
    // `SetRect` was called.
    const qv_rect rect = GetRect().value_or(qv_rect());
    const bool fits =
        left >= 0 && top >= 0 && right >= 0 && bottom >= 0 && left + right < rect.width && top + bottom < rect.height;
    if (!fits) ThrowError(Error::InvalidParam);
    double old_left, old_top, old_right, old_bottom;
    GetRectDifferences(old_left, old_top, old_right, old_bottom);
    if (std::tie(left, top, right, bottom) == std::tie(old_left, old_top, old_right, old_bottom)) return;
    const double margins[] = {left, bottom, right, top};
    GetObject().Set("RD", MakeNumberArray(GetFactory(), margins));
}

std::optional<SDrawnBox> CSquareOrCircle::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    const std::optional<qv_rect> rect = GetRect();
    if (kind != AppearanceKind::Normal || !rect || rect->IsEmpty()) return {};
    const double reach = SetShapePen(builder, GetObject(), false);
    double left, top, right, bottom;
    GetRectDifferences(left, top, right, bottom);
    // A rectangle of 100 by 50 at the origin, with margins left 5, bottom 2, right 5 and top 3,
    // leaves 90 by 45 at (5, 2). The step below takes `reach` off each side, so that the width of
    // the line stays within the margins.
    qv_rect inner(rect->x + left, rect->y + bottom, rect->width - left - right, rect->height - bottom - top);
    inner.Deflate(reach, reach);
    const double radius = CloudyBorder::GetRadius(GetObject());
    qv_rect box = *rect;
    // Bumps go beyond the shape, so the box grows by their radius on each side; with a radius of 0
    // it stays the annotation's rectangle.
    box.InflateXY(radius, radius);
    if (is_circle_) {
        radius > 0 ? builder.AddCloudEllipse(inner, radius) : builder.AddEllipse(inner);
    } else if (radius > 0) {
        // Goes round the shape from the upper left corner, with the origin as the lower left one;
        // another order would cross the outline.
        const qv_point corners[] = {inner.GetTopLeft(), inner.GetTopRight(), inner.GetBottomRight(), inner.GetOrigin()};
        builder.AddCloudPolygon(corners, radius);
    } else {
        builder.GetGraphics().AddRectangle(inner);
    }
    builder.PaintPath();
    return SDrawnBox{box, {}};
}

} // namespace QV::PDF
