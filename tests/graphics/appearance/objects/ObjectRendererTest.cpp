// Editable content that wants too much, or is drawn piece by piece.
#include "graphics/appearance/objects/ObjectRenderer.h"
#include "content/RichContent.h"
#include "content/objects/RichComposite.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichText.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "content/ContentTools.h"
#include "pdf/PDFFiles.h"

#include <ctime>

using namespace QV;
using namespace QV::Graphics;
using Tools::MakeStreamObject;

namespace {

// A page of 100 units, shown at zoom 1 and 72 dpi, takes a pixel for each unit, so the coordinates
// in the contents below can be read as pixels, with y turned over.
constexpr std::uint32_t Side = 100;

std::string MakeForm(const std::string& resources, const std::string& content)
{
    return MakeStreamObject("/Subtype/Form/BBox[0 0 100 100]/Resources<<" + resources + ">>", content);
}

/// Objects from number 5 on follow.
struct SPage {
    SPage(const std::string& resources, const std::string& content, const std::vector<std::string>& more = {},
          const std::string& catalog = {})
    {
        // The place in the vector gives the object number: catalog 1, pages 2, page 3, content 4.
        // Another object put between them would shift the references in all the tests.
        std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                            "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R"
                                            "/Resources<<" +
                                                resources + ">>>>",
                                            MakeStreamObject("", content)};
        objects.insert(objects.end(), more.begin(), more.end());
        document = Tools::LoadPDF(Tools::MakePDF(objects));
        page = document->GetPages()->GetPage(0);
        content_objects = QueryInterface<Content::CRichContent>(page->CreateRichContent(0));
    }

    /// A change in each form that somebody can look into, so that all are drawn object by object.
    void ChangeForms()
    {
        for (const auto& content : Content::ListContents(*content_objects, Content::Unopened::Open))
            content->MarkModified();
    }

    // Members are destroyed from the last to the first, so the content is released before its page
    // and the page before its document.
    ISmartPtr<PDF::CDoc> document;
    ISmartPtr<PDF::IPageEx> page;
    ISmartPtr<Content::CRichContent> content_objects;
};

ISmartPtr<CBitmapContext> MakeContext()
{
    const auto context = CBitmapContext::Create(Side, Side, {96, 96}, false);
    context->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}), 1, true);
    return context;
}

// Drives the renderer directly, without the start and continue calls of the context, until no
// block is left. The tests take 0 as success and another number as a drawing that was given up.
std::uint32_t Draw(SPage& page)
{
    const auto context = MakeContext();
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 72);
    const RendererPtr renderer = CreateRichContentRenderer(*context, *page.content_objects);
    renderer->StartRendering(&matrix, nullptr, 0);
    while (renderer->RenderNextBlock()) {
    }
    return renderer->GetResultCode();
}

} // namespace

TEST(ObjectRenderer, WhatDrawsItselfEnds)
{
    // Objects 5 to 34 each draw the next one twice, and 35 fills a rectangle. Nothing refers back
    // to itself, so looking for cycles doesn't help: followed to the end, the rectangle would be
    // drawn 2^30 times, over a billion.
    const auto double_forms = [] {
        std::vector<std::string> forms;
        for (int number = 5; number < 35; ++number)
            forms.push_back(
                MakeForm("/XObject<</F " + std::to_string(number + 1) + " 0 R>>", "/F Do 1 0 0 1 1 1 cm /F Do"));
        forms.push_back(MakeForm("", "0 0 10 10 re f"));
        return forms;
    };
    // The group of the mask, object 5, uses the same state and so needs itself as its mask. The
    // cell below is painted with its own pattern in the same way.
    const std::string mask = "/ExtGState<</S<</SMask<</S/Alpha/G 5 0 R>>>>>>";
    const std::string cell = "/Pattern<</P 5 0 R>>";
    // The glyph a is object 5, and its procedure shows the letter a again. The font for that comes
    // from object 6, which holds this same dictionary.
    const std::string font = "/Font<</T<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]"
                             "/FirstChar 97/LastChar 97/Widths[1]/Encoding<</Differences[97/a]>>/CharProcs<</a 5 0 R>>"
                             "/Resources 6 0 R>>>>";
    const struct {
        const char* name;
        std::string resources, content;
        std::vector<std::string> more;
    } cases[] = {
        {"composite", "/XObject<</F 5 0 R>>", "/F Do", {MakeForm("/XObject<</F 5 0 R>>", "0 0 9 9 re f /F Do")}},
        {"mask",
         mask,
         "/S gs 0 0 50 50 re f",
         {MakeStreamObject("/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency>>/Resources<<" + mask + ">>",
                           "/S gs 0 0 50 50 re f")}},
        {"cell",
         cell,
         "/Pattern cs /P scn 0 0 50 50 re f",
         {MakeStreamObject("/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<" + cell +
                               ">>",
                           "/Pattern cs /P scn 0 0 5 5 re f")}},
        {"glyph",
         font,
         "BT /T 50 Tf (aa) Tj ET",
         {MakeStreamObject("", "1 0 d0 0 0 .5 .5 re f BT /T 1 Tf (a) Tj ET"), "<<" + font + ">>"}},
        {"forms that draw the next one twice", "/XObject<</F 5 0 R>>", "/F Do", double_forms()},
    };
    for (const auto& [name, resources, content, more] : cases)
        for (const bool is_changed : {false, true}) {
            SPage page(resources, content, more);
            if (is_changed) page.ChangeForms();
            const std::clock_t start = std::clock();
            EXPECT_NE(Draw(page), 0u) << name << (is_changed ? ", changed" : "");
            EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 10) << name << is_changed;
        }
}

