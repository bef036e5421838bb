#include "import/metafile/MetafileTools.h"

using namespace QV;
using Tools::CImportedMetafile;
using Tools::CMetafile;
using Tools::Pack;
using Tools::SDib;

namespace {

constexpr const char *White = "FFFFFF", *Red = "FF0000", *Green = "00FF00", *Blue = "0000FF", *Black = "000000";
constexpr std::uint32_t RedBrush = 0x0000FF, GreenBrush = 0x00FF00, BlueBrush = 0xFF0000;

CMetafile& Rectangle(CMetafile& file, int left, int top, int right, int bottom)
{
    return file.Add(43, left, top, right, bottom);
}

} // namespace

TEST(GDIImport, HasTheSizeThatTheHeaderSays)
{
    CMetafile file;
    const qv_rect box = CImportedMetafile(file.Add(14, 0, 0, 20)).GetForm().GetBBox();
    EXPECT_NEAR(box.width, 100, 0.1);
    EXPECT_NEAR(box.height, 100, 0.1);
    EXPECT_NEAR(box.GetMaxY(), 721, 1e-6);
}

TEST(GDIImport, PicturesMayBeTheirOwnDevice)
{
    // 10 by 9 millimetres, as such programs round them; by their frame these are 9.6 each way.
    std::string file = CMetafile().Add(14, 0, 0, 20).Get();
    file.replace(24, 16, Pack(0, 0, 960, 960)).replace(72, 16, Pack(100, 100, 10, 9));
    const qv_rect box = CImportedMetafile(file).GetForm().GetBBox();
    EXPECT_NEAR(box.width, 27.5, 0.1);
    EXPECT_NEAR(box.height, 27.5, 0.1);
}

TEST(GDIImport, StatesAreSavedAndUnitsFollowed)
{
    CMetafile file;
    file.Brush(RedBrush).Add(33).Brush(GreenBrush).Add(33).Brush(BlueBrush).Add(34, 1);
    // Twice as large, with y growing upwards from the middle.
    file.Add(17, 8).Add(9, 50, 50).Add(11, 100, -100).Add(12, 0, 50);
    Rectangle(file, 10, 10, 20, 20);
    CImportedMetafile drawing(file);
    EXPECT_EQ(drawing.GetPixels({{30, 20}, {30, 40}, {15, 20}}), std::string(Red) + " " + White + " " + White);
}

TEST(GDIImport, PathsBeginWhereThePenIs)
{
    CMetafile file;
    file.Brush(RedBrush).Add(27, 10, 10).Add(59).Add(54, 90, 10).Add(54, 90, 90).Add(61).Add(60);
    file.Add(62, 0, 0, 0, 0);
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{80, 20}, {20, 80}}), std::string(Red) + " " + White);
}

TEST(GDIImport, ClipsHideAllButTheirRegion)
{
    const auto draw = [](auto... clip) {
        CMetafile file;
        file.Brush(RedBrush);
        (file.AddBytes(clip.first, clip.second), ...);
        Rectangle(file, 0, 0, 100, 100);
        return CImportedMetafile(file).GetPixels({{20, 20}, {80, 20}, {20, 80}, {80, 80}});
    };
    using Record = std::pair<std::uint32_t, std::string>;
    const auto region = [](std::uint32_t mode, const std::string& rectangles) {
        const auto count = std::uint32_t(rectangles.size() / 16);
        return Record(75, Pack(std::uint32_t(rectangles.size() + 32), mode, 32, 1, count, 0, 0, 0, 0, 0) + rectangles);
    };
    const std::string r = "FF0000", w = " FFFFFF", red = " FF0000";
    const Record l_shape = region(5, Pack(0, 0, 50, 50, 0, 50, 100, 100));
    EXPECT_EQ(draw(l_shape), r + w + red + red);
    EXPECT_EQ(draw(region(5, "")), "FFFFFF" + w + w + w);
    EXPECT_EQ(draw(l_shape, Record(26, Pack(50, 0))), "FFFFFF" + red + w + red);
    EXPECT_EQ(draw(Record(29, Pack(0, 0, 50, 50))), "FFFFFF" + red + red + red);
    EXPECT_EQ(draw(Record(30, Pack(0, 0, 50, 50)), Record(28, ""), Record(30, Pack(0, 0, 100, 10))),
              "FFFFFF" + w + w + w);
}

TEST(GDIImport, ShapesCutGradientsThatAreDrawnWithExclusiveOr)
{
    CMetafile file;
    const auto draw_stripes = [&] {
        file.Add(33).Add(20, 7);
        file.Brush(0x0000FF).Add(43, 0, 0, 50, 100).Brush(0xFF0000).Add(43, 50, 0, 100, 100).Add(34, -1);
    };
    for (int times = 0; times < 2; ++times) {
        draw_stripes();
        file.Brush(0).Add(43, 20, 50 * times, 80, 50 * times + 30);
        draw_stripes();
    }
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{10, 10}, {30, 10}, {70, 10}, {70, 40}, {70, 60}, {70, 90}}),
              "FFFFFF FF0000 0000FF FFFFFF 0000FF FFFFFF");
}

TEST(GDIImport, PatternsInTwoColoursCoverTheGround)
{
    const SDib bits = SDib::MakeBits({"WWWWWWWW"});
    CMetafile file;
    file.Brush(0x0000FF).Add(43, 0, 0, 100, 100).Add(18, 1).Add(25, 0x00FF00);
    file.AddBytes(93, Pack(2, 0) + bits.GetPlaces(32) + bits.GetData()).Add(37, 2).Add(43, 0, 0, 50, 100);
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{25, 50}, {75, 50}}), "00FF00 FF0000");
}

TEST(GDIImport, DashesCanBeToldApartInAllUnitsAndWidths)
{
    // Units for a pixel, and what the style says of the ends.
    for (const auto& [unit, caps] : {std::pair(1, 0x200), {100, 0x200}, {1, 0}, {100, 0}}) {
        CMetafile file;
        file.Add(17, 8).Add(9, 100 * unit, 100 * unit).Add(11, 100, 100);
        file.Add(95, 2, 0, 0, 0, 0, 0x10001 | caps, 8 * unit, 0, 0xFF, 0, 0).Add(37, 2);
        file.Add(27, 0, 50 * unit).Add(54, 100 * unit, 50 * unit);
        EXPECT_EQ(CImportedMetafile(file).GetPixels({{12, 50}, {caps ? 28 : 32, 50}, {50, 50}}), "FF0000 FFFFFF FF0000")
            << unit << ' ' << caps;
    }
}
