#include "system/Locale.h"

#include "base/Ascii.h"
#include "base/FreeWith.h"
#include "base/Numbers.h"
#include "base/Unicode.h"

#include <langinfo.h>
#include <locale.h>
#include <unicode/ucal.h>
#include <unicode/uchar.h>
#include <unicode/udat.h>
#include <unicode/uloc.h>
#include <unicode/unum.h>

namespace QV::OS {

namespace {

using DateFormatPtr = std::unique_ptr<UDateFormat, SFreeWith<udat_close>>;
using NumberFormatPtr = std::unique_ptr<UNumberFormat, SFreeWith<unum_close>>;
using CalendarPtr = std::unique_ptr<UCalendar, SFreeWith<ucal_close>>;

/// Calls a function of ICU that fills a buffer.
template<class Function>
std::u16string GetText(Function function)
{
    char16_t buffer[256];
    UErrorCode status = U_ZERO_ERROR;
    const std::int32_t length = function(buffer, std::int32_t(std::size(buffer)), &status);
    return U_FAILURE(status) || length < 0 ? std::u16string()
                                           : std::u16string(buffer, std::min<std::size_t>(length, std::size(buffer)));
}

DateFormatPtr OpenDateFormat(const std::string& locale, UDateFormatStyle time, UDateFormatStyle date)
{
    UErrorCode status = U_ZERO_ERROR;
    return DateFormatPtr(udat_open(time, date, locale.c_str(), nullptr, 0, nullptr, 0, &status));
}

NumberFormatPtr OpenNumberFormat(const std::string& locale, UNumberFormatStyle style)
{
    UErrorCode status = U_ZERO_ERROR;
    return NumberFormatPtr(unum_open(style, nullptr, 0, locale.c_str(), nullptr, &status));
}

std::u16string GetSymbol(const NumberFormatPtr& format, UNumberFormatSymbol symbol)
{
    if (!format) return {};
    return GetText([&](char16_t* buffer, std::int32_t size, UErrorCode* status) {
        return unum_getSymbol(format.get(), symbol, buffer, size, status);
    });
}

std::u16string GetSymbol(const std::string& locale, UDateFormatSymbolType type, std::int32_t index)
{
    // Dates here are those of this calendar, also where people use another one.
    const std::string gregorian = locale + (locale.find('@') == locale.npos ? "@" : ";") + "calendar=gregorian";
    const DateFormatPtr format = OpenDateFormat(gregorian, UDAT_NONE, UDAT_SHORT);
    if (!format) return {};
    return GetText([&](char16_t* buffer, std::int32_t size, UErrorCode* status) {
        return udat_getSymbols(format.get(), type, index, buffer, size, status);
    });
}

std::u16string GetPattern(const std::string& locale, UDateFormatStyle time, UDateFormatStyle date)
{
    const DateFormatPtr format = OpenDateFormat(locale, time, date);
    if (!format) return {};
    return GetText([&](char16_t* buffer, std::int32_t size, UErrorCode* status) {
        return udat_toPattern(format.get(), false, buffer, size, status);
    });
}

/// Reads a pattern piece by piece: runs of one letter, and text.
struct PatternPiece {
    char16_t letter = 0;
    std::size_t count = 0;
    std::u16string text;
};

PatternPiece NextPiece(std::u16string_view& pattern)
{
    PatternPiece piece;
    const char16_t first = pattern.front();
    if (Ascii::IsLetter(first)) {
        piece.letter = first;
        piece.count = std::min(pattern.find_first_not_of(first), pattern.size());
        pattern.remove_prefix(piece.count);
        return piece;
    }
    pattern.remove_prefix(1);
    if (first != u'\'') {
        // ICU puts a narrow blank before "AM", which neither users nor programs type.
        piece.text = first == 0x202F || first == 0x00A0 ? u' ' : first;
        return piece;
    }
    while (!pattern.empty()) {
        const char16_t unit = pattern.front();
        pattern.remove_prefix(1);
        if (unit != u'\'') {
            piece.text += unit;
        } else if (pattern.starts_with(u'\'')) {
            piece.text += unit;
            pattern.remove_prefix(1);
        } else {
            break;
        }
    }
    return piece;
}

void AppendLiteral(std::u16string& picture, std::u16string_view text)
{
    if (text.find_first_not_of(u" ,./-:") == std::u16string_view::npos) {
        picture += text;
        return;
    }
    picture += u'\'';
    for (const char16_t unit : text) picture.append(unit == u'\'' ? 2 : 1, unit);
    picture += u'\'';
}

/// The letter of the form engine for one of ICU; 0 for what the engine doesn't know.
char16_t TranslateLetter(char16_t letter, bool is_time)
{
    static constexpr std::u16string_view dates = u"dDMMLMyYuYEEcEeEGG";
    static constexpr std::u16string_view times = u"hhHHKkkKmMsSaAbABA";
    const std::u16string_view table = is_time ? times : dates;
    for (std::size_t index = 0; index < table.size(); index += 2)
        if (table[index] == letter) return table[index + 1];
    return 0;
}

std::u16string ToPicture(std::u16string_view pattern, bool is_time)
{
    std::u16string picture, literal;
    while (!pattern.empty()) {
        const PatternPiece piece = NextPiece(pattern);
        literal += piece.text;
        const char16_t letter = TranslateLetter(piece.letter, is_time);
        if (!letter) continue;
        AppendLiteral(picture, std::exchange(literal, {}));
        if (letter == u'Y')
            picture += u"YYYY";
        else if (letter == u'A' || letter == u'G')
            picture += letter;
        else
            picture.append(std::min<std::size_t>(piece.count, is_time ? 2 : 4), letter);
    }
    AppendLiteral(picture, literal);
    return picture;
}

std::u16string FormatNumber(std::uint32_t value, std::size_t digits)
{
    return FromUtf8(FormatPadded(value, digits));
}

std::u16string FormatClock(const ILocale& locale, const qv_datetime& time, std::u16string_view picture)
{
    std::u16string text;
    while (!picture.empty()) {
        const PatternPiece piece = NextPiece(picture);
        switch (piece.letter) {
        case 0: text += piece.text; break;
        case u'h': text += FormatNumber(time.hour % 12 ? time.hour % 12 : 12, piece.count); break;
        case u'H': text += FormatNumber(time.hour, piece.count); break;
        case u'k': text += FormatNumber(time.hour % 12, piece.count); break;
        case u'K': text += FormatNumber(time.hour ? time.hour : 24, piece.count); break;
        case u'M': text += FormatNumber(time.minute, piece.count); break;
        case u'S': text += FormatNumber(time.second, piece.count); break;
        case u'A': text += locale.GetMeridiem(time.hour); break;
        }
    }
    return text;
}

struct LanguageId {
    char language[3];
    std::uint16_t id;
};
constexpr LanguageId language_ids[] = {
    {"bg", 1026}, {"bs", 1050}, {"cs", 1029}, {"da", 1030}, {"de", 1031}, {"el", 1032}, {"en", 1033}, {"es", 1034},
    {"et", 1061}, {"fi", 1035}, {"fr", 1036}, {"ga", 1084}, {"he", 1037}, {"hr", 1050}, {"hu", 1038}, {"is", 1039},
    {"it", 1040}, {"ja", 1041}, {"ko", 1042}, {"lb", 1134}, {"lt", 1063}, {"lv", 1062}, {"mk", 1071}, {"mt", 1082},
    {"nl", 1043}, {"no", 1044}, {"pl", 1045}, {"pt", 1046}, {"ro", 1048}, {"ru", 1049}, {"sk", 1051}, {"sl", 1060},
    {"sr", 1050}, {"sv", 1053}, {"tr", 1055}, {"uk", 1058}, {"zh", 2052}};

} // namespace

void CSysLocale::SetLocaleId(std::uint32_t id)
{
    if (id == UserDefault) {
        name_ = uloc_getDefault();
        return;
    }
    if (id == 1084) {
        // Means Irish here, and Scottish Gaelic to ICU.
        name_ = "ga_IE";
        return;
    }
    char name[ULOC_FULLNAME_CAPACITY];
    UErrorCode status = U_ZERO_ERROR;
    const std::int32_t length = uloc_getLocaleForLCID(id, name, sizeof name, &status);
    name_ = U_SUCCESS(status) && length > 0 ? std::string(name, std::size_t(length)) : uloc_getDefault();
}

bool CSysLocale::SelectLocale(std::u16string_view name)
{
    const std::string wanted = ToUtf8(name);
    if (wanted.size() >= ULOC_FULLNAME_CAPACITY || !*uloc_getISO3Language(wanted.c_str())) return false;
    name_ = wanted;
    return true;
}

std::u16string CSysLocale::GetName() const
{
    return FromUtf8(name_);
}

std::optional<std::u16string> CSysLocale::GetCurrencySymbol(std::uint32_t kind) const
{
    constexpr UNumberFormatSymbol symbols[] = {UNUM_CURRENCY_SYMBOL, UNUM_INTL_CURRENCY_SYMBOL,
                                               UNUM_MONETARY_SEPARATOR_SYMBOL};
    if (kind >= std::size(symbols)) return std::nullopt;
    return GetSymbol(OpenNumberFormat(name_, UNUM_CURRENCY), symbols[kind]);
}

std::optional<std::u16string> CSysLocale::GetNumberSymbol(std::uint32_t kind) const
{
    switch (kind) {
    case 0: return GetSymbol(OpenNumberFormat(name_, UNUM_DECIMAL), UNUM_DECIMAL_SEPARATOR_SYMBOL);
    case 1: return GetSymbol(OpenNumberFormat(name_, UNUM_DECIMAL), UNUM_GROUPING_SEPARATOR_SYMBOL);
    case 2: return u"%";
    // What keyboards have; ICU names a typographic minus for some languages, which nobody could type into a field.
    case 3: return u"-";
    case 4: return u"0";
    default: return std::nullopt;
    }
}

std::u16string CSysLocale::GetMonthName(std::uint32_t month, bool abbreviated) const
{
    const UDateFormatSymbolType type = abbreviated ? UDAT_STANDALONE_SHORT_MONTHS : UDAT_STANDALONE_MONTHS;
    return GetSymbol(name_, type, std::int32_t((month + 11) % 12));
}

std::u16string CSysLocale::GetDayName(std::uint32_t day, bool abbreviated) const
{
    if (day < 1 || day > 7) return GetSymbol(name_, UDAT_STANDALONE_WEEKDAYS, 2);
    return GetSymbol(name_, abbreviated ? UDAT_STANDALONE_SHORTER_WEEKDAYS : UDAT_STANDALONE_WEEKDAYS,
                     std::int32_t(day));
}

std::u16string CSysLocale::GetShortDayName(std::uint32_t day) const
{
    return GetSymbol(name_, UDAT_STANDALONE_SHORT_WEEKDAYS, day < 1 || day > 7 ? 2 : std::int32_t(day));
}

std::u16string CSysLocale::GetMeridiem(std::uint32_t hour) const
{
    return GetSymbol(name_, UDAT_AM_PMS, hour >= 12);
}

std::u16string CSysLocale::GetNumberPattern(std::uint32_t kind) const
{
    if (kind > 3) return {};
    const NumberFormatPtr format = OpenNumberFormat(name_, kind == 2 ? UNUM_CURRENCY : UNUM_DECIMAL);
    if (!format) return {};
    constexpr int digits = 15;
    const int last_group = std::max(0, unum_getAttribute(format.get(), UNUM_GROUPING_SIZE));
    const int other_groups = unum_getAttribute(format.get(), UNUM_SECONDARY_GROUPING_SIZE);
    const int group = other_groups > 0 ? other_groups : last_group;
    std::u16string pattern;
    for (int right = digits; right > 0; --right) {
        // `right` digits are still to come, this one included.
        const bool starts_group =
            last_group && right < digits && right >= last_group && (right - last_group) % group == 0;
        if (starts_group) pattern += u',';
        pattern += right == 1 ? u'9' : u'z';
    }
    const int decimals = kind == 2 ? unum_getAttribute(format.get(), UNUM_FRACTION_DIGITS) : kind == 0 ? 0 : 2;
    if (decimals > 0) pattern += u'.' + std::u16string(std::size_t(decimals), u'9');
    return u's' + pattern + (kind == 2 ? u"$" : kind == 3 ? u"%" : u"");
}

std::u16string CSysLocale::GetDatePattern(std::uint32_t kind) const
{
    return kind > 4 ? std::u16string()
                    : ToPicture(GetPattern(name_, UDAT_NONE, kind < 2 ? UDAT_FULL : UDAT_SHORT), false);
}

std::u16string CSysLocale::GetTimePattern(std::uint32_t kind) const
{
    return kind > 4 ? std::u16string()
                    : ToPicture(GetPattern(name_, kind < 2 ? UDAT_MEDIUM : UDAT_SHORT, UDAT_NONE), true);
}

std::u16string CSysLocale::FormatDate(const qv_datetime& date, std::u16string_view pattern) const
{
    const std::u16string own = pattern.empty() ? GetDatePattern(2) : std::u16string();
    if (pattern.empty()) pattern = own;
    // Slavic months take another form beside a day.
    const bool has_day = pattern.find_first_of(u"dD") != std::u16string_view::npos;
    std::u16string text;
    while (!pattern.empty()) {
        const PatternPiece piece = NextPiece(pattern);
        const std::size_t count = piece.count;
        switch (piece.letter) {
        case 0: text += piece.text; break;
        case u'd':
        case u'D':
            if (count < 3)
                text += FormatNumber(date.day, count);
            else
                text += count == 3 ? GetShortDayName(date.GetDayOfWeek() + 1u)
                                   : GetDayName(date.GetDayOfWeek() + 1u, false);
            break;
        case u'E':
            text += count < 3 ? FormatNumber(date.GetDayOfWeek() + 1u, 1)
                              : GetDayName(date.GetDayOfWeek() + 1u, count == 3);
            break;
        case u'M':
            if (count < 3)
                text += FormatNumber(date.month, count);
            else if (has_day)
                text += GetSymbol(name_, count == 3 ? UDAT_SHORT_MONTHS : UDAT_MONTHS, (date.month + 11) % 12);
            else
                text += GetMonthName(date.month, count == 3);
            break;
        case u'y':
        case u'Y': text += count < 3 ? FormatNumber(date.year % 100u, count) : FormatNumber(date.year, 4); break;
        case u'g':
        case u'G': text += GetEraName(); break;
        }
    }
    return text;
}

std::int32_t CSysLocale::GetDaysInMonth(const qv_datetime& date) const
{
    return date.GetMonthLength((date.month + 11) % 12 + 1);
}

std::int32_t CSysLocale::GetFirstDayOfWeek() const
{
    UErrorCode status = U_ZERO_ERROR;
    const CalendarPtr calendar(ucal_open(nullptr, 0, name_.c_str(), UCAL_DEFAULT, &status));
    return calendar ? ucal_getAttribute(calendar.get(), UCAL_FIRST_DAY_OF_WEEK) : 1;
}

std::int32_t CSysLocale::GetFirstWeekdayOfMonth(const qv_datetime& date) const
{
    const qv_datetime first(date.year, date.month, 1);
    return IsValidSystemTime(first) ? first.day_of_week + 1 : -1;
}

std::int32_t CSysLocale::GetDayOfWeekLocal(const qv_datetime& date) const
{
    const std::int32_t first = GetFirstWeekdayOfMonth(date);
    return first < 0 ? -1 : (first + date.day + 5) % 7 + 1;
}

std::int32_t CSysLocale::GetWeekOfMonth(const qv_datetime& date) const
{
    const std::int32_t first = GetFirstWeekdayOfMonth(date);
    return first < 0 ? -1 : (first + 7 - (first > 4 ? 7 : 0) + date.day - 2) / 7;
}

std::int32_t CSysLocale::GetDayOfYear(const qv_datetime& date) const
{
    return MinutesBetween({date.year, 1, 1}, {date.year, date.month, date.day}) / 1440;
}

std::u16string CSysLocale::GetTimeZoneName() const
{
    UErrorCode status = U_ZERO_ERROR;
    const CalendarPtr calendar(ucal_open(nullptr, 0, name_.c_str(), UCAL_DEFAULT, &status));
    if (!calendar) return {};
    return GetText([&](char16_t* buffer, std::int32_t size, UErrorCode* error) {
        return ucal_getTimeZoneDisplayName(calendar.get(), UCAL_STANDARD, name_.c_str(), buffer, size, error);
    });
}

std::vector<std::uint16_t> CSysLocale::GetCharTypes(std::u16string_view text) const
{
    const auto classify = [](char32_t character) -> std::uint16_t {
        switch (u_charDirection(UChar32(character))) {
        case U_LEFT_TO_RIGHT: return 1;
        case U_RIGHT_TO_LEFT:
        case U_RIGHT_TO_LEFT_ARABIC: return 2;
        case U_EUROPEAN_NUMBER: return 3;
        case U_EUROPEAN_NUMBER_SEPARATOR: return 4;
        case U_EUROPEAN_NUMBER_TERMINATOR: return 5;
        case U_ARABIC_NUMBER: return 6;
        case U_COMMON_NUMBER_SEPARATOR: return 7;
        case U_BLOCK_SEPARATOR: return 8;
        case U_SEGMENT_SEPARATOR: return 9;
        case U_WHITE_SPACE_NEUTRAL: return 10;
        case U_OTHER_NEUTRAL: return 11;
        default: return 0;
        }
    };
    std::vector<std::uint16_t> types;
    types.reserve(text.size());
    for (std::size_t index = 0; index < text.size();) {
        const std::uint16_t type = classify(NextCodePoint(text, index));
        types.resize(index, type);
    }
    return types;
}

std::uint32_t LocaleIdFromLanguage(std::uint32_t language)
{
    for (const LanguageId& entry : language_ids)
        if (std::uint32_t(entry.language[0] << 8 | entry.language[1]) == language) return entry.id;
    return CSysLocale::UserDefault;
}

std::u16string FormatUserDateTime(const qv_datetime& time)
{
    const ISmartPtr<CSysLocale> locale = MakeRef<CSysLocale>();
    return locale->FormatDate(time, {}) + u' ' + FormatClock(*locale, time, locale->GetTimePattern(2));
}

qv_size GetUserPaper()
{
    const locale_t user = newlocale(LC_PAPER_MASK, "", nullptr);
    if (!user) return {210 / 25.4, 297 / 25.4};
    // These answer an integer in the place of a text. Of the pointer only so many bytes count.
    const auto get = [&](nl_item item) {
        return double(std::int32_t(reinterpret_cast<std::intptr_t>(nl_langinfo_l(item, user))));
    };
    const double width = get(_NL_PAPER_WIDTH), height = get(_NL_PAPER_HEIGHT);
    freelocale(user);
    // Whole millimetres don't hit it.
    if (width == 216 && height == 279) return {8.5, 11};
    return {width / 25.4, height / 25.4};
}

} // namespace QV::OS
