/*
 * Reads and writes the units of a measure straight in their dictionaries, and turns a number into
 * text such as "5 ft 6 in ". The unit classes keep no copies of values, so each getter asks the
 * dictionary again. To write a number, FormatMeasured brings it to the last unit of the chain,
 * rounds it there, and then takes off whole units from the first one down. The static formatters
 * rely on that: they expect values that are rounded and not negative, as the sign is written once
 * in front.
 */
#include "geo/MeasureUnits.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "geo/Limits.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/OwnParts.h"

namespace QV::PDF {

// The largest power of ten that fits in 32 bits, signed or not; GetPowerOfTen gets no larger
// exponent.
static constexpr std::uint32_t MostDigits = 9;

static constexpr SChoiceName<FractionStyle> StyleNames[] = {{"D", FractionStyle::Decimal},
                                                            {"F", FractionStyle::Fraction},
                                                            {"R", FractionStyle::Round},
                                                            {"T", FractionStyle::Truncate}};
static constexpr CTextEntry Label{"U"}, DecimalSeparator{"RD"}, ThousandsSeparator{"RT"}, LabelPrefix{"PS"},
    LabelSuffix{"SS"};
static constexpr CNumberEntry Factor{"C"};
static constexpr CChoiceEntry<FractionStyle> Style{"F", StyleNames, FractionStyle::Decimal, true};
// Both read the same key, each with the default of its style: without D a unit has two decimal
// digits, or counts in sixteenths.
static constexpr CIntegerEntry<std::int32_t> Hundredths{"D", 100}, Sixteenths{"D", 16};
static constexpr CFlagEntry ForceDigits{"FD"};

static std::uint32_t GetPowerOfTen(std::uint32_t exponent)
{
    return exponent ? 10 * GetPowerOfTen(exponent - 1) : 1;
}

std::optional<std::u16string> CMeasureUnit::GetLabel() const
{
    return Label.Get(&*unit_);
}

void CMeasureUnit::SetLabel(std::u16string_view label)
{
    Label.Write(*unit_, label);
}

double CMeasureUnit::GetFactor() const
{
    return Factor.Get(&*unit_);
}

void CMeasureUnit::SetFactor(double factor)
{
    Factor.Write(*unit_, factor);
}

FractionStyle CMeasureUnit::GetFractionStyle() const
{
    return Style.Get(&*unit_);
}

// D stays as it is but changes its meaning: 100 is two digits for decimals and hundredths for
// fractions. So set the style before the precision. Values beyond the enum become Decimal.
void CMeasureUnit::SetFractionStyle(FractionStyle style)
{
    Style.Set(*unit_, style > FractionStyle::Truncate ? FractionStyle::Decimal : style);
}

/// For decimals the file has the power of ten.
std::uint32_t CMeasureUnit::GetPrecision() const
{
    switch (GetFractionStyle()) {
    case FractionStyle::Decimal: {
        // Counts the powers of ten that fit in D: 100 gives 2, 50 gives 1, and 1 or less gives 0.
        const std::int32_t power = Hundredths.Get(&*unit_);
        std::uint32_t digits = 0;
        while (digits < MostDigits && std::int64_t(GetPowerOfTen(digits + 1)) <= power) ++digits;
        return digits;
    }
    // At least 1, because RoundToUnit divides by it.
    case FractionStyle::Fraction: return std::uint32_t(std::max(Sixteenths.Get(&*unit_), 1));
    default: return 0;
    }
}

void CMeasureUnit::SetPrecision(std::uint32_t precision)
{
    const FractionStyle style = GetFractionStyle();
    if (style != FractionStyle::Decimal && style != FractionStyle::Fraction) ThrowError(Error::InvalidUse);
    if (precision == 0) ThrowError(Error::InvalidParam);
    // Compared as digits, not as stored: a D of 150 reads as 2 digits, so setting 2 leaves it at
    // 150.
    if (precision == GetPrecision()) return;
    if (style == FractionStyle::Decimal) precision = GetPowerOfTen(std::min(precision, MostDigits));
    // Writes D for both styles, whatever the name says. The limit keeps a large denominator from
    // turning negative in the signed entry.
    Sixteenths.Write(*unit_, std::int32_t(std::min(precision, 0x7FFFFFFFu)));
}

bool CMeasureUnit::GetForceDigits() const
{
    return ForceDigits.Get(&*unit_);
}

void CMeasureUnit::SetForceDigits(bool force)
{
    ForceDigits.Set(*unit_, force);
}

std::u16string CMeasureUnit::GetDecimalSeparator() const
{
    return DecimalSeparator.Get(&*unit_).value_or(u".");
}

void CMeasureUnit::SetDecimalSeparator(std::optional<std::u16string_view> text)
{
    // A text that is in force already isn't written, so setting "." on a unit without RD adds no
    // entry.
    if (text != GetDecimalSeparator()) DecimalSeparator.Write(*unit_, text);
}

std::u16string CMeasureUnit::GetThousandsSeparator() const
{
    return ThousandsSeparator.Get(&*unit_).value_or(u",");
}

void CMeasureUnit::SetThousandsSeparator(std::optional<std::u16string_view> text)
{
    if (text != GetThousandsSeparator()) ThousandsSeparator.Write(*unit_, text);
}

std::u16string CMeasureUnit::GetLabelPrefix() const
{
    return LabelPrefix.Get(&*unit_).value_or(u" ");
}

void CMeasureUnit::SetLabelPrefix(std::optional<std::u16string_view> text)
{
    LabelPrefix.Write(*unit_, text);
}

std::u16string CMeasureUnit::GetLabelSuffix() const
{
    return LabelSuffix.Get(&*unit_).value_or(u" ");
}

void CMeasureUnit::SetLabelSuffix(std::optional<std::u16string_view> text)
{
    LabelSuffix.Write(*unit_, text);
}

std::uint32_t CMeasureFormatter::GetCount() const
{
    const IArray* units = measure_->GetArray(key_);
    return units ? units->GetCount() : 0;
}

ISmartPtr<IMeasureUnit> CMeasureFormatter::GetUnit(std::uint32_t index)
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    IDictionary* unit = GetOwn<IDictionary>(*GetOwn<IArray>(*measure_, key_), index);
    return unit ? MakeRef<CMeasureUnit>(unit) : nullptr;
}

