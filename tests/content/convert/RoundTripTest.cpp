// Page content becomes objects and page content again.
#include "base/Unicode.h"
#include "content/objects/RichGroup.h"
#include "pdf/content/Page.h"
#include "pdf/content/interpreter/ContentRewriter.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "platform/graphics/BitmapData.h"

#include "content/ContentTools.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::Content;
using Tools::MakeStreamObject;

namespace {

const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 90 90]/Group<</S/Transparency/CS/DeviceGray>>";

/// One page of 100 × 100.
class CPageWithObjects {
public:
    explicit CPageWithObjects(const std::string& content)
    {
        document_ = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<<"
             "/ExtGState<</Half<</ca .5/CA .5>>/Dark<</BM/Multiply>>/Plain<</BM/Normal/SMask/None>>"
             "/Soft<</SMask<</S/Luminosity/G 5 0 R>>>>>>"
             "/XObject<</Form 6 0 R/Image 7 0 R/Stencil 8 0 R/Writing 16 0 R/Framed 20 0 R/Lodger 21 0 "
             "R>>/ColorSpace<</Ink 9 0 "
             "R/Under[/Pattern/DeviceRGB]>>"
             "/Pattern<</Tiles 10 0 R/Drops 11 0 R/Sky 12 0 R/Pictures 17 0 R>>/Shading<</Glow 13 0 R/Mesh 14 0 R>>"
             "/Properties<</List<</MCID 7>>>>/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/Drawn 18 0 "
             "R>>>>>>",
             MakeStreamObject("", content), MakeStreamObject(form, "1 g 0 0 50 90 re f .5 g 50 0 40 90 re f"),
             // Takes colours and names from the page.
             MakeStreamObject(form, "0 0 20 20 re f /Image Do 0 1 0 rg 20 0 9 9 re f 0 20 9 9 re S"),
             MakeStreamObject("/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray/SMask 15 0 R",
                              std::string("\x40\x80\xC0\x20", 4)),
             MakeStreamObject("/Subtype/Image/Width 8/Height 2/ImageMask true", "\xAA\x55"),
             "[/Separation/Blue/DeviceRGB<</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[0 0 1]/N 1>>]",
             MakeStreamObject("/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<>>",
                              "1 0 0 rg 0 0 5 5 re f"),
             MakeStreamObject("/PatternType 1/PaintType 2/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<>>",
                              "0 0 5 5 re f"),
             "<</PatternType 2/Matrix[1 0 0 1 5 5]/Shading 13 0 R>>",
             "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 90 90]/Extend[true true]"
             "/Function<</FunctionType 2/Domain[0 1]/C0[1 1 0]/C1[0 0 1]/N 1>>>>",
             "<</ShadingType 1/ColorSpace/DeviceRGB/Domain[0 1 0 1]/Matrix[90 0 0 90 0 0]"
             "/Function<</FunctionType 0/Domain[0 1 0 1]/Range[0 1 0 1 0 1]/Size[2 2]/BitsPerSample 8>>>>",
             MakeStreamObject("/Subtype/Image/Width 1/Height 2/BitsPerComponent 8/ColorSpace/DeviceGray", "\xFF\x80"),
             // Leave pen and font to the page, and names.
             MakeStreamObject(form, "BT 5 5 Td (II) Tj ET 9 50 m 60 50 l S"),
             MakeStreamObject("/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 30 30]/XStep 30/YStep 30",
                              "q 20 0 0 20 0 0 cm /Image Do Q"),
             "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 65/LastChar 65/Widths[1]"
             "/Encoding<</Differences[65/A]>>/CharProcs<</A 19 0 R>>>>",
             MakeStreamObject("", "1 0 d0 /Image Do"),
             MakeStreamObject(form + "/Resources<</XObject<</Picture 7 0 R>>>>", "q 80 0 0 80 9 9 cm /Picture Do Q"),
             // Takes a stencil from the page, although it has resources.
             MakeStreamObject(form + "/Resources<</XObject<</Picture 7 0 R>>>>", "q 80 0 0 80 9 9 cm /Stencil Do Q")}));
        page_ = document_->GetPages()->GetPage(0);
    }

    ISmartPtr<CRichContent> GetObjects() { return QueryInterface<CRichContent>(page_->CreateRichContent(0)); }
    std::string GetContent()
    {
        const std::string content = Tools::ReadAll(*page_->GetContentStream()->Write());
        return content.substr(0, content.find_last_not_of(" \n") + 1);
    }
    /// Reads all objects and writes them back, though nothing has changed.
    std::string Rewrite()
    {
        GetObjects()->MarkModified();
        return GetContent();
    }
    std::string Draw() { return Draw(*page_); }
    PDF::CDom& GetDocument() { return document_->GetDOMService(); }
    PDF::CPage& GetPage() { return static_cast<PDF::CPage&>(*page_); }
    /// The first page of the file that the document becomes.
    std::string DrawSaved() { return Draw(*Tools::Reopen(*document_)->GetPages()->GetPage(0)); }
    ISmartPtr<PDF::IPageEx> AddPage()
    {
        const ISmartPtr<PDF::IPageEx> page = document_->GetPages()->AddPage();
        page->SetMediaBox({0, 0, 100, 100});
        return page;
    }
    static std::string Draw(PDF::IPageEx& page)
    {
        const auto picture = QueryInterface<Graphics::IBitmapDataEx>(page.RenderToBitmap({}, nullptr, 0, 0));
        std::string pixels;
        for (std::uint32_t row = 0; row < picture->GetHeight(); ++row)
            pixels.append(reinterpret_cast<const char*>(picture->GetRow(row)), 3 * picture->GetWidth());
        return pixels;
    }

