#include "codecs/images/PictureCache.h"
#include "codecs/images/StreamBitmap.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/contexts/WindowContext.h"
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::Graphics;

namespace {

const CColorValue Black(ColorKind::RGB8), White = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255});

ISmartPtr<CBitmapContext> MakeContext(double dpi = 96, std::uint32_t side = 100)
{
    const auto context = CBitmapContext::Create(side, side, {dpi, dpi}, false);
    context->EraseBackground(White, 1, false);
    return context;
}

int GetGrey(const Drawing::Bitmap& bitmap, int x, int y)
{
    return int(bitmap.GetPixels(y)[x] & 255);
}

double CountInk(const CBitmapContext& context)
{
    const Drawing::PixelSize size = context.GetBitmap()->GetSize();
    double ink = 0;
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) ink += 1 - GetGrey(*context.GetBitmap(), x, y) / 255.0;
    return ink;
}

/// Draws a line of pixels in each block.
class StepRenderer final : public IRenderer {
public:
    StepRenderer(IDrawingContextEx& context, int steps, int& alive) : context_(context), steps_(steps), alive_(alive)
    {
        ++alive_;
    }
    ~StepRenderer() override { --alive_; }
    void StartRendering(const qv_matrix*, const qv_rect*, std::uint32_t) override {}
    bool RenderNextBlock() override
    {
        EXPECT_TRUE(context_.IsOpen());
        context_.DrawRectangle({0, double(--steps_), 100, 1}, {}, false);
        if (throws) ThrowError(Error::InvalidFormat);
        return steps_ > 0;
    }
    std::uint32_t GetResultCode() const override { return result; }

    bool throws = false;
    std::uint32_t result = 0;

private:
    IDrawingContextEx& context_;
    int steps_;
    int& alive_;
};

} // namespace

TEST(DrawingContext, ShapesCoverTheirAreaAtEveryResolution)
{
    using Draw = std::function<void(IDrawingContextEx&)>;
    const ShapeStyle fill{}, line{.strokes = true, .width = 2};
    const qv_point points[] = {{10, 10}, {50, 10}, {50, 50}};
    const qv_point twice[] = {{10, 10}, {50, 10}, {50, 50}, {10, 50}, {10, 10},
                              {20, 20}, {40, 20}, {40, 40}, {20, 40}, {20, 20}};
    const double pi = std::numbers::pi;
    const struct {
        const char* name;
        Draw draw;
        double area;
    } cases[] = {
        {"rectangle",
         [&](auto& c) {
             c.DrawRectangle({10, 10, 20, 30}, fill, false);
         },
         600},
        {"stroked rectangle",
         [&](auto& c) {
             c.DrawRectangle({10, 10, 20, 30}, line, false);
         },
         200},
        {"no width",
         [&](auto& c) {
             c.DrawRectangle({10, 10, 20, 30}, {.strokes = true, .width = 0}, false);
         },
         0},
        {"frame",
         [&](auto& c) {
             c.DrawFrame({10, 10, 20, 30}, {15, 15, 10, 10}, fill);
         },
         500},
        {"rounded",
         [&](auto& c) {
             c.DrawRoundedRectangle({10, 10, 40, 40}, {10, 10}, fill);
         },
         1600 - (4 - pi) * 100},
        {"circle",
         [&](auto& c) {
             c.DrawEllipse({50, 50}, {20, 0}, fill);
         },
         pi * 400},
        {"line",
         [&](auto& c) {
             c.DrawLine({10, 50}, {60, 50}, line);
         },
         100},
        {"arc",
         [&](auto& c) {
             c.DrawArc({10, 50}, {50, 10}, true, line);
         },
         pi * 40},
        {"pie",
         [&](auto& c) {
             c.DrawPie({10, 10, 80, 80}, 0, 90, &Black, {.width = 0});
         },
         pi * 400 - 800},
        {"large pie",
         [&](auto& c) {
             c.DrawPie({10, 10, 80, 80}, 0, 270, &Black, {.width = 0});
         },
         pi * 1200 + 800},
        {"polyline", [&](auto& c) { c.DrawPolyline(points, {}, true, fill); }, 800},
        {"polyline with a hole", [&](auto& c) { c.DrawPolyline(twice, {}, true, fill); }, 1200},
        {"region",
         [&](auto& c) {
             c.DrawRegion(CRegion({{{10, 10}, {30, 10}, {10, 20}, {30, 20}}}), {}, {}, 0, fill);
         },
         200},
        {"grown region",
         [&](auto& c) {
             c.DrawRegion(CRegion({{{10, 10}, {30, 10}, {10, 20}, {30, 20}}}), {}, {}, 2, fill);
         },
         264},
        {"path",
         [&](auto& c) {
             c.PaintPath([](IPathDrawer& p) { p.AddRectangle({0, 0, 1, 1}, true); }, {20, 0, 0, 10, 5, 5}, fill);
         },
         200},
    };
    for (const double dpi : {96.0, 288.0}) {
        const double scale = dpi / 96;
        for (const auto& [name, draw, area] : cases) {
            const auto context = MakeContext(dpi, std::uint32_t(100 * scale));
            draw(*context);
            EXPECT_NEAR(CountInk(*context) / scale / scale, area, 5) << name << " at " << dpi;
        }
    }
}

