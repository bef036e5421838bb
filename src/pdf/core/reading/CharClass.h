// Bytes as PDF syntax sees them.
#pragma once

#include "base/Ascii.h"

#include <array>
#include <cstdint>

namespace QV::PDF {

// Regular has to stay first: its value 0 is what the table below starts with.
enum class CharClass : std::uint8_t { Regular, Whitespace, EndOfLine, Delimiter, Comment };

constexpr std::array<CharClass, 256> MakeCharClasses()
{
    // Zeroed, so every byte not named below is Regular, including those from 0x80 on.
    std::array<CharClass, 256> classes{};
    for (const unsigned char byte : {0x00, 0x09, 0x0C, 0x20}) classes[byte] = CharClass::Whitespace;
    for (const unsigned char byte : {0x0A, 0x0D}) classes[byte] = CharClass::EndOfLine;
    for (const unsigned char byte : {'(', ')', '<', '>', '[', ']', '{', '}', '/'}) classes[byte] = CharClass::Delimiter;
    classes['%'] = CharClass::Comment;
    return classes;
}
// Built at compile time. With 256 entries, a byte can't reach beyond its end.
inline constexpr std::array<CharClass, 256> CharClasses = MakeCharClasses();

inline bool IsRegular(std::uint8_t byte)
{
    return CharClasses[byte] == CharClass::Regular;
}
// Line ends are a class of their own, but count as blanks here.
inline bool IsWhitespace(std::uint8_t byte)
{
    return CharClasses[byte] == CharClass::Whitespace || CharClasses[byte] == CharClass::EndOfLine;
}
/// Neither a blank nor the sign of a comment.
inline bool BeginsToken(std::uint8_t byte)
{
    return CharClasses[byte] == CharClass::Regular || CharClasses[byte] == CharClass::Delimiter;
}
using Ascii::GetHexValue;
using Ascii::IsDigit;

} // namespace QV::PDF
