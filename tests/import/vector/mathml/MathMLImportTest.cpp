// Formulas, as they look.
#include "base/Unicode.h"
#include "content/RCHolder.h"
#include "import/vector/mathml/Converter.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Dom.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// The words of a formula with their places: x from the left, y from the top.
struct SWord {
    std::string text;
    // y grows downwards, so a smaller top means higher on the page.
    double left, top, right, bottom;
};

// Takes a formula the whole way: import, a page, a saved file, then the words as another program
// finds them. Each call overwrites out.pdf, so calls that share a folder have to follow one
// another.
std::vector<SWord> Show(const Tools::CTempFolder& folder, const std::string& formula)
{
    CDom document;
    const std::string math = "<math xmlns='http://www.w3.org/1998/Math/MathML'>" + formula + "</math>";
    const ISmartPtr<IXOForm> form = document.GetDocProps().ImportMathMLXml(Tools::MakeStream(math));
    document.GetDocProps().GetPages()->AddPage()->PlaceXObject(*form, {}, false);
    document.SaveToFile(FromUtf8(folder / "out.pdf"), false);
    EXPECT_TRUE(folder.Run("qpdf --check out.pdf")) << folder.output;
    // Turns each word element into "text xMin yMin xMax yMax", the order in which the loop below
    // reads the fields. The dot in <.word> stands for the slash, which would end the pattern of
    // sed.
    EXPECT_TRUE(
        folder.Run("pdftotext -bbox out.pdf - | sed -n 's/.*xMin=\"\\(.*\\)\" yMin=\"\\(.*\\)\" xMax=\"\\(.*\\)\" "
                   "yMax=\"\\(.*\\)\">\\(.*\\)<.word>/\\5 \\1 \\2 \\3 \\4/p'"));
    std::vector<SWord> words;
    std::istringstream lines(folder.output);
    // Reading stops at the first line that doesn't fit. The text is read up to a blank, so it has
    // to be a single word.
    for (SWord word; lines >> word.text >> word.left >> word.top >> word.right >> word.bottom;) words.push_back(word);
    return words;
}

// Returns the first word with this text as a reference into the list, so the list has to outlive
// its use. A missing word is reported here, and the test goes on with zeros for its place.
const SWord& Find(const std::vector<SWord>& words, const char* text)
{
    static const SWord none{};
    const auto found = std::ranges::find(words, text, &SWord::text);
    EXPECT_NE(found, words.end()) << text;
    return found == words.end() ? none : *found;
}

} // namespace

// Only relations between places are compared, because exact coordinates depend on the font. In
// munderover the children are base, lower, upper: n belongs below S and m above it. The last
// formula puts mover inside mo, and the markup must still be laid out instead of being read as
// plain text.
TEST(MathMLImport, PartsStandWhereTheyBelong)
{
    const Tools::CTempFolder folder;
    std::vector<SWord> words = Show(folder, "<mfrac><mi>a</mi><mfrac><mi>b</mi><mi>c</mi></mfrac></mfrac>");
    EXPECT_LT(Find(words, "a").top, Find(words, "b").top);
    EXPECT_LT(Find(words, "b").top, Find(words, "c").top);
    words = Show(folder, "<mtable><mtr><mtd><mn>1</mn></mtd><mtd><mn>2</mn></mtd></mtr>"
                         "<mtr><mtd><mn>3</mn></mtd><mtd><mn>4</mn></mtd></mtr></mtable>");
    EXPECT_LT(Find(words, "1").right, Find(words, "2").left);
    EXPECT_LT(Find(words, "1").top, Find(words, "3").top);
    EXPECT_NEAR(Find(words, "2").left, Find(words, "4").left, 1);
    words = Show(folder, "<munderover><mo>S</mo><mi>n</mi><mi>m</mi></munderover>");
    EXPECT_LT(Find(words, "m").top, Find(words, "S").top);
    EXPECT_GT(Find(words, "n").top, Find(words, "S").top);
    words = Show(folder, "<mo><mover><mo>S</mo><mi>m</mi></mover></mo>");
    EXPECT_LT(Find(words, "m").top, Find(words, "S").top);
}