TEST(DrawingContext, SnappedRectanglesCoverWholePixels)
{
    const auto context = MakeContext();
    context->DrawRectangle({10.3, 20.7, 5, 5}, {.strokes = true, .width = -1}, true);
    EXPECT_EQ(GetGrey(*context->GetBitmap(), 10, 20), 0);
    EXPECT_EQ(GetGrey(*context->GetBitmap(), 15, 25), 0);
    EXPECT_EQ(CountInk(*context), 20);
    EXPECT_FALSE(context->GetTarget().GetState().is_aliased);
}

TEST(DrawingContext, LinesOfPathsCoverWholePixels)
{
    const auto context = MakeContext(288);
    const auto line = [](IPathDrawer& path) {
        path.MoveTo({1, 10.1}, false);
        path.LineTo({30, 10.1});
        path.EndPath(true);
    };
    context->StrokePath(line, {}, {.width = 1 / 3.0});
    for (const auto& [row, grey] : {std::pair(29, 255), {30, 0}, {31, 255}})
        EXPECT_EQ(GetGrey(*context->GetBitmap(), 50, row), grey) << row;
}

TEST(DrawingContext, TransformsAreReadSetAndPutBefore)
{
    using Mode = IDrawingContextEx::TransformMode;
    const auto context = MakeContext();
    qv_matrix twice = qv_matrix::Scaling(2, 2), right = qv_matrix::Translation(10, 0), current;
    context->Transform(twice, Mode::Set);
    context->Transform(right, Mode::Multiply);
    context->Transform(current, Mode::Get);
    EXPECT_EQ(current, qv_matrix(2, 0, 0, 2, 20, 0));
    EXPECT_EQ(right, qv_matrix::Translation(10, 0));
    context->DrawRectangle({0, 0, 10, 10}, {}, false);
    EXPECT_EQ(CountInk(*context), 400);
    EXPECT_EQ(GetGrey(*context->GetBitmap(), 20, 0), 0);
    EXPECT_EQ(Tools::CodeOf([&] { MakeRef<IDrawingContextEx>()->Transform(current, Mode::Get); }), Error::InvalidUse);
}

TEST(DrawingContext, RenderingsGoOnBlockByBlock)
{
    const auto context = MakeContext();
    int alive = 0;
    EXPECT_TRUE(context->StartRendering(std::make_unique<StepRenderer>(*context, 3, alive), nullptr, nullptr, 0));
    EXPECT_EQ(CountInk(*context), 100);
    EXPECT_FALSE(context->IsOpen());
    EXPECT_TRUE(context->ContinueRendering(false));
    EXPECT_FALSE(context->ContinueRendering(false));
    EXPECT_EQ(alive, 0);
    EXPECT_EQ(CountInk(*context), 300);

    // Who opened the context finds it open afterwards.
    context->Open();
    context->StartRendering(std::make_unique<StepRenderer>(*context, 2, alive), nullptr, nullptr, 0);
    context->ContinueRendering(false);
    EXPECT_TRUE(context->IsOpen());
    context->Close();

    context->StartRendering(std::make_unique<StepRenderer>(*context, 9, alive), nullptr, nullptr, 0);
    EXPECT_FALSE(context->ContinueRendering(true));
    EXPECT_EQ(alive, 0);
}

