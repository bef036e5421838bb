// Where the pages of a document lie on the surface that a view shows.
#pragma once

#include "viewer/Viewers.h"

#include <optional>
#include <vector>

namespace QV::Viewer {

/// In pixels of the surface.
struct PagePlace {
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;

    qv_rect GetRect() const { return {double(x), double(y), double(width), double(height)}; }
};

struct LayoutOptions {
    ViewMode mode = ViewMode::Continuous;
    bool has_cover = false;
    bool is_horizontal = true;
    std::uint32_t columns = 1;
    /// Pages lie on their side: width and height are exchanged.
    bool is_sideways = false;
    std::int32_t margin_x = 0;
    std::int32_t margin_y = 0;
    std::int32_t gap = 0;

    bool IsContinuous() const { return mode == ViewMode::Continuous || mode == ViewMode::Thumbnails; }
};

/// Pages stand in lines of some columns. A line runs to the right and the next one stands below it; without
/// `is_horizontal` it runs down, and the next one stands to the right.
class CPageLayout {
public:
    /// What a view shows when it shows a line at a time: the place of its corner among all, and its size.
    struct Line {
        std::int32_t x = 0;
        std::int32_t y = 0;
        std::int32_t width = 0;
        std::int32_t height = 0;
    };

    /// In units, as they are shown at zoom 1; sides that are no lengths count as 0. The pages have no place yet.
    void SetPages(std::vector<qv_size> sizes);
    std::uint32_t GetPageCount() const { return std::uint32_t(sizes_.size()); }
    const qv_size& GetPageSize(std::int32_t page) const { return sizes_[std::size_t(page)]; }

    void SetOptions(const LayoutOptions& options);
    const LayoutOptions& GetOptions() const { return options_; }
    /// Gives each page its place. Answers the pixels a unit that it got: fewer when not all would fit on the surface.
    double Place(double scale);
    const PagePlace& GetPlace(std::int32_t page) const { return places_[std::size_t(page)]; }
    /// All there is, or the line with this page.
    Line GetLine(std::int32_t page) const;

    /// The pixels a unit with which pages fit into a view; nothing when there is nothing to fit.
    std::optional<double> GetFittingScale(ZoomMode mode, double width, double height, std::int32_t page) const;

    std::uint32_t GetColumnCount() const;
    std::uint32_t GetRowCount() const;
    std::uint32_t GetColumn(std::int32_t page) const;
    std::uint32_t GetRow(std::int32_t page) const;
    /// -1 for an empty cell, and for one that isn't there.
    std::int32_t GetPageAt(std::uint32_t row, std::uint32_t column) const;
    bool IsSameLine(std::int32_t page, std::int32_t other) const { return GetLineOf(page) == GetLineOf(other); }
    /// The pages of the lines that reach into this part of the surface, from the first to before the last.
    std::pair<std::int32_t, std::int32_t> GetPagesWithin(double from, double to) const;

private:
    /// Pixels in the direction of a line, and from one line to the next.
    struct Extent {
        std::int64_t along = 0;
        std::int64_t across = 0;
    };
    struct PlacedLine {
        /// Where its pages begin and end, across.
        std::int64_t begin = 0;
        std::int64_t end = 0;
        /// With margins.
        Extent size{};
    };

    bool HasCover() const { return options_.has_cover && GetPageCount() != 0; }
    std::uint32_t GetLineCount() const;
    std::uint32_t GetLineOf(std::int32_t page) const;
    /// From the first to before the last.
    std::pair<std::uint32_t, std::uint32_t> GetPagesOfLine(std::uint32_t line) const;
    qv_size GetTurnedSize(std::int32_t page) const;
    Extent GetPixels(const qv_size& turned, double scale) const;
    Extent GetMargins() const;
    void SetPlace(std::uint32_t page, const Extent& corner, const Extent& size);
    void PlaceAll(double scale);
    void PlaceInCells(std::uint32_t line, std::int64_t across, const Extent& cell, double scale);
    void PlaceClosely(std::uint32_t line, std::int64_t across, double scale);
    std::optional<double> GetFittingCells(ZoomMode mode, double width, double height) const;
    std::optional<double> GetFittingLine(ZoomMode mode, double width, double height, std::int32_t page) const;

    std::vector<qv_size> sizes_;
    /// The largest width and height of any page, turned.
    qv_size largest_;
    LayoutOptions options_;
    std::uint32_t columns_ = 1;
    std::vector<PagePlace> places_;
    std::vector<PlacedLine> lines_;
    Extent full_;
};

} // namespace QV::Viewer