TEST(MathMLImport, ScriptsMayStandInFront)
{
    const Tools::CTempFolder folder;
    // The base comes first, then pairs of lower and upper scripts, with none for an empty slot;
    // the pairs after mprescripts stand in front. So 6 is the lower and 14 the upper script left
    // of C. The spaces around C keep its scripts far enough away to be extracted as separate
    // words.
    const std::vector<SWord> words =
        Show(folder, "<mmultiscripts><mrow><mspace width='1em'/><mi>C</mi><mspace width='1em'/></mrow><mi>i</mi><none/>"
                     "<mprescripts/><mn>6</mn><mn>14</mn></mmultiscripts>");
    EXPECT_LT(Find(words, "14").right, Find(words, "C").left);
    EXPECT_LT(Find(words, "14").top, Find(words, "6").top);
    EXPECT_LT(Find(words, "C").right, Find(words, "i").left);
}

TEST(MathMLImport, WhatSaysNothingTakesNoRoom)
{
    const Tools::CTempFolder folder;
    // Words are joined without blanks, so the result doesn't depend on where the extraction splits
    // them. Places aren't compared.
    const auto get_text = [&](const char* formula) {
        std::string text;
        for (const SWord& word : Show(folder, formula)) text += word.text;
        return text;
    };
    EXPECT_EQ(get_text("<semantics><mi>x</mi><annotation>tex</annotation></semantics>"), "x");
    // An empty close attribute leaves out the closing fence, while the missing separators
    // attribute means a comma.
    EXPECT_EQ(get_text("<mfenced open='{' close=''><mi>x</mi><mi>y</mi></mfenced>"), "{x,y");
    // The text of an unknown element inside mtext is kept. In the next line the hidden z must not
    // be found as text, and a CDATA part must be read like ordinary characters.
    EXPECT_EQ(get_text("<mtext>x<b>y</b></mtext>"), "xy");
    EXPECT_EQ(get_text("<mphantom><mi>z</mi></mphantom><mi> <![CDATA[x]]> </mi>"), "x");
    CDom document;
    // Space alone gives nothing to show, and that is refused instead of giving an empty form.
    const char* nothing = "<math xmlns='http://www.w3.org/1998/Math/MathML'><mspace width='1em'/></math>";
    EXPECT_EQ(Tools::CodeOf([&] { document.GetDocProps().ImportMathMLXml(Tools::MakeStream(nothing)); }),
              Error::InvalidFormat);
}

TEST(MathMLImport, LengthsHaveUnitsAndNames)
{
    // The cases show what the three numbers do: 10px at 96 to the inch is 10 * 72 / 96 = 7.5
    // points, 2em is 2 * 12, and 2ex is 2 * 6. A bare 2 is a factor, like 200%, and gives 24. A
    // thinmathspace is 3/18 em, so 2.
    const SVG::SMathUnits units{96, 12, 6};
    const std::pair<const char16_t*, double> cases[] = {{u"thinmathspace", 2}, {u"negativethinmathspace", -2},
                                                        {u"200%", 24},         {u"2", 24},
                                                        {u"2em", 24},          {u"2ex", 12},
                                                        {u"10px", 7.5},        {u"2.54cm", 72},
                                                        {u".5in", 36},         {u"3pt", 3}};
    for (const auto& [text, length] : cases)
        EXPECT_NEAR(SVG::ParseMathLength(text, units, 12).value_or(-99), length, 1e-9) << ToUtf8(text);
    // An unknown word gives no value at all, which callers can tell from a length of zero.
    EXPECT_FALSE(SVG::ParseMathLength(u"wide", units, 12));
}
