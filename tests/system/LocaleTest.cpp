#include "system/Locale.h"

#include "TestTools.h"
#include "base/Unicode.h"

using namespace QV;

TEST(Locale, NamesEqualThoseOfTheSystem)
{
    const Tools::CTempFolder folder;
    for (const auto& [id, name] : {std::pair(1031u, "de_DE"), {1036u, "fr_FR"}, {1045u, "pl_PL"}, {1041u, "ja_JP"}}) {
        const ISmartPtr<OS::CSysLocale> locale = MakeRef<OS::CSysLocale>(id);
        for (int month = 1; month <= 12; ++month) {
            const std::string date = "2024-" + std::to_string(month) + "-15";
            ASSERT_TRUE(folder.Run(std::string("LC_ALL=") + name + ".UTF-8 date -d " + date + " '+%OB %A'"));
            const qv_datetime day(2024, month, 15);
            EXPECT_EQ(
                ToUtf8(locale->GetMonthName(month, false) + u" " + locale->GetDayName(day.day_of_week + 1, false)) +
                    "\n",
                folder.output);
        }
    }
}

TEST(Locale, PatternsHoldOnlyLettersOfThePictureEngine)
{
    for (const char* language :
         {"bg", "cs", "da", "de", "el", "en", "es", "et", "fi", "fr", "ga", "he", "hr", "hu", "is", "it", "ja", "ko",
          "lt", "lv", "mk", "mt", "nl", "no", "pl", "pt", "ro", "ru", "sk", "sl", "sv", "tr", "uk", "zh", "lb"}) {
        const ISmartPtr<OS::CSysLocale> locale =
            MakeRef<OS::CSysLocale>(OS::LocaleIdFromLanguage(std::uint32_t(language[0] << 8 | language[1])));
        for (std::uint32_t kind = 0; kind < 5; ++kind) {
            const auto check = [&](std::u16string pattern, std::u16string_view letters) {
                bool quoted = false;
                EXPECT_FALSE(pattern.empty());
                for (const char16_t unit : pattern) {
                    if (unit == u'\'') quoted = !quoted;
                    EXPECT_TRUE(quoted || unit == u'\'' || letters.find(unit) != letters.npos)
                        << language << " " << ToUtf8(pattern);
                }
                EXPECT_FALSE(quoted);
            };
            check(locale->GetDatePattern(kind), u"DMYEG ,./-:");
            check(locale->GetTimePattern(kind), u"hHkKMSA ,./-:");
        }
        EXPECT_EQ(locale->GetNumberPattern(1), u"szzz,zzz,zzz,zzz,zz9.99") << language;
    }
}

TEST(Locale, German)
{
    const ISmartPtr<OS::CSysLocale> locale = MakeRef<OS::CSysLocale>(1031);
    const qv_datetime date(2024, 3, 5);
    EXPECT_EQ(locale->GetDatePattern(0), u"EEEE, D. MMMM YYYY");
    EXPECT_EQ(locale->FormatDate(date, locale->GetDatePattern(0)), u"Dienstag, 5. März 2024");
    EXPECT_EQ(locale->FormatDate(date, u"dddd, d. MMMM yyyy 'um' dd.MM.yy"), u"Dienstag, 5. März 2024 um 05.03.24");
    EXPECT_EQ(locale->FormatDate(date, {}), u"05.03.2024");
    EXPECT_EQ(locale->GetNumberSymbol(0), u",");
    EXPECT_EQ(locale->GetCurrencySymbol(0), u"€");
    EXPECT_EQ(locale->GetCurrencySymbol(3), std::nullopt);
    EXPECT_EQ(locale->GetNumberPattern(0), u"szzz,zzz,zzz,zzz,zz9");
    EXPECT_EQ(locale->GetNumberPattern(2), u"szzz,zzz,zzz,zzz,zz9.99$");
    EXPECT_EQ(locale->GetFirstDayOfWeek(), 2);
}

TEST(Locale, Calendar)
{
    const ISmartPtr<OS::CSysLocale> locale = MakeRef<OS::CSysLocale>(1033);
    EXPECT_EQ(locale->GetDayOfWeekLocal({2024, 1, 1}), 2);
    EXPECT_EQ(locale->GetDayOfYear({2024, 12, 31}), 365);
    // September 2023 begins on a Friday, October on a Sunday.
    EXPECT_EQ(locale->GetWeekOfMonth({2023, 9, 1}), 0);
    EXPECT_EQ(locale->GetWeekOfMonth({2023, 9, 3}), 1);
    EXPECT_EQ(locale->GetWeekOfMonth({2023, 10, 1}), 1);
    EXPECT_EQ(locale->GetWeekOfMonth({2023, 13, 1}), -1);
    EXPECT_EQ(locale->GetCharTypes(u"aא1 \U00010400"), (std::vector<std::uint16_t>{1, 2, 3, 10, 1, 1}));
}
