/*
 * Lays out the texts of cells, keeps the results for later calls, and cuts lines down to what
 * shows. Get counts the letters of a text and notes whether its overlong lines know where their
 * letters start; GetShownPart can cut only those. Past MostKept letters everything kept is dropped
 * and laid out again on demand.
 */
#include "ooxml/sheets/LongTexts.h"

#include <algorithm>

namespace QV::OOXML::Excel {

using namespace Content;

std::size_t CLongTexts::GetLength(const SCell& cell) const
{
    if (cell.type == CellType::Number || cell.type == CellType::Date) return 0;
    const CCellString* string = texts_.FindString(cell);
    if (string) return string->text.size();
    return cell.type == CellType::SharedString ? 0 : cell.length;
}

CLongTexts::TextPtr CLongTexts::Get(const SCell& cell, double width)
{
    const std::tuple key(cell.type, cell.first, cell.style, width);
    if (const auto found = kept_.find(key); found != kept_.end()) return found->second;
    const auto text = std::make_shared<SText>(SText{texts_.GetText(cell, width), {}});
    text->bounds = text->placed.GetBounds({0, 0, width, 0});
    for (const STextLine& line : text->placed.lines) {
        text->letters += line.runs.GetLength();
        if (line.width <= width || line.runs.GetLength() < STextLine::LongLine) continue;
        text->has_cut_lines |= !line.starts.empty();
        text->runs_from_right_to_left |= line.starts.empty();
    }
    const std::size_t length = GetLength(cell);
    // A single text beyond the bound is still kept when nothing else is. Callers that hold a
    // pointer keep their text after the clearing.
    if (kept_letters_ + length > MostKept && !kept_.empty()) {
        kept_.clear();
        kept_letters_ = 0;
        has_forgotten_ = true;
    }
    kept_letters_ += length;
    return kept_[key] = text;
}

STextLine GetShownPart(const STextLine& line, double& left, double from, double to)
{
    if (line.starts.empty()) return line;
    // The rest of a word that has no end.
    constexpr std::uint32_t most_hidden = 50;
    const std::uint32_t length = line.runs.GetLength();
    const auto find = [&](double place) {
        const auto found = std::ranges::upper_bound(line.starts, float(place - left));
        return std::uint32_t(std::clamp<std::ptrdiff_t>(found - line.starts.begin() - 1, 0, length));
    };
    const auto ends_word = [&](std::uint32_t unit) { return line.runs.GetUnit(unit) == u' '; };
    // With letters 5 wide, the places 27 and 28 of "one two six" both fall on the "w". The part
    // widens to "two", 15 wide, and left moves by 20.
    std::uint32_t first = find(from), end = find(to);
    // A line that ends at the very edge may seem to reach beyond it: places in lines are rounded.
    if (first == length) return line.GetPart(length, length);
    for (std::uint32_t steps = 0; first > 0 && !ends_word(first); --first)
        if (++steps > most_hidden && line.runs.IsBetweenCharacters(first)) break;
    if (first > 0 && first < end && ends_word(first)) ++first;
    for (std::uint32_t steps = 0; end < length && !ends_word(end); ++end)
        if (++steps > most_hidden && line.runs.IsBetweenCharacters(end)) break;
    STextLine part = line.GetPart(first, end);
    // The end may equal the length, so starts needs an entry for the end of the line too.
    part.width = line.starts[end] - line.starts[first];
    left += line.starts[first];
    return part;
}

} // namespace QV::OOXML::Excel
