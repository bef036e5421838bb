/*
 * Keeps the shown places in one list with a cursor, `position_`, and joins the lists of several
 * documents through items that hold a snapshot. Adding a place or a link first cuts off what lies
 * after the cursor. A snapshot carries a history and a place for its document, and reports to its
 * viewer when it dies, unless it was detached before.
 */
#include "viewer/canvas/History.h"

#include "viewer/Viewer.h"

namespace QV::Viewer {

bool HistoryItem::HasSameLayout(const HistoryItem& other) const
{
    // A zoom that follows the view is the same one whatever it is.
    const bool has_same_zoom =
        zoom_mode == other.zoom_mode && (zoom_mode != ZoomMode::Free || IsSameZoom(zoom, other.zoom));
    return has_same_zoom && rotation == other.rotation && has_cover == other.has_cover &&
           is_horizontal == other.is_horizontal && columns == other.columns;
}

bool HistoryItem::operator==(const HistoryItem& other) const
{
    return anchor == other.anchor && page == other.page && snapshot == other.snapshot && HasSameLayout(other);
}

void CHistory::Add(HistoryItem item, std::size_t limit)
{
    if (!items_.empty()) {
        // An equal item returns before the cut, so the way forward survives.
        if (items_[position_] == item) return;
        items_.resize(position_ + 1);
    }
    limit = std::max<std::size_t>(limit, 1);
    // Leaves room for one more: with a limit of 3, A B C becomes B C, and then B C D.
    if (items_.size() >= limit) items_.erase(items_.begin(), items_.end() - std::ptrdiff_t(limit - 1));
    items_.push_back(std::move(item));
    position_ = items_.size() - 1;
}

void CHistory::Update(HistoryItem item)
{
    if (!items_.empty()) items_[position_] = std::move(item);
}

void CHistory::LinkForward(CViewerSnapshot& next)
{
    // The link to the document that was open may be the present item itself.
    if (!items_.empty() && position_ != 0 && items_[position_].snapshot) --position_;
    // The cursor stays, so the link becomes the next item forward: A B C at B turns into A B link.
    items_.resize(std::min(items_.size(), position_ + 1));
    items_.push_back({.snapshot = ISmartPtr<CViewerSnapshot>(&next)});
}

ISmartPtr<CViewerSnapshot> CHistory::FindLink(const IDocumentProvider* document, bool back) const
{
    ISmartPtr<CViewerSnapshot> other;
    for (std::size_t index = 0; index < items_.size(); ++index) {
        const ISmartPtr<CViewerSnapshot>& link = items_[index].snapshot;
        if (!link || link->GetDocument() != document) continue;
        // The present item counts as lying behind. With links at 1 and 3 and the cursor at 2, back
        // gives 1 and forward gives 3.
        if ((index <= position_) == back) return link;
        other = link;
    }
    return other;
}

bool CHistory::LeadsBackTo(const CViewerSnapshot& snapshot) const
{
    const auto end = items_.begin() + std::ptrdiff_t(std::min(position_, items_.size()));
    return std::any_of(items_.begin(), end, [&](const HistoryItem& item) { return item.snapshot == &snapshot; });
}

void CHistory::Clear()
{
    // Whoever goes with an item may come back here.
    const std::vector<HistoryItem> items = std::exchange(items_, {});
    // Runs before `items` is destroyed, so a call that comes back finds an empty list and a
    // matching cursor.
    position_ = 0;
}

CViewerSnapshot::~CViewerSnapshot()
{
    if (viewer_) viewer_->ForgetSnapshot(*this);
}

void CViewerSnapshot::Detach()
{
    viewer_ = nullptr;
    history_.Clear();
    place_.snapshot = nullptr;
}

} // namespace QV::Viewer
