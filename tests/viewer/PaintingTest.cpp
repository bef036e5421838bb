// What a viewer shows.
#include "graphics/contexts/WindowContext.h"
#include "pdf/annots/Annots.h"
#include "viewer/ViewerTools.h"

using namespace Tools;
using namespace QV::Viewer;

namespace {

/// How many pixels of a page in the view differ by more than rounding from what the page itself draws. The outermost
/// ones are left out: where the page ends within a pixel, there are two opinions.
std::uint32_t CountWrongPixels(CViewer& viewer, PDF::IPage& page, std::int32_t index)
{
    CCanvas& canvas = viewer.GetCanvas();
    // The same zoom, rotation and 96 pixels per inch as the viewer uses, or the two pictures
    // couldn't be compared pixel by pixel.
    const qv_matrix matrix = page.GetDisplayMatrix(canvas.GetZoom(), std::int32_t(canvas.GetRotation()), 0, 0, 96);
    const auto expected = page.RenderToBitmap({}, &matrix, 0, PDF::IPage::AllAnnotations);
    const auto view = DrawView(viewer);
    qv_rect place;
    canvas.GetPageRect(index, place);
    // Where the page begins in the view; negative when it has been scrolled out at the top or
    // left.
    const qv_point origin = place.GetOrigin() + canvas.GetDocumentOrigin();
    const std::int32_t left = std::int32_t(origin.x), top = std::int32_t(origin.y);
    std::uint32_t wrong = 0;
    // Begins at the first row that is both inside the page and in the view: with top at -40 that
    // is row 40, which lies on row 0 of the view. Row 0 and the last row are the outermost ones.
    for (std::int32_t y = std::max(1, -top); y + 1 < std::int32_t(expected->GetHeight()); ++y) {
        if (top + y >= std::int32_t(view->GetHeight())) break;
        const std::uint8_t* wanted = expected->GetRow(std::uint32_t(y));
        const std::uint8_t* found = view->GetRow(std::uint32_t(top + y));
        for (std::int32_t x = std::max(1, -left); x + 1 < std::int32_t(expected->GetWidth()); ++x) {
            if (left + x >= std::int32_t(view->GetWidth())) break;
            bool is_wrong = false;
            // A pixel counts once, however many of its channels differ by more than 3.
            for (std::int32_t channel = 0; channel < 3; ++channel)
                is_wrong |= std::abs(wanted[x * 3 + channel] - found[(left + x) * 3 + channel]) > 3;
            wrong += is_wrong;
        }
    }
    return wrong;
}

} // namespace

// Compares the first page of each file three times: drawn with the settings as they come, drawn in
// small blocks into the cache, and taken from the cache.
TEST(ViewerPainting, ShowsWhatPagesDraw)
{
    // Without the shared files there is nothing to compare, so the test is skipped rather than
    // failed.
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    // Where a letter begins between two places that its picture may have, it may take either.
    constexpr std::uint32_t rounding = 100;
    for (const auto& file : std::filesystem::directory_iterator(SHARED_CORPUS "/pdf")) {
        SCOPED_TRACE(file.path());
        const auto document = PDF::CDoc::Create();
        ISmartPtr<PDF::IPageEx> page;
        // Files that can't be loaded, or have no first page, are passed over: the comparison needs
        // a page that can draw itself.
        try {
            document->LoadFromFile(file.path().u16string(), 0);
            page = document->GetPages()->GetPage(0);
        } catch (const CException&) {
            continue;
        }
        const auto viewer = ShowDocument(*document, 900, 1200);
        EXPECT_LE(CountWrongPixels(*viewer, *page, 0), rounding);
        // In small blocks, for the cache, and then from there.
        viewer->GetConfig().SetBlockSizeExponent(12);
        viewer->GetConfig().SetCacheLimit(20);
        viewer->GetConfig().Apply();
        EXPECT_LE(CountWrongPixels(*viewer, *page, 0), rounding);
        // Asks for a new picture while leaving the cache as it is; the edited page further down
        // needs true instead.
        viewer->Refresh(false, false);
        EXPECT_LE(CountWrongPixels(*viewer, *page, 0), rounding);
    }
}

TEST(ViewerPainting, TurnedAndZoomedPages)
{
    // The crop box shows 180 by 170 points, and the user unit makes that 270 by 255. At zoom 1 and
    // 96 pixels per inch this is 360 by 340 pixels, and with the page's own turn 340 by 360. The
    // viewer's rotation is added on top.
    const auto document = MakeDocument({{200, 300}, {300, 200}}, "/Rotate 90/CropBox[10 10 190 180]/UserUnit 1.5");
    const auto viewer = ShowDocument(*document);
    viewer->GetConfig().SetCacheLimit(20);
    for (const std::uint32_t rotation : {0, 90, 180, 270}) {
        for (const double zoom : {0.5, 1.0, 2.3}) {
            SCOPED_TRACE(std::to_string(rotation) + " " + std::to_string(zoom));
            viewer->GetCanvas().SetRotation(rotation);
            viewer->GetCanvas().SetZoom(zoom);
            for (std::int32_t page = 0; page < 2; ++page) {
                // Brings the page into the view before it is compared; where it is larger than the
                // view, only the visible part counts.
                viewer->GetCanvas().GoToPagePoint(page, {});
                EXPECT_LE(CountWrongPixels(*viewer, *document->GetPages()->GetPage(std::uint32_t(page)), page), 20u);
            }
        }
    }
}

