/*
 * Checks printing by looking at the result: pages are drawn through a print control, the PDF it
 * writes is turned into pixels or text by outside programs, and these are compared with a screen
 * drawing or with known colors. A control gets its page size first, then starts a page, lends a
 * drawing context for it, ends the page and finally finishes the job. The other tests cover the
 * cutting of jobs into files, unfinished jobs, shared pictures and masks, letters, gradients and
 * the order of what is drawn.
 */
#include "graphics/printing/PrintControl.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/StreamBitmap.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "graphics/PrintedSheet.h"
#include "pdf/PDFFiles.h"

#include <sys/resource.h>

using namespace QV;
using namespace QV::Graphics;
using Drawing::Brush;
using Drawing::BrushPtr;
using Drawing::Geometry;

namespace {

/// Everything that a page may hold.
void DrawSheet(IDrawingContextEx& context)
{
    // The same calls go to paper and to the screen, so nothing here may depend on the kind of
    // context.
    Drawing::Target& target = context.GetTarget();
    const Drawing::Color blue{0, 0, 1, 1}, red{1, 0, 0, 1};
    context.DrawEllipse({40, 40}, {30, 0}, {.color = CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0})});
    context.DrawRectangle({80, 10, 60, 60}, {.opacity = 0.5, .strokes = true, .width = 8, .dash = DashCode::Dash},
                          false);

    // The filled rectangle is larger than the ellipse on all sides, so the visible outline comes
    // from the clip alone. The clip must be popped, or it would cut off all that follows.
    target.PushClip(*Geometry::CreateEllipse({150, 10, 60, 60}));
    const BrushPtr gradient = Brush::CreateLinear({150, 0}, {210, 0}, {{0, blue}, {1, red}}, Drawing::Extend::Clamp);
    target.FillGeometry(*Geometry::CreateRectangle({140, 0, 80, 80}), *gradient);
    target.PopClip();

    // The alpha of the mask rises from 0 at y = 90 to 1 at y = 150 and is multiplied by the
    // layer's 0.8. Halfway down, at y = 120, the square is 0.4 opaque.
    const BrushPtr mask =
        Brush::CreateLinear({0, 90}, {0, 150}, {{0, {0, 0, 0, 0}}, {1, blue}}, Drawing::Extend::Clamp);
    target.PushLayer(nullptr, 0.8f, mask);
    target.FillGeometry(*Geometry::CreateRectangle({10, 90, 60, 60}), *Brush::CreateSolid(blue));
    target.PopLayer();

    target.FillGeometry(*Geometry::CreateRectangle({80, 90, 60, 60}), *Brush::CreateSolid({1, 1, 0, 1}));
    // Yellow times cyan is green where the squares overlap, from (100, 110) to (140, 150). The
    // mode stays in the state of the target, so it is set back for the shapes after it.
    target.GetState().blend = Drawing::BlendMode::Multiply;
    target.FillGeometry(*Geometry::CreateRectangle({100, 110, 60, 60}), *Brush::CreateSolid({0, 1, 1, 1}));
    target.GetState().blend = Drawing::BlendMode::Normal;

    {
        // Gone before the page is finished.
        const ISmartPtr<Drawing::Bitmap> picture = Drawing::Bitmap::Create({16, 16});
        // The upper half is green and the lower one violet, so a picture that is upside down can
        // be told from a right one.
        for (int y = 0; y < 16; ++y) std::fill_n(picture->GetPixels(y), 16, y < 8 ? 0xFF00FF00 : 0xFF8000FF);
        target.DrawBitmap(picture, {10, 200, 32, 32}, 1, Drawing::Sampling::Nearest);
        target.DrawBitmap(picture, {50, 200, 32, 32}, 0.5f, Drawing::Sampling::Nearest);
        // Its rows show which way up each tile is.
        const BrushPtr tiles =
            Brush::CreateBitmap(picture, Drawing::Extend::Wrap, Drawing::Extend::Mirror, Drawing::Sampling::Nearest);
        // Moves the corner of a tile to that of the rectangle. Three tiles of 16 fit into its
        // height, the middle one mirrored: green to 208, violet to 224, green to 240 and violet to
        // 248.
        tiles->SetTransform(qv_matrix::Translation(90, 200));
        target.FillGeometry(*Geometry::CreateRectangle({90, 200, 48, 48}), *tiles);
    }
    const BrushPtr light =
        Brush::CreateLinear({150, 0}, {210, 0}, {{0, {0, 0, 0, 1}}, {1, {1, 1, 1, 1}}}, Drawing::Extend::Clamp, true);
    target.FillGeometry(*Geometry::CreateRectangle({150, 200, 60, 48}), *light);
    // A hollow figure has no area.
    Drawing::GeometryBuilder hollow;
    hollow.MoveTo(0, 0, false);
    hollow.LineTo(220, 0);
    hollow.LineTo(0, 280);
    target.FillGeometry(*hollow.Finish(), *Brush::CreateSolid({}));

    const Drawing::GeometryPtr glyph = Geometry::CreateEllipse({0, 0, 0.6, 1});
    // Static, so that every call of this function uses the same font number and a letter drawn on
    // the first page is known again on the second.
    static const std::uint64_t font = Drawing::GetNextFontNumber();
    for (int index = 0; index < 8; ++index)
        target.FillGlyph({font, 65}, *glyph, qv_matrix(30, 0, 0, 30, 10 + 20 * index, 180), *Brush::CreateSolid({}));

    // What can't be drawn must not take the rest with it.
    target.SetTransform({0, 0, 0, 0, 0, 0});
    context.DrawRectangle({0, 0, 50, 50}, {}, false);
    target.SetTransform({});
    // The place lies 50 beyond 2 to the power of 24, from where on a float can't hold every whole
    // number.
    context.DrawRectangle({16777266, 0, 10, 10}, {}, false);
    // The ends are far outside, yet a part of the line shows: it follows y = x + 250 and crosses
    // the sheet from (0, 250) to (30, 280).
    context.DrawLine({-1e7, -1e7 + 250}, {1e7, 1e7 + 250}, {.width = 3});
    // An ordinary rectangle comes last, to show that drawing goes on after the odd ones.
    context.DrawRectangle({170, 90, 40, 40}, {}, false);
}

} // namespace

