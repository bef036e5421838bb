/*
 * Puts pictures into small image streams held in memory, reads them back through CXOImage and
 * compares the results. Pictures go in through SetBitmap or SetImageFile, or stand in the stream
 * from the start; Recompress and ConvertToPDFA then change how the stream stores them. Since
 * formats differ, comparisons go through ReadPixels, which brings a bitmap to BGRA, and
 * GetDistance, which gives the largest difference of a single byte. A limit of 0 demands an exact
 * copy, and higher limits leave room for lossy coding or rounding.
 */
#include "pdf/content/images/XOImage.h"

#include "codecs/images/ColorProfile.h"
#include "pdf/ArchiveMessages.h"
#include "pdf/content/images/ImageFile.h"
#include "pdf/core/document/PDFAContext.h"

using namespace QV;
using namespace QV::PDF;
using namespace QV::Graphics;

namespace {

using Bytes = std::vector<std::uint8_t>;

/// Flat areas, so that pictures that lose something keep most of it.
ISmartPtr<CStreamBitmap> MakePicture(PixelFormat format, std::uint32_t side = 40)
{
    // The left half and the lower right quarter are white, the upper right quarter is black. Pure
    // black and white exist in one-bit, grey, indexed and colour formats alike, so ConvertTo need
    // not lose anything.
    const auto picture = CStreamBitmap::Create(side, side, PixelRGB24);
    for (std::uint32_t y = 0; y < side; ++y)
        for (std::uint32_t x = 0; x < side; ++x)
            for (int channel = 0; channel < 3; ++channel)
                picture->GetRow(y)[3 * x + std::uint32_t(channel)] = x < side / 2 ? 255 : y < side / 2 ? 0 : 255;
    const auto converted = picture->ConvertTo(format);
    return ISmartPtr<CStreamBitmap>(QueryInterface<CStreamBitmap>(converted.Get()));
}

Bytes ReadPixels(IBitmapDataEx& bitmap)
{
    // The cast comes first, so the whole product is computed as size_t.
    Bytes pixels(std::size_t(bitmap.GetWidth()) * bitmap.GetHeight() * 4);
    bitmap.ReadBGRA(0, 0, bitmap.GetWidth(), bitmap.GetHeight(), pixels, nullptr);
    return pixels;
}

int GetDistance(const Bytes& a, const Bytes& b)
{
    // 1000 lies above 255, the largest difference two bytes can have. Bitmaps of unequal size
    // therefore miss every limit used here, and the loop doesn't start, which keeps it from
    // reading past the end of the shorter one.
    int distance = a.size() == b.size() ? 0 : 1000;
    for (std::size_t index = 0; distance < 1000 && index < a.size(); ++index)
        distance = std::max(distance, std::abs(a[index] - b[index]));
    return distance;
}

// Decode[1 0] inverts the samples. An entry that outlived SetBitmap would swap black and white, so
// the comparisons of pixels notice that too.
constexpr const char* SmallImage = "/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Decode[1 0]";

// The page shows all of them, in their own colours.
TEST(XOImage, PictureFilesKeepTheirPixelsWhateverTheDictionarySays)
{
    for (const ImageFilter filter : {ImageFilter::DCT, ImageFilter::JPX})
        for (const PixelFormat format : {PixelGrey8, PixelRGB24}) {
            // SetBitmap stores a picture of 40 by 40, then the dictionary is made to claim 20 by
            // 50 and a colour space with the wrong number of channels. Size and channels have to
            // come from the coded data.
            CImageFile file(SmallImage, "ab");
            IStreamObject& object = file.GetImage();
            const auto image = CXOImage::FromObject(&object);
            const auto picture = MakePicture(format);
            image->SetBitmap(*picture, filter, 100);
            CObjectStorage& storage = object.GetFactory();
            object.Set("Width", storage.MakeNumber(20));
            object.Set("Height", storage.MakeNumber(50));
            object.Set("ColorSpace", storage.MakeName(format == PixelGrey8 ? "DeviceRGB" : "DeviceCMYK"));
            std::uint32_t rows = 0;
            image->EditSamples([&](std::uint32_t, std::span<std::uint8_t>) { ++rows; });
            // The picture's own height, not the 50 that the dictionary claims.
            EXPECT_EQ(rows, 40u);
            EXPECT_LE(GetDistance(ReadPixels(*image->GetBitmap()), ReadPixels(*picture)), 8);
            image->Recompress(ImageFilter::Flate, ImageFilter::None, 0);
            // 40 * 40 pixels make 1600 bytes with one channel and 4800 with three. Had the false
            // colour spaces counted, grey would have taken three channels and RGB four.
            EXPECT_EQ(object.GetDecodedData()->GetSize(), format == PixelGrey8 ? 1600u : 4800u);
            EXPECT_LE(GetDistance(ReadPixels(*image->GetBitmap()), ReadPixels(*picture)), 8);
        }
}

TEST(XOImage, TakesPicturesInEveryFormat)
{
    using enum ImageFilter;
    for (const PixelFormat format : {PixelGrey1, PixelGrey2, PixelGrey4, PixelGrey8, PixelIndexed1, PixelIndexed4,
                                     PixelIndexed8, PixelRGB24, PixelBGR24, PixelRGBA32, PixelBGRA32, PixelCMYK32})
        for (const ImageFilter filter : {None, Flate, CCITTFax, DCT, JPX, LZW}) {
            // A new image for each pair, so that a refused picture is seen by the width of 2 that
            // SmallImage gives.
            CImageFile file(SmallImage, "ab");
            const auto image = CXOImage::FromObject(&file.GetImage());
            const auto picture = MakePicture(format);
            const std::uint32_t bits = GetBitsPerPixel(format);
            const bool is_indexed = IsIndexed(format);
            // Plain and Flate data take any of the formats, CCITTFax takes one bit per pixel, with
            // or without a palette, and DCT and JPX want at least 8 bits and no palette. LZW is
            // refused throughout. PixelGrey4 with DCT, for example, has 4 bits and must end in
            // InvalidParam.
            const bool fits = filter == None || filter == Flate || (filter == CCITTFax && bits == 1) ||
                              ((filter == DCT || filter == JPX) && bits >= 8 && !is_indexed);
            const std::uint32_t code = Tools::CodeOf([&] { image->SetBitmap(*picture, filter, 100); });
            ASSERT_EQ(code, fits ? 0 : Error::InvalidParam) << std::hex << format << " " << int(filter);
            if (!fits) {
                EXPECT_EQ(image->GetWidth(), 2);
                continue;
            }
            EXPECT_EQ(image->GetFilter(), filter);
            const auto decoded = image->GetBitmapWithMask();
            ASSERT_TRUE(decoded);
            // At quality 100 JPX has to give back the exact pixels, as the filters without loss
            // do; DCT alone may be off by 3.
            EXPECT_LE(GetDistance(ReadPixels(*decoded), ReadPixels(*picture)), filter == DCT ? 3 : 0)
                << std::hex << format << " " << int(filter);
        }
}

TEST(XOImage, TransparencyBecomesASoftMask)
{
    CImageFile file(SmallImage, "ab");
    const auto image = CXOImage::FromObject(&file.GetImage());
    // Two pixels in the order blue, green, red, alpha: one half transparent, one wholly
    // transparent. The colours are already multiplied by alpha.
    const Bytes pixels = {100, 50, 20, 128, 0, 0, 0, 0};
    const auto picture = MakeRef<CStreamBitmap>(CreateMemoryStream(pixels.data(), pixels.size()), 2, 1, PixelBGRA32);
    image->SetBitmap(*picture, ImageFilter::Flate, 0);
    // The mask is a grey picture of the alpha values, 128 and 0, and is itself opaque.
    EXPECT_EQ(ReadPixels(*image->GetMaskImage()->GetBitmap()), (Bytes{128, 128, 128, 255, 0, 0, 0, 255}));
    // As it is without alpha, and multiplied again.
    const Bytes colors = ReadPixels(*image->GetBitmap());
    // 100 * 255 / 128 is 199.2, stored as 199. Multiplying again gives 199 * 128 / 255 = 99.9, so
    // the way back may be off by one through rounding.
    EXPECT_EQ(colors[0], 199);
    EXPECT_LE(GetDistance(ReadPixels(*image->GetBitmapWithMask()), pixels), 1);
}

TEST(XOImage, ColourKeysGoThereAndBack)
{
    CImageFile file(SmallImage, "ab");
    const auto image = CXOImage::FromObject(&file.GetImage());
    const Bytes pixels = {1, 2, 3, 3, 2, 1};
    const auto picture = MakeRef<CStreamBitmap>(CreateMemoryStream(pixels.data(), pixels.size()), 2, 1, PixelRGB24);
    // The key names red 1, green 2, blue 3, which is the first pixel. The second has the same
    // values in reverse and must stay visible.
    picture->SetColorKey(0xFF010203);
    image->SetBitmap(*picture, ImageFilter::None, 0);
    // The mask array holds a lowest and a highest value for each channel, so index 4 is the lowest
    // blue.
    EXPECT_EQ(image->GetColorKeyMask()->GetNumeric(4)->GetInteger(), 3);
    EXPECT_EQ(ReadPixels(*image->GetBitmap()), (Bytes{0, 0, 0, 0, 1, 2, 3, 255}));
}

TEST(XOImage, RecompressingKeepsThePicture)
{
    CImageFile file(SmallImage, "ab");
    const auto image = CXOImage::FromObject(&file.GetImage());
    const auto picture = MakePicture(PixelRGB24);
    image->SetBitmap(*picture, ImageFilter::JPX, 100);
    // JPEG 2000 data need neither of them.
    file.GetImage().Remove("ColorSpace");
    file.GetImage().Remove("BitsPerComponent");
    for (const ImageFilter filter : {ImageFilter::Flate, ImageFilter::None, ImageFilter::JPX}) {
        // Each round starts from the result of the one before, so losses would add up. The pixels
        // must still be equal to the original at the end.
        image->Recompress(filter, ImageFilter::None, 100);
        EXPECT_EQ(ReadPixels(*image->GetBitmap()), ReadPixels(*picture));
    }
    image->Recompress(ImageFilter::DCT, ImageFilter::Flate, 100);
    EXPECT_EQ(file.GetImage().GetArray("Filter")->GetCount(), 2u);
    // Entries of DecodeParms belong to the filter at the same index, so this dictionary is that of
    // the second filter. Components is 3 for the channels of RGB.
    EXPECT_EQ(file.GetImage().GetArray("DecodeParms")->GetDictionary(1)->GetNumber("Components", 0), 3);
    EXPECT_LE(GetDistance(ReadPixels(*image->GetBitmap()), ReadPixels(*picture)), 3);
    // Flate can't be wrapped in Flate once more, and CCITTFax has no way to hold a picture with
    // three channels of 8 bits.
    EXPECT_EQ(Tools::CodeOf([&] { image->Recompress(ImageFilter::Flate, ImageFilter::Flate, 0); }),
              Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { image->Recompress(ImageFilter::CCITTFax, ImageFilter::None, 0); }),
              Error::InvalidParam);
}

