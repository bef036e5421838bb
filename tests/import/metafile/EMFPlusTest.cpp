/*
 * Builds small EMF+ drawings record by record, imports them and compares the colours of single
 * pixels. Begin writes the header that the other records follow. Plus appends a record from its
 * type, its flags and the bytes that Pack makes of the values, so the type of each value matters:
 * 0 and 0.f are different fields. Records of type 0x4008 store brushes, pens, images and other
 * objects, which later records use. Test points are chosen so that a wrong shape, order or state
 * changes the colour of at least one.
 */
#include "import/metafile/MetafileTools.h"

using namespace QV;
using Tools::CImportedMetafile;
using Tools::CMetafile;
using Tools::Pack;

namespace {

// With IsColor the brush field of a record holds a colour; without it, the number of a stored
// object. The same bit in a 0x4008 record marks a piece of an object.
constexpr std::uint16_t IsColor = 0x8000, Brush = 0x0100, Pen = 0x0200, Path = 0x0300, Region = 0x0400, Image = 0x0500;
// Colours of EMF+ have alpha in the highest byte, then red, green and blue. Those given to
// CMetafile::Brush for GDI have red in the lowest, so 0x0000FF is red there.
constexpr std::uint32_t Version = 0xDBC01002, OpaqueRed = 0xFFFF0000, OpaqueGreen = 0xFF00FF00, OpaqueBlue = 0xFF0000FF;

/// A drawing of nothing but EMF+, in pixels.
CMetafile Begin(std::uint16_t dual = 0)
{
    CMetafile file;
    file.Plus(0x4001, dual, Pack(Version, 1, 96, 96));
    return file;
}

std::string MakeRectangles(std::uint32_t brush, float x, float y, float width, float height)
{
    return Pack(brush, 1, x, y, width, height);
}

} // namespace

// The GDI rectangle comes after the red one, yet doesn't cover it in the last check: here one kind
// of records is drawn and the other left out.
TEST(EMFPlus, AloneIsReadWithoutBeingAskedFor)
{
    CMetafile file = Begin();
    file.Plus(0x400A, IsColor, MakeRectangles(OpaqueRed, 0, 0, 100, 100));
    EXPECT_EQ(CImportedMetafile(file, 0).GetPixel(50, 50), "FF0000");
    // Beside the records of GDI it is left out unless it is wanted.
    CMetafile both = Begin(1);
    both.Plus(0x400A, IsColor, MakeRectangles(OpaqueRed, 0, 0, 100, 100)).Brush(0x00FF00).Add(43, 0, 0, 100, 100);
    EXPECT_EQ(CImportedMetafile(both, 0).GetPixel(50, 50), "00FF00");
    EXPECT_EQ(CImportedMetafile(both).GetPixel(50, 50), "FF0000");
}

// The GDI rectangle follows a clip to the left half and a nearly clear colour. Red at (80, 20)
// shows that neither reaches it. The green one comes after it and is still clipped: it shows at x
// 25 but not at x 80.
TEST(EMFPlus, NeitherKindLeavesItsStateToTheOther)
{
    CMetafile file = Begin(1);
    file.Plus(0x4032, 0, Pack(0.f, 0.f, 50.f, 100.f));
    file.Plus(0x400A, IsColor, MakeRectangles(0x20FF0000, 0, 0, 100, 100)).Plus(0x4004, 0, "");
    file.Brush(0x0000FF).Add(43, 60, 0, 100, 100);
    file.Plus(0x400A, IsColor, MakeRectangles(OpaqueGreen, 0, 50, 100, 50));
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{80, 20}, {25, 75}, {80, 75}}), "FF0000 00FF00 FF0000");
}

// The sweeps are 90, 90 and 180 degrees. As y grows downwards, the first slice is the lower right
// quarter and the last one covers the upper half.
TEST(EMFPlus, SlicesOfAPieFillTheCircle)
{
    CMetafile file = Begin();
    const std::uint32_t colors[] = {OpaqueRed, OpaqueGreen, OpaqueBlue};
    const float starts[] = {0, 90, 180, 360};
    for (int slice = 0; slice < 3; ++slice)
        file.Plus(0x4010, IsColor,
                  Pack(colors[slice], starts[slice], starts[slice + 1] - starts[slice], 10.f, 10.f, 80.f, 80.f));
    // Clockwise from the right.
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{65, 65}, {35, 65}, {35, 35}, {65, 35}}),
              "FF0000 00FF00 0000FF 0000FF");
}

