/*
 * Decodes small images whose pixels can be worked out by hand and compares colours, masks and
 * sizes. Most tests put entries and raw bytes into a CImageFile, decode it and read the bitmap
 * through GetPixels. Others check that equal inline images share one object, that parsed content
 * is shared until its stream changes, and which palette wins for JPEG 2000 data.
 */
#include "pdf/content/images/ImageFile.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/core/objects/StreamData.h"
#include "system/imaging/Jpeg2000.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Pixels as alpha, red, green, blue.
std::vector<std::uint32_t> GetPixels(Drawing::Bitmap& bitmap)
{
    std::vector<std::uint32_t> pixels;
    for (std::int32_t y = 0; y < bitmap.GetSize().height; ++y)
        pixels.insert(pixels.end(), bitmap.GetPixels(y), bitmap.GetPixels(y) + bitmap.GetSize().width);
    return pixels;
}

TEST(Image, SamplesBecomeColours)
{
    using namespace std::string_literals;
    constexpr std::uint32_t white = 0xFFFFFFFF, black = 0xFF000000;
    // The byte 0x40 is 01000000, so three one-bit samples read black, white, black, and Decode[1
    // 0] turns them round. Samples of 16 bits keep their upper byte: 0x12FF gives 0x12. Index 9 in
    // a palette that ends at 1 is cut to 1. With Decode[3 0] the two-bit samples 0 and 1 become
    // the indexes 3 and 2.
    const struct {
        const char* entries;
        std::string data;
        std::vector<std::uint32_t> expected;
    } cases[] = {
        {"/Width 3/Height 1/BitsPerComponent 1/ColorSpace/DeviceGray", "\x40", {black, white, black}},
        {"/Width 3/Height 1/BitsPerComponent 1/ColorSpace/DeviceGray/Decode[1 0]", "\x40", {white, black, white}},
        {"/Width 2/Height 1/BitsPerComponent 4/ColorSpace/DeviceRGB/Decode[1 0 1 0 1 0]",
         "\xF0\x0F\xFF"s,
         {0xFF00FFFF, 0xFF000000}},
        {"/Width 1/Height 1/BitsPerComponent 16/ColorSpace/DeviceRGB", "\x12\xFF\x34\xFF\x56\xFF", {0xFF123456}},
        {"/Width 2/Height 1/BitsPerComponent 8/ColorSpace[/Indexed/DeviceRGB 1<102030405060>]",
         "\x01\x09",
         {0xFF405060, 0xFF405060}},
        {"/Width 2/Height 1/BitsPerComponent 2/ColorSpace[/Indexed/DeviceRGB 3<000000111111222222333333>]/Decode[3 0]",
         "\x10",
         {0xFF333333, 0xFF222222}},
        {"/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB/Mask[1 1 2 3 3 3]",
         "\x01\x02\x03\x01\x04\x03",
         {0, 0xFF010403}},
        // Data that break off, and none at all.
        {"/Width 1/Height 2/BitsPerComponent 8/ColorSpace/DeviceRGB", "\xFF\xFF\xFF\xFF", {white, 0xFFFF0000}},
        {"/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceCMYK", "", {white}},
    };
    // A colour key hides a pixel only if all its components are in range: 1 2 3 is hidden, while 1
    // 4 3 stays because 4 is above 3. Missing data count as zeros: the second RGB pixel has just
    // its red byte, and CMYK without ink is white.
    for (const auto& item : cases)
        EXPECT_EQ(GetPixels(*CImageFile(item.entries, item.data).Decode().colors.bitmap), item.expected)
            << item.entries;
}

TEST(Image, LargeOnesAreAveraged)
{
    std::string rows;
    // The left half holds 100 in the upper rows and 200 in the lower ones, the right half 0. At 2
    // by 2 each pixel averages one even block of 20 by 20, so the values come out exactly.
    for (int y = 0; y < 40; ++y) rows.append(20, char(y < 20 ? 100 : 200)).append(20, '\0');
    CImageFile file("/Width 40/Height 40/BitsPerComponent 8/ColorSpace/DeviceGray", rows);
    EXPECT_EQ(GetPixels(*file.Decode(2, 2).colors.bitmap),
              (std::vector<std::uint32_t>{0xFF646464, 0xFF000000, 0xFFC8C8C8, 0xFF000000}));
    // Whole source pixels are joined, with the ratio rounded down: 40 / 11 gives 3, and 40 rows in
    // threes make 14, the last from a single row. The result may thus be larger than asked for.
    const auto thin = file.Decode(1, 11).colors.bitmap->GetSize();
    EXPECT_EQ(thin.width, 1);
    EXPECT_EQ(thin.height, 14);
    // Half of the pixels of a stencil.
    CImageFile stencil("/Width 16/Height 2/ImageMask true", "\xAA\xAA\xAA\xAA");
    // 0xAA sets every other bit, so the coverage is half of 255, rounded down to 127.
    EXPECT_EQ(GetPixels(*stencil.Decode(1, 1).mask.bitmap)[0] >> 24, 127u);
}

