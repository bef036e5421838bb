#include "graphics/appearance/controls/Controls.h"
#include "pdf/forms/Fields.h"
#include "platform/documents/SearchProvider.h"
#include "viewer/Viewer.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

/// While it lives, no place enters the history.
class CCanvas::SilentHistory {
public:
    explicit SilentHistory(CCanvas& canvas) : canvas_(canvas), was_silent_(canvas.is_history_silent_)
    {
        canvas.is_history_silent_ = true;
    }
    ~SilentHistory() { canvas_.is_history_silent_ = was_silent_; }
    SilentHistory(const SilentHistory&) = delete;
    SilentHistory& operator=(const SilentHistory&) = delete;

private:
    CCanvas& canvas_;
    const bool was_silent_;
};

bool CCanvas::ChangePage(std::int32_t page, bool can_refuse)
{
    if (page == page_) return true;
    const std::uint64_t change = change_;
    if (can_refuse) {
        SetPageEvent request(page);
        if (SendEvent(request)) return false;
        if (change != change_) return page_ == page;
    }
    const std::int32_t before = std::exchange(page_, page);
    // Each line has a zoom of its own there.
    const bool fits_line = layout_.GetOptions().mode == ViewMode::SingleFitted && page >= 0;
    if (fits_line && !IsSameZoom(GetFittingZoom(zoom_mode_), zoom_)) {
        // Who goes there says himself which place it is.
        const SilentHistory silent(*this);
        Relayout(false);
    }
    PageEvent event(EventCode::CurrentPage, before, page);
    SendEvent(event);
    return page_ == page;
}

bool CCanvas::SetCurrentPage(std::int32_t page)
{
    const auto hold = Hold();
    return HasPage(page) && ChangePage(page, true);
}

/// The corner of the view where a page's own upper left corner shows.
qv_point CCanvas::GetLeadingCorner(bool with_margins) const
{
    const LayoutOptions& options = layout_.GetOptions();
    const double dx = with_margins ? std::min(options.gap, options.margin_x) : 0;
    const double dy = with_margins ? std::min(options.gap, options.margin_y) : 0;
    const bool is_right = rotation_ == 90 || rotation_ == 180;
    const bool is_below = rotation_ == 180 || rotation_ == 270;
    return {is_right ? dx - view_width_ : -dx, is_below ? dy - view_height_ : -dy};
}

void CCanvas::GoToPagePoint(std::int32_t page, const qv_point& point)
{
    const auto hold = Hold();
    if (!SetCurrentPage(page)) return;
    qv_matrix matrix;
    GetPageDisplayMatrix(page, matrix);
    const qv_point corner = point.Transformed(matrix) + GetLeadingCorner(true);
    Jump(std::trunc(corner.x), std::trunc(corner.y));
}

void CCanvas::Jump(double x, double y)
{
    anchor_.reset();
    ScrollTo(std::max(x, 0.0), std::max(y, 0.0), Move::Jump);
}

void CCanvas::ShowRect(std::int32_t page, const qv_rect& rect, bool if_needed, bool fit)
{
    if (fit) return GoToView({.page = page, .rect = rect, .fits_rect = true});
    const auto hold = Hold();
    const bool was_current = page == page_;
    if (!SetCurrentPage(page)) return;
    qv_matrix matrix;
    GetPageDisplayMatrix(page, matrix);
    qv_rect place = rect;
    place.Transform(matrix);
    const qv_rect view(scroll_x_, scroll_y_, view_width_, view_height_);
    const bool is_shown = layout_.GetOptions().IsContinuous() || was_current;
    if (if_needed && is_shown && view.ContainsRect(place)) return;
    // In the middle, with more below it than above.
    Jump(std::trunc(place.x - (view.width - place.width) * 0.5 + 0.5),
         std::trunc(place.y - (view.height - place.height) * 0.25 + 0.5));
}

double CCanvas::GetZoomFor(const ViewTarget& target) const
{
    if (!target.fits_rect) {
        if (target.zoom_mode != ZoomMode::Free) return GetFittingZoom(target.zoom_mode);
        return std::isfinite(target.zoom) && target.zoom > 0 ? target.zoom : zoom_;
    }
    qv_size size = target.rect.GetSize();
    if (rotation_ % 180 != 0) std::swap(size.width, size.height);
    double zoom = zoom_scale_.GetMaxZoom();
    if (size.width > 0) zoom = std::min(zoom, view_width_ / size.width / GetScale(1));
    if (size.height > 0) zoom = std::min(zoom, view_height_ / size.height / GetScale(1));
    return zoom;
}

void CCanvas::GoToView(const ViewTarget& target)
{
    const auto hold = Hold();
    if (!SetCurrentPage(target.page)) return;
    const double zoom = zoom_scale_.Clamp(GetZoomFor(target));
    zoom_mode_ = ZoomMode::Free;
    if (!IsSameZoom(zoom, zoom_)) {
        zoom_ = zoom;
        PlacePages();
    }
    const qv_point position = GetPosition(target);
    Jump(position.x, position.y);
}

