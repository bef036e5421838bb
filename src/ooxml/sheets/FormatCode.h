// How a workbook wants values written, such as "#,##0.00;[Red]-#,##0.00": a small language, read once for each code.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::OOXML::Excel {

enum class TokenKind : std::uint8_t {
    /// `text` as it stands.
    Literal,
    /// What fills the cell from there on: `letter`.
    Fill,
    /// "0", "#" or "?": `letter`.
    Digit,
    Point,
    Comma,
    Percent,
    /// "E+00": `count` digits.
    Exponent,
    /// A run of one letter, here always a small one: parts of dates. `text` has it as it is written.
    Letters,
    /// "AM/PM".
    Meridiem,
    /// "[h]": hours, minutes or seconds in all.
    Elapsed,
    /// "@" or "General"; `letter` is "@" for the first.
    Value
};

struct SFormatToken {
    TokenKind kind;
    char16_t letter = 0;
    std::uint32_t count = 1;
    std::u16string text{};
};

/// What the digits of a number section ask for.
struct SDigitPlaces {
    int integers = 0;
    int decimals = 0;
    /// The value is multiplied by this power of ten: by per cent signs, and by commas behind the digits.
    int shift = 0;
    bool is_grouped = false;
    bool is_scientific = false;
    /// The token of the "/" in "# ?/?"; 0 for none.
    std::size_t slash = 0;
};

struct SFormatSection {
    enum class Operator : std::uint8_t { None, Greater, Less, GreaterEqual, LessEqual, Equal, NotEqual };

    std::vector<SFormatToken> tokens;
    Operator condition = Operator::None;
    double limit = 0;
    /// Of a group such as "[$€-407]", for this section alone; 0 for the user's.
    std::uint32_t locale = 0;
    bool is_date = false;
    bool has_value = false;
    SDigitPlaces digits;

    bool HoldsFor(double value) const;
};

class CNumberFormat {
public:
    /// Code 0x4005 for a quote without an end, and the like.
    explicit CNumberFormat(std::u16string_view code);

    /// "General", or nothing at all: the number as it is.
    bool IsGeneral() const { return is_general_; }
    std::size_t GetCodeLength() const { return code_length_; }

    struct SChoice {
        /// Null when no condition holds: the number as it is.
        const SFormatSection* section;
        /// The section says itself that its numbers are negative.
        bool has_own_sign;
    };
    SChoice ChooseFor(double value) const;
    /// Null when texts are shown as they are.
    const SFormatSection* GetTextSection() const;
    const SFormatSection& GetFirstSection() const { return sections_.front(); }

private:
    std::vector<SFormatSection> sections_;
    std::size_t code_length_;
    bool has_conditions_ = false;
    bool is_general_ = false;
};

} // namespace QV::OOXML::Excel
