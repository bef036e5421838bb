/*
 * Turns a crop rectangle on one page into a picture. A press picks the page and starts a drag of
 * the frame; the release stores the tracker's rectangle as the area, or clears the area and
 * finishes when the drag was no more than a click. The host can set the same area by hand, and
 * both ways of getting the picture pass through one check of page, area, controller and size in
 * pixels.
 */
#include "viewer/tools/ToolSnapshot.h"

namespace QV::Viewer {

/// In inches on the screen: smaller ones are clicks.
constexpr double SmallestDiagonal = 0.2;

void CToolSnapshot::SetPageIndex(std::int32_t page)
{
    CheckPage(page);
    // The area is measured on its own page, so another page drops it, while setting the same page
    // again keeps it.
    if (std::exchange(page_, page) != page) area_ = {};
}

qv_rect CToolSnapshot::GetCropRect() const
{
    if (page_ < 0) ThrowError(Error::InvalidUse);
    return area_;
}

void CToolSnapshot::SetCropRect(const qv_rect& rect)
{
    if (page_ < 0) ThrowError(Error::InvalidUse);
    area_ = rect;
    GetPageArea().FitRectInside(area_);
    RedrawOverlay();
}

PagePart CToolSnapshot::GetPart() const
{
    if (page_ < 0 || area_.IsEmpty() || !controller_) ThrowError(Error::InvalidUse);
    // Pixels for one unit of the page. With 96 pixels per inch, zoom 2 and 72 units per inch it is
    // 2.67, and an area 100 units wide gives 267 pixels after rounding.
    const double scale = config_.GetResolution() * canvas_.GetZoom() / controller_->GetUnitsPerInch();
    qv_size size(std::floor(area_.width * scale + 0.5), std::floor(area_.height * scale + 0.5));
    if (size.width < 1 || size.height < 1) ThrowError(Error::InvalidUse);
    // A quarter turn lays the page's width along the picture's height, so 267 by 100 becomes 100
    // by 267.
    if (canvas_.GetRotation() % 180 != 0) std::swap(size.width, size.height);
    return {page_, area_.GetCenter(), scale, size};
}

ISmartPtr<Graphics::IBitmapDataEx> CToolSnapshot::CreateBitmap()
{
    return CreatePagePicture(canvas_, config_, controller_, GetPart());
}

void CToolSnapshot::RenderTo(Graphics::IDrawingContext* context)
{
    if (!context) ThrowError(Error::InvalidParam);
    DrawPagePart(canvas_, config_, controller_, GetPart(), context);
}

bool CToolSnapshot::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    if (page < 0) return false;
    // Must be decided before SetPageIndex overwrites page_, or a press on another page would look
    // like one on the present page.
    const bool creates = page != page_ || tracker_.HitTest(qv_point(x, y)) == TrackerHit::None;
    SetPageIndex(page);
    if (Announce(Begun) == ToolAnswer::Gone) return true;
    return BeginDrag(x, y, message, creates);
}

bool CToolSnapshot::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_busy_ = false;
    if (!tracker_.IsTracking()) return false;
    const qv_rect rect = tracker_.GetRect();
    tracker_.OnMouseEvent(x, y, message);
    tracker_.SetCreating(false);
    const double scale = GetViewMatrix(page_).GetMaxScale();
    // Beside the page's edge a drag leaves less than a pixel, which has no picture.
    const bool is_line = std::min(rect.width, rect.height) * scale < 1;
    // At 96 pixels per inch the limit is 19.2 pixels: a frame of 12 by 16 has a diagonal of 20 and
    // counts, one of 12 by 12 has about 17 and is a click.
    const bool is_click = is_line || rect.GetSize().GetLength() * scale <= SmallestDiagonal * config_.GetResolution();
    area_ = is_click ? qv_rect() : rect;
    RedrawOverlay();
    if (is_click)
        Finish();
    else
        Announce(AreaChosen);
    return true;
}

void CToolSnapshot::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (!canvas_.IsVisible(page_)) return;
    if (tracker_.IsTracking() || !area_.IsEmpty())
        DrawFrame(context, area_);
    else
        tracker_.Reset();
}

} // namespace QV::Viewer
