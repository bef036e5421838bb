/*
 * Pins down the content text that a drawing surface writes for a run of calls, and how resource
 * dictionaries take and name new entries. The surface tests hand an action a new surface over one
 * owner dictionary and compare the whole operator text it leaves. Resources land in the owner
 * dictionary and outlive the surface, so a test can look them up afterwards. The ContentResources
 * tests need no surface and work on the dictionaries of pages and forms.
 */
#include "pdf/content/drawing/PDFGraphics.h"
#include "codecs/images/StreamBitmap.h"
#include "pdf/content/Page.h"
#include "pdf/content/drawing/TextRun.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using namespace QV::PDF::Content;
using Graphics::PathEnd;

namespace {

class PDFGraphics : public ::testing::Test {
protected:
    IDictionary& GetOwner() { return *owner_; }
    CObjectStorage& Make() { return dom_.GetObjectStorage(); }
    /// What an action writes on a fresh surface.
    template<class Action>
    std::string Draw(Action action)
    {
        // The surface is new but the owner is not: a second Draw in the same test finds the
        // resources of the first. Another test starts empty, since GoogleTest builds a fixture for
        // each.
        const ISmartPtr<CPDFGraphics> graphics = MakeRef<CPDFGraphics>(*owner_);
        action(*graphics);
        const std::string text = Tools::ReadAll(*graphics->GetContentData());
        // The last byte of the data is cut off and so is missing from the expected strings. For
        // empty data the length wraps to npos, and the result is an empty string.
        return text.substr(0, text.size() - 1);
    }

    CDom dom_;
    // Must stay below dom_, because members are initialised in the order of their declaration.
    IDictionary* owner_ = dom_.GetObjectStorage().MakeDictionary();
};

} // namespace

TEST_F(PDFGraphics, Paths)
{
    // From 0 0, the quadratic's control point 3 3 becomes the cubic ones 2 2 and 4 2, two thirds
    // of the way from either end. CurveTo drops the two spare points and writes v, as its first
    // control point is the current point. The smooth curve mirrors 7 1 about 8 0 and gets 9 -1.
    // The last curve has its second control point on its end, hence y.
    EXPECT_EQ(Draw([](CPDFGraphics& g) {
                  g.MoveTo({0, 0});
                  g.QuadTo(std::array{qv_point(3, 3), qv_point(6, 0)});
                  // One curve needs three points; its first control point is where the path is.
                  g.CurveTo(std::array{qv_point(6, 0), qv_point(7, 1), qv_point(8, 0), qv_point(9, 9), qv_point(9, 9)});
                  g.SmoothCurveTo(std::array{qv_point(10, 1), qv_point(12, 0)});
                  g.CurveTo(std::array{qv_point(13, 1), qv_point(14, 0), qv_point(14, 0)});
                  g.EndPath(PathEnd::Fill);
              }),
              "0 0 m\n2 2 4 2 6 0 c\n7 1 8 0 v\n9 -1 10 1 12 0 c\n13 1 14 0 y\nf*\n");
    // SetTransform writes no cm; the points are mapped instead, x y to -y x, so corner 1 2 comes
    // out as -2 1. The rectangle is 3 wide and 4 high. BeginPath(false) gives the nonzero rule, W,
    // where the path above ended in the even-odd f*.
    EXPECT_EQ(Draw([](CPDFGraphics& g) {
                  g.SetTransform({0, 1, -1, 0, 0, 0});
                  g.BeginPath(false);
                  g.AddRectangle({1, 2, 3, 4});
                  g.EndPath(PathEnd::ClipAndDiscard);
              }),
              "-2 1 m\n-2 4 l\n-6 4 l\n-6 1 l\nh\nW\nn\n");
}