TEST(PrintControl, PagesLookAsOnScreen)
{
    const Tools::CTempFolder folder;
    const StreamPtr file = CreateMemoryStream();
    const auto control = MakeRef<Print::CPrintControl>(Print::OpenPrintJob({u"test", u"", "", file}), 300);
    // A page can't be ended before one was started.
    EXPECT_EQ(Tools::CodeOf([&] { control->EndPage(); }), Error::InvalidUse);
    // Sizes are in units of 1/96 inch and a point is 1/72, so 220 by 280 must become 165 by 210
    // points, and 400 by 300 must become 300 by 225. Two sizes also show that a single file may
    // hold both.
    for (const qv_size size : {qv_size(220, 280), qv_size(400, 300)}) {
        control->SetPageSetup(size);
        DrawSheet(*control->StartPage());
        control->EndPage();
    }
    // The stream is read only after this, since a job reaches it when it is finished.
    control->Finish();
    folder.Write("job.pdf", Tools::ReadAll(*file));
    EXPECT_TRUE(folder.Run("qpdf --check job.pdf")) << folder.output;
    ASSERT_TRUE(folder.Run("pdfinfo -l 2 job.pdf")) << folder.output;
    EXPECT_NE(folder.output.find("165 x 210 pts"), std::string::npos) << folder.output;
    EXPECT_NE(folder.output.find("300 x 225 pts"), std::string::npos) << folder.output;
    EXPECT_TRUE(folder.Run("pdffonts job.pdf | grep -q 'Type 3'")) << folder.output;

    // At 96 dpi a pixel is one unit of the page, so this picture and the bitmap below have the
    // same size.
    ASSERT_TRUE(folder.Run("pdftoppm -r 96 -l 1 -singlefile job.pdf page")) << folder.output;
    const std::string shown = folder.Read("page.ppm");
    const auto screen = CBitmapContext::Create(220, 280, {96, 96}, false);
    // The bitmap needs the white of the paper, or the empty places would differ.
    screen->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}), 1, false);
    DrawSheet(*screen);
    ASSERT_GT(shown.size(), 220u * 280 * 3);
    // The pixels are the last part of the file. Counting back from the end skips the header
    // without reading it.
    const char* pixels = shown.data() + shown.size() - 220 * 280 * 3;
    double difference = 0;
    for (int y = 0; y < 280; ++y)
        for (int x = 0; x < 220; ++x) {
            const Drawing::Pixel pixel = screen->GetBitmap()->GetPixels(y)[x];
            // Red comes first in the file, but is in bits 16 to 23 of a pixel; the shifts are 16,
            // 8 and 0.
            for (int channel = 0; channel < 3; ++channel)
                difference += std::abs(int(pixel >> (16 - 8 * channel) & 255) - int(std::uint8_t(*pixels++)));
        }
    // The mean over 184800 values leaves room for edges that are smoothed differently. An area of
    // 40 by 40 that is black instead of white would already add 6.6.
    EXPECT_LT(difference / (220 * 280 * 3), 2);
}

namespace {

/// A queue takes one paper a file.
class OnePaperOutput final : public Print::IPrintOutput {
public:
    // Both are references to variables of the test, which have to outlive the control that owns
    // this output.
    OnePaperOutput(std::vector<StreamPtr>& files, int& finished) : files_(files), finished_(finished) {}
    // The list keeps a share of the stream, so the file can be read after the control is gone.
    StreamPtr BeginFile(const qv_size&) override { return files_.emplace_back(CreateMemoryStream()); }
    // Tells whether a page may join the file of another one; here that takes exactly the same
    // size.
    bool CanHoldBoth(const qv_size& size, const qv_size& other) const override { return size == other; }
    void Finish() override { ++finished_; }

private:
    std::vector<StreamPtr>& files_;
    int& finished_;
};

} // namespace