TEST(DrawingContext, FailuresEndARendering)
{
    const auto context = MakeContext();
    int alive = 0;
    const auto start = [&](bool throws, std::uint32_t result, std::uint32_t flags) {
        auto renderer = std::make_unique<StepRenderer>(*context, 3, alive);
        renderer->throws = throws;
        renderer->result = result;
        return Tools::CodeOf([&] { context->StartRendering(std::move(renderer), nullptr, nullptr, flags); });
    };
    EXPECT_EQ(start(true, 0, 0), Error::InvalidFormat);
    EXPECT_EQ(start(false, 1, RenderFlag::FailOnError), Error::BreakProcessing);
    EXPECT_EQ(alive, 0);
    EXPECT_FALSE(context->IsOpen());
    EXPECT_EQ(start(false, 1, 0), 0u);
    EXPECT_EQ(alive, 1);
    EXPECT_FALSE(context->StartRendering(nullptr, nullptr, nullptr, 0));
    EXPECT_EQ(alive, 0);
}

TEST(DrawingContext, ContextsAreDrawnIntoOthers)
{
    const auto page = MakeContext(96, 40), screen = MakeContext();
    page->DrawRectangle({0, 0, 40, 40}, {}, false);
    page->DrawContext(*screen, 10, 20, nullptr);
    EXPECT_EQ(CountInk(*screen), 1600);
    EXPECT_EQ(GetGrey(*screen->GetBitmap(), 10, 20), 0);
    const auto larger = MakeContext();
    const qv_matrix matrix = qv_matrix::Scaling(1.37, 1.37) * qv_matrix::Rotation(30);
    page->DrawContext(*larger, 40, 5, &matrix);
    EXPECT_NEAR(CountInk(*larger), 1600 * 1.37 * 1.37, 60);

    const ISmartPtr<IBitmapDataEx> copy = page->CreateBitmapData(false);
    EXPECT_EQ(copy->GetPixelFormat(), PixelRGB24);
    EXPECT_EQ(copy->GetRow(3)[5], 0);
    const auto clear = CBitmapContext::Create(4, 4, {96, 96}, false);
    EXPECT_EQ(clear->CreateBitmapData(false)->GetPixelFormat(), PixelRGBA32);
    EXPECT_EQ(clear->CreateBitmapData(true)->GetPixelFormat(), PixelBGRA32);
}

TEST(DrawingContext, PicturesAreShrunkAndMasked)
{
    const ISmartPtr<CStreamBitmap> picture = CStreamBitmap::Create(1000, 500, PixelGrey8);
    for (std::uint32_t y = 0; y < 500; ++y) {
        for (std::uint32_t x = 0; x < 1000; ++x) picture->GetRow(y)[x] = x % 2 ? 255 : 0;
        picture->CommitRow(y);
    }
    const ISmartPtr<CStreamBitmap> mask = CStreamBitmap::Create(2, 1, PixelGrey8);
    mask->GetRow(0)[0] = 0;
    mask->GetRow(0)[1] = 255;
    mask->CommitRow(0);
    const auto context = MakeContext();
    context->DrawImage(*picture, qv_matrix(0.08, 0, 0, 0.08, 10, 10), nullptr, 1);
    // Stripes finer than a pixel are grey.
    EXPECT_NEAR(GetGrey(*context->GetBitmap(), 50, 20), 127, 3);
    EXPECT_NEAR(CountInk(*context), 1600, 20);
    context->EraseBackground(White, 1, false);
    context->DrawImage(*picture, qv_matrix(0.08, 0, 0, 0.08, 10, 10), mask.Get(), 0.5);
    EXPECT_EQ(GetGrey(*context->GetBitmap(), 15, 20), 255);
    EXPECT_NEAR(GetGrey(*context->GetBitmap(), 85, 20), 191, 3);
}

TEST(DrawingContext, LargePicturesStaySharp)
{
    constexpr std::uint32_t side = 2000;
    const ISmartPtr<CStreamBitmap> picture = CStreamBitmap::Create(side, side, PixelGrey8);
    const auto fill = [&](std::uint32_t shift) {
        for (std::uint32_t y = 0; y < side; ++y) {
            for (std::uint32_t x = 0; x < side; ++x) picture->GetRow(y)[x] = (x + shift) & 2 ? 255 : 0;
            picture->CommitRow(y);
        }
    };
    CPictureCache& cache = CPictureCache::Instance();
    const std::uint64_t limit = cache.GetLimit();
    // As a whole, and as a part of what is too large to be kept.
    for (const std::uint64_t bytes : {limit, std::uint64_t(1) << 20}) {
        cache.SetLimit(bytes);
        const auto context = MakeContext();
        for (const std::uint32_t shift : {0, 2, 2}) {
            fill(shift);
            context->DrawImage(*picture, qv_matrix::Translation(-900, -900), nullptr, 1);
            for (const int x : {0, 1, 2, 3, 98})
                EXPECT_EQ(GetGrey(*context->GetBitmap(), x, 50), (900 + std::uint32_t(x) + shift) & 2 ? 255 : 0) << x;
        }
        context->DrawImage(*picture, qv_matrix::Translation(200, 0), nullptr, 1);
    }
    cache.SetLimit(limit);
}

