/*
 * Turns a cell's number or text into the characters that its format asks for. WriteNumber picks a
 * section by the value and hands it to WriteSerial, WriteFraction or WriteDigits; the last two
 * walk the section's tokens from left to right. Their digits come from a CDigitWriter that appends
 * to the same string as the literals, so both land in the order of the format. A minus sign goes
 * in last, in front of everything. FormatGeneral takes numbers that have no section, and shortens
 * them until they fit a width.
 */
#include "ooxml/sheets/FormatWriter.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "ooxml/CellNumbers.h"

#include <algorithm>
#include <cmath>

namespace QV::OOXML::Excel {

CFormatWriter::SNames::SNames(std::uint32_t locale)
{
    const auto source = MakeRef<OS::CSysLocale>(locale ? locale : OS::CSysLocale::UserDefault);
    // Without an answer a point still parts the decimals, while an empty group separator leaves
    // the groups unparted.
    decimal_separator = source->GetNumberSymbol(0).value_or(u".");
    group_separator = source->GetNumberSymbol(1).value_or(u"");
    for (std::uint32_t month = 0; month < 12; ++month)
        for (const bool abbreviated : {false, true})
            months[abbreviated][month] = source->GetMonthName(month + 1, abbreviated);
    for (std::uint32_t day = 0; day < 7; ++day) {
        days[false][day] = source->GetDayName(day + 1, false);
        days[true][day] = source->GetShortDayName(day + 1);
    }
    for (const bool is_afternoon : {false, true}) meridiems[is_afternoon] = source->GetMeridiem(is_afternoon ? 12 : 0);
}

const CFormatWriter::SNames& CFormatWriter::GetNames(std::uint32_t locale) const
{
    // Builds the names at the first request for a locale. A std::map doesn't move its entries, so
    // references handed out earlier stay valid when others are added.
    return names_.try_emplace(locale, locale).first->second;
}

std::u16string CFormatWriter::Localize(std::u16string number) const
{
    const std::size_t point = number.find(u'.');
    // The separator is the user's, whatever locale a section names.
    if (point != number.npos) number.replace(point, 1, GetNames(0).decimal_separator);
    return number;
}

// Numbers

/// Times a power of ten, without the noise that a multiplication adds.
static double ShiftPoint(double value, int places)
{
    if (places == 0) return value;
    // Moves the point within the decimal digits and reads the result back: 12.5 has the digits 125
    // and the point 2, so two places more give "0.125e4", which is 1250.
    const SDecimal decimal(value);
    if (decimal.digits.empty()) return 0;
    const std::string text = "0." + decimal.digits + "e" + std::to_string(decimal.point + places);
    return std::copysign(ParseNumber<double>(text).value_or(0), value);
}

namespace {

/// Hands out the digits of a number to the places of its format, from left to right.
class CDigitWriter {
public:
    CDigitWriter(double value, const SDigitPlaces& places, std::u16string_view group_separator, std::u16string& output)
        : digits_(FormatDigits(value, places.decimals)),
          group_separator_(places.is_grouped ? group_separator : std::u16string_view()),
          output_(output)
    {
        // Judged after rounding: 0.001 with two decimals counts as zero, and so its negative gets
        // no sign.
        is_zero_ = digits_.text.find_first_not_of(u'0') == digits_.text.npos;
        // A single 0 in front of the point is there for places that want one.
        if (digits_.integer_count == 1 && digits_.text.front() == u'0') {
            // 0.5 with one decimal goes from "05" to "5" with no integers, so "#.0" writes ".5"
            // and "0.0" writes "0.5".
            digits_.text.erase(0, 1);
            digits_.integer_count = 0;
        }
        // Digits before the point count even if they are zeros, so 100 stays whole under "###".
        // Behind it, zeros at the end don't: 1.500 has two that count. With nothing but zeros,
        // npos + 1 wraps to 0.
        significant_ = std::max(digits_.integer_count, digits_.text.find_last_not_of(u'0') + 1);
        // The digit for the first place. 12345 under "000" gives 2, so two digits have no place; 5
        // gives -2, so two places have no digit.
        next_ = std::ptrdiff_t(digits_.integer_count) - places.integers;
    }

    bool IsZero() const { return is_zero_; }