TEST(PrintControl, JobsAreCutWhereThePaperChanges)
{
    std::vector<StreamPtr> files;
    int finished = 0;
    const auto print = [&](bool finish) {
        const auto control = MakeRef<Print::CPrintControl>(std::make_unique<OnePaperOutput>(files, finished), 72);
        // The first two pages share a file and the third needs its own, which makes two files from
        // three pages.
        for (const qv_size size : {qv_size(100, 100), qv_size(100, 100), qv_size(200, 100)}) {
            control->SetPageSetup(size);
            control->StartPage();
            control->EndPage();
        }
        if (finish) control->Finish();
    };
    print(true);
    EXPECT_EQ(files.size(), 2u);
    EXPECT_EQ(finished, 1);
    for (const StreamPtr& file : files) EXPECT_NE(Tools::ReadAll(*file).find("%%EOF"), std::string::npos);
    // A control that is dropped without Finish must not report the job as finished, so the count
    // stays at 1. This run adds files of its own, which is why the list is checked before it.
    print(false);
    EXPECT_EQ(finished, 1);
    // Printing to nowhere is no success.
    EXPECT_EQ(Print::OpenPrintJob({u"test", u"no-such-printer", "", nullptr}), nullptr);
}

TEST(PrintControl, PrintedTextCanBeSearched)
{
    // Letters as outlines, and as pictures with a ligature.
    const std::string content = "BT /F1 24 Tf 20 100 Td (Hello) Tj /T 24 Tf 0 -50 Td (abc) Tj ET";
    // All three glyphs share stream 5, so the text can't come from their shapes. That stream draws
    // the z of another font, which in turn is the rectangle in stream 6.
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<<"
         "/F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/T<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]"
         "/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 99/Widths[.5 .5 .5]/Encoding<</Differences[97/fi/l/e]>>"
         "/CharProcs<</fi 5 0 R/l 5 0 R/e 5 0 R>>>>/Inner<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]"
         "/FontMatrix[1 0 0 1 0 0]/FirstChar 122/LastChar 122/Widths[.5]/Encoding<</Differences[122/z]>>"
         "/CharProcs<</z 6 0 R>>>>>>>>>>",
         Tools::MakeStreamObject("", content), Tools::MakeStreamObject("", ".5 0 0 0 1 1 d1 BT /Inner 1 Tf (z) Tj ET"),
         Tools::MakeStreamObject("", ".5 0 0 0 1 1 d1 0 0 .4 .7 re f")}));
    const auto page = document->GetPages()->GetPage(0);
    const Tools::CTempFolder folder;
    const StreamPtr file = CreateMemoryStream();
    const auto control = MakeRef<Print::CPrintControl>(Print::OpenPrintJob({u"test", u"", "", file}), 300);
    // The page is 200 points wide, which is 266.7 units of 1/96 inch, rounded up.
    control->SetPageSetup({267, 267});
    const auto context = control->StartPage();
    context->DrawText({.font_size = 20, .family = u"Arial"}, {10, 10, 200, 30}, u"In voller Größe", {});
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 96);
    // The page has to be drawn to its end before EndPage, as rendering may pause in between.
    for (bool goes_on = context->StartRendering(CreatePDFRenderer(*context, *page), &matrix, nullptr, 0); goes_on;)
        goes_on = context->ContinueRendering(false);
    control->EndPage();
    control->Finish();
    folder.Write("job.pdf", Tools::ReadAll(*file));
    ASSERT_TRUE(folder.Run("pdftotext job.pdf -")) << folder.output;
    for (const char* text : {"Hello", "file", "In voller Größe"})
        EXPECT_NE(folder.output.find(text), std::string::npos) << folder.output;
    // Only a part of how the others are drawn.
    EXPECT_EQ(folder.output.find('z'), std::string::npos) << folder.output;
}

TEST(PrintControl, AStreamGetsWholeFilesOnly)
{
    const StreamPtr file = CreateMemoryStream();
    // The unfinished run comes first, because both share one stream and it must still be empty
    // then. In the other order the size would tell nothing.
    for (const bool finishes : {false, true}) {
        const auto control = MakeRef<Print::CPrintControl>(Print::OpenPrintJob({u"test", u"", "", file}), 72);
        control->SetPageSetup({100, 100});
        const auto page = control->StartPage();
        // These references outlive the page on purpose, as a caller might keep them.
        const Drawing::TargetPtr kept(&page->GetTarget()), sibling = page->GetTarget().CreateSibling();
        control->EndPage();
        // Whoever still holds a target draws on nothing.
        for (Drawing::Target* target : {kept.Get(), sibling.Get()})
            target->FillGeometry(*Geometry::CreateRectangle({0, 0, 9, 9}), *Brush::CreateSolid({}));
        if (finishes) control->Finish();
        EXPECT_EQ(file->GetSize() != 0, finishes);
    }
}

