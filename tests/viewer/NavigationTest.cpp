// Going to places, and back.
#include "platform/text/RefString.h"
#include "viewer/ViewerTools.h"

using namespace Tools;
using namespace QV::Viewer;

namespace {

using Pixels = std::vector<std::uint8_t>;

// Copies row by row, three bytes a pixel, so that anything a row holds beyond its width doesn't
// take part in comparisons.
Pixels GetPixels(CViewer& viewer)
{
    const auto view = DrawView(viewer);
    Pixels pixels;
    for (std::uint32_t y = 0; y < view->GetHeight(); ++y)
        pixels.insert(pixels.end(), view->GetRow(y), view->GetRow(y) + std::size_t(view->GetWidth()) * 3);
    return pixels;
}

const std::vector<qv_size> TenPages(10, {600, 800});

} // namespace

// Follows each destination from each zoom mode, 40 combinations in all, each with a viewer of its
// own so that nothing carries over.
TEST(ViewerNavigation, EachDestinationLeadsToItsPlace)
{
    struct Case {
        // What follows the page in the destination's array.
        const char* view;
        /// 0 when the zoom stays.
        double zoom;
        /// What of the page comes to the upper left corner of the view; below 0 where it stays in between.
        qv_point corner;
    };
    // The zoom at which 600 points fill 785 pixels at 96 pixels per inch: 0.75 * 785 / 600, about
    // 0.981.
    const double width_zoom = 72 / 96.0 * (800 - 15) / 600;
    // Destinations count from the bottom of the page, corners from its top: on a page 800 high,
    // 700 becomes 100 and 650 becomes 150. For /FitR the width decides, 200 points over 800
    // pixels, which makes a zoom of 3.
    const Case cases[] = {
        {"/XYZ 100 700 2", 2, {100, 100}},
        {"/XYZ 0 500 0", 0, {-1, 300}},
        {"/XYZ null null null", 0, {-1, 0}},
        {"/XYZ null 600 null", 0, {-1, 200}},
        {"/FitH 650", width_zoom, {-1, 150}},
        {"/FitBH null", width_zoom, {-1, 0}},
        {"/FitR 100 300 300 400", 72 / 96.0 * 800 / 200, {-1, -1}},
        {"/Fit", 0, {-1, -1}},
        {"/FitV 20", 0, {-1, -1}},
        {"", 0, {-1, 0}},
    };
    // Page 5 of 0 to 9.
    std::string names;
    // Gives each case a name by its index, such as /d0[13 0 R /XYZ 100 700 2], which is looked up
    // as "d0" below.
    for (std::size_t index = 0; index < std::size(cases); ++index)
        names += "/d" + std::to_string(index) + "[13 0 R " + cases[index].view + "]";
    const auto document = MakeDocument(TenPages, {}, "/Dests<<" + names + ">>");
    for (std::size_t index = 0; index < std::size(cases); ++index) {
        for (const ZoomMode mode : {ZoomMode::Free, ZoomMode::FitPage, ZoomMode::FitWidth, ZoomMode::FitHeight}) {
            const Case& test = cases[index];
            SCOPED_TRACE(std::string(test.view) + " from mode " + std::to_string(std::uint32_t(mode)));
            const auto viewer = ShowDocument(*document);
            CCanvas& canvas = viewer->GetCanvas();
            canvas.SetZoomMode(mode);
            // Read after the mode is set: a destination without a zoom must keep the one that this
            // mode has worked out, although the mode itself becomes Free.
            const double zoom = canvas.GetZoom();
            const std::string name = "d" + std::to_string(index);
            canvas.ShowObject(MakeRef<CRefString>(std::u16string(name.begin(), name.end())).Get());
            EXPECT_EQ(canvas.GetCurrentPage(), 5);
            EXPECT_EQ(canvas.GetZoomMode(), ZoomMode::Free);
            // An /XYZ with no zoom, or with 0, is held to the zoom from before. The other kinds
            // are checked only where the table names a zoom, so /Fit, /FitV and the empty one are
            // not.
            if (test.zoom != 0 || std::string_view(test.view).starts_with("/XYZ")) {
                EXPECT_NEAR(canvas.GetZoom(), test.zoom != 0 ? test.zoom : zoom, 0.001);
            }
            // The upper left corner of the view, as a place on page 5.
            const qv_point place = qv_point(0, 0).Transformed(canvas.GetPageViewMatrix(5).GetInverse());
            if (test.corner.x >= 0) {
                EXPECT_NEAR(place.x, test.corner.x, 1);
            }
            if (test.corner.y >= 0) {
                // The tolerance is in page units and shrinks as the zoom grows: at zoom 2 it is
                // 0.5.
                EXPECT_NEAR(place.y, test.corner.y, 1 / canvas.GetZoom());
            }
        }
    }
}