TEST(ObjectRenderer, BlocksLeaveRoomForOthers)
{
    std::string map = "0 0 1 rg 0 0 100 100 re f 0 g .1 w ";
    for (int line = 0; line < 20'000; ++line) {
        const std::string y = std::to_string(line % 50);
        map += "0 " + y + " m 50 " + y + ".5 l S ";
    }
    SPage page("", map);
    const auto context = MakeContext();
    RenderOptions options = context->GetOptions();
    // Blocks of 2^12 = 4096 objects: the ground and 20,000 strokes are 20,001, which gives four
    // full blocks and a fifth of 3617.
    options.block_exponent = 12;
    context->SetOptions(options);
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 72);
    // Starting draws the first block, so the count begins at 1. Each further call adds one,
    // including the last, which answers false: 1 + 4 = 5.
    int blocks = 1;
    if (context->StartRendering(CreateRichContentRenderer(*context, *page.content_objects), &matrix, nullptr, 0)) {
        // A mark of the caller lies where the caller puts it, on top of what is there.
        context->DrawRectangle({60, 10, 20, 20}, {CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0})}, false);
        do ++blocks;
        while (context->ContinueRendering(false));
    }
    EXPECT_EQ(blocks, 5);
    // Row 20, column 70 is inside the mark only if it was placed in pixels from the top; under the
    // page's matrix it would lie in rows 70 to 90. Column 90 is still ground, and the pixel in row
    // 80 shows that the strokes were drawn.
    EXPECT_EQ(context->GetBitmap()->GetPixels(20)[70], 0xFFFF0000);
    EXPECT_EQ(context->GetBitmap()->GetPixels(20)[90], 0xFF0000FF);
    EXPECT_NE(context->GetBitmap()->GetPixels(80)[20], 0xFF0000FF);
}

TEST(ObjectRenderer, ShadingsThatNoObjectStandsForEnd)
{
    // The length has to be given, since the bytes begin with a zero: without it the string would
    // be empty.
    const std::string corners("\0\0\0\xFF\0\0\0\xFF\0\0\xFF\0\0\0\xFF\0\0\xFF", 18);
    SPage page("/Shading<</S 5 0 R>>", "/S sh",
               {MakeStreamObject("/ShadingType 4/ColorSpace/DeviceRGB/BitsPerCoordinate 8/BitsPerComponent 8"
                                 "/BitsPerFlag 8/Decode[0 100 0 100 0 1 0 1 0 1]",
                                 corners)});
    page.ChangeForms();
    EXPECT_EQ(Draw(page), 0u);
}

