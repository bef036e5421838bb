#include "content/text/TextChange.h"

#include <cstring>

namespace QV::Content {

namespace {

using Runs = std::span<const TextRunPtr>;

template<class String>
String Join(Runs runs, const String TextRun::*part)
{
    std::size_t length = 0;
    for (const TextRunPtr& run : runs) length += (run.get()->*part).size();
    String whole;
    whole.reserve(length);
    for (const TextRunPtr& run : runs) whole += run.get()->*part;
    return whole;
}

template<class String>
std::size_t CountSameStart(const String& left, const String& right)
{
    // Letter by letter only where they differ: long texts are compared after each key.
    constexpr std::size_t block = 256;
    const std::size_t length = std::min(left.size(), right.size());
    std::size_t same = 0;
    while (same + block <= length && !std::memcmp(&left[same], &right[same], block * sizeof(left[0]))) same += block;
    while (same < length && left[same] == right[same]) ++same;
    return same;
}

/// Leaves of both what lies between their common start, whose length it answers, and their common end.
template<class String>
std::size_t CutCommonParts(String& left, String& right)
{
    const std::size_t start = CountSameStart(left, right);
    left.erase(0, start), right.erase(0, start);
    while (!left.empty() && !right.empty() && left.back() == right.back()) left.pop_back(), right.pop_back();
    left.shrink_to_fit(), right.shrink_to_fit();
    return start;
}

} // namespace

CTextChange::CTextChange(const CTextRuns& before, const CTextRuns& after)
{
    Runs old = before.GetList(), next = after.GetList();
    const auto [end, other_end] = std::ranges::mismatch(old, next);
    first_run_ = std::size_t(end - old.begin());
    old = old.subspan(first_run_), next = next.subspan(first_run_);
    while (!old.empty() && !next.empty() && old.back() == next.back())
        old = old.first(old.size() - 1), next = next.first(next.size() - 1);

    const auto keep = [](Runs runs, Side& side) {
        side.runs.reserve(runs.size());
        for (const TextRunPtr& run : runs) side.runs.push_back({*run, run->text.size(), run->codes.size()});
        side.text = Join(runs, &TextRun::text);
        side.codes = Join(runs, &TextRun::codes);
    };
    keep(old, before_);
    keep(next, after_);
    text_start_ = CutCommonParts(before_.text, after_.text);
    codes_start_ = CutCommonParts(before_.codes, after_.codes);
}

CTextRuns CTextChange::Exchange(CTextRuns runs, const Side& old, const Side& next) const
{
    const Runs changed = Runs(runs.GetList()).subspan(first_run_, old.runs.size());
    const std::u16string text = Join(changed, &TextRun::text).replace(text_start_, old.text.size(), next.text);
    const std::string codes = Join(changed, &TextRun::codes).replace(codes_start_, old.codes.size(), next.codes);
    std::vector<TextRunPtr> made;
    std::size_t unit = 0, byte = 0;
    for (const Frame& frame : next.runs) {
        made.push_back(std::make_shared<const TextRun>(
            TextRun{frame, text.substr(unit, frame.text_length), codes.substr(byte, frame.codes_length)}));
        unit += frame.text_length, byte += frame.codes_length;
    }
    runs.Exchange(first_run_, first_run_ + old.runs.size(), made);
    return runs;
}

} // namespace QV::Content