// A sibling draws on the same page with a state of its own. It begins with the clips of its
// origin, and what it changes afterwards stays with it.
TEST(PrintControl, WhoDrawsByTurnsDoesNotDisturbTheOther)
{
    const BrushPtr red = Brush::CreateSolid({1, 0, 0, 1}), blue = Brush::CreateSolid({0, 0, 1, 1});
    const auto all = Geometry::CreateRectangle({0, 0, 96, 96});
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        Drawing::Target& target = context.GetTarget();
        // The guards undo their clip or layer in reverse order when the function ends, which keeps
        // the nesting right.
        const Drawing::ClipGuard clip(target, *Geometry::CreateRectangle({10, 10, 80, 80}));
        const Drawing::LayerGuard layer(target, nullptr, 1);
        const Drawing::ClipGuard inner(target, *Geometry::CreateRectangle({0, 0, 96, 50}));
        const Drawing::TargetPtr sibling = target.CreateSibling();
        sibling->PushClip(*Geometry::CreateRectangle({0, 0, 50, 96}));
        // The sibling's clip ends at x = 50 but must not hold here, so the pixel at (60, 30) is
        // red. The target's own clips still leave (5, 30) white.
        target.FillGeometry(*all, *red);
        sibling->PopClip();
        // The sibling has no clip of its own left to pop. The inherited one, which ends at y = 50,
        // has to stay, so (80, 60) remains white.
        sibling->PopClip();
        sibling->SetTransform(qv_matrix::Translation(70, 0));
        sibling->FillGeometry(*all, *blue);
    });
    EXPECT_EQ(sheet.GetColor(5, 30), 0xFFFFFFu);
    EXPECT_EQ(sheet.GetColor(60, 30), 0xFF0000u);
    EXPECT_EQ(sheet.GetColor(80, 30), 0x0000FFu);
    EXPECT_EQ(sheet.GetColor(80, 60), 0xFFFFFFu);
}

TEST(PrintControl, ColorsReachTheEdgeOfThePaper)
{
    // A page of 50.9 points with ten pixels in each.
    constexpr double side = 50.9;
    const Tools::CPrintedSheet sheet({side / .75, side / .75}, 720, [&](IDrawingContextEx& context) {
        context.GetTarget().FillGeometry(*Geometry::CreateRectangle({0, 0, 96, 96}), *Brush::CreateSolid({1, 0, 0, 1}));
    });
    // At 720 dpi a point is ten pixels, so 50.9 points make 509. Rounding the page to whole points
    // would give 500 or 510.
    EXPECT_EQ(sheet.GetWidth(), 509);
    EXPECT_EQ(sheet.GetHeight(), 509);
    // These pixels are close to all four edges, where a strip of bare paper would show.
    for (const int x : {1, 507})
        for (const int y : {1, 507}) EXPECT_EQ(sheet.GetColor(x, y), 0xFF0000u) << x << ", " << y;
}

TEST(PrintControl, GradientsThatEndShowTheirBack)
{
    // The circles move from x = 30 to 66 while they grow from 10 to 30. Both stops are red, so the
    // color tells whether a place is painted and not where in the gradient it lies.
    const BrushPtr brush =
        Brush::CreateRadial({30, 48}, 10, {66, 48}, 30, {{0, {1, 0, 0, 1}}, {1, {1, 0, 0, 1}}}, Drawing::Extend::Clamp);
    // The gradient goes on before its start, but not beyond its end.
    brush->SetExtends(true, false);
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        context.GetTarget().FillGeometry(*Geometry::CreateRectangle({0, 0, 96, 96}), *brush);
    });
    // Two circles pass through this point: one at 2.875, beyond the end and thus not drawn, and
    // one at 0.46, which has to show instead. Blue is near 0 for red and 255 for bare paper.
    EXPECT_LT(sheet.GetColor(66, 48) & 0xFF, 8u);
    // This point is 38 from the center of the last circle, whose radius is 30.
    EXPECT_EQ(sheet.GetColor(66, 10), 0xFFFFFFu);
}

TEST(PrintControl, StretchedAndTurnedLettersAreWhole)
{
    // A letter that is a square, four times as wide as high, along the left edge.
    const auto letter = Geometry::CreateRectangle({0, -1, 1, 1});
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        Drawing::Target& target = context.GetTarget();
        const Drawing::ClipGuard clip(target, *Geometry::CreateRectangle({0.5, 0.5, 95, 95}));
        // The matrix maps x to 20y + 30 and y to 90 - 80x. The unit square above the baseline thus
        // covers 10 to 30 across and 10 to 90 down, and the pixels checked are just inside its
        // corners.
        target.FillGlyph({1, 1}, *letter, {0, -80, 20, 0, 30, 90}, *Brush::CreateSolid({0, 0, 0, 1}));
    });
    for (const int x : {12, 28})
        for (const int y : {12, 88}) EXPECT_EQ(sheet.GetColor(x, y), 0u) << x << ", " << y;
}

TEST(PrintControl, DottedLinesHaveDots)
{
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        context.DrawLine({10, 20}, {90, 20}, {.width = 10, .dash = DashCode::Dot});
        context.DrawLine({10, 60}, {90, 60}, {.width = 10, .dash = DashCode::DashDot});
    });
    // With a width of 10 the dots stand 20 apart, on x = 10 and 30, with paper at 20. In the
    // second line the dot on 50 has paper at 41 and 60 on its sides.
    for (const auto& [x, y, color] : {std::tuple(10, 20, 0u),
                                      {30, 20, 0u},
                                      {20, 20, 0xFFFFFFu},
                                      {50, 60, 0u},
                                      {41, 60, 0xFFFFFFu},
                                      {60, 60, 0xFFFFFFu}})
        EXPECT_EQ(sheet.GetColor(x, y), color) << x << ", " << y;
}

