/*
 * Keeps a text together with one quad for each of its units, and turns the right-to-left runs of a
 * text around. `CTextRegion` checks the ranges it is given, and replacing text keeps both lists
 * equally long. `ReverseRightToLeftRuns` works on texts of its caller: it finds the runs by
 * character type, has `CReverser` reverse them along with their quads and numbers, then restores
 * the units inside that must read forwards.
 */
#include "platform/TextRegion.h"

#include "platform/TextHelpers.h"

#include "system/Locale.h"

namespace QV {

namespace {

/// Reverses parts of a text with all that belongs to its units.
class CReverser {
public:
    CReverser(std::u16string& text, std::vector<std::uint16_t>& types, qv_quad_list* quads,
              std::vector<std::uint32_t>* numbers)
        : text_(text),
          types_(types),
          quads_(quads),
          numbers_(numbers)
    {}
    // The lists must be as long as the text, since the same indexes serve them all. The types go
    // along because `TurnBack` reads them after the reversal.
    void Reverse(std::size_t start, std::size_t end)
    {
        std::reverse(text_.begin() + start, text_.begin() + end);
        std::reverse(types_.begin() + start, types_.begin() + end);
        if (quads_) std::reverse(quads_->begin() + start, quads_->begin() + end);
        if (numbers_) std::reverse(numbers_->begin() + start, numbers_->begin() + end);
    }
    /// What a reversal must not touch: numbers with their signs, the text of one glyph, and pairs of surrogates.
    void TurnBack(std::size_t start, std::size_t end)
    {
        for (std::size_t index = start; index < end;) {
            std::size_t next = index + 1;
            if (IsDigit(index)) {
                // A sign joins the number just when a digit follows: `next` moves on digits alone,
                // so in "1,2," the last comma stays out.
                for (std::size_t ahead = next; ahead < end && (IsDigit(ahead) || IsNumberSign(ahead)); ++ahead)
                    if (IsDigit(ahead)) next = ahead + 1;
                Reverse(index, next);
            } else if (numbers_) {
                while (next < end && (*numbers_)[next] == (*numbers_)[index]) ++next;
                Reverse(index, next);
            } else if (next < end && (text_[index] & 0xFC00) == 0xDC00 && (text_[next] & 0xFC00) == 0xD800) {
                // After the reversal the low surrogate stands first, hence the order in the test
                // above.
                Reverse(index, ++next);
            }
            index = next;
        }
    }

private:
    bool IsDigit(std::size_t index) const { return types_[index] == 3 || types_[index] == 6; }
    bool IsNumberSign(std::size_t index) const { return types_[index] == 4 || types_[index] == 7; }

    std::u16string& text_;
    std::vector<std::uint16_t>& types_;
    qv_quad_list* quads_;
    std::vector<std::uint32_t>* numbers_;
};

/// Tells most texts apart without any tables.
bool MayRunToTheLeft(char16_t unit)
{
    // High surrogates pass whatever they belong to, as one unit doesn't show the direction of its
    // character; the character types decide later.
    return (unit >= 0x0590 && unit < 0x0900) || (unit >= 0xD800 && unit < 0xDC00) || (unit >= 0xFB1D && unit < 0xFF00);
}

} // namespace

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
    // An empty range is an error here, while `GetQuads` returns an empty list for it.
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
    // In "ab cd" from 4, `end` is 5 and the search back stops at the space at 2, so the word
    // starts at 3.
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
    // The work is done on copies, so an exception on the way leaves the region as it was.
    std::u16string new_text = text_;
    new_text.replace(position, count, text);
    qv_quad_list new_quads(quads_.begin(), quads_.begin() + position);
    new_quads.insert(new_quads.end(), quads.begin(), quads.end());
    // Surplus quads replace those of the units behind the new text, and are cut at its end. In a
    // text of 5 units, putting 1 unit with 1 quad in place of 2 at position 1 leaves 4 units: they
    // get 1 old quad, the new one, and the last 2 old ones.
    new_quads.resize(std::min(new_quads.size(), new_text.size()));
    // What the new list doesn't cover stays where it was.
    new_quads.insert(new_quads.end(), quads_.end() - std::ptrdiff_t(new_text.size() - new_quads.size()), quads_.end());
    text_.swap(new_text);
    quads_.swap(new_quads);
}

void ReverseRightToLeftRuns(std::u16string& text, qv_quad_list* quads, std::vector<std::uint32_t>* numbers)
{
    constexpr std::uint16_t left_to_right = 1, right_to_left = 2;
    if (std::none_of(text.begin(), text.end(), MayRunToTheLeft)) return;
    std::vector<std::uint16_t> types = MakeRef<OS::CSysLocale>()->GetCharTypes(text);
    CReverser reverser(text, types, quads, numbers);
    for (std::size_t start = 0; start < text.size(); ++start) {
        if (types[start] != right_to_left) continue;
        std::size_t end = start + 1;
        for (std::size_t ahead = end; ahead < text.size(); ++ahead) {
            // Other units join the run just when a right-to-left one follows before the break.
            // With A and B running to the left, "A 12 B! c" has the run "A 12 B", which becomes "B
            // 21 A" and, once the number is turned back, "B 12 A".
            if (types[ahead] == left_to_right || text[ahead] == u'\r' || text[ahead] == u'\n') break;
            if (types[ahead] == right_to_left) end = ahead + 1;
        }
        reverser.Reverse(start, end);
        reverser.TurnBack(start, end);
        start = end - 1;
    }
}

} // namespace QV
