/*
 * Turns text into its percent-escaped form and back, working on UTF-8 bytes when it escapes, so
 * one character may take several sequences.
 */
#include "platform/UrlText.h"

#include "base/Unicode.h"

#include <charconv>

namespace QV::OS {

std::u16string UrlEscape(std::u16string_view text)
{
    constexpr std::string_view allowed = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789"
                                         "-_.~!*'()%:@&=+$,;";
    constexpr char digits[] = "0123456789ABCDEF";
    std::u16string escaped;
    for (const char byte : ToUtf8(text)) {
        // The percent sign counts as allowed, so sequences that are there already aren't escaped
        // again, while "/", "?" and "#" are.
        if (allowed.find(byte) != std::string_view::npos) {
            escaped += char16_t(byte);
        } else {
            escaped += u'%';
            // Where char is signed, a byte from 0x80 on would give a negative index without the
            // cast.
            escaped += char16_t(digits[static_cast<unsigned char>(byte) >> 4]);
            escaped += char16_t(digits[byte & 15]);
        }
    }
    return escaped;
}

std::u16string UrlUnescape(std::u16string_view text)
{
    const std::string escaped = ToUtf8(text);
    std::string bytes;
    for (std::size_t index = 0; index < escaped.size(); ++index) {
        unsigned char byte = 0;
        const char* digits = escaped.data() + index + 1;
        // Both digits must be read: "%41" gives "A", while "%4G", or "%4" at the end, stays as it
        // is.
        const bool is_sequence = escaped[index] == '%' && index + 2 < escaped.size() &&
                                 std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2;
        bytes += is_sequence ? char(byte) : escaped[index];
        if (is_sequence) index += 2;
    }
    return DecodeName(bytes);
}

} // namespace QV::OS