/// Red all over.
static std::string MakePhotograph()
{
    const auto logo = CStreamBitmap::Create(64, 64, PixelRGB24);
    for (std::uint32_t y = 0; y < 64; ++y) {
        // A row has 64 pixels of three bytes, and the first byte of each is the full one.
        for (std::uint32_t x = 0; x < 192; ++x) logo->GetRow(y)[x] = std::uint8_t(x % 3 ? 0 : 255);
        logo->CommitRow(y);
    }
    const StreamPtr photograph = CreateMemoryStream();
    logo->SaveToStream(photograph, ImageContainer::JPEG, 80);
    return Tools::ReadAll(*photograph);
}

/// Two pages with the picture on each, whole and faint.
static Tools::CPrintedSheet PrintPhotograph(const std::string& jpeg, const std::string& color_space = "/DeviceRGB")
{
    // Both pages refer to the same content and the same image object. The picture is drawn whole
    // at the lower left and half opaque at the upper right.
    const std::string page = "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
                      content = "q 50 0 0 50 0 0 cm /I Do Q /H gs 50 0 0 50 50 50 cm /I Do";
    const auto document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 100 100]/Resources<</XObject<</I 6 0 R>>"
         "/ExtGState<</H<</ca .5>>>>>>>>",
         page, page, Tools::MakeStreamObject("", content),
         Tools::MakeStreamObject(
             "/Subtype/Image/Width 64/Height 64/BitsPerComponent 8/Filter/DCTDecode/ColorSpace" + color_space, jpeg)}));
    const auto first = document->GetPages()->GetPage(0), second = document->GetPages()->GetPage(1);
    // The pages have the same box, so the matrix of the first one serves both.
    const qv_matrix matrix = first->GetDisplayMatrix(1, 0, 0, 0, 96);
    // Both pages go onto one sheet, the second over the first. The sheet is 100 points wide, and
    // at 72 dpi it has 100 pixels a side.
    return Tools::CPrintedSheet({100 / .75, 100 / .75}, 72, [&](IDrawingContextEx& context) {
        first->Draw(context, &matrix, 0, 0);
        second->Draw(context, &matrix, 0, 0);
    });
}

TEST(PrintControl, PicturesAreWrittenOnce)
{
    const std::string jpeg = MakePhotograph();
    const Tools::CPrintedSheet sheet = PrintPhotograph(jpeg);
    // JPEG keeps this red as brightness 76 and a red difference of 255, which gives 76 + 1.402 *
    // 127 = 254.
    EXPECT_EQ(sheet.GetColor(25, 75) >> 16, 0xFEu);
    // Half of the red is laid over white twice, so blue falls from 255 to 128 and then to 64.
    EXPECT_NEAR(int(sheet.GetColor(75, 25) & 255), 64, 3);
    // As it was, and once.
    const std::string file = sheet.GetFolder().Read("job.pdf"), middle = jpeg.substr(jpeg.size() / 2, 100);
    const std::size_t place = file.find(middle);
    ASSERT_NE(place, std::string::npos);
    EXPECT_EQ(file.find(middle, place + 1), std::string::npos);
    EXPECT_TRUE(sheet.GetFolder().Run("qpdf --check job.pdf")) << sheet.GetFolder().output;
}

TEST(PrintControl, PhotographsWithColorsOfTheirOwnStayPhotographs)
{
    const Tools::CPrintedSheet sheet =
        PrintPhotograph(MakePhotograph(), "[/CalRGB<</WhitePoint[.9505 1 1.089]/Gamma[2.2 2.2 2.2]>>]");
    EXPECT_GT(sheet.GetColor(25, 75) >> 16, 0xF0u);
    // Neither picture reaches the lower right quarter, so it has to stay white.
    EXPECT_EQ(sheet.GetColor(75, 75), 0xFFFFFFu);
    EXPECT_NE(sheet.GetFolder().Read("job.pdf").find("/DCTDecode"), std::string::npos);
}

TEST(PrintControl, PhotographsThatFewCanReadShowToo)
{
    const std::string jpeg = MakePhotograph();
    std::string open_height = jpeg;
    // The height follows the two bytes of the marker, two of the length and one of the precision,
    // which puts it at offset 5.
    const std::size_t frame = jpeg.find("\xFF\xC0");
    open_height.replace(frame + 5, 2, 2, '\0');
    // Three odd forms of the same picture: with a line break in front of it, with a fill byte
    // before its second marker, and with a height of 0 in its frame.
    for (const std::string& odd : {"\r\n" + jpeg, jpeg.substr(0, 2) + "\xFF" + jpeg.substr(2), open_height}) {
        const std::uint32_t color = PrintPhotograph(odd).GetColor(25, 75);
        EXPECT_GE(color, 0xFE0000u);
        // Bare white would pass the check above, but not this one.
        EXPECT_LE(color & 0xFFFF, 0x0101u);
    }
}