private:
    ISmartPtr<PDF::CDoc> document_;
    ISmartPtr<PDF::IPageEx> page_;
};

/// "v%#P" is a vector object with clip and mark, "{...}" a group.
std::string Describe(const CRichCollection& objects)
{
    std::string text;
    for (CBaseObject* object : objects.GetList()) {
        if (!text.empty()) text += ' ';
        switch (object->GetObjectType()) {
        case ObjectType::Point: text += '.'; break;
        case ObjectType::Group: text += '{' + Describe(static_cast<CRichGroup*>(object)->GetChildList()) + '}'; break;
        case ObjectType::Vector: text += 'v'; break;
        case ObjectType::Raster: text += 'r'; break;
        case ObjectType::Text: text += 't'; break;
        case ObjectType::Composite: text += 'c'; break;
        }
        const CBaseObject::Look& look = object->GetLook();
        if (look.clip) text += '%';
        if (look.mask) text += '&';
        if (look.mark) text += '#' + ToUtf8(look.mark->GetTagName());
    }
    return text;
}

/// Edges may be a little softer.
bool LookSame(const std::string& before, const std::string& after)
{
    constexpr int clear = 64;
    std::size_t different = 0;
    for (std::size_t index = 0; index < before.size(); ++index)
        different += std::abs(std::uint8_t(before[index]) - std::uint8_t(after[index])) > clear;
    return before.size() == after.size() && different * 500 < before.size();
}

} // namespace

TEST(RoundTrip, NestingBecomesGroups)
{
    const std::string dot = "0 0 9 9 re f ", triangle = "0 0 m 90 0 l 0 90 l h ";
    const std::pair<std::string, std::string> cases[] = {
        {dot + "9 9 m 20 20 l S", "v v"},
        // One object alone takes clip and mark itself.
        {"q " + triangle + "W n " + dot + "Q " + dot, "v% v"},
        {"q " + triangle + "W n " + dot + dot + "Q " + dot, "{v v}% v"},
        {"/P BMC " + dot + "EMC /P BMC " + dot + dot + "EMC", "v#P {v v}#P"},
        {"q " + triangle + "W n Q /P BMC EMC " + dot, "v"},
        // The path is painted before it clips.
        {triangle + "W f " + dot, "v v%"},
        // What content does not nest goes on in a group of its own.
        {"q /P BMC " + dot + dot + "Q " + dot + "EMC " + dot, "{v v v}#P v"},
        {"/P BMC q " + triangle + "W n " + dot + "EMC " + dot + "Q", "v%#P v%"},
        // Upright rectangles don't nest.
        {"9 9 50 50 re W n 20 20 50 50 re W n 0 0 99 99 re W n " + dot + dot, "{v v}%"},
        {"q /Soft gs " + dot + dot + "/Plain gs " + dot + "Q /Soft gs q " + dot + "Q " + dot, "{v v}& v {v v}&"},
        {"q 90 0 0 90 0 0 cm /Image Do Q /Form Do /Glow sh /Mesh sh", "r& c v c"},
        {"/qvcontent MP /Here MP /qvgroup BMC EMC", ".#Here {}#qvgroup"},
        {"q 0 0 0 0 5 5 cm " + dot + "/P BMC Q " + dot + "EMC", "v#P"},
        {"Q Q " + dot + "Q", "v"},
    };
    for (const auto& [content, objects] : cases)
        EXPECT_EQ(Describe(CPageWithObjects(content).GetObjects()->GetCollection()), objects) << content;
}

