#include "pdf/content/redaction/TextCopies.h"

#include "base/Ascii.h"
#include "pdf/content/Limits.h"
#include "pdf/content/redaction/TextPlaces.h"
#include "platform/text/Ligatures.h"
#include "platform/text/TextHelpers.h"
#include "system/CodePages.h"

namespace QV::PDF {

namespace {

/// Case, blanks, punctuation and ligatures of copies differ.
CTextCopies::Words SplitWords(std::u16string_view text)
{
    CTextCopies::Words words;
    bool is_in_word = false;
    for (std::size_t index = 0; index < text.size(); ++index) {
        const bool was_in_word = std::exchange(is_in_word, !IsWordSeparator(text[index]));
        if (!is_in_word) continue;
        if (!was_in_word) words.push_back({{}, index, index});
        const std::u16string_view letters = GetJoinedLetters(text[index]);
        words.back().letters += letters.empty() ? text.substr(index, 1) : letters;
        words.back().end = index + 1;
    }
    for (CTextCopies::Word& word : words) OS::ChangeCase(word.letters, false);
    return words;
}

/// "of the" gives nothing away, and stands everywhere.
bool IsTelling(std::u16string_view text)
{
    constexpr std::size_t short_word = 3;
    std::size_t length = 0;
    for (const char16_t character : text) {
        length = IsWordSeparator(character) ? 0 : length + 1;
        if (length > short_word || (length > 1 && !Ascii::IsSmallLetter(character))) return true;
    }
    return false;
}

} // namespace

CTextCopies::CTextCopies(const CTextRegion& text, const Graphics::IRegion& area)
{
    std::u16string line;
    for (std::uint32_t index = 0; index < text.GetLength(); ++index) {
        const char16_t character = text.GetText()[index];
        const bool is_blank = character == ' ' || character == '\t';
        const qv_point middle = text.GetQuads()[index].GetBounds().GetCenter();
        if (is_blank || area.Contains(middle.x, middle.y))
            line += character;
        else
            AddLine(std::exchange(line, {}));
    }
    AddLine(line);
}

void CTextCopies::AddLine(const std::u16string& line)
{
    if (!IsTelling(line)) return;
    lines_.push_back(SplitWords(line));
    word_count_ += lines_.back().size();
}

/// Texts that share one word with a line may well be about something else, unless that is all there is.
bool CTextCopies::TakeFrom(std::u16string& text, bool is_about_page, CStepBudget& comparisons) const
{
    const Words words = SplitWords(text);
    if (!comparisons.TryTake(words.size() * word_count_)) {
        text = u'\u2026';
        return true;
    }
    std::vector<bool> is_taken(words.size());
    const auto compare = [&](const Words& line, std::size_t first, std::size_t place) {
        // A part of what was found from its first word on.
        if (first && place && words[first - 1].letters == line[place - 1].letters) return;
        std::size_t count = 0;
        while (first + count < words.size() && place + count < line.size() &&
               words[first + count].letters == line[place + count].letters)
            ++count;
        const bool is_copy = count > 1 || count == line.size() || (is_about_page && count == words.size());
        if (!count || !is_copy) return;
        const std::size_t begin = words[first].begin;
        if (IsTelling(std::u16string_view(text).substr(begin, words[first + count - 1].end - begin)))
            std::fill_n(is_taken.begin() + std::ptrdiff_t(first), count, true);
    };
    for (const Words& line : lines_)
        for (std::size_t first = 0; first < words.size(); ++first)
            for (std::size_t place = 0; place < line.size(); ++place) compare(line, first, place);

    bool has_changed = false;
    for (std::size_t end = words.size(); end > 0; --end) {
        if (!is_taken[end - 1]) continue;
        std::size_t first = end - 1;
        while (first > 0 && is_taken[first - 1]) --first;
        text = text.substr(0, words[first].begin) + u'\u2026' + text.substr(words[end - 1].end);
        has_changed = true;
        end = first + 1;
    }
    return has_changed;
}

void CTextCopies::Remove(IDictionary& page) const
{
    CStepBudget comparisons(Content::Limits::ComparedWords);
    CleanTextPlaces(page, [&](std::u16string& text, bool is_about_page) {
        return !lines_.empty() && TakeFrom(text, is_about_page, comparisons);
    });
}

} // namespace QV::PDF
