#include "system/drawing/Pixels.h"
#include "system/drawing/Rasterizer.h"
#include "system/drawing/RowPainting.h"
#include "system/drawing/Target.h"

using namespace QV;
using namespace QV::Drawing;

namespace {

const Color Black{0, 0, 0, 1}, White{1, 1, 1, 1}, Red{1, 0, 0, 1};

StrokeStyle Dashed(std::vector<double> dashes, Cap cap = Cap::Flat)
{
    StrokeStyle style;
    style.start_cap = style.end_cap = style.dash_cap = cap;
    style.dashes = std::move(dashes);
    return style;
}

StrokeStyle Capped(Cap start, Cap end)
{
    StrokeStyle style;
    style.start_cap = start;
    style.end_cap = end;
    return style;
}

class DrawingOnBitmap : public testing::Test {
protected:
    DrawingOnBitmap() : bitmap(Bitmap::Create({100, 100})), target(Target::CreateForBitmap(bitmap))
    {
        target->Clear(White);
    }
    int Gray(int x, int y) const { return int(bitmap->GetPixels(y)[x] & 255); }
    void FillRect(double x, double y, double width, double height, const Color& color = Black)
    {
        target->FillGeometry(*Geometry::CreateRectangle({x, y, width, height}), *Brush::CreateSolid(color));
    }
    /// Sum of darkness in whole black pixels.
    double GetInk() const
    {
        double ink = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) ink += 1 - Gray(x, y) / 255.0;
        return ink;
    }

    ISmartPtr<Bitmap> bitmap;
    TargetPtr target;
};

} // namespace

TEST_F(DrawingOnBitmap, ShapesCoverTheirArea)
{
    target->FillGeometry(*Geometry::CreateEllipse({10.3, 20.7, 50, 30}), *Brush::CreateSolid(Black));
    EXPECT_NEAR(GetInk(), std::numbers::pi * 25 * 15, 3);
    target->Clear(White);
    target->SetTransform(qv_matrix::Rotation(30) * qv_matrix::Translation(50, 20));
    FillRect(0, 0, 40, 20);
    EXPECT_NEAR(GetInk(), 800, 3);
    target->Clear(White);
    target->SetTransform({});
    FillRect(10.5, 10.25, 3, 2);
    EXPECT_NEAR(GetInk(), 6, 0.05);
    EXPECT_EQ(Gray(10, 11), 127);
}

TEST_F(DrawingOnBitmap, StrokesHaveTheirWidth)
{
    GeometryBuilder builder;
    builder.MoveTo(20, 50);
    builder.LineTo(80, 50);
    const GeometryPtr line = builder.Finish();
    const std::pair<StrokeStyle, double> cases[] = {
        {{}, 60 * 6},
        {Capped(Cap::Square, Cap::Square), 66 * 6},
        {Capped(Cap::Round, Cap::Triangle), 60 * 6 + std::numbers::pi * 4.5 + 9},
        {Dashed({2, 1}), 252},
        {Dashed({0, 0}), 60 * 6},
        {Dashed({-1, 2}), 60 * 6},
        {Dashed({0, 5}, Cap::Round), 2 * std::numbers::pi * 9},
    };
    for (const auto& [style, ink] : cases) {
        target->Clear(White);
        target->DrawGeometry(*line, *Brush::CreateSolid(Black), 6, style);
        EXPECT_NEAR(GetInk(), ink, 3) << "dashes " << style.dashes.size();
    }
    target->Clear(White);
    target->DrawGeometry(*Geometry::CreateRectangle({20, 20, 60, 60}), *Brush::CreateSolid(Black), 10);
    EXPECT_NEAR(GetInk(), 70 * 70 - 50 * 50, 2);
    target->Clear(White);
    target->DrawGeometry(*Geometry::CreateEllipse({20, 20, 60, 60}), *Brush::CreateSolid(Black), 4);
    EXPECT_NEAR(GetInk(), std::numbers::pi * (32 * 32 - 28 * 28), 4);
}

TEST_F(DrawingOnBitmap, WidePensGoRoundSharpBends)
{
    GeometryBuilder builder;
    builder.MoveTo(50, 90);
    builder.CubicTo(50.05, 30, 49.95, 30, 50, 90);
    target->DrawGeometry(*builder.Finish(), *Brush::CreateSolid(Black), 40);
    // The bend lies at y = 45, and half a disc above it.
    EXPECT_NEAR(GetInk(), 45 * 40 + std::numbers::pi * 200, 12);
}

