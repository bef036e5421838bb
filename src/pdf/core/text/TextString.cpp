#include "pdf/core/text/TextString.h"

#include "base/Unicode.h"

namespace QV::PDF {

static constexpr char16_t PDFDocEncoding[256] = {
#include "pdf/core/text/PDFDocEncoding.inc"
};

/// Marks say in which language the text goes on, between two escapes: "en" or "enUS".
static std::u16string WithoutLanguageMarks(std::u16string text)
{
    constexpr char16_t escape = 0x1B;
    std::u16string plain;
    std::size_t next = 0;
    for (;;) {
        const std::size_t start = text.find(escape, next);
        const std::size_t end = start == text.npos ? start : text.find(escape, start + 1);
        if (end == text.npos) break;
        plain.append(text, next, start - next);
        next = end + 1;
    }
    return next ? plain.append(text, next) : text;
}

std::u16string DecodeTextString(std::string_view bytes)
{
    const bool big_endian = bytes.starts_with("\xFE\xFF");
    if (big_endian || bytes.starts_with("\xFF\xFE")) {
        std::u16string text;
        text.reserve(bytes.size() / 2);
        for (std::size_t index = 2; index + 1 < bytes.size(); index += 2) {
            const unsigned char first = bytes[index], second = bytes[index + 1];
            text += char16_t(big_endian ? first << 8 | second : second << 8 | first);
        }
        return WithoutLanguageMarks(std::move(text));
    }
    if (bytes.starts_with("\xEF\xBB\xBF")) return WithoutLanguageMarks(FromUtf8(bytes.substr(3)));
    std::u16string text(bytes.size(), u'\0');
    for (std::size_t index = 0; index < bytes.size(); ++index)
        text[index] = PDFDocEncoding[static_cast<unsigned char>(bytes[index])];
    return text;
}

bool EncodeSingleByte(std::u16string_view text, std::string& bytes)
{
    for (const char16_t unit : text) {
        const bool is_plain = unit < 0x80 && PDFDocEncoding[unit] == unit;
        const auto* found =
            is_plain ? PDFDocEncoding + unit : std::find(PDFDocEncoding, std::end(PDFDocEncoding), unit);
        if (found == std::end(PDFDocEncoding)) return false;
        bytes += char(found - PDFDocEncoding);
    }
    return true;
}

/// A single-byte text that begins like a mark would be read as Unicode.
static bool LooksLikeUnicode(std::string_view bytes)
{
    return bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xEF\xBB\xBF");
}

std::string EncodeTextString(std::u16string_view text, bool force_unicode)
{
    std::string bytes;
    if (!force_unicode && EncodeSingleByte(text, bytes) && !LooksLikeUnicode(bytes)) return bytes;
    bytes = "\xFE\xFF";
    for (const char16_t unit : text) {
        bytes += char(unit >> 8);
        bytes += char(unit & 0xFF);
    }
    return bytes;
}

} // namespace QV::PDF
