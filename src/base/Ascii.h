// Letters, digits and blanks of the formats that the system reads, whatever the host's locale says. They take any kind
// of character; whatever isn't ASCII is none of them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace QV::Ascii {

template<class Character>
constexpr bool IsDigit(Character character)
{
    return character >= '0' && character <= '9';
}

template<class Character>
constexpr bool IsCapital(Character character)
{
    return character >= 'A' && character <= 'Z';
}

template<class Character>
constexpr bool IsSmallLetter(Character character)
{
    return character >= 'a' && character <= 'z';
}

template<class Character>
constexpr bool IsLetter(Character character)
{
    return IsCapital(character) || IsSmallLetter(character);
}

/// What separates words in PostScript and PDF.
template<class Character>
constexpr bool IsBlank(Character character)
{
    return character == ' ' || character == '\n' || character == '\r' || character == '\t' || character == '\f' ||
           character == '\0';
}

template<class Character>
constexpr Character ToLower(Character character)
{
    return IsCapital(character) ? Character(character + ('a' - 'A')) : character;
}

template<class Character>
constexpr Character ToUpper(Character character)
{
    return IsSmallLetter(character) ? Character(character - ('a' - 'A')) : character;
}

template<class Character>
std::basic_string<Character> ToLower(std::basic_string<Character> text)
{
    for (Character& character : text) character = ToLower(character);
    return text;
}

/// The value of a hexadecimal digit, 0 to 15, or -1.
template<class Character>
constexpr int GetHexValue(Character character)
{
    if (IsDigit(character)) return int(character - '0');
    const Character letter = ToLower(character);
    return letter >= 'a' && letter <= 'f' ? int(letter - 'a') + 10 : -1;
}

inline constexpr std::string_view CapitalDigits = "0123456789ABCDEF", SmallDigits = "0123456789abcdef";

/// The last `count` hexadecimal digits of a number.
template<class Character>
void AppendHex(std::basic_string<Character>& text, std::uint32_t value, int count,
               std::string_view digits = CapitalDigits)
{
    while (count-- > 0) text += Character(digits[value >> 4 * count & 15]);
}

} // namespace QV::Ascii
