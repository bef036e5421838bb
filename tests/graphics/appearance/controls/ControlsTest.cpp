#include "content/RichContent.h"
#include "graphics/PDFRenderOptions.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/annots/Annots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "platform/documents/DocumentProvider.h"

#include "TestTools.h"
#include "content/ContentTools.h"
#include "graphics/ReferencePicture.h"
#include "graphics/appearance/StandIns.h"
#include "pdf/PDFFiles.h"

#include <gtest/gtest.h>

namespace StandIns {

ISmartPtr<PDF::IAnnot> Editor::GetAnnotation() const
{
    return nullptr;
}
template<class Interface, ControlKind Kind>
ISmartPtr<PDF::IXOFormEx> Widget<Interface, Kind>::GetAppearance() const
{
    return nullptr;
}

} // namespace StandIns

using namespace StandIns;
using namespace QV::Graphics;
using Viewer::DynNoteKind;

namespace {

class Sheet {
public:
    explicit Sheet(std::uint32_t resolution = 96)
    {
        look.resolution = resolution;
        // Multiplying first keeps the integer division exact: 600 * 144 / 96 is 900 and 500 * 144
        // / 96 is 750, while 144 / 96 alone would be cut to 1.
        const std::uint32_t width = 600 * resolution / 96, height = 500 * resolution / 96;
        context = CBitmapContext::Create(width, height, {96, 96}, false);
        context->Open();
        context->SetViewSize({double(width), double(height)});
        context->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}), 1, true);
    }
    void Draw(IControl& control, bool is_edited = true)
    {
        context->DrawControl(control, {}, {.look = look, .is_edited = is_edited});
    }
    void Draw(Viewer::IDynNote& note)
    {
        // Notes get the scale as a matrix, 1.5 at 144 dpi, whereas controls get an empty one and
        // go by the resolution in the look.
        context->DrawDynamicNote(note, qv_matrix::Scaling(look.resolution / 96.0, look.resolution / 96.0),
                                 {.look = look});
    }
    std::uint32_t GetPixel(std::int32_t x, std::int32_t y) const
    {
        // The mask drops the alpha, so results compare with plain RGB numbers. Nothing checks the
        // range: x and y must lie inside the bitmap.
        return context->GetBitmap()->GetPixels(y)[x] & 0xFFFFFF;
    }

    ControlLook look;
    ISmartPtr<CBitmapContext> context;
};