TEST(RoundTrip, PagesLookAsBeforeAndStayAsTheyAreWritten)
{
    const std::string cases[] = {
        "1 0 0 rg 0 0 1 RG 5 w 1 j 10 10 50 50 re B 20 20 m 80 20 50 90 20 80 c 10 10 l b*",
        "[9 3] 2 d 4 w 1 J 0 9 m 90 80 l S [] 0 d 20 20 30 30 re l 90 90 l s",
        "/Half gs 0 1 0 rg 0 0 60 60 re f /Dark gs 1 0 0 rg 30 30 60 60 re f /Plain gs 0 g 80 80 9 9 re f",
        "/Ink cs .6 scn 0 0 50 50 re f /Pattern cs /Tiles scn 50 0 50 50 re f /Sky scn 0 50 50 50 re f "
        "/Under cs 0 .5 0 /Drops scn 50 50 50 50 re f 0 0 .5 /Drops scn 70 70 30 30 re f",
        "10000000 0 0 10000000 9 9 cm .0000004 w 0 0 m .000008 .000004 .000002 .000006 .000001 .000008 c S",
        "q .5 .2 -.2 .5 30 30 cm 0 0 80 50 re W n /Glow sh Q q 60 60 30 30 re W* n /Mesh sh Q",
        "q 50 10 -10 50 20 20 cm /Image Do Q 1 0 0 rg q 40 0 0 40 60 60 cm /Stencil Do Q",
        "q 0 0 60 60 re W n 0 .8 0 rg q 1 0 0 1 20 20 cm /Form Do Q Q /Half gs 0 0 1 rg /Form Do",
        "/Soft gs 0 0 1 rg 0 0 90 90 re f q 50 0 0 50 20 20 cm /Image Do Q",
        "q 40 0 0 40 30 30 cm BI /W 2 /H 2 /BPC 8 /CS /RGB ID abcdefghijkl EI Q",
        "BT /F 30 Tf 1 0 0 rg 5 10 Td (Now) Tj 2 Tr 0 0 1 RG 0 40 Td [(a) -300 (b)] TJ T* ET",
        "q BT /F 90 Tf 7 Tr 5 10 Td (M) Tj ET 1 0 0 rg 0 0 90 40 re f 0 0 1 rg 0 40 90 50 re f Q",
        "/OC /List BDC 0 0 50 50 re f EMC /qvgroup <</m11 2/m22 2/dx 5>> BDC 2 0 0 2 5 0 cm 0 0 9 9 re f "
        "9 9 9 9 re f EMC",
    };
    for (const std::string& content : cases) {
        CPageWithObjects page(content);
        const std::string before = page.Draw(), written = page.Rewrite();
        EXPECT_TRUE(LookSame(before, page.Draw())) << content << "\nbecame\n" << written;
        EXPECT_EQ(page.Rewrite(), written) << content;
    }
}

TEST(RoundTrip, EditsAreWritten)
{
    CPageWithObjects page(
        "q 2 0 0 2 10 10 cm 1 0 0 rg 0 0 9 9 re f 20 0 9 9 re f Q /P <</MCID 3>> BDC 0 0 5 5 re f EMC");
    {
        const ISmartPtr<CRichContent> objects = page.GetObjects();
        CRichCollection& list = objects->GetCollection();
        list.Remove(1);
        IRichObject& first = list.GetItem(0);
        first.SetMatrix(qv_matrix::Translation(30, 40));
        static_cast<IRichVector&>(first).SetFillBrush(
            &objects->CreateSolidBrush(CColorValue(ColorKind::RGB, {0, 1, 0})));
        first.SetOpacity(0.5);
    }
    EXPECT_EQ(page.GetContent(), "/qvcontent MP\nq\n1 0 0 1 30 40 cm\n0 1 0 rg\n/Ex0 gs\n0 0 9 9 re\nf\nQ\n"
                                 "/P<</MCID 3>> BDC\n0 0 5 5 re\nf\nEMC");
}

