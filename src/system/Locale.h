// Names, symbols and patterns of a language, and its calendar.
#pragma once

#include "base/DateTime.h"
#include "base/Geometry.h"
#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::OS {

/// What the formatting of numbers and dates asks of a language. Days of the week are 1 (Sunday) to 7.
///
/// Patterns are pictures of the form engine, in every language with the same letters: "EEEE, D. MMMM YYYY", "HH:MM:SS",
/// and for numbers always "," and ".", which the engine replaces by the signs of the language.
class ILocale : public IRefObject {
public:
    /// False, and nothing changed, when there is none of that name.
    virtual bool SelectLocale(std::u16string_view name) = 0;
    virtual std::u16string GetName() const = 0;
    /// A Windows locale number, such as 1031 for German; 1024 is the user's own.
    virtual void SetLocaleId(std::uint32_t id) = 0;

    /// 0 as in "$", 1 as in "USD", 2 the decimal separator of prices.
    virtual std::optional<std::u16string> GetCurrencySymbol(std::uint32_t kind) const = 0;
    /// 0 decimal separator, 1 grouping separator, 2 per cent, 3 minus, 4 zero.
    virtual std::optional<std::u16string> GetNumberSymbol(std::uint32_t kind) const = 0;
    /// 12 and 0 are December.
    virtual std::u16string GetMonthName(std::uint32_t month, bool abbreviated) const = 0;
    virtual std::u16string GetDayName(std::uint32_t day, bool abbreviated) const = 0;
    virtual std::u16string GetMeridiem(std::uint32_t hour) const = 0;
    virtual std::u16string GetEraName() const = 0;
    /// 0 integer, 1 decimal, 2 currency, 3 per cent.
    virtual std::u16string GetNumberPattern(std::uint32_t kind) const = 0;
    /// 0 and 1 long, 2 to 4 short.
    virtual std::u16string GetDatePattern(std::uint32_t kind) const = 0;
    virtual std::u16string GetTimePattern(std::uint32_t kind) const = 0;
    /// Reads patterns of `GetDatePattern` and those of Windows ("dddd, d MMMM yyyy"). Empty means the short pattern.
    virtual std::u16string FormatDate(const qv_datetime& date, std::u16string_view pattern) const = 0;

    virtual std::int32_t GetDaysInMonth(const qv_datetime& date) const = 0;
    virtual std::int32_t GetFirstDayOfWeek() const = 0;
    /// These three answer -1 for a month that isn't one.
    virtual std::int32_t GetFirstWeekdayOfMonth(const qv_datetime& date) const = 0;
    virtual std::int32_t GetDayOfWeekLocal(const qv_datetime& date) const = 0;
    /// 0 for the first days of a month that begins late in the week.
    virtual std::int32_t GetWeekOfMonth(const qv_datetime& date) const = 0;
    /// 0 for 1 January.
    virtual std::int32_t GetDayOfYear(const qv_datetime& date) const = 0;
    virtual std::u16string GetTimeZoneName() const = 0;
    /// Whether each unit runs to the left or to the right: 1 left to right, 2 right to left, 3 to 11 numbers,
    /// separators and blanks, 0 others.
    virtual std::vector<std::uint16_t> GetCharTypes(std::u16string_view text) const = 0;
};

/// Answers from the data of the desktop. Locales of other sources derive from it.
class CSysLocale : public CRefCounter<ILocale> {
public:
    static constexpr std::uint32_t UserDefault = 1024;

    explicit CSysLocale(std::uint32_t id = UserDefault) { CSysLocale::SetLocaleId(id); }

    /// Such as "de" or "de_DE"; false for a language that the desktop doesn't know.
    bool SelectLocale(std::u16string_view name) override;
    std::u16string GetName() const override;
    void SetLocaleId(std::uint32_t id) override;
    std::optional<std::u16string> GetCurrencySymbol(std::uint32_t kind) const override;
    std::optional<std::u16string> GetNumberSymbol(std::uint32_t kind) const override;
    std::u16string GetMonthName(std::uint32_t month, bool abbreviated) const override;
    std::u16string GetDayName(std::uint32_t day, bool abbreviated) const override;
    /// "Wed", where the abbreviated name is "We", as calendars want it.
    std::u16string GetShortDayName(std::uint32_t day) const;
    std::u16string GetMeridiem(std::uint32_t hour) const override;
    std::u16string GetEraName() const override { return u"AD"; }
    std::u16string GetNumberPattern(std::uint32_t kind) const override;
    std::u16string GetDatePattern(std::uint32_t kind) const override;
    std::u16string GetTimePattern(std::uint32_t kind) const override;
    std::u16string FormatDate(const qv_datetime& date, std::u16string_view pattern) const override;
    std::int32_t GetDaysInMonth(const qv_datetime& date) const override;
    std::int32_t GetFirstDayOfWeek() const override;
    std::int32_t GetFirstWeekdayOfMonth(const qv_datetime& date) const override;
    std::int32_t GetDayOfWeekLocal(const qv_datetime& date) const override;
    std::int32_t GetWeekOfMonth(const qv_datetime& date) const override;
    std::int32_t GetDayOfYear(const qv_datetime& date) const override;
    std::u16string GetTimeZoneName() const override;
    std::vector<std::uint16_t> GetCharTypes(std::u16string_view text) const override;

private:
    /// As ICU calls it, such as "de_DE".
    std::string name_;
};

/// The locale number for a language code such as 0x6465 ("de"); that of the user for others.
std::uint32_t LocaleIdFromLanguage(std::uint32_t language);
/// What letters are written on where the user lives, in inches.
qv_size GetUserPaper();
/// In the user's short form, without seconds.
std::u16string FormatUserDateTime(const qv_datetime& time);

} // namespace QV::OS
