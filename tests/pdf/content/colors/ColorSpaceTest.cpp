#include "pdf/content/colors/ColorSpace.h"
#include "pdf/core/Dom.h"

#include "TestTools.h"

#include <fstream>

using namespace QV;
using namespace QV::PDF;

namespace {

using Bytes = std::array<std::uint8_t, 3>;

Bytes ToBytes(const float (&rgb)[3])
{
    Bytes bytes;
    for (std::size_t index = 0; index < 3; ++index) bytes[index] = std::uint8_t(std::lround(rgb[index] * 255));
    return bytes;
}

int GetDistance(std::span<const std::uint8_t> a, std::span<const std::uint8_t> b)
{
    int largest = 0;
    for (std::size_t index = 0; index < a.size(); ++index) largest = std::max(largest, std::abs(a[index] - b[index]));
    return largest;
}

} // namespace

TEST(ColorSpace, InksLookTheSameInPicturesPalettesAndAlone)
{
    std::ifstream file(TEST_FOLDER "/../resources/main/icm/cmyk.icm", std::ios::binary);
    const std::string profile(std::istreambuf_iterator<char>(file), {});
    CDom dom;
    CObjectStorage& storage = dom.GetObjectStorage();
    IStreamObject* stream = storage.MakeStream(Tools::MakeStream(profile));
    stream->Set("N", storage.MakeNumber(4));
    IArray* based = storage.MakeArray();
    based->Add(storage.MakeName("ICCBased"));
    based->Add(storage.MakeReference(stream));
    const std::string inks = "\xC0\x30\x11\x05";
    IArray* indexed = storage.MakeArray();
    indexed->Add(storage.MakeName("Indexed"));
    indexed->Add(based);
    indexed->Add(storage.MakeNumber(0));
    indexed->Add(storage.MakeString(inks));
    const ColorSpacePtr base = CreateColorSpaceTransformer(based), palette = CreateColorSpaceTransformer(indexed);

    const auto get_exact = [&](std::span<const std::uint8_t> color, RenderingIntent intent) {
        float components[4], rgb[3];
        for (std::size_t ink = 0; ink < 4; ++ink) components[ink] = float(color[ink]) / 255;
        base->Convert(components, rgb, intent);
        return ToBytes(rgb);
    };
    std::set<Bytes> looks;
    for (const RenderingIntent intent :
         {RenderingIntent::RelativeColorimetric, RenderingIntent::AbsoluteColorimetric}) {
        const float entry = 0;
        float rgb[3];
        palette->Convert({&entry, 1}, rgb, intent);
        EXPECT_LE(GetDistance(ToBytes(rgb), get_exact({reinterpret_cast<const std::uint8_t*>(inks.data()), 4}, intent)),
                  1);
        looks.insert(ToBytes(rgb));
    }
    EXPECT_EQ(looks.size(), 2u);

    std::vector<std::uint8_t> picture;
    for (std::uint32_t sample = 0; sample < 4000; ++sample) picture.push_back(std::uint8_t(sample * 2654435761u >> 24));
    std::vector<std::uint8_t> shown(3000), exact;
    for (const RenderingIntent intent : {RenderingIntent::Perceptual, RenderingIntent::RelativeColorimetric,
                                         RenderingIntent::Saturation, RenderingIntent::AbsoluteColorimetric}) {
        base->ConvertBuffer(picture.data(), shown.data(), 1000, intent);
        exact.clear();
        for (std::size_t pixel = 0; pixel < 1000; ++pixel)
            std::ranges::copy(get_exact(std::span(picture).subspan(4 * pixel, 4), intent), std::back_inserter(exact));
        EXPECT_LE(GetDistance(exact, shown), 1);
    }
}
