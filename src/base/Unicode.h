// UTF-8 and UTF-16, and the pair of functions for names in files.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace QV {

std::string ToUtf8(std::u16string_view text);
/// Bytes that are not valid UTF-8 become U+FFFD.
std::u16string FromUtf8(std::string_view bytes);
bool IsValidUtf8(std::string_view bytes);

/// Names of files, archive and storage entries, and PDF names shown as text: UTF-8, and windows-1252 where the bytes
/// are not valid UTF-8.
std::u16string DecodeName(std::string_view bytes);
inline std::string EncodeName(std::u16string_view name)
{
    return ToUtf8(name);
}

/// Paths of this system, which may hold any bytes: those that are not UTF-8 become U+DC80 to U+DCFF, and bytes again.
/// So every file that is there can be named.
std::u16string DecodePath(std::string_view bytes);
std::string EncodePath(std::u16string_view path);

/// The character at `index`, which moves behind it; U+FFFD for half a surrogate pair.
char32_t NextCodePoint(std::u16string_view text, std::size_t& index);
void AppendCodePoint(std::u16string& text, char32_t character);

/// windows-1252, where all 256 bytes have a character.
char16_t FromWindows1252(unsigned char byte);
/// The byte for a character; nothing where windows-1252 has none.
std::optional<unsigned char> ToWindows1252(char32_t character);

} // namespace QV
