// Texts that are much longer than their cells.
#pragma once

#include "content/RCHolder.h"
#include "ooxml/sheets/CellTexts.h"

#include <limits>

namespace QV::OOXML::Excel {

/// Lays them out once, however many cells and pages show them: each page copies the letters that it needs.
///
/// Belongs to one sheet, which outlives it.
class CLongTexts {
public:
    struct SText {
        SPlacedText placed;
        /// From the lower left corner of its cell.
        qv_rect bounds;
        /// Without those that no cell shows.
        std::size_t letters = 0;
        /// Pages copy whole lines of the others.
        bool has_cut_lines = false;
        bool runs_from_right_to_left = false;
    };
    using TextPtr = std::shared_ptr<const SText>;

    CLongTexts(SWorkbook& workbook, const CWorksheetPart& sheet)
        : sheet_(sheet),
          texts_(workbook, sheet, *content_, letters)
    {}

    bool IsLong(const SCell& cell) const { return GetLength(cell) >= STextLine::LongLine; }
    /// Of texts that are stored as such.
    std::size_t GetLength(const SCell& cell) const;
    /// `width`: of the cell, or of all that it is merged with.
    TextPtr Get(const SCell& cell, double width);
    /// They are too many to be kept: some pages lay them out again.
    bool HasForgotten() const { return has_forgotten_; }

    /// What laying them out may take. Only the layout needs a bound: pages have the same texts again.
    CStepBudget letters{std::numeric_limits<std::uint64_t>::max()};

private:
    static constexpr std::size_t MostKept = 4'000'000;

    const CWorksheetPart& sheet_;
    CRCHolder holder_;
    const ISmartPtr<Content::CRichContent> content_ =
        holder_.CreateRichContent(0, 0, Content::ContentOption::ComplexText);
    CCellTexts texts_;
    /// By kind, number, style and width.
    std::map<std::tuple<CellType, std::uint32_t, std::uint32_t, double>, TextPtr> kept_;
    std::size_t kept_letters_ = 0;
    bool has_forgotten_ = false;
};

/// Leaves only what shows between two places of a line that begins at `left`, and moves that. Words stay whole, for
/// those who search. Only lines of long texts are cut.
STextLine GetShownPart(const STextLine& line, double& left, double from, double to);

} // namespace QV::OOXML::Excel