TEST_F(PDFGraphics, WritesStateOnlyWhenItChanges)
{
    EXPECT_EQ(Draw([](CPDFGraphics& g) {
                  // What shows this content may have left any width behind.
                  g.SetLineWidth(0);
                  g.SetLineWidth(0);
                  g.SaveState();
                  g.SetLineWidth(2);
                  g.RestoreState();
                  // Q brought the width back to 0, and the surface's record with it, so nothing is
                  // written here.
                  g.SetLineWidth(0);
                  // No saved state is left, so this must not write a Q without its q.
                  g.RestoreState();
                  g.SetColor({ColorKind::Gray, {0}}, false);
                  g.SetColor({ColorKind::Gray, {0}}, false);
                  g.SetColor({ColorKind::RGB, {1, 0, 0}}, true);
              }),
              "0 w\nq\n2 w\nQ\n0 g\n1 0 0 RG\n");
}

TEST_F(PDFGraphics, TransformIsWhatTheContentSays)
{
    const ISmartPtr<CPDFGraphics> graphics = MakeRef<CPDFGraphics>(GetOwner());
    qv_matrix wanted;
    // Each step as the difference from the last one, as importers do it.
    for (int step = 0; step < 5000; ++step) {
        // The shifts are applied last and simply add up: after 5000 steps wanted.e is 5000 *
        // 0.0012345 = 6.1725, and wanted.f stays 0.
        wanted = qv_matrix::Rotation(0.1) * wanted * qv_matrix::Translation(0.0012345, 0);
        // The difference is taken from the transform that the surface reports. If that were the
        // exact product and not that of the matrices as written, rounding errors would pile up
        // over the steps unnoticed.
        graphics->ConcatTransform(wanted * graphics->GetTransform().GetInverse());
    }
    qv_matrix drawn;
    // Replays the content as a viewer would, with each cm multiplied in front of what is in force.
    // The cast holds because the loop above writes nothing but cm.
    for (const IOperator* op : graphics->GetContent().GetOperators())
        drawn = static_cast<const Operator_cm*>(op)->GetMatrix() * drawn;
    EXPECT_NEAR(drawn.e, wanted.e, 0.001);
    EXPECT_NEAR(drawn.f, wanted.f, 0.001);
}

TEST_F(PDFGraphics, OpacityAndSettingsShareDictionaries)
{
    IDictionary* mask = Make().MakeDictionary();
    const std::string content = Draw([&](CPDFGraphics& g) {
        // Opacity starts at 1 and -1 leaves a value alone, so neither this call nor the later one
        // with 0.5 and 1 writes anything.
        g.SetOpacity(1, -1);
        g.SetOpacity(0.5, -1);
        g.SetOpacity(0.5, 1);
        g.SaveState();
        // 2 is cut to 1, as Ex1 shows below. The next call asks for the same opacities without
        // naming a mask and writes nothing.
        g.SetOpacity(2, 0.5f, mask);
        g.SetOpacity(1, 0.5f);
        g.RestoreState();
        IDictionary* settings = Make().MakeDictionary();
        settings->Set("ca", Make().MakeNumber(0.5));
        settings->Set("LW", Make().MakeNumber(3));
        g.SetLineWidth(1);
        g.SetExtGState(*settings);
        g.SetExtGState(*settings);
        // Both are behind the surface's back now.
        g.SetLineWidth(1);
        // Ex2 has set ca to 0.5 already, but the surface no longer relies on what it knew. It
        // writes the operator again and finds Ex0 for it instead of adding a fourth dictionary.
        g.SetOpacity(0.5, -1);
    });
    EXPECT_EQ(content, "/Ex0 gs\nq\n/Ex1 gs\nQ\n1 w\n/Ex2 gs\n1 w\n/Ex0 gs\n");
    IDictionary* settings = GetOwner().GetDictionary("Resources")->GetDictionary("ExtGState");
    EXPECT_EQ(settings->GetCount(), 3u);
    EXPECT_EQ(settings->GetDictionary("Ex0")->GetNumber("ca", 0), 0.5);
    EXPECT_FALSE(settings->GetDictionary("Ex0")->GetRaw("CA"));
    EXPECT_EQ(settings->GetDictionary("Ex1")->GetNumber("ca", 0), 1);
    EXPECT_EQ(settings->GetDictionary("Ex1")->Get("SMask"), mask);
}

