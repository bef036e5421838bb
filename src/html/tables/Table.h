// Tables. The body of a page is one, too, with a single cell: filling pages is placing that table.
//
// `CXHTMLProvider::BuildBody` makes one of the elements of a page. Then:
//
//     table->LayoutColumns(width, …);
//     for (const CellPtr& cell : table->GetCells())
//         … lay out its content in cell->OpenContext(table->GetCellContentWidth(*cell)) …
//     table->LayoutRows(height);
//     … table->Place(…) for one page after the other …
#pragma once

#include "html/tables/Cell.h"
#include "html/tables/CellGrid.h"
#include "html/tables/CollapseGrid.h"

#include <memory>
#include <vector>

namespace QV::XHTML {

class CTable final : public CPlacedObject {
public:
    /// `places`: see `CCellGrid`.
    CTable(const ISmartPtr<CEntity>& element, CStepBudget& places);
    ~CTable() override;

    ObjectType GetObjectType() const override { return ObjectType::Table; }
    IStyle* GetStyle() const override { return style_.Get(); }
    const StylePtr& GetStylePtr() const { return style_; }

    // Building

    /// Elements, texts and finished tables in the order of the page. What stands between cells is left out.
    void AddNode(const HTMLObjectPtr& node);
    /// Behind the last one.
    void Finish();
    /// Boxes that stand somewhere on the table, wherever their elements are: position "absolute" and "fixed".
    void AddPositioned(const PlaceContextPtr& box) { positioned_.push_back(box); }

    // Layout

    /// What the whole table needs, for the one around it.
    SCellNeeds Measure(const PictureMeasure& measure_picture);
    /// `width` is what there is room for, margins included.
    void LayoutColumns(double width, const PictureMeasure& measure_picture);
    /// Row by row; captions first.
    const std::vector<CellPtr>& GetCells() const { return cells_; }
    double GetCellContentWidth(const CTCell& cell) const;
    /// What stands above the grid.
    double GetTopInset() const { return margins_.top + frame_.top; }
    /// Between its borders; for positioned boxes.
    double GetContentWidth() const;
    /// Once the cells have their content. Then the rectangle is the table's size with its margins. `height`: what
    /// positioned boxes have room for, or 0.
    void LayoutRows(double height);

    PlaceState Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page) override;

private:
    struct SRow {
        StylePtr style;
        /// Of the group that it is in; both may be null.
        StylePtr group;
        /// Of the content. Above and below it, the most that cells have there for padding and borders.
        double height = 0, above = 0, below = 0;
        /// From the top of the grid.
        double top = 0;

        double GetBottom() const { return top + above + height + below; }
    };
    struct SColumn {
        double width = 0, before = 0, behind = 0;
        double left = 0;

        double GetRight() const { return left + before + width + behind; }
    };
    /// One whose content goes on with the next page.
    struct SOpenCell {
        CellPtr cell;
        /// Where its part of the page ends, on the page and from the top of the content. Cells may end at different
        /// heights, but all begin the next page at its top.
        double end = 0;
        std::optional<double> next{};
    };
    struct SInsets {
        double left = 0, top = 0, right = 0, bottom = 0;
    };

    // Building
    void BeginCell(const ISmartPtr<CEntity>& element);
    void BeginRow(const StylePtr& style);
    void MakeLines();

    // Layout
    void TakeColumnInsets();
    std::vector<SColumnWish> GetWishes() const;
    /// Between columns or rows: the line that cells share, or the space around them.
    double GetColumnGap(std::uint32_t line) const;
    double GetRowGap(std::uint32_t line) const;
    /// Padding, and the border unless it is shared.
    SInsets GetCellInsets(const CTCell& cell) const;
    void TakeRowHeights();
    void PlaceRows();
    void SizePositioned(double height);

    // Pages
    /// What happens on one page.
    struct SPageFill;
    PlaceState PlaceBody(Content::CRichCollection& target, const qv_point& origin, SPageArea& page);
    bool PlaceCaptions(Content::CRichCollection& target, qv_point corner, SPageArea& page);
    bool PlaceNextRow(SPageFill& fill);
    qv_point GetContentCorner(const CTCell& cell) const;
    bool PlaceCell(SOpenCell& open, SPageFill& fill);
    void EndPage(SPageFill& fill) const;
    void DropRowsBefore(std::uint32_t row);
    bool PlacePositioned(Content::CRichCollection& target, const qv_point& origin, SPageArea& page);
    bool PlaceMetBoxes(Content::CRichCollection& target, const qv_point& corner, SPageArea& page);
    qv_rect GetCellBox(const CTCell& cell) const;
    void DrawBoxes(SPageFill& fill);
    void DrawBox(const SPageFill& fill, qv_rect box, const StylePtr& style, double end);
    void DrawLines(const SPageFill& fill);

    ISmartPtr<CEntity> element_;
    StylePtr style_;
    bool is_body_;
    /// Captions, then the cells in the order of the grid.
    std::vector<CellPtr> cells_;
    std::uint32_t caption_count_ = 0;
    CCellGrid grid_;
    std::vector<SRow> rows_;
    std::vector<SColumn> columns_;
    /// Null for cells with borders of their own.
    std::unique_ptr<CCollapseGrid> lines_;
    std::vector<PlaceContextPtr> positioned_;
    /// Those that were met on pages; places count from the corner of the grid.
    std::vector<SPositioned> met_boxes_;
    /// What is being filled; null between cells.
    CTCell* open_cell_ = nullptr;
    /// Of the head, body or foot that is being filled.
    StylePtr open_group_;

    double available_ = 0;
    SInsets margins_;
    /// Border and padding of the table itself.
    SInsets frame_;
    double grid_width_ = 0, grid_height_ = 0;
    double caption_height_ = 0;

    /// The first row of which nothing is on a page yet.
    std::uint32_t next_row_ = 0;
    std::size_t next_cell_ = 0;
    /// Those before it, and behind the captions, are gone.
    std::size_t first_cell_ = 0;
    // Cells above it.
    std::vector<SOpenCell> open_cells_;
    /// Some of their background is left for the next page.
    std::vector<CellPtr> open_boxes_;
};

using TablePtr = ISmartPtr<CTable>;

} // namespace QV::XHTML
