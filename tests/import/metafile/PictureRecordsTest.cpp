#include "import/metafile/MetafileTools.h"

using namespace QV;
using Tools::CImportedMetafile;
using Tools::CMetafile;
using Tools::Pack;
using Tools::SDib;

namespace {

constexpr std::uint32_t SourceCopy = 0xCC0020, SourceAnd = 0x8800C6, SourceInvert = 0x660046, SourcePaint = 0xEE0086,
                        PatternInvert = 0x5A0049, BrushAtBlack = 0xB8074A, Nothing = 0xAA0029;
constexpr std::uint32_t BitBlt = 76, StretchBlt = 77, MaskBlt = 78, PlgBlt = 79, SetDIBits = 80, StretchDIBits = 81,
                        AlphaBlend = 114, TransparentBlt = 116;

const SDib corners({"RG", "BY"});

struct SBox {
    int x, y, width, height;
};

std::string MakeBlt(const SDib& dib, std::uint32_t operation, const SBox& to, const SBox& from, bool has_size = true)
{
    const std::size_t size = has_size ? 108 : 100;
    std::string data = Pack(0, 0, 0, 0, to.x, to.y, to.width, to.height, operation, from.x, from.y, 1.f, 0.f, 0.f, 1.f,
                            0.f, 0.f, 0, 0);
    data += dib.GetPlaces(size);
    if (has_size) data += Pack(from.width, from.height);
    return data + dib.GetData();
}

std::string MakeStretch(const SDib& dib, const SBox& to, const SBox& from)
{
    return Pack(0, 0, 0, 0, to.x, to.y, from.x, from.y, from.width, from.height) + dib.GetPlaces(80) +
           Pack(0, SourceCopy, to.width, to.height) + dib.GetData();
}

/// What shows in the quarters of the page: top left, top right, bottom left, bottom right.
std::string ShowQuarters(const CMetafile& file)
{
    std::string letters;
    CImportedMetafile drawing(file);
    for (const auto& [x, y] : {std::pair(25, 25), {75, 25}, {25, 75}, {75, 75}}) {
        const std::string pixel = drawing.GetPixel(std::uint32_t(x), std::uint32_t(y));
        const std::map<std::string, char> names{{"FF0000", 'R'}, {"00FF00", 'G'}, {"0000FF", 'B'},
                                                {"FFFF00", 'Y'}, {"FFFFFF", 'W'}, {"000000", 'K'}};
        const auto name = names.find(pixel);
        letters += name == names.end() ? '?' : name->second;
    }
    return letters;
}

} // namespace

TEST(PictureRecords, ShowTheirCornersInPlace)
{
    const SBox page{0, 0, 100, 100}, whole{0, 0, 2, 2};
    const auto show = [](std::uint32_t type, const std::string& data) {
        CMetafile file;
        return ShowQuarters(file.AddBytes(type, data));
    };
    EXPECT_EQ(show(StretchBlt, MakeBlt(corners, SourceCopy, page, whole)), "RGBY");
    EXPECT_EQ(show(TransparentBlt, MakeBlt(corners, 0x00FF00, page, whole)), "RWBY");
    EXPECT_EQ(show(AlphaBlend, MakeBlt(corners, 0x00FF0000, page, whole)), "RGBY");
    EXPECT_EQ(show(StretchDIBits, MakeStretch(corners, page, whole)), "RGBY");
    EXPECT_EQ(show(StretchDIBits, MakeStretch(SDib({"RG", "BY"}, true), page, whole)), "RGBY");
    // Without a size of the source it is as large as the destination: here half a pixel of it is one of the page.
    const std::string half = Pack(0.02f, 0.f, 0.f, 0.02f);
    EXPECT_EQ(show(BitBlt, MakeBlt(corners, SourceCopy, page, {}, false).replace(44, 16, half)), "RGBY");
    const SDib mask = SDib::MakeBits({"WK", "WW"});
    std::string masked = MakeBlt(corners, 0, page, {}, false).substr(0, 68) + Pack(0, 0) + corners.GetPlaces(128) +
                         Pack(0, 0, 0) + mask.GetPlaces(128 + corners.GetData().size()) + corners.GetData();
    masked.replace(44, 16, half);
    EXPECT_EQ(show(MaskBlt, masked + mask.GetData()), "RWBY");
    const std::string turned =
        Pack(0, 0, 0, 0, 100, 0, 100, 100, 0, 0, 0, 0, 2, 2, 1.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0, 0) +
        corners.GetPlaces(140) + Pack(0, 0, 0, 0, 0, 0, 0) + corners.GetData();
    EXPECT_EQ(show(PlgBlt, turned), "BRYG");
}

TEST(PictureRecords, ShowTheirSourceAlone)
{
    const SBox page{0, 0, 100, 100};
    const auto show = [](std::uint32_t type, const std::string& data) {
        CMetafile file;
        return ShowQuarters(file.AddBytes(type, data));
    };
    // One record counts from the bottom, unless the picture begins at the top.
    EXPECT_EQ(show(StretchBlt, MakeBlt(corners, SourceCopy, page, {0, 0, 2, 1})), "RGRG");
    EXPECT_EQ(show(StretchDIBits, MakeStretch(corners, page, {0, 0, 2, 1})), "BYBY");
    EXPECT_EQ(show(StretchDIBits, MakeStretch(SDib({"RG", "BY"}, true), page, {0, 0, 2, 1})), "RGRG");
    EXPECT_EQ(show(StretchBlt, MakeBlt(corners, SourceCopy, {100, 0, -100, 100}, {0, 0, 2, 2})), "GRYB");
    EXPECT_EQ(show(StretchBlt, MakeBlt(corners, SourceCopy, {0, 0, 50, 50}, {1, 1, 1, 1})), "YWWW");
    // Where y grows upwards.
    CMetafile upwards;
    upwards.Add(17, 8).Add(9, 100, 100).Add(11, 100, -100).Add(12, 0, 100);
    EXPECT_EQ(ShowQuarters(upwards.AddBytes(StretchDIBits, MakeStretch(corners, {0, 100, 100, -100}, {0, 0, 2, 2}))),
              "RGBY");
}

