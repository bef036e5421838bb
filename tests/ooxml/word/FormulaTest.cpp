#include "ooxml/OfficeFile.h"
#include "ooxml/word/Reader.h"

#include "base/Unicode.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;
using namespace QV::OOXML::Word;

namespace {

/// Which way a formula runs, at its beginning and its end.
constexpr std::u16string_view Direction = u"\u200E";

/// Of the first paragraph. What is raised stands behind "'", what is lowered behind ",", each piece for itself.
std::string ReadText(const std::string& paragraph)
{
    const auto package = Tools::MakeWordFile("<w:p>" + paragraph + "</w:p>").Open();
    const auto info = package->GetPackageInfo();
    const CEntity entity = COPCProvider(dynamic_cast<CWordProcessing&>(*info)).GetNextEntity();
    std::string text;
    for (const CInline& item : entity.paragraph->content) {
        if (std::holds_alternative<CBookmarkStart>(item.content)) continue;
        const auto height = item.run ? item.run->vertical_alignment : std::nullopt;
        if (height) text += *height == RunVerticalAlignment::Superscript ? "'" : ",";
        const auto* letters = std::get_if<CPlainText>(&item.content);
        if (!letters) text += "\\";
        if (letters && letters->text != Direction) text += ToUtf8(letters->text);
    }
    return text;
}

std::string Make(const std::string& name, const std::string& content)
{
    return "<m:" + name + ">" + content + "</m:" + name + ">";
}

std::string Letters(const std::string& text)
{
    return Make("r", Make("t", text));
}

std::string Part(const std::string& text)
{
    return Make("e", Letters(text));
}

std::string Fraction(const std::string& above, const std::string& below)
{
    return Make("f", Make("num", Letters(above)) + Make("den", Letters(below)));
}

std::string Power(const std::string& part, const std::string& power)
{
    return Make("sSup", Make("e", part) + Make("sup", power));
}

/// The properties of an element.
std::string Set(const std::string& element, const std::string& name, const std::string& value)
{
    return Make(element + "Pr", "<m:" + name + " m:val=\"" + value + "\"/>");
}

} // namespace

TEST(Formulas, StandInTheLine)
{
    const std::string square = Power(Letters("x"), Letters("2"));
    const std::string limits = Make("sub", Letters("i=0")) + Make("sup", Letters("n"));
    const std::string row = Make("mr", Part("1") + Part("2"));
    const std::string name = Letters("cos");
    const std::string deleted = "<m:ctrlPr><w:del/></m:ctrlPr>";
    const std::pair<std::string, const char*> cases[] = {
        {square + Letters("+1"), "x'2+1"},
        {Make("sSubSup", Part("x") + Make("sub", Letters("i")) + Make("sup", Letters("2"))), "x,i'2"},
        {Power(Letters("e"), Letters("−") + square), "e'−'x'^'2"},
        {Power(Fraction("a", "b"), Letters("2")), "(a/b)'2"},
        // Brackets stand where the line that is gone kept something together.
        {Fraction("a+b", "2a"), "(a+b)/(2a)"},
        {Fraction("2a", "(a+b)"), "2a/(a+b)"},
        {Fraction("dy", "dx"), "dy/dx"},
        {Letters("a÷") + Fraction("1", "2"), "a÷(1/2)"},
        {Letters("2") + Fraction("1", "2") + Letters("m") + Letters("+") + Fraction("a", "b"), "2 1/2 m+a/b"},
        {Make("rad", Set("rad", "degHide", "1") + Make("deg", "") + Part("x+1")), "√(x+1)"},
        {Make("rad", Make("deg", Letters("3")) + Part("x")), "'3√x"},
        {Make("nary", Set("nary", "chr", "∑") + limits + Part("i")), "∑,i=0'n i"},
        {Make("func", Make("fName", Letters("sin\u2061")) + Part("x+1")) + Letters(","), "sin x+1,"},
        {Make("func", Make("fName", Letters("sin")) + Make("e", Make("d", Part("x")))), "sin(x)"},
        {Make("func", Make("fName", Letters("sin")) + Make("e", Fraction("x", "2"))), "sin(x/2)"},
        {Make("acc", Part("x")), "x\u0302"},
        {Make("acc", Set("acc", "chr", "^") + Make("e", Make("sSub", Part("x") + Make("sub", Letters("i"))))),
         "x\u0302,i"},
        // Blanks stand where it kept something apart.
        {Letters("a") + name + Letters("t"), "a cos t"},
        {Letters("a") + Power(name, Letters("2")) + Letters("t"), "a cos'2 t"},
        {Make("nary", limits + Make("e", Fraction("1", "n"))) + Letters("x"), "∫,i=0'n 1/n x"},
        {name + Make("d", Part("t")) + name + Fraction("t", "2"), "cos(t) cos(t/2)"},
        {Make("rad", Part("2")) + Letters("a") + Make("rad", Make("deg", Letters("3")) + Part("b")), "√2 a '3√b"},
        {Make("d", Set("d", "begChr", "[") + Make("e", Make("m", row + row))), "[1 2; 1 2)"},
        {Make("f", Set("f", "type", "noBar") + Make("num", Letters("n")) + Make("den", Letters("k"))), "n; k"},
        {Make("eqArr", Set("eqArr", "maxDist", "1") + Part("x&amp;=2#(1)") + Part("y&amp;=3")), "x=2 (1); y=3"},
        {Make("groupChr", Set("groupChr", "pos", "top") + Part("heat")), "⏟,heat"},
        {Make("r", "<w:br/>") + Letters("x") + "<w:ins>" + Letters("y") + "</w:ins>", "\\xy"},
        // What isn't shown.
        {Make("phant", Set("phant", "show", "0") + Part("x")), ""},
        {Make("d", Make("dPr", deleted) + Make("e", "<w:del>" + Letters("x") + "</w:del>")), ""},
        {Power(Letters("x"), "<w:del>" + Letters("2") + "</w:del><w:ins>" + Letters("3") + "</w:ins>"), "x'3"},
    };
    for (const auto& [formula, text] : cases) {
        EXPECT_EQ(ReadText(Make("oMath", formula)), text) << formula;
        EXPECT_EQ(ReadText(Make("oMathPara", Make("oMath", formula))), text) << formula;
    }
}

TEST(Formulas, KeepTheLooksOfTheirRuns)
{
    const std::string large = Make("r", "<w:rPr><w:sz w:val=\"40\"/></w:rPr>" + Make("t", "a"));
    const auto package = Tools::MakeWordFile("<w:p>" + Make("oMath", Make("rad", Make("e", large))) + "</w:p>").Open();
    const auto info = package->GetPackageInfo();
    const CEntity entity = COPCProvider(dynamic_cast<CWordProcessing&>(*info)).GetNextEntity();
    ASSERT_EQ(entity.paragraph->content.size(), 4u);
    for (const CInline& item : entity.paragraph->content) EXPECT_EQ(item.run->size, 40);
}

TEST(Formulas, KeepApartFromTheNumberInFront)
{
    const std::string half = Make("oMath", Fraction("1", "2"));
    EXPECT_EQ(ReadText("<w:r><w:t>2</w:t></w:r><w:bookmarkStart/>" + half), "2 1/2");
    EXPECT_EQ(ReadText("<w:r><w:t>(</w:t></w:r>" + half), "(1/2");
}
