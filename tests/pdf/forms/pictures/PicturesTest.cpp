// Values are shown as the pictures of real forms say, and what is shown or typed is read again.
#include "pdf/forms/pictures/Formatter.h"

#include "base/Unicode.h"
#include "pdf/forms/pictures/FormLocale.h"
#include "pdf/forms/pictures/TextPictures.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Two languages: the Dutch one has the patterns that forms in the field have, the other one takes turns.
const char LocaleSet[] = R"(<localeSet xmlns="http://www.xfa.org/schema/xfa-locale-set/2.7/">
<locale name="nl_NL"><calendarSymbols name="gregorian">
<monthNames abbr="1"><month>jan</month> <month>feb</month><month>mrt</month></monthNames>
<monthNames><month>januari</month><month>februari</month><month>maart</month></monthNames>
<dayNames><day>zondag</day><day>maandag</day><day>dinsdag</day></dayNames>
<meridiemNames><meridiem>AM</meridiem><meridiem>PM</meridiem></meridiemNames></calendarSymbols>
<datePatterns><datePattern name="med">D-MMM-YYYY</datePattern><datePattern name="short">D-M-YY</datePattern></datePatterns>
<timePatterns><timePattern name="short">H:MM</timePattern><timePattern name="full">H:MM:SS' uur'</timePattern></timePatterns>
<numberPatterns><numberPattern name="numeric">z,zz9.zzz</numberPattern>
<numberPattern name="currency">$ z,zz9.99s</numberPattern><numberPattern name="percent">z,zz9%</numberPattern></numberPatterns>
<numberSymbols><numberSymbol name="decimal">,</numberSymbol><numberSymbol name="grouping">.</numberSymbol>
<numberSymbol name="percent">%</numberSymbol><numberSymbol name="minus">-</numberSymbol></numberSymbols>
<currencySymbols><currencySymbol name="symbol">€</currencySymbol><currencySymbol name="isoname">EUR</currencySymbol></currencySymbols>
</locale>
<locale name="en_US"><calendarSymbols><monthNames><month>červen</month><month>červenec</month></monthNames></calendarSymbols>
<numberPatterns><numberPattern name="numeric">z,zz9.zzz</numberPattern>
<numberPattern name="currency">$z,zz9.99|($z,zz9.99)</numberPattern></numberPatterns>
<numberSymbols><numberSymbol name="decimal">.</numberSymbol><numberSymbol name="grouping">,</numberSymbol>
<numberSymbol name="percent">%</numberSymbol><numberSymbol name="minus">-</numberSymbol></numberSymbols>
<currencySymbols><currencySymbol name="symbol">$</currencySymbol></currencySymbols></locale></localeSet>)";

// The helpers return # where the formatter has no result, so an empty string in a table is a real
// answer. Pictures that name no language use nl_NL, the first locale of the set.
class Pictures : public testing::Test {
protected:
    Pictures()
    {
        document->LoadFromMemory(LocaleSet, sizeof LocaleSet - 1);
        locale = MakeRef<CFormLocale>(*document->GetRoot());
    }
    std::string FormatNumber(std::optional<double> number, std::u16string_view picture)
    {
        return ToUtf8(CFormatter(locale).FormatNumber(number, picture).value_or(u"#"));
    }
    std::string ParseNumber(std::u16string_view text, std::u16string_view picture)
    {
        return ToUtf8(CFormatter(locale).ParseNumber(text, picture).value_or(u"#"));
    }
    std::string FormatDate(const std::optional<qv_datetime>& date, std::u16string_view picture)
    {
        return ToUtf8(CFormatter(locale).FormatDateTime(date, picture).value_or(u"#"));
    }
    std::string ParseDate(std::u16string_view text, std::u16string_view picture)
    {
        const std::optional<qv_datetime> date = CFormatter(locale).ParseDateTime(text, picture);
        if (!date) return "#";
        char buffer[64];
        std::snprintf(buffer, sizeof buffer, "%d-%d-%d %d:%d:%d", date->year, date->month, date->day, date->hour,
                      date->minute, date->second);
        return buffer;
    }
    std::string FormatText(std::u16string_view text, std::u16string_view picture)
    {
        return ToUtf8(CFormatter(locale).FormatText(text, picture).value_or(u"#"));
    }
    std::string ParseText(std::u16string_view text, std::u16string_view picture)
    {
        return ToUtf8(CFormatter(locale).ParseText(text, picture).value_or(u"#"));
    }

