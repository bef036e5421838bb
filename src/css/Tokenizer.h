// Splits CSS text into tokens as CSS Syntax Level 3 has it. Any bytes do: what makes no sense becomes single
// characters.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace QV::CSS {

enum class TokenKind : std::uint8_t {
    End,
    /// One or more blanks; comments are none.
    Blank,
    Word,
    /// A word with the "(" behind it, which isn't part of the text.
    Function,
    /// "@media": its text is "media".
    AtWord,
    /// "#fff": its text is "fff".
    Hash,
    String,
    /// The address, whether it stood in quotes or not.
    Url,
    Number,
    Percentage,
    /// A number with a unit.
    Dimension,
    /// "<!--" and "-->", which hid style sheets from old browsers.
    CommentMark,
    /// Any other single character: brackets, separators, signs.
    Mark,
    /// A string that its line ended, or an address that is none.
    Bad
};

struct SToken {
    bool IsMark(char character) const { return kind == TokenKind::Mark && mark == character; }

    TokenKind kind = TokenKind::End;
    /// For `Mark` only.
    char mark = 0;
    /// Numbers: how much of the text stands before the unit.
    std::uint32_t number_length = 0;
    /// UTF-8, with escapes resolved. Numbers stay as they are written.
    std::string text{};
    /// Where it begins in the source.
    std::size_t start = 0;
    /// For `String` only: the text ended before the second quote.
    bool is_open = false;
};

/// The text, in UTF-8, must outlive the tokenizer.
class CTokenizer {
public:
    explicit CTokenizer(std::string_view text) : text_(text) {}
    /// `End` for ever once the text is used up.
    SToken Next();

private:
    SToken Read();
    char Peek(std::size_t distance = 0) const
    {
        return position_ + distance < text_.size() ? text_[position_ + distance] : '\0';
    }
    bool IsAtEnd() const { return position_ >= text_.size(); }
    bool StartsWith(std::string_view text) const { return text_.substr(position_).starts_with(text); }
    bool StartsEscape(std::size_t distance = 0) const;
    bool StartsName(std::size_t distance = 0) const;
    bool StartsNumber() const;
    void SkipComments();
    void SkipBlanks();
    void SkipDigits();

    std::string ReadName();
    void ReadEscape(std::string& text);
    SToken ReadNumber();
    SToken ReadWord();
    SToken ReadString();
    SToken ReadUrl();
    SToken EndUrl(SToken url);
    SToken ReadMark();

    std::string_view text_;
    std::size_t position_ = 0;
};

/// What separates words in CSS.
constexpr bool IsBlank(char character)
{
    return character == ' ' || character == '\n' || character == '\t' || character == '\r' || character == '\f' ||
           character == '\v';
}

/// Letters, digits, "-", "_" and everything that isn't ASCII.
constexpr bool IsNameCharacter(char character)
{
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') ||
           (character >= '0' && character <= '9') || character == '-' || character == '_' ||
           static_cast<unsigned char>(character) >= 0x80;
}

} // namespace QV::CSS
