/*
 * Cuts CSS text into tokens, one with each call of `Next`. `Next` passes over comments, then
 * `Read` looks at the character at hand and picks a reader, which begins at `position_` and leaves
 * it behind what it took. The checks that look ahead go through `Peek`, which gives a zero
 * character past the end, so they need few bounds of their own. The order of the tests in `Read`
 * matters, because several tokens may begin with the same character.
 */
#include "css/Tokenizer.h"

#include "base/Ascii.h"
#include "base/Unicode.h"

#include <algorithm>

namespace QV::CSS {

namespace {

bool IsNewLine(char character)
{
    return character == '\n' || character == '\r' || character == '\f';
}

bool StartsNames(char character)
{
    return IsNameCharacter(character) && character != '-' && !Ascii::IsDigit(character);
}

} // namespace

// A backslash at the end of the text or of a line starts no escape. The length has to be tested,
// since the zero that `Peek` gives past the end would pass for an ordinary character. `ReadEscape`
// relies on this.
bool CTokenizer::StartsEscape(std::size_t distance) const
{
    return Peek(distance) == '\\' && position_ + distance + 1 < text_.size() && !IsNewLine(Peek(distance + 1));
}

// "-a" and "--" start names, "-1" and a single "-" don't.
bool CTokenizer::StartsName(std::size_t distance) const
{
    if (Peek(distance) == '-') {
        ++distance;
        if (Peek(distance) == '-') return true;
    }
    return StartsNames(Peek(distance)) || StartsEscape(distance);
}

// "+5" and "-.5" are numbers; in "+." or ".a" the first character is left to become a mark.
bool CTokenizer::StartsNumber() const
{
    const std::size_t sign = Peek() == '+' || Peek() == '-' ? 1 : 0;
    return Ascii::IsDigit(Peek(sign)) || (Peek(sign) == '.' && Ascii::IsDigit(Peek(sign + 1)));
}

void CTokenizer::SkipComments()
{
    while (StartsWith("/*")) {
        const std::size_t end = text_.find("*/", position_ + 2);
        position_ = end == std::string_view::npos ? text_.size() : end + 2;
    }
}

void CTokenizer::SkipBlanks()
{
    while (IsBlank(Peek())) ++position_;
}

void CTokenizer::SkipDigits()
{
    while (Ascii::IsDigit(Peek())) ++position_;
}

SToken CTokenizer::Next()
{
    SkipComments();
    // Taken behind the comments, so that it points at the token itself.
    const std::size_t start = position_;
    SToken token = Read();
    token.start = start;
    return token;
}

SToken CTokenizer::Read()
{
    if (IsAtEnd()) return {};
    const char first = Peek();
    if (IsBlank(first)) {
        SkipBlanks();
        return {TokenKind::Blank};
    }
    if (first == '"' || first == '\'') return ReadString();
    // Has to come before the marks, or the sign of "-5" would become a token of its own.
    if (StartsNumber()) return ReadNumber();
    if (first == '#' && (IsNameCharacter(Peek(1)) || StartsEscape(1))) {
        ++position_;
        return {TokenKind::Hash, 0, 0, ReadName()};
    }
    if (first == '@' && StartsName(1)) {
        ++position_;
        return {TokenKind::AtWord, 0, 0, ReadName()};
    }
    // Comes before the words, because "-->" begins like a name: `ReadName` would take "--" and
    // leave ">".
    for (const std::string_view mark : {"<!--", "-->"}) {
        if (!StartsWith(mark)) continue;
        position_ += mark.size();
        return {TokenKind::CommentMark};
    }
    return StartsName() ? ReadWord() : ReadMark();
}

SToken CTokenizer::ReadMark()
{
    return {TokenKind::Mark, text_[position_++]};
}

std::string CTokenizer::ReadName()
{
    std::string name;
    while (true) {
        const std::size_t start = position_;
        while (IsNameCharacter(Peek())) ++position_;
        name += text_.substr(start, position_ - start);
        if (!StartsEscape()) return name;
        ReadEscape(name);
    }
}

// Call it only where `StartsEscape` holds: it steps over the backslash and reads the next
// character without a test. "\41 b" gives "A" (4 * 16 + 1 = 65), and the blank goes with it.
void CTokenizer::ReadEscape(std::string& text)
{
    ++position_;
    // Any other character stands for itself. Of one with several UTF-8 bytes only the first is
    // taken here; the loops of the callers add the others.
    if (Ascii::GetHexValue(Peek()) < 0) {
        text += text_[position_++];
        return;
    }
    char32_t character = 0;
    for (int count = 0; count < 6 && Ascii::GetHexValue(Peek()) >= 0; ++count)
        character = character * 16 + char32_t(Ascii::GetHexValue(text_[position_++]));
    // One blank ends the number, a line end of two characters counts as one.
    if (StartsWith("\r\n")) ++position_;
    if (IsBlank(Peek())) ++position_;
    const bool is_surrogate = character >= 0xD800 && character < 0xE000;
    // Six digits reach 0xFFFFFF at most, so nothing overflows, but zero, halves of surrogate pairs
    // and values beyond Unicode need a replacement.
    if (character == 0 || character > 0x10FFFF || is_surrogate) character = 0xFFFD;
    std::u16string wide;
    AppendCodePoint(wide, character);
    text += ToUtf8(wide);
}

SToken CTokenizer::ReadNumber()
{
    const std::size_t start = position_;
    if (Peek() == '+' || Peek() == '-') ++position_;
    SkipDigits();
    // In "1." the dot isn't taken and becomes the next token.
    if (Peek() == '.' && Ascii::IsDigit(Peek(1))) {
        ++position_;
        SkipDigits();
    }
    if (Ascii::ToLower(Peek()) == 'e') {
        // Distance to the first digit of the exponent. Without a digit there, the "e" belongs to
        // the unit: "2em" is 2 with "em", "2e3" is one number.
        const std::size_t sign = Peek(1) == '+' || Peek(1) == '-' ? 2 : 1;
        if (Ascii::IsDigit(Peek(sign))) {
            position_ += sign;
            SkipDigits();
        }
    }
    // The length is fixed before the unit is added: "12px" keeps 2 beside the whole text.
    SToken token{TokenKind::Number, 0, std::uint32_t(position_ - start),
                 std::string(text_.substr(start, position_ - start))};
    if (Peek() == '%') {
        token.kind = TokenKind::Percentage;
        token.text += text_[position_++];
    } else if (StartsName()) {
        token.kind = TokenKind::Dimension;
        token.text += ReadName();
    }
    return token;
}

SToken CTokenizer::ReadWord()
{
    SToken token{TokenKind::Word, 0, 0, ReadName()};
    if (Peek() != '(') return token;
    ++position_;
    // An address has rules of its own, as its ":" and "/" would otherwise fall apart into marks.
    if (Ascii::ToLower(token.text) == "url") return ReadUrl();
    token.kind = TokenKind::Function;
    return token;
}

SToken CTokenizer::ReadString()
{
    const char quote = text_[position_++];
    SToken token{TokenKind::String};
    while (!IsAtEnd()) {
        const char character = Peek();
        if (character == quote) {
            ++position_;
            return token;
        }
        // The line end isn't taken, so the next token is a blank and reading goes on in the new
        // line.
        if (IsNewLine(character)) return {TokenKind::Bad};
        if (StartsEscape()) {
            ReadEscape(token.text);
        } else if (character == '\\') {
            // The string goes on in the next line.
            ++position_;
            // At the very end of the text there is no line end to step over, and the backslash is
            // simply dropped.
            position_ += StartsWith("\r\n") ? 2 : IsAtEnd() ? 0 : 1;
        } else {
            token.text += character;
            ++position_;
        }
    }
    token.is_open = true;
    return token;
}

SToken CTokenizer::ReadUrl()
{
    SkipBlanks();
    if (Peek() == '"' || Peek() == '\'') {
        SToken token = ReadString();
        // A bad string stays bad; `EndUrl` still has to find the bracket.
        if (token.kind == TokenKind::String) token.kind = TokenKind::Url;
        // Blanks around an address don't count, in quotes either.
        while (!token.text.empty() && IsBlank(token.text.back())) token.text.pop_back();
        token.text.erase(0, std::ranges::find_if_not(token.text, IsBlank) - token.text.begin());
        return EndUrl(std::move(token));
    }
    SToken token{TokenKind::Url};
    while (!IsAtEnd() && Peek() != ')' && !IsBlank(Peek())) {
        // Escapes are tested first, because a backslash that gets past this test spoils the
        // address.
        if (StartsEscape())
            ReadEscape(token.text);
        else if (Peek() == '"' || Peek() == '\'' || Peek() == '(' || Peek() == '\\')
            return EndUrl({TokenKind::Bad});
        else
            token.text += text_[position_++];
    }
    return EndUrl(std::move(token));
}

// Takes everything up to the closing bracket and that too, so a broken address costs one token
// only. In "url(a b)" the "b" makes it bad. An escaped bracket doesn't end it, and where the text
// ends first, the address counts.
SToken CTokenizer::EndUrl(SToken url)
{
    SkipBlanks();
    if (!IsAtEnd() && Peek() != ')') url = {TokenKind::Bad};
    while (!IsAtEnd() && Peek() != ')') position_ += StartsEscape() ? 2 : 1;
    if (!IsAtEnd()) ++position_;
    return url;
}

} // namespace QV::CSS
