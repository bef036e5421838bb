// Texts of cells: what they say, how wide they may be, and where their lines stand.
#include "base/Numbers.h"
#include "content/objects/RichVector.h"
#include "content/text/LineBuilder.h"
#include "ooxml/CellNumbers.h"
#include "ooxml/sheets/SheetPainter.h"

#include <algorithm>

namespace QV::OOXML::Excel {

using namespace Content;

// Stands for no limit in two places: the right end of the room behind the last column, and the
// line width of texts that don't wrap.
static constexpr double Unlimited = 1e6;

// Rows must be sorted by index, as the first visible one is found by halving. Rows without a
// height worth painting are hidden and skipped.
void CSheetPainter::PaintTexts()
{
    const SCellRange& range = view_.range;
    const std::vector<SRow>& rows = view_.sheet.GetRows();
    for (auto row = std::ranges::lower_bound(rows, range.first_row, {}, &SRow::index);
         row != rows.end() && row->index <= range.last_row; ++row)
        if (view_.sheet.GetRowHeights().GetSize(row->index) >= 0.001) PaintRowTexts(*row);
}

// Finds for each cell how far its text may run over empty neighbours. The cells must be sorted by
// column. If only A, B and E are stored, a text in B may go on through C and D up to the left edge
// of E.
void CSheetPainter::PaintRowTexts(const SRow& row)
{
    const SCellRange& range = view_.range;
    const std::vector<SCell>& cells = row.cells;
    // Nothing stands behind the last column of the sheet.
    const bool is_last = range.last_column == view_.sheet.GetArea().last_column;
    const double end = is_last ? Unlimited : GetX(range.last_column + 1);
    for (auto cell = std::ranges::lower_bound(cells, range.first_column, {}, &SCell::column);
         cell != cells.end() && cell->column <= range.last_column; ++cell) {
        if (!cell->has_value || cell->is_covered) continue;
        // The room first reaches from the row headings to the end of the range; the nearest stored
        // cells then narrow it.
        SRoom room{GetCellRect(row, *cell), view_.headings.width, end};
        // Text of a merged cell stays within the merged rectangle, so its neighbours don't matter.
        if (cell->merged != SCell::NotMerged) {
            room.cell = GetRect(view_.sheet.GetMergedRanges()[cell->merged]);
            room.left = room.cell.x;
            room.right = room.cell.GetMaxX();
        } else {
            // The previous cell may lie before the visible range, so the larger value keeps the
            // room from reaching into the headings. A stored neighbour is a border even without a
            // value.
            if (cell != cells.begin()) room.left = std::max(room.left, GetX(std::prev(cell)->column + 1));
            if (std::next(cell) != cells.end()) room.right = std::min(room.right, GetX(std::next(cell)->column));
        }
        // Tested after merging, since a merged cell may start in a hidden column and still have a
        // width.
        if (room.cell.width >= 0.001) PaintText(*cell, room);
    }
}

// An alignment set in the style wins; otherwise the type decides.
static CellAlignment GetAlignment(const SCell& cell, const CStyle& style)
{
    if (style.alignment != CellAlignment::General) return style.alignment;
    switch (cell.type) {
    case CellType::Boolean:
    case CellType::Error: return CellAlignment::Center;
    case CellType::Number:
    case CellType::Date: return CellAlignment::Right;
    default: return CellAlignment::Left;
    }
}

// Styles are kept by the address of the font, not by what it says. Fonts therefore have to stay in
// place as long as styles_ is in use, and two equal fonts at different addresses get a style each.
CTextStyle& CSheetPainter::GetTextStyle(const CFontDescription& font)
{
    CTextStyle*& style = styles_[&font];
    if (!style)
        style = &CTextStyle::Create(page_, {.font = workbook_.GetFont(font.face),
                                            .size = font.size,
                                            .fill = &CSolidBrush::Create(page_, font.color.ToColorValue())});
    return *style;
}

// Gathers the runs of a cell and passes them on to PaintLines. Only strings with runs of their own
// are painted as they are; all other values go through the number format first.
void CSheetPainter::PaintText(const SCell& cell, const SRoom& room)
{
    const CStyle& style = workbook_.styles.GetStyle(cell.style);
    const CCellString* rich = nullptr;
    if (cell.type == CellType::InlineString) rich = &view_.sheet.GetInlineString(cell);
    if (cell.type == CellType::SharedString) {
        // A shared string is stored by its index, and one past the end of the table paints
        // nothing.
        if (cell.first >= workbook_.strings.size()) return;
        rich = &workbook_.strings[cell.first];
    }
    CTextRuns runs;
    const auto add = [&](const CFontDescription& font, std::u16string_view text) {
        // Counted before the test below, so text that a font without a size hides is counted too.
        workbook_.letters.Take(text.size());
        if (font.size <= 0 || text.empty()) return;
        for (TextRunPtr& run : MakeRuns(GetTextStyle(font), text)) runs.Append(std::move(run));
    };
    if (rich && !rich->runs.empty()) {
        std::size_t first = 0;
        for (const CCellString::STextRun& run : rich->runs) {
            add(run.font ? *run.font : *style.font, std::u16string_view(rich->text).substr(first, run.length));
            // Moves on even if add left the run out, so that the later runs keep their places in
            // the text.
            first += run.length;
        }
    } else {
        add(*style.font,
            GetDisplayText(cell, style, rich ? std::u16string_view(rich->text) : view_.sheet.GetValue(cell),
                           room.cell.width));
        // Cleared for strings without runs too, so that PaintLines underlines or strikes them by
        // the font of the style.
        rich = nullptr;
    }
    if (!runs.IsEmpty()) PaintLines(runs, style, GetAlignment(cell, style), room, rich);
}

/// Repeats what the format fills the cell with.
static std::u16string FillCell(SFormattedText formatted, const STextRoom& room, double width)
{
    constexpr double most_characters = 1000;
    if (!formatted.fill_position) return std::move(formatted.text);
    const double filler = room.font.GetAdvance(formatted.fill) * room.size;
    // A filler without a width would divide by zero, and a text that already fills the cell has no
    // place for more. For a cell of 50, a text of 20 and a filler of 4, seven copies are put in.
    if (filler <= 0 || width >= room.width) return std::move(formatted.text);
    const auto count = std::size_t(std::min((room.width - width) / filler, most_characters));
    formatted.text.insert(*formatted.fill_position, count, formatted.fill);
    return std::move(formatted.text);
}

// Booleans, errors and cells with a broken format show their stored text. So does a date whose
// format isn't one for dates, and any value that the writer fails on with a CException.
std::u16string CSheetPainter::GetDisplayText(const SCell& cell, const CStyle& style, std::u16string_view text,
                                             double width)
{
    const bool is_text = cell.type == CellType::InlineString || cell.type == CellType::SharedString;
    const bool is_number = cell.type == CellType::Number;
    if ((!is_text && !is_number && cell.type != CellType::Date) || workbook_.styles.IsFormatBroken(style.number_format))
        return std::u16string(text);
    const CNumberFormat* format = workbook_.styles.GetNumberFormat(style.number_format);
    const auto metrics = workbook_.GetFont(style.font->face)->GetMetrics();
    const STextRoom room{*metrics, style.font->size, width};
    // Stored numbers are plain ASCII, so each unit can be narrowed to a char. One that can't be
    // parsed counts as 0.
    const double value = is_number ? ParseNumber<double>(std::string(text.begin(), text.end())).value_or(0) : 0;
    if (!format) return is_number ? workbook_.writer.FormatGeneral(value, room) : std::u16string(text);
    try {
        SFormattedText formatted;
        if (is_number)
            formatted = workbook_.writer.WriteNumber(*format, value);
        else if (is_text)
            formatted = workbook_.writer.WriteText(*format, text);
        else if (format->GetFirstSection().is_date)
            formatted = workbook_.writer.WriteDate(format->GetFirstSection(), ParseDateTime(text));
        else
            return std::u16string(text);
        // Texts and dates without a filler leave before the width is measured, so they are never
        // replaced by number signs.
        if (!is_number && !formatted.fill_position) return std::move(formatted.text);
        const double needed = GetTextWidth(formatted.text, room.font, room.size);
        const double sign = room.font.GetAdvance(u'#') * room.size;
        // A number that is cut could be misread, so signs take its place: with a width of 50 and
        // signs of 6 there are eight. A font in which the sign has no width gives an empty text.
        if (is_number && needed > width) return std::u16string(sign > 0 ? std::size_t(width / sign) : 0, u'#');
        return FillCell(std::move(formatted), room, needed);
    } catch (const CException&) {
        return std::u16string(text);
    }
}

/// The last line stands at the bottom of the cell.
void CSheetPainter::PaintLines(const CTextRuns& runs, const CStyle& style, CellAlignment alignment, const SRoom& room,
                               const CCellString* rich)
{
    const CRichText::Body body{runs, nullptr, {}};
    // Lines wrap at the width of the cell itself, not at that of the room beside it.
    std::vector<RCWrapLine> lines = RCLineBuilder(page_, body).WrapLines(style.wraps ? room.cell.width : Unlimited);
    double height = 0;
    for (const RCWrapLine& line : lines) height += line.ascent + line.descent;
    const bool is_too_high = height > room.cell.height + 0.01;
    double bottom = room.cell.GetMaxY();
    // Goes from the last line upwards. With a bottom of 100 and lines of ascent 8 and descent 2,
    // the baselines are 98 and 88, and what doesn't fit runs out at the top.
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        const double baseline = bottom - line->descent;
        bottom -= line->ascent + line->descent;
        std::uint32_t count = line->count;
        // A line break isn't painted. A line with nothing else is skipped, but bottom has already
        // moved, so the gap remains.
        if (count && runs.GetUnit(line->first + count - 1) == u'\n') --count;
        if (!count) continue;
        // Lines are aligned to the cell and may leave it: 80 wide and to the right in a cell from
        // 100 to 150, a line starts at 70. It is clipped only if the room ends before that.
        double left = room.cell.x;
        if (alignment == CellAlignment::Right) left += room.cell.width - line->width;
        if (alignment == CellAlignment::Center) left += (room.cell.width - line->width) / 2;
        // The small margin keeps rounding errors from causing a clip. The clip has the sides of
        // the room but the top and bottom of the cell.
        const bool is_too_wide = left < room.left - 0.01 || left + line->width > room.right + 0.01;
        const qv_rect clip{room.left, room.cell.y, room.right - room.left, room.cell.height};
        PaintLine(runs.GetPart(line->first, line->first + count), {left, baseline},
                  is_too_high || is_too_wide ? &clip : nullptr, rich ? CFontDescription() : *style.font);
    }
}

