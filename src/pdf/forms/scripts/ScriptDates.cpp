#include "pdf/forms/scripts/ScriptDates.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/App.h"

#include <algorithm>
#include <array>
#include <vector>

namespace QV::PDF {

namespace {

struct SMonth {
    std::u16string_view name, short_name;
};
using MonthNames = std::array<SMonth, 12>;

constexpr MonthNames EnglishMonths = {{{u"January", u"Jan"},
                                       {u"February", u"Feb"},
                                       {u"March", u"Mar"},
                                       {u"April", u"Apr"},
                                       {u"May", u"May"},
                                       {u"June", u"Jun"},
                                       {u"July", u"Jul"},
                                       {u"August", u"Aug"},
                                       {u"September", u"Sep"},
                                       {u"October", u"Oct"},
                                       {u"November", u"Nov"},
                                       {u"December", u"Dec"}}};
constexpr MonthNames GermanMonths = {{{u"Januar", u"Jan"},
                                      {u"Februar", u"Feb"},
                                      {u"März", u"Mrz"},
                                      {u"April", u"Apr"},
                                      {u"Mai", u"Mai"},
                                      {u"Juni", u"Jun"},
                                      {u"Juli", u"Jul"},
                                      {u"August", u"Aug"},
                                      {u"September", u"Sep"},
                                      {u"Oktober", u"Okt"},
                                      {u"November", u"Nov"},
                                      {u"Dezember", u"Dez"}}};

const MonthNames& GetMonths()
{
    constexpr LanguageCode german = 'd' << 8 | 'e';
    return CApp::Instance().GetSettings().GetLanguage() == german ? GermanMonths : EnglishMonths;
}

char16_t ToLower(char16_t letter)
{
    return letter == u'Ä' ? u'ä' : Ascii::ToLower(letter);
}

bool IsLetter(char16_t letter)
{
    return Ascii::IsLetter(letter) || letter >= 0xC0;
}

/// 0 for a word that is no month.
std::uint16_t FindMonth(std::u16string_view word)
{
    const auto is_word = [&](std::u16string_view name) { return std::ranges::equal(name, word, {}, ToLower, ToLower); };
    const MonthNames& months = GetMonths();
    for (std::size_t index = 0; index < months.size(); ++index)
        if (is_word(months[index].name) || is_word(months[index].short_name)) return std::uint16_t(index + 1);
    return is_word(u"Sept") ? 9 : 0;
}

// Pictures

/// As many of one letter as stand together.
struct SRun {
    char16_t letter;
    std::size_t start, length;
};

bool IsOneOf(char16_t letter, std::u16string_view letters)
{
    return letters.find(letter) != letters.npos;
}

bool IsField(char16_t letter)
{
    return IsOneOf(letter, u"dmyhHMst");
}

std::vector<SRun> ReadPicture(std::u16string_view picture)
{
    std::vector<SRun> runs;
    for (std::size_t index = 0; index < picture.size(); ++index)
        if (!runs.empty() && runs.back().letter == picture[index])
            ++runs.back().length;
        else
            runs.push_back({picture[index], index, 1});
    return runs;
}

// Reading

/// What one date is put together from.
class CDateReader {
public:
    explicit CDateReader(std::u16string_view picture)
    {
        for (const SRun& run : ReadPicture(picture))
            if (IsField(run.letter)) fields_.push_back(run);
    }

    /// Only letters: the digits stand side by side, too.
    bool IsPacked(std::u16string_view picture) const { return std::ranges::all_of(picture, IsField); }

    std::optional<qv_datetime> ReadPacked(std::u16string_view text, std::size_t length)
    {
        std::u16string digits(text);
        std::erase(digits, u' ');
        if (digits.size() != length || !std::ranges::all_of(digits, Ascii::IsDigit<char16_t>)) return {};
        for (const SRun& field : fields_)
            if (field.letter != 't' && !SetNumber(field.letter, digits.substr(field.start, field.length))) return {};
        return GetDate();
    }

    std::optional<qv_datetime> ReadWords(std::u16string_view text)
    {
        std::vector<std::u16string_view> numbers;
        for (std::size_t index = 0; index < text.size();) {
            const std::size_t start = index;
            if (Ascii::IsDigit(text[index])) {
                while (index < text.size() && Ascii::IsDigit(text[index])) ++index;
                numbers.push_back(text.substr(start, index - start));
            } else if (IsLetter(text[index])) {
                while (index < text.size() && IsLetter(text[index])) ++index;
                const std::u16string_view word = text.substr(start, index - start);
                // Weekdays and the like only separate. But "3 p" isn't three in the morning.
                const bool is_half = Has('t') && word.find_first_not_of(u"apmAPM") == word.npos;
                if (!SetWord(word) && is_half) return {};
            } else {
                ++index;
            }
        }
        return !numbers.empty() && SetNumbers(numbers) ? GetDate() : std::nullopt;
    }

private:
    bool Has(char16_t letter) const { return std::ranges::find(fields_, letter, &SRun::letter) != fields_.end(); }