TEST(RoundTrip, FormsGoOnTakingColorsFromThePage)
{
    CPageWithObjects page("1 0 0 rg /Form Do 0 0 1 rg 1 0 0 1 40 40 cm /Form Do");
    const std::string before = page.Draw();
    {
        const ISmartPtr<CRichContent> objects = page.GetObjects();
        auto& shown = static_cast<IRichComposite&>(objects->GetCollection().GetItem(1));
        const auto inner = QueryInterface<CRichContent>(shown.GetRichContent());
        EXPECT_EQ(Describe(inner->GetCollection()), "v r& v v");
        inner->MarkModified();
    }
    EXPECT_TRUE(LookSame(before, page.Draw()));
}

TEST(RoundTrip, FormsKeepWhatThePageHasForThem)
{
    CPageWithObjects page("/Lodger Do");
    const std::string before = page.Draw();
    page.Rewrite();
    EXPECT_TRUE(LookSame(before, page.DrawSaved()));
}

TEST(RoundTrip, DamagedPagesLookAsBefore)
{
    // The font stands in the page tree alone; the form ends with a clip that takes the next path, wherever that is.
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<</XObject<</X 5 0 R>>>>>>",
         MakeStreamObject("", "BT /F 40 Tf 9 60 Td (HHH) Tj ET /X Do 1 0 0 rg 0 0 50 30 re f 0 g 50 0 50 30 re f"),
         MakeStreamObject(form, "q Q W")}));
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->GetPage(0);
    const std::string before = CPageWithObjects::Draw(*page);
    QueryInterface<CRichContent>(page->CreateRichContent(0))->MarkModified();
    EXPECT_TRUE(LookSame(before, CPageWithObjects::Draw(*page)));
    EXPECT_TRUE(LookSame(before, CPageWithObjects::Draw(*Tools::Reopen(*document)->GetPages()->GetPage(0))));
}

TEST(RoundTrip, EditedFormsShowAtOnce)
{
    for (const std::string content : {"/Framed Do", "/Lodger Do"}) {
        CPageWithObjects page(content);
        const std::string before = page.Draw();
        const ISmartPtr<CRichContent> objects = page.GetObjects();
        auto& shown = static_cast<IRichComposite&>(objects->GetObjects().GetItem(0));
        QueryInterface<CRichContent>(shown.GetRichContent())->MarkModified();
        EXPECT_TRUE(LookSame(before, page.Draw())) << content;
    }
}

TEST(RoundTrip, FormsGoOnWithLinesAndTextOfThePage)
{
    for (const std::string content : {"9 w 1 J 1 0 0 RG BT /F 40 Tf 9 Tc ET /Writing Do",
                                      "q BT /F 9 Tf 9 Tc 3 Tr 9 80 Td (a) Tj ET Q /F 40 Tf 3 w /Writing Do"}) {
        CPageWithObjects page(content);
        const std::string before = page.Draw();
        page.Rewrite();
        EXPECT_TRUE(LookSame(before, page.Draw())) << page.GetContent();
        {
            const ISmartPtr<CRichContent> objects = page.GetObjects();
            IRichCollection& list = objects->GetObjects();
            auto& shown = static_cast<IRichComposite&>(list.GetItem(list.GetCount() - 1));
            QueryInterface<CRichContent>(shown.GetRichContent())->MarkModified();
        }
        EXPECT_TRUE(LookSame(before, page.Draw())) << page.GetContent();
    }
}

TEST(RoundTrip, EditsOfTheDocumentGoBackWithoutThoseOfObjects)
{
    CPageWithObjects page("BT /F 30 Tf 5 10 Td (Now) Tj ET q 40 0 0 40 50 50 cm /Image Do Q");
    Tools::CUndoStack stack(page.GetDocument());
    const ISmartPtr<CRichContent> objects = page.GetObjects();
    objects->GetObjects().GetItem(1).Transform(qv_matrix::Translation(-20, 0));
    auto& text = static_cast<IRichText&>(objects->GetObjects().CreateObject(0, ObjectType::Text));
    text.InsertText(0, u"א", nullptr);
    std::string edited;
    {
        const auto transaction = stack.BeginPDFTransaction();
        page.GetPage().GetObject().Set("Note", page.GetPage().GetObject().GetFactory().MakeNumber(1));
        // Whoever looks at the page has its objects written.
        edited = page.Draw();
    }
    ASSERT_TRUE(stack.Undo());
    EXPECT_FALSE(page.GetPage().GetObject().Get("Note"));
    EXPECT_TRUE(LookSame(edited, page.Draw()));
    text.InsertText(1, u"א", nullptr);
    edited = page.Draw();
    EXPECT_TRUE(LookSame(edited, page.DrawSaved()));
}