// Empty and huge pages lie between two ordinary ones. Whatever zoom or mode is set, those two must
// still look as they do on their own.
TEST(ViewerPainting, BadSizesDontHideOtherPages)
{
    const auto document = MakeDocument({{300, 200}, {0, 0}, {14400, 200}, {1e9, 1e9}, {200, 300}});
    const auto viewer = ShowDocument(*document, 400, 400);
    viewer->GetConfig().SetCacheLimit(20);
    CCanvas& canvas = viewer->GetCanvas();
    const auto check = [&] {
        for (std::int32_t page = 0; page < 5; ++page) {
            canvas.GoToPagePoint(page, {});
            DrawView(*viewer);
            // The three odd pages only have to be drawn without an exception; there is no picture
            // to hold them to.
            if (page != 0 && page != 4) continue;
            EXPECT_LE(CountWrongPixels(*viewer, *document->GetPages()->GetPage(std::uint32_t(page)), page), 20u);
        }
    };
    for (const ViewMode mode : {ViewMode::Continuous, ViewMode::Single}) {
        viewer->GetConfig().SetViewMode(mode);
        viewer->GetConfig().Apply();
        for (const double zoom : {0.05, 1.0, 10.0}) {
            SCOPED_TRACE(zoom);
            canvas.SetZoom(zoom);
            check();
        }
        for (const ZoomMode fit : {ZoomMode::FitPage, ZoomMode::FitWidth, ZoomMode::FitHeight}) {
            SCOPED_TRACE(int(fit));
            canvas.SetZoomMode(fit);
            check();
        }
    }
    // Single pictures of the pages must also come about without an exception, even for the page
    // without a size.
    for (std::int32_t page = 0; page < 5; ++page) viewer->RenderPageImage(page, 100, 100);
}

// The expected picture comes from the page as it is now, the view from what the viewer has kept.
// So a count above 0 after the edit shows that the old picture is still in use, and 0 after the
// refresh shows that it has been replaced.
TEST(ViewerPainting, EditsShowAfterARefresh)
{
    const auto document = MakeDocument({{300, 300}});
    const auto viewer = ShowDocument(*document);
    viewer->GetConfig().SetCacheLimit(20);
    viewer->GetConfig().Apply();
    const auto page = document->GetPages()->GetPage(0);
    EXPECT_EQ(CountWrongPixels(*viewer, *page, 0), 0u);
    page->RotateContent(30);
    EXPECT_GT(CountWrongPixels(*viewer, *page, 0), 0u);
    viewer->Refresh(true, true);
    EXPECT_EQ(CountWrongPixels(*viewer, *page, 0), 0u);
    // Size and origin both change here, so the page's place on the surface has to be worked out
    // again. Relayout does that for page 0.
    page->SetMediaBox({-100, -50, 400, 300});
    viewer->Relayout(0, true);
    EXPECT_EQ(CountWrongPixels(*viewer, *page, 0), 0u);
}

TEST(ViewerPainting, OnlyWhatHasChangedReachesTheWindow)
{
    const auto document = MakeDocument({{300, 300}});
    const auto viewer = ShowDocument(*document, 400, 400);
    Drawing::PixelRect shown;
    Graphics::CWindowContext window;
    // Draw may present in several pieces; shown grows to the rectangle around all of them.
    const auto present = [&](const Drawing::PixelRect& changed) { shown = shown.United(changed); };
    window.BindDC({Drawing::Bitmap::Create({400, 400}), present}, {0, 0, 400, 400});
    // Draws until nothing is left to do. With a null pointer the whole window counts as lost, with
    // an empty rectangle nothing, and otherwise just the given part.
    const auto draw = [&](const qv_rect* lost) {
        shown = {};
        while (viewer->Draw(&window, false, lost)) {
        }
        return shown;
    };
    const qv_rect nothing, corner(0, 0, 30, 20);
    // The order matters: the first draw fills the window, and only after that can an empty loss
    // mean that nothing reaches it.
    EXPECT_EQ(draw(nullptr), (Drawing::PixelRect{0, 0, 400, 400}));
    EXPECT_TRUE(draw(&nothing).IsEmpty());
    EXPECT_EQ(draw(&corner), (Drawing::PixelRect{0, 0, 30, 20}));
    // The mark comes, goes on, and goes.
    const auto region = MakeRef<Graphics::CRegion>(qv_quad_list{qv_quad(qv_rect(50, 50, 60, 10), true)});
    viewer->GetCanvas().SelectObject(region.Get(), 0);
    const Drawing::PixelRect marked = draw(&nothing);
    // A region of 60 by 10 points is 80 by about 13.3 pixels at 96 per inch; the 2 leaves room for
    // rounding outwards.
    EXPECT_NEAR(marked.GetWidth(), 80, 2);
    EXPECT_NEAR(marked.GetHeight(), 60 / 4.5, 2);
    viewer->GetCanvas().SelectObject(nullptr, -1);
    // Taking the mark away must repaint the same area that showing it did, or part of it would
    // stay in the window.
    EXPECT_EQ(draw(&nothing), marked);
    EXPECT_TRUE(draw(&nothing).IsEmpty());
}