    bool SetWord(std::u16string_view word)
    {
        const std::uint16_t month = FindMonth(word);
        const char16_t first = ToLower(word[0]);
        if (month && Has('m') && !date_.month) {
            date_.month = month;
            return true;
        }
        if (word.size() != 2 || ToLower(word[1]) != 'm' || (first != 'a' && first != 'p') || !Has('t')) return false;
        half_ = first;
        return true;
    }

    /// Parts of the day may be missing at the end.
    bool SetNumbers(const std::vector<std::u16string_view>& numbers)
    {
        std::size_t next = 0;
        for (const SRun& field : fields_) {
            if (field.letter == 't' || (field.letter == 'm' && date_.month)) continue;
            if (next < numbers.size()) {
                if (!SetNumber(field.letter, numbers[next++])) return false;
            } else if (IsOneOf(field.letter, u"dmy")) {
                return false;
            }
        }
        return next == numbers.size();
    }

    bool SetNumber(char16_t letter, std::u16string_view digits)
    {
        if (digits.size() > 4) return false;
        std::uint16_t number = 0;
        for (const char16_t digit : digits) number = std::uint16_t(number * 10 + (digit - '0'));
        switch (letter) {
        case 'd': date_.day = number; return number > 0;
        case 'm': date_.month = number; return number >= 1 && number <= 12;
        case 'y':
            if (digits.size() != 2 && digits.size() != 4) return false;
            // Most dates with a short year are birthdays or lie near.
            date_.year = std::uint16_t(digits.size() == 4 ? number : number < 50 ? 2000 + number : 1900 + number);
            return true;
        case 'h':
        case 'H': date_.hour = number; return number < 24;
        case 'M': date_.minute = number; return number < 60;
        default: date_.second = number; return number < 60;
        }
    }

    std::optional<qv_datetime> GetDate()
    {
        const bool has_month = date_.year && date_.month;
        if (has_month && date_.day > date_.GetMonthLength(date_.month)) return {};
        if (date_.day > 31) return {};
        if (half_ == 'p' && date_.hour < 12) date_.hour = std::uint16_t(date_.hour + 12);
        if (half_ == 'a' && date_.hour == 12) date_.hour = 0;
        return date_;
    }

    std::vector<SRun> fields_;
    qv_datetime date_;
    /// 'a' or 'p' where the text says so.
    char16_t half_ = 0;
};

// Writing

std::u16string WriteNumber(std::uint32_t number, bool two_digits)
{
    return (two_digits && number < 10 ? u"0" : u"") + FromUtf8(std::to_string(number));
}

std::u16string WriteField(const qv_datetime& date, const SRun& field)
{
    const bool is_number = field.length <= 2, two_digits = field.length == 2;
    const std::uint32_t dial = date.hour % 12 ? date.hour % 12 : 12;
    const SMonth month = date.month >= 1 && date.month <= 12 ? GetMonths()[date.month - 1u] : SMonth();
    switch (field.letter) {
    case 'd': return WriteNumber(date.day, two_digits);
    case 'm':
        if (is_number) return WriteNumber(date.month, two_digits);
        return std::u16string(field.length == 3 ? month.short_name : field.length == 4 ? month.name : u"");
    case 'y':
        if (!date.year) return {};
        return two_digits          ? WriteNumber(date.year % 100, true)
               : field.length == 4 ? WriteNumber(date.year, false)
                                   : std::u16string();
    case 'h': return is_number ? WriteNumber(dial, two_digits) : std::u16string();
    case 'H': return is_number ? WriteNumber(date.hour, two_digits) : std::u16string();
    case 'M': return is_number ? WriteNumber(date.minute, two_digits) : std::u16string();
    case 's': return is_number ? WriteNumber(date.second, two_digits) : std::u16string();
    default: return is_number ? std::u16string(date.hour < 12 ? u"AM" : u"PM", field.length) : std::u16string();
    }
}

} // namespace

std::optional<qv_datetime> ReadDate(std::u16string_view text, std::u16string_view picture)
{
    if (text.empty() || picture.empty()) return {};
    CDateReader reader(picture);
    return reader.IsPacked(picture) ? reader.ReadPacked(text, picture.size()) : reader.ReadWords(text);
}

std::u16string WriteDate(const qv_datetime& date, std::u16string_view picture)
{
    std::u16string text;
    for (const SRun& run : ReadPicture(picture))
        text += IsField(run.letter) ? WriteField(date, run) : std::u16string(run.length, run.letter);
    return text;
}

std::optional<qv_datetime> ReadTime(std::u16string_view text)
{
    const auto is_odd = [](char16_t letter) { return !Ascii::IsDigit(letter) && !IsOneOf(letter, u" :apmAPM"); };
    if (std::ranges::any_of(text, is_odd) || std::ranges::count(text, u':') > 2) return {};
    return CDateReader(u"H:M:s t").ReadWords(text);
}

} // namespace QV::PDF
