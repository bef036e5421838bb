// Dates and times by the formats of a workbook.
#include "base/Exception.h"
#include "base/Numbers.h"
#include "ooxml/CellNumbers.h"
#include "ooxml/sheets/FormatWriter.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace QV::OOXML::Excel {

static std::u16string Pad(std::int64_t value, std::size_t digits)
{
    const std::string text = FormatPadded(std::uint64_t(value), digits);
    return {text.begin(), text.end()};
}

namespace {

constexpr std::int64_t MillisecondsOf(char16_t unit)
{
    return unit == u'h' ? 3600000 : (unit == u'm' ? 60000 : 1000);
}

bool IsPartOfDate(const SFormatToken& token)
{
    return token.kind == TokenKind::Letters || token.kind == TokenKind::Elapsed;
}

/// "m" are minutes behind hours and before seconds.
bool AreMinutes(const std::vector<SFormatToken>& tokens, std::size_t index)
{
    if (tokens[index].count > 2) return false;
    for (std::size_t before = index; before-- > 0;) {
        if (!IsPartOfDate(tokens[before])) continue;
        if (tokens[before].letter == u'h') return true;
        break;
    }
    for (std::size_t behind = index + 1; behind < tokens.size(); ++behind)
        if (IsPartOfDate(tokens[behind])) return tokens[behind].letter == u's';
    return false;
}

/// How many digits of a second follow a point; 0 when it is a point like others.
std::size_t CountFraction(const std::vector<SFormatToken>& tokens, std::size_t point)
{
    if (point == 0 || !IsPartOfDate(tokens[point - 1]) || tokens[point - 1].letter != u's') return 0;
    std::size_t end = point + 1;
    while (end < tokens.size() && tokens[end].kind == TokenKind::Digit && tokens[end].letter == u'0') ++end;
    return end - point - 1;
}

/// The shortest part of the time that shows, in milliseconds. What is shorter is rounded, but clocks without decimals
/// go on to the next second when that is over.
std::int64_t GetLeastTime(const std::vector<SFormatToken>& tokens, bool counts_time)
{
    std::int64_t least = 1;
    for (std::size_t index = 0; index < tokens.size(); ++index) {
        if (counts_time && IsPartOfDate(tokens[index]) && tokens[index].letter == u's') least = 1000;
        if (tokens[index].kind != TokenKind::Point) continue;
        const std::size_t digits = CountFraction(tokens, index);
        if (digits) return digits == 1 ? 100 : (digits == 2 ? 10 : 1);
    }
    return least;
}

struct SEra {
    /// As 20190501.
    std::uint32_t first_day;
    std::uint16_t year_before;
    std::u16string_view names[3];
};
constexpr SEra JapaneseEras[] = {{20190501, 2018, {u"R", u"令", u"令和"}},
                                 {19890108, 1988, {u"H", u"平", u"平成"}},
                                 {19261225, 1925, {u"S", u"昭", u"昭和"}},
                                 {19120730, 1911, {u"T", u"大", u"大正"}},
                                 {18680101, 1867, {u"M", u"明", u"明治"}}};
constexpr SEra TaiwaneseEras[] = {{19120101, 1911, {u"民國", u"民國", u"中華民國"}}};

/// Null for years that are counted as everywhere.
const SEra* FindEra(const SFormatSection& section, const qv_datetime& date)
{
    constexpr std::uint32_t taiwanese = 0x404, japanese = 0x411;
    const bool names_era = std::ranges::any_of(section.tokens, [](const SFormatToken& token) {
        return token.kind == TokenKind::Letters && token.letter == u'g';
    });
    std::span<const SEra> eras;
    if (section.locale == taiwanese) eras = TaiwaneseEras;
    if (section.locale == japanese || (section.locale == 0 && names_era)) eras = JapaneseEras;
    const std::uint32_t day = (date.year * 100u + date.month) * 100u + date.day;
    const auto found = std::ranges::find_if(eras, [day](const SEra& era) { return day >= era.first_day; });
    return found == eras.end() ? nullptr : &*found;
}

std::u16string WriteEraPart(const SFormatToken& token, const SEra* era, const qv_datetime& date)
{
    const std::size_t digits = std::min(token.count, 2u);
    if (token.letter == u'e') return Pad(era ? date.year - era->year_before : date.year, digits);
    return era ? std::u16string(era->names[std::min(token.count, 3u) - 1]) : std::u16string();
}

} // namespace

