// The places that a viewer has shown, for "back" and "forward", also across documents.
#pragma once

#include "viewer/Viewers.h"

#include <optional>
#include <vector>

namespace QV::Viewer {

class CViewer;
class CViewerSnapshot;

/// A place on a page, and the point of the view where it is. Whatever happens to the layout, it goes back there.
struct Anchor {
    std::int32_t page = -1;
    /// In units of the page.
    qv_point place{};
    qv_point point{};
    bool operator==(const Anchor&) const = default;
};

struct HistoryItem {
    std::optional<Anchor> anchor{};
    std::int32_t page = -1;
    std::uint32_t rotation = 0;
    bool has_cover = false;
    bool is_horizontal = true;
    std::uint32_t columns = 1;
    double zoom = 1;
    ZoomMode zoom_mode = ZoomMode::Free;
    /// Another document; then nothing else counts.
    ISmartPtr<CViewerSnapshot> snapshot{};

    bool HasSameLayout(const HistoryItem& other) const;
    bool operator==(const HistoryItem& other) const;
};

class CHistory {
public:
    CHistory() = default;
    explicit CHistory(std::vector<HistoryItem> items, std::size_t position)
        : items_(std::move(items)),
          position_(position)
    {}

    bool IsEmpty() const { return items_.empty(); }
    std::size_t GetCount() const { return items_.size(); }
    std::size_t GetPosition() const { return position_; }
    bool CanGo(bool back) const { return back ? position_ != 0 : position_ + 1 < items_.size(); }
    const HistoryItem& GetNext(bool back) const { return items_[back ? position_ - 1 : position_ + 1]; }
    void Go(bool back) { back ? --position_ : ++position_; }

    /// A new place: what lay before it is forgotten, and so are the oldest items beyond the limit.
    void Add(HistoryItem item, std::size_t limit);
    /// The same place, seen from elsewhere.
    void Update(HistoryItem item);
    /// Another document comes next. One that came next before is forgotten.
    void LinkForward(CViewerSnapshot& next);
    /// The link to a document, which may lie on both sides of the present item: that on the side named counts first.
    /// Null without one.
    ISmartPtr<CViewerSnapshot> FindLink(const IDocumentProvider* document, bool back) const;
    bool LeadsBackTo(const CViewerSnapshot& snapshot) const;
    void Clear();

private:
    std::vector<HistoryItem> items_;
    std::size_t position_ = 0;
};

/// Its viewer empties it when it can't go back to it any more: two documents that were opened one from another would
/// keep each other open.
class CViewerSnapshot final : public CRefCounter<IViewerSnapshot> {
public:
    CViewerSnapshot(CViewer& viewer, const ISmartPtr<IDocumentProvider>& document, CHistory history, HistoryItem place)
        : viewer_(&viewer),
          document_(document),
          history_(std::move(history)),
          place_(std::move(place))
    {}
    ~CViewerSnapshot() override;

    ISmartPtr<IDocumentProvider> GetDocument() const override { return document_; }
    /// Null when it is of no use any more.
    CViewer* GetViewer() const { return viewer_; }
    const CHistory& GetHistory() const { return history_; }
    const HistoryItem& GetPlace() const { return place_; }
    void LinkForward(CViewerSnapshot& next) { history_.LinkForward(next); }
    /// Leads to another state of its document from now on.
    void Update(const CHistory& history, const HistoryItem& place)
    {
        history_ = history;
        place_ = place;
    }
    /// For the viewer.
    void Detach();

private:
    CViewer* viewer_;
    ISmartPtr<IDocumentProvider> document_;
    CHistory history_;
    HistoryItem place_;
};

} // namespace QV::Viewer
