#include "viewer/tools/ToolLens.h"

namespace QV::Viewer {

qv_size CToolLens::GetPageLensSize() const
{
    return canvas_.GetRotation() % 180 == 0 ? size_ : qv_size(size_.height, size_.width);
}

/// Wholly on the page, so that small pages are magnified more.
void CToolLens::Place(const qv_point& center)
{
    const qv_rect area = GetPageArea();
    if (area.IsEmpty() || !controller_) return;
    const qv_size size = GetPageLensSize();
    const double pixel = GetPixel();
    magnification_ =
        std::max({magnification_, size.width * pixel / area.width, size.height * pixel / area.height, 1.0});
    rect_ = {0, 0, size.width * pixel / magnification_, size.height * pixel / magnification_};
    rect_.x = center.x - rect_.width / 2;
    rect_.y = center.y - rect_.height / 2;
    area.FitRectInside(rect_);
    rotation_ = canvas_.GetRotation();
}

bool CToolLens::HasPage()
{
    if (page_ < 0 && canvas_.HasPage(canvas_.GetCurrentPage())) {
        page_ = canvas_.GetCurrentPage();
        Place(GetPageArea().GetCenter());
    } else if (page_ >= 0 && rotation_ != canvas_.GetRotation()) {
        Place(rect_.GetCenter());
    }
    return page_ >= 0;
}

void CToolLens::SetPageIndex(std::int32_t page)
{
    CheckPage(page);
    if (page == page_) return;
    const ToolPtr hold(this);
    page_ = page;
    CenterLens(nullptr);
}

void CToolLens::SetMagnification(double factor)
{
    if (!(factor >= 1)) ThrowError(Error::InvalidParam);
    magnification_ = factor;
    RedrawOverlay();
}

void CToolLens::SetLensSize(std::int32_t width, std::int32_t height)
{
    if (width < 1 || height < 1) ThrowError(Error::InvalidParam);
    size_ = qv_size(width, height);
    if (!HasPage()) return;
    const qv_point center = rect_.GetCenter();
    CenterLens(&center);
}

void CToolLens::CenterLens(const qv_point* point)
{
    if (page_ < 0) ThrowError(Error::InvalidUse);
    const ToolPtr hold(this);
    Place(point ? *point : GetPageArea().GetCenter());
    RedrawOverlay();
    Announce(Placed);
}

PagePart CToolLens::GetPart()
{
    if (!controller_ || !HasPage()) ThrowError(Error::InvalidUse);
    return {page_, rect_.GetCenter(), magnification_ / GetPixel(), size_};
}

ISmartPtr<Graphics::IBitmapDataEx> CToolLens::CreateBitmap()
{
    return CreatePagePicture(canvas_, config_, controller_, GetPart());
}

void CToolLens::RenderTo(Graphics::IDrawingContext* context)
{
    if (!context) ThrowError(Error::InvalidParam);
    DrawPagePart(canvas_, config_, controller_, GetPart(), context);
}

bool CToolLens::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    qv_point point;
    const std::int32_t page = GetPageAt(x, y, point);
    if (page < 0) return false;
    if (page != page_ || tracker_.HitTest(qv_point(x, y)) == TrackerHit::None) {
        page_ = page;
        Place(point);
        if (Announce(Placed) == ToolAnswer::Gone) return true;
    }
    if (Announce(Begun) == ToolAnswer::Gone) return true;
    return BeginDrag(x, y, message, false);
}

bool CToolLens::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_busy_ = false;
    if (!tracker_.IsTracking()) return false;
    const bool moves = tracker_.IsMoving();
    tracker_.OnMouseEvent(x, y, message);
    const qv_rect rect = tracker_.GetRect();
    if (!rect.IsEmpty()) {
        const qv_size size = GetPageLensSize();
        if (!moves) magnification_ = std::min(size.width / rect.width, size.height / rect.height) * GetPixel();
        Place(rect.GetCenter());
    }
    RedrawOverlay();
    Announce(moves ? Moved : Placed);
    return true;
}

void CToolLens::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (HasPage() && canvas_.IsVisible(page_)) DrawFrame(context, rect_);
}

} // namespace QV::Viewer