void CSheetPainter::PaintLine(CTextRuns runs, const qv_point& place, const qv_rect* clip, const CFontDescription& font)
{
    auto& object = target_.Append<CRichText>();
    object.InitMatrix(qv_matrix::Translation(place.x, place.y));
    for (const TextRunPtr& run : runs.GetList()) object.AppendRun(run);
    if (clip) {
        CPath& path = CPath::Create(page_);
        // The clip belongs to the text object, whose origin is the start of the baseline, so the
        // place is taken off: a clip from 60 for a line at 70 starts at -10.
        path.AddRectangle({clip->x - place.x, clip->y - place.y, clip->width, clip->height}, false, true);
        path.SetNonZero(true);
        object.SetClip(&path);
    }
    if (!font.is_underlined && !font.is_strike) return;
    CPath& path = CPath::Create(page_);
    // Needs the runs to be in the object already, as the lines span its whole length.
    if (font.is_underlined) path.AddUnderline(object, 0, object.GetLength());
    if (font.is_strike) path.AddStrikeout(object, 0, object.GetLength());
    auto& line = target_.Append<CRichVector>();
    // The path was made from the text object, so the vector takes over its matrix to lie at the
    // same place.
    line.InitMatrix(object.GetOwnMatrix());
    line.SetPaint({.path = &path,
                   .stroke = &CSolidBrush::Create(page_, font.color.ToColorValue()),
                   .pen = &CRichPen::Create(page_, 1)});
}

} // namespace QV::OOXML::Excel
