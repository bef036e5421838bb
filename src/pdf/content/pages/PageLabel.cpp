#include "pdf/content/pages/PageLabel.h"

#include "base/Numbers.h"
#include "pdf/core/objects/Tree.h"
#include "platform/text/TextHelpers.h"

namespace QV::PDF {

namespace {

CNumberTree GetLabels(IDictionary& catalog)
{
    return CNumberTree(catalog.GetDictionary("PageLabels"));
}

/// Moves all ranges behind a page.
void MoveRanges(IDictionary& catalog, std::uint32_t page, std::int64_t distance)
{
    CNumberTree labels = GetLabels(catalog);
    std::vector<CNumberTree::SEntry> entries = labels.GetEntries();
    bool has_moved = false;
    for (CNumberTree::SEntry& entry : entries) {
        const std::int32_t first = *SNumberKeys::Read(entry.key);
        if (first < 0 || std::uint32_t(first) <= page) continue;
        entry.key = catalog.GetFactory().MakeNumber(double(first + distance));
        has_moved = true;
    }
    if (has_moved) labels.BuildFromSorted(entries);
}

bool StartsRange(IDictionary& catalog, std::uint32_t page)
{
    const std::optional<SLabelRange> range = FindLabelRange(catalog, page);
    return range && range->first == page;
}

/// a to z, then aa to zz, and so on.
std::string MakeLetters(std::uint32_t number, char first)
{
    constexpr std::uint32_t most_letters = 1000;
    if (number == 0 || number / 26 > most_letters) return std::to_string(number);
    return std::string((number - 1) / 26 + 1, char(first + (number - 1) % 26));
}

std::string MakeNumber(std::string_view style, std::uint32_t number)
{
    if (style == "D") return std::to_string(number);
    if (style == "r" || style == "R") return NarrowString(FormatRomanNumeral(number, style == "R"));
    if (style == "a" || style == "A") return MakeLetters(number, style[0]);
    return {};
}

} // namespace

std::optional<SLabelRange> FindLabelRange(IDictionary& catalog, std::uint32_t page)
{
    const CNumberTree labels = GetLabels(catalog);
    const CNumberTree::SEntry* entry = labels.FindLast(std::int32_t(std::min<std::uint32_t>(page, 0x7FFFFFFF)));
    const std::int32_t first = entry ? *SNumberKeys::Read(entry->key) : -1;
    IDictionary* style = first < 0 ? nullptr : As<IDictionary>(ResolveObject(entry->value));
    return style ? std::optional(SLabelRange{std::uint32_t(first), style}) : std::nullopt;
}

std::u16string GetPageLabel(IDictionary& catalog, std::uint32_t page)
{
    const std::optional<SLabelRange> range = FindLabelRange(catalog, page);
    std::string number = std::to_string(std::uint64_t(page) + 1);
    std::u16string label;
    if (range) {
        if (const IString* prefix = range->style->GetString("P")) label = prefix->GetText();
        const auto start = ClampTo<std::uint32_t>(range->style->GetNumber("St", 1));
        number = MakeNumber(range->style->GetNameValue("S"), start + (page - range->first));
    }
    return label.append(number.begin(), number.end());
}

void RemoveLabelRange(IDictionary& catalog, std::uint32_t first)
{
    CNumberTree labels = GetLabels(catalog);
    if (labels.Remove(std::int32_t(first)) && labels.GetCount() == 0) catalog.Remove("PageLabels");
}

void MoveLabelsForInsertion(IDictionary& catalog, std::uint32_t page, std::uint32_t count)
{
    MoveRanges(catalog, page, count);
}

void MoveLabelsForRemoval(IDictionary& catalog, std::uint32_t page, std::uint32_t pages_left)
{
    const bool is_last_of_range = page == pages_left || StartsRange(catalog, page + 1);
    if (is_last_of_range && StartsRange(catalog, page)) RemoveLabelRange(catalog, page);
    MoveRanges(catalog, page, -1);
}

} // namespace QV::PDF
