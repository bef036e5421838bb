// Where pages lie on the surface, whatever is asked for.
#include "viewer/ViewerTools.h"

#include <random>

using namespace Tools;
using namespace QV::Viewer;

namespace {

// Expects rather than asserts, since a fatal assertion can't be used in a function that returns a
// value. After a failure the caller goes on with whatever is in rect.
qv_rect GetPageRect(const CCanvas& canvas, std::int32_t page)
{
    qv_rect rect;
    EXPECT_TRUE(canvas.GetPageRect(page, rect)) << page;
    return rect;
}

/// Tries everything that a host may set.
class CRandomHost {
public:
    // A seed fixes the whole sequence of picks, so the seed in a failure's trace is enough to
    // repeat it with the same standard library.
    explicit CRandomHost(std::uint32_t seed) : random_(seed) {}
    // Both ends are included: Pick(0, 2) can give 0, 1 or 2 and so fits an array of three.
    std::int32_t Pick(std::int32_t from, std::int32_t to)
    {
        return std::uniform_int_distribution<std::int32_t>(from, to)(random_);
    }
    std::vector<qv_size> MakeSizes()
    {
        std::vector<qv_size> sizes(std::size_t(Pick(1, 12)));
        // Braces evaluate from left to right, so the width is picked before the height.
        for (qv_size& size : sizes) size = {double(Pick(10, 900)), double(Pick(10, 900))};
        return sizes;
    }
    // Adding, dropping or moving a pick here changes what each seed stands for from that point on.
    // The zoom mode comes last, so that a fitting one has the last word over the zoom set just
    // before.
    void Arrange(CViewer& viewer)
    {
        CCanvas& canvas = viewer.GetCanvas();
        constexpr ViewMode modes[] = {ViewMode::Continuous, ViewMode::Single, ViewMode::SingleFitted};
        viewer.GetConfig().SetViewMode(modes[Pick(0, 2)]);
        viewer.GetConfig().Apply();
        canvas.SetColumns(std::uint32_t(Pick(1, 5)));
        canvas.SetCoverPage(Pick(0, 1));
        canvas.SetHorizontal(Pick(0, 1));
        canvas.SetRotation(std::uint32_t(Pick(0, 3)) * 90);
        // Picks 10 to 300 become zooms of 0.1 to 3 in steps of a hundredth.
        canvas.SetZoom(Pick(10, 300) / 100.0);
        canvas.SetZoomMode(ZoomMode(Pick(0, 3)));
    }

private:
    std::mt19937 random_;
};

} // namespace

// Goes to each page in turn and checks that row and column lead back to its index, that it lies
// within the surface, that its centre finds it, that it overlaps no earlier page, and that its
// corners can be brought into the view.
TEST(ViewerLayout, PagesLieApartAndCanBeReached)
{
    for (std::uint32_t seed = 0; seed < 150; ++seed) {
        SCOPED_TRACE(seed);
        CRandomHost host(seed);
        const auto document = MakeDocument(host.MakeSizes());
        const auto viewer =
            ShowDocument(*document, std::uint32_t(host.Pick(50, 900)), std::uint32_t(host.Pick(50, 900)));
        host.Arrange(*viewer);
        CCanvas& canvas = viewer->GetCanvas();
        const std::int32_t count = std::int32_t(canvas.GetPageCount());
        for (std::int32_t page = 0; page < count; ++page) {
            EXPECT_EQ(canvas.GetPageAt(canvas.GetPageRow(page), canvas.GetPageColumn(page)), page);
            // Has to come before the rectangle is asked for, as some modes place only the pages
            // that are on show.
            canvas.GoToPagePoint(page, {});
            ASSERT_EQ(canvas.GetCurrentPage(), page);
            const qv_rect rect = GetPageRect(canvas, page);
            EXPECT_TRUE(qv_rect(0, 0, canvas.GetDocumentWidth(), canvas.GetDocumentHeight()).ContainsRect(rect));
            EXPECT_EQ(canvas.GetPageAtPoint(rect.GetCenter()), page);
            // Overlap is mutual, so comparing with lower pages covers each pair once.
            for (std::int32_t other = 0; other < page; ++other) {
                qv_rect place;
                // A page that isn't placed at the moment can't overlap anything.
                if (!canvas.GetPageRect(other, place)) continue;
                EXPECT_TRUE(place.Intersect(rect).IsEmpty()) << page << " and " << other;
            }
            // Each corner can be scrolled into the view.
            for (const qv_point corner : {rect.GetOrigin(), qv_point(rect.GetMaxX() - 1, rect.GetMaxY() - 1)}) {
                canvas.SetScrollPosition(std::int32_t(corner.x), std::int32_t(corner.y));
                // Places on the surface become places in the view by adding the document's origin.
                // The canvas may stop short of the position asked for, so the corner need only be
                // somewhere in the view, not at its upper left.
                const qv_point seen = corner + canvas.GetDocumentOrigin();
                EXPECT_TRUE(qv_rect(0, 0, viewer->GetViewWidth(), viewer->GetViewHeight()).ContainsPoint(seen));
                // Scrolling may have made another page current, so the next corner starts from
                // this page again.
                canvas.GoToPagePoint(page, {});
            }
        }
    }
}