/// JPEG 2000 with four grey pixels and their alpha, 16 bits each.
const std::string DeepGreys =
    "0000000c6a5020200d0a870a00000014667479706a703220000000006a703220000000436a70326800000016696864720000"
    "00010000000400020f0700000000000f636f6c72010000000000110000001663646566000200000000000100010001000000"
    "00009c6a703263ff4fff51002c0000000000040000000100000000000000000000000400000001000000000000000000020f"
    "01010f0101ff52000c00000001000004040001ff5c00044080ff640025000143726561746564206279204f70656e4a504547"
    "2076657273696f6e20322e352e30ff90000a0000000000270001ff93cffc302008117823d9ad2027dff890480e3b33b93e1b"
    "29693fffd9";

TEST(XOImage, RecompressingKeepsAlphaInItsPlace)
{
    for (const bool uses_alpha : {false, true}) {
        // The hexadecimal digits are decoded first and give the JPEG 2000 data; the added ">" ends
        // them. SMaskInData is 1 when the alpha in the data is to serve as a soft mask, and 0 when
        // it is to be ignored.
        CImageFile file("/Width 4/Height 1/Filter[/ASCIIHexDecode/JPXDecode]/SMaskInData " + std::to_string(uses_alpha),
                        DeepGreys + ">");
        CXOImage::FromObject(&file.GetImage())->Recompress(ImageFilter::Flate, ImageFilter::None, 0);
        // Four samples of two bytes, the high byte first, with no alpha between them. The length
        // is given because the text contains zero bytes, at which a plain C string would end.
        EXPECT_EQ(Tools::ReadAll(*file.GetImage().GetDecodedData()), std::string("\x01\x02\x40\0\x80\0\xFF\xFE", 8));
        IStreamObject* mask = file.GetImage().GetStream("SMask");
        ASSERT_EQ(mask != nullptr, uses_alpha);
        if (!mask) continue;
        EXPECT_EQ(Tools::ReadAll(*mask->GetDecodedData()), std::string("\xFF\xFF\x80\0\0\0\x12\x34", 8));
    }
}

