// Draws a part of a sheet on a page.
#pragma once

#include "base/Guards.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichText.h"
#include "content/paint/Path.h"
#include "ooxml/sheets/FormatWriter.h"
#include "ooxml/sheets/Worksheet.h"

namespace QV::OOXML::Excel {

/// What all sheets of a workbook share.
struct SWorkbook {
    const CStylesPart& styles;
    const std::vector<CCellString>& strings;
    CFormatWriter writer;
    /// Letters on all pages together: one long text may stand in every cell.
    CStepBudget letters;
    std::map<SFontChoice, Content::TextFontPtr> fonts{};

    const Content::TextFontPtr& GetFont(const SFontChoice& face);
};

/// Which part of it, and with what around it.
struct SSheetView {
    const CWorksheetPart& sheet;
    SCellRange range;
    bool shows_gridlines;
    /// Of column letters and row numbers; empty without them.
    qv_size headings;

    qv_point GetStart() const;
    /// Without headings.
    qv_size GetSize() const;
};

/// For one page. Lengths are points from where the cells of the page begin.
class CSheetPainter {
public:
    CSheetPainter(SWorkbook& workbook, const SSheetView& view, Content::CRichContent& page, const qv_point& place);
    void Paint();

private:
    struct SRoom {
        qv_rect cell;
        /// How far a text may run over its neighbours.
        double left, right;
    };

    void PaintGrid();
    void PaintHeading(std::u16string_view text, const qv_rect& rect);
    void PaintFills();
    void PaintTexts();
    void PaintRowTexts(const SRow& row);
    void PaintBorders();
    void PaintDrawings();

    template<class Use>
    void ForEachCell(Use use);
    qv_rect GetRect(const SCellRange& range) const;
    qv_rect GetCellRect(const SRow& row, const SCell& cell) const;
    double GetX(std::uint32_t column) const { return view_.sheet.GetColumns().GetStart(column) - start_.x; }
    double GetY(std::uint32_t row) const { return view_.sheet.GetRowHeights().GetStart(row) - start_.y; }

    void PaintText(const SCell& cell, const SRoom& room);
    void PaintLines(const Content::CTextRuns& runs, const CStyle& style, CellAlignment alignment, const SRoom& room,
                    const CCellString* rich);
    void PaintLine(Content::CTextRuns runs, const qv_point& place, const qv_rect* clip, const CFontDescription& font);
    std::u16string GetDisplayText(const SCell& cell, const CStyle& style, std::u16string_view text, double width);
    Content::CTextStyle& GetTextStyle(const CFontDescription& font);

    Content::CPath& GetFill(const SHexColor& color);
    Content::CPath& GetLine(const SHexColor& color, double width);
    void FlushFills();
    void FlushLines();

    SWorkbook& workbook_;
    const SSheetView& view_;
    Content::CRichContent& page_;
    Content::CRichCollection& target_;
    qv_point start_;
    // One object for all that looks the same, as long as nothing else comes between.
    std::map<std::uint32_t, Content::CPath*> fills_;
    std::map<std::pair<std::uint32_t, double>, Content::CPath*> lines_;
    std::map<const CFontDescription*, Content::CTextStyle*> styles_;
};

/// "A", and "AAA" for 702.
std::u16string GetColumnName(std::uint32_t column);

} // namespace QV::OOXML::Excel
