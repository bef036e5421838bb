// The published tables of fonts: encodings, glyph names with their characters, widths of the standard fonts.
//
// Names and texts stay valid for ever. The data are made by tools/MakeFontTables.py.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace QV::FontTables {

enum class Encoding { Standard, MacRoman, WinAnsi, MacExpert, Symbol, ZapfDingbats };

/// ".notdef" for a code without a glyph.
std::string_view GetGlyphName(Encoding encoding, std::uint8_t code);
/// 0 for a code without a glyph.
char16_t GetCharacter(Encoding encoding, std::uint8_t code);

/// The text of a glyph name that stands in the Adobe Glyph List; empty for others.
std::u16string_view FindAdobeGlyph(std::string_view name);
/// The text of any glyph name: one from the lists, one made of several ("f_f.alt"), or one that gives the number of its
/// character ("uni20AC", "u1F600"). Empty for others.
std::u16string GetGlyphNameText(std::string_view name, bool is_dingbat = false);

/// The Macintosh character set, which has a few more characters than the PDF encoding.
std::string_view GetMacRomanName(std::uint8_t code);
/// The glyphs that TrueType fonts name by number, 0 to 257.
constexpr std::uint16_t MacGlyphCount = 258;
std::string_view GetMacGlyphName(std::uint16_t number);
/// What a glyph of the usual system fonts shows; 0 when that is unknown. They number their glyphs in the order of the
/// Macintosh, less two that they lack, and go on with the letters of Central Europe.
char32_t GetSystemFontCharacter(std::uint32_t glyph);

/// Strings 0 to 390 of every CFF font.
constexpr std::uint16_t CFFStringCount = 391;
std::string_view GetCFFString(std::uint16_t number);
/// The string numbers of a predefined charset's glyphs: 1 Expert, 2 ExpertSubset. (0, ISOAdobe, has glyph = string up
/// to 228.)
std::span<const std::uint16_t> GetCFFCharset(std::uint32_t charset);
/// String number of each of 256 codes.
std::span<const std::uint16_t> GetCFFEncoding(bool expert);

struct GlyphWidth {
    /// Position in the pool of names.
    std::uint16_t name;
    /// In 1/1000 em.
    std::uint16_t width;
};

struct StandardFontMetrics {
    std::string_view name;
    std::span<const GlyphWidth> widths;
    /// In em.
    double ascent;
    double descent;

    /// In 1/1000 em; `otherwise` for a name that the font does not have.
    double GetWidth(std::string_view glyph_name, double otherwise) const;
};

/// The 14 standard fonts, and the names under which "Arial", "CourierNew" and "TimesNewRoman" stand for some of them.
/// Null for other names.
const StandardFontMetrics* FindStandardFontMetrics(std::string_view name);

} // namespace QV::FontTables