    // Declared before the locale and so destroyed after it, as the locale is made from the root of
    // this XML.
    XML::DocumentPtr document = MakeRef<XML::Document>();
    ISmartPtr<OS::ILocale> locale;
};

} // namespace

TEST_F(Pictures, NumbersOfRealFormsAreShownAndReadAgain)
{
    // The currency pattern ends in s, which puts the minus behind the number. Rounding goes by the
    // decimal digits: 2.675 gives 2,68 although the double is slightly below it. A number that
    // rounds to zero loses its sign, so -0.001 is € 0,00 but stays -0,001 where three decimals are
    // shown. Groups go on beyond the places of the pattern, as in 1.234.567%.
    const struct {
        double value;
        const char *currency, *number, *percent;
    } cases[] = {
        {0, "€ 0,00", "0", "0%"},
        {5, "€ 5,00", "5", "500%"},
        {-5, "€ 5,00-", "-5", "-500%"},
        {0.25, "€ 0,25", "0,25", "25%"},
        {12345.67, "€ 12.345,67", "12.345,67", "1.234.567%"},
        {1e6, "€ 1.000.000,00", "1.000.000", "100.000.000%"},
        {2.675, "€ 2,68", "2,675", "268%"},
        {-0.001, "€ 0,00", "-0,001", "0%"},
    };
    for (const auto& row : cases) {
        const std::pair<const char16_t*, const char*> shown[] = {
            {u"num.currency{}", row.currency}, {u"num.decimal{}", row.number}, {u"num.percent{}", row.percent}};
        for (const auto& [picture, text] : shown) {
            EXPECT_EQ(FormatNumber(row.value, picture), text);
            const std::string read = ParseNumber(FromUtf8(text), picture);
            // The text is compared and not the value, since digits may be gone: 2.675 is shown as
            // € 2,68, reads as 2.68 and must show the same again.
            EXPECT_EQ(FormatNumber(std::stod(read), picture), text) << read;
        }
    }
    EXPECT_EQ(FormatNumber(-1234.5, u"num.integer{}"), "-1.235");
    // The en_US pattern has a second half after the bar, which serves negative numbers and has
    // brackets in place of a minus.
    EXPECT_EQ(FormatNumber(-1234.5, u"num(en_US).currency{}"), "($1,234.50)");
    EXPECT_EQ(FormatNumber(1234.5, u"num(en_US).currency{}"), "$1,234.50");
    EXPECT_EQ(ParseNumber(u"($1,234.50)", u"num(en_US).currency{}"), "-1234.50");
    // A language named in a picture holds for that picture only and leaves the locale as it was.
    EXPECT_EQ(locale->GetName(), u"nl_NL");
}

TEST_F(Pictures, EachSignOfANumberHasItsMeaning)
{
    // A 9 writes a digit even for a leading zero, z drops it and Z puts a blank there. Without a
    // place for the sign -5 becomes 05. Too many digits make an alternative fail, and the next one
    // after the bar is tried: 1234 fails 999 and fits 9999. With E, 9.999 rounds to 10.00 first
    // and so gives 1,00E+1. An open quote swallows the bar, which is why 'a|9 has no second
    // alternative.
    const struct {
        double value;
        const char16_t* picture;
        const char* text;
    } cases[] = {
        {1234.5, u"zzz,zz9.99", "1.234,50"},
        {123, u"zzz,zz9.99", "123,00"},
        {0, u"zzz9", "0"},
        {-5, u"99", "05"},
        {123, u"99,999", "00123"},
        {123, u"ZZZZ9", "  123"},
        {1234, u"999", "#"},
        {1234, u"999|9999", "1234"},
        {-5, u"S99", "-05"},
        {5, u"S99", " 05"},
        {-5, u"99CR", "05CR"},
        {5, u"99CR", "05 "},
        {5, u"99cr", "05"},
        {5, u"z,zz9.zzz", "5"},
        {0.05, u"z9.zzz", "0,05"},
        {12.3, u"9.99E", "1,23E+1"},
        {5, u"9.99E", "5,00E-0"},
        {0.05, u"9.99E", "5,00E-2"},
        {9.999, u"9.99E", "1,00E+1"},
        {1e300, u"9.99E", "1,00E+300"},
        {0, u"zero{'-'}|num{z9}", "-"},
        {1234, u"'it''s 'num{$$ zzz9}", "it's EUR 1234"},
        {1, u"numeric{9}", "#"},
        {1, u"num{9", "#"},
        {1, u"'a|9", "#"},
        {1, u"text.short{9}|9", "1"},
    };
    for (const auto& row : cases) EXPECT_EQ(FormatNumber(row.value, row.picture), row.text) << ToUtf8(row.picture);
    // No value is not the same as zero: it shows nothing, unless a null part says what to show.
    EXPECT_EQ(FormatNumber({}, u"num{z,zz9.99}"), "");
    EXPECT_EQ(FormatNumber({}, u"num{z9}|null{'none'}"), "none");
}

