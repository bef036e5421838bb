/*
 * Checks what a PDF document offers a viewer: page sizes and labels, links under a point, drawing
 * and undo steps. The tests share one small document, written as text and loaded anew in each of
 * them, so that a test may change its copy. A provider made from that document answers the
 * questions; points in page space go through its page matrix first, because links are looked up by
 * where they appear on the screen.
 */
#include "graphics/pages/ViewablePDF.h"
#include "graphics/contexts/BitmapContext.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

/// Two pages: the first one has links, two of them over each other, and is turned.
std::string MakeLinks()
{
    // The dictionary stays open, so that each link can add its own target and then the closing
    // brackets.
    const std::string link = "<</Type/Annot/Subtype/Link/Rect[10 10 50 30]";
    // Objects are numbered from 1 in the order of this list: the pages are 3 and 4, the content is
    // 5. An object put in between would shift the references.
    return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Dests<</Place[4 0 R/XYZ 20 180 0]>>"
                           "/PageLabels<</Nums[0<</S/r/St 4>>1<</P(A-)/S/D>>]>>>>",
                           "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 100 200]>>",
                           "<</Type/Page/Parent 2 0 R/Rotate 90/UserUnit 2/Contents 5 0 R/Annots[" + link +
                               "/A<</S/URI/URI(https://example.org/)>>>>" + link + "/Dest/Place>>" + link +
                               "/Dest/Nowhere>>" +
                               "<</Type/Annot/Subtype/Link/Rect[60 60 90 90]/A<</S/GoTo/D[1/FitV 30]>>>>]>>",
                           "<</Type/Page/Parent 2 0 R>>",
                           "<</Length 300>>stream\n0 0 50 200 re f" + std::string(285, ' ') + "\nendstream"});
}

ISmartPtr<CDoc> LoadLinks()
{
    return Tools::LoadPDF(MakeLinks());
}

// The undo stack works on the DOM service of the document, so a viewer has to be declared after
// the document and go before it.
struct CViewer final : Viewer::IUndoOwner {
    explicit CViewer(CDoc& document) : stack(document.GetDOMService()) {}
    Viewer::IUndoStack& GetUndoStack() override { return stack; }
    Tools::CUndoStack stack;
};

} // namespace

TEST(ViewablePDF, ShowsPagesLabelsAndLinks)
{
    const ISmartPtr<CDoc> document = LoadLinks();
    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    EXPECT_EQ(pages->GetPageCount(), 2u);
    // The box of 100 by 200 is doubled by UserUnit to 200 by 400, and the quarter turn swaps the
    // sides.
    EXPECT_EQ(pages->GetPageSize(0).width, 400);
    EXPECT_EQ(pages->GetPageSize(0).height, 200);
    // The first range counts in small roman numerals from 4. The second starts at page 1 with a
    // prefix and, without a start value, counts from 1.
    EXPECT_EQ(pages->GetPageLabel(0), u"iv");
    EXPECT_EQ(pages->GetPageLabel(1), u"A-1");
    EXPECT_EQ(CodeOf([&] { pages->GetPageSize(2); }), Error::OutOfRange);

    const auto on_screen = [&](double x, double y) {
        qv_point point(x, y);
        pages->GetPageMatrix(0, 1, 0, 0, 0, 72).TransformPoint(point);
        return point;
    };
    // The uppermost link leads nowhere; below it there are others.
    EXPECT_FALSE(pages->GetHotSpots(on_screen(20, 20), 0, nullptr));
    EXPECT_FALSE(pages->GetHotSpots(on_screen(5, 5), 0, nullptr));
    // This target names its page by index and gives only a left edge, 30, so there is no height to
    // compare.
    const auto far = pages->GetHotSpots(on_screen(70, 70), 0, nullptr);
    qv_point place;
    auto* local = QueryInterface<Viewer::IHotSpotLocalLink>(far.Get());
    ASSERT_TRUE(local);
    EXPECT_EQ(local->GetDestination(place), 1);
    EXPECT_EQ(place.x, 30);
}