TEST_F(DrawingOnBitmap, DetailsSmallerThanThePenMakeNoLineBold)
{
    GeometryBuilder builder;
    builder.MoveTo(20, 50.2);
    for (int step = 1; step <= 600; ++step) builder.LineTo(20 + 0.1 * step, step % 2 ? 50.4 : 50.2);
    StrokeStyle style;
    style.join = Join::Bevel;
    target->DrawGeometry(*builder.Finish(), *Brush::CreateSolid(Black), 1, style);
    // The zigzag itself and, as the line stands steeply, less than half the pen above and below.
    EXPECT_NEAR(GetInk(), 60 * 0.65, 2);
}

TEST_F(DrawingOnBitmap, NothingSpoilsWhatFollows)
{
    target->SetTransform({0, 0, 0, 0, 0, 0});
    FillRect(0, 0, 50, 50);
    target->SetTransform({std::nan(""), 0, 0, 1, 0, 0});
    FillRect(0, 0, 50, 50);
    target->PushClip(*Geometry::CreateRectangle({0, 0, 100, 100}));
    target->PopClip();
    target->SetTransform({});
    FillRect(16777266, 0, 10, 10);
    EXPECT_EQ(GetInk(), 0);
    GeometryBuilder builder;
    builder.MoveTo(-1e7, -1e7);
    builder.LineTo(1e7, 1e7);
    target->DrawGeometry(*builder.Finish(), *Brush::CreateSolid(Black), 2);
    EXPECT_NEAR(GetInk(), 2 * std::numbers::sqrt2 * 100, 5);
}

TEST_F(DrawingOnBitmap, HardEdgesFollowPixelCentres)
{
    target->GetState().is_aliased = true;
    target->PushClip(*Geometry::CreateRectangle({10.5, 0, 5, 100}));
    FillRect(0, 20.5, 100, 5);
    target->PopClip();
    EXPECT_EQ(GetInk(), 25);
    EXPECT_EQ(Gray(10, 20), 0);
    EXPECT_EQ(Gray(14, 24), 0);
    // Turned neighbours cover each pixel once, also where four of them meet.
    target->Clear(White);
    target->SetTransform(qv_matrix::Rotation(30) * qv_matrix::Translation(50, 50));
    for (int row = -8; row < 8; ++row)
        for (int column = -8; column < 8; ++column) FillRect(column * 13.7, row * 13.7, 13.7, 13.7, {0, 0, 0, 0.5f});
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) ASSERT_EQ(Gray(x, y), 127) << x << ", " << y;
    // Letters have a mode of their own.
    target->Clear(White);
    target->GetState().is_text_aliased = true;
    target->SetTransform({});
    target->FillGlyph({GetNextFontNumber(), 1}, *Geometry::CreateEllipse({0, 0, 1, 1}), {20, 0, 0, 20, 5.25, 5},
                      *Brush::CreateSolid(Black));
    EXPECT_EQ(GetInk(), std::round(GetInk()));
    EXPECT_NEAR(GetInk(), std::numbers::pi * 100, 4);
}

TEST_F(DrawingOnBitmap, WindowsOnALargeDrawingJoin)
{
    GeometryBuilder builder;
    builder.MoveTo(-3000, -900);
    builder.LineTo(5000, 1500);
    builder.LineTo(-2000, 1800);
    const GeometryPtr triangle = builder.Finish();
    const auto draw = [&](double x, double y) {
        target->Clear(White);
        target->SetTransform(qv_matrix::Translation(-x, -y));
        target->FillGeometry(*triangle, *Brush::CreateSolid({0, 0, 0, 0.5f}));
        target->DrawGeometry(*triangle, *Brush::CreateSolid(Red), 7);
        std::vector<Pixel> pixels;
        for (int row = 0; row < 100; ++row)
            pixels.insert(pixels.end(), bitmap->GetPixels(row), bitmap->GetPixels(row) + 100);
        return pixels;
    };
    for (const qv_point corner : {qv_point(0, -50), qv_point(900, 240), qv_point(-2440, 680), qv_point(1500, 1600)}) {
        const std::vector<Pixel> window = draw(corner.x, corner.y), other = draw(corner.x + 30, corner.y + 20);
        EXPECT_NE(window.front(), window.back());
        for (std::size_t y = 0; y < 80; ++y)
            for (std::size_t x = 0; x < 70; ++x)
                ASSERT_NEAR(window[(y + 20) * 100 + x + 30] & 255, other[y * 100 + x] & 255, 1) << x << ", " << y;
    }
}