// The cap is 3 by 3 in units of the pen width of 10, so the head runs from x 60 to 90. At 63 it
// reaches 15 * 27 / 30 = 13.5 from the middle, which covers y 62. At 87 it reaches 1.5, so y 47 is
// free, though a line of half width 5 would cover it.
TEST(EMFPlus, ArrowsEndInASharpHead)
{
    CMetafile file = Begin();
    const std::string cap = Pack(Version, 1, 3.f, 3.f, 0.f, 1, 0, 0, 0, 10.f, 1.f, 0.f, 0.f, 0.f, 0.f);
    file.Plus(0x4008, Pen,
              Pack(Version, 0, 0x1000, 0, 10.f, std::uint32_t(cap.size())) + cap + Pack(Version, 0, OpaqueRed));
    file.Plus(0x400D, 0, Pack(2, 10.f, 50.f, 90.f, 50.f));
    // The head is 30 wide and 30 long. Its point ends the line, which would be wider there.
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{40, 50}, {63, 62}, {55, 62}, {87, 47}, {92, 50}}),
              "FF0000 FF0000 FFFFFF FFFFFF FFFFFF");
}

// The line ends at x 70 and reaches 10 to each side. The points ask for something wider than the
// line at 40, for its end passing 70 by 4, for that being wider than the line, and for its passing
// 70 by 16. End 0x14 is the one that stops at 70 and widens backwards.
TEST(EMFPlus, LinesHaveTheEndsThatTheirPenNames)
{
    const auto draw = [](std::uint32_t end) {
        CMetafile file = Begin();
        file.Plus(0x4008, Pen, Pack(Version, 0, 4, 0, 20.f, end, Version, 0, OpaqueRed));
        file.Plus(0x400D, 0, Pack(2, 10.f, 50.f, 70.f, 50.f));
        return CImportedMetafile(file).GetPixels({{40, 64}, {74, 50}, {74, 62}, {86, 50}});
    };
    EXPECT_EQ(draw(3), "FFFFFF FF0000 FFFFFF FFFFFF");
    EXPECT_EQ(draw(0x11), "FFFFFF FF0000 FF0000 FFFFFF");
    EXPECT_EQ(draw(0x12), "FFFFFF FF0000 FF0000 FF0000");
    EXPECT_EQ(draw(0x13), "FFFFFF FF0000 FF0000 FF0000");
    EXPECT_EQ(draw(0x14), "FF0000 FFFFFF FFFFFF FFFFFF");
}

// The ground has no red, so the red of a pixel tells how opaque the fade is there. It falls from
// 255 to 0 over 50 pixels, with about half at 25, and starts anew at 50.
TEST(EMFPlus, FadesLetTheGroundShowThrough)
{
    CMetafile file = Begin();
    file.Plus(0x400A, IsColor, MakeRectangles(OpaqueBlue, 0, 0, 100, 100));
    // From red to nothing, and the same again.
    file.Plus(0x4008, Brush, Pack(Version, 4, 0, 0, 0.f, 0.f, 50.f, 50.f, OpaqueRed, 0x00FF0000u, 0, 0));
    file.Plus(0x400A, 0, MakeRectangles(0, 0, 0, 100, 100));
    CImportedMetafile drawing(file);
    const auto get_red = [&](std::uint32_t x) { return std::stoul(drawing.GetPixel(x, 50).substr(0, 2), nullptr, 16); };
    EXPECT_GT(get_red(2), 230u);
    EXPECT_NEAR(double(get_red(25)), 128, 10);
    EXPECT_LT(get_red(48), 20u);
    EXPECT_GT(get_red(52), 230u);
}

// The first digit of a colour pair is enough: "F" means at least 240 of 255. At y 98 about 97
// percent of the way to the outline is done, which gives a blue of 247.
TEST(EMFPlus, PathGradientsRunToTheirOutline)
{
    CMetafile file = Begin();
    const std::string corners = Pack(4, 0.f, 0.f, 100.f, 0.f, 100.f, 100.f, 0.f, 100.f);
    file.Plus(0x4008, Brush, Pack(Version, 3, 0, 0, OpaqueRed, 50.f, 50.f, 1, OpaqueBlue) + corners);
    file.Plus(0x400A, 0, MakeRectangles(0, 0, 0, 100, 100));
    CImportedMetafile drawing(file);
    EXPECT_EQ(drawing.GetPixel(50, 50).substr(0, 1), "F");
    EXPECT_EQ(drawing.GetPixel(1, 50).substr(4, 1), "F");
    EXPECT_EQ(drawing.GetPixel(50, 98).substr(4, 1), "F");
}

