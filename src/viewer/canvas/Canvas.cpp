#include "viewer/canvas/Canvas.h"

#include "base/Numbers.h"
#include "platform/Log.h"
#include "viewer/Limits.h"

namespace QV::Viewer {

namespace {

/// What a page gets whose size can't be read, when there is none before it.
constexpr qv_size UsualPage{612, 792};
/// The side of a page below which nobody sees it, in pixels.
constexpr double VisibleSide = 0.1;
/// As much of the largest page in the view is enough for the current page to stay it.
constexpr double CurrentShare = 0.1;

std::int32_t ToMargin(std::uint32_t pixels)
{
    return std::int32_t(std::min(pixels, Limits::LargestMargin));
}

} // namespace

CCanvas::CCanvas(IRefObject& owner, IViewerEvents& events, CViewerConfig& config)
    : owner_(owner),
      events_(events),
      config_(config),
      media_(*this),
      notes_(CreateDynNotes(*this, config))
{
    undo_.SetObserver([this](CUndoStack::Event change) {
        UndoEvent event{std::uint32_t(change)};
        SendEvent(event);
    });
}

CCanvas::~CCanvas() = default;

bool CCanvas::RaiseEvent(std::uint32_t code)
{
    ViewerEvent event(code);
    SendEvent(event);
    return event.IsCancelled();
}

bool CCanvas::SendEvent(ViewerEvent& event)
{
    events_.OnEvent(event);
    return event.IsHandled();
}

void CCanvas::CheckPage(std::int32_t page) const
{
    if (!HasPage(page)) ThrowError(Error::OutOfRange);
}

// Documents

void CCanvas::AttachProvider(IDocumentProvider* document, std::int32_t page, bool keep)
{
    const auto hold = Hold();
    const std::uint64_t attachment = ++attachments_;
    ++change_;
    ClearPageCache(true);
    SelectObject(nullptr, -1);
    if (attachment != attachments_) return;
    if (!document || document->GetPageCount() == 0) return DropPages();

    ReadPages(*document);
    if (!HasPage(page)) {
        page = 0;
        keep = false;
    }
    keeps_page_ = false;
    if (!keep) {
        anchor_.reset();
        scroll_x_ = scroll_y_ = 0;
    }
    if (!ChangePage(page, false) || attachment != attachments_) return;
    if (keep) {
        Relayout(false);
    } else {
        // Nobody sees where the view stood in the last document, and other pages would become the current one there.
        PlacePages();
        GoToPagePoint(page, {});
    }
    if (attachment == attachments_) ClearHistory();
}

void CCanvas::DropPages()
{
    if (GetPageCount() == 0) return;
    const std::vector<std::int32_t> before = std::exchange(visible_pages_, {});
    history_.Clear();
    anchor_.reset();
    scroll_x_ = scroll_y_ = 0;
    layout_.SetPages({});
    const std::uint64_t change = change_;
    TellVisiblePages(before);
    if (change != change_ || !ChangePage(-1, false)) return;
    RaiseEvent(EventCode::Layout);
    if (change == change_) RaiseEvent(EventCode::Repaint);
}

void CCanvas::ReadPages(IDocumentProvider& document)
{
    units_per_inch_ = std::max(document.GetUnitsPerInch(), 1u);
    std::vector<qv_size> sizes(document.GetPageCount());
    qv_size previous = UsualPage;
    for (std::size_t page = 0; page < sizes.size(); ++page) {
        try {
            previous = document.GetPageSize(std::uint32_t(page));
        } catch (const CException& error) {
            Log::WriteLine(2, "Page size failed: ", std::uint32_t(page), error.what());
        }
        sizes[page] = previous;
    }
    layout_.SetPages(std::move(sizes));
}

// Where pages lie

double CCanvas::GetScale(double zoom) const
{
    return zoom * config_.GetResolution() / units_per_inch_;
}

LayoutOptions CCanvas::GetLayoutOptions() const
{
    return {.mode = config_.GetViewMode(),
            .has_cover = has_cover_,
            .is_horizontal = is_horizontal_,
            .columns = columns_,
            .is_sideways = rotation_ % 180 != 0,
            .margin_x = ToMargin(config_.GetHorizontalMargin()),
            .margin_y = ToMargin(config_.GetVerticalMargin()),
            .gap = ToMargin(config_.GetPageGap())};
}

void CCanvas::PlacePages()
{
    layout_.SetOptions(GetLayoutOptions());
    zoom_ = GetFittingZoom(zoom_mode_);
    const double scale = GetScale(zoom_);
    const double placed = layout_.Place(scale);
    if (placed != scale) zoom_ *= placed / scale;
    is_placed_anew_ = true;
    ChooseCache();
}

double CCanvas::GetFittingZoom(ZoomMode mode, std::uint32_t width, std::uint32_t height) const
{
    if (width == 0 || height == 0) return zoom_;
    const std::optional<double> scale = layout_.GetFittingScale(mode, width, height, page_);
    return scale ? std::max(*scale / GetScale(1), zoom_scale_.GetMinZoom()) : zoom_;
}

ZoomMode CCanvas::GetPresentFit() const
{
    if (zoom_mode_ != ZoomMode::Free || GetPageCount() == 0) return zoom_mode_;
    for (const ZoomMode mode : {ZoomMode::FitWidth, ZoomMode::FitHeight})
        if (IsSameZoom(GetFittingZoom(mode), zoom_)) return mode;
    return ZoomMode::Free;
}

qv_size CCanvas::GetDocumentSizeWithin(std::uint32_t width, std::uint32_t height) const
{
    const double zoom = GetFittingZoom(zoom_mode_, width, height);
    const auto get_size = [this](const CPageLayout& layout) {
        const CPageLayout::Line line = layout.GetLine(page_);
        return qv_size(line.width, line.height);
    };
    if (IsSameZoom(zoom, zoom_)) return get_size(layout_);
    CPageLayout layout = layout_;
    layout.Place(GetScale(zoom));
    return get_size(layout);
}

void CCanvas::Relayout(bool clear_cache)
{
    const auto hold = Hold();
    if (clear_cache) ClearPageCache(true);
    if (GetPageCount() == 0) return;
    PlacePages();
    ScrollTo(scroll_x_, scroll_y_, Move::Layout);
}

void CCanvas::Reflow()
{
    keeps_page_ = false;
    Relayout(false);
}

void CCanvas::SetViewSize(std::uint32_t width, std::uint32_t height)
{
    if ((width == view_width_ && height == view_height_) || width == 0 || height == 0) return;
    view_width_ = width;
    view_height_ = height;
    const auto hold = Hold();
    if (GetPageCount() == 0) {
        RaiseEvent(EventCode::Repaint);
        return;
    }
    if (!IsSameZoom(GetFittingZoom(zoom_mode_), zoom_)) keeps_page_ = false;
    Relayout(false);
}

void CCanvas::SetCoverPage(bool on)
{
    if (on == has_cover_) return;
    has_cover_ = on;
    Reflow();
}

void CCanvas::SetHorizontal(bool on)
{
    if (on == is_horizontal_) return;
    is_horizontal_ = on;
    Reflow();
}

void CCanvas::SetColumns(std::uint32_t columns)
{
    if (columns < 1 || columns > 8 || columns == columns_) return;
    columns_ = columns;
    Reflow();
}

void CCanvas::SetRotation(std::uint32_t degrees)
{
    degrees = degrees % 360 / 90 * 90;
    if (degrees == rotation_) return;
    const auto hold = Hold();
    if (GetPageCount() != 0) anchor_ = MakeAnchor({double(view_width_ / 2), double(view_height_ / 2)});
    keeps_page_ = false;
    const bool turns_sides = (degrees + rotation_) % 180 != 0;
    rotation_ = degrees;
    if (GetPageCount() == 0) return;
    if (turns_sides) return Relayout(false);
    // Pages stay where they are, and so does the view.
    const std::uint64_t change = ++change_;
    anchor_.reset();
    ChooseCache();
    RaiseEvent(EventCode::Repaint);
    if (change == change_) media_.UpdatePosition();
}

CPageLayout::Line CCanvas::GetLine() const
{
    return layout_.GetLine(page_);
}

std::int32_t CCanvas::GetVisiblePage(std::uint32_t index) const
{
    if (index >= visible_pages_.size()) ThrowError(Error::OutOfRange);
    return visible_pages_[index];
}

bool CCanvas::IsVisible(std::int32_t page) const
{
    return std::binary_search(visible_pages_.begin(), visible_pages_.end(), page);
}

std::uint32_t CCanvas::GetPageColumn(std::int32_t page) const
{
    CheckPage(page);
    return layout_.GetColumn(page);
}

std::uint32_t CCanvas::GetPageRow(std::int32_t page) const
{
    CheckPage(page);
    return layout_.GetRow(page);
}

std::int32_t CCanvas::GetPageAt(std::uint32_t row, std::uint32_t column) const
{
    if (row >= GetRowCount() || column >= GetColumnCount()) ThrowError(Error::OutOfRange);
    return layout_.GetPageAt(row, column);
}

qv_size CCanvas::GetPageSize(std::int32_t page) const
{
    CheckPage(page);
    return layout_.GetPageSize(page);
}

std::int32_t CCanvas::GetPageAtPoint(const qv_point& point) const
{
    const CPageLayout::Line line = GetLine();
    if (point.x < 0 || point.y < 0 || point.x >= line.width || point.y >= line.height) return -1;
    const double across = is_horizontal_ ? point.y + line.y : point.x + line.x;
    const auto [first, end] = layout_.GetPagesWithin(across, across);
    for (std::int32_t page = first; page < end; ++page) {
        qv_rect rect;
        const bool is_shown = GetPageRect(page, rect);
        if (is_shown && point.x >= rect.x && point.x < rect.GetMaxX() && point.y >= rect.y && point.y < rect.GetMaxY())
            return page;
    }
    return -1;
}

std::int32_t CCanvas::GetPageAtViewPoint(std::int32_t x, std::int32_t y) const
{
    return GetPageAtPoint(qv_point(x, y) - GetDocumentOrigin());
}

bool CCanvas::GetPageRect(std::int32_t page, qv_rect& rect) const
{
    CheckPage(page);
    const CPageLayout::Line line = GetLine();
    rect = layout_.GetPlace(page).GetRect();
    rect.x -= line.x;
    rect.y -= line.y;
    return layout_.GetOptions().IsContinuous() || page_ < 0 || layout_.IsSameLine(page, page_);
}

bool CCanvas::GetPageDisplayMatrix(std::int32_t page, qv_matrix& matrix) const
{
    matrix = {};
    if (!HasPage(page)) return true;
    qv_rect rect;
    const bool is_shown = GetPageRect(page, rect);
    const qv_size size = layout_.GetPageSize(page);
    const double scale = GetScale(zoom_);
    matrix.Translate(-size.width / 2, -size.height / 2, true);
    matrix.Scale(scale, scale, true);
    matrix.Rotate(rotation_, true);
    matrix.Translate(rect.GetCenter().x, rect.GetCenter().y, true);
    return is_shown;
}

qv_matrix CCanvas::GetPageViewMatrix(std::int32_t page) const
{
    qv_matrix matrix;
    GetPageDisplayMatrix(page, matrix);
    const qv_point origin = GetDocumentOrigin();
    return matrix.Translate(origin.x, origin.y, true);
}

qv_point CCanvas::PageToDocument(std::int32_t page, const qv_point& point) const
{
    CheckPage(page);
    qv_matrix matrix;
    GetPageDisplayMatrix(page, matrix);
    const qv_point result = point.Transformed(matrix);
    return {std::trunc(result.x + 0.5), std::trunc(result.y + 0.5)};
}

qv_point CCanvas::DocumentToPage(std::int32_t page, const qv_point& point) const
{
    CheckPage(page);
    qv_matrix matrix;
    GetPageDisplayMatrix(page, matrix);
    return point.Transformed(matrix.GetInverse());
}

qv_point CCanvas::GetDocumentOrigin() const
{
    const CPageLayout::Line line = GetLine();
    const auto place = [](std::int64_t view, std::int64_t document, std::int32_t scroll) {
        return double(document < view ? (view - document) / 2 : -std::int64_t(scroll));
    };
    return {place(view_width_, line.width, scroll_x_), place(view_height_, line.height, scroll_y_)};
}

// Zoom

void CCanvas::SetZoom(double zoom)
{
    if (!std::isfinite(zoom)) return;
    zoom = zoom_scale_.Clamp(zoom);
    if (IsSameZoom(zoom, zoom_)) return;
    zoom_ = zoom;
    zoom_mode_ = ZoomMode::Free;
    Reflow();
}

void CCanvas::SetZoomMode(ZoomMode mode)
{
    if (mode == zoom_mode_) return;
    zoom_mode_ = mode;
    if (!IsSameZoom(GetFittingZoom(mode), zoom_)) Reflow();
}

bool CCanvas::ZoomStepCentered(bool out)
{
    return ZoomStep(out, {double(view_width_ / 2), double(view_height_ / 2)});
}

bool CCanvas::ZoomStep(bool out, const qv_point& point)
{
    const std::optional<double> zoom = zoom_scale_.FindStep(out, zoom_);
    return zoom && ZoomAround(*zoom, point);
}

bool CCanvas::ZoomAround(double zoom, const qv_point& point)
{
    if (!std::isfinite(zoom) || IsSameZoom(zoom, zoom_)) return false;
    const auto hold = Hold();
    const auto within = [](double value, std::uint32_t view) { return value >= 0 && value < view ? value : 0; };
    if (page_ >= 0) anchor_ = MakeAnchor({within(point.x, view_width_), within(point.y, view_height_)});
    SetZoom(zoom);
    return true;
}

// Scrolling

Anchor CCanvas::MakeAnchor(const qv_point& point) const
{
    const qv_point place = point - GetDocumentOrigin();
    std::int32_t page = GetPageAtPoint({std::trunc(place.x), std::trunc(place.y)});
    if (page < 0) page = FindNearestPage(place);
    return {page, point.Transformed(GetPageViewMatrix(page).GetInverse()), point};
}

std::int32_t CCanvas::FindNearestPage(const qv_point& point) const
{
    std::int32_t nearest = page_;
    double least = std::numeric_limits<double>::max();
    for (const std::int32_t page : visible_pages_) {
        qv_rect rect;
        if (!HasPage(page) || !GetPageRect(page, rect)) continue;
        qv_point inside = point;
        rect.ClampPoint(inside);
        const double distance = (point - inside).GetLength();
        if (distance >= least) continue;
        least = distance;
        nearest = page;
    }
    return nearest;
}

qv_point CCanvas::ResolveAnchor(const Anchor& anchor) const
{
    qv_matrix matrix;
    GetPageDisplayMatrix(anchor.page, matrix);
    const qv_point place = anchor.place.Transformed(matrix) - anchor.point;
    return {std::trunc(std::max(place.x, 0.0) + 0.5), std::trunc(std::max(place.y, 0.0) + 0.5)};
}

CCanvas::Position CCanvas::Clamp(double x, double y) const
{
    const CPageLayout::Line line = GetLine();
    const auto clamp = [](double value, std::int32_t document, std::uint32_t view) {
        return ClampTo<std::int32_t>(std::clamp(value, 0.0, std::max(double(document) - view, 0.0)));
    };
    return {clamp(x, line.width, view_width_), clamp(y, line.height, view_height_)};
}

void CCanvas::SetScrollPosition(std::int32_t x, std::int32_t y)
{
    const CPageLayout::Line line = GetLine();
    const bool moves_x = std::uint32_t(line.width) > view_width_ && x != scroll_x_;
    const bool moves_y = std::uint32_t(line.height) > view_height_ && y != scroll_y_;
    if (!moves_x && !moves_y) return;
    const auto hold = Hold();
    const std::uint64_t change = change_;
    if (RaiseEvent(EventCode::Scroll) || change != change_) return;
    const Position position = Clamp(x, y);
    if (position.x == scroll_x_ && position.y == scroll_y_) return;
    anchor_.reset();
    ScrollTo(x, y, Move::Scroll);
}

void CCanvas::ScrollTo(double x, double y, Move move)
{
    if (anchor_ && HasPage(anchor_->page)) {
        const qv_point position = ResolveAnchor(*anchor_);
        x = position.x;
        y = position.y;
    }
    const Position position = Clamp(x, y);
    scroll_x_ = position.x;
    scroll_y_ = position.y;

    const std::uint64_t change = ++change_;
    const std::int32_t page_before = page_;
    if (!UpdateVisiblePages(move == Move::Jump || (anchor_ && keeps_page_))) return;
    if (!anchor_ && page_ >= 0) {
        anchor_ = MakeAnchor({double(view_width_ / 2), 0});
        keeps_page_ = true;
    }
    Remember(move, page_before);
    if (std::exchange(is_placed_anew_, false)) RaiseEvent(EventCode::Layout);
    if (change == change_) RaiseEvent(EventCode::Scrolled);
    if (change == change_) RaiseEvent(EventCode::Repaint);
    if (change == change_) media_.UpdatePosition();
}

CCanvas::Shares CCanvas::GetShares(const Position& position) const
{
    const CPageLayout::Line line = GetLine();
    const qv_rect view(position.x, position.y, view_width_, view_height_);
    const double from = is_horizontal_ ? view.y + line.y : view.x + line.x;
    const auto [first, end] = layout_.GetPagesWithin(from, from + (is_horizontal_ ? view.height : view.width));
    Shares shares;
    double largest = 0;
    double current = 0;
    for (std::int32_t page = first; page < end; ++page) {
        qv_rect rect;
        if (!GetPageRect(page, rect) || rect.width < VisibleSide || rect.height < VisibleSide) continue;
        if (!rect.Intersects(view)) continue;
        shares.pages.push_back(page);
        const double area = rect.Intersect(view).GetArea();
        if (page == page_) current = area;
        if (shares.largest >= 0 && area <= largest) continue;
        largest = area;
        shares.largest = page;
    }
    shares.keeps_current = current > largest * CurrentShare;
    return shares;
}

bool CCanvas::UpdateVisiblePages(bool keep_current)
{
    const std::uint64_t change = change_;
    Shares shares = GetShares({scroll_x_, scroll_y_});
    const std::vector<std::int32_t> before = std::exchange(visible_pages_, std::move(shares.pages));
    TellVisiblePages(before);
    if (change != change_) return false;
    const bool stays = keep_current || shares.largest < 0 || shares.keeps_current;
    ChangePage(std::clamp(stays ? page_ : shares.largest, 0, std::int32_t(GetPageCount()) - 1), true);
    return change == change_;
}

void CCanvas::TellVisiblePages(const std::vector<std::int32_t>& before)
{
    const std::vector<std::int32_t> after = visible_pages_;
    std::vector<std::int32_t> left;
    std::vector<std::int32_t> entered;
    std::set_difference(before.begin(), before.end(), after.begin(), after.end(), std::back_inserter(left));
    std::set_difference(after.begin(), after.end(), before.begin(), before.end(), std::back_inserter(entered));
    std::size_t remaining = left.size() + entered.size();
    const std::uint64_t change = change_;
    const auto tell = [&](std::int32_t old_page, std::int32_t new_page) {
        if (change != change_) return;
        PageEvent event(EventCode::VisiblePage, old_page, new_page, --remaining == 0);
        SendEvent(event);
    };
    for (const std::int32_t page : left) tell(page, -1);
    for (const std::int32_t page : entered) tell(-1, page);
}

// Pictures of pages

void CCanvas::ChooseCache()
{
    if (config_.GetCacheLimit() == 0) return ClearPageCache(true);
    if (cache_ && cache_->GetRotation() == rotation_ && std::trunc(cache_->GetZoom() / zoom_ * 1000) == 1000) return;
    Log::WriteLine(5, "New page cache");
    const bool keeps_previous = cache_ && config_.GetCacheRetention() != 0;
    cache_ = MakeRef<CPageCache>(config_.GetCacheLimit(), zoom_, rotation_, keeps_previous ? cache_ : nullptr);
    cache_timer_ = keeps_previous ? OS::CreateTimer(this, config_.GetCacheRetention()) : nullptr;
}

void CCanvas::ClearPageCache(bool dispose)
{
    if (!cache_) return;
    Log::WriteLine(5, "Clear page cache");
    cache_->Clear();
    if (dispose) cache_ = nullptr;
    cache_timer_ = nullptr;
}

void CCanvas::OnTimer()
{
    const auto hold = Hold();
    cache_timer_ = nullptr;
    if (cache_) cache_->ReleasePrevious();
    RaiseEvent(EventCode::Repaint);
}

CViewerThumbs* CCanvas::GetThumbs()
{
    if (!config_.ShowsThumbnails()) return nullptr;
    if (!thumbs_) thumbs_ = std::make_unique<CViewerThumbs>(*this);
    return thumbs_.get();
}

} // namespace QV::Viewer