TEST(RoundTrip, StepsOfThePageAndOfItsObjectsGoBackTogether)
{
    CPageWithObjects page("q 40 0 0 40 0 0 cm /Image Do Q /Half gs 60 60 20 20 re f");
    Viewer::CUndoStack steps;
    steps.SetDepth(9);
    steps.SetOption(Viewer::UndoOption::RecordsContent, true);
    steps.SetListener(&page.GetDocument());
    const auto scale = [&] {
        const auto step = steps.BeginPDFTransaction();
        page.GetPage().Transform(0.5, 0.5, false);
    };
    const auto move = [&] {
        const ISmartPtr<CRichContent> objects = page.GetObjects();
        objects->SetUndoStack(&steps);
        const auto step = steps.BeginTransaction();
        objects->GetObjects().GetItem(0).Transform(qv_matrix::Translation(0, 30));
    };
    // From now on the page has a list of contents.
    scale();
    steps.Clear();
    const std::string original = page.Draw();
    scale();
    move();
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(original, page.Draw()));
    move();
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(original, page.Draw()));
    // The step is all that holds the objects when the page drops them.
    move();
    const std::string moved = page.Draw();
    scale();
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(moved, page.Draw()));
    steps.SetListener(nullptr);
}

TEST(RoundTrip, StepsOfAFormAndOfItsObjectsGoBackTogether)
{
    CPageWithObjects page("/Framed Do");
    PDF::IDictionary* shown = page.GetPage().GetResourceDictionary()->GetDictionary("XObject");
    const ISmartPtr<PDF::IXOFormEx> form = PDF::CXOForm::FromObject(shown->Get("Framed"));
    Tools::CSteps steps;
    steps.SetListener(&page.GetDocument());
    const auto shrink = [&] {
        const auto step = steps.BeginPDFTransaction();
        PDF::Content::RewriteForm(form->GetStream(), nullptr, [](const auto& content, PDF::IDictionary*) {
            for (PDF::Content::IOperator* op : content->GetOperators())
                if (op->GetId() == PDF::Content::OperatorId::cm) static_cast<PDF::Content::Operator_cm&>(*op).a = 20;
            content->SetModified(true);
            return true;
        });
    };
    const auto move = [&] {
        const auto content = QueryInterface<CRichContent>(form->CreateRichContent(0));
        content->SetUndoStack(&steps);
        const auto step = steps.BeginTransaction();
        content->GetObjects().GetItem(0).Transform(qv_matrix::Translation(0, 30));
    };
    const std::string original = page.Draw();
    shrink();
    const std::string small = page.Draw();
    EXPECT_FALSE(LookSame(original, small));
    move();
    // The objects are written, under names of their own.
    page.Draw();
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(original, page.Draw()));
    move();
    const std::string moved = page.Draw();
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(original, page.Draw()));
    // What a host holds of the old content does not bring it back.
    const auto held = form->CreateRichContent(0);
    shrink();
    move();
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(small, page.Draw()));
    EXPECT_TRUE(steps.Undo());
    // The matrix is no part of the content: edits that wait outlive it.
    move();
    {
        const auto step = steps.BeginPDFTransaction();
        form->SetMatrix({1, 0, 0, 1, 9, 9});
    }
    EXPECT_TRUE(steps.Undo());
    EXPECT_TRUE(LookSame(moved, page.Draw()));
    steps.SetListener(nullptr);
}

TEST(RoundTrip, WhatIsKeptInAFormHasAnEnd)
{
    CPageWithObjects page("/Mesh sh");
    const ISmartPtr<CRichContent> objects = page.GetObjects();
    EXPECT_EQ(ListContents(*objects, Unopened::Open).size(), 1u);
    EXPECT_FALSE(static_cast<IRichComposite&>(objects->GetObjects().GetItem(0)).GetRichContent());
}

TEST(RoundTrip, BackgroundsGoOnBeyondTheCropBox)
{
    CPageWithObjects page("/Glow sh");
    const std::string before = page.Draw();
    page.GetPage().SetCropBox({20, 30, 50, 60});
    page.Rewrite();
    page.GetPage().SetCropBox({0, 0, 100, 100});
    EXPECT_TRUE(LookSame(before, page.Draw()));
}