TEST(DrawingContext, HeavyPagesCanBeBrokenOff)
{
    // Much to read, then shadings that take a while each.
    std::string content(1 << 20, ' ');
    for (int index = 0; index < 50000; ++index) content += "q Q ";
    for (int index = 0; index < 40; ++index) content += "/S sh ";
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 1000 1000]/Contents 4 0 R/Resources<</Shading<</S<</ShadingType 3"
         "/ColorSpace/DeviceGray/Coords[0 0 0 0 0 900]/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>>>>>",
         Tools::MakeStreamObject("", content)});
    const auto document = Tools::LoadPDF(file);
    const auto page = document->GetPages()->GetPage(0);
    const auto context = MakeContext(72, 1000);
    RenderOptions options;
    options.block_milliseconds = 1;
    context->SetOptions(options);
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 96);
    int blocks = 1;
    for (bool has_more = page->Draw(*context, &matrix, 0, 0); has_more; has_more = context->ContinueRendering(false))
        ++blocks;
    EXPECT_GT(blocks, 20);
    EXPECT_LT(GetGrey(*context->GetBitmap(), 5, 990), 20);
}

TEST(DrawingContext, RenderingsKeepTheirDocument)
{
    const auto context = MakeContext();
    context->SetBlockExponent(1);
    std::string content = "1 0 0 rg ";
    for (int index = 0; index < 5000; ++index) content += "0 0 50 50 re f ";
    ISmartPtr<PDF::CDoc> document;
    const std::string file = Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R>>",
                                             Tools::MakeStreamObject("", content)});
    for (const bool is_reloaded : {false, true}) {
        document = Tools::LoadPDF(file);
        RendererPtr renderer = CreatePDFRenderer(*context, *document->GetPages()->GetPage(0));
        // The transform that counts is the one at the start.
        context->GetTarget().SetTransform(qv_matrix::Translation(30, 0));
        ASSERT_TRUE(context->StartRendering(std::move(renderer), nullptr, nullptr, 0));
        if (is_reloaded)
            document->LoadFromStream(Tools::MakeStream(file));
        else
            document = nullptr;
        while (context->ContinueRendering(false)) {
        }
        EXPECT_EQ(context->GetBitmap()->GetPixels(20)[20], 0xFFFFFFFFu);
        EXPECT_EQ(context->GetBitmap()->GetPixels(20)[70], 0xFFFF0000u);
    }
}

TEST(DrawingContext, WindowsSeeWhatChanged)
{
    std::vector<Drawing::PixelRect> shown;
    const Drawing::WindowSurface surface{Drawing::Bitmap::Create({100, 80}),
                                         [&](const Drawing::PixelRect& rect) { shown.push_back(rect); }};
    const auto context = MakeRef<CWindowContext>();
    EXPECT_FALSE(context->Open());
    ASSERT_TRUE(context->BindDC(surface, {10.4, 20.5, 80, 50}));
    ASSERT_TRUE(context->Open());
    context->DrawRectangle({5, 5, 10, 10}, {}, false);
    context->Close();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(shown[0], (Drawing::PixelRect{15, 26, 25, 36}));
    EXPECT_EQ(surface.bitmap->GetPixels(26)[15], 0xFF000000u);
    context->Open();
    context->Close();
    EXPECT_EQ(shown.size(), 1u);

    // A window binds its surface for each painting, and each one shows more of the page.
    int alive = 0;
    context->StartRendering(std::make_unique<StepRenderer>(*context, 3, alive), nullptr, nullptr, 0);
    ASSERT_TRUE(context->BindDC(surface, {10.4, 20.5, 80, 50}));
    EXPECT_TRUE(context->ContinueRendering(false));
    ASSERT_TRUE(context->BindDC(surface, {0, 0, 80, 50}));
    EXPECT_EQ(alive, 0);
    context->Open();
    context->ReleaseResources(false, true);
    context->Close();

    // The part's corner is the origin wherever it lies.
    ASSERT_TRUE(context->BindDC(surface, {-10, 5, 80, 50}));
    context->Open();
    context->DrawRectangle({0, 0, 30, 10}, {}, false);
    context->Close();
    EXPECT_EQ(shown.back(), (Drawing::PixelRect{0, 5, 20, 15}));

    EXPECT_FALSE(context->BindDC(surface, {200, 0, 10, 10}));
    EXPECT_EQ(Tools::CodeOf([&] { context->GetDpi(); }), Error::InvalidUse);

    ASSERT_TRUE(context->CreateBitmapTarget({99.5, 10.2}, White));
    EXPECT_EQ(context->CreateBitmapData()->GetWidth(), 100u);
    EXPECT_EQ(context->CreateBitmapData()->GetHeight(), 10u);
    ASSERT_TRUE(context->BindDC(surface, {0, 0, 80, 50}));
    EXPECT_EQ(context->CreateBitmapData(), nullptr);
}

