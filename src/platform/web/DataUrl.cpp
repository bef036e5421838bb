#include "platform/web/DataUrl.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/streams/Base64.h"

namespace QV {

constexpr std::string_view Scheme = "data:";

bool IsDataUrl(std::u16string_view address)
{
    return address.size() > Scheme.size() &&
           std::ranges::equal(address.substr(0, Scheme.size()), Scheme,
                              [](char16_t a, char b) { return Ascii::ToLower(a) == char16_t(b); });
}

/// Bytes, not characters: pictures may be written so, too.
static std::string DecodePercents(std::string_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    for (std::size_t index = 0; index < text.size(); ++index) {
        const int high = text[index] == '%' && index + 2 < text.size() ? Ascii::GetHexValue(text[index + 1]) : -1;
        const int low = high < 0 ? -1 : Ascii::GetHexValue(text[index + 2]);
        if (low < 0) {
            bytes += text[index];
            continue;
        }
        bytes += char(high << 4 | low);
        index += 2;
    }
    return bytes;
}

StreamPtr OpenDataUrl(std::u16string_view address)
{
    const std::size_t comma = address.find(u',');
    if (!IsDataUrl(address) || comma == address.npos) return nullptr;
    const std::string type = Ascii::ToLower(ToUtf8(address.substr(0, comma)));
    const std::string data = DecodePercents(ToUtf8(address.substr(comma + 1)));
    if (type.find(";base64") != type.npos) return DecodeBase64ToStream(data);
    return CreateMemoryStream(data.data(), data.size());
}

} // namespace QV