TEST(Image, ImpossibleOnesAreRefusedSoon)
{
    // Bad sizes, an odd depth and data that are no picture all have to end in the same error. The
    // third size is 30000 * 30000 * 3 = 2.7 billion bytes.
    for (const char* entries : {"/Width 0/Height 1", "/Width 1000000/Height 1000000/BitsPerComponent 8",
                                "/Width 30000/Height 30000/BitsPerComponent 8/ColorSpace/DeviceRGB",
                                "/Width 1/Height 1/BitsPerComponent 7/ColorSpace/DeviceGray",
                                "/Width 1/Height 1/Filter/DCTDecode", "/Width 1/Height 1/Filter/JPXDecode"})
        EXPECT_EQ(Tools::CodeOf([&] { CImageFile(entries, "abcdefgh").Decode(); }), Error::InvalidFormat) << entries;
}

TEST(Image, MasksComeAlong)
{
    const std::string mask = "4 0 obj<</Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Length "
                             "2>>stream\n\x10\xFF\nendstream endobj\n";
    CImageFile file("/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/SMask 4 0 R", "a", mask);
    // The mask keeps its own width of 2 although the image has one pixel; it is not brought to the
    // size of the colours.
    const auto pixels = GetPixels(*file.Decode().mask.bitmap);
    EXPECT_EQ(pixels[0] >> 24, 0x10u);
    EXPECT_EQ(pixels[1] >> 24, 0xFFu);
}

TEST(Image, ColoursComeBackFromTheirMatte)
{
    const std::string mask = "4 0 obj<</Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Matte[1 0 0]/Length "
                             "2>>stream\n\x80\xFF\nendstream endobj\n";
    // Half red, half blue; and blue.
    CImageFile file("/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB/SMask 4 0 R",
                    std::string("\x7F\0\x80\0\0\xFF", 6), mask);
    // The colour is matte + (stored - matte) / alpha. For the first pixel red is 255 + (127 - 255)
    // * 255 / 128 = 0 and blue is 128 * 255 / 128 = 255. The second has full alpha and stays as it
    // is. The colours come back opaque, as transparency is left to the mask.
    EXPECT_EQ(GetPixels(*file.Decode().colors.bitmap), (std::vector<std::uint32_t>{0xFF0000FF, 0xFF0000FF}));
}

TEST(Image, EqualInlineImagesShareAnObject)
{
    CImageFile file("/Width 1/Height 1", "", "4 0 obj<</ColorSpace<</CS0[/Indexed/DeviceRGB 0<112233>]>>>>endobj\n");
    IDictionary* resources = As<IDictionary>(ResolveObject(file.GetService().GetObjectStorage().MakeReference(4, 0)));
    // The content stream is gone when this returns, so the image object must not depend on it. The
    // cast needs the inline image to be the first operator.
    const auto get = [&](const std::string& image, IDictionary* from) {
        const PDF::Content::CContentStream content(Tools::MakeStream(image), from);
        return GetImageObject(static_cast<const PDF::Content::Operator_BI&>(*content.GetOperators().at(0)),
                              file.GetService(), from);
    };
    const std::string image = "BI /W 1 /H 1 /BPC 8 /CS /CS0 ID a EI";
    EXPECT_EQ(get(image, resources), get(image, resources));
    EXPECT_NE(get(image, resources), get("BI /W 1 /H 1 /BPC 8 /CS /CS0 ID b EI", resources));
    EXPECT_NE(get(image, resources), get("BI /W 1 /H 1 /BPC 8 /CS /CS0 /I true ID a EI", resources));
    // CS0 gets its meaning from the resources, so the same text without them is a different image.
    EXPECT_NE(get(image, resources), get(image, nullptr));
    const ImageRaster raster = DecodeImage(*get(image, resources), file.GetService(), {}, {0, 0, 1, 1});
    // The byte "a" is 97, far beyond the palette's single entry, and is cut to index 0.
    EXPECT_EQ(GetPixels(*raster.colors.bitmap)[0], 0xFF112233);
}

