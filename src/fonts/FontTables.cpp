/*
 * Answers lookups in fixed font tables: from a code to a glyph name or character, from a glyph
 * name to text, and from a standard font's name to its metrics. Tables refer to names by their
 * position in one shared pool, which GetPoolName turns back into text. Lookups by name are binary
 * searches, so those tables must stay sorted by the bytes of the names. Names that no table lists
 * may still spell out their characters in hexadecimal digits, which the parsers here read.
 */
#include "fonts/FontTables.h"

#include "base/Ascii.h"
#include "base/Unicode.h"

#include <algorithm>
#include <charconv>
#include <iterator>

namespace QV::FontTables {

namespace {

// An encoding has one such row per code, so the code itself is the index. `name` is a position in
// NamePool.
struct EncodingEntry {
    std::uint16_t name;
    char16_t character;
};

// Up to four UTF-16 units, filled up with zeros. A text of four has no zero behind it, so its
// length must be sought within the array.
struct GlyphText {
    std::uint16_t name;
    char16_t text[4];
};

#include "fonts/FontTables.inc"

// Indexed by the value of Encoding, so the order must be that of the enum.
constexpr const EncodingEntry* Encodings[] = {StandardEncoding,  MacRomanEncoding, WinAnsiEncoding,
                                              MacExpertEncoding, SymbolEncoding,   ZapfDingbatsEncoding};

// FindStandardFontMetrics searches by halves, so a new row must go where its bytes sort: a comma
// comes before a hyphen, and a hyphen before letters, which puts "Courier-Oblique" ahead of
// "CourierNew".
constexpr StandardFontMetrics StandardFonts[] = {
    {"Arial", HelveticaWidths, 0.718, -0.207},
    {"Arial,Bold", HelveticaBoldWidths, 0.718, -0.207},
    {"Arial,BoldItalic", HelveticaBoldWidths, 0.718, -0.207},
    {"Arial,Italic", HelveticaWidths, 0.718, -0.207},
    {"Courier", CourierWidths, 0.629, -0.157},
    {"Courier-Bold", CourierWidths, 0.629, -0.157},
    {"Courier-BoldOblique", CourierWidths, 0.629, -0.157},
    {"Courier-Oblique", CourierWidths, 0.629, -0.157},
    {"CourierNew", CourierWidths, 0.629, -0.157},
    {"CourierNew,Bold", CourierWidths, 0.629, -0.157},
    {"CourierNew,BoldItalic", CourierWidths, 0.629, -0.157},
    {"CourierNew,Italic", CourierWidths, 0.629, -0.157},
    {"Helvetica", HelveticaWidths, 0.718, -0.207},
    {"Helvetica-Bold", HelveticaBoldWidths, 0.718, -0.207},
    {"Helvetica-BoldOblique", HelveticaBoldWidths, 0.718, -0.207},
    {"Helvetica-Oblique", HelveticaWidths, 0.718, -0.207},
    {"Symbol", SymbolWidths, 1.010, -0.293},
    {"Times", TimesRomanWidths, 0.683, -0.217},
    {"Times-Bold", TimesBoldWidths, 0.683, -0.217},
    {"Times-BoldItalic", TimesBoldItalicWidths, 0.683, -0.217},
    {"Times-Italic", TimesItalicWidths, 0.683, -0.217},
    {"Times-Roman", TimesRomanWidths, 0.683, -0.217},
    {"TimesNewRoman", TimesRomanWidths, 0.683, -0.217},
    {"TimesNewRoman,Bold", TimesBoldWidths, 0.683, -0.217},
    {"TimesNewRoman,BoldItalic", TimesBoldItalicWidths, 0.683, -0.217},
    {"TimesNewRoman,Italic", TimesItalicWidths, 0.683, -0.217},
    {"ZapfDingbats", ZapfDingbatsWidths, 0.820, -0.143},
};

std::string_view GetPoolName(std::uint16_t position)
{
    // The view ends at the first zero, so each name in the pool has to be terminated.
    return NamePool + position;
}

/// In a table that is sorted by name; null when the name is missing.
template<class Row>
const Row* FindRow(std::span<const Row> rows, std::string_view name)
{
    const auto found = std::lower_bound(rows.begin(), rows.end(), name, [](const Row& row, std::string_view wanted) {
        return GetPoolName(row.name) < wanted;
    });
    // lower_bound gives the first row that isn't less than the name, which may be another name or
    // the end.
    return found != rows.end() && GetPoolName(found->name) == name ? &*found : nullptr;
}

std::u16string_view FindText(std::span<const GlyphText> glyphs, std::string_view name)
{
    const GlyphText* found = FindRow(glyphs, name);
    if (!found) return {};
    // The length goes up to the first zero, or is 4 when all units are in use.
    return {found->text, std::size_t(std::find(found->text, std::end(found->text), 0) - found->text)};
}

/// A number in digits of which all letters are capitals; the value of anything else is no character.
char32_t ParseCharacter(std::string_view digits)
{
    std::uint32_t value = 0;
    // from_chars would also take small letters and would stop without an error at the first
    // character that is no digit, so all of them are checked here.
    const bool is_number = digits.find_first_not_of(Ascii::CapitalDigits) == digits.npos;
    const auto result = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    // Leaves out the surrogates, 0xD800 to 0xDFFF, and all above 0x10FFFF. An empty string passes
    // both tests but fails in from_chars.
    const bool is_character = value < 0xD800 || (value >= 0xE000 && value <= 0x10FFFF);
    return is_number && result.ec == std::errc() && is_character ? value : char32_t(-1);
}

/// "uni" and any number of characters in four digits each.
std::u16string ParseUniName(std::string_view digits)
{
    std::u16string text;
    // "uni00410042" comes here as "00410042" and gives "AB"; a length such as 6 gives no text.
    if (digits.size() % 4) return text;
    for (; !digits.empty(); digits.remove_prefix(4)) {
        const char32_t character = ParseCharacter(digits.substr(0, 4));
        // One bad group voids the whole name, including characters already read.
        if (character == char32_t(-1)) return {};
        text += char16_t(character);
    }
    return text;
}

std::u16string ParseUName(std::string_view digits)
{
    std::u16string text;
    if (digits.size() < 4 || digits.size() > 6) return text;
    const char32_t character = ParseCharacter(digits);
    // With five or six digits a character may lie beyond 0xFFFF: "u1F600" gives one that takes two
    // UTF-16 units.
    if (character != char32_t(-1)) AppendCodePoint(text, character);
    return text;
}

std::u16string GetGlyphNamePartText(std::string_view name, bool is_dingbat)
{
    // The tables are asked before the digits are parsed, so a listed name that happens to start
    // with "u" keeps its listed text. Dingbats have a table of their own, which goes first.
    std::u16string_view listed = is_dingbat ? FindText(DingbatGlyphs, name) : std::u16string_view();
    if (listed.empty()) listed = FindText(AdobeGlyphs, name);
    if (!listed.empty()) return std::u16string(listed);
    if (name.starts_with("uni")) return ParseUniName(name.substr(3));
    return name.starts_with('u') ? ParseUName(name.substr(1)) : std::u16string();
}

} // namespace

std::string_view GetGlyphName(Encoding encoding, std::uint8_t code)
{
    // The code can be anything from 0 to 255, so each encoding table needs all 256 rows.
    return GetPoolName(Encodings[int(encoding)][code].name);
}

char16_t GetCharacter(Encoding encoding, std::uint8_t code)
{
    return Encodings[int(encoding)][code].character;
}

std::u16string_view FindAdobeGlyph(std::string_view name)
{
    return FindText(AdobeGlyphs, name);
}

std::u16string GetGlyphNameText(std::string_view name, bool is_dingbat)
{
    // What follows the first dot names a variant and has no text: "f_i.alt" is read as "f_i" and
    // gives "fi". ".notdef" leaves nothing and gives an empty text.
    name = name.substr(0, name.find('.'));
    std::u16string text;
    while (!name.empty()) {
        const std::size_t end = std::min(name.find('_'), name.size());
        text += GetGlyphNamePartText(name.substr(0, end), is_dingbat);
        // Skips the underscore too. The limit matters for the last part, as removing more than is
        // left is undefined.
        name.remove_prefix(std::min(end + 1, name.size()));
    }
    return text;
}

std::string_view GetMacRomanName(std::uint8_t code)
{
    return GetPoolName(MacRomanNames[code]);
}

std::string_view GetMacGlyphName(std::uint16_t number)
{
    // There is no range check, so `number` must be within MacGlyphOrder.
    return GetPoolName(MacGlyphOrder[number]);
}

char32_t GetSystemFontCharacter(std::uint32_t glyph)
{
    constexpr std::uint32_t no_break_space = 172, apple = 210;
    constexpr std::u16string_view further = u"¯·ĂăĄąĎďĐĘęĚěĹĺĽľĿŀŃńŇňŐőŔŕŘřŚśŢţŤťŮůŰűŹźŻż";
    constexpr std::uint32_t first_further = MacGlyphCount - 2;
    // Glyphs from here on are in the list above, in its order; those past its end give 0.
    if (glyph >= first_further) return glyph - first_further < further.size() ? further[glyph - first_further] : 0;
    // These fonts lack two glyphs of the Macintosh order, so later numbers move up. The second
    // test sees the raised number: 171 stays, 172 becomes 173, and 209 becomes 210 and then 211.
    if (glyph >= no_break_space) ++glyph;
    if (glyph >= apple) ++glyph;
    const std::u16string_view character = FindAdobeGlyph(GetMacGlyphName(std::uint16_t(glyph)));
    return character.empty() ? 0 : character[0];
}

std::string_view GetCFFString(std::uint16_t number)
{
    return GetPoolName(CFFStrings[number]);
}

std::span<const std::uint16_t> GetCFFCharset(std::uint32_t charset)
{
    // Any number but 1 gets the expert subset, so callers must have dealt with other charsets
    // before.
    if (charset == 1) return CFFExpertCharset;
    return CFFExpertSubsetCharset;
}

std::span<const std::uint16_t> GetCFFEncoding(bool expert)
{
    return expert ? CFFExpertEncoding : CFFStandardEncoding;
}

double StandardFontMetrics::GetWidth(std::string_view glyph_name, double otherwise) const
{
    // Needs the widths sorted by glyph name; a name that isn't there gets the caller's value.
    const GlyphWidth* found = FindRow(widths, glyph_name);
    return found ? found->width : otherwise;
}

const StandardFontMetrics* FindStandardFontMetrics(std::string_view name)
{
    const auto* found = std::lower_bound(std::begin(StandardFonts), std::end(StandardFonts), name,
                                         [](const auto& font, std::string_view wanted) { return font.name < wanted; });
    // Only the exact name counts, so a subset prefix must be gone before. The result points into
    // the constant table and stays valid.
    return found != std::end(StandardFonts) && found->name == name ? found : nullptr;
}

} // namespace QV::FontTables
