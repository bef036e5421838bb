#include "system/text/Analysis.h"

#include "base/Ascii.h"
#include "base/Scripts.h"
#include "base/Unicode.h"
#include "system/Module.h"
#include "system/TextModule.h"
#include "system/text/EuropeanText.h"

#include <numeric>

namespace QV::Text {

std::vector<std::uint8_t> GetBidiLevels(std::u16string_view text, bool right_to_left)
{
    std::vector<std::uint8_t> levels(text.size());
    // All that runs the other way, or says so, stands behind this.
    if (!right_to_left && std::ranges::all_of(text, [](char16_t unit) { return unit < Scripts::EndOfEuropean; }))
        return levels;
    if (const auto* module = OS::OpenModule<TextModule>(); module && !text.empty())
        module->get_levels(text, right_to_left, levels);
    return levels;
}

bool StartsRightToLeft(std::u16string_view text)
{
    const auto decides =
        std::ranges::find_if(text, [&](char16_t unit) { return Ascii::IsLetter(unit) || unit >= 0xC0; });
    if (decides == text.end() || Ascii::IsLetter(*decides)) return false;
    // Letters keep their direction in any paragraph, signs take that of the paragraph, and numbers go on a level above.
    const std::vector<std::uint8_t> to_right = GetBidiLevels(text, false);
    if (std::ranges::none_of(to_right, [](std::uint8_t level) { return level & 1; })) return false;
    const std::vector<std::uint8_t> to_left = GetBidiLevels(text, true);
    for (std::size_t unit = 0; unit < text.size(); ++unit) {
        if (to_right[unit] & 1) return true;
        if (to_right[unit] == 0 && to_left[unit] == 2 && !Ascii::IsDigit(text[unit])) return false;
    }
    return false;
}

std::vector<Boundary> GetBoundaries(std::u16string_view text)
{
    std::vector<Boundary> boundaries(text.size());
    if (FindEuropeanBoundaries(text, boundaries)) return boundaries;
    std::fill(boundaries.begin(), boundaries.end(), Boundary{});
    if (const auto* module = OS::OpenModule<TextModule>(); module && !text.empty())
        module->get_boundaries(text, boundaries);
    return boundaries;
}

std::uint32_t FindCharacterEnd(std::span<const Boundary> boundaries, std::uint32_t first)
{
    do ++first;
    while (first < boundaries.size() && !boundaries[first].begins_character);
    return first;
}

bool NeedsNoGlyph(char32_t character)
{
    return character < ' ' || (character >= 0x7F && character < 0xA0) || character == 0xAD ||
           (character >= 0x200B && character <= 0x200F) || (character >= 0x2028 && character <= 0x202E) ||
           (character >= 0x2060 && character <= 0x206F) || (character >= 0xFE00 && character <= 0xFE0F) ||
           character == 0xFEFF || (character >= 0xE0000 && character <= 0xE0FFF);
}

std::pair<std::uint32_t, bool> FindStretch(std::u16string_view text, std::span<const Boundary> boundaries,
                                           std::uint32_t first, std::uint32_t end,
                                           const std::function<bool(std::uint32_t, std::uint32_t)>& shows)
{
    const auto goes_along = [&](std::uint32_t unit) {
        return text[unit] == ' ' || text[unit] == 0x3000 || NeedsNoGlyph(text[unit]);
    };
    std::uint32_t next = std::min(FindCharacterEnd(boundaries, first), end);
    const bool is_shown = shows(first, next);
    while (next < end) {
        const std::uint32_t behind = std::min(FindCharacterEnd(boundaries, next), end);
        if (!goes_along(next) && shows(next, behind) != is_shown) break;
        next = behind;
    }
    return {next, is_shown};
}

/// One glyph for each character.
static void ListGlyphs(const Face& face, std::u16string_view text, std::size_t first, bool right_to_left,
                       std::vector<ShapedGlyph>& glyphs)
{
    const std::ptrdiff_t start = std::ptrdiff_t(glyphs.size());
    while (first < text.size()) {
        const std::uint32_t cluster = std::uint32_t(first);
        const std::uint16_t glyph = face.GetGlyph(NextCodePoint(text, first));
        glyphs.push_back({glyph, cluster, float(face.GetAdvance(glyph))});
    }
    if (right_to_left) std::reverse(glyphs.begin() + start, glyphs.end());
}

void ShapeRun(const Face& face, std::u16string_view text, std::uint32_t first, std::uint32_t end, bool right_to_left,
              std::vector<ShapedGlyph>& glyphs, std::uint32_t shaping)
{
    const std::size_t start = glyphs.size();
    if (void* handle = face.GetHandle())
        OS::OpenModule<TextModule>()->shape(handle, text, first, end, right_to_left, shaping, glyphs);
    else
        ListGlyphs(face, text.substr(0, end), first, right_to_left, glyphs);
    const float unit = 1.0f / float(face.GetMetrics().units_per_em);
    for (std::size_t index = start; index < glyphs.size(); ++index) {
        glyphs[index].advance *= unit;
        glyphs[index].offset_x *= unit;
        glyphs[index].offset_y *= unit;
    }
}

std::vector<std::uint32_t> GetRunEnds(std::u16string_view text, std::span<const std::uint8_t> levels)
{
    std::vector<std::uint32_t> scripts(text.size());
    if (const auto* module = OS::OpenModule<TextModule>()) module->get_scripts(text, scripts);
    std::vector<std::uint32_t> ends;
    for (std::size_t index = 1; index <= text.size(); ++index)
        if (index == text.size() || levels[index] != levels[index - 1] || scripts[index] != scripts[index - 1])
            ends.push_back(std::uint32_t(index));
    return ends;
}

std::vector<std::uint32_t> GetVisualOrder(std::span<const std::uint8_t> levels)
{
    std::vector<std::uint32_t> order(levels.size());
    std::iota(order.begin(), order.end(), 0u);
    if (levels.empty()) return order;
    // "From the highest level found in the text to the lowest odd level on each line, reverse any contiguous sequence
    // of characters that are at that level or higher."
    for (std::uint8_t level = *std::max_element(levels.begin(), levels.end()); level > 0; --level) {
        const auto is_below = [&](std::uint32_t part) { return levels[part] < level; };
        for (auto start = order.begin(); start != order.end();) {
            start = std::find_if_not(start, order.end(), is_below);
            const auto end = std::find_if(start, order.end(), is_below);
            std::reverse(start, end);
            start = end;
        }
    }
    return order;
}

std::vector<ShapedGlyph> ShapeText(const Face& face, std::u16string_view text, std::span<const std::uint8_t> levels)
{
    const std::vector<std::uint32_t> ends = GetRunEnds(text, levels);
    std::vector<std::uint8_t> run_levels;
    for (const std::uint32_t end : ends) run_levels.push_back(levels[end - 1]);
    std::vector<ShapedGlyph> glyphs;
    for (const std::uint32_t run : GetVisualOrder(run_levels))
        ShapeRun(face, text, run == 0 ? 0 : ends[run - 1], ends[run], run_levels[run] & 1, glyphs);
    return glyphs;
}

} // namespace QV::Text