TEST(Image, SharedContentFollowsEdits)
{
    CImageFile file("/Width 1/Height 1", "q Q");
    IStreamObject& stream = file.GetImage();
    const auto content = PDF::Content::GetSharedContent(stream, nullptr);
    EXPECT_EQ(content->GetOperators().size(), 2u);
    EXPECT_EQ(PDF::Content::GetSharedContent(stream, nullptr), content);
    WriteStreamData(file.GetService(), Tools::MakeStream("q"), &stream);
    // Writing to the stream must retire the shared result, or callers would go on drawing the two
    // old operators.
    EXPECT_EQ(PDF::Content::GetSharedContent(stream, nullptr)->GetOperators().size(), 1u);
}

/// A picture of 8 by 8 pixels with the value 1, which a palette in the file calls green.
static std::string MakeIndexedJpeg2000()
{
    struct CSink final : IByteSink {
        void Write(const void* data, std::size_t count) override
        {
            bytes.append(static_cast<const char*>(data), count);
        }
        std::string bytes;
    } sink;
    const std::string row(8, 1);
    // The callback returns the same row whenever it is asked, so all 8 rows hold the value 1.
    Imaging::WriteJpeg2000(sink, {8, 8, 1, 100}, [&] { return reinterpret_cast<const std::uint8_t*>(row.data()); });
    const auto box = [](const char* type, const std::string& data) {
        const std::size_t size = data.size() + 8;
        return std::string{0, 0, char(size >> 8), char(size)} + type + data;
    };
    const auto bytes = [](std::initializer_list<int> values) { return std::string(values.begin(), values.end()); };
    // Two entries of three columns, 8 bits each: 0 is red and 1 is green.
    const std::string palette = bytes({0, 2, 3, 7, 7, 7, 255, 0, 0, 0, 255, 0});
    // The header declares one channel, and cmap spreads it over the three palette columns. The
    // code stream is cut out from its start marker, which drops any wrapping the writer put before
    // it; without that marker substr would throw.
    return box("jP  ", "\r\n\x87\n") + box("ftyp", "jp2 " + bytes({0, 0, 0, 0}) + "jp2 ") +
           box("jp2h", box("ihdr", bytes({0, 0, 0, 8, 0, 0, 0, 8, 0, 1, 7, 7, 0, 0})) +
                           box("colr", bytes({1, 0, 0, 0, 0, 0, 16})) + box("pclr", palette) +
                           box("cmap", bytes({0, 0, 1, 0, 0, 0, 1, 1, 0, 0, 1, 2}))) +
           box("jp2c", sink.bytes.substr(sink.bytes.find("\xFF\x4F\xFF\x51")));
}

TEST(Image, SpacesOfTheDocumentReplaceThoseOfTheData)
{
    const std::string data = MakeIndexedJpeg2000(), image = "/Width 8/Height 8/Filter/JPXDecode";
    const auto get_color = [&](const std::string& space) {
        // Reads the first pixel of the fifth row and drops its alpha.
        return *CImageFile(image + space, data).Decode(8, 8).colors.bitmap->GetPixels(4) & 0xFFFFFF;
    };
    EXPECT_EQ(get_color(""), 0x00FF00u);
    EXPECT_EQ(get_color("/ColorSpace/DeviceRGB"), 0x00FF00u);
    // An Indexed space wants the bare index, so the file's palette must be skipped: 1 is blue
    // here. DeviceRGB wants three channels, which that palette supplies.
    EXPECT_EQ(get_color("/ColorSpace[/Indexed/DeviceRGB 1<FF00000000FF>]"), 0x0000FFu);
}

TEST(Image, SamplesInPictureFormatsAreRead)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    // Without any colour space, JPEG 2000 data tell their own.
    std::ifstream sample(SHARED_CORPUS "/pdf/issue5475.pdf", std::ios::binary);
    const std::string whole(std::istreambuf_iterator<char>(sample), {});
    // The picture is found by its signature box, whose length is 12, and not by way of the PDF
    // objects.
    const std::size_t start = whole.find(std::string("\0\0\0\x0CjP", 6));
    ASSERT_NE(start, std::string::npos);
    const std::size_t end = whole.find("endstream", start);
    CImageFile file("/Width 512/Height 512/Filter/JPXDecode", std::string_view(whole).substr(start, end - start));
    EXPECT_EQ(file.Decode(512, 512).colors.bitmap->GetSize().width, 512);
    // 512 / 200 rounds down to 2, hence 256 and not 200.
    EXPECT_EQ(file.Decode(200, 200).colors.bitmap->GetSize().width, 256);
}

} // namespace
