// Finds keys and reads values in the PostScript text of fonts, without running it.
#pragma once

#include "base/Numbers.h"

#include <string>
#include <string_view>

namespace QV {

class CPostScriptReader {
public:
    explicit CPostScriptReader(std::string_view text, std::size_t position = 0) : text_(text), position_(position) {}

    /// Moves behind the next occurrence; false, and nothing moved, when there is none.
    bool Find(std::string_view word)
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
            else if (IsSpace(text_[position_]))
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
        while (position_ < text_.size() && !IsSpace(text_[position_]) &&
               std::string_view("%()/<>[]{}").find(text_[position_]) == std::string_view::npos)
            ++position_;
        return text_.substr(begin, position_ - begin);
    }

    /// Nothing, and nothing taken but white space, when no number follows.
    std::optional<double> ReadNumber()
    {
        SkipSpace();
        std::size_t used = 0;
        const auto value = ParseNumber<double>(text_.substr(position_, 64), &used);
        position_ += used;
        return value;
    }

    /// A number of things; 0 when none follows.
    std::uint32_t ReadCount()
    {
        SkipSpace();
        std::uint64_t count = 0;
        for (; position_ < text_.size() && text_[position_] >= '0' && text_[position_] <= '9'; ++position_)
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

private:
    static bool IsSpace(char character)
    {
        return character == ' ' || (character >= 9 && character <= 13 && character != 11) || character == 0;
    }

    std::string_view text_;
    std::size_t position_;
};

} // namespace QV