ISmartPtr<IMeasureUnit> CMeasureFormatter::AddUnit(double factor, std::u16string_view label)
{
    CObjectStorage& storage = measure_->GetFactory();
    IDictionary* dictionary = storage.MakeDictionary();
    auto unit = MakeRef<CMeasureUnit>(dictionary);
    // The unit is filled before it joins the array: if a setter throws, the chain is as it was.
    unit->SetLabel(label);
    unit->SetFactor(factor);
    NoteOwnPart(*dictionary);
    EnsureOwnArray(*measure_, key_).Add(storage.MakeReference(dictionary));
    return unit;
}

// The factors of the units that stay are not recalculated. Once the feet are gone from feet and
// inches, the 12 of the inches counts per unit of the page.
void CMeasureFormatter::RemoveUnit(std::uint32_t index)
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    GetOwn<IArray>(*measure_, key_)->Remove(index);
}

/// As near to it as the unit can show.
static double RoundToUnit(const IMeasureUnit& unit, double value)
{
    const auto round = [](double number, std::uint32_t digits) {
        return ParseNumber<double>(FormatRounded(number, int(digits))).value_or(0);
    };
    const std::uint32_t precision = unit.GetPrecision();
    switch (unit.GetFractionStyle()) {
    case FractionStyle::Decimal: return round(value, precision);
    // With sixteenths 2.3 is 36.8 parts, rounded to 37, which gives 2.3125.
    case FractionStyle::Fraction: return round(value * precision, 0) / precision;
    case FractionStyle::Round: return round(value, 0);
    // What was computed may lie a little below the whole number that it stands for.
    case FractionStyle::Truncate: return std::floor(round(value, MostDigits));
    }
    return value;
}

static std::u16string Shorten(std::u16string text)
{
    return text.substr(0, Limits::UnitText);
}

// Separators go in from the right, so 1234567 becomes "1,234,567" and 999 stays. A minus would be
// counted as a digit.
static std::u16string FormatWhole(const IMeasureUnit& unit, double value)
{
    const std::u16string separator = Shorten(unit.GetThousandsSeparator());
    std::u16string text = FromUtf8(FormatFixed(value, 0));
    for (std::size_t place = text.size(); place > 3;) text.insert(place -= 3, separator);
    return text;
}

