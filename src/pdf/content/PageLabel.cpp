/*
 * Turns a page's index, counted from 0, into the label that a viewer shows. It first looks through
 * the "PageLabels" tree of the catalog for the range that the page falls into, then counts from
 * the start of that range and writes the number in the range's style behind its prefix. Without
 * such a range the label is the plain page number.
 */
#include "pdf/content/PageLabel.h"

#include "base/Guards.h"
#include "base/Numbers.h"
#include "platform/TextHelpers.h"

namespace QV::PDF {

namespace {

// `first` is the index of the page where the range begins, and `style` the dictionary that holds
// for it up to the next range.
struct SRange {
    std::uint32_t first;
    IDictionary* style;
};

/// The range with the greatest first page up to `page`. Nodes may refer to each other in circles.
std::optional<SRange> FindRange(IDictionary* root, std::uint32_t page)
{
    std::optional<SRange> best;
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending = {root};
    while (!pending.empty()) {
        IDictionary* node = pending.back();
        pending.pop_back();
        if (!node || !visited.Enter(node)) continue;
        if (IArray* numbers = node->GetArray("Nums")) {
            // Keys and values alternate, so a last key without a value is ignored. Negative keys
            // and values that are no dictionaries are skipped.
            for (std::uint32_t index = 0; index + 1 < numbers->GetCount(); index += 2) {
                const INumeric* key = numbers->GetNumeric(index);
                IDictionary* style = numbers->GetDictionary(index + 1);
                if (!key || !style || key->GetValue() < 0 || key->GetValue() > page) continue;
                const auto first = std::uint32_t(key->GetInteger());
                if (!best || first >= best->first) best = SRange{first, style};
            }
        }
        if (IArray* kids = node->GetArray("Kids"))
            for (std::uint32_t index = 0; index < kids->GetCount(); ++index)
                pending.push_back(kids->GetDictionary(index));
    }
    return best;
}

/// a to z, then aa to zz, and so on.
std::string MakeLetters(std::uint32_t number, char first)
{
    constexpr std::uint32_t most_letters = 1000;
    // 27 gives "aa" and 28 "bb": the letter repeats, so the length grows with the number. The
    // limit keeps a huge start value from making a huge string; such numbers, and 0, appear as
    // digits.
    if (number == 0 || number / 26 > most_letters) return std::to_string(number);
    return std::string((number - 1) / 26 + 1, char(first + (number - 1) % 26));
}

// A missing or unknown style gives no number at all, which leaves the prefix alone as the label.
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
    // Widened before adding, so that the greatest index does not wrap to 0.
    std::string number = std::to_string(std::uint64_t(page) + 1);
    std::u16string label;
    if (range) {
        if (const IString* prefix = range->style->GetString("P")) label = prefix->GetText();
        const auto start = ClampTo<std::uint32_t>(range->style->GetNumber("St", 1));
        // For page index 6 in a range that begins at 4 with start 1, this is 1 + 2 = 3, or "iii"
        // in style "r".
        number = MakeNumber(range->style->GetNameValue("S"), start + (page - range->first));
    }
    return label.append(number.begin(), number.end());
}

} // namespace QV::PDF
