/*
 * Keeps the selected pages in rising order and tells the canvas when they change. All changes end
 * in Select, which raises the event only for a list that differs. It doesn't sort, so its callers
 * hand over ordered lists, which the binary search in IsSelected relies on.
 */
#include "viewer/canvas/Thumbs.h"

#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

void CViewerThumbs::Select(std::vector<std::int32_t> pages)
{
    if (pages == selection_) return;
    selection_ = std::move(pages);
    canvas_.RaiseEvent(EventCode::Selection);
}

void CViewerThumbs::SetMultiSelect(bool on)
{
    if (on == is_multi_select_) return;
    is_multi_select_ = on;
    ClearSelection();
}

std::int32_t CViewerThumbs::GetSelectedPage(std::uint32_t index) const
{
    if (index >= selection_.size()) ThrowError(Error::OutOfRange);
    return selection_[index];
}

bool CViewerThumbs::IsSelected(std::int32_t page) const
{
    return std::binary_search(selection_.begin(), selection_.end(), page);
}

void CViewerThumbs::SetSelected(std::int32_t page, bool on)
{
    if (page == -1) return Select({});
    if (!canvas_.HasPage(page)) ThrowError(Error::InvalidParam);
    if (IsSelected(page) == on) return;
    // Without multiple selection the list starts empty: selecting 5 while 3 is selected leaves 5
    // alone.
    std::vector<std::int32_t> pages;
    if (is_multi_select_) pages = selection_;
    if (on)
        pages.insert(std::lower_bound(pages.begin(), pages.end(), page), page);
    else
        std::erase(pages, page);
    Select(std::move(pages));
}

void CViewerThumbs::ClearSelection()
{
    anchor_ = -1;
    Select({});
}

void CViewerThumbs::Click(std::int32_t page, std::uint32_t modifiers)
{
    if (!canvas_.HasPage(page)) return;
    if (!is_multi_select_) modifiers = 0;
    // With the anchor at 7, a click on 4 selects 4 to 7. The anchor stays, so a following one on 9
    // selects 7 to 9.
    if (modifiers == Pointer::Shift && anchor_ != -1 && anchor_ != page) {
        std::vector<std::int32_t> pages;
        for (std::int32_t i = std::min(anchor_, page); i <= std::max(anchor_, page); ++i) pages.push_back(i);
        return Select(std::move(pages));
    }
    anchor_ = page;
    if (modifiers == Pointer::Control)
        SetSelected(page, !IsSelected(page));
    else
        Select({page});
}

} // namespace QV::Viewer
