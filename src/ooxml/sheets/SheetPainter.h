// Draws a part of a sheet on a page.
#pragma once

#include "content/objects/RichGroup.h"
#include "content/paint/Path.h"
#include "ooxml/sheets/LongTexts.h"

#include <span>

namespace QV::OOXML::Excel {

struct SCellPlace {
    const SRow* row;
    const SCell* cell;
};

/// Which part of it, and with what around it.
struct SSheetView {
    const CWorksheetPart& sheet;
    SCellRange range;
    bool shows_gridlines;
    /// Of column letters and row numbers; empty without them.
    qv_size headings;
    /// Cells of other pages that go on here.
    std::span<const SCellPlace> visitors{};
    /// Of long texts, those lines that are cut off at the top of their row: for who searches.
    bool has_hidden_lines = true;

    qv_point GetStart() const;
    /// Without headings.
    qv_size GetSize() const;
};

/// For one page. Lengths are points from where the cells of the page begin.
class CSheetPainter {
public:
    CSheetPainter(SWorkbook& workbook, CLongTexts& long_texts, const SSheetView& view, Content::CRichContent& page,
                  const qv_point& place);
    void Paint();

private:
    void PaintGrid();
    void PaintHeading(std::u16string_view text, const qv_rect& rect);
    /// Of cells with a text, or of all others.
    void PaintFills(bool of_texts);
    void PaintTexts();
    void PaintText(const SRow& row, const SCell& cell);
    void PaintLines(const SPlacedText& text, const SCell& cell, const qv_rect& rect, const qv_rect& room);
    void PaintLine(const STextLine& line, const qv_point& place, const qv_rect* clip);
    void PaintMarks(const STextLine& line, Content::CRichText& text, Content::CPath* clip);
    void PaintBorders();
    void PaintBorder(const CBorder& border, const qv_rect& rect, const std::array<bool, 4>& has_side);
    void PaintDrawings();

    template<class Use>
    void ForEachCell(Use use);
    /// Of those that look like their row or column: the columns side by side, from the first up to and with the last.
    template<class Use>
    void ForEachEmptyPlace(Use use);
    /// On the page.
    qv_rect Place(qv_rect rect) const;
    /// What cells have of the page.
    qv_rect GetArea() const { return {{view_.headings.width, view_.headings.height}, view_.GetSize()}; }
    double GetX(std::uint32_t column) const { return view_.sheet.GetColumns().GetStart(column) - start_.x; }
    double GetY(std::uint32_t row) const { return view_.sheet.GetRowHeights().GetStart(row) - start_.y; }

    Content::CPath& GetFill(const SHexColor& color);
    Content::CPath& GetLine(const SHexColor& color, double width, LineDashes dashes = LineDashes::None);
    Content::CRichPen& MakePen(double width, LineDashes dashes);
    void FlushFills();
    void FlushLines();

    SWorkbook& workbook_;
    CLongTexts& long_texts_;
    const SSheetView& view_;
    Content::CRichContent& page_;
    Content::CRichCollection& target_;
    CCellTexts texts_;
    const CFontDescription heading_font_;
    qv_point start_;
    // One object for all that looks the same, as long as nothing else comes between.
    std::map<std::uint32_t, Content::CPath*> fills_;
    std::map<std::tuple<std::uint32_t, double, LineDashes>, Content::CPath*> lines_;
};

/// "A", and "AAA" for 702.
std::u16string GetColumnName(std::uint32_t column);

} // namespace QV::OOXML::Excel
