#include "ooxml/layout/LineBreaker.h"

#include <algorithm>

namespace QV::OOXML {

/// At least one character, and none in parts: halves of a pair, accents and ligatures have no width of their own.
std::uint32_t CLineBreaker::CutWord(std::uint32_t overflow) const
{
    std::uint32_t end = std::max(overflow, position_ + 1);
    while (end < text_->GetLength() && text_->GetText()[end] >= 0x80 && text_->GetAdvance(end, end + 1) == 0) ++end;
    return end;
}

std::uint32_t CLineBreaker::FindEnd(double width, std::uint32_t limit, bool whole_words)
{
    const std::u16string& text = text_->GetText();
    const std::uint32_t length = text_->GetLength(), overflow = text_->FindOverflow(position_, width);
    if (overflow >= limit || overflow == length) return std::min(limit, length);
    if (boundaries_.empty()) boundaries_ = Text::GetBoundaries(text);
    // Blanks that don't fit stay with the word before them.
    if (text[overflow] == u' ') {
        std::uint32_t next = overflow + 1;
        while (next < std::min(limit, length) && !boundaries_[next].may_break_line) ++next;
        return next;
    }
    for (std::uint32_t word = overflow; word > position_; --word)
        if (boundaries_[word].may_break_line) return word;
    return whole_words ? position_ : std::min(CutWord(overflow), limit);
}

std::optional<CTextLayout> CLineBreaker::NextLayout(double width, std::uint32_t limit, bool whole_words)
{
    if (IsAtEnd()) return std::nullopt;
    if (limit <= position_) ThrowError(Error::InvalidParam);
    const std::uint32_t first = position_;
    position_ = FindEnd(width, limit, whole_words);
    if (position_ == first) return std::nullopt;
    return CTextLayout(text_, first, position_);
}

} // namespace QV::OOXML