SFormattedText CFormatWriter::WriteSerial(const SFormatSection& section, double serial) const
{
    const bool counts_time = std::any_of(section.tokens.begin(), section.tokens.end(),
                                         [](const SFormatToken& token) { return token.kind == TokenKind::Elapsed; });
    constexpr double most_days = 1e7, day_length = 86400000;
    const std::int64_t least = GetLeastTime(section.tokens, counts_time);
    if (least > 1 && std::abs(serial) < most_days)
        serial = std::floor(std::floor(serial * day_length + 0.5) / double(least) + 0.5) * double(least) / day_length;
    if (!counts_time) return WriteTime(section, SerialToDateTime(serial, counts_from_1904_), 0);
    const double time = std::abs(serial);
    const qv_datetime date = SerialToDateTime(time, counts_from_1904_);
    SFormattedText result = WriteTime(section, date, std::int64_t(std::floor(time * 86400000 + 0.5)));
    if (serial < 0) {
        result.text.insert(0, 1, u'-');
        if (result.fill_position) ++*result.fill_position;
    }
    return result;
}

SFormattedText CFormatWriter::WriteDate(const SFormatSection& section, const qv_datetime& date) const
{
    const std::int64_t time = ((date.hour * 60 + date.minute) * 60 + date.second) * 1000 + date.milliseconds;
    return WriteTime(section, date, time);
}

std::u16string CFormatWriter::WriteDatePart(const SNames& names, const std::vector<SFormatToken>& tokens,
                                            std::size_t index, const qv_datetime& date)
{
    const SFormatToken& token = tokens[index];
    const std::size_t digits = std::min(token.count, 2u);
    const bool is_short = token.count == 3;
    switch (token.letter) {
    case u'd': return token.count < 3 ? Pad(date.day, digits) : names.days[is_short][date.GetDayOfWeek()];
    case u'h': {
        const bool has_halves = std::any_of(
            tokens.begin(), tokens.end(), [](const SFormatToken& other) { return other.kind == TokenKind::Meridiem; });
        return has_halves ? Pad((date.hour + 11) % 12 + 1, 1) : Pad(date.hour, digits);
    }
    case u'm': {
        if (AreMinutes(tokens, index)) return Pad(date.minute, digits);
        if (token.count < 3) return Pad(date.month, digits);
        const std::size_t month = std::size_t(date.month + 11) % 12;
        return token.count < 5 ? names.months[is_short][month] : names.months[true][month].substr(0, 1);
    }
    case u's': return Pad(date.second, digits);
    case u'a': return token.count < 3 ? token.text : names.days[is_short][date.GetDayOfWeek()];
    case u'y': return token.count < 3 ? Pad(date.year % 100, 2) : Pad(date.year, 1);
    default: return token.text;
    }
}

SFormattedText CFormatWriter::WriteTime(const SFormatSection& section, const qv_datetime& date,
                                        std::int64_t elapsed) const
{
    const SNames& names = GetNames(section.locale);
    const std::vector<SFormatToken>& tokens = section.tokens;
    SFormattedText result;
    std::u16string& text = result.text;
    for (std::size_t index = 0; index < tokens.size(); ++index) {
        const SFormatToken& token = tokens[index];
        switch (token.kind) {
        case TokenKind::Letters:
            if (token.letter != u'e' && token.letter != u'g') break;
            text += WriteEraPart(token, FindEra(section, date), date);
            continue;
        case TokenKind::Elapsed: text += Pad(elapsed / MillisecondsOf(token.letter), token.count); continue;
        case TokenKind::Meridiem: text += names.meridiems[date.hour >= 12]; continue;
        case TokenKind::Comma: text += u','; continue;
        case TokenKind::Percent: text += u'%'; continue;
        case TokenKind::Digit: text += token.letter; continue;
        case TokenKind::Point:
            if (const std::size_t count = CountFraction(tokens, index)) {
                std::u16string fraction = Pad(date.milliseconds, 3);
                fraction.resize(count, u'0');
                text += names.decimal_separator + fraction;
                index += count;
            } else {
                text += u'.';
            }
            continue;
        default:
            result.text.reserve(32);
            if (token.kind == TokenKind::Literal) text += token.text;
            if (token.kind == TokenKind::Fill) result.fill_position = text.size(), result.fill = token.letter;
            continue;
        }
        text += WriteDatePart(names, tokens, index, date);
    }
    return result;
}

} // namespace QV::OOXML::Excel