TEST(ViewablePDF, LinksBelowOthersAreFound)
{
    const ISmartPtr<CDoc> document = LoadLinks();
    // Takes away the link to Nowhere, the last of the three on the same rectangle. The one to
    // Place is now on top.
    document->GetPages()->GetPageList()[0]->GetArray("Annots")->Remove(2);
    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    qv_point point(20, 20);
    pages->GetPageMatrix(0, 1, 0, 0, 0, 72).TransformPoint(point);
    const auto upper = pages->GetHotSpots(point, 0, nullptr);
    qv_point place;
    auto* local = QueryInterface<Viewer::IHotSpotLocalLink>(upper.Get());
    ASSERT_TRUE(local);
    EXPECT_EQ(local->GetDestination(place), 1);
    EXPECT_EQ(place.x, 20);
    // The target lies 180 above the bottom of a page 200 high, which is 20 from its top.
    EXPECT_EQ(place.y, 20);
    // Handing back the last hit continues the search beneath it; below the lowest link nothing is
    // found.
    const auto lower = pages->GetHotSpots(point, 0, upper.Get());
    auto* external = QueryInterface<Viewer::IHotSpotExtLink>(lower.Get());
    ASSERT_TRUE(external);
    EXPECT_EQ(external->GetTarget(), u"https://example.org/");
    EXPECT_FALSE(pages->GetHotSpots(point, 0, lower.Get()));
}

TEST(ViewablePDF, DrawsAPageWhereItIsAskedTo)
{
    const ISmartPtr<CDoc> document = LoadLinks();
    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    // As large as the page at zoom 1 and 72 dpi, so one pixel is one unit of the page size.
    const auto context = Graphics::CBitmapContext::Create(400, 200, {72, 72}, false);
    ASSERT_TRUE(context->Open());
    const qv_matrix matrix = pages->GetPageMatrix(0, 1, 0, 0, 0, 72);
    // Drawing may stop part of the way. It has to be continued until nothing is left, before the
    // context is closed and its pixels are read.
    for (bool is_left = pages->DrawPageEx(0, *context, matrix, 0, 0); is_left;)
        is_left = context->ContinueRendering(false);
    context->Close();
    // The left half of the page is the upper one when it is turned.
    const auto alpha_at = [&](std::uint32_t x, std::uint32_t y) { return context->GetBitmap()->GetRow(y)[4 * x + 3]; };
    EXPECT_EQ(alpha_at(200, 50), 255u);
    EXPECT_EQ(alpha_at(200, 150), 0u);
}

TEST(ViewablePDF, TellsBlankPagesFromUnreadableOnes)
{
    const ISmartPtr<CDoc> document = LoadLinks();
    const auto context = Graphics::CBitmapContext::Create(10, 10, {72, 72}, false);
    // Gives the second page new content and makes a new provider for each try. With FailOnError,
    // content that can't be read ends in an error code, while an empty page gives 0.
    const auto draw = [&](const char* content) {
        IDictionary& page = document->GetPages()->GetPage(1)->GetDictionary();
        page.Set("Contents", page.GetFactory().MakeReference(page.GetFactory().MakeStream(Tools::MakeStream(content))));
        return CodeOf(
            [&] { document->CreateViewable()->DrawPageEx(1, *context, {}, Graphics::RenderFlag::FailOnError, 0); });
    };
    EXPECT_EQ(draw(" "), 0u);
    EXPECT_EQ(draw("[ >"), Error::BreakProcessing);
}

TEST(ViewablePDF, AViewerLosesItsUndoStepsWithTheDocument)
{
    const ISmartPtr<CDoc> document = LoadLinks();
    CViewer viewer(*document);
    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    EXPECT_EQ(pages->AttachViewer(&viewer).Get(), document.Get());
    // The same viewer can't be attached twice.
    EXPECT_EQ(CodeOf([&] { pages->AttachViewer(&viewer); }), Error::InvalidParam);
    {
        // The block ends the transaction before its steps are counted.
        const auto transaction = viewer.stack.BeginPDFTransaction();
        document->GetPages()->RemovePage(0);
    }
    EXPECT_NE(viewer.stack.GetUndoCount(), 0u);
    // Loading replaces the objects that the recorded steps refer to, so the stack of an attached
    // viewer must be empty afterwards.
    document->LoadFromStream(Tools::MakeStream(MakeLinks()));
    EXPECT_EQ(viewer.stack.GetUndoCount(), 0u);
    EXPECT_FALSE(pages->AttachViewer(nullptr));
}
