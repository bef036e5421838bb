// How much room the texts of a sheet take beyond their cells.
#pragma once

#include "ooxml/sheets/LongTexts.h"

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
    CSheetFit(SWorkbook& workbook, CWorksheetPart& sheet, CLongTexts& long_texts);

    /// Gives rows without a height the one that their texts need, as all programs do that open such files.
    void GrowRows();
    /// Lets the sheet's area reach as far as its texts and merged ranges do.
    /// Code 0x4005 when drawing the texts would take more letters than the workbook has left.
    std::vector<SSpread> FindSpreads();
    /// Whether the sheet's long texts are short enough for those lines, too, that no row shows.
    /// What drawing the long texts will take, after `FindSpreads`.
    std::uint64_t GetShownLetters() const { return shown_letters_; }
    bool MayDrawHiddenLines() const { return letters_ <= MostHiddenLetters; }

private:
    static constexpr std::uint64_t MostHiddenLetters = 5'000'000;

    /// From the lower left corner of the cell.
    qv_rect MeasureText(const SCell& cell, double width);
    double GetNeededHeight(const SRow& row);
    double GetLineHeight(const CFontDescription& font);
    /// False for all that surely stands in one line of the cell's font, within the width.
    bool MayNeedMore(const SCell& cell, const CStyle& style, double width) const;
    std::optional<SCellRange> FindTextRange(const SRow& row, const SCell& cell);
    void CountLetters(const SCell& cell, const qv_rect& rect, const qv_rect& room);

    SWorkbook& workbook_;
    CWorksheetPart& sheet_;
    CLongTexts& long_texts_;
    CRCHolder holder_;
    const ISmartPtr<Content::CRichContent> scratch_ =
        holder_.CreateRichContent(0, 0, Content::ContentOption::ComplexText);
    CCellTexts texts_;
    std::map<const CFontDescription*, double> line_heights_;
    /// Of long texts: what pages would draw with hidden lines, and without them.
    std::uint64_t letters_ = 0, shown_letters_ = 0;
};

} // namespace QV::OOXML::Excel