TEST(PrintControl, PicturesKeepTheirOwnMasks)
{
    // Makes a picture of 8 by 8 whose halves differ and moves it to x. As a mask, its alpha
    // decides what shows.
    const auto make_brush = [](std::uint32_t left, std::uint32_t right, double x) {
        const ISmartPtr<Drawing::Bitmap> pixels = Drawing::Bitmap::Create({8, 8});
        for (int y = 0; y < 8; ++y)
            for (int column = 0; column < 8; ++column) pixels->GetPixels(y)[column] = column < 4 ? left : right;
        const BrushPtr brush =
            Brush::CreateBitmap(pixels, Drawing::Extend::Clamp, Drawing::Extend::Clamp, Drawing::Sampling::Nearest);
        brush->SetTransform(qv_matrix::Translation(x, 0));
        return brush;
    };
    constexpr std::uint32_t black = 0xFF000000, clear = 0;
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        const auto fill = [&](double x, const BrushPtr& brush, const BrushPtr& mask) {
            context.GetTarget().FillGeometry(*Geometry::CreateRectangle({x, 0, 8, 8}), *brush, mask.Get());
        };
        // The first three fills have equal black pictures under opposite masks and under none, so
        // a mask that is carried over to the next picture would show.
        fill(0, make_brush(black, black, 0), make_brush(black, clear, 0));
        fill(10, make_brush(black, black, 10), make_brush(clear, black, 10));
        fill(20, make_brush(black, black, 20), nullptr);
        fill(30, Brush::CreateSolid({1, 0, 0, 1}), make_brush(clear, black, 30));
        // Opacity joins with the mask: black at 0.4 over white is 255 * 0.6 = 153, or 0x99.
        const BrushPtr faded = make_brush(black, black, 40);
        faded->SetOpacity(0.4f);
        fill(40, faded, make_brush(black, clear, 40));
        // Those with alpha of their own, under a mask as large and a smaller one.
        fill(50, make_brush(black, clear, 50), make_brush(clear, black, 50));
        fill(60, make_brush(black, clear, 60), make_brush(0x80000000, black, 60));
        for (const double x : {70.0, 80.0}) {
            // The scaling halves the shift as well, so the mask covers x + 2 to x + 6 and changes
            // at x + 4. Clamping carries its clear side to the left and its black side to the
            // right.
            const BrushPtr small = make_brush(clear, black, x * 2 + 4);
            small->SetTransform(small->GetTransform() * qv_matrix::Scaling(0.5, 1));
            fill(x, make_brush(x == 70 ? 0x80000000 : black, black, x), small);
        }
    });
    const std::tuple<int, std::uint32_t, std::uint32_t> icons[] = {
        {0, 0, 0xFFFFFF},         {10, 0xFFFFFF, 0},        {20, 0, 0},
        {30, 0xFFFFFF, 0xFF0000}, {40, 0x999999, 0xFFFFFF}, {50, 0xFFFFFF, 0xFFFFFF},
        {60, 0x7F7F7F, 0xFFFFFF}, {70, 0xFFFFFF, 0},        {80, 0xFFFFFF, 0}};
    // The halves are 4 wide, and x + 2 and x + 6 are their middles.
    for (const auto& [x, left, right] : icons) {
        EXPECT_EQ(sheet.GetColor(x + 2, 4), left) << x;
        EXPECT_EQ(sheet.GetColor(x + 6, 4), right) << x;
    }
}

TEST(PrintControl, OneMaskServesManyObjects)
{
    // Gives the peak memory of this process in megabytes, as Linux counts it in kilobytes. A peak
    // doesn't fall, so a difference shows the most that was ever added.
    const auto get_memory = [] {
        struct rusage usage {};
        ::getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss >> 10;
    };
    const ISmartPtr<Drawing::Bitmap> pixels = Drawing::Bitmap::Create({2000, 2000});
    // Only the first row is opaque. The fills are two rows high, so the upper row must show and
    // the lower one must not.
    std::fill_n(pixels->GetPixels(0), 2000, 0xFF000000);
    const BrushPtr mask = Brush::CreateBitmap(pixels, Drawing::Extend::Clamp, Drawing::Extend::Clamp,
                                              Drawing::Sampling::Nearest),
                   black = Brush::CreateSolid({0, 0, 0, 1});
    const long before = get_memory();
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        // The mask takes 2000 * 2000 * 4 bytes, about 15 MB, and 40 copies would be about 610 MB.
        for (int index = 0; index < 40; ++index)
            context.GetTarget().FillGeometry(*Geometry::CreateRectangle({double(index), 0, 1, 2}), *black, mask.Get());
    });
    EXPECT_EQ(sheet.GetColor(39, 0), 0u);
    EXPECT_EQ(sheet.GetColor(39, 1), 0xFFFFFFu);
    // Each object with a mask of its own would take 600 MB.
    EXPECT_LT(get_memory() - before, 200);
}

