/*
 * Measures texts to make rows high enough and to find cells whose text or merged range goes beyond
 * their own place. Both tasks ask MayNeedMore first, a cheap guess that spares short texts a
 * layout, and then MeasureText. FindSpreads works with the present heights of the rows, so
 * GrowRows has to come before it if rows are to grow. On the way the letters of long texts are
 * added up, and too many end the work with an error.
 */
#include "ooxml/sheets/SheetFit.h"

#include <algorithm>

namespace QV::OOXML::Excel {

static constexpr double LeastSize = 0.001;

CSheetFit::CSheetFit(SWorkbook& workbook, CWorksheetPart& sheet, CLongTexts& long_texts)
    : workbook_(workbook),
      sheet_(sheet),
      long_texts_(long_texts),
      texts_(workbook, sheet, *scratch_, workbook.letters)
{}

bool CSheetFit::MayNeedMore(const SCell& cell, const CStyle& style, double width) const
{
    // These become shorter, or "###".
    if (cell.type == CellType::Number || cell.type == CellType::Date) return false;
    const CCellString* string = texts_.FindString(cell);
    if (!string && cell.type == CellType::SharedString) return false;
    // Runs may bring fonts of their own, so the size in the style proves nothing.
    if (string && !string->runs.empty()) return true;
    // 20 letters at size 11 count as 220 and ask for a layout in a column of 100, even if they
    // turn out to fit: too high a guess only costs time.
    const std::u16string_view text = string ? std::u16string_view(string->text) : sheet_.GetValue(cell);
    // Hardly any letter is wider than its font is high.
    return double(text.size()) * style.font->size > width || text.find(u'\n') != text.npos;
}

qv_rect CSheetFit::MeasureText(const SCell& cell, double width)
{
    // Long texts go through the store, where a later call with the same width can find the layout
    // again.
    if (long_texts_.IsLong(cell)) return long_texts_.Get(cell, width)->bounds;
    return texts_.GetText(cell, width).GetBounds({0, 0, width, 0});
}

// Rows

double CSheetFit::GetLineHeight(const CFontDescription& font)
{
    // The key is the address of the font description, so descriptions have to stay in place as
    // long as the heights are used.
    const auto [found, is_new] = line_heights_.try_emplace(&font);
    if (is_new) {
        const auto metrics = workbook_.GetFont(font.face)->GetMetrics();
        found->second = (metrics->GetAscent() + metrics->GetDescent()) * font.size;
    }
    return found->second;
}

double CSheetFit::GetNeededHeight(const SRow& row)
{
    // Stays 0 for a row in which no cell counts.
    double height = 0;
    for (const SCell& cell : row.cells) {
        if (!cell.has_value || cell.merged != SCell::NotMerged) continue;
        const double width = sheet_.GetColumns().GetSize(cell.column);
        if (width < LeastSize) continue;
        const CStyle& style = workbook_.styles.GetStyle(cell.style);
        // Without wrapping only line feeds and other fonts make a text higher, not its length.
        const bool is_high = MayNeedMore(cell, style, style.wraps ? width : 1e9);
        height = std::max(height, is_high ? MeasureText(cell, width).height : GetLineHeight(*style.font));
    }
    return height;
}

void CSheetFit::GrowRows()
{
    sheet_.GrowRows([this](const SRow& row) { return GetNeededHeight(row); });
}

// Beyond their cells

void CSheetFit::CountLetters(const SCell& cell, const qv_rect& rect, const qv_rect& room)
{
    if (!long_texts_.IsLong(cell)) return;
    const CLongTexts::TextPtr text = long_texts_.Get(cell, rect.width);
    // Beside them stands the rest of a word.
    constexpr double rest = 20;
    auto letters = double(text->letters);
    // Letters that run from right to left take several times as long, and their lines stay whole.
    constexpr double joined = 4;
    if (text->has_cut_lines)
        letters = std::min(letters, letters * room.width / text->bounds.width + rest);
    else if (text->runs_from_right_to_left)
        letters *= joined;
    letters_ += std::uint64_t(letters);
    // Only the share of the height that the cell has room for counts: 0.005 for a text 3000 high
    // in a cell of 15. The lower bound of 1 avoids dividing by a height of 0.
    shown_letters_ += std::uint64_t(letters * std::min(1.0, rect.height / std::max(text->bounds.height, 1.0)));
    // Sooner than after seconds of drawing.
    if (shown_letters_ > workbook_.letters.GetLeft()) ThrowError(Error::InvalidFormat);
}

std::optional<SCellRange> CSheetFit::FindTextRange(const SRow& row, const SCell& cell)
{
    const qv_rect rect = sheet_.GetRect(sheet_.GetRange(row, cell));
    if (!cell.has_value || rect.width < LeastSize || rect.height < LeastSize) return std::nullopt;
    const bool is_merged = cell.merged != SCell::NotMerged;
    if (!is_merged && !MayNeedMore(cell, workbook_.styles.GetStyle(cell.style), rect.width)) return std::nullopt;
    const qv_rect room = sheet_.GetTextRoom(row, cell);
    // Has to come before the next test: a long text that ends at the edges of its own cell counts
    // as well.
    CountLetters(cell, rect, room);
    if (!is_merged && room.width <= rect.width) return std::nullopt;
    qv_rect text = MeasureText(cell, rect.width);
    // The bounds are relative to the lower left corner of the cell, so they move there before they
    // are cut to the room.
    text.x += rect.x;
    text.y += rect.GetMaxY();
    text.Intersect(room);
    // A hair's breadth is worth no page.
    constexpr double edge = 0.5;
    const CAxis &columns = sheet_.GetColumns(), &rows = sheet_.GetRowHeights();
    // A text that ends at 100.3, where a column ends at 100, is looked up at 99.8 and stays in
    // that column.
    SCellRange range{columns.Find(text.x + edge), row.index, columns.Find(text.GetMaxX() - edge), row.index};
    // With a text narrower than both edges together, the end would come before the beginning.
    range.last_column = std::max(range.first_column, range.last_column);
    if (is_merged) {
        range.first_row = rows.Find(text.y + edge);
        range.last_row = std::max(range.first_row, rows.Find(text.GetMaxY() - edge));
    }
    return range;
}

std::vector<SSpread> CSheetFit::FindSpreads()
{
    std::vector<SSpread> spreads;
    for (const SRow& row : sheet_.GetRows())
        for (const SCell& cell : row.cells) {
            if (cell.is_covered) continue;
            if (!cell.has_value && !workbook_.styles.GetStyle(cell.style).ShowsOnPaper()) continue;
            const SCellRange own{cell.column, row.index, cell.column, row.index};
            const SCellRange text = FindTextRange(row, cell).value_or(own);
            // A merged cell spreads even without a text: its text range is then its own cell, its
            // whole range the merged one.
            const SCellRange whole = cell.merged != SCell::NotMerged ? sheet_.GetRange(row, cell) : text;
            if (whole == own) continue;
            // Points into the rows of the sheet, so these must not move while the spreads are in
            // use.
            spreads.push_back({&row, &cell, text, whole});
            sheet_.Extend(whole.last_column, whole.last_row);
        }
    return spreads;
}

} // namespace QV::OOXML::Excel