TEST(XOImage, PictureFilesStayAsTheyAre)
{
    CImageFile source(SmallImage, "ab"), target(SmallImage, "ab");
    // The target is used again in each round, so SetImageFile has to replace the size and colour
    // space left by the picture before.
    const auto image = CXOImage::FromObject(&source.GetImage()), copy = CXOImage::FromObject(&target.GetImage());
    for (const PixelFormat format : {PixelGrey8, PixelRGB24, PixelCMYK32})
        for (const ImageFilter filter : {ImageFilter::DCT, ImageFilter::JPX}) {
            const auto picture = MakePicture(format);
            image->SetBitmap(*picture, filter, 100);
            const StreamPtr file = source.GetImage().GetRawData();
            copy->SetImageFile(file);
            // The coded bytes are taken over unchanged, not decoded and coded again, which would
            // cost quality with DCT.
            EXPECT_EQ(Tools::ReadAll(*target.GetImage().GetRawData()), Tools::ReadAll(*file));
            EXPECT_EQ(copy->GetWidth(), 40);
            EXPECT_EQ(copy->GetColorSpaceFamily(), image->GetColorSpaceFamily());
        }
    EXPECT_EQ(Tools::CodeOf([&] { copy->SetImageFile(Tools::MakeStream("no picture")); }), Error::InvalidFormat);
}