TEST_F(Pictures, TypedNumbersAreReadAsPeopleWriteThem)
{
    // The result has a decimal point whatever the language and keeps the digits as typed, so 12
    // gives 12. with nothing behind the point. Quoted text may be missing from the input, but the
    // currency sign may not: 5 fails with $9. The v marks a decimal point that isn't typed, which
    // makes 12.34 of 1234. Text that matches a null part reads as an empty string.
    const struct {
        const char16_t *text, *picture;
        const char* value;
    } cases[] = {
        {u"(1.234,50)", u"(zzz,zz9.99)", "-1234.50"},
        {u"12", u"999", "12."},
        {u"12345", u"999", "#"},
        {u"1234", u"'EUR 'zzz9", "1234."},
        {u"EUR 1234 ", u"'EUR 'zzz9", "1234."},
        {u"5", u"$9", "#"},
        {u"5", u"$9|9", "5."},
        {u"12", u"null{'none'}|num{zz9}", "12."},
        {u"none", u"null{'none'}|num{zz9}", ""},
        {u"-", u"zero{'-'}|num{zz9}", "0"},
        {u"1234", u"99v99", "12.34"},
        {u"5E+1", u"9.99E", "5.E+1"},
        {u"5%", u"zz9%", "0.05"},
        {u"abc", u"zz9", "#"},
    };
    for (const auto& row : cases) EXPECT_EQ(ParseNumber(row.text, row.picture), row.value) << ToUtf8(row.picture);
}

TEST_F(Pictures, DatesAreShownAndReadAgain)
{
    const qv_datetime date(2024, 3, 5, 14, 5, 9);
    // The last column has what can be recovered from the text, with 0 for the rest. Day of the
    // year and week aren't turned into a date: 5 March 2024 is day 31 + 29 + 5 = 65 in week 10,
    // yet reading that back leaves 0-0-0.
    const struct {
        const char16_t* picture;
        const char *text, *read;
    } cases[] = {
        {u"YYYY-MM-DD", "2024-03-05", "2024-3-5 0:0:0"},
        {u"D-M-YY", "5-3-24", "2024-3-5 0:0:0"},
        {u"date.short{}", "5-3-24", "2024-3-5 0:0:0"},
        {u"date.default{}", "5-mrt-2024", "2024-3-5 0:0:0"},
        {u"date{EEEE D MMMM YYYY}", "dinsdag 5 maart 2024", "2024-3-5 0:0:0"},
        {u"date{JJ} date{JJJ} date{WW}", "65 065 10", "0-0-0 0:0:0"},
        {u"time.full{}", "14:05:09 uur", "0-0-0 14:5:9"},
        {u"time{hh:MM:SS A}", "02:05:09 PM", "0-0-0 14:5:9"},
        {u"date{DD.MM.YYYY} time{KK:MM}", "05.03.2024 14:05", "2024-3-5 14:5:0"},
        {u"D|time{H}", "5", "0-0-5 0:0:0"},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(FormatDate(date, row.picture), row.text);
        EXPECT_EQ(ParseDate(FromUtf8(row.text), row.picture), row.read) << row.text;
    }
    EXPECT_EQ(FormatDate(qv_datetime(2024, 1, 1), u"date{JJJ WW}"), "001 01");
    EXPECT_EQ(FormatDate(qv_datetime(2024, 1, 1, 0, 30), u"time{h:MM} time{K:MM}"), "12:30 24:30");
    EXPECT_EQ(FormatDate(qv_datetime(), u"zero{'none'}|YYYY-MM-DD"), "none");
    // An empty date shows nothing, but an empty time is midnight, which is a real time: it shows
    // 00:00 and doesn't go on to the null part. A time shows nothing when the value itself is
    // missing.
    EXPECT_EQ(FormatDate(qv_datetime(), u"YYYY-MM-DD|D"), "");
    EXPECT_EQ(FormatDate(qv_datetime(), u"time{HH:MM}"), "00:00");
    EXPECT_EQ(FormatDate(qv_datetime(), u"time{HH:MM}|null{'none'}"), "00:00");
    EXPECT_EQ(FormatDate({}, u"time{HH:MM}"), "");
}