// One annotation takes long to draw, the other is moved. While the page is drawn again in several
// steps, the slow one must stay in the window at each of them.
TEST(ViewerPainting, SlowAnnotationsDontFlickerWhenOthersChange)
{
    // The red and blue halves are what the test looks at. The 100,000 strokes along the lower edge
    // only take time, so that drawing takes more than one step.
    std::string lines = "1 0 0 rg 0 0 100 100 re f 0 0 1 rg 100 0 100 100 re f\n";
    for (int line = 0; line < 100'000; ++line) lines += "0 0 m 200 0 l S\n";
    const auto document = LoadPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 6 0 R]>>",
                                           "<</Subtype/Ink/F 4/Rect[0 100 200 200]/InkList[[0 0 9 9]]/AP<</N 5 0 R>>>>",
                                           MakeStreamObject("/Subtype/Form/BBox[0 0 200 100]", lines),
                                           "<</Subtype/Square/F 4/Rect[220 100 280 160]/C[0 1 0]/IC[0 1 0]>>"}));
    const auto viewer = ShowDocument(*document, 400, 400);
    Graphics::CWindowContext window;
    const auto picture = Drawing::Bitmap::Create({400, 400});
    window.BindDC({picture, [](const Drawing::PixelRect&) {}}, {0, 0, 400, 400});
    // Takes a place on the page, counted from its top, to a pixel of the window, and masks off the
    // highest byte so that only the colour is compared.
    const auto get_color = [&](const qv_point& place) {
        const qv_point point = place.Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
        return picture->GetPixels(std::int32_t(point.y))[std::int32_t(point.x)] & 0xFFFFFF;
    };
    const qv_rect nothing;
    // Finishes the first picture, so that both halves are in the window before anything changes.
    while (viewer->Draw(&window, false, &nothing)) {
    }
    // Item 1 is the green square. It moves from 140 to 200 below the top of the page down to 220
    // to 280.
    document->GetPages()->GetPage(0)->GetAnnots()->GetItem(1)->SetRect({220, 20, 60, 60});
    int steps = 0, missing = 0;
    // Looks at the window after each step, including the one that reports the end, and counts the
    // steps at which either half was not there.
    for (bool goes_on = true; goes_on; ++steps) {
        goes_on = viewer->Draw(&window, false, &nothing);
        missing += get_color({50, 150}) != 0xFF0000 || get_color({150, 150}) != 0x0000FF;
    }
    // If one step had been enough, there would have been no unfinished picture to look at, and the
    // next check would prove nothing.
    EXPECT_GT(steps, 1);
    EXPECT_EQ(missing, 0);
    // The square's old place must have become white, and its new one green.
    EXPECT_EQ(get_color({250, 170}), 0xFFFFFFu);
    EXPECT_EQ(get_color({250, 250}), 0x00FF00u);
}

TEST(ViewerPainting, WithoutBackBufferAllPagesStay)
{
    const auto document = MakeDocument({{300, 100}, {300, 100}});
    const auto viewer = ShowDocument(*document, 400, 400);
    // From here on Draw has no picture of its own to copy from and paints straight into the
    // context.
    viewer->GetConfig().SetUseBackBuffer(false);
    const auto context = Graphics::CBitmapContext::Create(400, 400, {96, 96}, false);
    const auto draw = [&](const qv_rect* lost) {
        while (viewer->Draw(context.Get(), true, lost)) {
        }
        const auto view = context->CreateBitmapData(false);
        std::vector<std::uint8_t> pixels;
        // 400 pixels of three bytes make 1200 bytes a row.
        for (std::uint32_t y = 0; y < 400; ++y) pixels.insert(pixels.end(), view->GetRow(y), view->GetRow(y) + 1200);
        return pixels;
    };
    const std::vector<std::uint8_t> before = draw(nullptr);
    const qv_rect corner(0, 0, 30, 20);
    // Only the corner is reported lost, yet the whole picture is compared, as both pages must
    // still be there. Comparing inside EXPECT_TRUE keeps a failure from printing the vectors.
    EXPECT_TRUE(draw(&corner) == before);
}