TEST(ObjectRenderer, APartLooksAsInTheWhole)
{
    SPage page("/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>",
               "BT /F1 30 Tf 5 60 Td (Wgj) Tj 3 -30 Td (gAQ) Tj ET 1 0 0 RG 6 w 10 10 m 90 20 l 10 30 l S "
               "0 0 1 rg q 1 0 0 1 5 0 cm 10 80 20 10 re f Q");
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 72);
    const auto whole = MakeContext();
    // One call is enough for the few objects here, so nobody continues the rendering. The tests
    // below rely on the same.
    whole->StartRendering(CreateRichContentRenderer(*whole, *page.content_objects), &matrix, nullptr, 0);
    for (const int x : {0, 20, 40, 60, 80})
        for (const int y : {0, 20, 40, 60, 80}) {
            const auto part = MakeContext();
            const qv_rect clip(x, y, 20, 20);
            part->SetClip(&clip);
            part->StartRendering(CreateRichContentRenderer(*part, *page.content_objects), &matrix, nullptr, 0);
            // Only the 20 pixels of the clip are compared, 80 bytes at 4 a pixel, and they must be
            // equal to the bit. The thick stroke runs through several parts, so its smooth edges
            // must not depend on the clip.
            for (int row = y; row < y + 20; ++row)
                EXPECT_EQ(
                    std::memcmp(whole->GetBitmap()->GetPixels(row) + x, part->GetBitmap()->GetPixels(row) + x, 80), 0)
                    << x << ", " << row;
        }
}

TEST(ObjectRenderer, BackgroundsReachTheEdgeOfThePage)
{
    SPage page("", "0 0 100 100 re f");
    const auto context = MakeContext();
    // At 61 dpi the page is 100 * 61 / 72 = 84.7 pixels wide and high. Pixel 84 is thus covered by
    // only 0.7 in each direction, and still has to be fully black instead of a grey edge.
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 61);
    context->StartRendering(CreateRichContentRenderer(*context, *page.content_objects), &matrix, nullptr, 0);
    // The page ends within this pixel.
    EXPECT_EQ(context->CreateBitmapData(false)->GetRow(84)[3 * 84], 0);
}

TEST(ObjectRenderer, HiddenObjectsAndLayersStayAway)
{
    SPage page(
        "/Properties<</L 5 0 R>>",
        "0 0 20 100 re f /OC /L BDC 20 0 20 100 re f EMC 40 0 20 100 re f q 60 0 20 100 re W n 60 0 40 100 re f Q",
        {"<</Type/OCG/Name(Layer)>>"}, "/OCProperties<</OCGs[5 0 R]/D<</OFF[5 0 R]>>>>");
    page.content_objects->GetObjects().GetItem(2).SetFlags(Content::ObjectFlag::NotDrawn);
    const auto context = MakeContext();
    // The content lies under the matrix, and both under the context's transform.
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 72);
    context->GetTarget().SetTransform(qv_matrix::Translation(10, 0));
    context->StartRendering(CreateRichContentRenderer(*context, *page.content_objects), &matrix, nullptr, 0);
    std::string shown;
    for (int x = 5; x < 100; x += 10) shown += context->GetBitmap()->GetPixels(50)[x] == 0xFF000000 ? 'x' : '-';
    // Left are the bars 0 to 20 and, cut by the clip, 60 to 80. Moved by 10 they cover 10 to 30
    // and 70 to 90, which the samples at 15, 25, 75 and 85 hit.
    EXPECT_EQ(shown, "-xx----xx-");
}

TEST(ObjectRenderer, ATextAloneIsAsClearAsInItsGroups)
{
    SPage page("/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>", "BT /F1 90 Tf 10 20 Td (H) Tj ET");
    Content::IRichCollection& objects = page.content_objects->GetObjects();
    auto& group = Tools::Add<Content::CRichGroup>(objects);
    // The copy goes into the group before the original is removed, and text has to refer to the
    // copy. If the original stayed, it would be drawn at full strength as well.
    auto& text = static_cast<Content::IRichText&>(group.GetChildren().InsertCopy(0, objects.GetItem(0)));
    objects.Remove(0);
    group.SetOpacity(0.5);
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 72);
    const auto whole = MakeContext(), alone = MakeContext();
    whole->StartRendering(CreateRichContentRenderer(*whole, *page.content_objects), &matrix, nullptr, 0);
    // Starts at the text and isn't led through the group, so the opacity of 0.5 has to be found
    // from the text itself.
    CObjectRenderer renderer(alone->GetTarget(), page.content_objects, matrix, {});
    renderer.StartText(static_cast<Content::CRichText&>(text));
    renderer.RenderNextBlock();
    // Half black on white, at a place inside the stem of the H. Without this, two blank bitmaps
    // would pass the comparison below.
    EXPECT_EQ(whole->GetBitmap()->GetPixels(50)[25], 0xFF7F7F7F);
    for (int row = 0; row < int(Side); ++row)
        EXPECT_EQ(std::memcmp(whole->GetBitmap()->GetPixels(row), alone->GetBitmap()->GetPixels(row), 4 * Side), 0);
}