void DrawAll(Sheet& sheet)
{
    const auto box = MakeRef<TextBox>(qv_rect(10, 10, 180, 22), u"Some text in a field");
    box->editor.selection = {5, 9};
    sheet.Draw(*box);
    const auto area =
        MakeRef<TextBox>(qv_rect(10, 40, 180, 70),
                         u"Several\rlines with \u05E9\u05DC\u05D5\u05DD\rin a field that can be scrolled", true);
    area->editor.selection = {3, 25};
    area->editor.scroll = {0, 5};
    sheet.Draw(*area);
    const auto turned = MakeRef<TextBox>(qv_rect(200, 50, 90, 22), u"Turned text");
    const double scale = sheet.look.resolution / 96.0;
    // The matrix works on scaled coordinates, so the centre has to be scaled as well: (245, 61) at
    // 96 dpi, (367.5, 91.5) at 144. Turned about the unscaled point, the field would leave its
    // place at 144.
    turned->matrix.RotateAt(turned->box.GetCenter().Transformed(qv_matrix::Scaling(scale, scale)), 90, true);
    sheet.Draw(*turned);

    const auto list = MakeRef<List>(qv_rect(10, 120, 120, 90));
    sheet.Draw(*list);
    const auto right = MakeRef<List>(qv_rect(140, 120, 120, 60));
    right->alignment = TextAlignment::Right;
    sheet.Draw(*right);
    sheet.Draw(*MakeRef<Combo>(qv_rect(140, 190, 120, 20)));
    const auto combo = MakeRef<Combo>(qv_rect(10, 220, 120, 20));
    combo->list = MakeRef<List>(qv_rect(10, 240, 120, 50));
    sheet.Draw(*combo);

    const auto free_text = MakeRef<FreeText>(qv_rect(140, 220, 120, 70));
    free_text->text->InsertText(0, u"Free x2 text in two lines", nullptr);
    // A clone, so that the red, the small size and the raise reach only what SetStyle names:
    // position 6, length 1, the 2 of "x2". The end style itself stays unchanged.
    const XHTML::RichTextStylePtr power = free_text->text->GetEndStyle()->Clone();
    power->SetColor(CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0}));
    power->SetFontSize(8);
    power->SetVerticalAlign(5);
    free_text->text->SetStyle(6, 1, power);
    free_text->editor.selection = {0, 4};
    // First as finished, then as edited, in the same place, so the picture shows the second
    // drawing on top of the first.
    sheet.Draw(*free_text, false);
    sheet.Draw(*free_text, true);
    free_text->box = {270, 190, 60, 110};
    free_text->turn = 90;
    sheet.Draw(*free_text, false);
    sheet.Draw(*free_text, true);

    const ISmartPtr<XHTML::ITextBox> content = CApp::Instance().GetFactory().CreateXHTMLTextBox();
    content->GetRichText()->InsertText(0, u"A box with two dashed sides", nullptr);
    content->SetFillColor(CColorValue::FromBytes(ColorKind::RGB8, {220, 255, 220}));
    content->SetBorderColor(CColorValue::FromBytes(ColorKind::RGB8, {0, 100, 0}));
    content->SetBorderWidth(2);
    content->SetBorderStyle(XHTML::BoxBorder::Dashed);
    content->SetBorderSides(XHTML::BoxSide::Left | XHTML::BoxSide::Right);
    sheet.Draw(*MakeRef<RichTextBox>(qv_rect(10, 300, 120, 60), content));

    sheet.Draw(*MakeRef<Popup>(qv_rect(370, 10, 210, 130), qv_rect(310, 30, 20, 20)));
    sheet.Draw(*MakeRef<Popup>(qv_rect(370, 150, 210, 130), qv_rect(310, 160, 20, 20)), false);
    sheet.Draw(*MakeRef<Calendar>(qv_point(370, 290)));

    for (const DynNoteKind kind : {DynNoteKind::Highlight, DynNoteKind::Underline, DynNoteKind::StrikeOut}) {
        const auto mark = MakeRef<TextMark>(kind);
        const double y = kind == DynNoteKind::Highlight ? 380 : kind == DynNoteKind::Underline ? 410 : 440;
        mark->region->AddQuad(qv_quad(qv_rect(20, y, 100, 16), true));
        sheet.Draw(*mark);
    }
    const auto line = MakeRef<Line>(DynNoteKind::Line);
    line->from = {150, 320}, line->to = {250, 360};
    line->dash = DashCode::Dash;
    sheet.Draw(*line);
    const auto square = MakeRef<Box>(DynNoteKind::Square);
    square->rect = {150, 380, 60, 40};
    sheet.Draw(*square);
    const auto circle = MakeRef<Box>(DynNoteKind::Circle);
    // A negative width, as from a drag to the left: the circle lies between x = 230 and 290.
    circle->rect = {290, 380, -60, 40};
    sheet.Draw(*circle);
    const auto polyline = MakeRef<Polyline>(DynNoteKind::Polyline);
    polyline->points = {{150, 440}, {250, 440}, {170, 490}, {200, 425}, {230, 490}};
    sheet.Draw(*polyline);
    polyline->points = {{270, 440}, {340, 440}, {300, 490}};
    polyline->is_closed = true;
    sheet.Draw(*polyline);
}

/// The references were looked at once.
TEST(Controls, LookAsTheyDid)
{
    for (const std::uint32_t resolution : {96, 144}) {
        Sheet sheet(resolution);
        DrawAll(sheet);
        Tools::ExpectLook(*sheet.context, TEST_FOLDER "/graphics/appearance",
                          "controls-" + std::to_string(resolution) + ".png");
    }
}

TEST(Controls, LeaveTheTargetAsItWas)
{
    Sheet sheet;
    // Not the identity, because a renderer that reset the transform instead of restoring it would
    // then go unnoticed.
    const qv_matrix before = qv_matrix::Translation(7, 9);
    sheet.context->GetTarget().SetTransform(before);
    DrawAll(sheet);
    const Drawing::Target::State& state = sheet.context->GetTarget().GetState();
    EXPECT_EQ(state.transform, before);
    EXPECT_FALSE(state.is_aliased);
    EXPECT_FALSE(state.is_text_aliased);

    const auto hidden = MakeRef<TextBox>(qv_rect(10, 10, 180, 22), u"hidden");
    hidden->is_visible = false;
    sheet.Draw(*hidden);
    EXPECT_EQ(hidden->placements, 0);
}

TEST(Controls, ColorsOfTheViewerReplaceTheirOwn)
{
    Sheet sheet;
    sheet.look.flags =
        PDFRenderFlag::OutlineText | PDFRenderFlag::SkipFillsBehindText | PDFRenderFlag::OutlineSkippedFills;
    sheet.look.page_color = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 0});
    sheet.look.text_color = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 0});
    // The text is empty, so that no letter can lie under the pixels read. The box covers y 10 to
    // 32: (50, 20) is its ground and takes the black of the page, (50, 10) is in the top edge and
    // takes the yellow of the text.
    sheet.Draw(*MakeRef<TextBox>(qv_rect(10, 10, 100, 22), u""));
    EXPECT_EQ(sheet.GetPixel(50, 20), 0u);
    EXPECT_EQ(sheet.GetPixel(50, 10), 0xFFFF00u);
}

