/*
 * Arranges pages in lines and works out their places in pixels at a given scale. Lengths are kept
 * as "along" a line and "across" the lines, so one piece of code serves both directions; x and y
 * are swapped only at the edges. `SetPages` and `SetOptions` prepare the sizes and the column
 * count, then `Place` fills the places and lines that `GetLine` and `GetPagesWithin` read. The
 * fitting scales need only sizes and options, so they can be asked for before `Place`.
 */
#include "viewer/canvas/PageLayout.h"

#include "base/Numbers.h"

namespace QV::Viewer {

namespace {

constexpr std::int64_t LargestSurface = std::numeric_limits<std::int32_t>::max();

std::int32_t ToPixel(std::int64_t value)
{
    return std::int32_t(std::min(value, LargestSurface));
}

/// The smaller one of those that there are.
void KeepSmaller(std::optional<double>& smallest, double value)
{
    smallest = smallest ? std::min(*smallest, value) : value;
}

} // namespace

void CPageLayout::SetPages(std::vector<qv_size> sizes)
{
    sizes_ = std::move(sizes);
    for (qv_size& size : sizes_) {
        // A page with an unusable size stays as an empty one, so the numbers of the pages after it
        // don't shift.
        if (!std::isfinite(size.width) || size.width < 0) size.width = 0;
        if (!std::isfinite(size.height) || size.height < 0) size.height = 0;
    }
    places_.assign(sizes_.size(), {});
    lines_.clear();
    full_ = {};
    // The column count and the largest size depend on the pages, so they are worked out again with
    // the same options.
    SetOptions(options_);
}

void CPageLayout::SetOptions(const LayoutOptions& options)
{
    options_ = options;
    const std::uint32_t count = GetPageCount();
    // The cover has a line to itself, so only the others share columns: 5 pages with a cover and 8
    // columns asked for give 4.
    const std::uint32_t in_lines = options_.has_cover && count >= 2 ? count - 1 : count;
    columns_ = std::min(options_.columns, std::max(in_lines, 1u));
    largest_ = {};
    for (std::uint32_t page = 0; page < count; ++page) {
        const qv_size size = GetTurnedSize(std::int32_t(page));
        largest_ = {std::max(largest_.width, size.width), std::max(largest_.height, size.height)};
    }
}

// Returns the scale that was used, which may be smaller than the one asked for. Without pages
// nothing is placed, and the scale comes back as it was.
double CPageLayout::Place(double scale)
{
    if (sizes_.empty()) return scale;
    const double largest = std::max(largest_.width, largest_.height);
    // A largest side of 1000 at a scale of 3,000,000 would need 3,000,000,000 pixels, so the scale
    // drops to about 2,147,483.
    if (largest * scale > double(LargestSurface)) scale = double(LargestSurface) / largest;
    // Margins and rounded pages don't shrink in step with the scale.
    for (int attempt = 0; attempt < 8; ++attempt) {
        PlaceAll(scale);
        const std::int64_t extent = std::max(full_.along, full_.across);
        if (extent <= LargestSurface) break;
        // Shrinks by the ratio of the overrun and a little more: an extent twice the limit
        // multiplies the scale by 0.4995 before the next attempt.
        scale *= double(LargestSurface) / double(extent) * 0.999;
    }
    return scale;
}

// Gives the part of the surface that is shown for a page: all of it in a continuous view,
// otherwise the strip of its line with the margins around it.
CPageLayout::Line CPageLayout::GetLine(std::int32_t page) const
{
    Extent corner;
    Extent size = full_;
    if (!options_.IsContinuous() && lines_.size() > 1 && page >= 0) {
        const PlacedLine& line = lines_[GetLineOf(page)];
        corner.across = line.begin - GetMargins().across;
        size = line.size;
    }
    Line result{0, ToPixel(corner.across), ToPixel(size.along), ToPixel(size.across)};
    if (!options_.is_horizontal) {
        std::swap(result.x, result.y);
        std::swap(result.width, result.height);
    }
    return result;
}

std::uint32_t CPageLayout::GetLineCount() const
{
    const std::uint32_t count = GetPageCount();
    if (count == 0) return 0;
    // Divides rounding up. Ten pages in 3 columns make 4 lines; with a cover, 9 pages make 3 lines
    // and the cover adds one.
    return HasCover() ? (count - 1 + columns_ - 1) / columns_ + 1 : (count + columns_ - 1) / columns_;
}

std::uint32_t CPageLayout::GetLineOf(std::int32_t page) const
{
    if (!HasCover()) return std::uint32_t(page) / columns_;
    return page == 0 ? 0 : (std::uint32_t(page) - 1) / columns_ + 1;
}

std::pair<std::uint32_t, std::uint32_t> CPageLayout::GetPagesOfLine(std::uint32_t line) const
{
    if (HasCover() && line == 0) return {0, 1};
    const std::uint32_t first = HasCover() ? 1 + (line - 1) * columns_ : line * columns_;
    return {first, std::min(first + columns_, GetPageCount())};
}

std::uint32_t CPageLayout::GetColumnCount() const
{
    if (sizes_.empty()) return 0;
    // In a vertical layout each line is a column, so columns and rows change roles.
    return options_.is_horizontal ? columns_ : GetLineCount();
}

std::uint32_t CPageLayout::GetRowCount() const
{
    if (sizes_.empty()) return 0;
    return options_.is_horizontal ? GetLineCount() : columns_;
}

std::uint32_t CPageLayout::GetColumn(std::int32_t page) const
{
    const std::uint32_t line = GetLineOf(page);
    return options_.is_horizontal ? std::uint32_t(page) - GetPagesOfLine(line).first : line;
}

std::uint32_t CPageLayout::GetRow(std::int32_t page) const
{
    const std::uint32_t line = GetLineOf(page);
    return options_.is_horizontal ? line : std::uint32_t(page) - GetPagesOfLine(line).first;
}

std::int32_t CPageLayout::GetPageAt(std::uint32_t row, std::uint32_t column) const
{
    const std::uint32_t line = options_.is_horizontal ? row : column;
    const std::uint32_t position = options_.is_horizontal ? column : row;
    // Must come before the subtraction below, which is unsigned and would wrap for a line past the
    // last.
    if (line >= GetLineCount()) return -1;
    const auto [first, end] = GetPagesOfLine(line);
    return position < end - first ? std::int32_t(first + position) : -1;
}

// Returns whole lines as a half-open range, including pages that are out of sight along the line.
// The binary searches rely on lines that ascend, as `PlaceAll` lays them. Edges that just touch
// count: with lines at 10 to 110 and 120 to 220, the span 110 to 120 finds both, and 112 to 118
// finds none.
std::pair<std::int32_t, std::int32_t> CPageLayout::GetPagesWithin(double from, double to) const
{
    const auto first =
        std::partition_point(lines_.begin(), lines_.end(), [&](const PlacedLine& line) { return line.end < from; });
    const auto last =
        std::partition_point(first, lines_.end(), [&](const PlacedLine& line) { return line.begin <= to; });
    // Without this, the index of the last line could fall below zero.
    if (first == last) return {0, 0};
    return {std::int32_t(GetPagesOfLine(std::uint32_t(first - lines_.begin())).first),
            std::int32_t(GetPagesOfLine(std::uint32_t(last - lines_.begin()) - 1).second)};
}

qv_size CPageLayout::GetTurnedSize(std::int32_t page) const
{
    const qv_size& size = GetPageSize(page);
    return options_.is_sideways ? qv_size(size.height, size.width) : size;
}

CPageLayout::Extent CPageLayout::GetPixels(const qv_size& turned, double scale) const
{
    const auto round = [&](double length) {
        return std::max<std::int64_t>(ClampTo<std::int64_t>(length * scale + 0.5), 0);
    };
    const Extent size{round(turned.width), round(turned.height)};
    // For vertical lines the height runs along the line, so the two lengths change places.
    return options_.is_horizontal ? size : Extent{size.across, size.along};
}

CPageLayout::Extent CPageLayout::GetMargins() const
{
    return options_.is_horizontal ? Extent{options_.margin_x, options_.margin_y}
                                  : Extent{options_.margin_y, options_.margin_x};
}

void CPageLayout::SetPlace(std::uint32_t page, const Extent& corner, const Extent& size)
{
    // Places beyond the range are capped here; `Place` measures the uncapped extents to see that
    // it must try again.
    PagePlace place{ToPixel(corner.along), ToPixel(corner.across), ToPixel(size.along), ToPixel(size.across)};
    if (!options_.is_horizontal) {
        std::swap(place.x, place.y);
        std::swap(place.width, place.height);
    }
    places_[page] = place;
}

void CPageLayout::PlaceAll(double scale)
{
    const Extent margins = GetMargins();
    const Extent cell = GetPixels(largest_, scale);
    const bool is_close = options_.mode == ViewMode::SingleFitted;
    full_ = {};
    lines_.assign(GetLineCount(), {});
    std::int64_t across = margins.across;
    for (std::uint32_t line = 0; line < lines_.size(); ++line) {
        if (is_close)
            PlaceClosely(line, across, scale);
        else
            PlaceInCells(line, across, cell, scale);
        // Fitted lines keep their own margins on both sides. With a margin of 10, a line from 10
        // to 110 is followed by one at 130, so the strips from `GetLine` meet at 120 and don't
        // overlap.
        across = lines_[line].end + (is_close ? 2 * margins.across : options_.gap);
        full_.along = std::max(full_.along, lines_[line].size.along);
    }
    // Needs at least one line, which `Place` ensures by returning early without pages.
    full_.across = lines_.back().end + margins.across;
    // Cells are as wide in one line as in the other.
    if (!is_close) {
        for (PlacedLine& line : lines_) line.size.along = full_.along;
    }
}

void CPageLayout::PlaceInCells(std::uint32_t line, std::int64_t across, const Extent& cell, double scale)
{
    const auto [first, end] = GetPagesOfLine(line);
    std::int64_t largest = 0;
    // The height of a line comes from its own pages, while the width of a cell comes from the
    // largest page of the document.
    for (std::uint32_t page = first; page < end; ++page)
        largest = std::max(largest, GetPixels(GetTurnedSize(std::int32_t(page)), scale).across);

    const Extent margins = GetMargins();
    const bool is_cover = HasCover() && line == 0;
    std::int64_t along = margins.along;
    std::int64_t last = along;
    for (std::uint32_t page = first; page < end; ++page) {
        const Extent size = GetPixels(GetTurnedSize(std::int32_t(page)), scale);
        // Two pages meet in the middle, as those of a book. The cover lies where its back is.
        std::int64_t space = cell.along - size.along;
        // With a cell of 300 and a page of 200, the free 100 is halved to 50 on each side. In two
        // columns the first page takes all 100 before it and the second takes 0, so that they
        // meet.
        if (columns_ != 2)
            space /= 2;
        else if (page != first && !is_cover)
            space = 0;
        SetPlace(page, {along + space, across + (largest - size.across) / 2}, size);
        // Marks the end of the page rather than of its cell, so free space after the last page
        // doesn't widen the line.
        last = along + space + size.along;
        along += cell.along + options_.gap;
    }
    // The begin and end leave the margins out, but the size includes them; `GetLine` relies on
    // this.
    lines_[line] = {across, across + largest, {last + margins.along, largest + 2 * margins.across}};
}

// Sets pages side by side at their own lengths, without cells, all starting at the same edge
// across the line.
void CPageLayout::PlaceClosely(std::uint32_t line, std::int64_t across, double scale)
{
    const auto [first, end] = GetPagesOfLine(line);
    const Extent margins = GetMargins();
    std::int64_t along = margins.along;
    std::int64_t largest = 0;
    for (std::uint32_t page = first; page < end; ++page) {
        const Extent size = GetPixels(GetTurnedSize(std::int32_t(page)), scale);
        SetPlace(page, {along, across}, size);
        largest = std::max(largest, size.across);
        along += size.along + options_.gap;
    }
    // The loop adds a gap after the last page too, which is taken off here. With margins of 10, a
    // gap of 5 and two pages of 100, `along` ends at 220 and the line is 225 long.
    lines_[line] = {across, across + largest, {along - options_.gap + margins.along, largest + 2 * margins.across}};
}

std::optional<double> CPageLayout::GetFittingScale(ZoomMode mode, double width, double height, std::int32_t page) const
{
    if (sizes_.empty() || mode == ZoomMode::Free) return std::nullopt;
    return options_.mode == ViewMode::SingleFitted ? GetFittingLine(mode, width, height, std::max(page, 0))
                                                   : GetFittingCells(mode, width, height);
}

std::optional<double> CPageLayout::GetFittingCells(ZoomMode mode, double width, double height) const
{
    std::optional<double> scale;
    const auto fit = [&](double view, double side, std::uint32_t count, double margin) {
        // Gaps and margins keep their pixels at any scale, so they are taken off before dividing.
        // For a view of 1000, 3 columns of 200, a gap of 10 and margins of 20, 61 are needed and
        // the scale is 939 / 600, or 1.565.
        const double needed = (count - 1.0) * options_.gap + 2 * margin + 1;
        if (side > 0) KeepSmaller(scale, needed < view ? (view - needed) / (count * side) : 0);
    };
    const bool horizontal = options_.is_horizontal;
    if (mode != ZoomMode::FitHeight) {
        const std::uint32_t count = GetColumnCount();
        // Along the lines every column has to fit, but across them just one line does. Where there
        // are several, a gap on each side stands in for the margins.
        fit(width, largest_.width, horizontal ? count : 1, horizontal || count == 1 ? options_.margin_x : options_.gap);
    }
    if (mode != ZoomMode::FitWidth) {
        const std::uint32_t count = GetRowCount();
        fit(height, largest_.height, horizontal ? 1 : count,
            !horizontal || count == 1 ? options_.margin_y : options_.gap);
    }
    return scale;
}

// Fits the line of the given page alone, so the scale can differ from line to line.
std::optional<double> CPageLayout::GetFittingLine(ZoomMode mode, double width, double height, std::int32_t page) const
{
    double view_width = width - 2.0 * options_.margin_x;
    double view_height = height - 2.0 * options_.margin_y;
    const auto [first, end] = GetPagesOfLine(GetLineOf(page));
    const double gaps = (end - first - 1.0) * options_.gap;
    (options_.is_horizontal ? view_width : view_height) -= gaps;

    qv_size line;
    for (std::uint32_t i = first; i < end; ++i) {
        const qv_size size = GetTurnedSize(std::int32_t(i));
        // Lengths add up along the line, while across it the largest counts.
        line = options_.is_horizontal ? qv_size(line.width + size.width, std::max(line.height, size.height))
                                      : qv_size(std::max(line.width, size.width), line.height + size.height);
    }
    std::optional<double> scale;
    // Pages 300 and 400 wide in a view of 1000, with margins of 20 and a gap of 10, give 950 /
    // 700, or about 1.36. A view smaller than its margins gives 0, not a negative scale.
    if (mode != ZoomMode::FitHeight && line.width > 0) KeepSmaller(scale, std::max(view_width, 0.0) / line.width);
    if (mode != ZoomMode::FitWidth && line.height > 0) KeepSmaller(scale, std::max(view_height, 0.0) / line.height);
    return scale;
}

} // namespace QV::Viewer