TEST(ViewerNavigation, BackAndForwardShowTheSamePixels)
{
    const auto document = MakeDocument(TenPages);
    const auto viewer = ShowDocument(*document);
    CCanvas& canvas = viewer->GetCanvas();
    std::vector<Pixels> seen;
    const auto look = [&] { seen.push_back(GetPixels(*viewer)); };
    // What a person has scrolled to counts, not where the last jump led.
    canvas.SetScrollPosition(0, 333);
    look();
    canvas.GoToPagePoint(4, {10, 200});
    // Scrolling isn't a step of its own, but it belongs to the place one comes back to: going back
    // must show page 4 with these 57 pixels.
    canvas.SetScrollPosition(canvas.GetScrollX(), canvas.GetScrollY() + 57);
    look();
    canvas.GoToView({.page = 7, .rect = {100, 100, 100, 50}, .fits_rect = true});
    look();
    // Turning does count as a step, so the first way back must show the view from before it, with
    // the old rotation.
    canvas.SetRotation(90);
    look();
    // Four pictures give the steps 2, 1 and 0: the condition compares first and then lowers step,
    // so the last picture, which is on show already, is left out.
    for (std::size_t step = seen.size() - 1; step-- > 0;) {
        ASSERT_TRUE(canvas.Navigate(true, true));
        EXPECT_EQ(GetPixels(*viewer), seen[step]) << step;
    }
    for (std::size_t step = 1; step < seen.size(); ++step) {
        ASSERT_TRUE(canvas.Navigate(false, true));
        EXPECT_EQ(GetPixels(*viewer), seen[step]) << step;
    }
    // After the newest place there is nothing further forward.
    EXPECT_FALSE(canvas.Navigate(false, true));
}

// In this mode with pages of different sizes, each jump changes the zoom as well. That must not
// leave a second entry, or going back would need more than one step for a page.
TEST(ViewerNavigation, JumpsToPagesWithAnotherZoomAreOneStep)
{
    const auto document = MakeDocument({{600, 800}, {300, 100}, {900, 500}});
    const auto viewer = ShowDocument(*document);
    viewer->GetConfig().SetViewMode(ViewMode::SingleFitted);
    viewer->GetConfig().Apply();
    CCanvas& canvas = viewer->GetCanvas();
    canvas.SetZoomMode(ZoomMode::FitPage);
    // Drops what the set-up may have recorded, so that exactly pages 0, 1 and 2 are in the
    // history.
    canvas.ClearHistory();
    for (const std::int32_t page : {1, 2}) canvas.GoToPagePoint(page, {});
    for (const std::int32_t page : {1, 0}) {
        EXPECT_TRUE(canvas.Navigate(true, true));
        EXPECT_EQ(canvas.GetCurrentPage(), page);
    }
    EXPECT_FALSE(canvas.Navigate(true, false));
}

// The place on show takes one of the entries, so a limit of 3 leaves two steps back. Limits of 0
// and 1 both leave none.
TEST(ViewerNavigation, HistoryKeepsItsLimit)
{
    const auto document = MakeDocument(TenPages);
    const auto viewer = ShowDocument(*document);
    for (const std::uint32_t limit : {0, 1, 3}) {
        viewer->GetConfig().SetHistoryLimit(limit);
        for (std::int32_t page = 0; page < 10; ++page) viewer->GetCanvas().GoToPagePoint(page, {});
        std::uint32_t steps = 0;
        while (viewer->GetCanvas().Navigate(true, true)) ++steps;
        EXPECT_EQ(steps, std::max(limit, 1u) - 1);
    }
}

// Each document exists only through its file and the viewer. Going back must bring the earlier
// ones up again with the same pixels, and releasing the viewer must close all the files.
TEST(ViewerNavigation, BackThroughThreeDocuments)
{
    const CTempFolder folder;
    // Looks through the process's open descriptors for one that points into the folder, which
    // works where /proc exists.
    const auto is_open = [&] {
        for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
            // With an error code, a descriptor that has gone in the meantime gives an empty path
            // instead of an exception.
            std::error_code error;
            if (std::filesystem::read_symlink(file.path(), error).string().starts_with(folder / "")) return true;
        }
        return false;
    };
    std::vector<Pixels> seen;
    ISmartPtr<CViewer> viewer;
    for (const std::int32_t pages : {3, 5, 7}) {
        const std::string path = folder / std::to_string(pages) + ".pdf";
        MakeDocument(std::vector<qv_size>(std::size_t(pages), {600, 800}))
            ->SaveToFile(std::u16string(path.begin(), path.end()));
        // This reference ends with the round of the loop; from then on the document lasts only as
        // long as the viewer needs it.
        const auto document = PDF::CDoc::Create();
        document->LoadFromFile(std::u16string(path.begin(), path.end()), 0);
        // The first document opens with the viewer; the others replace it at pages 2 and 4, with
        // the way back kept.
        if (!viewer)
            viewer = ShowDocument(*document);
        else
            viewer->ReplaceDocument(document->CreateViewable().Get(), pages - 3, true);
        viewer->GetCanvas().SetScrollPosition(0, viewer->GetCanvas().GetScrollY() + pages * 10);
        seen.push_back(GetPixels(*viewer));
    }
    // The second round shows that going back and forth uses nothing up.
    for (int round = 0; round < 2; ++round) {
        for (const std::size_t step : {1, 0}) {
            ASSERT_TRUE(viewer->GetCanvas().Navigate(true, true));
            EXPECT_EQ(GetPixels(*viewer), seen[step]);
        }
        EXPECT_FALSE(viewer->GetCanvas().Navigate(true, false));
        for (const std::size_t step : {1, 2}) {
            ASSERT_TRUE(viewer->GetCanvas().Navigate(false, true));
            EXPECT_EQ(GetPixels(*viewer), seen[step]);
        }
        EXPECT_FALSE(viewer->GetCanvas().Navigate(false, false));
    }
    EXPECT_TRUE(is_open());
    // The last reference to the viewer takes its history along, and with that the documents and
    // their files.
    viewer = nullptr;
    EXPECT_FALSE(is_open());
}

