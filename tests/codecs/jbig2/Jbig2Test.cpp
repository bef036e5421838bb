#include "codecs/jbig2/Decoder.h"
#include "pdf/core/Dom.h"
#include "platform/files/FileSystem.h"

#include "TestTools.h"
#include "codecs/Filter.h"

#include <random>

using namespace QV;

namespace {

std::string FromHex(std::string_view digits)
{
    const auto output = CreateMemoryStream();
    Filters::CreateFilter("AHx")->Decode(Tools::MakeStream(digits), *output);
    return Tools::ReadAll(*output);
}

std::string ReadPage(std::string_view data)
{
    Jbig2::CDecoder decoder;
    decoder.Read({reinterpret_cast<const std::uint8_t*>(data.data()), data.size()});
    const Jbig2::CBitmap* page = decoder.GetPage();
    if (!page) return "none";
    std::string pixels;
    for (std::uint32_t y = 0; y < page->GetHeight(); ++y, pixels += '\n')
        for (std::uint32_t x = 0; x < page->GetWidth(); ++x) pixels += page->GetPixel(x, y) ? '#' : '.';
    return pixels;
}

/// A page of 16 × 6 pixels with a region in fax code.
const char* const SmallPage = "00000000 30 00 01 00000013 00000010 00000006 00000000 00000000 00 0000"
                              "00000001 26 00 01 00000022 00000010 00000006 00000000 00000000 00 01"
                              "33758c9aa2e8ba2e8ba5fff16223001001";

TEST(Jbig2, ReadsAPage)
{
    EXPECT_EQ(ReadPage(FromHex(SmallPage)), "........####....\n"
                                            ".......#####....\n"
                                            "................\n"
                                            "#..#..#..#..#..#\n"
                                            "#..#..#..#..#..#\n"
                                            "....############\n");
}

/// The samples show one picture in every way that the format knows.
TEST(Jbig2, AllWaysOfWritingGiveTheSamePicture)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    std::string expected;
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(SHARED_CORPUS "/pdf")) {
        if (!entry.path().filename().string().starts_with("bitmap-")) continue;
        PDF::CDom dom;
        dom.Load(
            OS::CFileSystem::Instance().OpenFile(OS::FromSystemPath(entry.path().string()), OS::OpenMode::Existing));
        PDF::IDictionary* page = dom.GetCatalog()->GetDictionary("Pages")->GetArray("Kids")->GetDictionary(0);
        PDF::IDictionary* images = page->GetDictionary("Resources")->GetDictionary("XObject");
        const std::string picture = Tools::ReadAll(*images->GetStream(images->GetKey(0))->GetDecodedData());
        if (expected.empty()) expected = picture;
        EXPECT_TRUE(picture == expected) << entry.path();
        ++count;
    }
    EXPECT_GT(count, 20);
}

TEST(Jbig2, DamagedDataEndQuietly)
{
    const std::string page = FromHex(SmallPage);
    // Everything behind the sizes, which would only cost time.
    const std::size_t start = page.find(std::string("\x33\x75", 2)) - 2;
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        std::string damaged = page;
        for (int change = 0; change < 3; ++change)
            damaged[start + random() % (damaged.size() - start)] = char(random());
        EXPECT_EQ(Tools::CodeOf([&] { ReadPage(damaged); }), 0u);
    }
    EXPECT_EQ(ReadPage(""), "none");
    std::string huge = page;
    huge.replace(11, 8, "\x7F\xFF\xFF\xFF\x7F\xFF\xFF\xFF");
    EXPECT_EQ(ReadPage(huge), "none");
}

} // namespace