/// Whoever has 100,000 of them asks for those that show.
TEST(Controls, ListsAskForNoMoreThanTheyShow)
{
    Sheet sheet;
    const auto list = MakeRef<List>(qv_rect(10, 10, 100, 64));
    // Not edited, the list is drawn without asking for anything. The count isn't reset in between,
    // so the 5 after the second drawing belong to that one alone.
    sheet.Draw(*list, false);
    EXPECT_EQ(list->asked, 0);
    sheet.Draw(*list);
    EXPECT_EQ(list->asked, 5);
}

/// The letters of a page while they are edited.
TEST(Controls, TextOfPagesStaysWhereItIs)
{
    // The matrix turns the text by about 12.5 degrees, and Ts raises the 2 by five units, so a
    // live drawing that ignored either would show other pixels.
    const std::string drawing = "q .9 .2 -.2 .9 10 0 cm BT /F 16 Tf 1 0 0 rg 10 50 Td (Some x) Tj 5 Ts (2) Tj ET Q";
    const auto document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
         Tools::MakeStreamObject("", drawing), "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"}));
    const auto page = document->GetPages()->GetPage(0);
    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    const qv_matrix view = pages->GetPageMatrix(0, 2, 0, 0, 0, 72);
    const auto finished = CBitmapContext::Create(200, 200, {96, 96}, false),
               live = CBitmapContext::Create(200, 200, {96, 96}, false);
    finished->Open();
    // Starts the page and goes on block by block until a call answers false. The work is in the
    // condition, and the pixels mustn't be read before it ends.
    while (pages->DrawPageEx(0, *finished, view, 0, 0) && finished->ContinueRendering(false))
        ;
    const auto content = QueryInterface<Content::CRichContent>(page->CreateRichContent(0));
    const qv_matrix from_page = content->GetViewMatrix().GetInverse() * view;
    const auto finder = content->CreateObjectFinder();
    // Only the first object found is drawn live, so the equality below also needs "Some x" and the
    // raised 2 to be one object.
    finder->FindInRect({0, 0, 100, 100}, 0);
    const auto text = MakeRef<PageText>(finder->FindNext());
    live->DrawControl(*text, from_page, {.look = ControlLook()});
    // Copies 180 of the 200 columns, starting at dx, so that a shift of up to 20 stays within the
    // row.
    const auto get_pixels = [](const ISmartPtr<CBitmapContext>& context, std::int32_t dx) {
        std::vector<Drawing::Pixel> pixels;
        for (std::int32_t y = 0; y < 200; ++y)
            for (std::int32_t x = 0; x < 180; ++x) pixels.push_back(context->GetBitmap()->GetPixels(y)[x + dx]);
        return pixels;
    };
    EXPECT_EQ(get_pixels(live, 0), get_pixels(finished, 0));

    // While it is dragged, with a frame and its selection.
    const auto dragged = CBitmapContext::Create(200, 200, {96, 96}, false);
    text->editor.owner_flag = true;
    // The offset shows up in pixels of the bitmap: what the finished page has at (x, y) is looked
    // for at (x + 20, y), hence the 20 given to get_pixels below.
    text->offset = {20, 0};
    text->opacity = 0.2;
    text->editor.selection = {0, 4};
    dragged->DrawControl(*text, from_page, {.look = ControlLook(), .is_edited = true});
    std::uint32_t covered = 0, letters = 0;
    const auto before = get_pixels(finished, 0), after = get_pixels(dragged, 20);
    for (std::size_t pixel = 0; pixel < before.size(); ++pixel) {
        // Only pixels that the letters cover fully are compared. At their edges the colour mixes
        // with the ground, which the selection may have changed.
        if (before[pixel] >> 24 != 255) continue;
        ++letters;
        covered += (after[pixel] & 0xFFFFFF) == (before[pixel] & 0xFFFFFF);
    }
    // Without this, a page with no letters would pass, as 0 equals 0.
    EXPECT_GT(letters, 100u);
    EXPECT_EQ(covered, letters);
}

