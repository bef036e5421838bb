#include "pdf/forms/pictures/Formatter.h"

#include "pdf/forms/pictures/DatePictures.h"
#include "pdf/forms/pictures/NumberPictures.h"
#include "pdf/forms/pictures/TextPictures.h"

namespace QV::PDF {

template<class Function, class Value>
auto CFormatter::Run(Function function, const Value& value, std::u16string_view picture,
                     std::u16string_view locale) const
{
    const CLocaleGuard guard(*locale_);
    if (!locale.empty()) locale_->SelectLocale(locale);
    return function(value, picture, *locale_);
}

std::optional<std::u16string> CFormatter::FormatText(std::u16string_view text, std::u16string_view picture,
                                                     std::u16string_view locale) const
{
    return Run(FormatTextPicture, text, picture, locale);
}

std::optional<std::u16string> CFormatter::FormatNumber(std::optional<double> number, std::u16string_view picture,
                                                       std::u16string_view locale) const
{
    return Run(FormatNumberPicture, number, picture, locale);
}

std::optional<std::u16string> CFormatter::FormatDateTime(const std::optional<qv_datetime>& date,
                                                         std::u16string_view picture, std::u16string_view locale) const
{
    return Run(FormatDatePicture, date, picture, locale);
}

std::optional<std::u16string> CFormatter::ParseText(std::u16string_view text, std::u16string_view picture,
                                                    std::u16string_view locale) const
{
    return Run(ReadTextPicture, text, picture, locale);
}

std::optional<std::u16string> CFormatter::ParseNumber(std::u16string_view text, std::u16string_view picture,
                                                      std::u16string_view locale) const
{
    return Run(ReadNumberPicture, text, picture, locale);
}

std::optional<qv_datetime> CFormatter::ParseDateTime(std::u16string_view text, std::u16string_view picture,
                                                     std::u16string_view locale) const
{
    return Run(ReadDatePicture, text, picture, locale);
}

} // namespace QV::PDF