TEST_F(DrawingOnBitmap, LongDashedLinesStayDashed)
{
    const auto draw = [this](double reach) {
        GeometryBuilder builder;
        builder.MoveTo(-reach, 50);
        builder.LineTo(reach, 50);
        target->Clear(White);
        target->DrawGeometry(*builder.Finish(), *Brush::CreateSolid(Black), 2, Dashed({2.5, 1.5}));
        return std::string(reinterpret_cast<const char*>(bitmap->GetRow(50)), 400);
    };
    const std::string near = draw(800);
    EXPECT_NEAR(GetInk(), 125, 5);
    EXPECT_EQ(draw(8'000'000), near);
}

TEST_F(DrawingOnBitmap, NumbersBeyondReasonStayInside)
{
    const GeometryPtr square = Geometry::CreateRectangle({0, 0, 50, 50});
    // A picture that lies far away shows its edge.
    const BrushPtr picture =
        Brush::CreateBitmap(Bitmap::Create({3, 3}), Extend::Clamp, Extend::Clamp, Sampling::Linear);
    picture->SetTransform(qv_matrix::Scaling(2.5, 2.5) * qv_matrix::Translation(1e20, 0));
    target->FillGeometry(*square, *picture);
    // An edge that is all but flat.
    GeometryBuilder flat;
    flat.MoveTo(0, 0);
    flat.LineTo(90, 1e-40);
    flat.LineTo(40, 1e-41);
    target->FillGeometry(*flat.Finish(), *Brush::CreateSolid(Black));
    // A glyph of a damaged font.
    target->FillGlyph({GetNextFontNumber(), 1}, *Geometry::CreateRectangle({-3e9, -3e9, 1, 1}), {10, 0, 0, 10, 5, 5},
                      *Brush::CreateSolid(Black));
    EXPECT_EQ(GetInk(), 0);
}

TEST_F(DrawingOnBitmap, ClipEdgesCoverOnce)
{
    target->PushClip(*Geometry::CreateRectangle({10.5, 10, 20, 20}));
    for (int time = 0; time < 5; ++time) FillRect(0, 0, 100, 100);
    target->PopClip();
    EXPECT_NEAR(Gray(10, 15), 127, 1);
    EXPECT_EQ(Gray(11, 15), 0);
    EXPECT_EQ(Gray(9, 15), 255);
    target->Clear(White);
    target->SetTransform({1, 0.5, 0, 1, 0, 0});
    {
        const ClipGuard slanted(*target, *Geometry::CreateRectangle({10, 10, 20, 20}));
        const ClipGuard circle(*target, *Geometry::CreateEllipse({10, 10, 20, 20}));
        target->SetTransform({});
        FillRect(0, 0, 100, 100);
    }
    EXPECT_NEAR(GetInk(), std::numbers::pi * 100, 3);
}

TEST_F(DrawingOnBitmap, ClipsDisturbNobodyElse)
{
    const TargetPtr sibling = target->CreateSibling();
    target->PushClip(*Geometry::CreateRectangle({10.5, 10, 20, 20}));
    FillRect(0, 0, 100, 100, Red);
    // Clipped at once, not at the end.
    EXPECT_EQ(Gray(10, 15), 127);
    sibling->FillGeometry(*Geometry::CreateRectangle({0, 0, 100, 100}), *Brush::CreateSolid(Black));
    target->PopClip();
    EXPECT_EQ(GetInk(), 10000);

    // What is drawn first is small, what follows is as large as the clip.
    target->Clear(White);
    target->PushClip(*Geometry::CreateEllipse({10, 10, 80, 80}));
    FillRect(40, 70, 2, 2);
    FillRect(0, 0, 100, 100);
    target->PopClip();
    EXPECT_NEAR(GetInk(), std::numbers::pi * 1600, 10);
}

TEST_F(DrawingOnBitmap, LayersAppearAsOneGroup)
{
    target->PushLayer(nullptr, 0.5f);
    FillRect(10, 10, 20, 20);
    FillRect(20, 10, 20, 20);
    target->PopLayer();
    EXPECT_NEAR(Gray(25, 15), 128, 1);
    EXPECT_NEAR(Gray(15, 15), 128, 1);
    target->GetState().blend = BlendMode::Multiply;
    FillRect(10, 10, 10, 10, Red);
    EXPECT_EQ(bitmap->GetPixels(15)[15] & 0xFFFFFF, 0x7F0000u | (Gray(15, 15) & 0));
}

