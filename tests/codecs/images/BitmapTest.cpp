#include "codecs/images/ColorProfile.h"
#include "codecs/images/ColorQuantizer.h"
#include "codecs/images/PictureCache.h"
#include "codecs/images/ResizeEngine.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/App.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::Graphics;
using namespace Tools;

namespace {

using Bytes = std::vector<std::uint8_t>;
using BitmapPtr = ISmartPtr<CStreamBitmap>;

BitmapPtr MakeBitmap(std::uint32_t width, std::uint32_t height, PixelFormat format, const Bytes& rows)
{
    return MakeRef<CStreamBitmap>(CreateMemoryStream(rows.data(), rows.size()), width, height, format);
}

Bytes GetBytes(IBitmapData& bitmap)
{
    const std::string text = ReadAll(*dynamic_cast<IBitmapDataEx&>(bitmap).GetStream());
    return {text.begin(), text.end()};
}

Bytes ReadPixels(IBitmapData& bitmap, IBitmapDataEx* mask = nullptr)
{
    Bytes pixels(std::size_t(bitmap.GetWidth()) * bitmap.GetHeight() * 4);
    dynamic_cast<IBitmapDataEx&>(bitmap).ReadBGRA(0, 0, bitmap.GetWidth(), bitmap.GetHeight(), pixels, mask);
    return pixels;
}

Bytes ReadGreys(IBitmapData& bitmap)
{
    Bytes greys(std::size_t(bitmap.GetWidth()) * bitmap.GetHeight());
    dynamic_cast<IBitmapDataEx&>(bitmap).ReadGrey(0, 0, bitmap.GetWidth(), bitmap.GetHeight(), greys, 1);
    return greys;
}

constexpr PixelFormat AllFormats[] = {PixelGrey1,    PixelGrey2,    PixelGrey4,    PixelGrey8, PixelIndexed1,
                                      PixelIndexed2, PixelIndexed4, PixelIndexed8, PixelRGB24, PixelBGR24,
                                      PixelRGBA32,   PixelBGRA32,   PixelCMYK32};

TEST(Bitmap, RowsOfFilesNeedWritingBack)
{
    const auto rows = CreateMemoryStream();
    rows->SetMemoryLimit(1);
    rows->SetSize(4);
    const auto bitmap = MakeRef<CStreamBitmap>(rows, 9, 2, PixelGrey1);
    bitmap->GetRow(1)[1] = 0x80;
    EXPECT_TRUE(bitmap->CommitRow(1));
    bitmap->GetRow(0);
    EXPECT_EQ(bitmap->GetRow(1)[1], 0x80);
    EXPECT_EQ(CodeOf([&] { bitmap->GetRow(2); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { MakeBitmap(5, 2, PixelRGB24, Bytes(29))->GetRow(1); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { MakeBitmap(0xFFFFFFFF, 1, PixelRGBA32, Bytes(4))->GetRow(0); }), Error::InvalidUse);
}

TEST(Bitmap, PalettesOfGreysFillThemselves)
{
    const auto bitmap = MakeBitmap(1, 1, PixelGrey4, {0});
    for (const std::uint32_t count : {2u, 4u, 16u, 256u}) {
        bitmap->SetPalette(PixelGrey8, count, nullptr);
        EXPECT_EQ(bitmap->GetPaletteCount(), count);
        EXPECT_EQ(bitmap->GetPaletteData()[1], 255 / (count - 1));
        EXPECT_EQ(bitmap->GetPaletteData()[count - 1], 255);
    }
    for (const std::pair<PixelFormat, std::uint32_t>& wrong :
         {std::pair{PixelGrey8, 8u}, {PixelGrey8, 1u}, {PixelGrey8, 257u}, {PixelBGRA32, 16u}, {PixelRGB24, 2u}})
        EXPECT_EQ(CodeOf([&] { bitmap->SetPalette(wrong.first, wrong.second, nullptr); }), Error::InvalidParam);
}

TEST(Bitmap, ConvertsBytesAsStated)
{
    const struct {
        PixelFormat from;
        Bytes source;
        PixelFormat to;
        Bytes expected;
    } cases[] = {
        {PixelBGRA32, {10, 20, 30, 251}, PixelRGB24, {30, 20, 10}},
        {PixelBGRA32, {10, 20, 30, 128}, PixelRGB24, {142, 137, 132}},
        {PixelRGBA32, {1, 2, 3, 4}, PixelBGRA32, {3, 2, 1, 4}},
        {PixelRGB24, {1, 2, 3}, PixelBGR24, {3, 2, 1}},
        {PixelBGR24, {1, 2, 3}, PixelRGBA32, {3, 2, 1, 255}},
        {PixelBGR24, {0, 0, 255}, PixelGrey8, {77}},
        {PixelRGB24, {1, 2, 3}, PixelRGBA32, {1, 2, 3, 255}},
        {PixelRGB24, {255, 255, 255}, PixelGrey8, {255}},
        {PixelRGB24, {255, 0, 0}, PixelGrey8, {77}},
        {PixelGrey2, {0x80}, PixelRGB24, {170, 170, 170}},
        {PixelGrey4, {0x70}, PixelGrey8, {0x77}},
    };
    for (const auto& item : cases)
        EXPECT_EQ(GetBytes(*MakeBitmap(1, 1, item.from, item.source)->ConvertTo(item.to)), item.expected)
            << std::hex << item.from << " " << item.to;
    EXPECT_EQ(CodeOf([] { MakeBitmap(1, 1, PixelRGB24, Bytes(3))->ConvertTo(0x123); }), Error::NotImplemented);
    for (const PixelFormat format : {PixelGrey1, PixelIndexed8})
        EXPECT_EQ(CodeOf([&] { MakeBitmap(0xFFFFFFFF, 0xFFFFFFFF, PixelRGB24, Bytes(3))->ConvertTo(format); }),
                  Error::InvalidUse);
}

TEST(Bitmap, GreysBecomeBlackAndWhiteDots)
{
    for (const int grey : {0, 30, 128, 220, 255}) {
        const auto flat = MakeBitmap(64, 64, PixelGrey8, Bytes(64 * 64, std::uint8_t(grey)));
        for (const PixelFormat format : {PixelGrey8, PixelRGB24}) {
            const auto dots = flat->ConvertTo(format)->ConvertTo(PixelGrey1);
            double sum = 0;
            for (const std::uint8_t dot : ReadGreys(*dots)) {
                ASSERT_TRUE(dot == 0 || dot == 255);
                sum += dot;
            }
            EXPECT_NEAR(sum / (64 * 64), grey, 3);
        }
    }
}

TEST(Bitmap, InksFollowTheProfilesOrPlainArithmetic)
{
    IAppSettings& settings = CApp::Instance().GetSettings();
    const auto red = MakeBitmap(1, 1, PixelRGB24, {255, 0, 0});
    const Bytes by_profile = GetBytes(*red->ConvertTo(PixelCMYK32));
    settings.SetOptionFlag(false);
    const Bytes plain = GetBytes(*red->ConvertTo(PixelCMYK32));
    settings.SetOptionFlag(true);
    EXPECT_EQ(plain, (Bytes{0, 255, 255, 0}));
    EXPECT_NE(by_profile, plain);
    for (std::size_t ink = 0; ink < 4; ++ink) EXPECT_NEAR(by_profile[ink], plain[ink], 25);
}

TEST(Bitmap, HostsBringTheirOwnProfiles)
{
    // A screen whose red and blue have changed places.
    const float values[] = {.9505f, 1,      1.089f, .1805f, .0722f, .9505f, .3576f, .7152f,
                            .1192f, .4124f, .2126f, .0193f, 2.2f,   2.2f,   2.2f};
    const StreamPtr screen = Tools::MakeStream(Encoders::CColorProfile::CreateCalibrated(values)->WriteVersion2());
    const ISmartPtr<IRGBHelper> to_screen = CApp::Instance().CreateColorTransformer(false, screen),
                                to_press = CApp::Instance().CreateColorTransformer(true, screen);
    const std::uint8_t warm[] = {0, 255, 255, 0};
    std::uint8_t rgb[3], inks[4];
    to_screen->TransformRow(warm, rgb, 1, 2);
    EXPECT_GT(rgb[2], 200);
    EXPECT_LT(rgb[0], 100);
    to_press->TransformRow(rgb, inks, 1, 2);
    for (std::size_t ink = 0; ink < 4; ++ink) EXPECT_NEAR(inks[ink], warm[ink], 30) << ink;
    // The same one by one.
    const float warm_parts[] = {0, 1, 1, 0};
    float parts[4];
    to_screen->Transform(warm_parts, parts, 2);
    for (std::size_t index = 0; index < 3; ++index) EXPECT_NEAR(parts[index] * 255, rgb[index], 3) << index;

    for (const auto& [own_rgb, own_cmyk] : {std::pair(Tools::MakeStream("nothing"), StreamPtr()), {nullptr, screen}})
        EXPECT_EQ(Tools::CodeOf([&, own_rgb = own_rgb, own_cmyk = own_cmyk] {
                      CApp::Instance().CreateColorTransformer(true, own_rgb, own_cmyk);
                  }),
                  Error::InvalidFormat);
}

/// White and black halves survive every format, turn and size.
TEST(Bitmap, EveryFormatKeepsWhiteAndBlack)
{
    Bytes rows;
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 12; ++x) rows.insert(rows.end(), 3, x < 6 ? 255 : 0);
    const auto picture = MakeBitmap(12, 8, PixelRGB24, rows);
    for (const PixelFormat format : AllFormats) {
        const auto converted = picture->ConvertTo(format);
        for (const PixelFormat other : AllFormats) EXPECT_EQ(converted->ConvertTo(other)->GetPixelFormat(), other);
        const auto scaled = converted->Scale(0.5, 1);
        ASSERT_TRUE(scaled) << std::hex << format;
        EXPECT_EQ(scaled->GetPixelFormat(), format);
        const auto turned = scaled->Rotate(90)->Rotate(180)->Rotate(90);
        const Bytes pixels = ReadPixels(*turned);
        ASSERT_EQ(pixels.size(), 6u * 4 * 4);
        for (std::size_t index = 0; index < pixels.size(); ++index) {
            const bool is_white = index / 4 % 6 < 3 || index % 4 == 3;
            // Black ink on paper is no perfect black.
            ASSERT_NEAR(pixels[index], is_white ? 255 : 0, format == PixelCMYK32 && !is_white ? 40 : 0)
                << std::hex << format << " " << index;
        }
    }
}

TEST(Bitmap, ColourKeysHidePixels)
{
    const auto grey = MakeBitmap(2, 1, PixelGrey1, {0x40});
    grey->SetPalette(PixelGrey8, 2, nullptr);
    grey->SetColorKey(1);
    const Bytes hidden = {0, 0, 0, 255, 0, 0, 0, 0};
    EXPECT_EQ(ReadPixels(*grey), hidden);
    EXPECT_EQ(ReadPixels(*grey->ConvertTo(PixelRGB24)), hidden);

    const auto colors = MakeBitmap(2, 1, PixelRGB24, {11, 0, 0, 10, 0, 0});
    colors->SetColorKeyRanges(Bytes{0, 10});
    EXPECT_TRUE(colors->GetColorKeyRanges().empty());
    colors->SetColorKeyRanges(Bytes{0, 10, 0, 10, 0, 10});
    EXPECT_EQ(ReadPixels(*colors), (Bytes{0, 0, 11, 255, 0, 0, 0, 0}));
    EXPECT_EQ(ReadPixels(*colors->Scale(1, 1)), (Bytes{0, 0, 11, 255, 0, 0, 0, 0}));
}

TEST(Bitmap, InvertedMasksDoNotTurnIntoNegatives)
{
    const auto mask = MakeBitmap(8, 1, PixelGrey1, {0x0F});
    mask->SetMaskInverted(true);
    const auto white = MakeBitmap(1, 1, PixelRGB24, {255, 255, 255});
    const Bytes expected = {255, 255, 255, 255, 0, 0, 0, 0};
    EXPECT_EQ(ReadGreys(*mask), expected);
    const auto scaled = mask->Scale(2, 1);
    EXPECT_EQ(ReadGreys(*scaled)[0], 255);
    EXPECT_EQ(ReadGreys(*scaled)[15], 0);
    const auto composed = white->ComposeWithMask(*mask, 1);
    EXPECT_EQ(ReadPixels(*composed)[3], 255);
    EXPECT_EQ(ReadPixels(*composed)[31], 0);
    // As a palette that says the same.
    const auto by_palette = MakeBitmap(8, 1, PixelGrey1, {0x0F});
    by_palette->SetPalette(PixelGrey8, 2, Bytes{255, 0}.data());
    EXPECT_EQ(ReadGreys(*by_palette->Scale(1, 1)), expected);
}

TEST(Bitmap, IndexedInksAreMixed)
{
    const auto bitmap = MakeBitmap(3, 1, PixelIndexed8, {0, 1, 9});
    bitmap->SetPalette(PixelCMYK32, 2, Bytes{0, 0, 0, 0, 0, 0, 0, 255}.data());
    const Bytes pixels = ReadPixels(*bitmap);
    EXPECT_EQ(pixels[0], 255);
    EXPECT_LT(pixels[4], 50);
    // Behind the end counts the last entry.
    EXPECT_EQ(pixels[8], pixels[4]);
}

TEST(Bitmap, CutsAndTurns)
{
    const auto bitmap = MakeBitmap(3, 2, PixelGrey4, {0x12, 0x30, 0x45, 0x60});
    EXPECT_EQ(GetBytes(*bitmap->Rotate(90)), (Bytes{0x41, 0x52, 0x63}));
    EXPECT_EQ(GetBytes(*bitmap->Rotate(180)), (Bytes{0x65, 0x40, 0x32, 0x10}));
    EXPECT_EQ(GetBytes(*bitmap->Rotate(270)), (Bytes{0x36, 0x25, 0x14}));
    EXPECT_EQ(GetBytes(*bitmap->CopyRectF(1.9, 0.5, 2.5, 2.99)), (Bytes{0x23, 0x56}));
    for (const std::uint32_t width : {3u, 0xFFFFFFFFu})
        EXPECT_EQ(CodeOf([&] { bitmap->CopyRect(1, 0, width, 1); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { bitmap->CopyRectF(-1, 0, 1, 1); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { bitmap->Rotate(45); }), Error::InvalidParam);
}

TEST(Bitmap, ScalingRoundsPieceByPiece)
{
    const auto wide = MakeBitmap(2500, 3, PixelGrey8, Bytes(7500, 9));
    EXPECT_EQ(wide->Scale(1.0 / 3, 2)->GetWidth(), 835u);
    EXPECT_EQ(wide->Scale(1, 2)->GetWidth(), 2500u);
    EXPECT_EQ(ReadGreys(*wide->Scale(0.9, 7)), Bytes(2250 * 3, 9));
    EXPECT_FALSE(wide->Scale(0.1, 2));
    EXPECT_FALSE(MakeBitmap(20000, 10000, PixelGrey8, {})->Scale(1, 2));
}

TEST(Bitmap, TransparencySurvivesScaling)
{
    const auto glass =
        MakeBitmap(2, 2, PixelRGBA32, {200, 100, 0, 128, 200, 100, 0, 128, 200, 100, 0, 128, 200, 100, 0, 128});
    const Bytes pixels = GetBytes(*glass->Scale(2, 2));
    EXPECT_NEAR(pixels[0], 200, 2);
    EXPECT_NEAR(pixels[1], 100, 2);
    EXPECT_EQ(pixels[3], 128);
}

TEST(Bitmap, MasksOfAllSizesAreFitted)
{
    const auto picture = MakeBitmap(4, 4, PixelRGB24, Bytes(48, 7));
    const Bytes fitting = GetBytes(*picture->ApplyAlphaMask(*MakeBitmap(4, 4, PixelGrey8, Bytes(16, 50))));
    // Scans have sharper masks than pictures.
    for (const auto& [width, height] : {std::pair(2, 2), {8, 8}, {3, 3}, {11, 5}})
        EXPECT_EQ(GetBytes(*picture->ApplyAlphaMask(*MakeBitmap(width, height, PixelGrey8, Bytes(width * height, 50)))),
                  fitting);
    // Two strips that cross would need gigabytes.
    const auto strip = MakeBitmap(60000, 2, PixelGrey8, Bytes(120000, 255));
    EXPECT_EQ(strip->ComposeWithMask(*MakeBitmap(2, 60000, PixelGrey8, Bytes(120000, 255)), 1)->GetWidth(), 60000u);
}

TEST(Bitmap, LongChainsOfFramesEnd)
{
    BitmapPtr first = MakeBitmap(1, 1, PixelGrey8, {0});
    for (int frame = 0; frame < 100000; ++frame) {
        const auto next = MakeRef<CStreamBitmap>(first->GetStream(), 1, 1, PixelGrey8);
        next->SetAttachment(first);
        first = next;
    }
}

TEST(ColorProfile, CalibratedSpacesConvert)
{
    using namespace Encoders;
    const auto screen = CColorProfile::GetSRGB();
    const auto convert = [&](std::initializer_list<float> values, Bytes samples) {
        const auto profile = CColorProfile::CreateCalibrated(std::vector<float>(values));
        Bytes rgb(3);
        CColorTransform::Create(*profile, *screen, RenderingIntent::RelativeColorimetric, false)
            ->Convert(samples.data(), rgb.data(), 1);
        return rgb;
    };
    const auto is_near = [](const Bytes& a, const Bytes& b) {
        return std::equal(a.begin(), a.end(), b.begin(), [](int x, int y) { return std::abs(x - y) <= 2; });
    };
    // Linear light in grey; the screen's own primaries; the middle of Lab.
    EXPECT_TRUE(is_near(convert({0.9505f, 1, 1.089f, 1}, {55}), {128, 128, 128}));
    EXPECT_TRUE(is_near(convert({0.9505f, 1, 1.089f, 0.4124f, 0.2126f, 0.0193f, 0.3576f, 0.7152f, 0.1192f, 0.1805f,
                                 0.0722f, 0.9505f, 2.2f, 2.2f, 2.2f},
                                {255, 128, 0}),
                        {255, 128, 0}));
    EXPECT_TRUE(is_near(convert({0.9505f, 1, 1.089f, -100, 100, -100, 100}, {137, 128, 128}), {128, 128, 128}));
    for (const std::size_t count : {0, 5, 16})
        EXPECT_FALSE(CColorProfile::CreateCalibrated(std::vector<float>(count, 1.0f)));
    EXPECT_FALSE(CColorProfile::CreateCalibrated(std::vector<float>(4, 0.0f)));
}

TEST(PictureCache, KeepsWhatWasUsedLast)
{
    CPictureCache& cache = CPictureCache::Instance();
    const std::uint64_t limit = cache.GetLimit(), picture = CPictureCache::GetNextNumber();
    cache.SetLimit(4000);
    const auto bitmap = MakeBitmap(1, 1, PixelGrey8, {0});
    const auto store = [&](std::uint64_t variant, std::uint64_t bytes) {
        cache.Store({picture, 0, variant}, bitmap, bytes);
    };
    for (const std::uint64_t variant : {1, 2, 3, 4}) store(variant, 1000);
    EXPECT_TRUE(cache.FindAs<CStreamBitmap>({picture, 0, 1}));
    store(5, 1000);
    store(6, 1001);
    EXPECT_TRUE(cache.Find({picture, 0, 1}));
    EXPECT_FALSE(cache.Find({picture, 0, 2}));
    EXPECT_FALSE(cache.Find({picture, 1, 1}));
    EXPECT_FALSE(cache.Find({picture, 0, 6}));
    cache.Shrink(1000);
    EXPECT_TRUE(cache.Find({picture, 0, 1}));
    EXPECT_FALSE(cache.Find({picture, 0, 5}));
    store(7, 1000);
    EXPECT_TRUE(cache.Find({picture, 0, 1}));
    cache.Forget(picture);
    EXPECT_FALSE(cache.Find({picture, 0, 1}));
    cache.SetLimit(limit);
}

TEST(ResizeEngine, FiltersKeepFlatPictures)
{
    const Bytes flat(20 * 10 * 4, 255);
    for (int filter = 0; filter < 11; ++filter)
        for (const ResizeSize size : {ResizeSize{7, 3}, {45, 4}, {20, 11}, {1, 1}, {33, 10}}) {
            Bytes target(size.width * size.height * 4);
            EXPECT_TRUE(CResizeEngine(ResizeFilter(filter)).Resize(flat.data(), {20, 10}, target.data(), size, 32));
            EXPECT_EQ(target, Bytes(target.size(), 255)) << filter << " " << size.width;
        }
}

TEST(ResizeEngine, BoxTakesMeansAndRepeats)
{
    const Bytes row = {1, 2, 10, 20};
    Bytes half(2), twice(8);
    CResizeEngine engine(ResizeFilter::Box);
    engine.Resize(row.data(), {4, 1}, half.data(), {2, 1}, 8);
    EXPECT_EQ(half, (Bytes{1, 15}));
    engine.Resize(row.data(), {4, 1}, twice.data(), {8, 1}, 8);
    EXPECT_EQ(twice, (Bytes{1, 1, 2, 2, 10, 10, 20, 20}));
    EXPECT_EQ(CodeOf([&] { engine.Resize(row.data(), {4, 1}, half.data(), {0, 1}, 8); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { engine.Resize(row.data(), {4, 1}, half.data(), {1, 1}, 24); }), Error::InvalidParam);
}

TEST(ResizeEngine, WindowsLeaveOutTheirFirstPixel)
{
    const Bytes row = {0, 40, 250, 10, 90, 200, 30, 160}, expected = {19, 101, 116, 100, 129, 95};
    Bytes target(6);
    CResizeEngine(ResizeFilter::Gauss).Resize(row.data(), {8, 1}, target.data(), {6, 1}, 8);
    for (std::size_t index = 0; index < target.size(); ++index) EXPECT_NEAR(target[index], expected[index], 1) << index;
}

TEST(ColorQuantizer, FewColoursStayAsTheyAre)
{
    Bytes pixels;
    for (int index = 0; index < 640; ++index)
        for (const int channel : {index % 16 * 17, 255 - index % 16 * 13, index % 4 * 60})
            pixels.push_back(std::uint8_t(channel));
    Bytes indices(640), palette(64);
    EXPECT_EQ(Encoders::QuantizeRGB({pixels.data(), 32, 20}, 16, true, false, indices.data(), palette.data()), 16u);
    for (std::size_t index = 0; index < indices.size(); ++index)
        for (std::size_t channel = 0; channel < 3; ++channel)
            ASSERT_EQ(palette[indices[index] * 4 + 2 - channel], pixels[index * 3 + channel]);
    EXPECT_EQ(Encoders::QuantizeRGB({pixels.data(), 0, 20}, 16, true, false, indices.data(), palette.data()), 0u);
    EXPECT_EQ(CodeOf([&] {
                  Encoders::QuantizeRGB({pixels.data(), 1, 1}, 257, false, false, indices.data(), palette.data());
              }),
              Error::InvalidParam);
}

} // namespace
