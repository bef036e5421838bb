// How much room the texts of a sheet take beyond their cells.
#pragma once

#include "content/RCHolder.h"
#include "ooxml/sheets/CellTexts.h"

namespace QV::OOXML::Excel {

/// A cell that may show on several pages: a long text, or a merged range.
struct SSpread {
    const SRow* row;
    const SCell* cell;
    /// Where its text stands.
    SCellRange text;
    SCellRange whole;
    /// What drawing the text takes on each page; 0 for short ones.
    std::uint64_t letters;
};

/// To be asked before a sheet is cut into pages.
class CSheetFit {
public:
    CSheetFit(SWorkbook& workbook, CWorksheetPart& sheet);

    /// Gives rows without a height the one that their texts need, as all programs do that open such files.
    void GrowRows();
    /// Lets the sheet's area reach as far as its texts and merged ranges do.
    /// Code 0x4005 when drawing the texts would take more letters than the workbook has left.
    std::vector<SSpread> FindSpreads();
    std::uint64_t GetDrawnLetters() const { return drawn_letters_; }

private:
    struct SMeasured {
        /// From the lower left corner of the cell.
        qv_rect bounds;
        std::uint64_t letters;
    };

    SMeasured MeasureText(const SCell& cell, double width, double room);
    double GetNeededHeight(const SRow& row);
    double GetLineHeight(const CFontDescription& font);
    /// False for all that surely stands in one line of the cell's font, within the width.
    bool MayNeedMore(const SCell& cell, const CStyle& style, double width) const;
    std::optional<SCellRange> FindTextRange(const SRow& row, const SCell& cell, std::uint64_t& letters);

    SWorkbook& workbook_;
    CWorksheetPart& sheet_;
    CRCHolder holder_;
    const ISmartPtr<Content::CRichContent> scratch_ =
        holder_.CreateRichContent(0, 0, Content::ContentOption::ComplexText);
    CCellTexts texts_;
    std::map<const CFontDescription*, double> line_heights_;
    /// Of long shared strings, which may stand in every cell: by number, style, width and room.
    std::map<std::tuple<std::uint32_t, std::uint32_t, double, double>, SMeasured> measured_;
    std::uint64_t drawn_letters_ = 0;
};

} // namespace QV::OOXML::Excel
