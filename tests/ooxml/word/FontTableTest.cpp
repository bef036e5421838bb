#include "ooxml/OfficeFile.h"
#include "ooxml/package/PackageParts.h"
#include "ooxml/word/FontTable.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;
using namespace std::string_literals;

TEST(OfficeFonts, EmbeddedOnesAreUndisguised)
{
    std::string font(40, '\0');
    for (std::size_t index = 0; index < font.size(); ++index) font[index] = char(index);
    std::string disguised = font;
    const std::string key = "\x00\x11\x22\x33\x44\x55\x66\x77\x88\x99\xAA\xBB\xCC\xDD\xEE\xFF"s;
    for (std::size_t index = 0; index < 32; ++index) disguised[index] ^= key[15 - index % 16];

    Tools::COfficeFile file = Tools::MakeWordFile("");
    const std::string embedded = " r:id=\"f\" w:fontKey=\"{00112233-4455-6677-8899-AABBCCDDEEFF}\"/>";
    file.AddRelated(
        "t", "fontTable", "fontTable.xml",
        Tools::MakeRoot("w:fonts", "<w:font w:name=\"B\"><w:panose1 w:val=\"020B06\"/><w:family w:val=\"swiss\"/>"
                                   "<w:sig w:usb0=\"E0002AFF\"/><w:embedRegular" +
                                       embedded + "<w:embedBold r:id=\"lost\"/></w:font><w:font w:name=\"A\"/>"));
    file.AddPart("word/fonts/f.odttf", disguised);
    file.Relate("word/fontTable.xml", "f", "font", "fonts/f.odttf");
    const auto info = file.Open()->GetPackageInfo();
    const Word::IFontTable& fonts = QueryInterface<IWordProcessing>(info.Get())->GetFontTable();
    EXPECT_EQ(fonts.GetFontName(0), u"A");
    const Word::CFontDescription& description = *fonts.FindFont(u"B");
    EXPECT_EQ((*description.panose)[2], 6);
    EXPECT_EQ(description.signature[0], 0xE0002AFFu);
    EXPECT_EQ(Tools::ReadAll(*fonts.OpenEmbeddedFont(*description.embed_regular)), font);
    EXPECT_EQ(fonts.OpenEmbeddedFont(*description.embed_bold), nullptr);
}