TEST_F(Pictures, TypedDatesAreReadAsPeopleWriteThem)
{
    // D-M-YY accepts another separator and a year of four digits, but YYYY-MM-DD insists on two
    // digits for the month. A short year can fall in either century: 45 is 1945, while 24 is 2024.
    // The name červen is the start of červenec, so the longer one has to win to give month 2.
    // Empty input is an empty date and no error.
    const struct {
        const char16_t *text, *picture;
        const char* read;
    } cases[] = {
        {u"5-3-2024", u"D-M-YY", "2024-3-5 0:0:0"},
        {u"05/03/45", u"D-M-YY", "1945-3-5 0:0:0"},
        {u"5-3-2024x", u"D-M-YY", "#"},
        {u"2024-3-05", u"YYYY-MM-DD", "#"},
        {u"31-2-2024", u"D-M-YY", "#"},
        {u"0-2-2024", u"D-M-YY", "#"},
        {u"24/03", u"YY/MM", "2024-3-0 0:0:0"},
        {u"12:30 AM", u"time{h:MM A}", "0-0-0 0:30:0"},
        {u"25:00", u"time{H:MM}", "#"},
        {u"červenec", u"date(en_US){MMMM}", "0-2-0 0:0:0"},
        {u"", u"D-M-YY", "0-0-0 0:0:0"},
    };
    for (const auto& row : cases) EXPECT_EQ(ParseDate(row.text, row.picture), row.read) << ToUtf8(row.text);
}

TEST_F(Pictures, TextsAreShownAndReadAgain)
{
    // The text must fill the picture exactly: XXX takes neither two nor four characters.
    // Separators, and the blank shown for a ?, are added for display and taken out when read, so
    // 1234 AB comes back as 1234AB.
    const struct {
        const char16_t *text, *picture;
        const char* shown;
    } cases[] = {
        {u"123456789", u"999-99-9999", "123-45-6789"},
        {u"abc", u"text{999}|text{AAA}", "abc"},
        {u"ab", u"XXX", "#"},
        {u"abcd", u"XXX", "#"},
        {u"abc", u"", "abc"},
        {u"É7", u"text{OO}", "É7"},
        {u"é", u"text{O}", "#"},
        {u"1234AB", u"text{9999?AA}", "1234 AB"},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(FormatText(row.text, row.picture), row.shown);
        if (row.shown[0] == '#' || !*row.picture) continue;
        EXPECT_EQ(ParseText(FromUtf8(row.shown), row.picture), ToUtf8(row.text));
    }
    EXPECT_EQ(FormatText(u"0", u"zero{'none'}|9"), "none");
    EXPECT_EQ(ParseText(u"123456789", u"999-99-9999"), "123456789");
    EXPECT_EQ(ParseText(u"123-45-67890", u"999-99-9999"), "#");
}

