#include "platform/text/TextBuilder.h"

#include "base/Ascii.h"
#include "base/Exception.h"
#include "base/Numbers.h"
#include "platform/text/TextHelpers.h"

namespace QV {

std::string FormatNumber(double value)
{
    constexpr double largest = 9.2e12;
    if (!(value <= -0.0000005 || value >= 0.0000005)) return "0";
    value = std::clamp(value, -largest, largest);
    const std::uint64_t scaled = std::uint64_t(std::fabs(value) * 1000000 + 0.5);

    char buffer[32];
    char* end = buffer;
    if (value < 0) *end++ = '-';
    if (scaled >= 1000000) end = std::to_chars(end, buffer + sizeof buffer, scaled / 1000000).ptr;
    if (std::uint32_t fraction = scaled % 1000000) {
        *end++ = '.';
        for (std::uint32_t place = 100000; fraction; place /= 10) {
            *end++ = char('0' + fraction / place);
            fraction %= place;
        }
    }
    return {buffer, end};
}

void CTextBuilder::AppendText(std::u16string_view text, bool space)
{
    text_ += text;
    if (space) text_ += u' ';
}

void CTextBuilder::AppendNumber(double value, bool space)
{
    AppendText(WidenString(FormatNumber(value)), space);
}

void CTextBuilder::AppendBool(bool value, bool space)
{
    AppendText(value ? u"True" : u"False", space);
}

void CTextBuilder::AppendPointer(const void* pointer, bool space)
{
    char buffer[24];
    char* end = std::to_chars(buffer, buffer + sizeof buffer, reinterpret_cast<std::uintptr_t>(pointer), 16).ptr;
    AppendText(u"0x");
    AppendText(WidenString({buffer, end}));
    AppendText(u" ", space);
}

void CTextBuilder::AppendNumbers(std::span<const double> values, char16_t separator)
{
    for (std::size_t index = 0; index < values.size(); ++index) {
        if (index) AppendChar(separator);
        AppendNumber(values[index]);
    }
}

void CTextBuilder::AppendPoints(std::span<const qv_point> points, bool space)
{
    for (std::size_t index = 0; index < points.size(); ++index) {
        if (index) AppendChar(u' ');
        AppendNumbers(std::array{points[index].x, points[index].y}, u',');
    }
    if (space) AppendChar(u' ');
}

void CTextBuilder::SetPoint(const qv_point& point)
{
    Clear();
    AppendNumbers(std::array{point.x, point.y}, u',');
}

void CTextBuilder::SetRect(const qv_rect& rect)
{
    Clear();
    AppendNumbers(std::array{rect.x, rect.y, rect.width, rect.height}, u',');
}

void CTextBuilder::SetMatrix(const qv_matrix& matrix)
{
    Clear();
    AppendNumbers(std::array{matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}, u',');
}

std::u16string CTextBuilder::GetText() const
{
    std::u16string text = text_;
    if (text.ends_with(u' ')) text.pop_back();
    return text;
}

std::u16string ToHexWString(std::string_view bytes)
{
    std::u16string text;
    text.reserve(bytes.size() * 2);
    for (const unsigned char byte : bytes) Ascii::AppendHex(text, byte, 2);
    return text;
}

std::string HexToBytes(std::u16string_view text)
{
    if (text.size() % 2) ThrowError(Error::InvalidParam);
    std::string bytes;
    for (std::size_t index = 0; index < text.size(); index += 2) {
        const int high = Ascii::GetHexValue(text[index]), low = Ascii::GetHexValue(text[index + 1]);
        if (high < 0 || low < 0) break;
        bytes += char(high << 4 | low);
    }
    return bytes;
}

std::string HexToBytesLenient(std::string_view text)
{
    std::string bytes;
    for (std::size_t index = 0; index + 1 < text.size(); index += 2) {
        const int high = Ascii::GetHexValue(text[index]), low = Ascii::GetHexValue(text[index + 1]);
        bytes += low < 0 ? '\xFF' : char((high < 0 ? 15 : high) << 4 | low);
    }
    return bytes;
}

std::uint32_t ParseBase32(std::u16string_view text)
{
    std::uint32_t value = 0;
    for (const char16_t unit : text) {
        const char16_t character = Ascii::ToLower(unit);
        if (Ascii::IsDigit(character))
            value = value * 32 + (character - '0');
        else if (character >= 'a' && character <= 'v')
            value = value * 32 + (character - 'a' + 10);
        else
            break;
    }
    return value;
}

} // namespace QV
