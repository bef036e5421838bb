#include "ooxml/layout/LineBreaker.h"

#include <algorithm>

namespace QV::OOXML {

std::uint32_t CTextMeasurer::GetLineBreakIndex(std::uint32_t start, double width) const
{
    if (start >= text_->GetLength()) ThrowError(Error::OutOfRange);
    return text_->FindOverflow(start, width);
}

CTextLayout CTextMeasurer::GetLayout(std::uint32_t start, std::uint32_t limit) const
{
    if (start >= limit) ThrowError(Error::InvalidParam);
    if (limit > text_->GetLength()) ThrowError(Error::OutOfRange);
    return {text_, start, limit};
}

void CLineBreaker::SetPosition(std::uint32_t position)
{
    if (position > measurer_.GetText().GetLength()) ThrowError(Error::OutOfRange);
    position_ = position;
}

CLineBreakIterator& CLineBreaker::GetBreaks()
{
    if (!breaks_) breaks_.emplace(measurer_.GetText().GetText());
    return *breaks_;
}

/// At least one character, and none in parts: halves of a pair, accents and ligatures have no width of their own.
std::uint32_t CLineBreaker::CutWord(std::uint32_t overflow) const
{
    const CAttributedText& text = measurer_.GetText();
    std::uint32_t end = std::max(overflow, position_ + 1);
    while (end < text.GetLength() && text.GetText()[end] >= 0x80 && text.GetAdvance(end, end + 1) == 0) ++end;
    return end;
}

std::uint32_t CLineBreaker::NextOffset(double width, std::uint32_t limit, bool whole_words)
{
    if (limit <= position_) ThrowError(Error::InvalidParam);
    const std::uint32_t length = measurer_.GetText().GetLength();
    if (position_ >= length) return position_;
    const std::uint32_t overflow = measurer_.GetLineBreakIndex(position_, width);
    if (overflow >= limit || overflow == length) return std::min(limit, length);
    // Blanks that don't fit stay with the word before them.
    if (measurer_.GetText().GetText()[overflow] == u' ')
        return std::min(GetBreaks().Following(overflow).value_or(limit), limit);
    const std::uint32_t word = GetBreaks().Preceding(overflow + 1).value_or(0);
    if (word > position_) return word;
    return whole_words ? position_ : std::min(CutWord(overflow), limit);
}

std::optional<CTextLayout> CLineBreaker::NextLayout(double width, std::uint32_t limit, bool whole_words)
{
    if (IsAtEnd()) return std::nullopt;
    const std::uint32_t next = NextOffset(width, limit, whole_words);
    if (next == position_) return std::nullopt;
    CTextLayout layout = measurer_.GetLayout(position_, next);
    position_ = next;
    return layout;
}

} // namespace QV::OOXML
