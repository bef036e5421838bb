/*
 * Finds the group and number of a word in a style sheet value by binary search in a table that is
 * sorted at compile time. The lambda that makes the table also sorts it, so its source can stay
 * arranged by group and a new word may stand anywhere. FindKeyword brings the wanted word to small
 * letters before it compares, and hands out a pointer into the table. Nothing changes at run time,
 * so calls need no order and share no state.
 */
#include "css/Keywords.h"

#include "base/Ascii.h"

#include <algorithm>
#include <array>

namespace QV::CSS {

namespace {

// Rules for entries: small letters only, because the wanted word is made small and the table
// isn't; and each text once, because a lookup returns a single entry. A word that several
// properties use therefore has one group for them all: "medium" is in the general group and not
// among the border widths or font sizes, and whoever reads those has to ask for it separately.
constexpr auto SortedKeywords = [] {
    // A number means something only together with its group: 4 is "justify" in Align, "top" in
    // VerticalAlign and "decimal" in ListStyle. Words treated alike share a number, such as
    // "lower-latin" and "lower-alpha" with 10, or "pre", "pre-line" and "pre-wrap" with 2, so a
    // number can't always be turned back into its word.
    auto keywords = std::to_array<SKeyword>({
        {"normal", Group::General, General::Normal},
        {"auto", Group::General, General::Auto},
        {"none", Group::General, General::None},
        {"inherit", Group::General, General::Inherit},
        {"initial", Group::General, General::Initial},
        {"medium", Group::General, General::Medium},
        {"cm", Group::General, General::Centimetres},
        {"mm", Group::General, General::Millimetres},
        {"in", Group::General, General::Inches},
        {"px", Group::General, General::Pixels},
        {"pt", Group::General, General::Points},
        {"pc", Group::General, General::Picas},
        {"em", Group::General, General::Em},
        {"ex", Group::General, General::Ex},
        {"thin", Group::BorderWidth, 1},
        {"thick", Group::BorderWidth, 5},
        {"hidden", Group::BorderStyle, 1},
        {"inset", Group::BorderStyle, 2},
        {"groove", Group::BorderStyle, 3},
        {"outset", Group::BorderStyle, 4},
        {"ridge", Group::BorderStyle, 5},
        {"dotted", Group::BorderStyle, 6},
        {"dashed", Group::BorderStyle, 7},
        {"solid", Group::BorderStyle, 8},
        {"double", Group::BorderStyle, 9},
        {"serif", Group::FontFamily, 0},
        {"sans-serif", Group::FontFamily, 1},
        {"cursive", Group::FontFamily, 2},
        {"fantasy", Group::FontFamily, 3},
        {"monospace", Group::FontFamily, 4},
        {"larger", Group::FontSize, 0},
        {"smaller", Group::FontSize, 1},
        {"xx-small", Group::FontSize, 9},
        {"x-small", Group::FontSize, 10},
        {"small", Group::FontSize, 12},
        {"large", Group::FontSize, 18},
        {"x-large", Group::FontSize, 24},
        {"xx-large", Group::FontSize, 32},
        {"oblique", Group::FontStyle, 1},
        {"italic", Group::FontStyle, 2},
        {"bold", Group::FontWeight, 0},
        {"bolder", Group::FontWeight, 1},
        {"lighter", Group::FontWeight, 2},
        {"ultra-condensed", Group::FontStretch, 1},
        {"extra-condensed", Group::FontStretch, 2},
        {"condensed", Group::FontStretch, 3},
        {"semi-condensed", Group::FontStretch, 4},
        {"semi-expanded", Group::FontStretch, 6},
        {"expanded", Group::FontStretch, 7},
        {"extra-expanded", Group::FontStretch, 8},
        {"ultra-expanded", Group::FontStretch, 9},
        {"circle", Group::ListStyle, 1},
        {"disc", Group::ListStyle, 2},
        {"square", Group::ListStyle, 3},
        {"decimal", Group::ListStyle, 4},
        {"decimal-leading-zero", Group::ListStyle, 5},
        {"lower-roman", Group::ListStyle, 6},
        {"upper-roman", Group::ListStyle, 7},
        {"georgian", Group::ListStyle, 8},
        {"armenian", Group::ListStyle, 9},
        {"lower-latin", Group::ListStyle, 10},
        {"lower-alpha", Group::ListStyle, 10},
        {"upper-latin", Group::ListStyle, 11},
        {"upper-alpha", Group::ListStyle, 11},
        {"lower-greek", Group::ListStyle, 12},
        {"underline", Group::TextDecoration, 0},
        {"overline", Group::TextDecoration, 1},
        {"line-through", Group::TextDecoration, 2},
        {"blink", Group::TextDecoration, 3},
        {"always", Group::PageBreak, 1},
        {"avoid", Group::PageBreak, 2},
        {"caption", Group::SystemFont, 0},
        {"icon", Group::SystemFont, 1},
        {"menu", Group::SystemFont, 2},
        {"message-box", Group::SystemFont, 3},
        {"small-caption", Group::SystemFont, 4},
        {"status-bar", Group::SystemFont, 5},
        {"inside", Group::ListPosition, 0},
        {"outside", Group::ListPosition, 1},
        {"inline", Group::Display, 1},
        {"block", Group::Display, 2},
        {"list-item", Group::Display, 3},
        {"inline-block", Group::Display, 4},
        {"table", Group::Display, 5},
        {"inline-table", Group::Display, 6},
        {"table-row-group", Group::Display, 7},
        {"table-header-group", Group::Display, 8},
        {"table-footer-group", Group::Display, 9},
        {"table-row", Group::Display, 10},
        {"table-column-group", Group::Display, 11},
        {"table-column", Group::Display, 12},
        {"table-cell", Group::Display, 13},
        {"table-caption", Group::Display, 14},
        {"collapse", Group::BorderCollapse, 0},
        {"separate", Group::BorderCollapse, 1},
        {"absolute", Group::Position, 0},
        {"fixed", Group::Position, 1},
        {"relative", Group::Position, 2},
        {"static", Group::Position, 3},
        {"nowrap", Group::WhiteSpace, 1},
        {"pre", Group::WhiteSpace, 2},
        {"pre-line", Group::WhiteSpace, 2},
        {"pre-wrap", Group::WhiteSpace, 2},
        {"capitalize", Group::TextTransform, 1},
        {"uppercase", Group::TextTransform, 2},
        {"lowercase", Group::TextTransform, 3},
        {"no-repeat", Group::BackgroundRepeat, 0},
        {"repeat", Group::BackgroundRepeat, 1},
        {"repeat-x", Group::BackgroundRepeat, 2},
        {"repeat-y", Group::BackgroundRepeat, 3},
        {"left", Group::Align, 1},
        {"center", Group::Align, 2},
        {"right", Group::Align, 3},
        {"justify", Group::Align, 4},
        {"top", Group::VerticalAlign, 4},
        {"middle", Group::VerticalAlign, 5},
        {"bottom", Group::VerticalAlign, 6},
        {"baseline", Group::VerticalAlign, 7},
        {"sub", Group::VerticalAlign, 8},
        {"super", Group::VerticalAlign, 9},
        {"text-top", Group::VerticalAlign, 10},
        {"text-bottom", Group::VerticalAlign, 11},
    });
    // Must be the same order that the search in FindKeyword uses. The comparison goes character by
    // character, and a word comes before its own extensions: "table", then "table-caption", then
    // "table-cell".
    std::ranges::sort(keywords, std::less<std::string_view>(), &SKeyword::text);
    return keywords;
}();

} // namespace

// "Table-Cell" is looked up as "table-cell" and gives group Display with number 13. Empty text
// gives null.
const SKeyword* FindKeyword(std::string_view text)
{
    // Longer than any keyword.
    if (text.empty() || text.size() > 24) return nullptr;
    // Filled only as far as the text reaches and not terminated, so the view below needs the
    // length. The limit in the check above is the size of this buffer and must change with it. The
    // longest word, "decimal-leading-zero", has 20 characters.
    char small[24];
    // ToLower takes strings as well as characters, so its bare name wouldn't say which is meant;
    // the lambda does.
    std::ranges::transform(text, small, [](char character) { return Ascii::ToLower(character); });
    const std::string_view wanted(small, text.size());
    const auto found = std::ranges::lower_bound(SortedKeywords, wanted, std::less<std::string_view>(), &SKeyword::text);
    // The search stops at the first entry that isn't less than the wanted word, which need not be
    // equal: "bol" stops at "bold", and "zoom" runs to the end. The end is tested first because
    // there is no entry to compare there. The pointer stays valid as long as the program runs, and
    // the caller doesn't own it.
    return found != SortedKeywords.end() && found->text == wanted ? &*found : nullptr;
}

} // namespace QV::CSS
