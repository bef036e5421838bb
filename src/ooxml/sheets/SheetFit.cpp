#include "ooxml/sheets/SheetFit.h"

#include <algorithm>

namespace QV::OOXML::Excel {

static constexpr double LeastSize = 0.001;

CSheetFit::CSheetFit(SWorkbook& workbook, CWorksheetPart& sheet)
    : workbook_(workbook),
      sheet_(sheet),
      texts_(workbook, sheet, *scratch_)
{}

bool CSheetFit::MayNeedMore(const SCell& cell, const CStyle& style, double width) const
{
    // These become shorter, or "###".
    if (cell.type == CellType::Number || cell.type == CellType::Date) return false;
    const CCellString* string = texts_.FindString(cell);
    if (!string && cell.type == CellType::SharedString) return false;
    if (string && !string->runs.empty()) return true;
    const std::u16string_view text = string ? std::u16string_view(string->text) : sheet_.GetValue(cell);
    // Hardly any letter is wider than its font is high.
    return double(text.size()) * style.font->size > width || text.find(u'\n') != text.npos;
}

CSheetFit::SMeasured CSheetFit::MeasureText(const SCell& cell, double width, double room)
{
    const auto measure = [&]() -> SMeasured {
        const std::uint64_t before = workbook_.letters.GetLeft();
        const SPlacedText text = texts_.GetText(cell, width, room);
        std::uint64_t letters = before - workbook_.letters.GetLeft();
        // Long lines are cut on each page, which takes their letters again.
        constexpr std::uint32_t long_line = 200;
        for (const STextLine& line : text.lines)
            if (line.runs.GetLength() > long_line) letters += line.runs.GetLength();
        return {text.GetBounds({0, 0, width, 0}), letters};
    };
    constexpr std::size_t long_text = 100;
    const CCellString* string = cell.type == CellType::SharedString ? texts_.FindString(cell) : nullptr;
    if (!string || string->text.size() < long_text) return measure();
    const std::tuple key(cell.first, cell.style, width, room);
    const auto found = measured_.find(key);
    return found != measured_.end() ? found->second : measured_.emplace(key, measure()).first->second;
}

// Rows

double CSheetFit::GetLineHeight(const CFontDescription& font)
{
    const auto [found, is_new] = line_heights_.try_emplace(&font);
    if (is_new) {
        const auto metrics = workbook_.GetFont(font.face)->GetMetrics();
        found->second = (metrics->GetAscent() + metrics->GetDescent()) * font.size;
    }
    return found->second;
}

double CSheetFit::GetNeededHeight(const SRow& row)
{
    double height = 0;
    for (const SCell& cell : row.cells) {
        if (!cell.has_value || cell.merged != SCell::NotMerged) continue;
        const double width = sheet_.GetColumns().GetSize(cell.column);
        if (width < LeastSize) continue;
        const CStyle& style = workbook_.styles.GetStyle(cell.style);
        // Without wrapping only line feeds and other fonts make a text higher, not its length.
        const bool is_high = MayNeedMore(cell, style, style.wraps ? width : 1e9);
        height = std::max(height, is_high ? MeasureText(cell, width, width).bounds.height : GetLineHeight(*style.font));
    }
    return height;
}

void CSheetFit::GrowRows()
{
    sheet_.GrowRows([this](const SRow& row) { return GetNeededHeight(row); });
}

// Beyond their cells

std::optional<SCellRange> CSheetFit::FindTextRange(const SRow& row, const SCell& cell, std::uint64_t& letters)
{
    const qv_rect rect = sheet_.GetRect(sheet_.GetRange(row, cell));
    if (!cell.has_value || rect.width < LeastSize || rect.height < LeastSize) return std::nullopt;
    const bool is_merged = cell.merged != SCell::NotMerged;
    if (!is_merged && !MayNeedMore(cell, workbook_.styles.GetStyle(cell.style), rect.width)) return std::nullopt;
    const qv_rect room = sheet_.GetTextRoom(row, cell);
    if (!is_merged && room.width <= rect.width) return std::nullopt;
    const SMeasured measured = MeasureText(cell, rect.width, room.width);
    letters = measured.letters;
    qv_rect text = measured.bounds;
    text.x += rect.x;
    text.y += rect.GetMaxY();
    text.Intersect(room);
    // A hair's breadth is worth no page.
    constexpr double edge = 0.5;
    const CAxis &columns = sheet_.GetColumns(), &rows = sheet_.GetRowHeights();
    SCellRange range{columns.Find(text.x + edge), row.index, columns.Find(text.GetMaxX() - edge), row.index};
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
            const SCellRange own{cell.column, row.index, cell.column, row.index};
            std::uint64_t letters = 0;
            const SCellRange text = FindTextRange(row, cell, letters).value_or(own);
            // Sooner than after seconds of drawing.
            drawn_letters_ += letters;
            if (drawn_letters_ > workbook_.letters.GetLeft()) ThrowError(Error::InvalidFormat);
            const SCellRange whole = cell.merged != SCell::NotMerged ? sheet_.GetRange(row, cell) : text;
            if (whole == own) continue;
            spreads.push_back({&row, &cell, text, whole, letters});
            sheet_.Extend(whole.last_column, whole.last_row);
        }
    return spreads;
}

} // namespace QV::OOXML::Excel