TEST(Controls, CaretsStandAtTheLettersOfAPage)
{
    for (const char16_t* font : {u"Liberation Sans", u"Nobody has this font"}) {
        const auto document = PDF::CDoc::Create();
        const auto page = document->GetPages()->AddPage();
        const auto content = QueryInterface<Content::CRichContent>(page->CreateRichContent(0));
        auto& object = Tools::Add<Content::CRichText>(content->GetObjects());
        Content::ITextStyle& style = content->CreateDefaultTextStyle();
        style.SetFontByName(font, 20, 400, false, 5);
        object.InsertText(0, u"\uFB01nal x\u00B2 \u05E9\u05DC\u05D5\u05DD \U0001F44D", &style);
        const ISmartPtr<Content::IObjectTrunk> trunk = object.CreateTrunk();
        // Finds where the text's origin stands now and shifts it by the difference to (20, 60),
        // wherever the trunk's matrix had put it.
        const qv_point start = qv_point().Transformed(trunk->GetMatrix());
        trunk->Transform(qv_matrix::Translation(20 - start.x, 60 - start.y));
        const auto text = MakeRef<PageText>(trunk);
        const auto context = CBitmapContext::Create(300, 100, {96, 96}, false);
        context->DrawControl(*text, {}, {.look = ControlLook()});

        std::vector<std::pair<char16_t, qv_rect>> boxes;
        // Steps from caret to caret rather than from unit to unit, so the two UTF-16 units of the
        // emoji share one box. Each step must bring the caret forward, or the loop wouldn't end.
        for (std::uint32_t next = 0, first = 0; next < text->layout->GetText().size(); first = next) {
            next = text->layout->MoveCaret(first, CaretMove::Right).index;
            const qv_rect box = text->layout->GetRangeRegion(first, next)->GetBounds();
            qv_rect shown = box;
            shown.Transform(text->GetDeviceMatrix());
            boxes.emplace_back(text->layout->GetText()[first], shown);
        }
        std::vector<std::uint32_t> ink(boxes.size());
        std::uint32_t outside = 0;
        for (std::int32_t y = 0; y < 100; ++y)
            for (std::int32_t x = 0; x < 300; ++x) {
                if (context->GetBitmap()->GetPixels(y)[x] >> 24 < 128) continue;
                // A pixel belongs to the box that holds its centre, hence the 0.5, and to the
                // first one where boxes overlap.
                const auto box = std::ranges::find_if(
                    boxes, [&](const auto& one) { return one.second.ContainsXY(x + 0.5, y + 0.5); });
                box == boxes.end() ? ++outside : ++ink[std::size_t(box - boxes.begin())];
            }
        EXPECT_LT(outside, 5u);
        // Works in both directions: a letter needs more than 5 pixels in its box, and a blank may
        // have at most 5.
        for (std::size_t box = 0; box < boxes.size(); ++box) EXPECT_EQ(ink[box] > 5, boxes[box].first != u' ') << box;
    }
}

/// The line doesn't jump when the note becomes an annotation.
TEST(Notes, LinesOfTextLookAsTheyWill)
{
    const std::pair<DynNoteKind, const char*> kinds[] = {{DynNoteKind::Underline, "Underline"},
                                                         {DynNoteKind::StrikeOut, "StrikeOut"}};
    // The smallest rectangle around the pixels with an alpha above 100. It grows by one pixel at a
    // time, so a bitmap without ink leaves it empty.
    const auto find_ink = [](CBitmapContext& context) {
        Drawing::PixelRect ink;
        for (std::int32_t y = 0; y < 200; ++y)
            for (std::int32_t x = 0; x < 200; ++x)
                if (context.GetBitmap()->GetPixels(y)[x] >> 24 > 100) ink = ink.United({x, y, x + 1, y + 1});
        return ink;
    };
    for (const auto& [kind, name] : kinds)
        for (const int rotation : {0, 90, 180, 270}) {
            // The annotation has no appearance stream, so the finished page has to work out the
            // line from QuadPoints. These name the upper two corners first, then the lower ones.
            const auto document = Tools::LoadPDF(
                Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Annots[4 0 R]/Rotate " +
                                    std::to_string(rotation) + ">>",
                                "<</Subtype/" + std::string(name) +
                                    "/Rect[20 40 80 56]/C[1 0 0]/QuadPoints[20 56 80 56 20 40 80 40]>>"}));
            const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
            const qv_matrix view = pages->GetPageMatrix(0, 2, 0, 0, 0, 72);
            const auto finished = CBitmapContext::Create(200, 200, {96, 96}, false);
            finished->Open();
            while (pages->DrawPageEx(0, *finished, view, 0, PDF::IPage::AllAnnotations) &&
                   finished->ContinueRendering(false))
                ;
            const auto live = CBitmapContext::Create(200, 200, {96, 96}, false);
            const auto mark = MakeRef<TextMark>(kind);
            mark->region->AddQuad(qv_quad(qv_rect(20, 40, 60, 16), false));
            live->DrawDynamicNote(*mark, view, {.look = ControlLook()});
            const Drawing::PixelRect before = find_ink(*live), after = find_ink(*finished);
            // Two empty rectangles would agree with each other, so there must be ink before the
            // edges are compared.
            EXPECT_FALSE(before.IsEmpty());
            EXPECT_NEAR(before.left, after.left, 1);
            EXPECT_NEAR(before.top, after.top, 1);
            EXPECT_NEAR(before.right, after.right, 1);
            EXPECT_NEAR(before.bottom, after.bottom, 1);
        }
}

} // namespace
