/*
 * Keeps text as one string with a sorted list of style runs, and does the editing, the reading by
 * paragraphs and the automatic text. An edit cuts runs at its borders, changes or moves those
 * concerned, and then joins neighbours that have become alike. Plain text has letters but no runs,
 * so whatever needs runs refuses it first. When the last letter goes, its style is kept for the
 * next text, which is how automatic text keeps its look when its letters are replaced.
 */
#include "content/richtext/XHTMLText.h"

#include "content/richtext/XHTMLTextStyle.h"
#include "platform/App.h"
#include "platform/text/TextHelpers.h"

#include <algorithm>

namespace QV::XHTML {

namespace {

/// "\r" alone ends paragraphs.
std::u16string UnifyBreaks(std::u16string_view text)
{
    std::u16string unified;
    unified.reserve(text.size());
    for (std::size_t at = 0; at < text.size(); ++at) {
        // The "\r" before it already stands for the break: "a\r\nb\nc" becomes "a\rb\rc".
        if (text[at] == '\n' && at && text[at - 1] == '\r') continue;
        unified += text[at] == '\n' ? u'\r' : text[at];
    }
    return unified;
}

// A tab becomes four blanks, so a shown run can be longer than its part of the stored text.
void AppendLetter(TextRun& run, char16_t letter)
{
    constexpr char16_t no_break_space = 0xA0;
    if (letter == '\t') {
        run.text += u"    ";
    } else if (letter == no_break_space || letter == 0) {
        run.text += u' ';
    } else {
        run.text += letter;
        // One letter that the code table lacks clears the flag for the whole run.
        run.has_simple_letters &= CApp::Instance().LookupCodeTable(letter) != 0;
    }
}

} // namespace

void CXHTMLText::CheckRich() const
{
    if (is_plain_) ThrowError(Error::InvalidUse);
}

void CXHTMLText::CheckRange(std::uint32_t start, std::uint32_t count) const
{
    CheckRich();
    if (count == 0) ThrowError(Error::InvalidParam);
    // Added in 64 bits, since a large start plus the count could wrap round in 32 and pass.
    if (std::uint64_t(start) + count > text_.size()) ThrowError(Error::OutOfRange);
}

std::size_t CXHTMLText::FindRun(std::uint32_t index) const
{
    const auto is_before = [](std::uint32_t position, const StyleRun& run) { return position < run.start; };
    // The search finds the first run that begins behind the index, and the one before it holds the
    // letter. With runs at 0, 5 and 9, index 5 finds the third and answers 1. There must be at
    // least one run.
    return std::size_t(std::upper_bound(runs_.begin(), runs_.end(), index, is_before) - runs_.begin()) - 1;
}

/// Lets a run begin at a position, and answers its number; that behind the last run at the end of the text.
std::size_t CXHTMLText::SplitRuns(std::uint32_t position)
{
    // Also covers empty text, where FindRun would have nothing to find.
    if (position == text_.size()) return runs_.size();
    const std::size_t run = FindRun(position);
    if (runs_[run].start == position) return run;
    // Both halves have the same style for now. Callers must change, erase or join them to keep
    // neighbours different.
    runs_.insert(runs_.begin() + std::ptrdiff_t(run) + 1, {position, runs_[run].style});
    return run + 1;
}

/// Makes one run of this one and that before it, when their style is the same.
void CXHTMLText::JoinRuns(std::size_t index)
{
    if (index == 0 || index >= runs_.size() || runs_[index - 1].style != runs_[index].style) return;
    runs_.erase(runs_.begin() + std::ptrdiff_t(index));
}

// The default style, the source and the pattern stay; the loading methods and Delete count on
// that.
void CXHTMLText::Clear()
{
    text_.clear();
    runs_.clear();
    is_plain_ = false;
}

RichTextStylePtr CXHTMLText::GetEndStyle()
{
    if (!runs_.empty()) return runs_.back().style;
    // Kept once made, so that changes a caller makes to it reach the first letters inserted.
    if (!default_style_) default_style_ = MakeRef<CXHTMLTextStyle>();
    return default_style_;
}

RichTextStylePtr CXHTMLText::GetStyleAt(std::uint32_t index) const
{
    CheckRange(index, 1);
    return runs_[FindRun(index)].style;
}

void CXHTMLText::SetStyle(std::uint32_t start, std::uint32_t count, const RichTextStylePtr& style)
{
    if (!style) ThrowError(Error::InvalidParam);
    CheckRange(start, count);
    // The start is cut first: the second cut only adds runs behind it, so the first number stays
    // right. With one run over ten letters, start 3 and count 4 give runs at 0, 3 and 7, and the
    // numbers 1 and 2.
    const std::size_t first = SplitRuns(start), end = SplitRuns(start + count);
    runs_[first].style = style;
    runs_.erase(runs_.begin() + std::ptrdiff_t(first) + 1, runs_.begin() + std::ptrdiff_t(end));
    // The later pair is joined first, because joining the earlier one would shift the numbers.
    JoinRuns(first + 1);
    JoinRuns(first);
}

void CXHTMLText::InsertText(std::uint32_t position, std::u16string_view text, const RichTextStylePtr& style)
{
    CheckRich();
    if (text.empty()) ThrowError(Error::InvalidParam);
    if (position > text_.size()) ThrowError(Error::OutOfRange);

    const std::u16string letters = UnifyBreaks(text);
    const std::size_t before = position ? FindRun(position - 1) : 0;
    // Without a style the text takes that of the letter before it, or of the first run at position
    // 0.
    const bool goes_on = !runs_.empty() && (!style || runs_[before].style == style);
    const std::size_t run = goes_on ? before : SplitRuns(position);
    // A missing style gets here only when there are no runs, so GetEndStyle answers the default.
    if (!goes_on) runs_.insert(runs_.begin() + std::ptrdiff_t(run), {position, style ? style : GetEndStyle()});
    // Moves by the unified length, as "\r\n" has shrunk. Two letters put into the middle of "abcd"
    // with another style give runs at 0, 2 and 4.
    for (std::size_t later = run + 1; later < runs_.size(); ++later)
        runs_[later].start += std::uint32_t(letters.size());
    // Comes after the runs, because SplitRuns compares the position with the old length.
    text_.insert(position, letters);
    JoinRuns(run + 1);
    default_style_ = nullptr;
}

void CXHTMLText::Delete(std::uint32_t start, std::uint32_t count)
{
    CheckRange(start, count);
    if (count == text_.size()) {
        // Has to be taken before Clear drops the runs.
        default_style_ = GetEndStyle();
        return Clear();
    }
    const std::size_t first = SplitRuns(start), end = SplitRuns(start + count);
    for (std::size_t later = end; later < runs_.size(); ++later) runs_[later].start -= count;
    runs_.erase(runs_.begin() + std::ptrdiff_t(first), runs_.begin() + std::ptrdiff_t(end));
    text_.erase(start, count);
    // What stood on both sides now touches and may have the same style.
    JoinRuns(first);
}

void CXHTMLText::LoadPlainText(IStream& stream, std::uint32_t code_page)
{
    // Read before anything changes, so that an exception while reading leaves the old text.
    const std::u16string text = stream.GetSize() ? UnifyBreaks(ReadStreamText(stream, code_page)) : u"";
    const RichTextStylePtr style = GetEndStyle();
    Clear();
    default_style_ = style;
    text_ = text;
    // Empty text stays rich and can still be edited.
    is_plain_ = !text_.empty();
}

char16_t CXHTMLText::GetCharAt(std::uint32_t index) const
{
    if (index >= text_.size()) ThrowError(Error::OutOfRange);
    return text_[index];
}

// Moves the position behind the break, for the next call: "ab\rcd" answers "ab" and 3, then "cd"
// and 5. Callers must stop at the end of the text, where this throws.
std::vector<TextRun> CXHTMLText::GetParagraphRuns(std::uint32_t& position)
{
    if (position >= text_.size()) ThrowError(Error::OutOfRange);
    const std::size_t end = std::min(text_.find(u'\r', position), text_.size());
    std::vector<TextRun> shown;
    std::size_t run = is_plain_ ? 0 : FindRun(position);
    const auto get_style = [&] { return is_plain_ ? GetEndStyle() : runs_[run].style; };
    for (std::size_t at = position; at < end; ++at) {
        const bool is_next = run + 1 < runs_.size() && runs_[run + 1].start == at;
        if (is_next) ++run;
        if (is_next || shown.empty()) shown.push_back({{}, get_style()});
        AppendLetter(shown.back(), text_[at]);
    }
    // An empty paragraph still answers one run, a blank in the style of its break.
    if (shown.empty()) shown.push_back({u" ", get_style()});
    position = std::uint32_t(std::min(end + 1, text_.size()));
    return shown;
}

// Automatic text

void CXHTMLText::SetAutoTextSource(Content::IAutoText* source)
{
    CheckRich();
    if (source == source_) return;
    source_ = source;
    if (!text_.empty()) Delete(0, GetLength());
    // Another source keeps the pattern; only taking the source away drops it.
    if (!source) pattern_.clear();
}

void CXHTMLText::UpdateAutoText(std::uint32_t page)
{
    if (!IsAutoText()) return;
    const std::u16string text = Content::ExpandAutoText(*source_, pattern_, page).value_or(u"");
    // Delete and InsertText both throw for nothing, hence the two checks. Passing no style picks
    // up the one that Delete has kept.
    if (!text_.empty()) Delete(0, GetLength());
    if (!text.empty()) InsertText(0, text, nullptr);
}

void CXHTMLText::CheckSource() const
{
    if (!source_) ThrowError(Error::InvalidUse);
}

std::u16string CXHTMLText::GetPattern() const
{
    CheckSource();
    return pattern_;
}

void CXHTMLText::SetPattern(std::u16string_view pattern)
{
    CheckSource();
    pattern_ = pattern;
    // UpdateAutoText does nothing without a pattern, so the old letters have to go here.
    if (pattern.empty() && !text_.empty()) Delete(0, GetLength());
    UpdateAutoText(0);
}

TextAlignment CXHTMLText::GetAlign() const
{
    CheckSource();
    // Being const, this can't make the default style as GetEndStyle does, so a missing one counts
    // as left.
    const RichTextStylePtr& style = runs_.empty() ? default_style_ : runs_.back().style;
    return style ? style->GetAlign() : TextAlignment::Left;
}

void CXHTMLText::SetAlign(TextAlignment alignment)
{
    CheckSource();
    GetEndStyle()->SetAlign(alignment);
}

} // namespace QV::XHTML
