// Numbers, points and matrices as short text for XML and text formats; bytes as hexadecimal digits.
#pragma once

#include "base/Matrix.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace QV {

/// Collects UTF-16 text. Numbers have at most six decimals, no trailing zeros, no zero before the point and no
/// exponent, whatever the host's locale: ".5", "-2", "123.456".
class CTextBuilder {
public:
    void AppendChar(char16_t character) { text_.push_back(character); }
    void AppendText(std::u16string_view text, bool space = false);
    void AppendNumber(double value, bool space = false);
    /// "True" or "False".
    void AppendBool(bool value, bool space = false);
    void AppendPointer(const void* pointer, bool space = false);
    void AppendNumbers(std::span<const double> values, char16_t separator);
    /// "x,y x,y …"
    void AppendPoints(std::span<const qv_point> points, bool space = false);

    // These replace what is there.
    void SetPoint(const qv_point& point);
    void SetRect(const qv_rect& rect);
    void SetMatrix(const qv_matrix& matrix);

    void Clear() { text_.clear(); }
    bool IsEmpty() const { return text_.empty(); }
    /// The text without one blank at its end.
    std::u16string GetText() const;

private:
    std::u16string text_;
};

/// The number format of `CTextBuilder` as 8-bit text. Values beyond ±9.2e12 are clamped, 0 stands for what is not a
/// number.
std::string FormatNumber(double value);

/// Two upper-case digits a byte.
std::u16string ToHexWString(std::string_view bytes);
/// Stops at the first pair that holds anything but hexadecimal digits. Code 0x4007 for a text of odd length.
std::string HexToBytes(std::u16string_view text);
/// For 8-bit text, never fails: a first digit that is none counts as F, a second one makes the byte FF; an odd last
/// character is left out.
std::string HexToBytesLenient(std::string_view text);
/// A number with the digits 0 to 9 and A to V; ends at the first other character.
std::uint32_t ParseBase32(std::u16string_view text);

} // namespace QV