TEST(RoundTrip, GapsAndHollowFiguresStayBare)
{
    CPageWithObjects page("");
    const ISmartPtr<CRichContent> content = page.GetObjects();
    CRichVector& shape = Tools::Add<CRichVector>(content->GetObjects());
    IPath& path = content->CreatePath();
    path.AddRectangle({10, 10, 30, 30}, false, true);
    path.AddRectangle({60, 10, 30, 30}, true, false);
    path.AddRectangle({10, 60, 30, 30}, true, true);
    const ISmartPtr<IFigure> open = path.GetFigure(2);
    SSegment edge = open->GetSegment(0);
    edge.is_stroked = false;
    open->SetSegment(0, edge);
    shape.SetPath(path);
    shape.SetPen(&content->CreatePen(6));
    shape.SetFillBrush(&content->CreateSolidBrush(CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 255})));
    shape.SetStrokeBrush(&content->CreateSolidBrush(CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0})));

    const std::string blue("\0\0\xFF", 3), red("\xFF\0\0", 3), white("\xFF\xFF\xFF", 3);
    const double gap = edge.GetEnd().y > 75 ? 92 : 58, line = 150 - gap;
    const std::tuple<qv_point, std::string, const char*> spots[] = {
        {{25, 25}, blue, "an area"},       {{25, 8}, white, "without lines"}, {{75, 25}, white, "a frame"},
        {{75, 8}, red, "without an area"}, {{25, 75}, blue, "both"},          {{25, line}, red, "a line"},
        {{25, gap}, white, "a gap"}};
    for (const std::string& pixels : {page.Draw(), page.DrawSaved()})
        for (const auto& [spot, color, what] : spots)
            EXPECT_EQ(pixels.substr(3 * (std::size_t(spot.y) * 100 + std::size_t(spot.x)), 3), color) << what;
}

TEST(RoundTrip, EditedBrushesOfAPageShow)
{
    const auto count = [](const std::string& pixels, std::string_view color) {
        int found = 0;
        for (std::size_t pixel = 0; pixel < pixels.size(); pixel += 3) found += pixels.compare(pixel, 3, color) == 0;
        return found;
    };
    const auto edit = [](CPageWithObjects& page, auto change) {
        const ISmartPtr<CRichContent> objects = page.GetObjects();
        change(*static_cast<IRichVector&>(objects->GetObjects().GetItem(0)).GetFillBrush());
    };
    CPageWithObjects sky("/Pattern cs /Sky scn 0 0 100 100 re f");
    edit(sky, [](IBrush& brush) {
        IColorStops& stops = *static_cast<IGradientBrush&>(brush).GetColorStops();
        stops.Clear();
        for (const double offset : {0, 1}) stops.AddStop(offset, CColorValue(ColorKind::RGB, {0, 1, 0}));
    });
    EXPECT_EQ(count(sky.Draw(), {"\0\xFF\0", 3}), 10000);
    // Cells of 5 × 5, one beside the other and then far apart.
    for (const std::string content : {"/Pattern cs /Tiles scn", "/Under cs 1 0 0 /Drops scn"}) {
        CPageWithObjects page(content + " 0 0 100 100 re f");
        EXPECT_GT(count(page.Draw(), {"\xFF\0\0", 3}), 2500);
        edit(page, [](IBrush& brush) {
            static_cast<IPatternBrush&>(brush).SetTileSize({50, 50});
            EXPECT_EQ(static_cast<IPatternBrush&>(brush).GetContent()->GetObjects().GetCount(), 1u);
        });
        EXPECT_EQ(count(page.Draw(), {"\xFF\0\0", 3}), 100) << content;
    }
}

TEST(RoundTrip, PicturesKeepTheirDataUnderAnotherMask)
{
    CPageWithObjects page("q 100 0 0 100 0 0 cm /Image Do Q");
    {
        const ISmartPtr<CRichContent> objects = page.GetObjects();
        auto& mask = static_cast<IRichRaster&>(objects->GetObjects().CreateObject(1, ObjectType::Raster));
        mask.SetBitmap(Tools::MakePicture(1, 1, 0));
        objects->GetObjects().GetItem(0).SetMask(&mask);
        objects->GetObjects().Remove(1);
    }
    EXPECT_EQ(page.Draw().find_first_not_of('\xFF'), std::string::npos);
    const PDF::IDictionary& written = *page.GetPage().GetObject().GetDictionary("Resources");
    PDF::IStreamObject& picture = *written.GetDictionary("XObject")->GetStream("I0");
    EXPECT_EQ(Tools::ReadAll(*picture.GetDecodedData()), std::string("\x40\x80\xC0\x20", 4));
    EXPECT_FALSE(picture.Get("Filter"));
}