/// In letters of 20 pixels, and a box in the upper left corner.
static CMetafile MakeText(const std::u16string& face, const std::u16string& text, float width, float height)
{
    const auto to_bytes = [](const std::u16string& units) {
        return std::string(reinterpret_cast<const char*>(units.data()), 2 * units.size());
    };
    CMetafile file = Begin();
    // Lengths count UTF-16 units, while the bytes after them are twice as many.
    file.Plus(0x4008, 0x0600, Pack(Version, 20.f, 2, 0, 0, std::uint32_t(face.size())) + to_bytes(face) + Pack(0));
    return file.Plus(0x401C, IsColor,
                     Pack(OpaqueRed, 0xFF, std::uint32_t(text.size()), 0.f, 0.f, width, height) + to_bytes(text) +
                         Pack(0));
}

// Looks along the single row 12, which runs through the first line of text. The second column is
// not included.
static bool IsShown(CImportedMetafile& drawing, const std::pair<std::uint32_t, std::uint32_t>& columns)
{
    bool is_shown = false;
    for (std::uint32_t x = columns.first; x < columns.second; ++x) is_shown |= drawing.GetPixel(x, 12) != "FFFFFF";
    return is_shown;
}

// No such font is expected, so another one with other widths stands in. The second "MM" must stay
// beside the first and not wrap out of a box that has room for one line.
TEST(EMFPlus, TextsFitIntoTheirBoxesInOtherFonts)
{
    CImportedMetafile drawing(MakeText(u"Nobody Has This", u"MM MM", 68, 24));
    EXPECT_TRUE(IsShown(drawing, {45, 65}));
}

// MakeText serves for its font here, since a space leaves no mark. Row 52 lies just below the
// baseline at 50, where the full block reaches and the Hebrew letters don't, so red at 45 shows
// that the block kept its place at 40.
TEST(EMFPlus, LettersWithPlacesStayThere)
{
    CMetafile file = MakeText(u"Arial", u" ", 50, 50);
    file.Plus(0x4036, IsColor, Pack(OpaqueRed, 1, 0, 3, u'א', u'█', u'ב', 70.f, 50.f, 40.f, 50.f, 10.f, 50.f));
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{15, 52}, {45, 52}, {75, 52}}), "FFFFFF FF0000 FFFFFF");
}

// Two letters of 20 pixels fit into 45, but the full stop doesn't. As it may not begin a line, it
// takes the second letter down with it, which leaves the first line empty from 22 on.
TEST(EMFPlus, NoLineBeginsWithAFullStop)
{
    CImportedMetafile drawing(MakeText(u"MS Mincho", u"東京。", 45, 80));
    EXPECT_TRUE(IsShown(drawing, {0, 20}));
    EXPECT_FALSE(IsShown(drawing, {22, 45}));
}

// An operator stands before its two operands, which may be operators themselves. The letters give
// the quarters from upper left to lower right, row by row. Left minus top leaves the lower left
// one, "..R."; operator 5 takes them the other way round and gives ".R..".
TEST(EMFPlus, RegionsCombine)
{
    const auto rectangle = [](float x, float y, float width, float height) {
        return Pack(0x10000000, x, y, width, height);
    };
    const std::string left = rectangle(0, 0, 50, 100), top = rectangle(0, 0, 100, 50), all = Pack(0x10000003),
                      none = Pack(0x10000002);
    const std::pair<std::string, std::string> cases[] = {
        {Pack(1) + left + top, "R..."},  {Pack(2) + left + top, "RRR."},
        {Pack(3) + left + top, ".RR."},  {Pack(4) + left + top, "..R."},
        {Pack(5) + left + top, ".R.."},  {Pack(4) + all + left, ".R.R"},
        {Pack(1) + left + none, "...."}, {Pack(3) + all + (Pack(4) + all + left), "R.R."}};
    for (const auto& [region, shown] : cases) {
        CMetafile file = Begin();
        file.Plus(0x4008, Region, Pack(Version, 0) + region).Plus(0x4034, 0, "");
        file.Plus(0x400A, IsColor, MakeRectangles(OpaqueRed, 0, 0, 100, 100));
        CImportedMetafile drawing(file);
        std::string found;
        for (const auto& [x, y] : {std::pair(25, 25), {75, 25}, {25, 75}, {75, 75}})
            found += drawing.GetPixel(std::uint32_t(x), std::uint32_t(y)) == "FF0000" ? 'R' : '.';
        EXPECT_EQ(found, shown);
    }
}

