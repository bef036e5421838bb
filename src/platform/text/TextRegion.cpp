#include "platform/text/TextRegion.h"

#include "platform/text/TextHelpers.h"

namespace QV {

static void CheckRange(std::uint32_t start, std::uint32_t end, std::size_t length)
{
    if (start > end || end > length) ThrowError(Error::OutOfRange);
}

CTextRegion::CTextRegion(std::u16string text, qv_quad_list quads) : text_(std::move(text)), quads_(std::move(quads))
{
    if (text_.size() != quads_.size()) ThrowError(Error::InvalidParam);
}

char16_t CTextRegion::GetChar(std::uint32_t index) const
{
    if (index >= text_.size()) ThrowError(Error::OutOfRange);
    return text_[index];
}

const qv_quad& CTextRegion::GetCharQuad(std::uint32_t index) const
{
    if (index >= quads_.size()) ThrowError(Error::OutOfRange);
    return quads_[index];
}

std::u16string CTextRegion::GetText(std::uint32_t start, std::uint32_t end) const
{
    if (start == end) ThrowError(Error::OutOfRange);
    CheckRange(start, end, text_.size());
    return text_.substr(start, end - start);
}

qv_quad_list CTextRegion::GetQuads(std::uint32_t start, std::uint32_t end) const
{
    CheckRange(start, end, quads_.size());
    return {quads_.begin() + start, quads_.begin() + end};
}

std::uint32_t CTextRegion::FindWord(std::uint32_t& position) const
{
    if (position >= text_.size()) return NoWord;
    std::uint32_t end = position;
    while (end < text_.size() && IsWordSeparator(text_[end])) ++end;
    while (end < text_.size() && !IsWordSeparator(text_[end])) ++end;
    std::uint32_t start = position;
    while (start > 0 && !IsWordSeparator(text_[start])) --start;
    // The unit at 0 belongs to the word whatever it is.
    position = start == 0 ? 0 : start + 1;
    return end;
}

void CTextRegion::Replace(std::uint32_t position, std::uint32_t count, std::u16string_view text,
                          const qv_quad_list& quads)
{
    if (position > text_.size() || count > text_.size() - position) ThrowError(Error::OutOfRange);
    if (quads.size() < text.size()) ThrowError(Error::InvalidParam);
    std::u16string new_text = text_;
    new_text.replace(position, count, text);
    qv_quad_list new_quads(quads_.begin(), quads_.begin() + position);
    new_quads.insert(new_quads.end(), quads.begin(), quads.end());
    new_quads.resize(std::min(new_quads.size(), new_text.size()));
    // What the new list doesn't cover stays where it was.
    new_quads.insert(new_quads.end(), quads_.end() - std::ptrdiff_t(new_text.size() - new_quads.size()), quads_.end());
    text_.swap(new_text);
    quads_.swap(new_quads);
}

} // namespace QV