TEST_F(DrawingOnBitmap, GradientsAndTiles)
{
    const BrushPtr gradient = Brush::CreateLinear({0, 0}, {100, 0}, {{0, Black}, {1, White}}, Extend::Clamp);
    target->FillGeometry(*Geometry::CreateRectangle({0, 0, 100, 100}), *gradient);
    EXPECT_NEAR(Gray(50, 50), 129, 2);
    const BrushPtr light = Brush::CreateLinear({0, 0}, {100, 0}, {{0, Black}, {1, White}}, Extend::Clamp, true);
    target->FillGeometry(*Geometry::CreateRectangle({0, 0, 100, 100}), *light);
    EXPECT_NEAR(Gray(50, 50), 187, 2);

    // Clear colours right at the ends: nothing beyond.
    target->Clear(White);
    const Color clear{0, 0, 0, 0};
    target->FillGeometry(
        *Geometry::CreateRectangle({0, 0, 100, 100}),
        *Brush::CreateLinear({30, 0}, {60, 0}, {{0, clear}, {0, Black}, {1, Black}, {1, clear}}, Extend::Clamp));
    EXPECT_EQ(GetInk(), 3000);

    const ISmartPtr<Bitmap> tile = Bitmap::Create({2, 2});
    tile->GetPixels(0)[0] = tile->GetPixels(1)[1] = 0xFF000000;
    tile->GetPixels(0)[1] = tile->GetPixels(1)[0] = 0xFFFFFFFF;
    const BrushPtr tiles = Brush::CreateBitmap(tile, Extend::Wrap, Extend::Wrap, Sampling::Nearest);
    target->FillGeometry(*Geometry::CreateRectangle({0, 0, 100, 100}), *tiles);
    EXPECT_EQ(GetInk(), 5000);
}

TEST_F(DrawingOnBitmap, GlyphsAreKeptAtTheirPlace)
{
    const GeometryPtr outline = Geometry::CreateRectangle({0, 0, 1, 1});
    const std::uint64_t font = GetNextFontNumber();
    for (int index = 0; index < 5; ++index)
        target->FillGlyph({font, 1}, *outline, qv_matrix(10, 0, 0, 10, 12.5 * index + 5, 20),
                          *Brush::CreateSolid(Black));
    EXPECT_NEAR(GetInk(), 500, 1);
    EXPECT_EQ(Gray(17, 25), 127);
}

TEST(RowPainting, FourPixelsAtATimeLookLikeOneByOne)
{
    std::uint32_t seed = 1;
    const auto get_random = [&] { return (seed = seed * 1664525 + 1013904223) >> 8 & 255; };
    // As premultiplied pixels are: no channel above alpha. Some are clear, some opaque.
    const auto make_pixel = [&] {
        const std::uint32_t kind = get_random() % 4, alpha = kind == 0 ? 0 : kind == 1 ? 255 : get_random();
        return ScalePixel(0xFF000000 | get_random() << 16 | get_random() << 8 | get_random(), alpha);
    };
    for (std::int32_t count = 0; count < 40; ++count) {
        std::vector<Pixel> below, colors, expected;
        std::vector<std::uint8_t> coverage;
        for (std::int32_t index = 0; index < count; ++index) {
            below.push_back(make_pixel());
            colors.push_back(make_pixel());
            coverage.push_back(std::uint8_t(index % 11 < 4 ? 0 : index % 7 < 3 ? 255 : get_random()));
            expected.push_back(Over(ScalePixel(colors.back(), coverage.back()), below.back()));
        }
        std::vector<Pixel> painted = below;
        PaintColors(painted.data(), colors.data(), false, coverage.data(), count);
        EXPECT_EQ(painted, expected);

        // Two rows of which each place lies a third further to the right.
        constexpr std::uint32_t share = 77;
        constexpr std::int64_t step = (std::int64_t(1) << 32) / 3;
        std::vector<std::uint64_t> mixed(std::size_t(count) + 2);
        MixRows(below.data(), colors.data(), share, std::size_t(count), mixed.data());
        for (std::int32_t index = 0; index < count - 1; ++index) {
            const std::int64_t place = step * index;
            const auto mix = [&](std::size_t column) {
                return Mix(Widen(below[column]), Widen(colors[column]), share);
            };
            const std::size_t column = std::size_t(place >> 32);
            expected[std::size_t(index)] = Narrow(Mix(mix(column), mix(column + 1), std::uint32_t(place >> 24 & 255)));
        }
        painted = expected;
        ReadBetween(mixed.data(), 0, step, std::max(count - 1, 0), painted.data());
        EXPECT_EQ(painted, expected);
    }
}

