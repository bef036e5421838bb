// Finds keys and reads values in the PostScript text of fonts, without running it.
#pragma once

#include "base/Ascii.h"
#include "base/Numbers.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace QV {

class CPostScriptReader {
public:
    explicit CPostScriptReader(std::string_view text, std::size_t position = 0) : text_(text), position_(position) {}

    /// Moves behind the next occurrence; false, and nothing moved, when there is none. What strings and comments quote
    /// doesn't count.
    bool Find(std::string_view word)
    {
        const std::size_t first = text_.find(word, position_);
        std::size_t found = first;
        CPostScriptReader reader(text_, position_);
        while (found != text_.npos) {
            const char* const end = text_.data() + found;
            const char* const next = std::find_if(text_.data() + std::min(reader.position_, found), end,
                                                  [](char character) { return character == '(' || character == '%'; });
            if (next == end) break;
            const std::size_t quote = std::size_t(next - text_.data());
            reader.position_ = quote;
            if (text_[quote] == '%') {
                reader.SkipSpace();
            } else if (!reader.SkipString()) {
                // It would hide all the rest.
                found = first;
                break;
            }
            if (reader.position_ > found) found = text_.find(word, reader.position_);
        }
        if (found == text_.npos) return false;
        position_ = found + word.size();
        return true;
    }
    /// The same without regard to strings and comments, for text between other bytes.
    bool FindAnywhere(std::string_view word)
    {
        const std::size_t found = text_.find(word, position_);
        if (found == text_.npos) return false;
        position_ = found + word.size();
        return true;
    }

    /// Comments too.
    void SkipSpace()
    {
        while (position_ < text_.size()) {
            if (text_[position_] == '%')
                position_ = std::min(text_.find_first_of("\n\r\f", position_), text_.size());
            else if (Ascii::IsBlank(text_[position_]))
                ++position_;
            else
                return;
        }
    }

    /// The next character behind white space, which is taken when it is one of those given; 0 otherwise.
    char TakeOneOf(std::string_view characters)
    {
        SkipSpace();
        if (position_ >= text_.size() || characters.find(text_[position_]) == characters.npos) return 0;
        return text_[position_++];
    }

    /// From here to the next white space or delimiter.
    std::string_view ReadToken()
    {
        const std::size_t begin = position_;
        while (position_ < text_.size() && !EndsToken(text_[position_])) ++position_;
        return text_.substr(begin, position_ - begin);
    }

    /// Nothing, and nothing taken but white space, when no number follows.
    std::optional<double> ReadNumber()
    {
        SkipSpace();
        std::size_t used = 0;
        const auto value = ParseNumber<double>(text_.substr(position_, 64), &used);
        position_ += used;
        const bool is_base =
            value && *value >= 2 && *value <= 36 && position_ < text_.size() && text_[position_] == '#';
        return is_base ? ReadDigits(int(*value)) : value;
    }

    /// A number of things; 0 when none follows.
    std::uint32_t ReadCount()
    {
        SkipSpace();
        std::uint64_t count = 0;
        for (; position_ < text_.size() && Ascii::IsDigit(text_[position_]); ++position_)
            count = std::min<std::uint64_t>(count * 10 + std::uint64_t(text_[position_] - '0'), UINT32_MAX);
        return std::uint32_t(count);
    }

    /// "(...)", behind its opening parenthesis.
    std::string ReadString()
    {
        std::string text;
        for (int depth = 1; position_ < text_.size(); ++position_) {
            const char character = text_[position_];
            if (character == '(') ++depth;
            if (character == ')' && --depth == 0) return ++position_, text;
            if (character == '\\') ++position_;
            if (position_ < text_.size()) text += text_[position_];
        }
        return text;
    }

    std::size_t GetPosition() const { return position_; }
    void SetPosition(std::size_t position) { position_ = std::min(position, text_.size()); }
    std::string_view GetText() const { return text_; }

    /// Where the enciphered part of a Type 1 font begins: behind the word that calls for it; `npos` when it has none.
    static std::size_t FindCipher(std::string_view font)
    {
        constexpr std::string_view mark = "eexec";
        CPostScriptReader reader(font);
        while (reader.Find("currentfile")) {
            reader.SkipSpace();
            if (reader.ReadToken() == mark) return reader.position_;
        }
        const std::size_t found = font.find(mark);
        return found == font.npos ? found : found + mark.size();
    }

private:
    static bool EndsToken(char character)
    {
        switch (character) {
        case '%':
        case '(':
        case ')':
        case '/':
        case '<':
        case '>':
        case '[':
        case ']':
        case '{':
        case '}': return true;
        default: return Ascii::IsBlank(character);
        }
    }
    /// "8#101" is 65.
    std::optional<double> ReadDigits(int base)
    {
        const char* const begin = text_.data() + position_ + 1;
        std::uint32_t value = 0;
        const auto result = std::from_chars(begin, text_.data() + text_.size(), value, base);
        if (result.ec != std::errc()) return std::nullopt;
        position_ = std::size_t(result.ptr - text_.data());
        return value;
    }
    /// False when it has no end.
    bool SkipString()
    {
        int depth = 0;
        for (; position_ < text_.size(); ++position_) {
            if (text_[position_] == '(') ++depth;
            if (text_[position_] == ')' && --depth == 0) return ++position_, true;
            if (text_[position_] == '\\') ++position_;
        }
        position_ = text_.size();
        return false;
    }

    std::string_view text_;
    std::size_t position_;
};

} // namespace QV