    // Each call uses up one place, whether it writes or not. Where there is no digit, "0" shows a
    // zero, "?" a space and "#" nothing.
    void Write(char16_t place)
    {
        WriteSurplus();
        const bool is_missing = next_ < 0 || (place != u'0' && std::size_t(next_) >= significant_);
        if (!is_missing)
            WriteDigit(std::size_t(next_));
        else if (place != u'#')
            output_ += place == u'0' ? u'0' : u' ';
        ++next_;
    }
    /// Digits without a place stand in front of the first one, at the latest at the point.
    void WriteSurplus()
    {
        // Works once, at the first place or at the point, whichever comes first: under ".00" no
        // place stands before the point, so 12.5 writes its 12 here. Later next_ has moved on, and
        // a second run would repeat digits.
        if (std::exchange(has_begun_, true)) return;
        for (std::ptrdiff_t digit = 0; digit < next_; ++digit) WriteDigit(std::size_t(digit));
    }

private:
    void WriteDigit(std::size_t digit)
    {
        const std::size_t integers = digits_.integer_count;
        // Groups are counted from the point: 1234567 has 7 integers, so separators go before the
        // digits 1 and 4.
        if (digit > 0 && digit < integers && (integers - digit) % 3 == 0) output_ += group_separator_;
        output_ += digit < digits_.text.size() ? digits_.text[digit] : u'0';
    }

