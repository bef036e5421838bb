#include "pdf/content/pages/PageLabel.h"

#include "base/Guards.h"
#include "base/Numbers.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "platform/text/TextHelpers.h"

namespace QV::PDF {

namespace {

struct SRange {
    std::uint32_t first;
    IDictionary* style;
};

/// Calls `visit` for each node of the number tree. Nodes may refer to each other in circles.
template<class Visit>
void ForEachNode(IDictionary* root, Visit visit)
{
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending = {root};
    while (!pending.empty()) {
        IDictionary* node = pending.back();
        pending.pop_back();
        if (!node || !visited.Enter(node)) continue;
        visit(*node);
        if (IArray* kids = node->GetArray("Kids"))
            for (std::uint32_t index = 0; index < kids->GetCount(); ++index)
                pending.push_back(kids->GetDictionary(index));
    }
}

/// The range with the greatest first page up to `page`.
std::optional<SRange> FindRange(IDictionary* root, std::uint32_t page)
{
    std::optional<SRange> best;
    ForEachNode(root, [&](IDictionary& node) {
        IArray* numbers = node.GetArray("Nums");
        for (std::uint32_t index = 0; numbers && index + 1 < numbers->GetCount(); index += 2) {
            const INumeric* key = numbers->GetNumeric(index);
            IDictionary* style = numbers->GetDictionary(index + 1);
            if (!key || !style || key->GetValue() < 0 || key->GetValue() > page) continue;
            const auto first = std::uint32_t(key->GetInteger());
            if (!best || first >= best->first) best = SRange{first, style};
        }
    });
    return best;
}

/// Moves all ranges behind a page.
void MoveRanges(IDictionary& root, std::uint32_t page, int distance)
{
    CObjectStorage& storage = root.GetFactory();
    const auto move = [&](IArray* numbers, std::uint32_t step) {
        for (std::uint32_t index = 0; numbers && index < numbers->GetCount(); index += step) {
            const INumeric* key = numbers->GetNumeric(index);
            if (key && key->GetValue() > page) numbers->Set(index, storage.MakeNumber(key->GetValue() + distance));
        }
    };
    ForEachNode(&root, [&](IDictionary& node) {
        move(node.GetArray("Nums"), 2);
        move(node.GetArray("Limits"), 1);
    });
}

void RemoveRange(IDictionary& root, std::uint32_t first)
{
    ForEachNode(&root, [&](IDictionary& node) {
        IArray* numbers = node.GetArray("Nums");
        for (std::uint32_t index = 0; numbers && index + 1 < numbers->GetCount(); index += 2) {
            const INumeric* key = numbers->GetNumeric(index);
            if (!key || key->GetValue() != first) continue;
            numbers->Remove(index + 1);
            numbers->Remove(index);
            return;
        }
    });
}

bool StartsRange(IDictionary& root, std::uint32_t page)
{
    const std::optional<SRange> range = FindRange(&root, page);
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

std::u16string GetPageLabel(IDictionary& catalog, std::uint32_t page)
{
    const std::optional<SRange> range = FindRange(catalog.GetDictionary("PageLabels"), page);
    std::string number = std::to_string(std::uint64_t(page) + 1);
    std::u16string label;
    if (range) {
        if (const IString* prefix = range->style->GetString("P")) label = prefix->GetText();
        const auto start = ClampTo<std::uint32_t>(range->style->GetNumber("St", 1));
        number = MakeNumber(range->style->GetNameValue("S"), start + (page - range->first));
    }
    return label.append(number.begin(), number.end());
}

void MoveLabelsForInsertion(IDictionary& catalog, std::uint32_t page)
{
    if (IDictionary* root = catalog.GetDictionary("PageLabels")) MoveRanges(*root, page, 1);
}

void MoveLabelsForRemoval(IDictionary& catalog, std::uint32_t page, std::uint32_t pages_left)
{
    IDictionary* root = catalog.GetDictionary("PageLabels");
    if (!root) return;
    const bool is_last_of_range = page == pages_left || StartsRange(*root, page + 1);
    if (is_last_of_range && StartsRange(*root, page)) RemoveRange(*root, page);
    MoveRanges(*root, page, -1);
}

} // namespace QV::PDF