qv_point CCanvas::GetPosition(const ViewTarget& target) const
{
    qv_matrix matrix;
    GetPageDisplayMatrix(target.page, matrix);
    qv_rect place = target.rect;
    place.Transform(matrix);
    const auto round = [](double value) { return std::trunc(std::max(value + 0.5, 0.0)); };
    if (target.fits_rect) {
        const qv_point center = place.GetCenter();
        return {round(center.x - view_width_ / 2), round(center.y - view_height_ / 2)};
    }
    const qv_point offset = GetLeadingCorner(false);
    // The other corners count when the page is turned.
    const auto corner = [&](const qv_rect& rect) {
        return qv_point(round((offset.x < 0 ? rect.GetMaxX() : rect.x) + offset.x),
                        round((offset.y < 0 ? rect.GetMaxY() : rect.y) + offset.y));
    };
    bool keeps_x = target.keeps_x;
    bool keeps_y = target.keeps_y;
    if (rotation_ % 180 != 0) std::swap(keeps_x, keeps_y);
    qv_point position = corner(place);
    if (!keeps_x && !keeps_y) return position;

    const qv_point kept(keeps_x ? scroll_x_ : position.x, keeps_y ? scroll_y_ : position.y);
    if (GetShares(Clamp(kept.x, kept.y)).keeps_current) return kept;
    qv_rect page;
    GetPageRect(target.page, page);
    const qv_point page_corner = corner(page);
    return {keeps_x ? page_corner.x : position.x, keeps_y ? page_corner.y : position.y};
}

// What is highlighted

namespace {

bool IsOfDocument(IRefObject& object)
{
    return QueryInterface<PDF::IAnnot>(&object) || QueryInterface<PDF::IFormField>(&object);
}

/// What an editor edits, or else the object itself.
ISmartPtr<IRefObject> GetSource(const ISmartPtr<IRefObject>& object)
{
    const auto* control = QueryInterface<Controls::IControl>(object.Get());
    return control ? control->GetSource() : object;
}

} // namespace

void CCanvas::ShowObject(IRefObject* object)
{
    if (!object) ThrowError(Error::InvalidParam);
    const auto hold = Hold();
    const ISmartPtr<IRefObject> shown(object);
    auto* search = QueryInterface<ISearchProvider>(object);
    if (!search) {
        NavigateEvent event(*object, -1);
        SendEvent(event);
        return;
    }
    SetHighlight(object, -1);
    const qv_quad_list found = search->GetFoundDisplayRegions();
    if (!found.empty()) ShowRect(search->GetPage(), GetBounds(found), true, false);
}

void CCanvas::SelectObject(IRefObject* object, std::int32_t page)
{
    const auto hold = Hold();
    const ISmartPtr<IRefObject> selected(object);
    if (object && IsOfDocument(*object)) {
        if (!HasPage(page)) ThrowError(Error::InvalidParam);
        NavigateEvent event(*object, page);
        SendEvent(event);
        return;
    }
    if (object && !QueryInterface<Graphics::IRegion>(object) && !QueryInterface<ISearchProvider>(object))
        ThrowError(Error::InvalidUse);
    if (const auto control = QueryInterface<Controls::IControl>(highlight_)) control->Commit(false);
    SetHighlight(object, page);
}

void CCanvas::SetHighlight(IRefObject* object, std::int32_t page)
{
    const auto hold = Hold();
    const ISmartPtr<IRefObject> next(object);
    if (next != highlight_) {
        RaiseEvent(EventCode::HighlightEnds);
        highlight_page_ = page;
        highlight_ = next;
        RaiseEvent(EventCode::Highlight);
    } else if (next) {
        highlight_page_ = page;
    }
    RaiseEvent(EventCode::Overlay);
}

void CCanvas::ForgetHighlight()
{
    const auto hold = Hold();
    highlight_ = nullptr;
    highlight_page_ = -1;
    RaiseEvent(EventCode::Highlight);
}

HighlightKind CCanvas::GetHighlightKind() const
{
    if (!highlight_) return HighlightKind::None;
    if (QueryInterface<ISearchProvider>(highlight_.Get()) || QueryInterface<IToolTextSelectEx>(highlight_.Get()))
        return HighlightKind::Text;
    const ISmartPtr<IRefObject> source = GetSource(highlight_);
    if (QueryInterface<IDynNote>(source.Get())) return HighlightKind::DynamicNote;
    if (QueryInterface<PDF::IFormField>(source.Get()) || QueryInterface<PDF::IWidget>(source.Get()))
        return HighlightKind::Field;
    if (QueryInterface<PDF::IAnnot>(source.Get()) || source != highlight_) return HighlightKind::Annotation;
    return HighlightKind::Region;
}