static std::u16string FormatDecimal(const IMeasureUnit& unit, double value)
{
    const std::uint32_t precision = unit.GetPrecision();
    const std::string text = FormatFixed(value, int(precision));
    std::string digits = precision ? text.substr(text.size() - precision) : "";
    // Without forced digits 0.50 ends as ".5", and 12.00 loses both zeros and with them the
    // separator.
    if (!unit.GetForceDigits())
        while (digits.ends_with('0')) digits.pop_back();
    // ".5", but "0".
    std::u16string result = value > 0 && value < 1 ? u"" : FormatWhole(unit, std::floor(value));
    if (!digits.empty()) result += Shorten(unit.GetDecimalSeparator()) + FromUtf8(digits);
    return result;
}

static std::u16string FormatFraction(const IMeasureUnit& unit, double value)
{
    // With 16 parts 2.3125 has a rest of 5 and becomes "2 5/16". Fractions aren't reduced: 0.5 is
    // "8/16". A value that wasn't rounded before could give "16/16".
    const double parts = unit.GetPrecision(), whole = std::floor(value), rest = std::round((value - whole) * parts);
    if (rest == 0) return FormatWhole(unit, whole);
    const std::string fraction = FormatFixed(rest, 0) + '/' + FormatFixed(parts, 0);
    return (whole > 0 ? FormatWhole(unit, whole) + u" " : u"") + FromUtf8(fraction);
}

static std::u16string FormatLastUnit(const IMeasureUnit& unit, double value)
{
    switch (unit.GetFractionStyle()) {
    case FractionStyle::Decimal: return FormatDecimal(unit, value);
    case FractionStyle::Fraction: return FormatFraction(unit, value);
    default: return FormatWhole(unit, value);
    }
}

/// What the file has instead of units is passed over, and so are units behind the first one that are no part of it.
static std::vector<ISmartPtr<IMeasureUnit>> GetUnits(IMeasureFormatter& chain)
{
    std::vector<ISmartPtr<IMeasureUnit>> units;
    for (std::uint32_t index = 0; index < chain.GetCount() && units.size() < Limits::UnitsOfQuantity; ++index) {
        ISmartPtr<IMeasureUnit> unit = chain.GetUnit(index);
        // The first factor only multiplies, but FormatMeasured divides by the later ones, so zero
        // must not get in there.
        if (unit && (units.empty() || unit->GetFactor() > 0)) units.push_back(std::move(unit));
    }
    return units;
}

std::u16string FormatMeasured(IMeasureFormatter& chain, double value, bool is_converted)
{
    const std::vector<ISmartPtr<IMeasureUnit>> units = GetUnits(chain);
    if (units.empty()) ThrowError(Error::OutOfRange);
    const IMeasureUnit& last = *units.back();
    // The first factor leads from the page to the first unit, so a converted value skips it.
    if (!is_converted) value *= units[0]->GetFactor();
    // How many of the last unit make one of the first.
    double parts = 1;
    for (std::size_t index = 1; index < units.size(); ++index) parts *= units[index]->GetFactor();
    // Tests the product, since finite values and factors can still overflow together.
    if (!std::isfinite(value * parts)) ThrowError(Error::InvalidParam);

    // Rounded before it is split: else 5.999 ft would be 5 ft 12 in.
    double rest = RoundToUnit(last, std::fabs(value) * parts);
    // Decided after rounding, so that a tiny negative value that is written as 0 gets no minus.
    std::u16string text = value < 0 && rest > 0 ? u"-" : u"";
    const auto add = [&](const IMeasureUnit& unit, const std::u16string& number) {
        text += number + Shorten(unit.GetLabelPrefix()) + Shorten(unit.GetLabel().value_or(u"")) +
                Shorten(unit.GetLabelSuffix());
    };
    // 5.5 ft in feet and inches starts with a rest of 66 and parts of 12: 5 ft are taken off, and
    // 6 remain for the last unit. A single unit skips this loop.
    for (std::size_t index = 0; index + 1 < units.size(); ++index) {
        // The small addition catches quotients just below a whole number. The rest may then fall a
        // little below 0, which the next step stops.
        const double whole = std::floor(rest / parts + 1e-9);
        rest = std::max(rest - whole * parts, 0.0);
        parts /= units[index + 1]->GetFactor();
        add(*units[index], FormatWhole(*units[index], whole));
    }
    // Rounded again because the subtractions can leave 5.9999999999 for 6: FormatDecimal would
    // take 5 from the floor, but its digits from "6.00".
    add(last, FormatLastUnit(last, RoundToUnit(last, rest)));
    return text;
}

} // namespace QV::PDF
