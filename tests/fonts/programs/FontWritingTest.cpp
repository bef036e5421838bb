// Fonts that we write, as FreeType reads them.
#include "TestTools.h"
#include "fonts/programs/FontFile.h"
#include "fonts/programs/OutlineReferee.h"
#include "fonts/programs/TTFTables.h"

using namespace QV;

namespace {

ISmartPtr<IFontFile> OpenFont(const std::string& path, std::string& data)
{
    std::ifstream file(path, std::ios::binary);
    data = {std::istreambuf_iterator<char>(file), {}};
    return data.empty() ? nullptr : CFontFile::Create(Tools::MakeStream(data));
}

/// Shape and advance of a glyph in the referee's eyes.
std::pair<Referee::Shape, double> Look(const Referee::CFreeTypeFace& face, unsigned glyph)
{
    Referee::CShapeBuilder builder;
    if (!face.Load(glyph)) return {};
    face.Draw(builder);
    return {builder.shape, face.GetAdvance()};
}

TEST(FontWriting, SubsetKeepsGlyphsWidthsAndBearings)
{
    std::string data;
    const auto font = OpenFont("/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf", data);
    if (!font) GTEST_SKIP() << "the font is not installed";
    // Some behind the last of the font's 28,492 full metrics.
    GlyphSet glyphs;
    for (const char16_t character : u"\u4E00\u9F8D\uAC00\u3042") glyphs.insert(font->GetGlyphIndex(character));
    for (const std::uint16_t glyph : {17, 28490, 28493, 49000}) glyphs.insert(glyph);
    const GlyphWidths widths{{17, 0.25}};
    const auto target = CreateMemoryStream();
    const CharacterGlyphs characters{{0xE123, font->GetGlyphIndex(0x3042)}};
    const GlyphNumbers numbers = font->WriteSubset(*target, &glyphs, &widths, &characters);

    const Referee::CFreeTypeFace before(data), after(Tools::ReadAll(*target));
    ASSERT_TRUE(after);
    EXPECT_GT(30'000u, target->GetSize());
    // With what they are composed of.
    EXPECT_GT(20, after->num_glyphs);
    for (const std::uint16_t old_glyph : glyphs) {
        const auto [shape, width] = Look(before, old_glyph);
        const auto [written_shape, written_width] = Look(after, numbers.Get(old_glyph));
        EXPECT_TRUE(shape.IsNear(written_shape, 1e-6)) << old_glyph;
        EXPECT_NEAR(old_glyph == 17 ? 0.25 : width, written_width, 1e-6) << old_glyph;
    }
    EXPECT_EQ(numbers.Get(font->GetGlyphIndex(0x9F8D)), FT_Get_Char_Index(after.Get(), 0x9F8D));
    EXPECT_EQ(numbers.Get(font->GetGlyphIndex(0x3042)), FT_Get_Char_Index(after.Get(), 0xE123));
}

// Every second glyph has the whole table, and that says it is made of all others.
TEST(FontWriting, GlyphsThatShareTheirDataStayBounded)
{
    constexpr std::uint32_t count = 0xFFFF, length = 1 << 18;
    std::vector<std::uint8_t> maxp(32), head(54);
    SetTableValue(maxp, 4, count);
    SetTableValue(head, 18, 1000);
    SetTableValue(head, 50, 1);
    CFontDataWriter loca, glyf;
    for (std::uint32_t glyph = 0; glyph <= count; ++glyph) loca.Put32(glyph % 2 ? length : 0);
    glyf.Put16(0xFFFF);
    glyf.PutZeros(8);
    for (std::uint32_t glyph = 0; glyf.GetSize() + 6 <= length; ++glyph) {
        glyf.Put16(0x20);
        glyf.Put16(glyph);
        glyf.Put16(0);
    }
    glyf.PutZeros(length - glyf.GetSize());
    CTTFTableSet tables;
    tables.Set(MakeTag("maxp"), maxp);
    tables.Set(MakeTag("head"), head);
    tables.Set(MakeTag("loca"), loca.Take());
    tables.Set(MakeTag("glyf"), glyf.Take());
    const auto file = CreateMemoryStream(), target = CreateMemoryStream();
    tables.Write(*file);
    const ISmartPtr<IFontFile> font = CFontFile::Create(file);
    ASSERT_TRUE(font);
    GlyphSet glyphs;
    for (std::uint32_t glyph = 0; glyph < count; ++glyph) glyphs.insert(std::uint16_t(glyph));
    font->WriteSubset(*target, &glyphs, nullptr, nullptr);
    EXPECT_GT(4 * length + 10 * count, target->GetSize());
}

TEST(FontWriting, OtherOutlinesBecomeTrueType)
{
    std::string data;
    if (!OpenFont("/usr/share/fonts/type1/urw-base35/NimbusRoman-Italic.t1", data))
        GTEST_SKIP() << "the font is not installed";
    // The second one's letters are as large as the brackets of mathematics: four lines high.
    for (const double em : {1, 4}) {
        const std::size_t matrix = data.find("0.001", data.find("/FontMatrix"));
        if (em > 1) data[matrix + 4] = data[data.find("0.001", matrix + 1) + 4] = '4';
        const auto font = CFontFile::Create(Tools::MakeStream(data));
        const CharacterGlyphs codes{{'A', font->FindGlyph(0, "A", 'A')}};
        const auto target = CreateMemoryStream();
        font->WriteTrueType(*target, nullptr, &codes);
        const Referee::CFreeTypeFace written(Tools::ReadAll(*target));
        ASSERT_TRUE(written);
        EXPECT_EQ(codes.at('A'), FT_Get_Char_Index(written.Get(), 'A'));
        for (std::uint16_t glyph = 0; glyph < font->GetGlyphCount(); glyph += 7) {
            const auto [shape, width] = Look(written, glyph);
            Referee::CShapeBuilder original;
            font->GetGlyphOutline(glyph, original);
            EXPECT_NEAR(font->GetAdvanceWidth(glyph), width, 0.0001 * em) << glyph;
            if (original.shape.IsEmpty()) continue;
            // Other control points make the same curves.
            EXPECT_NEAR(original.shape.left, shape.left, 0.03 * em) << glyph;
            EXPECT_NEAR(original.shape.top, shape.top, 0.03 * em) << glyph;
        }
    }
}

TEST(FontWriting, CharacterMapsOfAllSizes)
{
    CharacterGlyphs codes;
    for (std::uint32_t code = 0x20; code < 0xFFFE; ++code) codes[char16_t(code)] = std::uint16_t(code * 7 % 60000 + 1);
    std::string data;
    const auto font = OpenFont("/usr/share/fonts/truetype/droid/DroidSansFallbackFull.ttf", data);
    if (!font) GTEST_SKIP() << "the font is not installed";
    const auto target = CreateMemoryStream();
    font->WriteTrueType(*target, nullptr, &codes);
    const auto written = CFontFile::Create(target);
    ASSERT_TRUE(written);
    int wrong = 0;
    for (const auto& [code, glyph] : codes)
        wrong += written->GetGlyphIndex(code) != (glyph < font->GetGlyphCount() ? glyph : 0);
    EXPECT_EQ(0, wrong);
}

TEST(FontWriting, TablesMayBeEmpty)
{
    CTTFTableSet tables;
    tables.Set(MakeTag("glyf"), {});
    tables.Set(MakeTag("maxp"), {0, 0, 0x50, 0, 0, 1});
    const auto target = CreateMemoryStream();
    tables.Write(*target);
    const auto written = CFontFile::Create(target);
    ASSERT_TRUE(written);
    EXPECT_EQ(1, written->GetGlyphCount());
}

} // namespace