// The page must be right in each view mode, also where the new document is laid out in the same
// moment. A margin may remain, so the top of page 4 may lie up to 16 pixels from the upper edge.
TEST(ViewerNavigation, AnotherDocumentOpensAtThePageAskedFor)
{
    const auto first = MakeDocument(TenPages), second = MakeDocument(TenPages);
    for (const ViewMode mode : {ViewMode::Continuous, ViewMode::Single, ViewMode::Thumbnails, ViewMode::SingleFitted}) {
        SCOPED_TRACE(std::uint32_t(mode));
        const auto viewer = MakeRef<CViewer>();
        viewer->SetViewSize(300, 300);
        viewer->GetConfig().SetViewMode(mode);
        viewer->GetConfig().Apply();
        // The pointer returned here is a temporary, so the viewer has to hold its own reference
        // from this call on.
        viewer->SetDocument(first->CreateViewable().Get());
        viewer->ReplaceDocument(second->CreateViewable().Get(), 4, true);
        const CCanvas& canvas = viewer->GetCanvas();
        EXPECT_EQ(canvas.GetCurrentPage(), 4);
        EXPECT_NEAR(qv_point().Transformed(canvas.GetPageViewMatrix(4)).y, 0, 16);
    }
}

// The host opens each document once, however often links lead there.
TEST(ViewerNavigation, BackEndsWhereDocumentsLeadToEachOther)
{
    const auto first = MakeDocument(TenPages), second = MakeDocument(TenPages);
    const auto viewer = ShowDocument(*first);
    // The same two objects are used in each round, so several entries of the history share one
    // document.
    const ISmartPtr<IDocumentProvider> pages[] = {viewer->GetDocument(), second->CreateViewable()};
    CCanvas& canvas = viewer->GetCanvas();
    // Odd steps show the second document and even ones the first, each at the page with the step's
    // number. That makes five entries after the start, and page and document together tell which
    // one is on show.
    for (std::int32_t step = 1; step < 6; ++step) viewer->ReplaceDocument(pages[step % 2].Get(), step, true);
    for (int round = 0; round < 2; ++round) {
        for (std::int32_t step = 5; step > 0; --step) {
            EXPECT_EQ(canvas.GetCurrentPage(), step);
            EXPECT_EQ(viewer->GetDocument(), pages[step % 2]);
            EXPECT_TRUE(canvas.Navigate(true, true));
        }
        EXPECT_EQ(canvas.GetCurrentPage(), 0);
        EXPECT_FALSE(canvas.Navigate(true, false));
        for (int step = 0; step < 5; ++step) EXPECT_TRUE(canvas.Navigate(false, true));
        EXPECT_FALSE(canvas.Navigate(false, false));
    }
}

// Loads a file of one page into the document while the viewer is at page 8, which then no longer
// exists.
TEST(ViewerNavigation, AnotherLoadShowsItsPages)
{
    const CTempFolder folder;
    const std::string path = folder / "a.pdf";
    MakeDocument({{300, 200}})->SaveToFile(std::u16string(path.begin(), path.end()));
    const auto document = MakeDocument(TenPages);
    const auto viewer = ShowDocument(*document);
    viewer->GetCanvas().GoToPagePoint(8, {});
    document->LoadFromFile(std::u16string(path.begin(), path.end()), 0);
    // Setting the same document again must count as a new load, not as nothing to do.
    viewer->SetDocument(viewer->GetDocument().Get());
    EXPECT_EQ(viewer->GetPageCount(), 1u);
    EXPECT_EQ(viewer->GetCanvas().GetPageSize(0), qv_size(300, 200));
    // Must get through without an exception, though the earlier page is gone.
    DrawView(*viewer);
}
