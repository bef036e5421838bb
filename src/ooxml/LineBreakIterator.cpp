#include "ooxml/LineBreakIterator.h"

#include "base/Exception.h"
#include "system/text/Analysis.h"

namespace QV::OOXML {

CLineBreakIterator::CLineBreakIterator(std::u16string_view text, std::uint32_t begin)
    : begin_(begin),
      is_break_(text.size() + 1)
{
    const std::vector<Text::Boundary> boundaries = Text::GetBoundaries(text);
    for (std::size_t index = 0; index < text.size(); ++index) is_break_[index] = boundaries[index].may_break_line;
    is_break_.front() = is_break_.back() = true;
}

std::uint32_t CLineBreakIterator::GetIndex(std::uint32_t position) const
{
    if (position < begin_ || position - begin_ >= is_break_.size()) ThrowError(Error::OutOfRange);
    return position - begin_;
}

std::optional<std::uint32_t> CLineBreakIterator::Following(std::uint32_t position)
{
    current_ = GetIndex(position);
    if (current_ + 1 == is_break_.size()) return std::nullopt;
    do ++current_;
    while (!is_break_[current_]);
    return begin_ + current_;
}

std::optional<std::uint32_t> CLineBreakIterator::Preceding(std::uint32_t position)
{
    current_ = GetIndex(position);
    return Previous();
}

std::optional<std::uint32_t> CLineBreakIterator::Previous()
{
    if (current_ == 0) return std::nullopt;
    do --current_;
    while (!is_break_[current_]);
    return begin_ + current_;
}

std::uint32_t CLineBreakIterator::Last()
{
    current_ = std::uint32_t(is_break_.size() - 1);
    return begin_ + current_;
}

bool CLineBreakIterator::IsBoundary(std::uint32_t position) const
{
    return is_break_[GetIndex(position)];
}

} // namespace QV::OOXML
