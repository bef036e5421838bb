// Objects that a program makes on a page show as they were meant once they are page content.
#include "content/objects/RichComposite.h"
#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "content/ContentTools.h"

using namespace QV;
using namespace QV::Content;

namespace {

constexpr double size = 100;

/// Red and green above blue and black.
ISmartPtr<Graphics::IBitmapData> MakeQuarters()
{
    constexpr std::uint8_t rows[2][6] = {{255, 0, 0, 0, 255, 0}, {0, 0, 255, 0, 0, 0}};
    const auto picture = Graphics::CStreamBitmap::Create(2, 2, Graphics::PixelRGB24);
    picture->SetResolution(96);
    for (std::uint32_t row = 0; row < 2; ++row) {
        std::copy_n(rows[row], 6, picture->GetRow(row));
        picture->CommitRow(row);
    }
    return picture;
}

IBrush& MakeColor(IRichContent& content, float red, float green, float blue)
{
    return content.CreateSolidBrush(CColorValue(ColorKind::RGB, {red, green, blue}));
}

CRichVector& AddPainted(IRichContent& content, IBrush& brush, const qv_rect& place = {0, 0, size, size})
{
    CRichVector& box = Tools::AddBox(content.GetObjects(), place);
    box.SetFillBrush(&brush);
    return box;
}

/// What shows at some points, counted from the lower left corner: the first letter of a colour for each.
std::string Look(const std::function<void(CRichContent&)>& make, std::initializer_list<qv_point> points)
{
    const auto document = PDF::CDoc::Create();
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->AddPage();
    page->SetMediaBox({0, 0, size, size});
    {
        const auto content = QueryInterface<CRichContent>(page->CreateRichContent(0));
        make(*content);
    }
    const auto picture = QueryInterface<Graphics::IBitmapDataEx>(page->RenderToBitmap({}, nullptr, 0, 0));
    std::string colors;
    for (const qv_point& point : points) {
        const std::uint8_t* pixel = picture->GetRow(std::uint32_t(size - point.y)) + 3 * int(point.x);
        const int code = (pixel[0] > 192) * 4 + (pixel[1] > 192) * 2 + (pixel[2] > 192);
        colors += "kbgcrmyw"[code];
    }
    return colors;
}

} // namespace

TEST(MadeObjects, PicturesAreTilesInEachMode)
{
    const std::pair<TileMode, const char*> modes[] = {{TileMode::None, "rgbk wwww wwww"},
                                                      {TileMode::Tile, "rgbk rgbk rgbk"},
                                                      {TileMode::FlipX, "rgbk grkb rgbk"},
                                                      {TileMode::FlipY, "rgbk rgbk bkrg"},
                                                      {TileMode::FlipXY, "rgbk grkb bkrg"}};
    for (const auto& [mode, expected] : modes) {
        const auto make = [mode = mode](CRichContent& content) {
            auto& brush = static_cast<IImageBrush&>(content.CreateBrush(BrushKind::Image));
            brush.SetImage(MakeQuarters());
            brush.SetViewport({0, 0, 20, 20});
            brush.SetTileMode(mode);
            AddPainted(content, brush);
        };
        std::string seen;
        for (const qv_point& cell : {qv_point(0, 0), qv_point(20, 0), qv_point(0, 20)}) {
            if (!seen.empty()) seen += ' ';
            seen += Look(
                make, {cell + qv_point(5, 15), cell + qv_point(15, 15), cell + qv_point(5, 5), cell + qv_point(15, 5)});
        }
        EXPECT_EQ(seen, expected) << int(mode);
    }
}

TEST(MadeObjects, GradientsAndCells)
{
    const auto set_stops = [](CRichContent& content, IGradientBrush& brush) {
        IColorStops& stops = content.CreateColorStops();
        for (const auto& [offset, color] : {std::pair(0.0, CColorValue(ColorKind::RGB, {1, 0, 0})),
                                            std::pair(0.5, CColorValue(ColorKind::RGB, {1, 0, 0})),
                                            std::pair(0.5, CColorValue(ColorKind::RGB, {0, 0, 1})),
                                            std::pair(1.0, CColorValue(ColorKind::RGB, {0, 0, 1}))})
            stops.AddStop(offset, color);
        brush.SetColorStops(stops);
    };
    const auto linear = [&](CRichContent& content) {
        auto& brush = static_cast<ILinearGradientBrush&>(content.CreateBrush(BrushKind::LinearGradient));
        set_stops(content, brush);
        brush.SetEndPoint({50, 0});
        brush.SetMatrix({2, 0, 0, 2, 0, 0});
        AddPainted(content, brush);
    };
    EXPECT_EQ(Look(linear, {{10, 50}, {45, 50}, {55, 50}, {90, 50}}), "rrbb");
    const auto radial = [&](CRichContent& content) {
        auto& brush = static_cast<IRadialGradientBrush&>(content.CreateBrush(BrushKind::RadialGradient));
        set_stops(content, brush);
        brush.SetFirstCircle({{50, 50}, 0});
        brush.SetSecondCircle({{50, 50}, 40});
        AddPainted(content, brush);
    };
    EXPECT_EQ(Look(radial, {{50, 50}, {50, 65}, {50, 75}, {5, 50}}), "rrbb");
    const auto cells = [](CRichContent& content) {
        const ISmartPtr<IRichContent> cell = content.CreateSubContent(20, 20);
        AddPainted(*cell, MakeColor(*cell, 0, 1, 0), {0, 0, 10, 20});
        auto& brush = static_cast<IPatternBrush&>(content.CreateBrush(BrushKind::Pattern));
        brush.SetContent(*cell);
        brush.SetTileMode(TileMode::Tile);
        AddPainted(content, brush);
    };
    EXPECT_EQ(Look(cells, {{5, 5}, {15, 5}, {45, 45}, {55, 45}}), "gwgw");
}