TEST(PictureRecords, BandsMakeOnePicture)
{
    CMetafile file;
    const SDib top({std::string(100, 'R')}), low({std::string(100, 'B')});
    for (int line = 0; line < 100; ++line) {
        SDib band = line < 50 ? low : top;
        // Each tells the size of the whole.
        band.info.replace(8, 4, Pack(100));
        file.AddBytes(SetDIBits,
                      Pack(0, 0, 0, 0, 0, 0, 0, 0, 100, 100) + band.GetPlaces(76) + Pack(0, line, 1) + band.GetData());
    }
    EXPECT_EQ(ShowQuarters(file), "RRBB");
}

TEST(PictureRecords, RasterOperationsLetTheGroundShow)
{
    const SBox page{0, 0, 100, 100}, whole{0, 0, 2, 2};
    using Pictures = std::vector<std::pair<const SDib*, std::uint32_t>>;
    const auto show = [&](const Pictures& pictures) {
        CMetafile file;
        file.Brush(0x00FF00).Add(43, 0, 0, 101, 101).Brush(0xFF0000);
        for (const auto& [dib, operation] : pictures) file.AddBytes(StretchBlt, MakeBlt(*dib, operation, page, whole));
        return ShowQuarters(file);
    };
    const SDib mask = SDib::MakeBits({"KW", "WK"}), icon({"RR", "KK"}), white({"WR", "WB"});
    EXPECT_EQ(show({{&mask, SourceAnd}}), "KGGK");
    EXPECT_EQ(show({{&icon, SourcePaint}}), "RRGG");
    EXPECT_EQ(show({{&white, SourceAnd}}), "GRGB");
    EXPECT_EQ(show({{&mask, BrushAtBlack}}), "BGGB");
    EXPECT_EQ(show({{&mask, Nothing}}), "GGGG");
    EXPECT_EQ(show({{&corners, SourceInvert}, {&mask, SourceAnd}, {&corners, SourceInvert}}), "RGGY");
    EXPECT_EQ(show({{&mask, PatternInvert}, {&mask, SourceAnd}, {&mask, PatternInvert}}), "BGGB");
    EXPECT_EQ(show({{&mask, SourcePaint}, {&corners, SourceAnd}}), "GGBG");
}

TEST(PictureRecords, AShapeInBlackCutsThePictureAroundIt)
{
    const std::string picture = MakeBlt(corners, SourceInvert, {0, 0, 100, 100}, {0, 0, 2, 2});
    const std::string region = Pack(32, 1, 1, 16, 0, 0, 50, 100, 0, 0, 50, 100), bounds = Pack(0, 0, 0, 0, 48);
    const std::pair<std::uint32_t, std::string> shapes[] = {
        {43, Pack(0, 0, 50, 100)}, {71, bounds + Pack(1) + region}, {74, bounds + region}};
    for (const auto& [type, shape] : shapes) {
        const auto show = [&, type = type, &shape = shape](std::uint32_t brush) {
            CMetafile file;
            file.AddBytes(StretchBlt, picture).Brush(brush).AddBytes(type, shape).AddBytes(StretchBlt, picture);
            return ShowQuarters(file);
        };
        EXPECT_EQ(show(0), "RWBW") << type;
        // Nothing belongs together here.
        EXPECT_EQ(show(0x0000FF), "RGBY") << type;
    }
}

TEST(PictureRecords, MasksMayBePartsOfOnePicture)
{
    const SDib masks = SDib::MakeBits({"KWWK", "WKKW"});
    const SBox page{0, 0, 100, 100};
    CMetafile file;
    for (const int x : {0, 2}) {
        file.AddBytes(StretchBlt, MakeBlt(masks, SourcePaint, page, {x, 0, 2, 2}));
        file.AddBytes(StretchBlt, MakeBlt(corners, SourceAnd, page, {0, 0, 2, 2}));
    }
    EXPECT_EQ(ShowQuarters(file), "RGBY");
}

TEST(PictureRecords, WhatIsRepeatedIsStoredOnce)
{
    CMetafile file;
    file.Add(39, 1, 2, 0x0000FF, 4).Add(37, 1);
    for (int index = 0; index < 50; ++index) {
        file.Add(43, index, index, 100, 100);
        file.AddBytes(StretchBlt, MakeBlt(corners, SourceCopy, {index, 0, 50, 50}, {0, 0, 2, 2}));
    }
    CImportedMetafile drawing(file);
    PDF::IDictionary& resources = *drawing.GetForm().GetStream().GetDictionary("Resources");
    EXPECT_EQ(resources.GetDictionary("XObject")->GetCount(), 1u);
    EXPECT_EQ(resources.GetDictionary("Pattern")->GetCount(), 1u);
}
