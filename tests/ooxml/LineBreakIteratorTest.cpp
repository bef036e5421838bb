#include "ooxml/LineBreakIterator.h"

#include "TestTools.h"

using namespace QV;
using OOXML::CLineBreakIterator;

TEST(LineBreakIterator, LinesEndBetweenWords)
{
    // A stroke for each place where a line may end.
    const std::u16string cases[] = {u"ab  |cd",
                                    u"a-|b",
                                    u"a\t|b\n|c",
                                    u"for |1,299.50 |€ |on |24.12.2026 |at |10:30",
                                    u"now |25\u00A0km |far",
                                    u"你|好|吗",
                                    u"die |Straßenbahn-|Haltestelle, |„hier“",
                                    u"a |\U0001F600 |b",
                                    u"x |\xD83D",
                                    u"word"};
    for (const std::u16string& shown : cases) {
        std::u16string text = shown;
        std::erase(text, u'|');
        CLineBreakIterator iterator(text, 100);
        std::u16string found;
        std::uint32_t place = 100;
        while (const auto next = iterator.Following(place)) {
            if (place != 100) found += u'|';
            found += text.substr(place - 100, *next - place);
            EXPECT_EQ(iterator.Preceding(*next), place);
            place = *next;
        }
        EXPECT_EQ(found, shown);
        EXPECT_EQ(place, iterator.Last());
    }
}

TEST(LineBreakIterator, AnswersFromAnyPosition)
{
    CLineBreakIterator iterator(u"ab  cd", 100);
    EXPECT_EQ(iterator.Following(102), 104u);
    EXPECT_EQ(iterator.Preceding(105), 104u);
    EXPECT_EQ(iterator.Preceding(100), std::nullopt);
    iterator.Last();
    EXPECT_EQ(iterator.Previous(), 104u);
    EXPECT_TRUE(iterator.IsBoundary(100) && iterator.IsBoundary(104) && !iterator.IsBoundary(103));
    for (const std::uint32_t outside : {99u, 107u})
        EXPECT_EQ(Tools::CodeOf([&] { iterator.Following(outside); }), Error::OutOfRange);
    EXPECT_EQ(CLineBreakIterator(u"").Following(0), std::nullopt);
}
