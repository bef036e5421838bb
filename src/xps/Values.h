// Values of attributes: numbers, points, rectangles, references in braces.
//
// Files are lenient with separators, and so is this: numbers may stand apart by blanks, commas or nothing at all.
#pragma once

#include "base/Geometry.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace QV::XPS {

/// Reads a text from left to right.
class CValueReader {
public:
    explicit CValueReader(std::u16string_view text) : place_(text.data()), end_(text.data() + text.size()) {}

    bool IsAtEnd() const { return place_ == end_; }
    char16_t Take() { return *place_++; }
    std::u16string_view GetRest() const { return {place_, std::size_t(end_ - place_)}; }
    void SkipBlanks();
    /// Whether a number comes next, behind blanks and commas.
    bool IsNumberStart();
    /// 0 where none stands; nothing is taken then but blanks and commas.
    double ParseNumber();
    /// Both numbers, or nothing.
    std::optional<qv_point> ParsePoint();
    /// What flags and fill rules are: no sign stands before them.
    std::optional<std::int32_t> ParseInteger();

private:
    bool IsAtDigit() const { return place_ != end_ && *place_ >= '0' && *place_ <= '9'; }
    std::int32_t ParseExponent();

    const char16_t* place_;
    const char16_t* end_;
};

/// The number at the start of a text; without one `missing`.
double ParseNumberText(std::u16string_view text, double missing = 0);
/// Answers how many there were, up to the size of `values`.
std::size_t ParseNumberList(std::u16string_view text, std::span<double> values);
std::optional<qv_point> ParsePoint(std::u16string_view text);
std::optional<qv_rect> ParseRect(std::u16string_view text);

/// The key in "{StaticResource key}"; nothing for another text.
std::optional<std::u16string_view> ParseStaticResourceRef(std::u16string_view text);
/// "{ColorConvertedBitmap image profile}"
struct ConvertedBitmap {
    std::u16string_view image;
    std::u16string_view profile;
};
std::optional<ConvertedBitmap> ParseColorConvertedBitmap(std::u16string_view text);

/// Pairs of hexadecimal digits, with "-" anywhere between them. Answers how many bytes there were; a single digit at
/// the end is none. Code 0x4005 for other characters.
std::size_t ParseHexBytes(std::u16string_view text, std::span<std::uint8_t> bytes);

} // namespace QV::XPS