    SDigits digits_;
    std::u16string_view group_separator_;
    std::u16string& output_;
    std::size_t significant_;
    std::ptrdiff_t next_;
    bool is_zero_;
    bool has_begun_ = false;
};

/// Makes the exponent a multiple of the places in front of the point, and answers it.
int TakeExponent(double& value, const SDigitPlaces& places)
{
    const int step = std::max(places.integers, 1);
    // In C++ the remainder of a negative number is negative, so it is made positive first: with a
    // step of 3, 4 goes down to 3 and -4 to -6.
    const auto round_down = [&](int exponent) { return exponent - ((exponent % step) + step) % step; };
    const int exponent = round_down(SplitExponent(value).exponent);
    const double mantissa = ShiftPoint(value, -exponent);
    // 9.996 becomes 10.00, and so 1.00 times ten.
    const bool has_grown = FormatDigits(mantissa, places.decimals).integer_count > std::size_t(step);
    // With a step of 3 and one decimal, 999.96 would show as 1000.0. It becomes 0.99996, written
    // as 1.0, and the exponent rises by 3.
    value = has_grown ? ShiftPoint(mantissa, -step) : mantissa;
    return has_grown ? exponent + step : exponent;
}

std::u16string FormatExponentPart(int exponent, std::size_t digits)
{
    const std::string number = FormatPadded(std::uint64_t(std::abs(exponent)), digits);
    return (exponent < 0 ? u"E-" : u"E+") + std::u16string(number.begin(), number.end());
}

void AddSign(SFormattedText& result)
{
    // Goes before literals too: "$5" becomes "-$5". The place of the fill is an index into the
    // text and has to move along.
    result.text.insert(0, 1, u'-');
    if (result.fill_position) ++*result.fill_position;
}

/// What stands for itself, or for nothing, in all formats.
void WritePlainToken(const SFormatToken& token, SFormattedText& result)
{
    if (token.kind == TokenKind::Literal || token.kind == TokenKind::Letters) result.text += token.text;
    if (token.kind != TokenKind::Fill) return;
    // With several such tokens the last one wins.
    result.fill_position = result.text.size();
    result.fill = token.letter;
}

} // namespace

SFormattedText CFormatWriter::WriteDigits(const SFormatSection& section, double value, bool has_own_sign) const
{
    const SNames& names = GetNames(section.locale);
    // Per cent signs and commas act before anything is rounded: 0.125 under "0.0%" becomes 12.5.
    value = ShiftPoint(value, section.digits.shift);
    // TakeExponent leaves only the mantissa in the value, but "General" tokens and the test for
    // zero need the whole number.
    const double original = value;
    const int exponent = section.digits.is_scientific ? TakeExponent(value, section.digits) : 0;
    SFormattedText result;
    CDigitWriter digits(value, section.digits, names.group_separator, result.text);
    for (const SFormatToken& token : section.tokens) {
        switch (token.kind) {
        case TokenKind::Digit: digits.Write(token.letter); break;
        case TokenKind::Point:
            digits.WriteSurplus();
            result.text += names.decimal_separator;
            break;
        case TokenKind::Percent: result.text += u'%'; break;
        case TokenKind::Exponent: result.text += FormatExponentPart(exponent, token.count); break;
        case TokenKind::Value: result.text += FormatGeneral(std::abs(original)); break;
        default: WritePlainToken(token, result);
        }
    }
    // Beside "General" there may be no places for decimals, so the digits of -0.3 would round to
    // zero and lose the sign. There the number itself decides.
    const bool is_zero = section.has_value ? original == 0 : digits.IsZero();
    if (value < 0 && !has_own_sign && !is_zero) AddSign(result);
    return result;
}

namespace {

struct SFraction {
    double whole;
    double numerator;
    std::uint32_t denominator;
};

// Gives each denominator its nearest numerator and keeps the closest pair; the value must not be
// negative. 3.14159 with denominators from 1 to 9 gives 3 and 1/7.
SFraction FindFraction(double value, std::uint32_t first, std::uint32_t last, bool has_whole)
{
    const double whole = has_whole ? std::floor(value) : 0;
    const double rest = value - whole;
    SFraction best{whole, 0, 1};
    double least = 2;
    for (std::uint32_t denominator = first; denominator <= last; ++denominator) {
        const double numerator = std::floor(rest * denominator + 0.5);
        const double error = std::abs(rest - numerator / denominator);
        // Sums of binary fractions aren't exact.
        if (error > least - 1e-12) continue;
        // Only a real gain gets here, so of equal fractions the one with the smallest denominator
        // stays: 1/2, not 2/4.
        least = error;
        best = {whole, numerator, denominator};
    }
    // The nearest fraction to 0.96 with denominators up to 9 is 1/1, so 3.96 is carried over to a
    // whole 4.
    if (has_whole && best.numerator == best.denominator) return {whole + 1, 0, best.denominator};
    return best;
}

/// Numerators stand at the right of their places, denominators at the left.
std::u16string FormatPart(double value, std::size_t places, bool is_numerator)
{
    std::u16string text = FormatDigits(value, 0).text;
    if (text.size() < places) text.insert(is_numerator ? 0 : text.size(), places - text.size(), u' ');
    return text;
}

} // namespace

SFormattedText CFormatWriter::WriteFraction(const SFormatSection& section, double value, bool has_own_sign) const
{
    constexpr std::size_t most_digits = 4;
    const std::vector<SFormatToken>& tokens = section.tokens;
    const std::size_t slash = section.digits.slash;
    // From first up to end stand the tokens of the fraction: places right before the slash, the
    // slash, and at most four places or digits behind it.
    std::size_t first = slash, end = slash + 1;
    while (first > 0 && tokens[first - 1].kind == TokenKind::Digit) --first;
    std::uint32_t given = 0;
    for (; end < tokens.size() && end - slash <= most_digits; ++end) {
        const bool is_number = tokens[end].kind == TokenKind::Literal && Ascii::IsDigit(tokens[end].text.front());
        if (!is_number && tokens[end].kind != TokenKind::Digit) break;
        // In "?/100" the 1 is a literal and the zeros are places, which count as zeros once a
        // digit is given: 1, 10, 100. Places alone leave 0, and the denominator is searched for.
        if (is_number || given) given = given * 10 + (is_number ? tokens[end].text.front() - u'0' : 0u);
    }
    const std::size_t places = end - slash - 1;
    // Two places allow denominators up to 99; four keep the search below 10,000 steps.
    const auto most = std::uint32_t(std::pow(10, places)) - 1;
    const auto is_digit = [](const SFormatToken& token) { return token.kind == TokenKind::Digit; };
    const auto whole_end = tokens.begin() + std::ptrdiff_t(first);
    // Without places for the whole, the fraction takes it in: 2.5 under "?/?" is 5/2.
    const bool has_whole = std::any_of(tokens.begin(), whole_end, is_digit);
    const SFraction fraction = FindFraction(std::abs(value), given ? given : 1, given ? given : most, has_whole);

    SFormattedText result;
    SDigitPlaces whole_places;
    whole_places.integers = int(std::count_if(tokens.begin(), whole_end, is_digit));
    CDigitWriter whole(fraction.whole, whole_places, {}, result.text);
    for (std::size_t index = 0; index < tokens.size(); ++index) {
        if (index == first) {
            const std::size_t count = slash - first;
            if (fraction.numerator == 0 && has_whole) {
                // As wide as numerator, slash and denominator together, so whole numbers line up
                // with the others.
                result.text.append(count + 1 + places, u' ');
            } else {
                result.text += FormatPart(fraction.numerator, count, true) + u'/';
                result.text += FormatPart(fraction.denominator, places, false);
            }
            index = end - 1;
        } else if (is_digit(tokens[index])) {
            // Nothing but a whole 0 is left to be seen.
            const bool is_last = std::none_of(tokens.begin() + std::ptrdiff_t(index) + 1, whole_end, is_digit);
            // Under "# ?/?" 0 shows as "0" and blanks, while 0.5 leaves the place of "#" empty
            // before its 1/2.
            whole.Write(is_last && fraction.whole == 0 && fraction.numerator == 0 ? u'0' : tokens[index].letter);
        } else {
            WritePlainToken(tokens[index], result);
        }
    }
    if (value < 0 && !has_own_sign && (fraction.whole != 0 || fraction.numerator != 0)) AddSign(result);
    return result;
}

SFormattedText CFormatWriter::WriteNumber(const CNumberFormat& format, double value)
{
    const CNumberFormat::SChoice choice = format.ChooseFor(value);
    if (!choice.section) return {FormatGeneral(value)};
    // A section that speaks for negative numbers itself gets the bare amount here; the other two
    // writers get the sign and are told not to write it.
    if (choice.section->is_date) return WriteSerial(*choice.section, choice.has_own_sign ? std::abs(value) : value);
    if (choice.section->digits.slash) return WriteFraction(*choice.section, value, choice.has_own_sign);
    return WriteDigits(*choice.section, value, choice.has_own_sign);
}

SFormattedText CFormatWriter::WriteText(const CNumberFormat& format, std::u16string_view text) const
{
    const SFormatSection* section = format.GetTextSection();
    if (!section) return {std::u16string(text)};
    SFormattedText result;
    for (const SFormatToken& token : section->tokens) {
        if (token.kind == TokenKind::Value)
            result.text += text;
        else
            WritePlainToken(token, result);
    }
    return result;
}

// The general format

std::u16string CFormatWriter::FormatGeneral(double value) const
{
    static const ISmartPtr<Graphics::CFontMetrics> no_font = MakeRef<Graphics::CFontMetrics>(nullptr, SFontChoice{});
    // At size 0 a text takes no width, so the first try, with the most digits, fits.
    return FormatGeneral(value, {*no_font, 0, 1});
}

static std::u16string JoinScientific(const SScientific& parts, int decimals)
{
    return FormatTrimmed(parts.mantissa, decimals) + FormatExponentPart(parts.exponent, 2);
}

std::u16string CFormatWriter::FormatGeneral(double value, const STextRoom& room) const
{
    // Turns -0.0, which equals 0, into a zero without a sign.
    if (value == 0) value = 0;
    const auto fits = [&](std::u16string_view text) {
        return GetTextWidth(text, room.font, room.size) <= room.width + 1e-6;
    };
    const double size = std::abs(value);
    // Digits before the point, at least 1: 1234.5 has 4, so the tries begin with 6 decimals.
    const int integers = value == 0 ? 1 : std::max(SDecimal(value).point, 1);
    constexpr int most_integers = 11, most_digits = 10;
    if (integers <= most_integers && (size >= 0.0001 || value == 0)) {
        for (int decimals = std::max(0, most_digits - integers); decimals >= 0; --decimals) {
            std::u16string text = Localize(FormatTrimmed(value, decimals));
            // Rather an exponent than a mere 0.
            if (text.find_first_of(u"123456789") == text.npos && value != 0) break;
            if (fits(text)) return text;
        }
    }
    // Other numbers have no form with an exponent: 12345 in too narrow a room becomes a row of
    // "#".
    if (integers > 5 || (size < 0.001 && value != 0)) {
        SScientific parts = SplitExponent(value);
        for (int decimals = most_digits - 1; decimals >= 0; --decimals) {
            // 9.99 may become 10.
            if (FormatDigits(parts.mantissa, decimals).integer_count > 1)
                parts = {parts.mantissa / 10, parts.exponent + 1};
            std::u16string text = Localize(JoinScientific(parts, decimals));
            if (fits(text)) return text;
        }
    }
    const double width = room.font.GetAdvance(u'#') * room.size;
    // A font whose "#" has no width gives an empty text instead of a division by zero.
    return std::u16string(width > 0 ? ClampTo<std::uint16_t>(room.width / width) : 0, u'#');
}

} // namespace QV::OOXML::Excel
