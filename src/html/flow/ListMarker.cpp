/*
 * Builds the text before a list entry from a style number and a running counter: a fixed sign, or
 * a number in digits, Roman numerals or letters with a full stop. BuildMarker reads the counter
 * and moves it on in one call, so a second call for the same entry would skip a number.
 */
#include "html/flow/ListMarker.h"

#include "base/Numbers.h"
#include "platform/text/TextHelpers.h"

namespace QV::XHTML {

namespace {

// Negating as unsigned keeps the lowest number from overflowing. The zero follows the sign: -5
// becomes "-05".
std::u16string FormatDecimal(std::int32_t number, bool leading_zero)
{
    const std::uint32_t magnitude = number < 0 ? 0u - std::uint32_t(number) : std::uint32_t(number);
    return WidenString((number < 0 ? "-" : "") + std::string(leading_zero && magnitude < 10 ? "0" : "") +
                       std::to_string(magnitude));
}

/// a to z, then aa, ab and so on; the same with any other alphabet.
template<class GetLetter>
std::u16string FormatLetters(std::int32_t number, std::int32_t count, GetLetter get_letter)
{
    std::u16string text;
    // No letter stands for zero, hence the 1 taken off: with 26 letters, 28 gives b (27 % 26 = 1),
    // then 27 / 26 = 1 gives a, so "ab".
    for (; number > 0; number = (number - 1) / count) text.insert(text.begin(), get_letter((number - 1) % count));
    return text;
}

char16_t GetGreekLetter(std::int32_t index)
{
    // The second sigma stands at the end of words only.
    return char16_t(0x3B1 + index + (index > 16));
}

std::u16string FormatNumber(std::uint32_t type, std::int32_t number)
{
    constexpr std::int32_t latin_letters = 26, greek_letters = 24;
    const auto latin = [&](char16_t first) {
        return FormatLetters(number, latin_letters, [=](std::int32_t index) { return char16_t(first + index); });
    };
    // FormatLetters would return nothing for these.
    if (number < 1 && type >= 6 && type <= 12) return FormatDecimal(number, false);
    switch (type) {
    case 4:
    case 8:
    case 9: return FormatDecimal(number, false);
    case 5: return FormatDecimal(number, true);
    case 6:
    case 7: return FormatRomanNumeral(std::uint32_t(number), type == 7);
    case 10: return latin(u'a');
    case 11: return latin(u'A');
    case 12: return FormatLetters(number, greek_letters, GetGreekLetter);
    default: return {};
    }
}

} // namespace

std::u16string BuildMarker(std::uint32_t list_style_type, std::int32_t& counter)
{
    // Style 0 shows nothing but still counts.
    const std::int32_t number = counter;
    // Some list begins with the highest number there is.
    counter = GetNextNumber(counter);
    switch (list_style_type) {
    case 0: return {};
    case 1: return u"\u25E6";
    case 2: return u"\u2022";
    case 3: return u"\u25AA";
    default: return FormatNumber(list_style_type, number) + u".";
    }
}

} // namespace QV::XHTML
