/*
 * Tracks whether the pointer is over a redaction mark and chooses the mark's appearance by it. A
 * mouse move tests the point and reports Changed only when the hot state flips. The next request
 * for the appearance then takes the rollover form instead of the normal one.
 */
#include "viewer/tools/controls/RedactionControl.h"

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/DocObject.h"
#include "viewer/ViewerInput.h"

namespace QV::Controls {

namespace Pointer = Viewer::Pointer;

bool CRedactionControl::IsOnMark(const qv_point& point) const
{
    // The areas of the mark are not in view coordinates, so the point goes back through the
    // inverse matrix first.
    const qv_point place = point.Transformed(GetMatrix().GetInverse());
    const std::optional<qv_quad_list> areas = mark_->GetQuadPoints();
    // Without quads the whole rectangle counts as the mark.
    if (!areas || areas->empty()) return GetWidgetRect().ContainsPoint(place);
    return std::ranges::any_of(*areas, [&](const qv_quad& area) { return Graphics::IsPointInQuad(area, place); });
}

InputResult CRedactionControl::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    if (Pointer::GetKind(flags) != Pointer::Move) return InputResult::Handled;
    const bool is_on_mark = IsOnMark(qv_point(x, y));
    // The exchange stores the new state and yields the old one, so moving about within the mark
    // asks for no repaint.
    return std::exchange(is_hot_, is_on_mark) != is_on_mark ? InputResult::Changed : InputResult::Handled;
}

ISmartPtr<PDF::IXOFormEx> CRedactionControl::GetAppearance() const
{
    const auto* object = QueryInterface<PDF::IDocObject>(mark_.Get());
    const PDF::AppearanceKind kind = is_hot_ ? PDF::AppearanceKind::Rollover : PDF::AppearanceKind::Normal;
    if (!object) return nullptr;
    return PDF::CXOForm::FromObject(PDF::CAnnotInfo(object->GetObject()).GetAppearance(GetWidgetRect(), kind).form);
}

} // namespace QV::Controls