TEST(Blending, RowsFollowTheFormulas)
{
    struct {
        BlendMode mode;
        /// Of opaque colours, and where both let something through.
        Pixel opaque, faint;
    } constexpr cases[] = {
        {BlendMode::Multiply, 0xFF1C3C08, 0xE0701080},   {BlendMode::Screen, 0xFFE4D488, 0xE0C440B0},
        {BlendMode::Overlay, 0xFFC97810, 0xE0C410B0},    {BlendMode::ColorDodge, 0xFFFFFF20, 0xE0C410B0},
        {BlendMode::ColorBurn, 0xFF081700, 0xE0C41080},  {BlendMode::SoftLight, 0xFFCC7010, 0xE0C41094},
        {BlendMode::HardLight, 0xFF38A911, 0xE07C10B0},  {BlendMode::Hue, 0xFF00B16A, 0xE06438AE},
        {BlendMode::Saturation, 0xFFC75827, 0xE0BC147E}, {BlendMode::Color, 0xFF0BAB6B, 0xE06738A7},
        {BlendMode::Luminosity, 0xFFF56525, 0xE0C41D86},
    };
    // Whole groups of pixels and what remains; a clear source leaves all as it is.
    constexpr std::size_t count = 19;
    for (const auto& blended : cases) {
        std::vector<Pixel> sources, pixels, expected;
        for (std::size_t index = 0; index < count; ++index) {
            sources.push_back(std::array{0xFF20C080u, 0x80104080u, 0u}[index % 3]);
            pixels.push_back(std::array{0xFFE05010u, 0xC0C00060u, 0xC0C00060u}[index % 3]);
            expected.push_back(std::array{blended.opaque, blended.faint, 0xC0C00060u}[index % 3]);
        }
        BlendPixels(sources.data(), pixels.data(), count, blended.mode);
        for (std::size_t index = 0; index < count; ++index)
            for (int shift = 0; shift < 32; shift += 8)
                EXPECT_NEAR(int(pixels[index] >> shift & 255), int(expected[index] >> shift & 255), 1)
                    << int(blended.mode) << ", " << index;
    }
    // White stays white however dark it is burnt, also where it lets something through.
    Pixel white = 0xF9F9F9F9;
    const Pixel black = 0xFF000000;
    BlendPixels(&black, &white, 1, BlendMode::ColorBurn);
    EXPECT_EQ(white, 0xFFF9F9F9);
}

static void ExpectSame(const Brush& first, const Brush& second)
{
    const ISmartPtr<Bitmap> pictures[] = {Bitmap::Create({90, 70}), Bitmap::Create({90, 70})};
    const Brush* const brushes[] = {&first, &second};
    for (int index = 0; index < 2; ++index)
        Target::CreateForBitmap(pictures[index])
            ->FillGeometry(*Geometry::CreateRectangle({0, 0, 90, 70}), *brushes[index]);
    for (int y = 0; y < 70; ++y)
        for (int x = 0; x < 90; ++x)
            ASSERT_EQ(pictures[0]->GetPixels(y)[x], pictures[1]->GetPixels(y)[x]) << x << ", " << y;
}

TEST(Brushes, TurnedTilesMeetAsInOnePicture)
{
    const ISmartPtr<Bitmap> tile = Bitmap::Create({5, 3}), whole = Bitmap::Create({200, 201});
    for (int y = 0; y < 201; ++y)
        for (int x = 0; x < 200; ++x)
            tile->GetPixels(y % 3)[x % 5] = whole->GetPixels(y)[x] = 0xFF000000u + Pixel(y % 3 * 90 + x % 5 * 0x2A00);
    for (const double angle : {30.0, 200.0}) {
        const qv_matrix turned = qv_matrix::Scaling(1.25, 0.75) * qv_matrix::Rotation(angle);
        const BrushPtr tiles = Brush::CreateBitmap(tile, Extend::Wrap, Extend::Wrap, Sampling::Linear);
        const BrushPtr all = Brush::CreateBitmap(whole, Extend::Clamp, Extend::Clamp, Sampling::Linear);
        tiles->SetTransform(turned);
        // Its middle lies on the corner.
        all->SetTransform(qv_matrix::Translation(-100, -99) * turned);
        ExpectSame(*tiles, *all);
    }
}

TEST(Brushes, CirclesInEachOtherGoBothWays)
{
    const std::vector<GradientStop> stops{{0, Black}, {0.25f, Red}, {1, White}};
    const std::vector<GradientStop> back{{0, White}, {0.75f, Red}, {1, Black}};
    ExpectSame(*Brush::CreateRadial({30, 30}, 5, {50, 40}, 60, stops, Extend::Clamp),
               *Brush::CreateRadial({50, 40}, 60, {30, 30}, 5, back, Extend::Clamp));
}
