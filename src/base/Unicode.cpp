/*
 * Converts between UTF-8, UTF-16 and windows-1252. Both UTF-8 decoders and the validity check rest
 * on one reader of single sequences; the decoders differ just in what they put in place of a byte
 * that fits no sequence. The way back walks the UTF-16 text character by character and appends the
 * bytes of each. Paths make a full round trip, because bad bytes become lone low surrogates, which
 * valid UTF-8 can't produce, and the encoder turns these into the same bytes again.
 */
#include "base/Unicode.h"

#include <algorithm>

namespace QV {

namespace {

constexpr char32_t Replacement = 0xFFFD;

// Expects at most 0x10FFFF and no surrogates, which holds for what `NextCodePoint` returns. U+20AC
// takes the third branch and gives E2 82 AC.
void AppendUtf8(std::string& bytes, char32_t character)
{
    if (character < 0x80) {
        bytes += char(character);
    } else if (character < 0x800) {
        bytes += char(0xC0 | character >> 6);
        bytes += char(0x80 | (character & 63));
    } else if (character < 0x10000) {
        bytes += char(0xE0 | character >> 12);
        bytes += char(0x80 | (character >> 6 & 63));
        bytes += char(0x80 | (character & 63));
    } else {
        bytes += char(0xF0 | character >> 18);
        bytes += char(0x80 | (character >> 12 & 63));
        bytes += char(0x80 | (character >> 6 & 63));
        bytes += char(0x80 | (character & 63));
    }
}

/// Length of the valid sequence at the start of `bytes`, 0 when there is none.
std::size_t ReadSequence(std::string_view bytes, char32_t& character)
{
    // `char` may be signed, and a negative lead would pass as smaller than 0x80. `bytes` must not
    // be empty, as the lead is read unchecked.
    const auto at = [&](std::size_t index) { return static_cast<unsigned char>(bytes[index]); };
    const unsigned char lead = at(0);
    if (lead < 0x80) {
        character = lead;
        return 1;
    }
    // C0 and C1 could only start overlong forms, F5 and above would pass U+10FFFF, and 80 to BF
    // continue a sequence: none of them may lead.
    const std::size_t length = lead >= 0xF0 && lead < 0xF5   ? 4
                               : lead >= 0xE0 && lead < 0xF0 ? 3
                               : lead >= 0xC2 && lead < 0xE0 ? 2
                                                             : 0;
    if (length == 0 || bytes.size() < length) return 0;
    // Leaves the payload of the lead: five bits for two bytes, four for three, three for four.
    character = lead & (0x7F >> length);
    for (std::size_t index = 1; index < length; ++index) {
        if ((at(index) & 0xC0) != 0x80) return 0;
        character = character << 6 | (at(index) & 63);
    }
    // Two bytes need no such check, since leads start at C2.
    const bool is_overlong = (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
    const bool is_surrogate = character >= 0xD800 && character < 0xE000;
    return is_overlong || is_surrogate || character > 0x10FFFF ? 0 : length;
}

} // namespace

char32_t NextCodePoint(std::u16string_view text, std::size_t& index)
{
    const char16_t unit = text[index++];
    if (unit < 0xD800 || unit > 0xDFFF) return unit;
    // The index has moved past the first half only, so the unit after it is read on its own next
    // time.
    if (unit > 0xDBFF || index >= text.size() || (text[index] & 0xFC00) != 0xDC00) return Replacement;
    // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
    return 0x10000 + ((unit - 0xD800u) << 10) + (text[index++] - 0xDC00u);
}

void AppendCodePoint(std::u16string& text, char32_t character)
{
    // Lone surrogates pass through here unchanged; `DecodePath` relies on that.
    if (character < 0x10000) {
        text += char16_t(character);
    } else {
        text += char16_t(0xD800 + ((character - 0x10000) >> 10));
        text += char16_t(0xDC00 + (character & 0x3FF));
    }
}

std::string ToUtf8(std::u16string_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    for (std::size_t index = 0; index < text.size();) AppendUtf8(bytes, NextCodePoint(text, index));
    return bytes;
}

/// `replace` gives the character for a byte that belongs to no valid sequence.
template<class Replace>
static std::u16string DecodeUtf8(std::string_view bytes, Replace replace)
{
    // Most texts begin with plain letters, or hold nothing else.
    const auto plain = std::find_if(bytes.begin(), bytes.end(), [](char byte) { return byte & 0x80; });
    std::u16string text(bytes.begin(), plain);
    // Enough for the whole text: a sequence never makes more units than it has bytes, as even four
    // bytes give two.
    text.reserve(bytes.size());
    bytes.remove_prefix(text.size());
    while (!bytes.empty()) {
        char32_t character;
        const std::size_t length = ReadSequence(bytes, character);
        AppendCodePoint(text, length ? character : replace(static_cast<unsigned char>(bytes[0])));
        // After a bad sequence only its first byte is dropped, so E2 41 gives a replacement and
        // then "A".
        bytes.remove_prefix(length ? length : 1);
    }
    return text;
}

std::u16string FromUtf8(std::string_view bytes)
{
    return DecodeUtf8(bytes, [](unsigned char) { return Replacement; });
}

std::u16string DecodePath(std::string_view bytes)
{
    // The byte is at least 0x80 here, since lower ones are always valid.
    return DecodeUtf8(bytes, [](unsigned char byte) { return char32_t(0xDC00 + byte); });
}

std::string EncodePath(std::u16string_view path)
{
    std::string bytes;
    for (std::size_t index = 0; index < path.size();) {
        // Taken before the index moves. A low half that belongs to a pair is consumed together
        // with its high half, so one seen here stands alone: U+DCFF becomes the byte FF.
        const char16_t unit = path[index];
        const char32_t character = NextCodePoint(path, index);
        if (unit >= 0xDC80 && unit <= 0xDCFF)
            bytes += char(unit - 0xDC00);
        else
            AppendUtf8(bytes, character);
    }
    return bytes;
}

bool IsValidUtf8(std::string_view bytes)
{
    while (!bytes.empty()) {
        char32_t character;
        const std::size_t length = ReadSequence(bytes, character);
        if (length == 0) return false;
        bytes.remove_prefix(length);
    }
    return true;
}

// Characters for the bytes 0x80 to 0x9F. Bytes without a printable character stand for the control
// of the same number, which keeps the mapping reversible.
static constexpr char16_t upper_controls[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                                0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

char16_t FromWindows1252(unsigned char byte)
{
    return byte >= 0x80 && byte < 0xA0 ? upper_controls[byte - 0x80] : byte;
}

std::optional<unsigned char> ToWindows1252(char32_t character)
{
    if (character < 0x80 || (character >= 0xA0 && character < 0x100)) return static_cast<unsigned char>(character);
    // The position gives the byte: U+0153 is found at 28 and becomes 0x9C. U+0080 is not in the
    // table and has no byte.
    const auto* found = std::find(std::begin(upper_controls), std::end(upper_controls), character);
    if (found == std::end(upper_controls)) return std::nullopt;
    return static_cast<unsigned char>(0x80 + (found - upper_controls));
}

std::u16string DecodeName(std::string_view bytes)
{
    // One invalid byte makes the whole name windows-1252; the two are not mixed within a name.
    if (IsValidUtf8(bytes)) return FromUtf8(bytes);
    std::u16string name;
    for (const unsigned char byte : bytes) name += FromWindows1252(byte);
    return name;
}

} // namespace QV