// The image has 36 bytes and is cut after 20, before its pixels. Each piece repeats the total
// size.
TEST(EMFPlus, ObjectsComeInPieces)
{
    // Two pixels of a bitmap with alpha, cut in the middle.
    const std::string image = Pack(Version, 1, 2, 1, 8, 0x0026200A, 0, 0xFFFF0000, 0xFF00FF00);
    CMetafile file = Begin();
    const auto total = std::uint32_t(image.size());
    file.Plus(0x4008, 0x8000 | Image, Pack(total) + image.substr(0, 20));
    file.Plus(0x4008, 0x8000 | Image, Pack(total) + image.substr(20));
    file.Plus(0x401A, 0, Pack(1, 2, 0.f, 0.f, 2.f, 1.f, 0.f, 0.f, 100.f, 100.f));
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{10, 50}, {90, 50}}), "FF0000 00FF00");
}

TEST(EMFPlus, WholeMetafilesAreNoTiles)
{
    const std::string inner = CMetafile().Brush(0x0000FF).Add(43, 0, 0, 100, 100).Add(14, 0, 0, 20).Get();
    CMetafile file = Begin();
    file.Plus(0x4008, Image, Pack(Version, 2, 4, std::uint32_t(inner.size())) + inner);
    file.Plus(0x4008, 0x0801, Pack(Version, 0, 0, 0, 0, 0));
    // Its frame has 99 pixels and the last one.
    file.Plus(0x401A, 0, Pack(1, 2, 0.f, 0.f, 100.f, 100.f, 0.f, 0.f, 50.f, 50.f));
    CImportedMetafile drawing(file);
    EXPECT_EQ(drawing.GetPixels({{48, 48}, {52, 52}}), "FF0000 FFFFFF");
    // The picture must not be written as a tiling pattern.
    EXPECT_EQ(drawing.GetContent().find("/Pattern"), std::string::npos);
}

// The three values hold the indices 0 and 1 with 1, 4 and 8 bits for each pixel: 0x40 begins with
// the bits 01, 0x01 has the half bytes 0 and 1, and 0x100 is stored as the bytes 0 and 1. Index 0
// is clear, so the red ground shows on the left.
TEST(EMFPlus, PalettesMayHaveClearColours)
{
    const std::string palette = Pack(1, 2, 0x00000000, OpaqueBlue);
    const std::pair<std::uint32_t, std::uint32_t> kinds[] = {
        {0x00030101, 0x40}, {0x00030402, 0x01}, {0x00030803, 0x100}};
    for (const auto& [format, pixels] : kinds) {
        CMetafile file = Begin();
        file.Plus(0x400A, IsColor, MakeRectangles(OpaqueRed, 0, 0, 100, 100));
        file.Plus(0x4008, Image, Pack(Version, 1, 2, 1, 4, format, 0) + palette + Pack(pixels));
        file.Plus(0x401A, 0, Pack(0, 2, 0.f, 0.f, 2.f, 1.f, 0.f, 0.f, 100.f, 100.f));
        EXPECT_EQ(CImportedMetafile(file).GetPixels({{10, 50}, {90, 50}}), "FF0000 0000FF") << format;
    }
}

// The source of 10 by 10 goes to a square of 50 at (50, 50), so the red rectangle covers x 50 to
// 75. After the container ends, the same rectangle in green covers 5 by 10 pixels in the corner;
// with the mapping still in force it would hide the red.
TEST(EMFPlus, ContainersMapTheirSource)
{
    CMetafile file = Begin();
    file.Plus(0x4027, 2, Pack(50.f, 50.f, 50.f, 50.f, 0.f, 0.f, 10.f, 10.f, 1));
    file.Plus(0x400A, IsColor, MakeRectangles(OpaqueRed, 0, 0, 5, 10)).Plus(0x4029, 0, Pack(1));
    file.Plus(0x400A, IsColor, MakeRectangles(OpaqueGreen, 0, 0, 5, 10));
    EXPECT_EQ(CImportedMetafile(file).GetPixels({{60, 90}, {90, 90}, {2, 5}, {20, 5}}), "FF0000 FFFFFF 00FF00 FFFFFF");
}
