// What drawing costs on a page of A4 at 150 dots per inch.
#include "system/drawing/Target.h"

#include <benchmark/benchmark.h>

using namespace QV;
using namespace QV::Drawing;

namespace {

struct Page {
    // Cleared to opaque white once only. The benchmarks then draw over their own results from pass
    // to pass.
    Page() : bitmap(Bitmap::Create({1240, 1754})), target(Target::CreateForBitmap(bitmap))
    {
        target->Clear({1, 1, 1, 1});
    }

    qv_rect all{0, 0, 1240, 1754};
    // Must stay before the target: members are initialized in the order of declaration, and the
    // target is made from the bitmap.
    ISmartPtr<Bitmap> bitmap;
    TargetPtr target;
    GeometryPtr shape = Geometry::CreateEllipse({100, 100, 100, 60});
    // Half transparent, so that the colour has to be mixed with what lies below instead of just
    // replacing it.
    BrushPtr brush = Brush::CreateSolid({0, 0, 1, 0.5f});
};

// The plain case, against which the stroked, masked and clipped ones can be read, as they use the
// same shape and brush.
void CurvedObject(benchmark::State& state)
{
    Page page;
    for (auto _ : state) page.target->FillGeometry(*page.shape, *page.brush);
}
BENCHMARK(CurvedObject)->Unit(benchmark::kMicrosecond);

void StrokedObject(benchmark::State& state)
{
    Page page;
    for (auto _ : state) page.target->DrawGeometry(*page.shape, *page.brush, 2);
}
BENCHMARK(StrokedObject)->Unit(benchmark::kMicrosecond);

/// The layer is as large as the page, as soft masks make them.
void MaskedObject(benchmark::State& state)
{
    Page page;
    // Black throughout, with only the alpha rising from 0 at the left edge to 1 at the right.
    const BrushPtr mask = Brush::CreateLinear({0, 0}, {1240, 0}, {{0, {0, 0, 0, 0}}, {1, {0, 0, 0, 1}}}, Extend::Clamp);
    for (auto _ : state) {
        // Needs its PopLayer in the same pass, or layers would nest deeper with each one.
        page.target->PushLayer(nullptr, 1, mask);
        page.target->FillGeometry(*page.shape, *page.brush);
        page.target->PopLayer();
    }
}
BENCHMARK(MaskedObject)->Unit(benchmark::kMicrosecond);

void ClippedObject(benchmark::State& state)
{
    Page page;
    for (auto _ : state) {
        // Lives for one pass, so setting the clip and taking it away are both timed and clips
        // don't nest.
        const ClipGuard clip(*page.target, *page.shape);
        page.target->FillGeometry(*page.shape, *page.brush);
    }
}
BENCHMARK(ClippedObject)->Unit(benchmark::kMicrosecond);

void Glyphs(benchmark::State& state)
{
    Page page;
    const GeometryPtr outline = Geometry::CreateEllipse({0, 0, 0.5, 0.7});
    // A number of its own keeps these glyphs apart from those of other fonts.
    const std::uint64_t font = GetNextFontNumber();
    // 60 different glyphs are drawn again and again, 120 in a row. Steps of 10.25 give four
    // fractions of a pixel, but a glyph returns after 60 columns, or 615 pixels, and so keeps its
    // fraction. The last one lies in row 166 at 10 + 1660 = 1670, still on the page.
    for (auto _ : state)
        for (std::uint32_t index = 0; index < 20'000; ++index)
            page.target->FillGlyph({font, index % 60}, *outline,
                                   qv_matrix(20, 0, 0, 20, 10 + (index % 120) * 10.25, 10 + (index / 120) * 10),
                                   *page.brush);
}
BENCHMARK(Glyphs)->Unit(benchmark::kMillisecond);

void FillPage(benchmark::State& state)
{
    Page page;
    // Set once before the loop and kept by the target for all passes.
    page.target->GetState().blend = BlendMode(state.range(0));
    const GeometryPtr all = Geometry::CreateRectangle(page.all);
    for (auto _ : state) page.target->FillGeometry(*all, *page.brush);
}
BENCHMARK(FillPage)
    ->Arg(int(BlendMode::Normal))
    ->Arg(int(BlendMode::Multiply))
    ->Arg(int(BlendMode::SoftLight))
    ->Arg(int(BlendMode::Hue))
    ->Unit(benchmark::kMillisecond);

/// Upright and turned by some degrees.
void TilePage(benchmark::State& state)
{
    Page page;
    const ISmartPtr<Bitmap> tile = Bitmap::Create({40, 40});
    // This target is needed only to colour the tile and is gone before the brush is made.
    Target::CreateForBitmap(tile)->Clear({0, 1, 0, 1});
    const BrushPtr tiles = Brush::CreateBitmap(tile, Extend::Wrap, Extend::Wrap, Sampling::Linear);
    // The factor 1.1 makes 44 pixels of the tile's 40, so linear sampling has to work between
    // pixels even when the angle is 0.
    tiles->SetTransform(qv_matrix::Scaling(1.1, 1.1) * qv_matrix::Rotation(double(state.range(0))));
    const GeometryPtr all = Geometry::CreateRectangle(page.all);
    for (auto _ : state) page.target->FillGeometry(*all, *tiles);
}
BENCHMARK(TilePage)->Arg(0)->Arg(30)->Unit(benchmark::kMillisecond);

} // namespace