TEST(MadeObjects, BrushesWithoutAnythingToPaintShowNothing)
{
    EXPECT_EQ(Look(
                  [](CRichContent& content) {
                      AddPainted(content, MakeColor(content, 1, 0, 0), {0, 0, 50, 100});
                      AddPainted(content, content.CreateBrush(BrushKind::LinearGradient), {50, 0, 50, 50});
                      AddPainted(content, content.CreateBrush(BrushKind::Pattern), {50, 50, 50, 50});
                  },
                  {{25, 50}, {75, 25}, {75, 75}}),
              "rww");
}

TEST(MadeObjects, LookTheSameWithoutTheirGroup)
{
    const std::initializer_list<qv_point> points = {{10, 10}, {30, 30}, {30, 70}, {70, 30}, {70, 70}, {95, 95}};
    const auto make = [](CRichContent& content) -> IRichGroup& {
        auto& group = Tools::Add<CRichGroup>(content.GetObjects());
        group.SetMatrix(qv_matrix::Scaling(0.5, 0.5));
        IRichCollection& children = group.GetChildren();
        CRichVector& box = Tools::AddBox(children, {0, 0, 200, 200});
        box.SetFillBrush(&MakeColor(content, 0, 0, 1));
        auto& picture = Tools::Add<CRichRaster>(children);
        picture.SetBitmap(MakeQuarters());
        picture.SetMatrix(qv_matrix(50, 0, 0, 50, 20, 20));
        CRichVector& clipped = Tools::AddBox(children, {0, 0, 200, 200});
        IPath& half = content.CreatePath();
        half.AddRectangle({100, 0, 100, 100}, true, true);
        clipped.SetClipPath(&half);
        return group;
    };
    const auto look = [&](auto frame, bool ungroup) {
        return Look(
            [&](CRichContent& content) {
                frame(content, make(content));
                if (ungroup) content.GetObjects().Ungroup(0);
            },
            points);
    };
    const auto check = [&](auto frame) {
        const std::string before = look(frame, false);
        EXPECT_NE(before, look([](CRichContent&, IRichGroup&) {}, false));
        EXPECT_EQ(before, look(frame, true));
    };
    check([](CRichContent& content, IRichGroup& group) {
        IPath& path = content.CreatePath();
        path.AddEllipse({10, 10, 180, 180}, true, true);
        group.SetClipPath(&path);
    });
    check([](CRichContent& content, IRichGroup& group) {
        CRichVector& mask = AddPainted(content, MakeColor(content, 0, 0, 0), {0, 0, 200, 100});
        group.SetMask(&mask);
        content.GetObjects().Remove(1);
    });
    check([](CRichContent&, IRichGroup& group) { group.SetOpacity(0.1); });
}

TEST(MadeObjects, PicturesAndMasks)
{
    const auto place = [](IRichObject& object) { object.SetMatrix({50, 0, 0, 50, 0, 0}); };
    EXPECT_EQ(Look(
                  [&](CRichContent& content) {
                      auto& picture = Tools::Add<CRichRaster>(content.GetObjects());
                      picture.SetBitmap(MakeQuarters());
                      place(picture);
                  },
                  {{25, 75}, {75, 75}, {25, 25}, {75, 25}}),
              "rgbk");
    // A picture that is drawn with different masks is two pictures in the file.
    EXPECT_EQ(Look(
                  [&](CRichContent& content) {
                      const ISmartPtr<ISharedBitmap> shared = content.CreateSharedBitmap();
                      shared->SetBitmap(MakeQuarters());
                      for (const std::uint8_t opacity : {255, 0}) {
                          auto& picture = Tools::Add<CRichRaster>(content.GetObjects());
                          picture.SetSharedBitmap(shared);
                          picture.SetMatrix({25, 0, 0, 50, opacity ? 0.0 : 50.0, 0});
                          auto& mask = Tools::Add<CRichRaster>(content.GetObjects());
                          mask.SetBitmap(Tools::MakePicture(2, 2, opacity));
                          picture.SetMask(&mask);
                          content.GetObjects().Remove(content.GetObjects().GetCount() - 1);
                      }
                  },
                  {{10, 75}, {40, 75}, {60, 75}, {90, 75}}),
              "rgww");
    const auto mask_with = [&](auto make_mask) {
        return [make_mask](CRichContent& content) {
            CRichVector& box = AddPainted(content, MakeColor(content, 0, 0, 1));
            IRichObject& mask = make_mask(content);
            mask.SetMatrix({});
            box.SetMask(&mask);
            content.GetObjects().Remove(1);
        };
    };
    EXPECT_EQ(Look(mask_with([](CRichContent& content) -> IRichObject& {
                       return AddPainted(content, MakeColor(content, 0, 0, 0), {0, 0, 50, 50});
                   }),
                   {{25, 75}, {75, 75}, {25, 25}}),
              "bww");
    EXPECT_EQ(Look(mask_with([](CRichContent& content) -> IRichObject& {
                       const ISmartPtr<IRichContent> inner = content.CreateSubContent(50, 50);
                       AddPainted(*inner, MakeColor(*inner, 1, 1, 1), {0, 0, 50, 50});
                       auto& shown = Tools::Add<CRichComposite>(content.GetObjects());
                       shown.SetRichContent(*inner);
                       return shown;
                   }),
                   {{25, 75}, {75, 75}, {25, 25}}),
              "bww");
}