TEST(XOImage, PictureFilesBringTheirProfile)
{
    CImageFile file(SmallImage, "ab");
    const auto image = CXOImage::FromObject(&file.GetImage());
    image->SetBitmap(*MakePicture(PixelRGB24), ImageFilter::DCT, 100);
    std::string jpeg = Tools::ReadAll(*file.GetImage().GetRawData());
    constexpr float wide[] = {0.9505f, 1,       1.089f,  0.5767f, 0.2973f, 0.027f, 0.1856f, 0.6274f,
                              0.0707f, 0.1882f, 0.0753f, 0.9913f, 2.2f,    2.2f,   2.2f};
    const std::string profile = Encoders::CColorProfile::CreateCalibrated(wide)->WriteVersion2();
    // The length of a JPEG segment counts its own 2 bytes and the 14 of the ICC header, hence 16,
    // but not the marker FF E2. It is written high byte first.
    const std::size_t size = profile.size() + 16;
    // Position 2 is right behind the marker that starts each JPEG. The two ones in the header say
    // that this is part 1 of 1.
    jpeg.insert(2, std::string{'\xFF', '\xE2', char(size >> 8), char(size)} + std::string("ICC_PROFILE\0\1\1", 14) +
                       profile);
    image->SetImageFile(Tools::MakeStream(jpeg));
    // The colour space has to be an array with the profile's stream at index 1, holding the same
    // bytes that went into the JPEG.
    const IArray* space = file.GetImage().GetArray("ColorSpace");
    ASSERT_TRUE(space);
    EXPECT_EQ(Tools::ReadAll(*space->GetStream(1)->GetDecodedData()), profile);
    EXPECT_EQ(image->GetColorSpaceFamily(), ColorSpaceFamily::ICCBased);
}