TEST(PrintControl, LettersMayBeOfAnyKind)
{
    const std::uint64_t font = Drawing::GetNextFontNumber();
    const BrushPtr blue = Brush::CreateSolid({0, 0, 1, 1});
    // Both stops are red, so the letter has one color but still takes the way of a gradient.
    const BrushPtr gradient =
        Brush::CreateLinear({0, 0}, {1, 0}, {{0, {1, 0, 0, 1}}, {1, {1, 0, 0, 1}}}, Drawing::Extend::Clamp);
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        Drawing::Target& target = context.GetTarget();
        // The text of this one is no character, which some programs write.
        target.NameGlyph({font, 1}, u"\uFFFF\uFDD0", 0);
        const Drawing::GeometryPtr square = Geometry::CreateRectangle({0, 0, 0.5, 0.5});
        // Wider than the space that letters have.
        const Drawing::GeometryPtr wide = Geometry::CreateRectangle({0, -2, 4, 1});
        target.NameGlyph({font, 4}, u"x", 0.5);
        // The offsets are in units of the sheet and are not scaled by the matrix. The letter at
        // NAN can't be placed; it must leave (15, 85) white and not move the one after it, which
        // belongs at x = 20.
        const Drawing::GlyphString::Letter letters[] = {{1, square.Get(), {0, 0}},
                                                        {2, wide.Get(), {10, 70}},
                                                        {4, square.Get(), {0, 80}},
                                                        {4, square.Get(), {NAN, 80}},
                                                        {1, square.Get(), {20, 80}}};
        target.FillGlyphs({font, {20, 0, 0, 20, 0, 0}, letters}, *blue);
        target.FillGlyph({font, 3}, *Geometry::CreateEllipse({0, 0, 1, 1}), {20, 0, 0, 20, 50, 0}, *gradient);
    });
    EXPECT_EQ(sheet.GetColor(5, 5), 0xFFu);
    EXPECT_EQ(sheet.GetColor(5, 85), 0xFFu);
    EXPECT_EQ(sheet.GetColor(15, 85), 0xFFFFFFu);
    EXPECT_EQ(sheet.GetColor(25, 85), 0xFFu);
    EXPECT_EQ(sheet.GetColor(12, 35), 0xFFu);
    EXPECT_EQ(sheet.GetColor(88, 35), 0xFFu);
    EXPECT_EQ(sheet.GetColor(60, 10), 0xFF0000u);
    // In the corner of the letter's box.
    EXPECT_EQ(sheet.GetColor(51, 1), 0xFFFFFFu);
}

TEST(PrintControl, GradientsEndWhereTheyEnd)
{
    const Tools::CTempFolder folder;
    const StreamPtr file = CreateMemoryStream();
    const auto control = MakeRef<Print::CPrintControl>(Print::OpenPrintJob({u"test", u"", "", file}), 300);
    control->SetPageSetup({96, 96});
    const Drawing::Color black{0, 0, 0, 1};
    const BrushPtr ring =
        Brush::CreateRadial({48, 48}, 12, {48, 48}, 36, {{0, black}, {1, black}}, Drawing::Extend::Clamp);
    // Without extension on either side the paper shows within radius 12 and beyond 36.
    ring->SetExtends(false, false);
    control->StartPage()->GetTarget().FillGeometry(*Geometry::CreateRectangle({0, 0, 96, 96}), *ring);
    // The page is still open here, and Finish has to bring it into the file as well.
    control->Finish();
    folder.Write("job.pdf", Tools::ReadAll(*file));
    ASSERT_TRUE(folder.Run("pdftoppm -r 96 -gray -singlefile job.pdf page")) << folder.output;
    const std::string shown = folder.Read("page.pgm");
    ASSERT_GT(shown.size(), 96u * 96);
    // Points to the start of row 48, counted from the end of the file as 48 rows of 96 bytes.
    const char* middle = shown.data() + shown.size() - 96 * 48;
    // The three pixels are 0, 24 and 44 from the center: in the hole, on the ring and outside it.
    EXPECT_EQ(std::uint8_t(middle[48]), 255);
    EXPECT_LT(std::uint8_t(middle[24]), 3);
    EXPECT_EQ(std::uint8_t(middle[4]), 255);
    // The same program draws gradients in another way, too.
    ASSERT_TRUE(folder.Run("pdftocairo -r 96 -png -singlefile job.pdf page")) << folder.output;
    const auto picture = DecodeImage(Tools::MakeStream(folder.Read("page.png")), nullptr, false);
    for (const auto& [x, grey] : {std::pair(48u, 255), {24u, 0}, {4u, 255}}) {
        std::uint8_t pixel[4];
        picture->ReadBGRA(x, 48, 1, 1, pixel);
        // The picture is grey, so the blue byte stands for all channels.
        EXPECT_NEAR(pixel[0], grey, 2) << x;
    }
}