TEST_F(PDFGraphics, Text)
{
    EXPECT_EQ(
        Draw([](CPDFGraphics& g) {
            EXPECT_TRUE(g.BeginText());
            // Text objects do not nest, so the second call reports false and writes no BT.
            EXPECT_FALSE(g.BeginText());
            g.SetTextMatrix({});
            g.MoveText(10, 20, true);
            // With true the position is absolute and is written as the step from the last line
            // start: 15 20 after 10 20 gives 5 0. The same position again gives nothing.
            g.MoveText(15, 20, true);
            g.MoveText(15, 20, true);
            g.SetLeading(5);
            g.NextLine();
            // T* with a leading of 5 took the line start from 15 20 to 15 15, hence the step of
            // -15 -15.
            g.MoveText(0, 0, true);
            g.SetTextMatrix({});
            g.ShowText("a");
            // The text has moved on.
            g.SetTextMatrix({});
            g.ShowTextAdjusted(std::array{TextItem{"b", 0}});
            // Without an adjustment a single item shrinks to Tj; the flag keeps the TJ array.
            g.ShowTextAdjusted(std::array{TextItem{"b", 0}}, true);
            // q is not allowed inside a text object, so the surface closes the text with ET first.
            g.SaveState();
        }),
        "BT\n10 20 Td\n5 0 Td\n5 TL\nT*\n-15 -15 Td\n1 0 0 1 0 0 Tm\n(a)Tj\n1 0 0 1 0 0 Tm\n(b)Tj\n[(b)]TJ\nET\nq\n");
}

TEST_F(PDFGraphics, PatternsInColor)
{
    IObject* pattern = Make().MakeStream(CreateMemoryStream());
    IArray* space = Make().MakeArray();
    space->Add(Make().MakeName("Pattern"));
    space->Add(Make().MakeName("DeviceGray"));
    EXPECT_EQ(Draw([&](CPDFGraphics& g) {
                  g.SetPattern(*pattern, true);
                  // An uncoloured pattern takes its colour from the space beneath it, so .5 goes
                  // before the name. The array needs a resource, Cs0, while the pattern keeps the
                  // name P0 from the stroke.
                  g.SetColor({ColorKind::Gray, {0.5}}, false, space, pattern);
              }),
              "/Pattern CS\n/P0 SCN\n/Cs0 cs\n.5/P0 scn\n");
}

TEST(ContentResources, AdditionsStayOffOtherPages)
{
    // Both pages refer to the one resource dictionary, object 5, and their parent has fonts of its
    // own. Whatever is added for one page must therefore go into a copy.
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/Resources<</Font<</F0 6 0 R/F1 6 0 R>>>>>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources 5 0 R>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Resources 5 0 R>>",
         "<</ColorSpace<</Cs0/DeviceRGB>>/Font<</F2<</Type/Font/BaseFont/B>>>>>>", "<</Type/Font/BaseFont/A>>"}));
    CObjectStorage& storage = document->GetDOMService().GetObjectStorage();
    const ISmartPtr<IPagesEx> pages = document->GetPages();
    CContentResources first(pages->GetPage(0)->GetDictionary()), second(pages->GetPage(1)->GetDictionary());
    IObject* shared_font = first.Lookup(Resource::Font, "F2");
    ASSERT_TRUE(first.Lookup(Resource::Font, "F1"));
    // Looking things up must not make that copy yet.
    EXPECT_FALSE(document->GetProperties().IsModified());

    IDictionary* stamp = storage.MakeDictionary();
    // Names that the page has from its ancestors go on meaning the same.
    EXPECT_EQ(first.AddResource(Resource::Font, stamp), "F3");
    // An object that is already there keeps its name and gets no second entry.
    EXPECT_EQ(first.AddResource(Resource::Font, stamp), "F3");
    EXPECT_TRUE(document->GetProperties().IsModified());
    EXPECT_FALSE(second.Lookup(Resource::Font, "F3"));
    EXPECT_EQ(first.Lookup(Resource::Font, "F2"), shared_font);
    EXPECT_EQ(second.Lookup(Resource::Font, "F2"), shared_font);
    EXPECT_EQ(second.AddResource(Resource::Font, stamp), "F3");
    EXPECT_TRUE(first.RemoveResource(Resource::Font, "F2"));
    EXPECT_FALSE(first.Lookup(Resource::Font, "F2"));

    const ISmartPtr<CDoc> reloaded = Tools::Reopen(*document);
    // Reads the second page, whose Cs0 and F2 must have survived both the copying and the removal
    // on the first page.
    CContentResources read(reloaded->GetPages()->GetPage(1)->GetDictionary());
    EXPECT_EQ(As<IName>(read.Lookup(Resource::ColorSpace, "Cs0"))->GetName(), "DeviceRGB");
    EXPECT_EQ(As<IDictionary>(read.Lookup(Resource::Font, "F2"))->GetNameValue("BaseFont"), "B");
    EXPECT_TRUE(read.Lookup(Resource::Font, "F3"));
}

