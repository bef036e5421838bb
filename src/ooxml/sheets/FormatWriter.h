// Numbers, dates and texts as the formats of a workbook have them.
#pragma once

#include "fonts/matching/FontMetrics.h"
#include "ooxml/sheets/FormatCode.h"
#include "system/Locale.h"

#include <map>

namespace QV::OOXML::Excel {

struct SFormattedText {
    std::u16string text;
    /// Where `fill` is repeated until the cell is full.
    std::optional<std::size_t> fill_position{};
    char16_t fill = u' ';
};

/// Room for a text: a font, its size and a width, in points.
struct STextRoom {
    const Graphics::CFontMetrics& font;
    double size;
    double width;
};

/// One for a workbook. It asks for the names and signs of each language once.
class CFormatWriter {
public:
    explicit CFormatWriter(bool counts_from_1904) : counts_from_1904_(counts_from_1904) {}

    /// Code 0x4005 for a date that there isn't.
    SFormattedText WriteNumber(const CNumberFormat& format, double value);
    SFormattedText WriteDate(const SFormatSection& section, const qv_datetime& date) const;
    SFormattedText WriteText(const CNumberFormat& format, std::u16string_view text) const;
    /// As many digits as there is room for; a row of "#" when that is none.
    std::u16string FormatGeneral(double value, const STextRoom& room) const;
    /// The same without any need for room.
    std::u16string FormatGeneral(double value) const;

private:
    struct SNames {
        explicit SNames(std::uint32_t locale);

        std::u16string decimal_separator, group_separator;
        /// By `abbreviated`.
        std::u16string months[2][12], days[2][7];
        std::u16string meridiems[2];
    };

    const SNames& GetNames(std::uint32_t locale) const;
    std::u16string Localize(std::u16string number) const;

    SFormattedText WriteDigits(const SFormatSection& section, double value, bool has_own_sign) const;
    SFormattedText WriteFraction(const SFormatSection& section, double value, bool has_own_sign) const;
    SFormattedText WriteSerial(const SFormatSection& section, double serial) const;
    /// Day, month, year, hour, minute or second.
    static std::u16string WriteDatePart(const SNames& names, const std::vector<SFormatToken>& tokens, std::size_t index,
                                        const qv_datetime& date);
    SFormattedText WriteTime(const SFormatSection& section, const qv_datetime& date, std::int64_t elapsed) const;

    const bool counts_from_1904_;
    /// Of a language each; 0 for that of the user.
    mutable std::map<std::uint32_t, SNames> names_;
};

} // namespace QV::OOXML::Excel
