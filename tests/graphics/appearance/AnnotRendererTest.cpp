/*
 * Draws the annotations of a small generated page and checks the pixels of the bitmap. The
 * document gives the page, the page gives the matrix from its points to pixels, and BeginPage
 * hands this matrix to the annotation renderer before anything is drawn with it. Annotations drawn
 * singly are compared with a drawing of the whole page, and forms are also drawn directly, turned
 * into a given rectangle. The tests share the helpers for the document and the white context, and
 * rely on the order of the annotations in it.
 */
#include "graphics/appearance/AnnotRenderer.h"

#include "graphics/contexts/BitmapContext.h"
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::Graphics;

namespace {

const CColorValue White = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255});

// An argument for `more` replaces the default box, so it has to bring a /BBox of its own.
std::string MakeForm(const std::string& content, const std::string& more = "/BBox[0 0 20 10]")
{
    return Tools::MakeStreamObject("/Subtype/Form" + more, content);
}

/// A turned page with a stamp, an upright one, one that blends, a hidden one, and a field with a white background.
ISmartPtr<PDF::CDoc> MakeDocument(int rotation)
{
    // A light grey strip fills the lowest 30 points, behind the places of the highlight and the
    // field.
    const std::string page = ".8 g 0 0 100 30 re f";
    // Flag 16 keeps a stamp upright and flag 2 hides it. Tests fetch the first and the last of
    // these by their indexes 0 and 4, so new ones belong at the end.
    const std::string annotations = "<</Subtype/Stamp/Rect[10 50 50 70]/AP<</N 5 0 R>>>>"
                                    "<</Subtype/Stamp/F 16/Rect[60 60 80 70]/AP<</N 5 0 R>>>>"
                                    "<</Subtype/Highlight/Rect[0 10 20 20]/AP<</N 6 0 R>>>>"
                                    "<</Subtype/Stamp/F 2/Rect[0 80 40 100]/AP<</N 5 0 R>>>>"
                                    "<</Subtype/Widget/Rect[60 10 100 30]/AP<</N 7 0 R>>>>";
    // Object 5, the form of the stamps, is red in its left half and blue in the lower half of the
    // right one, so that a turned or mirrored drawing shows. The first stamp doubles its 20 by 10
    // units, the upright one keeps them.
    return Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Rotate " + std::to_string(rotation) +
             "/Annots[" + annotations + "]>>",
         Tools::MakeStreamObject("", page), MakeForm("1 0 0 rg 0 0 10 10 re f 0 0 1 rg 10 0 10 5 re f"),
         MakeForm("/M gs 1 1 0 rg 0 0 20 10 re f",
                  "/BBox[0 10 20 20]/Matrix[1 0 0 1 0 10]/Resources<</ExtGState<</M<</BM/Multiply>>>>>>"),
         MakeForm("1 g 0 0 20 10 re f 0 g 2 2 4 4 re f")}));
}

ISmartPtr<CBitmapContext> MakeContext(std::uint32_t side)
{
    const auto context = CBitmapContext::Create(side, side, {96, 96}, false);
    context->EraseBackground(White, 1, false);
    return context;
}

} // namespace

TEST(AnnotRenderer, OneByOneLooksLikeThePageAsAWhole)
{
    for (const int rotation : {0, 90, 180, 270}) {
        const auto document = MakeDocument(rotation);
        const auto page = document->GetPages()->GetPage(0);
        for (const double zoom : {0.6, 1.0, 3.0}) {
            // With 72 dots per inch a point is one pixel at zoom 1, so the page of 100 points
            // takes 60, 100 and 300 pixels.
            const qv_matrix matrix = page->GetDisplayMatrix(zoom, 0, 0, 0, 72);
            const std::uint32_t side = std::uint32_t(100 * zoom);
            const auto whole = MakeContext(side), parts = MakeContext(side);
            // Both get the same page and matrix. The second passes an extra 0, as its annotations
            // are to come from the renderer below.
            whole->StartRendering(CreatePDFRenderer(*whole, *page), &matrix, nullptr, 0);
            parts->StartRendering(CreatePDFRenderer(*parts, *page, 0), &matrix, nullptr, 0);
            const auto renderer = CreateAnnotRenderer(*parts, *page);
            renderer->BeginPage(matrix, nullptr, 0);
            PDF::IArray& annotations = *page->GetDictionary().GetArray("Annots");
            // The order of the array is kept, since later annotations lie over earlier ones. The
            // hidden stamp is handed over too, and must leave no trace.
            for (std::uint32_t index = 0; index < annotations.GetCount(); ++index) {
                renderer->DrawAnnotation(*annotations.GetDictionary(index), false);
                // What the caller draws next lies in its place.
                EXPECT_EQ(parts->GetTarget().GetTransform(), qv_matrix());
                EXPECT_EQ(parts->GetTarget().GetClipBox(), whole->GetTarget().GetClipBox());
            }
            // Rows are compared one at a time, four bytes a pixel and without tolerance. The first
            // row that differs ends the test.
            const std::size_t bytes = std::size_t(side) * 4;
            for (std::int32_t y = 0; y < std::int32_t(side); ++y)
                ASSERT_EQ(std::memcmp(whole->GetBitmap()->GetRow(y), parts->GetBitmap()->GetRow(y), bytes), 0)
                    << rotation << " degrees, zoom " << zoom << ", row " << y;
        }
    }
}

