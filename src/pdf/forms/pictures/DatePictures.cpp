/*
 * Turns dates into text and text into dates, as a parsed picture asks. ReadPicture splits the
 * picture into alternatives made of pieces; runs of symbols are cut into fields by TakeField,
 * which both directions share, so they agree on where a field ends. Writer and reader go through
 * the pieces from left to right and give up on an alternative at the first field that fails; the
 * entry points then try the next one. Fixed texts for null and zero are dealt with before that.
 * Pieces can switch the locale midway, so the entry points set up a CLocaleGuard before they parse
 * the picture.
 */
#include "pdf/forms/pictures/DatePictures.h"

#include "base/Unicode.h"

#include <algorithm>

namespace QV::PDF {

namespace {

/// One letter, repeated: "MMM" has the letter "M" and the count 3.
struct SField {
    char16_t letter;
    std::size_t count;
};

/// Takes the next field from the front; letters that stand for one thing each are never taken together.
SField TakeField(std::u16string_view& text, bool is_time)
{
    // The text must not be empty; both callers loop only while something is left.
    const char16_t letter = text.front();
    // The same letter can have other limits in a time: "MMM" is one field of a date, but "MM" and
    // "M" in a time. Letters not named below are taken singly, so "AA" is two fields.
    std::size_t most = 1;
    if (is_time)
        most = letter == u'F' ? 3 : std::u16string_view(u"hHkKMSz").find(letter) != std::u16string_view::npos ? 2 : 1;
    else if (letter == u'J')
        most = 3;
    else if (std::u16string_view(u"EMY").find(letter) != std::u16string_view::npos)
        most = 4;
    else if (letter == u'D' || letter == u'W')
        most = 2;
    const SField field{letter, CountRepeats(text, most)};
    // This shortens the caller's own view, which is what brings its loop to an end.
    text.remove_prefix(field.count);
    return field;
}

// Good for one alternative: text_ is never cleared, and a failed attempt leaves half a text in it.
// The date and the locale are held by reference and must outlive the writer.
class CDateWriter {
public:
    CDateWriter(const qv_datetime& date, OS::ILocale& locale) : date_(date), locale_(locale) {}
    std::optional<std::u16string> Write(const SPictureAlternative& alternative);

private:
    bool WriteDateField(const SField& field);
    bool WriteTimeField(const SField& field);
    bool WriteName(const std::u16string& name)
    {
        text_ += name;
        return true;
    }
    /// With zeros in front up to `width`. False for a number that is out of its range.
    bool WriteNumber(int number, std::size_t width, int lowest, int highest);