TEST(RoundTrip, PagesMayShareWhatHasNoResources)
{
    // "Image" is another picture on the second page.
    const std::string content = "/Pattern cs /Pictures scn 0 0 100 50 re f BT /Drawn 40 Tf 9 55 Td (AA) Tj ET /Form Do";
    CPageWithObjects page(content);
    const ISmartPtr<PDF::IPageEx> other = page.AddPage();
    PDF::IDictionary& first = page.GetPage().GetObject();
    PDF::IDictionary& second = static_cast<PDF::CPage&>(*other).GetObject();
    PDF::CObjectStorage& storage = first.GetFactory();
    second.Set("Contents", storage.MakeReference(first.Get("Contents")));
    second.Set("Resources", first.Get("Resources")->Clone(storage));
    PDF::IDictionary& images = *second.GetDictionary("Resources")->GetDictionary("XObject");
    images.Set("Image", storage.MakeReference(images.Get("Stencil")));
    const std::string before = page.Draw(*other);
    EXPECT_FALSE(LookSame(before, page.Draw()));
    page.Rewrite();
    EXPECT_TRUE(LookSame(before, page.Draw(*other)));
    QueryInterface<CRichContent>(other->CreateRichContent(0))->MarkModified();
    EXPECT_TRUE(LookSame(before, page.Draw(*other)));
}

TEST(RoundTrip, CopiesOnAnotherPageKeepWhatTheirsHad)
{
    CPageWithObjects page("/Pattern cs /Pictures scn 0 0 100 50 re f BT /Drawn 40 Tf 9 55 Td (AA) Tj ET /Form Do");
    const std::string before = page.Draw();
    const ISmartPtr<PDF::IPageEx> other = page.AddPage();
    QueryInterface<CRichContent>(other->CreateRichContent(0))
        ->GetObjects()
        .InsertCopies(0, page.GetObjects()->GetObjects());
    EXPECT_TRUE(LookSame(before, page.Draw(*other)));
}

TEST(RoundTrip, WhatCantBeWrittenLeavesThePageAsItWas)
{
    CPageWithObjects page("0 0 9 9 re f");
    const ISmartPtr<CRichContent> objects = page.GetObjects();
    // Without anything to show yet.
    objects->GetCollection().CreateObject(0, ObjectType::Composite);
    EXPECT_EQ(Tools::CodeOf([&] { page.GetContent(); }), Error::InvalidFormat);
    objects->DropPendingChanges();
    EXPECT_EQ(page.GetContent(), "0 0 9 9 re\nf");
}

TEST(RoundTrip, WhatNobodyCouldEditStaysAsItIs)
{
    const auto repeat = [](const std::string& text, int count) {
        std::string all;
        while (count--) all += text;
        return all;
    };
    const std::string cases[] = {
        repeat("0 0 m 50 50 l 0 50 l W n\n", 2000) + "0 0 9 9 re f\n",
        repeat("/P BMC\n", 100'000) + repeat("Q\n", 100'000),
        repeat("/P BMC\n", 400) + repeat("q 0 0 m 9 9 l 0 9 l W n /X BMC 0 0 9 9 re f Q 0 0 5 5 re f EMC\n", 2000) +
            repeat("q /P BMC Q 0 0 5 5 re f\n", 200),
    };
    for (const std::string& content : cases) {
        CPageWithObjects page(content);
        const std::string before = page.GetContent();
        EXPECT_EQ(Tools::CodeOf([&] { page.GetObjects(); }), Error::InvalidFormat);
        EXPECT_TRUE(page.GetContent() == before);
    }
    // Many rectangles are no trouble.
    CPageWithObjects page(repeat("10 10 50 50 re W n\n20 20 50 50 re W n\n", 50'000) + "0 0 99 99 re f");
    EXPECT_EQ(page.Rewrite(), "/qvcontent MP\nq\n20 20 40 40 re\nW\nn\n0 0 99 99 re\nf\nQ");
}
