/*
 * Turns a text such as "1,3-5;2" into zero-based page indexes, in the order written and with
 * repeats kept. The text is cut at commas and semicolons, each piece is read as a page or a range,
 * and its pages are fitted to the page count and appended.
 */
#include "platform/documents/PageRange.h"

#include "base/Ascii.h"

#include <algorithm>
#include <optional>

namespace QV::Print {

namespace {

/// One page or one range between two separators.
struct SRangeItem {
    std::uint32_t first = 0;
    /// Nothing stands behind the "-": up to the last page.
    std::optional<std::uint32_t> last;
    bool is_range = false;
};

void SkipBlanks(std::u16string_view& text)
{
    while (text.starts_with(u' ')) text.remove_prefix(1);
}

std::optional<std::uint32_t> ReadNumber(std::u16string_view& text)
{
    constexpr std::uint32_t largest = 100'000'000;
    if (text.empty() || !Ascii::IsDigit(text[0])) return std::nullopt;
    std::uint32_t number = 0;
    // Stopping at the limit keeps the next step at 1,000,000,009 or less, which fits into 32 bits.
    for (; !text.empty() && Ascii::IsDigit(text[0]); text.remove_prefix(1))
        number = std::min(largest, number * 10 + (text[0] - u'0'));
    return number;
}

std::optional<SRangeItem> ReadItem(std::u16string_view text)
{
    SRangeItem item;
    SkipBlanks(text);
    const std::optional<std::uint32_t> first = ReadNumber(text);
    // "-5" starts at page 1, and "-" alone means all pages.
    item.first = first.value_or(1);
    SkipBlanks(text);
    item.is_range = text.starts_with(u'-');
    if (item.is_range) {
        text.remove_prefix(1);
        SkipBlanks(text);
        item.last = ReadNumber(text);
        SkipBlanks(text);
    }
    // Anything left over, as in "3 4", spoils the item, and so does an empty one.
    return text.empty() && (first || item.is_range) ? std::optional(item) : std::nullopt;
}

/// False for more pages than a text may name.
bool AddPages(const SRangeItem& item, std::uint32_t count, std::vector<std::uint32_t>& pages)
{
    constexpr std::size_t most = 1'000'000;
    if (!item.is_range) {
        // A single page outside the document is skipped without failing.
        if (item.first >= 1 && item.first <= count) pages.push_back(item.first - 1);
        return pages.size() <= most;
    }
    const std::uint32_t last = item.last.value_or(count);
    if ((item.first == 0 && last == 0) || (item.first > count && last > count)) return true;
    // Needs a count of at least 1, which the caller ensures. With 10 pages "3-99" becomes 3 to 10.
    const std::uint32_t from = std::clamp(item.first, 1u, count), to = std::clamp(last, 1u, count);
    if (pages.size() + std::max(from, to) - std::min(from, to) >= most) return false;
    // "5-3" runs backwards and gives 4, 3, 2. The end is added after the loop.
    for (std::uint32_t page = from; page != to; from < to ? ++page : --page) pages.push_back(page - 1);
    pages.push_back(to - 1);
    return true;
}

} // namespace

std::vector<std::uint32_t> ParsePageRange(std::u16string_view text, std::uint32_t page_count)
{
    std::vector<std::uint32_t> pages;
    for (bool has_more = page_count != 0; has_more;) {
        const std::size_t end = std::min(text.find_first_of(u",;"), text.size());
        const std::optional<SRangeItem> item = ReadItem(text.substr(0, end));
        // One bad item discards everything read before it. A separator at the end counts as one,
        // since an empty item follows it.
        if (!item || !AddPages(*item, page_count, pages)) return {};
        has_more = end < text.size();
        text.remove_prefix(has_more ? end + 1 : end);
    }
    return pages;
}

} // namespace QV::Print
