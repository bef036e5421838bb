// Text in the code pages of other programs and times. For UTF-8 alone, `base/Unicode.h` is enough.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace QV::OS {

constexpr std::uint32_t Windows1252 = 0;
constexpr std::uint32_t Utf16LittleEndian = 1200;
constexpr std::uint32_t Utf16BigEndian = 1201;
constexpr std::uint32_t Utf8 = 65001;

/// These never fail: what can't be converted becomes U+FFFD or "?", and an unknown code page gives an empty text. 0 is
/// windows-1252 on every machine.
std::u16string MultiByteToWide(std::string_view bytes, std::uint32_t code_page);
std::string WideToMultiByte(std::u16string_view text, std::uint32_t code_page);

/// Japanese and Korean in ISO 2022: ASCII with escapes, which passes for UTF-8.
bool HasShiftedLetters(std::string_view bytes);
/// By the byte-order mark, else by the look of the text; 0 when that is not clear.
std::uint32_t DetectCodePage(std::string_view bytes);
/// For the name of an encoding as XML, HTML and style sheets give it, in all spellings that browsers accept; 0 for
/// others.
std::uint32_t FindCodePage(std::string_view name);

/// Character by character, so that the length stays.
void ChangeCase(std::u16string& text, bool upper);

/// In all scripts. Letters are `Capital` where their script has small ones, too.
enum class CharacterKind { Other, Letter, Capital, Digit, Mark };
CharacterKind GetCharacterKind(char32_t character);

} // namespace QV::OS