TEST(ContentResources, BlendingIsFoundInForms)
{
    CDom dom;
    CObjectStorage& storage = dom.GetObjectStorage();
    IStreamObject* inner = storage.MakeStream(CreateMemoryStream());
    IStreamObject* outer = storage.MakeStream(CreateMemoryStream());
    IDictionary* page = storage.MakeDictionary();
    CContentResources(*page).AddResource(Resource::XObject, outer);
    CContentResources(*outer).AddResource(Resource::XObject, inner);
    // Closes a circle, outer to inner to outer, so the search has to remember where it has been or
    // it would never end.
    CContentResources(*inner).AddResource(Resource::XObject, outer);
    IDictionary* settings = storage.MakeDictionary();
    CContentResources(*inner).AddResource(Resource::ExtGState, settings);
    // Normal is the mode that blends nothing, so finding a BM entry is not enough.
    settings->Set("BM", storage.MakeName("Normal"));
    EXPECT_FALSE(CContentResources(*page).UsesBlending());
    settings->Set("BM", storage.MakeName("Multiply"));
    EXPECT_TRUE(CContentResources(*page).UsesBlending());
}

TEST_F(PDFGraphics, Pictures)
{
    const auto make = [](std::uint32_t side, Graphics::PixelFormat format) {
        const auto bitmap = Graphics::CStreamBitmap::Create(side, side, format);
        for (std::uint32_t row = 0; row < side; ++row) {
            std::fill_n(bitmap->GetRow(row), Graphics::GetStride(side, format), std::uint8_t('x'));
            bitmap->CommitRow(row);
        }
        return bitmap;
    };
    const auto small = make(2, Graphics::PixelGrey8), colored = make(2, Graphics::PixelRGB24);
    IStreamObject* image = nullptr;
    EXPECT_EQ(Draw([&](CPDFGraphics& g) {
                  // Two by two grey pixels are 4 bytes. A limit of 4 lets them go inline and no
                  // object comes back; a limit of 3 makes an image object.
                  EXPECT_FALSE(g.DrawImage(*small, nullptr, false, 4));
                  image = g.DrawImage(*small, nullptr, false, 3);
              }),
              "BI/BPC 8/CS/G/H 2/W 2 ID\nxxxx\nEI\n/I0 Do\n");
    EXPECT_EQ(Tools::ReadAll(*image->GetDecodedData()), "xxxx");
    // A coloured bitmap serves as its own mask and has to be stored as grey, one byte for each of
    // the 4 pixels.
    Draw([&](CPDFGraphics& g) { image = g.DrawImage(*colored, colored.Get(), false, 4); });
    ASSERT_TRUE(image && image->GetStream("SMask"));
    EXPECT_EQ(Tools::ReadAll(*image->GetStream("SMask")->GetDecodedData()), "xxxx");
}
