// The window answers whatever is being drawn.
#include "viewer/window/WindowFixture.h"

namespace {

using namespace Tools;

/// Of this thread, so that a busy machine counts little.
double GetMilliseconds()
{
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1000 + double(time.tv_nsec) / 1e6;
}

/// In milliseconds. A slow machine takes longer for the whole, too, of which each step is a part.
void ExpectShort(double step, double limit, double whole)
{
    // When the whole takes 100, a step may take 70 even if the limit is 50. When it takes 60, the
    // share would be 42 and the limit of 50 holds.
    EXPECT_LT(step, std::max(limit, whole * 0.7)) << whole;
}

TEST_F(WindowTest, AnswersWhileItDraws)
{
    std::string content;
    // The lines start at 0 to 499 over and over, so they stay on a page 500 wide while their
    // number makes it slow to draw.
    for (int line = 0; line < 300'000; ++line)
        content += std::to_string(line % 500) + " 0 m " + std::to_string(line % 500 + 7) + " 9 l S\n";
    // Object 4 holds the lines. It is drawn either as the page's own content or as the look of the
    // note, object 5, and so both ways of drawing are tried with the same load.
    const auto make_heavy = [&](const std::string& page) {
        return LoadPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]" + page + ">>",
                                MakeStreamObject("/Subtype/Form/BBox[0 0 500 700]", content),
                                "<</Subtype/Ink/F 4/Rect[0 0 500 700]/InkList[[0 0 9 9]]/AP<</N 4 0 R>>>>"}));
    };
    const auto heavy = make_heavy("/Contents 4 0 R"), heavy_note = make_heavy("/Annots[5 0 R]");
    const auto many = Tools::MakeDocument(std::vector<qv_size>(200, {200, 300}));
    const auto check = [&](PDF::CDoc& document) {
        const ISmartPtr<IDocumentProvider> pages = document.CreateViewable();
        // The longest single turn of the loop counts, not the sum: a drawing may take long if it
        // gives way in between.
        double longest = 0;
        const double start = GetMilliseconds();
        viewer_->SetDocument(pages.Get());
        while (g_main_context_pending(nullptr)) {
            const double before = GetMilliseconds();
            OS::PumpEvents();
            longest = std::max(longest, GetMilliseconds() - before);
        }
        ExpectShort(longest, 50, GetMilliseconds() - start);
    };
    check(*heavy);
    check(*heavy_note);
    // Now many small pages are in view at once, instead of one that is heavy.
    viewer_->GetConfig().SetViewMode(ViewMode::Thumbnails);
    viewer_->GetCanvas().SetColumns(8);
    viewer_->GetCanvas().SetZoom(0.2);
    viewer_->GetConfig().Apply();
    check(*many);
}

TEST_F(WindowTest, LettersShowAtOnceInLargeForms)
{
    constexpr int fields = 1000;
    std::string names;
    // The first three objects need the list of all fields, so their places are kept free and
    // filled after the loop.
    std::vector<std::string> objects(3);
    for (int field = 0; field < fields; ++field) {
        // 20 columns of 25 and 50 rows of 14 fill the page of 500 by 700 exactly.
        const int left = field % 20 * 25, bottom = field / 20 * 14;
        // Objects are numbered from 1 and three come before the fields, so field 0 is object 4.
        names += std::to_string(field + 4) + " 0 R ";
        objects.push_back("<</Subtype/Widget/P 3 0 R/FT/Tx/T(f" + std::to_string(field) + ")/V(a)/Rect[" +
                          std::to_string(left) + " " + std::to_string(bottom) + " " + std::to_string(left + 22) + " " +
                          std::to_string(bottom + 12) + "]>>");
    }
    objects[0] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + names + "]/DA(/Helv 8 Tf 0 g)>>>>";
    objects[1] = "<</Type/Pages/Kids[3 0 R]/Count 1>>";
    objects[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]/Annots[" + names + "]>>";
    const auto document = LoadPDF(MakePDF(objects));
    viewer_->GetConfig().GetConfigPDF().SetWidgetFlag(true);
    double start = GetMilliseconds();
    Show(*document);
    const double whole = GetMilliseconds() - start;
    IViewerCanvas& canvas = viewer_->GetCanvas();
    // The point (260, 95) is within the field that spans 250 to 272 and 84 to 96. The 100 added
    // below is the window's distance from the top of the screen.
    const qv_point field = canvas.PageToDocument(0, {260, 95}) + canvas.GetDocumentOrigin();
    screen_->Use("mousemove " + std::to_string(int(field.x)) + " " + std::to_string(int(field.y) + 100) +
                 " click 1 key b");
    const std::vector<std::uint32_t> before = screen_->GetPixels(xcb_window_t(window_->GetHandle()));
    // The click and the first letter are done by now, so only a letter in a field that already has
    // the focus is timed.
    start = GetMilliseconds();
    screen_->Use("key c");
    ExpectShort(GetMilliseconds() - start, 16, whole);
    // The letter must have been drawn within the time measured, not merely taken in.
    EXPECT_NE(screen_->GetPixels(xcb_window_t(window_->GetHandle())), before);
}

TEST_F(WindowTest, ScrollsFinishedPagesAtOnce)
{
    double start = GetMilliseconds();
    const auto document = Tools::MakeDocument(std::vector<qv_size>(10'000, {500, 700}));
    const double making = GetMilliseconds() - start;
    viewer_->GetConfig().SetCacheLimit(20);
    start = GetMilliseconds();
    Show(*document);
    const double whole = GetMilliseconds() - start;
    // Showing 10,000 pages is measured against making them, so a slow machine is given more time.
    ExpectShort(whole, 1000, making);
    // There and back, so that all of it was seen.
    screen_->Use("mousemove 400 400 click 5 click 5 click 4");
    // Two notches down and one up leave the view one notch from the top. The last one up ends at
    // 0, over a stretch that was drawn before.
    start = GetMilliseconds();
    screen_->Use("click 4");
    EXPECT_EQ(viewer_->GetCanvas().GetScrollY(), 0);
    ExpectShort(GetMilliseconds() - start, 16, whole);
}

} // namespace
