#include "ooxml/layout/ImageCache.h"

#include "codecs/images/StreamBitmap.h"
#include "content/objects/RichCollection.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/OfficeFile.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;
using namespace std::string_literals;

namespace {

/// Four pixels beside each other: red, green, blue, white.
std::string MakeBmp()
{
    const auto number = [](std::uint32_t value) { return std::string(reinterpret_cast<const char*>(&value), 4); };
    return "BM" + number(66) + number(0) + number(54) + number(40) + number(4) + number(1) + "\1\0\x18\0"s + number(0) +
           number(12) + number(2835) + number(2835) + number(0) + number(0) + "\0\0\xFF\0\xFF\0\xFF\0\0\xFF\xFF\xFF"s;
}

class OfficePictures : public testing::Test {
protected:
    OfficePictures()
    {
        package.GetEntry("a.bmp", true).SetData(Tools::MakeStream(MakeBmp()), true);
        const std::string drawing = "<svg xmlns='http://www.w3.org/2000/svg' width='20' height='10'>"
                                    "<path fill='red' d='M0 0h10v10H0z'/><path fill='lime' d='M10 0h10v10H10z'/></svg>";
        package.GetEntry("a.svg", true).SetData(Tools::MakeStream(drawing), true);
    }

    /// The colours of a row of a page, by the middle of each 10 points; "-" is the empty page.
    std::string Show(const OOXML::Drawing::CGraphicData& graphic, const qv_rect& frame, bool is_column = false)
    {
        const auto page = pages->GetProvider().AddPage(60, 60, false);
        CImageCache(package, pages->GetProvider()).DrawImage(page->GetCollection(), graphic, frame);
        const std::uint32_t last = pages->GetPageCount() - 1;
        const auto picture =
            pages->RenderPages({ColorKind::RGB, {0, 0, 0}}, 72, last, last)->ConvertTo(Graphics::PixelBGRA32);
        std::string colors;
        for (std::uint32_t place = 5; place < 60; place += 10)
            colors += Describe(*picture, is_column ? 25 : place, is_column ? place : 25);
        return colors;
    }
    static char Describe(Graphics::IBitmapData& picture, std::uint32_t x, std::uint32_t y)
    {
        const std::uint8_t* pixel = picture.GetRow(y) + x * 4;
        return "-bg?r??w"[(pixel[0] > 128) | (pixel[1] > 128) << 1 | (pixel[2] > 128) << 2];
    }

    OPC::Package package;
    ISmartPtr<OOXML::CBaseDocument> pages = MakeRef<OOXML::CBaseDocument>();
};

} // namespace

TEST_F(OfficePictures, WhatIsCutOffLeavesRoomForTheRest)
{
    const qv_rect frame{10, 10, 40, 40};
    OOXML::Drawing::CGraphicData graphic{
        .kind = OOXML::Drawing::GraphicKind::Picture, .part = "a.bmp", .crop = {}, .rect = {}, .rotation = 0};
    EXPECT_EQ(Show(graphic, frame), "-rgbw-");
    graphic.crop = {0.25, 0, 0.25, 0};
    EXPECT_EQ(Show(graphic, frame), "-ggbb-");
    graphic.rotation = 90;
    EXPECT_EQ(Show(graphic, frame, true), "-ggbb-");
    graphic.crop = {-0.5, 0, -0.5, 0};
    EXPECT_EQ(Show(graphic, frame, true), "--gw--");
    graphic = {.kind = OOXML::Drawing::GraphicKind::Picture, .part = "a.svg", .crop = {}, .rect = {}, .rotation = 0};
    EXPECT_EQ(Show(graphic, frame), "-rrgg-");
    graphic.part = "lost.bmp";
    EXPECT_EQ(Show(graphic, frame), "------");
}

TEST_F(OfficePictures, MayBeMirroredAndWashedOut)
{
    OOXML::Drawing::CGraphicData graphic{
        .kind = OOXML::Drawing::GraphicKind::Picture, .part = "a.bmp", .crop = {}, .rect = {}};
    graphic.is_flipped_across = true;
    EXPECT_EQ(Show(graphic, {10, 10, 40, 40}), "-wbgr-");
    graphic.rotation = 90;
    graphic.is_flipped_across = false;
    graphic.is_flipped_down = true;
    EXPECT_EQ(Show(graphic, {10, 10, 40, 40}, true), "-rgbw-") << "mirrored before it is turned";
    graphic.opacity = 0.3;
    EXPECT_EQ(Show(graphic, {10, 10, 40, 40}, true), "------");
}
