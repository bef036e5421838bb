/*
 * Checks how cells that span columns and rows share out the places of a table grid. Build turns a
 * short text into AddRow, AddCell and EndRowGroup calls and closes with Finish; Draw then spells
 * the grid back, so a case is a pair of texts. Letters follow the order in which cells were added,
 * and a dot is a place that no cell covers.
 */
#include "html/tables/CellGrid.h"

#include "base/Exception.h"

#include <gtest/gtest.h>

namespace QV::XHTML {
namespace {

/// Cells as "columns x rows"; "|" begins a row, "=" a row group.
CCellGrid Build(std::string_view text)
{
    static CStepBudget places(1'000'000);
    CCellGrid grid(places);
    // The first row is open from the start, so "| 1x1" puts an empty row above its cell.
    grid.AddRow();
    for (std::size_t index = 0; index < text.size(); ++index) {
        if (text[index] == '|') grid.AddRow();
        if (text[index] == '=') grid.EndRowGroup();
        // Spans are single digits. The index moves on to the second one, so that it isn't read as
        // the start of another cell.
        if (std::isdigit(text[index])) {
            grid.AddCell(std::uint32_t(text[index] - '0'), std::uint32_t(text[index + 2] - '0'));
            index += 2;
        }
    }
    grid.Finish();
    return grid;
}

/// A letter for each place.
std::string Draw(const CCellGrid& grid)
{
    std::string text;
    for (std::uint32_t row = 0; row < grid.GetRowCount(); ++row) {
        if (row) text += '|';
        for (std::uint32_t column = 0; column < grid.GetColumnCount(); ++column) {
            const std::uint32_t cell = grid.GetCell(column, row);
            text += cell == CCellGrid::NoCell ? '.' : char('A' + cell);
        }
    }
    return text;
}

TEST(HtmlCellGrid, CellsNeverLieOnEachOther)
{
    const std::pair<const char*, const char*> cases[] = {
        {"1x1 1x1 | 1x1", "AB|C."},
        // The widest row counts, wherever it stands.
        {"1x1 | 1x1 1x1 1x1", "A..|BCD"},
        {"1x2 1x1 | 1x1 | 1x1 1x1", "AB|AC|DE"},
        {"2x2 1x3 | | 1x1 1x1", "AAB|AAB|CDB"},
        {"1x1 1x2 1x1 | 3x1 | 1x1 1x1 1x1", "ABC|DB.|EFG"},
        // Beyond the grid on both axes.
        {"1x1 9x9 | 1x1", "AB|CB"},
        {"9x1 | 1x1 1x1", "AA|BC"},
        {"1x9 1x1 =| 1x1 1x1", "AB|CD"},
        {"| 1x1", ".|A"},
        {"1x3 1x1 | | ", "AB|A.|A."},
    };
    for (const auto& [cells, drawing] : cases) EXPECT_EQ(Draw(Build(cells)), drawing) << cells;
    const CCellGrid grid = Build("1x1 9x9 | 1x1");
    EXPECT_EQ(grid.GetPlaces()[1], (SCellPlace{1, 0, 1, 2}));
}

TEST(HtmlCellGrid, RefusesSpansThatFillTheMemory)
{
    // Of all tables of a document together.
    CStepBudget places(100'000);
    const auto build = [&](std::uint32_t rows) {
        CCellGrid grid(places);
        grid.AddRow();
        grid.AddCell(1'000'000'000, 1'000'000'000);
        for (std::uint32_t row = 1; row < rows; ++row) grid.AddRow();
        grid.Finish();
    };
    build(40);
    build(40);
    // One such grid fits; the third throws because the first two have drawn on the same budget.
    EXPECT_THROW(build(40), CException);
}

} // namespace
} // namespace QV::XHTML