TEST(DrawingContext, PagesLookTheSameInBlocks)
{
    // More than two blocks of rectangles, the last one blue.
    std::string content;
    for (int index = 0; index < 5000; ++index)
        content += std::to_string(index % 90) + " " + std::to_string(index / 90) + " 5 5 re f\n";
    content += "0 0 1 rg 60 60 30 30 re f";
    const std::string file = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
                             "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
                             "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R>>endobj\n"
                             "4 0 obj<</Length " +
                             std::to_string(content.size()) + ">>stream\n" + content +
                             "\nendstream endobj\ntrailer<</Root 1 0 R>>\n";
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(file);
    const auto page = document->GetPages()->GetPage(0);
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 72);
    const auto draw = [&](std::int32_t exponent, const qv_rect* area) {
        const auto context = MakeContext();
        context->SetBlockExponent(exponent);
        int blocks = 1;
        bool has_more = context->StartRendering(CreatePDFRenderer(*context, *page), &matrix, area, 0);
        for (; has_more; ++blocks) {
            // What others draw meanwhile has its own transform and clips.
            const qv_rect elsewhere(0, 0, 1, 1);
            context->SetClip(&elsewhere);
            context->GetTarget().SetTransform(qv_matrix::Scaling(9, 9));
            has_more = context->ContinueRendering(false);
            context->SetClip(nullptr);
        }
        EXPECT_EQ(blocks, exponent ? 3 : 1);
        return context;
    };
    const auto whole = draw(0, nullptr), in_blocks = draw(1, nullptr);
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x)
            ASSERT_EQ(whole->GetBitmap()->GetPixels(y)[x], in_blocks->GetBitmap()->GetPixels(y)[x]) << x << ", " << y;
    EXPECT_EQ(whole->GetBitmap()->GetPixels(20)[70], 0xFF0000FFu);
    const qv_rect area(0, 0, 70, 100);
    const auto part = draw(0, &area);
    EXPECT_EQ(part->GetBitmap()->GetPixels(20)[65], 0xFF0000FFu);
    EXPECT_EQ(part->GetBitmap()->GetPixels(20)[75], 0xFFFFFFFFu);
}

TEST(DrawingContext, TextStandsWhereItsStyleSays)
{
    const CColorValue blue = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 255});
    const struct {
        std::uint32_t horizontal, vertical;
        qv_rect inside;
    } cases[] = {{0, 0, {0, 0, 50, 50}}, {3, 6, {50, 50, 50, 50}}, {1, 5, {25, 25, 50, 50}}};
    for (const auto& [horizontal, vertical, inside] : cases) {
        const auto context = MakeContext();
        TextDrawStyle style{.font_size = 20, .family = u"Arial"};
        style.horizontal_placement = horizontal;
        style.vertical_placement = vertical;
        context->DrawText(style, {0, 0, 100, 100}, u"abc", Black, &blue, 4);
        int ink = 0, background = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) {
                const Drawing::Pixel pixel = context->GetBitmap()->GetPixels(y)[x];
                if (pixel == 0xFFFFFFFF) continue;
                EXPECT_TRUE(inside.ContainsXY(x, y)) << horizontal << ": " << x << ", " << y;
                ++(pixel == 0xFF0000FF ? background : ink);
            }
        EXPECT_GT(ink, 50) << horizontal;
        EXPECT_GT(background, 300) << horizontal;
    }
}
