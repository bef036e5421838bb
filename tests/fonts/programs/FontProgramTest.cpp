// Font programs against FreeType, over installed fonts of every kind.
#include "TestTools.h"
#include "fonts/programs/CharstringParser.h"
#include "fonts/programs/FontFile.h"
#include "fonts/programs/OutlineReferee.h"
#include "fonts/programs/TTFTables.h"
#include "fonts/programs/Type1Font.h"
#include "platform/App.h"

using namespace QV;

namespace {

struct FontCase {
    const char* path;
    FontKind kind;
    int face;
    /// Every n-th glyph: large fonts would take seconds.
    int step;
};

class FontPrograms : public testing::TestWithParam<FontCase> {};

std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST_P(FontPrograms, OutlinesAdvancesAndCodesEqualFreeType)
{
    const FontCase& test = GetParam();
    const std::string data = ReadFile(test.path);
    if (data.empty()) GTEST_SKIP() << test.path << " is not installed";
    FaceChoice choice;
    choice.index = std::uint32_t(test.face);
    const auto font = CFontFile::Create(Tools::MakeStream(data), choice);
    ASSERT_TRUE(font);
    const Referee::CFreeTypeFace referee(data, test.face);
    ASSERT_TRUE(referee);
    EXPECT_EQ(test.kind, font->GetFontKind());
    ASSERT_EQ(referee->num_glyphs, font->GetGlyphCount());

    int faults = 0;
    for (int glyph = 0; glyph < referee->num_glyphs && faults < 5; glyph += test.step) {
        // Type 1 fonts have no glyph order of their own; names are what counts.
        char name[64] = "";
        const bool is_type1 = test.kind == FontKind::Type1;
        if (is_type1) FT_Get_Glyph_Name(referee.Get(), unsigned(glyph), name, sizeof name);
        const std::uint16_t ours = is_type1 ? font->FindGlyph(0, name, 0) : std::uint16_t(glyph);
        ASSERT_TRUE(referee.Load(unsigned(glyph)));
        Referee::CShapeBuilder expected, actual;
        referee.Draw(expected);
        font->GetGlyphOutline(ours, actual);
        const bool is_right = actual.shape.IsNear(expected.shape, 0.003) &&
                              std::fabs(font->GetAdvanceWidth(ours) - referee.GetAdvance()) < 0.0006;
        faults += !is_right;
        EXPECT_TRUE(is_right) << test.path << " glyph " << glyph << " " << name << " advance " << referee.GetAdvance()
                              << " " << font->GetAdvanceWidth(ours) << "\n"
                              << expected.log << "\n"
                              << actual.log;
    }
    if (!font->HasCMap()) return;
    for (char32_t code = 1; code < 0x2FFFF && faults < 5; code += char32_t(test.step)) {
        const bool is_right = FT_Get_Char_Index(referee.Get(), code) == font->GetGlyphIndex(code);
        faults += !is_right;
        EXPECT_TRUE(is_right) << "code " << std::hex << std::uint32_t(code);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Installed, FontPrograms,
    testing::Values(
        FontCase{"/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", FontKind::TrueType, 0, 1},
        FontCase{"/usr/share/fonts/truetype/liberation/LiberationSerif-Italic.ttf", FontKind::TrueType, 0, 1},
        FontCase{"/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf", FontKind::OpenTypeCFF, 0, 1},
        FontCase{"/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc", FontKind::OpenTypeCFF, 2, 40},
        FontCase{"/usr/share/fonts/opentype/ipafont-mincho/ipam.ttf", FontKind::TrueType, 0, 40},
        FontCase{"/usr/share/fonts/type1/urw-base35/Z003-MediumItalic.t1", FontKind::Type1, 0, 1},
        FontCase{"/usr/share/fonts/X11/Type1/qhvr.pfb", FontKind::Type1, 0, 1}),
    [](const auto& info) {
        std::string name = std::filesystem::path(info.param.path).stem();
        std::erase(name, '-');
        return name;
    });

// A font that stands in for another is stretched to the widths of that one, within bounds, and else centred.
TEST(FontSubstitutes, TakeOnWidths)
{
    Type1Options options;
    options.design_weight = 400;
    const CType1Font font(CApp::Instance().GetStdFontStream(u"Sans"), options);
    const std::uint16_t glyph = font.FindGlyph(0, "H", 'H');
    const double own = font.GetAdvanceWidth(glyph);
    const auto draw = [&](double width) {
        Referee::CShapeBuilder builder;
        font.GetGlyphOutline(glyph, builder, width);
        return builder.shape;
    };
    const Referee::Shape plain = draw(own);
    for (const auto& [share, stretch] : {std::pair{0.8, 0.8}, {1.3, 1.3}, {3.0, 1.4}}) {
        const Referee::Shape shape = draw(own * share);
        EXPECT_NEAR(shape.right - shape.left, (plain.right - plain.left) * stretch, 1e-3) << share;
        EXPECT_NEAR(shape.right + shape.left, (plain.right + plain.left) * stretch + own * (share - stretch), 1e-3);
    }
}

std::string Encipher(std::string text, std::uint16_t key)
{
    for (char& byte : text) {
        byte = char(std::uint8_t(byte) ^ key >> 8);
        key = std::uint16_t((std::uint8_t(byte) + key) * 52845 + 22719);
    }
    return text;
}

// What strings and comments say is no code, and the size of a dictionary is a guess.
TEST(Type1Programs, AreReadAsTheirAuthorsMeantThem)
{
    std::string hidden = "0000%" + std::string(300, 'x') +
                         "\ndup /Private 8 dict dup begin /CharStrings known pop\n"
                         "/CharStrings 2 dict dup begin\n";
    for (const char* name : {".notdef", "A", "B", "C"}) {
        // So many hundredths of an em wide.
        const std::string glyph = Encipher({0, 0, 0, 0, char(139), char(139 + name[0]), 13, 14}, 4330);
        hidden += std::string("/") + name + " " + std::to_string(glyph.size()) + " RD " + glyph + " ND\n";
    }
    const auto font = CFontFile::Create(Tools::MakeStream(
        "%!PS-AdobeFont-1.0: Odd\n% currentfile eexec comes later\n"
        "/Notice (Not /FontMatrix [1 0 0 1 0 0], \\) nor /Encoding) def\n/FontMatrix [.01 0 0 .01 0 0] def\n"
        "/Encoding 256 array dup 8#101 /A put dup 16#42 /B put readonly def\ncurrentfile eexec\n" +
        Encipher(hidden + "end end", 55665)));
    ASSERT_TRUE(font);
    EXPECT_EQ(4, font->GetGlyphCount());
    EXPECT_NEAR(.67, font->GetAdvanceWidth(font->FindGlyph(0, "C", 0)), 1e-9);
    std::array<std::string, 256> names;
    ASSERT_TRUE(font->GetBuiltInEncoding(names));
    EXPECT_EQ("AB", names['A'] + names['B']);
}

// Two glyphs with the CIDs 60 and 310, and a count of 4.
TEST(CFFPrograms, TheCharsetAloneKnowsCIDs)
{
    constexpr std::string_view digits =
        "0100040100010101024300010101331d000001871d000001881d000000000c1e1d000000040c221d000000560f1d0000005b111d"
        "0000006f0c251d000000730c2400020101060e41646f62654964656e74697479000000003c01360003010102080e0eef951695060e"
        "ef9f169f060e00000000000101010c1d000000001d0000000012";
    std::string bytes;
    for (std::size_t digit = 0; digit < digits.size(); digit += 2)
        bytes += char(std::stoi(std::string(digits.substr(digit, 2)), nullptr, 16));
    const auto font = CFontFile::Create(Tools::MakeStream(bytes));
    ASSERT_TRUE(font);
    for (const auto& [cid, glyph] : {std::pair{60, 1}, {310, 2}, {1, 0}, {9000, 0}})
        EXPECT_EQ(glyph, font->GetGlyphIndex(char32_t(cid))) << cid;
}

TEST(TrueTypePrograms, GlyphsStandWhereTheirBearingsSay)
{
    const std::string data = ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf");
    if (data.empty()) GTEST_SKIP() << "the font is not installed";
    CTTFTableSet tables;
    std::uint32_t face = 0;
    tables.Parse({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()}, face, {});
    for (std::size_t glyph = 0; glyph < 300; ++glyph) SetTableValue(tables.Edit(MakeTag("hmtx")), 4 * glyph + 2, 500);
    const StreamPtr moved = CreateMemoryStream();
    tables.Write(*moved);
    const Referee::CFreeTypeFace referee(Tools::ReadAll(*moved));
    const auto font = CFontFile::Create(moved);
    // The last one is composed of the first and an accent.
    for (const char16_t character : u"AÄ") {
        const std::uint16_t glyph = font->GetGlyphIndex(character);
        ASSERT_TRUE(referee.Load(glyph));
        Referee::CShapeBuilder expected, actual;
        referee.Draw(expected);
        font->GetGlyphOutline(glyph, actual);
        EXPECT_TRUE(actual.shape.IsNear(expected.shape, 0.003)) << expected.log << "\n" << actual.log;
    }
}

/// A CFF font whose one FD has these charstrings for glyphs 0 and 1, and one local subroutine.
class CSubrs final : public IPSSubrs {
public:
    explicit CSubrs(std::string subr) : subr_(std::move(subr)) {}
    CFontData GetSubr(std::int32_t, bool) const override { return View(subr_); }
    CFontData GetComponent(std::string_view) const override { return View(subr_); }
    static CFontData View(const std::string& bytes)
    {
        return {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()};
    }

private:
    std::string subr_;
};

/// Numbers from -107 to 107 as a charstring has them; operators as negative numbers below -1000.
std::string MakeCharstring(std::initializer_list<int> items)
{
    std::string bytes;
    for (const int item : items) bytes += char(item <= -1000 ? -1000 - item : item + 139);
    return bytes;
}

constexpr int Op(int op)
{
    return -1000 - op;
}

std::string DrawCharstring(CharstringFormat format, std::initializer_list<int> items, const std::string& subr = {})
{
    Referee::CShapeBuilder builder;
    const CSubrs subrs(subr);
    CCharstringParser parser(format, &builder, {}, subrs);
    const std::string charstring = MakeCharstring(items);
    parser.Run(CSubrs::View(charstring));
    return builder.log;
}

TEST(Charstrings, RareOperatorsDrawAsPublished)
{
    using enum CharstringFormat;
    // Four stems by an operator, two more in front of the mask: one byte of mask, which must not be read as an
    // operator.
    EXPECT_EQ("M1000,2000 L3000,2000 ", DrawCharstring(Type2, {1, 2, 3,      4,      5, 6, 7,      8, Op(18), 1,     2,
                                                               3, 4, Op(19), Op(14), 1, 2, Op(21), 2, Op(6),  Op(14)}));
    EXPECT_EQ("M0,0 C30000,20000 C60000,0 ",
              DrawCharstring(Type2, {0, 0, Op(21), 10, 10, 20, 10, 10, 10, 10, Op(12), Op(34), Op(14)}));
    // A flex of Type 1: seven moves become two curves.
    EXPECT_EQ(
        "M0,0 C12000,0 C24000,0 ",
        DrawCharstring(Type1, {0,      Op(22), 0, 1,      Op(12), Op(16), 12, Op(22), 0, 2, Op(12), Op(16), -8, 0,
                               Op(21), 0,      2, Op(12), Op(16), 4,      1,  Op(21), 0, 2, Op(12), Op(16), 4,  -1,
                               Op(21), 0,      2, Op(12), Op(16), 4,      0,  Op(21), 0, 2, Op(12), Op(16), 4,  0,
                               Op(21), 0,      2, Op(12), Op(16), 4,      0,  Op(21), 0, 2, Op(12), Op(16), 50, 24,
                               0,      3,      0, Op(12), Op(16), Op(14)}));
    // The accent stands at side bearing + adx - asb, whatever the accent's own bearing is.
    EXPECT_EQ("M5000,0 M27000,30000 ", DrawCharstring(Type1, {5, 100, Op(13), 3, 20, 30, 65, 66, Op(12), Op(6), Op(14)},
                                                      MakeCharstring({5, 100, Op(13), 0, Op(22), Op(14)})));
}

TEST(Charstrings, CirclesEnd)
{
    // A subroutine that calls itself twice, and a part of a letter that is composed of itself.
    DrawCharstring(CharstringFormat::Type2, {0, Op(10)}, MakeCharstring({0, Op(10), 0, Op(10)}));
    DrawCharstring(CharstringFormat::Type1, {0, 0, 0, 65, 66, Op(12), Op(6)},
                   MakeCharstring({0, 0, 0, 65, 66, Op(12), Op(6)}));
}

} // namespace
