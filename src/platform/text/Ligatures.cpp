#include "platform/text/Ligatures.h"

#include <algorithm>
#include <iterator>

namespace QV {

namespace {

struct Ligature {
    std::u16string_view letters;
    char16_t character;
};
constexpr Ligature ligatures[] = {{u"ss", 0x00DF},  {u"AE", 0x00C6},  {u"ae", 0x00E6},      {u"OE", 0x0152},
                                  {u"oe", 0x0153},  {u"IJ", 0x0132},  {u"ij", 0x0133},      {u"ue", 0x1D6B},
                                  {u"ff", 0xFB00},  {u"fi", 0xFB01},  {u"fl", 0xFB02},      {u"st", 0xFB06},
                                  {u"ffi", 0xFB03}, {u"ffl", 0xFB04}, {u"\u017Ft", 0xFB05}, {u"SS", 0x1E9E}};

} // namespace

std::u16string_view GetJoinedLetters(char16_t character)
{
    if (character < 0x80) return {};
    const Ligature* found = std::ranges::find(ligatures, character, &Ligature::character);
    return found == std::end(ligatures) ? std::u16string_view() : found->letters;
}

char16_t JoinLetters(std::u16string_view letters)
{
    const Ligature* found = std::ranges::find(ligatures, letters, &Ligature::letters);
    return found == std::end(ligatures) ? u'\0' : found->character;
}

std::u16string SplitLigatures(std::u16string_view text)
{
    static constexpr std::u16string_view letters[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
    constexpr char16_t first = 0xFB00;
    std::u16string result;
    for (const char16_t unit : text) {
        if (unit >= first && unit < first + std::size(letters))
            result += letters[unit - first];
        else
            result += unit;
    }
    return result;
}

} // namespace QV