std::int32_t CCanvas::GetHighlightPage() const
{
    const auto* search = QueryInterface<ISearchProvider>(highlight_.Get());
    return search ? search->GetPage() : highlight_page_;
}

std::optional<std::u16string> CCanvas::GetHighlightText() const
{
    if (const auto* search = QueryInterface<ISearchProvider>(highlight_.Get())) return search->GetFoundText();
    if (const auto* tool = QueryInterface<IToolTextSelectEx>(highlight_.Get())) return tool->GetSelectedText();
    return std::nullopt;
}

Graphics::RegionPtr CCanvas::GetHighlightRegion() const
{
    if (const auto* region = QueryInterface<Graphics::IRegion>(highlight_.Get())) return region->Clone(nullptr, false);
    if (const auto* tool = QueryInterface<IToolTextSelectEx>(highlight_.Get())) return tool->GetSelectionRegion();
    const auto* search = QueryInterface<ISearchProvider>(highlight_.Get());
    return search ? MakeRef<Graphics::CRegion>(search->GetFoundDisplayRegions()) : nullptr;
}

Graphics::RegionPtr CCanvas::GetObjectRegion()
{
    if (Graphics::RegionPtr region = GetHighlightRegion()) return region;
    const ISmartPtr<IRefObject> source = GetSource(highlight_);
    if (!source) return nullptr;
    if (const auto note = QueryInterface<IDynNote>(source)) {
        return GetActiveDynNotes() ? GetActiveDynNotes()->GetNoteRegion(*note, highlight_page_) : nullptr;
    }
    if (!IsOfDocument(*source)) return nullptr;
    ObjectRegionEvent event(*source, highlight_page_);
    SendEvent(event);
    return event.region;
}

ISmartPtr<IRefObject> CCanvas::GetSelectedObject() const
{
    const ISmartPtr<IRefObject> source = GetSource(highlight_);
    return source && (IsOfDocument(*source) || source != highlight_) ? source : nullptr;
}

// Back and forward

HistoryItem CCanvas::GetPlace() const
{
    return {.anchor = anchor_,
            .page = page_,
            .rotation = rotation_,
            .has_cover = has_cover_,
            .is_horizontal = is_horizontal_,
            .columns = columns_,
            .zoom = zoom_,
            .zoom_mode = zoom_mode_};
}

void CCanvas::Remember(Move move, std::int32_t page_before)
{
    if (is_history_silent_) return;
    if (move == Move::Scroll && page_ == page_before)
        history_.Update(GetPlace());
    else
        history_.Add(GetPlace(), config_.GetHistoryLimit());
}

bool CCanvas::Navigate(bool back, bool perform)
{
    if (!history_.CanGo(back)) return false;
    if (!perform) return true;
    const auto hold = Hold();
    const HistoryItem item = history_.GetNext(back);
    if (item.snapshot) {
        // That brings a history of its own.
        if (CViewer* viewer = item.snapshot->GetViewer()) viewer->RestoreSnapshot(item.snapshot.Get());
    } else if (GoToItem(item) && history_.CanGo(back)) {
        history_.Go(back);
    }
    return true;
}

bool CCanvas::GoToItem(const HistoryItem& item)
{
    const SilentHistory silent(*this);
    if (!SetCurrentPage(item.page)) return false;
    if (!GetPlace().HasSameLayout(item)) {
        rotation_ = item.rotation;
        has_cover_ = item.has_cover;
        is_horizontal_ = item.is_horizontal;
        columns_ = item.columns;
        zoom_ = item.zoom;
        zoom_mode_ = item.zoom_mode;
        PlacePages();
    }
    anchor_ = item.anchor;
    keeps_page_ = true;
    ScrollTo(scroll_x_, scroll_y_, Move::Jump);
    return true;
}

void CCanvas::ClearHistory()
{
    history_.Clear();
    if (GetPageCount() != 0) history_.Add(GetPlace(), config_.GetHistoryLimit());
}

void CCanvas::LinkBack(CViewerSnapshot& previous)
{
    history_ = CHistory({{.snapshot = ISmartPtr<CViewerSnapshot>(&previous)}, GetPlace()}, 1);
}

void CCanvas::Restore(const CViewerSnapshot& snapshot)
{
    const auto hold = Hold();
    const ISmartPtr<IDocumentProvider> document = snapshot.GetDocument();
    const CHistory history = snapshot.GetHistory();
    const HistoryItem place = snapshot.GetPlace();
    const std::uint64_t attachment = attachments_ + 1;
    AttachProvider(document.Get(), place.page, false);
    if (attachment == attachments_) GoToItem(place);
    if (attachment == attachments_) history_ = history;
}

} // namespace QV::Viewer