TEST(ViewerLayout, ZoomAndSizeKeepWhatOneLooksAt)
{
    for (std::uint32_t seed = 0; seed < 60; ++seed) {
        SCOPED_TRACE(seed);
        CRandomHost host(seed);
        const auto document = MakeDocument(std::vector<qv_size>(20, {600, 800}));
        const auto viewer = ShowDocument(*document, 700, 500);
        CCanvas& canvas = viewer->GetCanvas();
        canvas.SetRotation(std::uint32_t(host.Pick(0, 3)) * 90);
        canvas.SetZoom(host.Pick(100, 200) / 100.0);
        // Pages 5 to 14 of 20 leave at least five on either side, so the ends of the document
        // don't stop the scrolling that zooming needs.
        const std::int32_t page = host.Pick(5, 14);
        canvas.GoToPagePoint(page, {300, 400});
        canvas.SetScrollPosition(canvas.GetScrollX() + 20, canvas.GetScrollY() + host.Pick(0, 200));

        const std::int32_t x = host.Pick(100, 600), y = host.Pick(100, 400);
        const std::int32_t seen = canvas.GetPageAtViewPoint(x, y);
        // The point has fallen between pages or beside them, so there is no page place to follow.
        if (seen < 0) continue;
        // The inverse matrix turns the view point into a place on the page, which doesn't change
        // with the zoom. Each notch turns it forward again and compares it with the first point,
        // so small errors can't add up unseen over the three.
        const qv_point place = qv_point(x, y).Transformed(canvas.GetPageViewMatrix(seen).GetInverse());
        for (int notch = 0; notch < 3; ++notch) {
            ASSERT_TRUE(canvas.ZoomStep(false, qv_point(x, y)));
            const qv_point now = place.Transformed(canvas.GetPageViewMatrix(seen));
            EXPECT_LE((now - qv_point(x, y)).GetLength(), 2) << notch;
        }
        // The upper edge of the view stays when it gets another height.
        const qv_point top = qv_point(350, 0).Transformed(canvas.GetPageViewMatrix(seen).GetInverse());
        // Scrolling down by 1 moves the place from the upper edge to -1. It must still be there,
        // within 2 pixels, after the height has gone from 500 to 400.
        canvas.SetScrollPosition(canvas.GetScrollX(), canvas.GetScrollY() + 1);
        viewer->SetViewSize(700, 400);
        EXPECT_NEAR(top.Transformed(canvas.GetPageViewMatrix(seen)).y, -1, 2);
    }
}

// At 96 pixels per inch the page takes about 53 by 40 pixels, so filling 800 by 600 needs a zoom
// near 15, above the largest step. From there a step in (false) must be refused, and a step out
// (true) must land on the largest zoom exactly.
TEST(ViewerLayout, SmallPagesThatFillTheViewCanBeZoomedOut)
{
    const auto document = MakeDocument({{40, 30}});
    const auto viewer = ShowDocument(*document, 800, 600);
    CCanvas& canvas = viewer->GetCanvas();
    canvas.SetZoomMode(ZoomMode::FitPage);
    ASSERT_GT(canvas.GetZoom(), canvas.GetZoomScale().GetMaxZoom());
    EXPECT_FALSE(canvas.ZoomStepCentered(false));
    EXPECT_TRUE(canvas.ZoomStepCentered(true));
    EXPECT_EQ(canvas.GetZoom(), canvas.GetZoomScale().GetMaxZoom());
}

TEST(ViewerLayout, BadSizesSpoilNothing)
{
    // Empty, huge and very wide pages, alone and beside ordinary ones.
    const std::vector<qv_size> sizes[] = {{{0, 0}},
                                          {{600, 800}, {0, 0}, {600, 800}},
                                          {{1e9, 1e9}, {600, 800}},
                                          {{14400, 200}, {600, 800}},
                                          std::vector<qv_size>(3, {1e9, 1e9})};
    for (const std::vector<qv_size>& pages : sizes) {
        CPageLayout layout;
        layout.SetPages(pages);
        for (const ViewMode mode : {ViewMode::Continuous, ViewMode::Single, ViewMode::SingleFitted}) {
            for (const double scale : {0.01, 1.0, 13.3, 1e6}) {
                layout.SetOptions({.mode = mode, .columns = 2, .margin_x = 7, .margin_y = 7, .gap = 7});
                // Place gives back the scale it has used, which may be smaller than the one asked
                // for. A side of 1e9 at scale 1e6 would be 1e15, far beyond the 32-bit places.
                EXPECT_LE(layout.Place(scale), scale);
                std::int32_t end = 0;
                // With two columns each even page begins a row, and no row may begin above the end
                // of the one before it. A sum that had overflowed would show as a negative end.
                for (std::int32_t page = 0; page < std::int32_t(pages.size()); page += 2) {
                    EXPECT_GE(layout.GetPlace(page).y, end);
                    end = layout.GetPlace(page).y + layout.GetPlace(page).height;
                }
                EXPECT_GE(end, 0);
            }
            const auto fitting = layout.GetFittingScale(ZoomMode::FitPage, 800, 600, 0);
            // Only the first list, a single page without any size, has nothing to fit; the others
            // must give a scale.
            EXPECT_EQ(fitting.has_value(), pages[0].width > 0 || pages.size() > 1) << pages.size();
        }
    }
}
