#include "ooxml/layout/NumberingLabeller.h"
#include "ooxml/OfficeFile.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;

namespace {

std::string MakeLevel(int index, const std::string& format, const std::string& text, const std::string& more = "")
{
    return "<w:lvl w:ilvl=\"" + std::to_string(index) + "\"><w:numFmt w:val=\"" + format + "\"/><w:lvlText w:val=\"" +
           text + "\"/>" + more + "</w:lvl>";
}

/// Lists 1, 2 and 4 have these levels; the second one starts anew, the last one only looks different.
std::u16string LabelAll(const std::string& levels, std::initializer_list<std::pair<int, int>> places)
{
    const std::string text = Tools::MakeRoot(
        "w:numbering", "<w:abstractNum w:abstractNumId=\"0\">" + levels +
                           "</w:abstractNum><w:num w:numId=\"1\"><w:abstractNumId w:val=\"0\"/></w:num>"
                           "<w:num w:numId=\"2\"><w:abstractNumId w:val=\"0\"/><w:lvlOverride w:ilvl=\"0\">"
                           "<w:startOverride w:val=\"5\"/></w:lvlOverride><w:lvlOverride w:ilvl=\"4\">" +
                           MakeLevel(4, "upperLetter", "%5)") +
                           "</w:lvlOverride></w:num><w:num w:numId=\"4\"><w:abstractNumId "
                           "w:val=\"0\"/><w:lvlOverride w:ilvl=\"0\">" +
                           MakeLevel(0, "decimal", "%1:", "<w:start w:val=\"1\"/>") + "</w:lvlOverride></w:num>");
    const auto document = MakeRef<XML::Document>();
    document->LoadFromMemory(text.data(), text.size());
    const Word::CNumbering numbering(document->GetRoot());
    CNumberingLabeller labeller(numbering);
    std::u16string labels;
    for (const auto& [list, level] : places) labels += labeller.GetLabel({.num_id = list, .level = level});
    return labels;
}

} // namespace

TEST(NumberingLabeller, DeeperLevelsBeginAnew)
{
    const std::string first = MakeLevel(0, "decimal", "%1.");
    const std::string second = MakeLevel(1, "decimal", "%1.%2");
    EXPECT_EQ(LabelAll(first + second, {{1, 0}, {1, 1}, {1, 1}, {1, 0}, {1, 1}}), u"1. 1.1 1.2 2. 2.1 ");
    EXPECT_EQ(LabelAll(first + MakeLevel(1, "decimal", "%1.%2", "<w:lvlRestart w:val=\"0\"/>"),
                       {{1, 0}, {1, 1}, {1, 1}, {1, 0}, {1, 1}}),
              u"1. 1.1 1.2 2. 2.3 ");
    EXPECT_EQ(LabelAll(first + second, {{1, 1}, {1, 0}}), u"1.1 2. ");
    EXPECT_EQ(LabelAll(first + second, {{1, 0}, {2, 0}, {1, 0}, {1, 7}, {3, 0}, {0, 0}}), u"1. 5. 6. 6.1 ");
    EXPECT_EQ(LabelAll(first, {{1, 0}, {4, 0}, {1, 0}}), u"1. 2: 3. ");
    const std::string last = MakeLevel(0, "decimal", "%1", "<w:start w:val=\"2147483646\"/>");
    EXPECT_EQ(LabelAll(last, {{1, 0}, {1, 0}, {1, 0}}), u"2147483646 2147483647 2147483647 ");
    // A list may define levels of its own.
    EXPECT_EQ(LabelAll(first, {{2, 4}, {2, 4}}), u"A) B) ");
}

TEST(NumberingLabeller, EachNumberHasTheFormatOfItsLevel)
{
    const std::string roman = MakeLevel(0, "upperRoman", "Article %1");
    const std::string letter = MakeLevel(1, "lowerLetter", "%1.%2%9");
    EXPECT_EQ(LabelAll(roman + letter, {{1, 0}, {1, 0}, {1, 1}}), u"Article I Article II II.a ");
    EXPECT_EQ(LabelAll(roman + MakeLevel(1, "lowerLetter", "%1.%2", "<w:isLgl/>"), {{1, 0}, {1, 1}}),
              u"Article I 1.1 ");
    EXPECT_EQ(
        LabelAll(MakeLevel(0, "bullet", "\xEF\x82\xB7", "<w:rPr><w:rFonts w:hAnsi=\"Symbol\"/></w:rPr>"), {{1, 0}}),
        u"\u2022 ");
    EXPECT_EQ(FormatListNumber(28, Word::NumberFormat::LowerLetter), u"bb");
    EXPECT_EQ(FormatListNumber(0, Word::NumberFormat::UpperRoman), u"0");
}
