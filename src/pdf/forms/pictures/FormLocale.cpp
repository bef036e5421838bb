/*
 * Answers questions about names, symbols and patterns from the locale elements of an XML tree.
 * SelectLocale moves locale_, and the lookups that follow start from there, so their answers
 * depend on the last selection. Symbols and patterns are found by their name attribute, calendar
 * names by their position in a list. Number patterns are widened before they are handed out.
 * FormatDate passes its work to the date pictures with a locale object of its own, which keeps the
 * selection here as it was.
 */
#include "pdf/forms/pictures/FormLocale.h"

#include "pdf/forms/pictures/DatePictures.h"
#include "platform/xml/XmlFunctions.h"

#include <algorithm>

namespace QV::PDF {

namespace {

// Looks at direct children and takes the first match. A null list is allowed and finds nothing,
// which lets callers pass on a failed lookup.
const XML::Node* FindNamed(const XML::Node* list, std::u16string_view element, std::u16string_view name)
{
    for (const XML::Node* node = list ? list->GetFirstChild() : nullptr; node; node = node->GetNextSibling())
        if (NodeHasName(node, element) && node->GetAttributeValue(u"name") == name) return node;
    return nullptr;
}

/// The place of one of these characters outside of quotation marks.
std::size_t FindSign(std::u16string_view pattern, std::u16string_view signs, std::size_t start = 0)
{
    // The start has to lie outside of quotation marks, since nothing before it is looked at. A
    // doubled mark switches twice and so changes nothing.
    bool is_quoted = false;
    for (std::size_t index = start; index < pattern.size(); ++index) {
        if (pattern[index] == u'\'')
            is_quoted = !is_quoted;
        else if (!is_quoted && signs.find(pattern[index]) != signs.npos)
            return index;
    }
    return pattern.npos;
}

/// Forms have "z,zz9.99" and mean that all numbers are grouped so. `is_integer` ends it in front of the point.
std::u16string CompleteNumberPattern(std::u16string pattern, bool is_integer, bool add_sign)
{
    constexpr std::u16string_view digits = u"zZ98";
    // Integer digits that a pattern is widened to.
    constexpr int places = 15;
    const std::size_t first = FindSign(pattern, digits);
    if (first == pattern.npos) return pattern;
    // Just behind the integer part, commas included: 5 in "z,zz9.99".
    const std::size_t end = std::min(pattern.find_first_not_of(u"zZ98,", first), pattern.size());
    // Takes the point and the digits behind it: "z,zz9.99" becomes "z,zz9". What follows them
    // stays.
    if (is_integer && end < pattern.size() && (pattern[end] == u'.' || pattern[end] == u'V'))
        pattern.erase(end, std::min(pattern.find_first_not_of(digits, end + 1), pattern.size()) - end);

    const std::u16string integers = pattern.substr(first, end - first);
    const std::size_t last_comma = integers.rfind(u',');
    // A comma at the very front is left out, as last_comma - 1 would wrap around.
    const std::size_t other_comma =
        last_comma == 0 || last_comma == integers.npos ? integers.npos : integers.rfind(u',', last_comma - 1);
    // The last group can differ from those before it: "zz,zz,zz9" has a last group of 3 and others
    // of 2. With a single comma both are the same, and without one they are 0 and no commas are
    // added.
    const int last_group = last_comma == integers.npos ? 0 : int(integers.size() - last_comma - 1);
    const int group = other_comma == integers.npos ? last_group : int(last_comma - other_comma - 1);
    std::u16string front;
    // Runs from the leftmost new place down to those already there. "z,zz9" has 4 digits, so 11
    // are added, with commas where 12, 9 and 6 digits follow: "zzz,zzz,zzz,zz" in front of
    // "z,zz9".
    for (int right = places, there = int(integers.size() - std::ranges::count(integers, u',')); right > there;
         --right) {
        front += u'z';
        // How many digits follow.
        const int behind = right - 1;
        if (group > 0 && behind >= last_group && (behind - last_group) % group == 0) front += u',';
    }
    // Goes in at the first digit, so a currency sign or other text in front stays there. The
    // position still holds, as the erased part lay behind it.
    pattern.insert(first, front);
    const bool has_sign = FindSign(pattern, u"sS()") != pattern.npos || pattern.find(u"CR") != pattern.npos ||
                          pattern.find(u"DB") != pattern.npos || pattern.find(u"cr") != pattern.npos ||
                          pattern.find(u"db") != pattern.npos;
    // A pattern that shows its sign in some way of its own doesn't get a second one.
    return has_sign || !add_sign ? pattern : u's' + pattern;
}

// Kinds from 4 on are treated as "med".
std::u16string_view GetStyleName(std::uint32_t kind)
{
    constexpr std::u16string_view names[] = {u"full", u"long", u"med", u"short"};
    return kind < std::size(names) ? names[kind] : u"med";
}

} // namespace

// Starts with the first locale of the set; locale_ is null if there is none.
CFormLocale::CFormLocale(const XML::Node& locale_set)
    : document_(&locale_set.GetDocument()),
      locale_set_(&locale_set),
      locale_(locale_set.FindChild(u"locale"))
{}

// An empty name goes back to the first locale and always succeeds, even if there is none. An
// unknown name answers false and keeps the current one.
bool CFormLocale::SelectLocale(std::u16string_view name)
{
    const XML::Node* found = name.empty() ? locale_set_->FindChild(u"locale") : FindNamed(locale_set_, u"locale", name);
    if (found || name.empty()) locale_ = found;
    return found || name.empty();
}

std::u16string CFormLocale::GetName() const
{
    return locale_ ? std::u16string(locale_->GetAttributeValue(u"name")) : std::u16string();
}

std::u16string CFormLocale::GetNamed(std::u16string_view list, std::u16string_view element,
                                     std::u16string_view name) const
{
    return XML::GetInnerText(FindNamed(locale_ ? locale_->FindChild(list) : nullptr, element, name));
}

std::u16string CFormLocale::GetCalendarName(std::u16string_view list, std::u16string_view element, std::uint32_t index,
                                            std::optional<bool> abbreviated) const
{
    const XML::Node* calendar = locale_ ? locale_->FindChild(u"calendarSymbols") : nullptr;
    const XML::Node* node = calendar ? calendar->GetFirstChild() : nullptr;
    // A list without "abbr" counts as one of full names. When the caller doesn't say which it
    // wants, the first list of that name is taken.
    const auto fits = [&](const XML::Node& one) {
        return NodeHasName(&one, list) && (!abbreviated || (one.GetAttributeValue(u"abbr") == u"1") == *abbreviated);
    };
    while (node && !fits(*node)) node = node->GetNextSibling();
    std::uint32_t count = 0;
    return node ? XML::GetInnerText(node->FindElement(element, std::nullopt, index, count)) : std::u16string();
}

std::optional<std::u16string> CFormLocale::GetCurrencySymbol(std::uint32_t kind) const
{
    return GetNamed(u"currencySymbols", u"currencySymbol", kind == 1 ? u"isoname" : kind == 2 ? u"decimal" : u"symbol");
}

std::optional<std::u16string> CFormLocale::GetNumberSymbol(std::uint32_t kind) const
{
    constexpr std::u16string_view names[] = {u"decimal", u"grouping", u"percent", u"minus", u"zero"};
    return GetNamed(u"numberSymbols", u"numberSymbol", names[kind < std::size(names) ? kind : 0]);
}

std::u16string CFormLocale::GetMonthName(std::uint32_t month, bool abbreviated) const
{
    // Brings 1 to 12 to the positions 0 to 11. It also wraps: 0 gives the last month and 13 the
    // first, so callers have to test the range.
    return GetCalendarName(u"monthNames", u"month", (month + 11) % 12, abbreviated);
}

std::u16string CFormLocale::GetDayName(std::uint32_t day, bool abbreviated) const
{
    // Day 0 is stopped first, because day - 1 is unsigned and would become huge.
    return day < 1 ? std::u16string() : GetCalendarName(u"dayNames", u"day", day - 1, abbreviated);
}

std::u16string CFormLocale::GetMeridiem(std::uint32_t hour) const
{
    // Hours 0 to 11 give position 0, 12 to 23 position 1.
    return hour > 23 ? std::u16string() : GetCalendarName(u"meridiemNames", u"meridiem", hour / 12);
}

std::u16string CFormLocale::GetEraName() const
{
    // Position 1 is the second era in the list. If it has no name, that of the base class is used.
    const std::u16string name = GetCalendarName(u"eraNames", u"era", 1);
    return name.empty() ? CSysLocale::GetEraName() : name;
}

std::u16string CFormLocale::GetNumberPattern(std::uint32_t kind) const
{
    const std::u16string pattern = GetNamed(u"numberPatterns", u"numberPattern",
                                            kind == 2   ? u"currency"
                                            : kind == 3 ? u"percent"
                                                        : u"numeric");
    // Both halves are completed separately, as each has its own digits. No sign is added to them:
    // the second half is there to show negative numbers in its own way. A pattern without "|" gets
    // one.
    const std::size_t negative = FindSign(pattern, u"|");
    if (negative == pattern.npos) return CompleteNumberPattern(pattern, kind == 0, true);
    return CompleteNumberPattern(pattern.substr(0, negative), kind == 0, false) + u'|' +
           CompleteNumberPattern(pattern.substr(negative + 1), kind == 0, false);
}

std::u16string CFormLocale::GetDatePattern(std::uint32_t kind) const
{
    return GetNamed(u"datePatterns", u"datePattern", GetStyleName(kind));
}

std::u16string CFormLocale::GetTimePattern(std::uint32_t kind) const
{
    return GetNamed(u"timePatterns", u"timePattern", GetStyleName(kind));
}

std::u16string CFormLocale::FormatDate(const qv_datetime& date, std::u16string_view pattern) const
{
    // A picture can switch the locale, and this method is const, so it works on a second object
    // set to the same name.
    const ISmartPtr<CFormLocale> locale = MakeRef<CFormLocale>(*locale_set_);
    locale->SelectLocale(GetName());
    // Kind 3 is the short style.
    const std::u16string own = pattern.empty() ? GetDatePattern(3) : std::u16string(pattern);
    return FormatDatePicture(date, own, *locale).value_or(u"");
}

} // namespace QV::PDF