/// Many of them become one object in the file.
TEST(PrintControl, PlainShapesShowInTheirOrderThoughTheyAreWrittenTogether)
{
    const BrushPtr red = Brush::CreateSolid({1, 0, 0, 1}), blue = Brush::CreateSolid({0, 0, 1, 1});
    const Tools::CPrintedSheet sheet({96, 96}, 96, [&](IDrawingContextEx& context) {
        Drawing::Target& target = context.GetTarget();
        // Not quite rectangles, which would nearly always be objects of their own.
        const auto fill = [&](const BrushPtr& brush, qv_rect rect, const qv_matrix& matrix = {}) {
            Drawing::GeometryBuilder shape;
            shape.MoveTo(rect.x, rect.y);
            shape.LineTo(rect.GetMaxX(), rect.y);
            shape.LineTo(rect.GetMaxX(), rect.GetMaxY());
            shape.LineTo(rect.x + rect.width / 2, rect.GetMaxY());
            // The last corner is one unit further left, which makes the left edge slanted.
            shape.LineTo(rect.x - 1, rect.GetMaxY());
            target.FillGeometry(*shape.Finish()->Transformed(matrix), *brush);
        };
        const auto draw = [&](const BrushPtr& brush, double y, double width) {
            Drawing::GeometryBuilder line;
            line.MoveTo(0, y);
            line.LineTo(96, y);
            target.DrawGeometry(*line.Finish(), *brush, width, {});
        };
        for (int index = 0; index < 10000; ++index) fill(blue, {90, 20, 1, 1});
        // Turned the other way round, it would be a hole in the first one.
        fill(red, {0, 0, 20, 20});
        // Mirrored, it covers about 5 to 15, inside the red square before it, and runs the other
        // way round. In a single path the windings would add up to 0 there, so (10, 10) would be
        // white.
        fill(red, {-15, 5, 10, 10}, {-1, 0, 0, 1, 0, 0});
        fill(red, {60, 0, 10, 10});
        // A pile of rectangles has no holes either, and what lies on it shows.
        target.FillGeometry(*Geometry::CreateRectangle({20, 22, 20, 12}), *red);
        // Mirrored, it covers 21 to 41 and overlaps the one before, which ends at 40, again with
        // the opposite direction.
        target.FillGeometry(*Geometry::CreateRectangle({-41, 22, 20, 12})->Transformed({-1, 0, 0, 1, 0, 0}), *red);
        target.FillGeometry(*Geometry::CreateRectangle({22, 23, 4, 4}), *blue);
        target.FillGeometry(*Geometry::CreateRectangle({32, 23, 4, 4}), *red);
        draw(red, 40, 4);
        draw(red, 50, 4);
        draw(red, 60, 8);
        // The thin blue line lies on the wide red one, so y = 60 is blue while y = 57 stays red.
        // Joined with the red lines out of order, it would vanish beneath them.
        draw(blue, 60, 2);
        {
            const auto sibling = target.CreateSibling();
            draw(red, 80, 4);
            // This comes between two red lines of the other target. It has to cover the line at y
            // = 80 and lie beneath the one at 88, so these two can't be joined across it.
            sibling->FillGeometry(*Geometry::CreateRectangle({0, 70, 20, 20}), *blue);
            draw(red, 88, 2);
        }
    });
    const std::pair<qv_point, std::uint32_t> wanted[] = {
        {{10, 10}, 0xFF0000}, {{65, 5}, 0xFF0000},  {{40, 10}, 0xFFFFFF}, {{50, 40}, 0xFF0000}, {{50, 45}, 0xFFFFFF},
        {{50, 50}, 0xFF0000}, {{50, 57}, 0xFF0000}, {{50, 60}, 0x0000FF}, {{10, 80}, 0x0000FF}, {{50, 80}, 0xFF0000},
        {{10, 88}, 0xFF0000}, {{30, 28}, 0xFF0000}, {{24, 25}, 0x0000FF}, {{34, 25}, 0xFF0000}};
    for (const auto& [place, color] : wanted)
        EXPECT_EQ(sheet.GetColor(std::uint32_t(place.x), std::uint32_t(place.y)), color) << place.x << " " << place.y;
}

/// Pages keep all that they show until they are written.
TEST(PrintControl, PagesTellWhenTheyKeepTooMuch)
{
    // Claims a size of 2 to the power of 40 bytes but gives none, so a page can be full without
    // using that memory.
    struct SEndlessFile final : IByteSource {
        std::uint64_t GetSize() override { return std::uint64_t(1) << 40; }
        std::size_t ReadAt(std::uint64_t, void*, std::size_t) override { return 0; }
    } file;
    const auto control =
        MakeRef<Print::CPrintControl>(Print::OpenPrintJob({u"test", u"", "", CreateMemoryStream()}), 96);
    control->SetPageSetup({100, 100});
    const auto full = control->StartPage();
    EXPECT_FALSE(control->IsPageFull());
    // The drawing is accepted all the same. Being full is something the caller has to ask about,
    // not an error.
    full->GetTarget().DrawPhotograph(file, qv_matrix::Scaling(50, 50), 1);
    EXPECT_TRUE(control->IsPageFull());
    control->EndPage();
    control->StartPage();
    // A new page starts with nothing kept, whatever the one before it held.
    EXPECT_FALSE(control->IsPageFull());
    control->EndPage();
    control->Finish();
}