    const qv_datetime& date_;
    OS::ILocale& locale_;
    std::u16string text_;
};

std::optional<std::u16string> CDateWriter::Write(const SPictureAlternative& alternative)
{
    for (const SPicturePiece& piece : alternative.pieces) {
        if (piece.kind == SPicturePiece::Kind::Locale) {
            // Holds for the pieces that follow, so names of months and days come from this locale
            // from here on.
            locale_.SelectLocale(piece.text);
        } else if (piece.kind != SPicturePiece::Kind::Symbols) {
            text_ += piece.text;
        } else {
            const bool is_time = piece.category == PictureCategory::Time;
            for (std::u16string_view text = piece.text; !text.empty();) {
                const SField field = TakeField(text, is_time);
                if (IsFiller(field.letter))
                    text_ += u' ';
                else if (!(is_time ? WriteTimeField(field) : WriteDateField(field)))
                    return std::nullopt;
            }
        }
    }
    return text_;
}

// The width is a minimum and cuts nothing off: 5 with width 2 gives "05", 12 with width 1 gives
// "12". The range is tested before anything is appended. A lowest value of 1 is what turns away
// days and months that are 0, that is, not set.
bool CDateWriter::WriteNumber(int number, std::size_t width, int lowest, int highest)
{
    if (number < lowest || number > highest) return false;
    const std::string digits = std::to_string(number);
    text_.append(width > digits.size() ? width - digits.size() : 0, u'0');
    text_ += FromUtf8(digits);
    return true;
}

bool CDateWriter::WriteDateField(const SField& field)
{
    const auto [letter, count] = field;
    // The locale counts days from 0, pictures from 1. Without a month the answer is 0, which the
    // ranges of "J" and "W" refuse.
    const auto get_day_of_year = [&] { return date_.month > 0 ? locale_.GetDayOfYear(date_) + 1 : 0; };
    switch (letter) {
    case u'D': return WriteNumber(date_.day, count, 1, 31);
    case u'E':
    case u'e': {
        // Worked out from the date; the day_of_week stored in it isn't used. Pictures number the
        // days from 1 to 7, and 0 fails both as a number and as a name.
        const int weekday = locale_.GetDayOfWeekLocal(date_);
        if (count < 3) return WriteNumber(weekday, 1, 1, 7);
        return weekday > 0 && WriteName(locale_.GetDayName(std::uint32_t(weekday), count == 3));
    }
    case u'G': return WriteName(locale_.GetEraName());
    case u'J': return WriteNumber(get_day_of_year(), count == 3 ? 3 : 1, 1, 366);
    case u'M':
        // One or two letters give the number, three the short name, four the full one. The range
        // is tested here for names, as WriteNumber does it for numbers.
        if (count < 3) return WriteNumber(date_.month, count, 1, 12);
        return date_.month > 0 && date_.month < 13 && WriteName(locale_.GetMonthName(date_.month, count == 3));
    // Weeks are counted in sevens from the first day of the year: days 1 to 7 give 1, day 8 gives
    // 14 / 7 = 2, day 366 gives 53. Day 0 gives 0 and is refused.
    case u'W': return count == 2 && WriteNumber((get_day_of_year() + 6) / 7, 2, 1, 53);
    case u'w': return WriteNumber(locale_.GetWeekOfMonth(date_), 1, 0, 6);
    case u'Y':
        // 2024 becomes "24". One or three letters match neither line and fail the alternative.
        if (count == 2) return WriteNumber(date_.year % 100, 2, 0, 99);
        return count == 4 && WriteNumber(date_.year, 4, 0, 9999);
    default: return false;
    }
}

bool CDateWriter::WriteTimeField(const SField& field)
{
    const auto [letter, count] = field;
    const int hour = date_.hour;
    // Refused for the whole field, whichever letter it has, so the cases below can count on 0 to
    // 23.
    if (hour > 23) return false;
    switch (letter) {
    // The four letters differ at the ends of their ranges: midnight is 12 for "h", 0 for "H" and
    // "k", and 24 for "K"; noon is 0 for "k" and 12 for the others.
    case u'h': return WriteNumber(hour % 12 ? hour % 12 : 12, count, 1, 12);
    case u'H': return WriteNumber(hour, count, 0, 23);
    case u'k': return WriteNumber(hour % 12, count, 0, 11);
    case u'K': return WriteNumber(hour ? hour : 24, count, 1, 24);
    case u'M': return WriteNumber(date_.minute, count, 0, 59);
    case u'S': return WriteNumber(date_.second, count, 0, 59);
    case u'F': return count == 3 && WriteNumber(date_.milliseconds, 3, 0, 999);
    case u'A': return WriteName(locale_.GetMeridiem(std::uint32_t(hour)));
    case u'Z': return WriteName(locale_.GetTimeZoneName());
    // Accepted without writing anything, so that the rest of the picture still counts.
    case u'z': return true;
    default: return false;
    }
}

// Good for one alternative, as reading uses up the input and fills date_ step by step. Fields
// store what they find with few checks; IsPossible judges the whole at the end.
class CDateReader {
public:
    CDateReader(std::u16string_view text, OS::ILocale& locale) : input_(text), locale_(locale) {}
    std::optional<qv_datetime> Read(const SPictureAlternative& alternative);

private:
    bool ReadDateField(const SField& field);
    bool ReadTimeField(const SField& field);
    /// Nothing unless `least` digits are there.
    std::optional<int> ReadNumber(std::size_t least, std::size_t most);
    // A missing number leaves the part as it was. Fields read four digits at most, so the cast
    // loses nothing.
    bool Store(std::uint16_t& part, std::optional<int> number)
    {
        if (number) part = std::uint16_t(*number);
        return number.has_value();
    }
    bool ReadYear(std::size_t count);
    /// The longest one that stands there, from 1 on: "červen" begins like "červenec".
    template<class GetName>
    std::optional<int> ReadName(int last, GetName get_name);
    bool IsPossible();

