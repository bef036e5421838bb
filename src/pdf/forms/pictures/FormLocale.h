// The languages that a form brings along.
#pragma once

#include "platform/xml/XmlDocument.h"
#include "system/Locale.h"

namespace QV::PDF {

/// Reads the "localeSet" of a form, whose first language is selected. What calendars are asked beyond names comes from
/// the desktop. Dates are formatted by pictures.
class CFormLocale final : public OS::CSysLocale {
public:
    explicit CFormLocale(const XML::Node& locale_set);

    /// An empty name selects the first one.
    bool SelectLocale(std::u16string_view name) override;
    std::u16string GetName() const override;
    std::optional<std::u16string> GetCurrencySymbol(std::uint32_t kind) const override;
    std::optional<std::u16string> GetNumberSymbol(std::uint32_t kind) const override;
    std::u16string GetMonthName(std::uint32_t month, bool abbreviated) const override;
    std::u16string GetDayName(std::uint32_t day, bool abbreviated) const override;
    std::u16string GetMeridiem(std::uint32_t hour) const override;
    std::u16string GetEraName() const override;
    /// With room for 15 digits and a place for the sign, as desktops have it. Behind a "|" stands the form for negative
    /// numbers when there is one.
    std::u16string GetNumberPattern(std::uint32_t kind) const override;
    std::u16string GetDatePattern(std::uint32_t kind) const override;
    std::u16string GetTimePattern(std::uint32_t kind) const override;
    std::u16string FormatDate(const qv_datetime& date, std::u16string_view pattern) const override;

private:
    /// The text of an element that has this name, in a list of the language.
    std::u16string GetNamed(std::u16string_view list, std::u16string_view element, std::u16string_view name) const;
    std::u16string GetCalendarName(std::u16string_view list, std::u16string_view element, std::uint32_t index,
                                   std::optional<bool> abbreviated = {}) const;

    XML::DocumentPtr document_;
    const XML::Node* locale_set_;
    const XML::Node* locale_ = nullptr;
};

} // namespace QV::PDF
