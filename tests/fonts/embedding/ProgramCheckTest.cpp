#include "fonts/embedding/ProgramCheck.h"
#include "fonts/programs/TTFTables.h"

#include "TestTools.h"

using namespace QV::PDF;

namespace {

/// Six tables of a font with two glyphs; the second is made of the one given.
std::string MakeProgram(char component, char place_format = 0)
{
    const std::string glyph =
        std::string("\xFF\xFF", 2) + std::string(8, '\0') + std::string(3, '\0') + component + std::string(2, '\0');
    const std::string head = std::string(51, '\0') + place_format + std::string(2, '\0');
    const std::string loca("\0\0\0\0\0\x08", 6), maxp("\0\1\0\0\0\2", 6);
    std::string rows = std::string("\0\1\0\0\0\6", 6) + std::string(6, '\0'), data;
    for (const auto& [name, table] : {std::pair{"glyf", glyph},
                                      {"head", head},
                                      {"hhea", std::string(36, '\0')},
                                      {"hmtx", std::string(8, '\0')},
                                      {"loca", loca},
                                      {"maxp", maxp}}) {
        const std::size_t place = 12 + 6 * 16 + data.size();
        rows += name + std::string(4, '\0') + std::string(3, '\0') + char(place) + std::string(3, '\0') +
                char(table.size());
        data += table;
    }
    return rows + data;
}

} // namespace

TEST(ProgramCheck, SeesWhatOthersStumbleOver)
{
    const std::string sound = MakeProgram(0);
    EXPECT_EQ(CheckTrueType(sound), ProgramState::Sound);
    EXPECT_EQ(CheckTrueType(MakeProgram(1)), ProgramState::Endless);
    EXPECT_EQ(CheckTrueType(MakeProgram(0, 2)), ProgramState::Damaged);
    for (const std::size_t length : {0, 5, 40, 150})
        EXPECT_EQ(CheckTrueType(sound.substr(0, length)), ProgramState::Damaged);
    std::string lost = sound;
    lost[12] = 'x';
    EXPECT_EQ(CheckTrueType(lost), ProgramState::Damaged);

    EXPECT_TRUE(IsSoundType1("%!\n/FontName /Mono def\ncurrentfile eexec"));
    EXPECT_FALSE(IsSoundType1("%!\n/FontName /Mono[wide]Regular def\ncurrentfile eexec"));
    EXPECT_TRUE(IsSoundUnicodeMap("/CMapName /Adobe-Identity-UCS def"));
    EXPECT_FALSE(IsSoundUnicodeMap("/CMapName /Adobe-Identity-UC> def"));
    EXPECT_TRUE(IsSoundUnicodeMap("2 beginbfchar <01> <0041> <02> <0042> endbfchar"
                                  " 1 beginbfrange <03> <04> [<0043> <0044>] endbfrange"));
    EXPECT_TRUE(IsSoundUnicodeMap("1 beginbfrange <01a0> <01FF> <0041> endbfrange"));
    EXPECT_FALSE(IsSoundUnicodeMap("1 beginbfrange <01F0> <0206> <0041> endbfrange"));
    EXPECT_FALSE(IsSoundUnicodeMap("10 beginbfchar\n<01> <0041>\n<02> <0042>\nendbfchar"));
}

// Every second glyph has the whole table, and that says it is made of many others.
TEST(ProgramCheck, GlyphsThatShareTheirDataStayBounded)
{
    using namespace QV;
    constexpr std::uint32_t count = 0xFFFF, length = 1 << 18;
    std::vector<std::uint8_t> maxp(32), head(54), hhea(36);
    SetTableValue(maxp, 4, count);
    SetTableValue(head, 50, 1);
    CFontDataWriter loca, glyf;
    for (std::uint32_t glyph = 0; glyph <= count; ++glyph) loca.Put32(glyph % 2 ? length : 0);
    glyf.Put16(0xFFFF);
    glyf.PutZeros(8);
    for (std::uint32_t part = 0; glyf.GetSize() + 6 <= length; ++part) {
        glyf.Put16(0x20);
        glyf.Put16(2 * part + 1);
        glyf.Put16(0);
    }
    glyf.PutZeros(length - glyf.GetSize());
    CTTFTableSet tables;
    tables.Set(MakeTag("maxp"), maxp);
    tables.Set(MakeTag("head"), head);
    tables.Set(MakeTag("hhea"), hhea);
    tables.Set(MakeTag("hmtx"), std::vector<std::uint8_t>(2 * count));
    tables.Set(MakeTag("loca"), loca.Take());
    tables.Set(MakeTag("glyf"), glyf.Take());
    const StreamPtr file = CreateMemoryStream();
    tables.Write(*file);
    EXPECT_EQ(CheckTrueType(Tools::ReadAll(*file)), ProgramState::Endless);
}