    CPictureInput input_;
    OS::ILocale& locale_;
    qv_datetime date_;
    // Stays empty until a meridiem was read, which differs from having read the first half of the
    // day.
    std::optional<bool> is_afternoon_;
    bool is_half_day_ = false;
};

std::optional<qv_datetime> CDateReader::Read(const SPictureAlternative& alternative)
{
    // Alternatives for null and zero are fixed texts, which ReadDatePicture compares before it
    // comes here.
    if (alternative.use != PictureUse::All) return std::nullopt;
    for (const SPicturePiece& piece : alternative.pieces) {
        if (piece.kind == SPicturePiece::Kind::Locale) {
            locale_.SelectLocale(piece.text);
        } else if (piece.kind == SPicturePiece::Kind::Separator) {
            // People type "5/3/2024" where "5-3-2024" is shown.
            if (!input_.Skip(piece.text)) input_.SkipSeparator();
        } else if (piece.kind == SPicturePiece::Kind::Literal) {
            // The result is ignored on purpose: a text without the literal is still read.
            input_.Skip(piece.text);
        } else {
            const bool is_time = piece.category == PictureCategory::Time;
            for (std::u16string_view text = piece.text; !text.empty();) {
                const SField field = TakeField(text, is_time);
                if (IsFiller(field.letter))
                    input_.Skip(u" ");
                else if (!(is_time ? ReadTimeField(field) : ReadDateField(field)))
                    return std::nullopt;
            }
        }
    }
    // Text left over means that the picture doesn't fit. IsPossible must run before date_ is
    // copied, as it also settles the hour.
    return input_.IsRead() && IsPossible() ? std::optional(date_) : std::nullopt;
}

// Takes as many digits as it may: "D" on "112" takes 11 and leaves 2. Digits aren't given back on
// failure, which does no harm because the alternative is then dropped.
std::optional<int> CDateReader::ReadNumber(std::size_t least, std::size_t most)
{
    int number = 0;
    std::size_t count = 0;
    for (; count < most && input_.IsDigit(); ++count) number = number * 10 + (input_.Take() - u'0');
    return count >= least ? std::optional(number) : std::nullopt;
}

template<class GetName>
std::optional<int> CDateReader::ReadName(int last, GetName get_name)
{
    std::u16string longest;
    std::optional<int> found;
    for (int number = 1; number <= last; ++number) {
        const std::u16string name = get_name(std::uint32_t(number));
        // Each name is tried on a copy, so misses don't move the input. Empty names never count,
        // and of equally long ones the first wins.
        if (name.size() <= longest.size() || !CPictureInput(input_).Skip(name)) continue;
        longest = name;
        found = number;
    }
    // Only now does the real input move on, past the winner.
    input_.Skip(longest);
    return found;
}

bool CDateReader::ReadDateField(const SField& field)
{
    const auto [letter, count] = field;
    switch (letter) {
    // "D" takes one or two digits, "DD" needs both. 0 is refused at once, since IsPossible takes
    // it for a day that wasn't named; too large a day is found there.
    case u'D': return Store(date_.day, ReadNumber(count, 2)) && date_.day > 0;
    case u'M':
        if (count < 3) return Store(date_.month, ReadNumber(count, 2)) && date_.month > 0;
        return Store(date_.month, ReadName(12, [&, count = count](std::uint32_t month) {
                         return locale_.GetMonthName(month, count == 3);
                     }));
    case u'Y': return ReadYear(count);
    case u'E':
    case u'e': {
        const auto get_name = [&, count = count](std::uint32_t day) { return locale_.GetDayName(day, count == 3); };
        const std::optional<int> day = count < 3 ? ReadNumber(1, 1) : ReadName(7, get_name);
        // Stored from 0, while pictures count from 1: the first day becomes 0.
        return day && *day > 0 && Store(date_.day_of_week, *day - 1);
    }
    // The era has to be there, but doesn't change the year.
    case u'G': return input_.Skip(locale_.GetEraName());
    // Which day it is stands elsewhere.
    case u'J': return ReadNumber(count == 3 ? 3 : 1, 3).has_value();
    // Read past and dropped, as a week alone doesn't give a day.
    case u'W': return count == 2 && ReadNumber(2, 2);
    case u'w': return ReadNumber(1, 1).has_value();
    default: return false;
    }
}

bool CDateReader::ReadYear(std::size_t count)
{
    if (count == 4) return Store(date_.year, ReadNumber(4, 4));
    if (count != 2) return false;
    // Four digits only where nothing else could begin with them.
    CPictureInput whole = input_;
    // Counting to five tells exactly four digits from a longer run. "2024" at the end is a whole
    // year, but in "240105" for "YYMMDD" the count reaches 5 and just "24" is taken.
    std::size_t digits = 0;
    while (whole.IsDigit() && digits < 5) {
        whole.Take();
        ++digits;
    }
    const bool is_whole = digits == 4 && (whole.IsRead() || IsSeparator(whole.Peek()));
    const std::optional<int> year = ReadNumber(is_whole ? 4 : 2, is_whole ? 4 : 2);
    if (!year) return false;
    // Two digits below 30 belong to this century, the others to the last: 29 is 2029, 30 is 1930.
    return Store(date_.year, is_whole ? *year : *year < 30 ? 2000 + *year : 1900 + *year);
}

bool CDateReader::ReadTimeField(const SField& field)
{
    const auto [letter, count] = field;
    switch (letter) {
    case u'h':
    // The hour is stored as typed. The meridiem may come before or after it, so IsPossible joins
    // them.
    case u'k': is_half_day_ = true; return Store(date_.hour, ReadNumber(count, 2)) && date_.hour <= 12;
    case u'H': return Store(date_.hour, ReadNumber(count, 2));
    case u'K':
        if (!Store(date_.hour, ReadNumber(count, 2))) return false;
        // 24 is midnight here and has to become 0, as IsPossible refuses hours above 23. The day
        // stays as it is.
        if (date_.hour == 24) date_.hour = 0;
        return true;
    case u'M': return Store(date_.minute, ReadNumber(count, 2));
    case u'S': return Store(date_.second, ReadNumber(count, 2));
    case u'F': return count == 3 && Store(date_.milliseconds, ReadNumber(3, 3));
    case u'A': {
        // ReadName counts from 1, so 1 asks for the name at hour 0 and 2 for the one at hour 12.
        const std::optional<int> half =
            ReadName(2, [&](std::uint32_t number) { return locale_.GetMeridiem(number == 1 ? 0 : 12); });
        if (half) is_afternoon_ = *half == 2;
        return half.has_value();
    }
    // The name of a zone may be anything, and stands at the end.
    case u'Z': input_.SkipAll(); return true;
    case u'z': return true;
    default: return false;
    }
}

// Changes the hour before it tests: 12 in the first half becomes 0, 12 in the second stays 12, and
// 3 becomes 15. Without a meridiem, or with "H" or "K", the hour stays as read.
bool CDateReader::IsPossible()
{
    if (is_half_day_ && is_afternoon_) date_.hour = std::uint16_t(date_.hour % 12 + (*is_afternoon_ ? 12 : 0));
    // A month that is 0 wasn't named, so up to 31 days pass. February without a year may have 29,
    // as it could be a leap year. Months above 12 get 31 just to keep them from GetMonthLength;
    // the next line refuses them.
    const int longest = date_.month < 1 || date_.month > 12 ? 31
                        : date_.month == 2 && !date_.year   ? 29
                                                            : date_.GetMonthLength(date_.month);
    return date_.month <= 12 && date_.day <= longest && date_.hour < 24 && date_.minute < 60 && date_.second < 60;
}

// One date field in any alternative settles it as false. A picture without symbols is false as
// well.
bool HasTimeAlone(const std::vector<SPictureAlternative>& alternatives)
{
    bool has_time = false;
    for (const SPictureAlternative& alternative : alternatives)
        for (const SPicturePiece& piece : alternative.pieces) {
            if (piece.kind != SPicturePiece::Kind::Symbols) continue;
            if (piece.category != PictureCategory::Time) return false;
            has_time = true;
        }
    return has_time;
}

} // namespace

bool HasTimeAlone(std::u16string_view picture, OS::ILocale& locale)
{
    const CLocaleGuard guard(locale);
    return HasTimeAlone(ReadPicture(picture, locale));
}

std::optional<std::u16string> FormatDatePicture(const std::optional<qv_datetime>& date, std::u16string_view picture,
                                                OS::ILocale& locale)
{
    const CLocaleGuard guard(locale);
    const std::vector<SPictureAlternative> alternatives = ReadPicture(picture, locale);
    qv_datetime parts = date.value_or(qv_datetime());
    // A weekday by itself doesn't make a date, so it mustn't keep the rest from counting as zero.
    parts.day_of_week = 0;
    const bool is_zero = parts == qv_datetime();
    const bool is_midnight = date && is_zero && HasTimeAlone(alternatives);
    // Midnight is a real time and skips the text for null, but may still take the one for zero.
    // Other zero dates try null first, then zero.
    if (is_zero && !is_midnight)
        if (auto text = GetFixedText(alternatives, PictureUse::Null)) return text;
    if (is_zero)
        if (auto text = GetFixedText(alternatives, PictureUse::Zero)) return text;
    if (!date) return u"";
    for (const SPictureAlternative& alternative : alternatives)
        if (alternative.use == PictureUse::All)
            if (auto text = CDateWriter(*date, locale).Write(alternative)) return text;
    // A zero date that no alternative can show, such as day 0 under "DD", is an empty text and no
    // failure.
    return is_zero ? std::optional(std::u16string()) : std::nullopt;
}

std::optional<qv_datetime> ReadDatePicture(std::u16string_view text, std::u16string_view picture, OS::ILocale& locale)
{
    // All zero is how null comes back, here and for the fixed texts below.
    if (text.empty()) return qv_datetime();
    const CLocaleGuard guard(locale);
    const std::vector<SPictureAlternative> alternatives = ReadPicture(picture, locale);
    for (const PictureUse use : {PictureUse::Null, PictureUse::Zero})
        if (GetFixedText(alternatives, use) == text) return qv_datetime();
    // Every alternative gets a fresh reader at the start of the text; the first that fits wins.
    for (const SPictureAlternative& alternative : alternatives)
        if (const auto date = CDateReader(text, locale).Read(alternative)) return date;
    return std::nullopt;
}

} // namespace QV::PDF
