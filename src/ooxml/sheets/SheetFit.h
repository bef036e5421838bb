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
};

/// To be asked before a sheet is cut into pages.
class CSheetFit {
public:
    CSheetFit(SWorkbook& workbook, CWorksheetPart& sheet);

    /// Gives rows without a height the one that their texts need, as all programs do that open such files.
    void GrowRows();
    /// Lets the sheet's area reach as far as its texts and merged ranges do.
    std::vector<SSpread> FindSpreads();

private:
    double GetNeededHeight(const SRow& row);
    double GetLineHeight(const CFontDescription& font);
    /// False for all that surely stands in one line of the cell's font, within the width.
    bool MayNeedMore(const SCell& cell, const CStyle& style, double width) const;
    std::optional<SCellRange> FindTextRange(const SRow& row, const SCell& cell);

    SWorkbook& workbook_;
    CWorksheetPart& sheet_;
    CRCHolder holder_;
    const ISmartPtr<Content::CRichContent> scratch_ =
        holder_.CreateRichContent(0, 0, Content::ContentOption::ComplexText);
    CCellTexts texts_;
    std::map<const CFontDescription*, double> line_heights_;
};

} // namespace QV::OOXML::Excel