/// While a text of a form is edited in place, the form doesn't show it.
TEST(ObjectRenderer, WhatIsHiddenInFormsStaysAway)
{
    SPage page(
        "/XObject<</F 5 0 R>>", "/F Do",
        {MakeForm("/XObject<</G 6 0 R>>", "0 0 50 100 re f /G Do"), MakeForm("", "50 0 25 100 re f 75 0 25 100 re f")});
    // The cast isn't checked, so index must be that of a form. Object 5 holds a rectangle at 0 and
    // the inner form at 1.
    const auto enter = [](Content::IRichContent& content, std::uint32_t index) {
        return static_cast<Content::IRichComposite&>(content.GetObjects().GetItem(index)).GetRichContent();
    };
    const auto outer = enter(*page.content_objects, 0), inner = enter(*outer, 1);
    inner->GetObjects().GetItem(0).SetFlags(Content::ObjectFlag::NotDrawn);
    const auto context = MakeContext();
    const qv_matrix matrix = page.page->GetDisplayMatrix(1, 0, 0, 0, 72);
    context->StartRendering(CreateRichContentRenderer(*context, *page.content_objects), &matrix, nullptr, 0);
    std::string shown;
    for (int x = 5; x < 100; x += 10) shown += context->GetBitmap()->GetPixels(50)[x] == 0xFF000000 ? 'x' : '-';
    // The hidden rectangle covers 50 to 75, so the samples at 55 and 65 stay white, while the one
    // at 75 already falls into its neighbour.
    EXPECT_EQ(shown, "xxxxx--xxx");
}

TEST(ObjectRenderer, LettersStandWhereTheCaretIs)
{
    for (const char16_t* face : {u"Arial", u"NobodyHasThis"}) {
        SPage page("", "");
        auto& text = static_cast<Content::IRichText&>(
            page.content_objects->GetObjects().CreateObject(0, Content::ObjectType::Text));
        text.InsertText(0, u"\uFB01nal x\u00B2 \u05E9\u05DC\u05D5\u05DD end", nullptr);
        text.GetStyleAt(0).SetFontByName(face, 10, 400, false, 5);
        text.SetMatrix(qv_matrix(1, 0, 0, 1, 5, 50));
        constexpr double zoom = 10;
        const auto context = CBitmapContext::Create(1000, 1000, {96, 96}, false);
        // Zoom 10 makes 100 units fill 1000 pixels. The bitmap isn't filled with white as in
        // MakeContext, so the alpha of a pixel is ink alone.
        const qv_matrix matrix = page.page->GetDisplayMatrix(zoom, 0, 0, 0, 72);
        context->StartRendering(CreateRichContentRenderer(*context, *page.content_objects), &matrix, nullptr, 0);
        const auto region = text.CreateTransformedTextRegion(text.GetMatrix() * matrix);
        // Ink in each cell, and none outside of all.
        std::vector<std::uint64_t> ink(region->GetLength());
        std::uint64_t all = 0, inside = 0;
        for (int y = 0; y < 1000; ++y)
            for (int x = 0; x < 1000; ++x) {
                const std::uint64_t alpha = context->GetBitmap()->GetPixels(y)[x] >> 24;
                if (alpha == 0) continue;
                all += alpha;
                bool is_inside = false;
                for (std::uint32_t unit = 0; unit < region->GetLength(); ++unit) {
                    const qv_rect cell = region->GetQuads()[unit].GetBounds();
                    if (!cell.ContainsPoint({x + 0.5, y + 0.5})) continue;
                    // Where cells overlap, a pixel counts for each of them, but only once for
                    // inside, which therefore can't exceed all.
                    ink[unit] += alpha;
                    is_inside = true;
                }
                inside += is_inside ? alpha : 0;
            }
        ASSERT_GT(all, 0u);
        EXPECT_GT(double(inside) / double(all), 0.98);
        for (std::uint32_t unit = 0; unit < region->GetLength(); ++unit)
            EXPECT_EQ(ink[unit] > 0, region->GetText()[unit] != u' ') << unit;
    }
}