// What the desktop knows of languages is written in the same notation.
TEST_F(Pictures, LanguagesOfTheDesktopWorkTheSameWay)
{
    const qv_datetime date(2024, 6, 5, 14, 5, 9);
    for (const std::uint32_t language : {1031u, 1036u, 1033u, 1029u, 3082u, 1081u, 1041u}) {
        locale = MakeRef<OS::CSysLocale>(language);
        for (const char16_t* picture : {u"num.currency{}", u"num.decimal{}", u"num.percent{}"}) {
            for (const double value : {0.0, -12345678.5, 0.25}) {
                const std::string text = FormatNumber(value, picture);
                EXPECT_EQ(FormatNumber(std::stod(ParseNumber(FromUtf8(text), picture)), picture), text);
            }
        }
        for (const char16_t* picture : {u"date.full{}", u"date.short{}"}) {
            const std::string text = FormatDate(date, picture);
            EXPECT_EQ(ParseDate(FromUtf8(text), picture), "2024-6-5 0:0:0") << text;
        }
    }
}

TEST_F(Pictures, MasksFollowTheText)
{
    const auto text = CreateMaskedInput(false);
    text->SetPicture(u"text{999-99}", *locale);
    // The hyphen appears once the third digit is there, and open places are underscores. It isn't
    // part of the text, so position 3 in the text is 4 in the display, behind the hyphen, while 3
    // in the display is also 3 in the text.
    EXPECT_EQ(text->GetDisplayText(u"123"), u"123-__");
    EXPECT_EQ(text->TextToDisplay(u"123", 3), 4u);
    EXPECT_EQ(text->DisplayToText(u"123", 3), 3u);
    // The result is the number of characters that fit, counted from the start of the insert: the 2
    // does, and the a ends it before the 4.
    EXPECT_EQ(text->AcceptInsert(u"1", u"2a4", 1), 1u);
    EXPECT_EQ(text->AcceptInsert(u"12345", u"6", 5), 0u);
    EXPECT_FALSE(text->IsComplete(u"1234"));
    EXPECT_TRUE(text->IsComplete(u"12345"));

    const auto number = CreateMaskedInput(true);
    // Without a picture only the form of a number counts, so nothing goes before the minus and a
    // second comma is refused. With zz9% the text is the value itself: 1 is 100%, so 12 would be
    // 1200% and too long, while 0,25 is 25% and a further 5 would need a decimal. With z,zz9 the
    // separator uses up no digit: 1.234 fits and the last 5 is too much.
    const struct {
        const char16_t *picture, *text, *insert;
        std::size_t position, accepted;
    } cases[] = {
        {u"", u"-12,5", u"3", 0, 0},        {u"", u"-12,5", u",", 2, 0},     {u"", u"12", u"-", 0, 1},
        {u"", u"", u"-12,5x", 0, 5},        {u"zz9.99", u"123", u"4", 3, 0}, {u"zz9.99", u"123", u",456", 3, 3},
        {u"zz9.99", u"123,45", u"6", 6, 0}, {u"zz9%", u"1", u"2", 1, 0},     {u"zz9%", u"0", u",255", 1, 3},
        {u"z,zz9", u"", u"1.2345", 0, 5},
    };
    for (const auto& row : cases) {
        number->SetPicture(row.picture, *locale);
        EXPECT_EQ(number->AcceptInsert(row.text, row.insert, row.position), row.accepted) << ToUtf8(row.insert);
    }
    EXPECT_EQ(number->FromStored(u"-1234.50000000"), u"-1234,5");
    EXPECT_EQ(number->ToStored(u"-1.234,5"), u"-1234.5");
    // In nl_NL the point groups thousands, so 12.5 has a group of one digit and isn't read as
    // twelve and a half. The other two have no digit at all.
    for (const char16_t* wrong : {u"12.5", u"-", u","}) EXPECT_EQ(number->ToStored(wrong), std::nullopt);
}

TEST_F(Pictures, HostileOnesEnd)
{
    std::u16string many;
    for (int count = 0; count < 100000; ++count) many += u"num.currency{}";
    EXPECT_EQ(FormatNumber(1, many), "#");
    // The first quote opens, the other 1,000,000 are 500,000 pairs that each stand for one quote,
    // and none is left to close.
    EXPECT_EQ(FormatNumber(1, std::u16string(1000001, u'\'')), "#");
    many.assign(1000000, u'|');
    many.push_back(u'9');
    // This picture is as long as the quotes above and still gives a result: a million empty
    // alternatives are passed over and the last one fits.
    EXPECT_EQ(FormatNumber(1, many), "1");
}