/// There they are hit.
TEST(AnnotRenderer, UprightOnesStaySoInTurnedViews)
{
    for (const int rotation : {0, 90}) {
        const auto document = MakeDocument(rotation);
        const auto page = document->GetPages()->GetPage(0);
        for (const int turn : {0, 90, 180, 270}) {
            const qv_matrix matrix = page->GetDisplayMatrix(1, turn, 0, 0, 72);
            const auto context = MakeContext(100);
            context->StartRendering(CreatePDFRenderer(*context, *page), &matrix, nullptr, 0);
            // This is the upper left corner of the upright stamp's rectangle, the point that stays
            // where it is. From there the stamp reaches 20 pixels to the right and 10 down in any
            // view.
            const qv_point corner = qv_point(60, 70).Transformed(matrix);
            const auto get_pixel = [&](int x, int y) {
                return context->GetBitmap()->GetPixels(int(std::lround(corner.y)) + y)[std::lround(corner.x) + x];
            };
            // Two pixels in from the corner is the red half. The next one, 12 to the right and 7
            // down, is in the blue quarter, which a stamp turned along with the page would have
            // elsewhere.
            EXPECT_EQ(get_pixel(2, 2), 0xFFFF0000) << rotation << ", " << turn;
            EXPECT_EQ(get_pixel(12, 7), 0xFF0000FF) << rotation << ", " << turn;
        }
    }
}

TEST(AnnotRenderer, ColouredFieldsKeepTheirColour)
{
    const auto document = MakeDocument(0);
    const auto page = document->GetPages()->GetPage(0);
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 72);
    for (const bool is_colored : {false, true}) {
        const auto context = MakeContext(100);
        // Blue goes over the white of MakeContext, as the field's own white could not be told from
        // that.
        context->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 255}), 1, false);
        const auto renderer = CreateAnnotRenderer(*context, *page);
        renderer->BeginPage(matrix, nullptr, 0);
        renderer->DrawAnnotation(*page->GetDictionary().GetArray("Annots")->GetDictionary(4), is_colored);
        // Column 95 of row 75 is in the field but beside its black mark: the blue behind shows
        // there only if the white is left out. The mark takes 2 to 6 of the form, doubled and
        // moved to columns 64 to 72 and rows 78 to 86, and has to stay in both cases.
        EXPECT_EQ(context->GetBitmap()->GetPixels(75)[95], is_colored ? 0xFF0000FF : 0xFFFFFFFF);
        EXPECT_EQ(context->GetBitmap()->GetPixels(82)[68], 0xFF000000);
    }
}

TEST(AnnotRenderer, FormsFitTheirRectangleAtEveryAngle)
{
    const auto document = MakeDocument(0);
    const auto page = document->GetPages()->GetPage(0);
    const auto form = PDF::CXOForm::FromObject(
        page->GetDictionary().GetArray("Annots")->GetDictionary(0)->GetDictionary("AP")->GetStream("N"));
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 72);
    // The red half, with y up: left, below, right, above.
    const struct {
        // The rectangles are tall for quarter turns, so the form of 20 by 10 grows by 3 both ways
        // in each case. Upright, for example, it covers 20 to 80 across, and its red half ends at
        // 50.
        double angle;
        qv_rect rect;
        qv_point red;
    } cases[] = {{0, {20, 20, 60, 30}, {30, 40}},
                 {90, {20, 20, 30, 60}, {40, 30}},
                 {180, {20, 20, 60, 30}, {70, 30}},
                 {270, {20, 20, 30, 60}, {30, 70}}};
    for (const auto& [angle, rect, red] : cases) {
        const auto context = MakeContext(100);
        const auto renderer = CreateAnnotRenderer(*context, *page);
        renderer->BeginPage(matrix, nullptr, 0);
        renderer->DrawForm(*form, rect, false, angle);
        // Turns a height above the lower edge into a row from the top: 40 gives row 60, which
        // covers the heights from 39 to 40.
        const auto get_pixel = [&](double x, double y) {
            return context->GetBitmap()->GetPixels(int(100 - y))[int(x)];
        };
        EXPECT_EQ(get_pixel(red.x, red.y), 0xFFFF0000) << angle;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x)
                if (!rect.ContainsPoint({x + 0.5, y + 0.5})) {
                    // The pixel whose centre is y + 0.5 high is in row 100 - (y + 1). So y = 0
                    // gives row 99 and y = 99 gives row 0.
                    ASSERT_EQ(get_pixel(x, y + 1), 0xFFFFFFFF) << angle << ": " << x << ", " << y;
                }
    }
}
