// Values of fields as their pictures show them, and back.
#pragma once

#include "system/Locale.h"

namespace QV::PDF {

/// Works in the language that the locale has selected, or in the one named, as far as the locale has it; afterwards the
/// same one is selected as before. All answer nothing for a value that fits no alternative of the picture: then a
/// stored value is shown as it stands, and a typed one is refused.
class CFormatter {
public:
    explicit CFormatter(ISmartPtr<OS::ILocale> locale) : locale_(std::move(locale)) {}

    // Null is an empty text, or no number or date. Without a picture only texts are shown.

    std::optional<std::u16string> FormatText(std::u16string_view text, std::u16string_view picture,
                                             std::u16string_view locale = {}) const;
    std::optional<std::u16string> FormatNumber(std::optional<double> number, std::u16string_view picture,
                                               std::u16string_view locale = {}) const;
    /// A date of zeros is null, too, unless the picture has a time alone.
    std::optional<std::u16string> FormatDateTime(const std::optional<qv_datetime>& date, std::u16string_view picture,
                                                 std::u16string_view locale = {}) const;

    /// What stands in the places of the picture's letters.
    std::optional<std::u16string> ParseText(std::u16string_view text, std::u16string_view picture,
                                            std::u16string_view locale = {}) const;
    /// Such as "-1234.5" or "12."; an empty text for null.
    std::optional<std::u16string> ParseNumber(std::u16string_view text, std::u16string_view picture,
                                              std::u16string_view locale = {}) const;
    /// Zeros for null, and for what the picture doesn't name.
    std::optional<qv_datetime> ParseDateTime(std::u16string_view text, std::u16string_view picture,
                                             std::u16string_view locale = {}) const;

private:
    template<class Function, class Value>
    auto Run(Function function, const Value& value, std::u16string_view picture, std::u16string_view locale) const;

    ISmartPtr<OS::ILocale> locale_;
};

} // namespace QV::PDF
