// What characters do beside each other: directions, scripts, ends of lines, and the glyphs that a font has for them.
//
// Positions count UTF-16 units. Without the module for text each character has its own glyph, and all text runs from
// left to right.
#pragma once

#include "system/text/Face.h"

#include <functional>
#include <string_view>
#include <vector>

namespace QV::Text {

/// A level for each unit: odd ones run from right to left. `right_to_left` is the direction of the paragraph.
std::vector<std::uint8_t> GetBidiLevels(std::u16string_view text, bool right_to_left);
/// The direction of a paragraph: its first letter says it.
bool StartsRightToLeft(std::u16string_view text);

/// What stands between a unit and the one before it.
struct Boundary {
    bool may_break_line : 1;
    bool must_break_line : 1;
    /// A character as readers see it begins here; an accent belongs to its letter.
    bool begins_character : 1;
    bool begins_word : 1;
};
/// For all layouts and carets. One for each unit.
std::vector<Boundary> GetBoundaries(std::u16string_view text);
/// Where the character ends that begins at a unit.
std::uint32_t FindCharacterEnd(std::span<const Boundary> boundaries, std::uint32_t first);

/// Controls and signs for layout: they go with the font of their neighbours, whether that has them or not.
bool NeedsNoGlyph(char32_t character);
/// Where the part from `first` on ends of whose characters `shows` (first unit, end) says the same, and what it says.
/// Blanks belong to what stands before them.
std::pair<std::uint32_t, bool> FindStretch(std::u16string_view text, std::span<const Boundary> boundaries,
                                           std::uint32_t first, std::uint32_t end,
                                           const std::function<bool(std::uint32_t, std::uint32_t)>& shows);

/// Advances and offsets are in em.
struct ShapedGlyph {
    std::uint16_t glyph = 0;
    /// The first unit of the characters that the glyph belongs to, with all glyphs of these.
    std::uint32_t cluster = 0;
    float advance = 0;
    float offset_x = 0;
    float offset_y = 0;
};
/// The glyphs of one line in the order of display. `levels` has one byte for each unit, as `GetBidiLevels` answers.
std::vector<ShapedGlyph> ShapeText(const Face& face, std::u16string_view text, std::span<const std::uint8_t> levels);
/// What a font may not do to letters. Those that join, as Arabic ones, do so all the same.
namespace Shaping {
constexpr std::uint32_t All = 0;
/// For codes that show one letter each.
constexpr std::uint32_t NoLigatures = 1;
constexpr std::uint32_t NoKerning = 2;
} // namespace Shaping
/// Appends the glyphs of a part of the text that has one direction and one script, in the order of display. What stands
/// around it counts for letters that join.
void ShapeRun(const Face& face, std::u16string_view text, std::uint32_t first, std::uint32_t end, bool right_to_left,
              std::vector<ShapedGlyph>& glyphs, std::uint32_t shaping = Shaping::All);

/// Ends of the parts of one level and one script each.
std::vector<std::uint32_t> GetRunEnds(std::u16string_view text, std::span<const std::uint8_t> levels);
/// From the order of reading to the order of display: which part stands first, second and so on.
std::vector<std::uint32_t> GetVisualOrder(std::span<const std::uint8_t> levels);

} // namespace QV::Text