TEST(XOImage, ReadsWhatTheDictionarySays)
{
    CImageFile file("/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB/ImageMask true/Intent/Saturation"
                    "/Filter[/ASCIIHexDecode/FlateDecode]/SMask 5/StructParents 7",
                    "");
    const auto image = CXOImage::FromObject(&file.GetImage());
    // ImageMask wins over the other entries: a stencil has one bit and one channel, whatever
    // BitsPerComponent and ColorSpace say.
    EXPECT_EQ(image->GetBitsPerComponent(), 1);
    EXPECT_EQ(image->GetColorSpaceFamily(), ColorSpaceFamily::DeviceGray);
    EXPECT_EQ(image->GetIntent(), RenderingIntent::Saturation);
    // The filter reported is the one that holds the samples, not the hexadecimal coding around it.
    EXPECT_EQ(image->GetFilter(), ImageFilter::Flate);
    // SMask is a number here and not a stream, which counts as no mask.
    EXPECT_FALSE(image->GetMaskImage());
    EXPECT_EQ(image->GetStructParent(), 7);
    image->SetStructParent(3);
    EXPECT_EQ(image->GetStructParent(), 3);
    EXPECT_FALSE(CXOImage::FromObject(file.GetService().GetCatalog()));
    // PDF knows no samples of 3 bits. The image object is still made, but it has no bitmap to
    // give.
    CImageFile pattern("/Width 1/Height 1/BitsPerComponent 3/ColorSpace/DeviceRGB", "abc");
    EXPECT_FALSE(CXOImage::FromObject(&pattern.GetImage())->GetBitmap());
}

TEST(XOImage, BecomesFitForArchives)
{
    Tools::CArchiveMessages context(0x1B);
    CImageFile file(SmallImage, "ab");
    const auto image = CXOImage::FromObject(&file.GetImage());
    image->SetBitmap(*MakePicture(PixelRGBA32), ImageFilter::JPX, 100);
    image->SetInterpolate(true);
    // PDF has no rendering intent of this name, so the conversion finds something to mend here as
    // well.
    file.GetImage().Set("Intent", file.GetService().GetObjectStorage().MakeName("Colorimetric"));
    image->ConvertToPDFA(context);
    // The whole list is compared, so the order of the messages counts, and 0x2023 has to come
    // twice.
    EXPECT_EQ(context.messages, (std::vector<std::uint32_t>{0x201B, 0x2023, 0x201C, 0x2021, 0x2023}));
    EXPECT_EQ(image->GetFilter(), ImageFilter::DCT);
    EXPECT_FALSE(image->GetMaskImage());
}

// Two channels are none that archives know, and the first part of the standard ends at 8 bits.
TEST(XOImage, LosesChannelsAndBitsThatArchivesRefuse)
{
    struct SCase {
        const char* filter;
        std::string data;
        std::uint32_t level;
        std::int32_t bits;
        std::string expected;
    };
    // The short form keeps the high byte of each sample: 0x4000 becomes 0x40 and 0xFFFE becomes
    // 0xFF.
    const std::string deep("\x01\x02\x40\0\x80\0\xFF\xFE", 8), plain = "\x01\x40\x80\xFF";
    const SCase cases[] = {{"/Filter[/ASCIIHexDecode/JPXDecode]", DeepGreys + ">", 0x1B, 8, plain},
                           {"/Filter[/ASCIIHexDecode/JPXDecode]", DeepGreys + ">", 0x2B, 16, deep},
                           {"", deep, 0x1B, 8, plain},
                           {"", deep, 0x2B, 16, deep}};
    for (const SCase& test : cases) {
        Tools::CArchiveMessages context(test.level);
        CImageFile file("/Width 4/Height 1/BitsPerComponent 16/ColorSpace/DeviceGray" + std::string(test.filter),
                        test.data);
        const auto image = CXOImage::FromObject(&file.GetImage());
        image->ConvertToPDFA(context);
        EXPECT_NE(image->GetFilter(), ImageFilter::JPX);
        EXPECT_EQ(image->GetBitsPerComponent(), test.bits) << test.filter << test.level;
        const std::string samples = Tools::ReadAll(*file.GetImage().GetDecodedData());
        // Stops the test on unequal sizes, before the loop could read past the end of the expected
        // text.
        ASSERT_EQ(samples.size(), test.expected.size());
        for (std::size_t index = 0; index < samples.size(); ++index)
            EXPECT_NEAR(std::uint8_t(samples[index]), std::uint8_t(test.expected[index]), 2) << test.filter;
    }
}

} // namespace
