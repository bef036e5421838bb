#include "xps/TestPackages.h"

#include "content/Objects.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/links/Destination.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/transform/combining/ConvertFlags.h"

#include <fstream>

using namespace QV;
using namespace QV::XPS;

namespace {

/// The package as a PDF file that was saved and opened again.
ISmartPtr<PDF::CDoc> Convert(CPackage& package, const ISmartPtr<PDF::CDoc>& target = PDF::CDoc::Create())
{
    using namespace PDF::ConvertFlag;
    const ISmartPtr<ICombiner> combiner =
        package.CreateViewable()->CreateCombinerToPDF(*target, NamedPlaces | Outline | Links);
    combiner->AddPages(target->GetPages()->GetCount(), 0, nullptr);
    combiner->Finish();
    const StreamPtr saved = CreateMemoryStream();
    target->SaveToStream(saved);
    return Tools::LoadPDF(saved);
}

std::string MakeBox(const std::string& fill)
{
    return "<Path Data='M0,0 H100 V100 H0 Z'><Path.Fill>" + fill + "</Path.Fill></Path>";
}

std::string MakeVisual(const std::string& attributes)
{
    return "<VisualBrush ViewboxUnits='Absolute' ViewportUnits='Absolute' Viewbox='0,0,20,10' " + attributes +
           "><VisualBrush.Visual><Canvas><Path Data='M0,0 H20 V10 H0 Z' Fill='#FF0000'/>"
           "<Path Data='M0,0 H10 V10 H0 Z' Fill='#0000FF'/></Canvas></VisualBrush.Visual></VisualBrush>";
}

std::string MakeLinear(const std::string& attributes)
{
    return "<LinearGradientBrush MappingMode='Absolute' StartPoint='20,0' EndPoint='50,0' " + attributes +
           "><LinearGradientBrush.GradientStops><GradientStop Offset='0' Color='#FF0000'/><GradientStop Offset='1' "
           "Color='#000000FF'/></LinearGradientBrush.GradientStops></LinearGradientBrush>";
}

constexpr std::uint32_t PageSide = 100;

std::vector<std::uint8_t> ReadPixels(const ISmartPtr<Graphics::IBitmapDataEx>& picture)
{
    std::vector<std::uint8_t> pixels(PageSide * PageSide * 4);
    picture->ReadBGRA(0, 0, PageSide, PageSide, pixels);
    return pixels;
}

std::vector<std::uint8_t> Draw(PDF::IPageEx& page)
{
    const qv_matrix matrix = page.GetDisplayMatrix(1, 0, 0, 0, 96);
    return ReadPixels(QueryInterface<Graphics::IBitmapDataEx>(page.RenderToBitmap({}, &matrix, 0, 0)));
}

/// Edges may be smoothed in another way.
void ExpectSame(const std::vector<std::uint8_t>& left, const std::vector<std::uint8_t>& right, const std::string& what)
{
    std::size_t different = 0;
    for (std::size_t index = 0; index < left.size(); ++index) different += std::abs(left[index] - right[index]) > 24;
    EXPECT_LT(different, left.size() / 50) << what;
}

/// What the page shows as objects, written into a PDF document.
std::vector<std::uint8_t> DrawWrittenObjects(Content::IRichContentEx& objects)
{
    const ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
    const ISmartPtr<PDF::IPageEx> page = document->GetPages()->AddPage();
    page->SetMediaBox({0, 0, 75, 75});
    PDF::IDictionary& entries = page->GetDictionary();
    const auto graphics = MakeRef<PDF::Content::CPDFGraphics>(entries);
    Content::WriteRichContent(objects, *graphics, page->GetDisplayMatrix(1, 0, 0, 0, 96).GetInverse(), false);
    PDF::IStreamObject* data = PDF::WriteStreamData(entries.GetOwner(), graphics->GetContentData());
    entries.Set("Contents", entries.GetFactory().MakeReference(data));
    return Draw(*page);
}

} // namespace

TEST(XPSToPDF, PagesLookTheSame)
{
    const std::string cases[] = {
        "<Path Data='F1 M10,10 H50 V50 H10 Z M20,20 H40 V40 H20 Z' Fill='#80FF0000' Stroke='#0000FF' "
        "StrokeThickness='6' StrokeDashArray='2 0 1 2' StrokeDashOffset='1' Opacity='0.5'/>",
        "<Canvas RenderTransform='0.8,0.3,-0.2,0.9,30,5' Opacity='0.5' Clip='M0,0 H60 V60 Z'>" +
            MakeBox(MakeVisual("Viewport='10,10,20,10' TileMode='FlipXY' Transform='1,0.2,0,1,5,0'")) + "</Canvas>",
        MakeBox(MakeVisual("Viewport='10,10,70,40' Opacity='0.5'")),
        MakeBox(MakeLinear("")),
        MakeBox(MakeLinear("ColorInterpolationMode='ScRgbLinearInterpolation'")),
        MakeBox(MakeLinear("SpreadMethod='Repeat' Opacity='0.5'")),
        MakeBox(MakeLinear("SpreadMethod='Reflect' Transform='1,0,0.5,1,0,0'")),
        MakeBox("<RadialGradientBrush MappingMode='Absolute' Center='50,50' GradientOrigin='45,50' RadiusX='20' "
                "RadiusY='10' SpreadMethod='Reflect'><RadialGradientBrush.GradientStops><GradientStop Offset='0' "
                "Color='#FFFF00'/><GradientStop Offset='1' Color='#008000'/></RadialGradientBrush.GradientStops>"
                "</RadialGradientBrush>"),
        // It begins outside of its circles.
        MakeBox("<RadialGradientBrush MappingMode='Absolute' Center='40,50' GradientOrigin='20,50' RadiusX='15' "
                "RadiusY='15' SpreadMethod='Repeat'><RadialGradientBrush.GradientStops><GradientStop Offset='0' "
                "Color='#FFFF00'/><GradientStop Offset='1' Color='#008000'/></RadialGradientBrush.GradientStops>"
                "</RadialGradientBrush>"),
        // A mask within a mask, both in moved canvases.
        "<Canvas RenderTransform='1,0,0,1,10,0'><Canvas.OpacityMask>" + MakeLinear("") +
            "</Canvas.OpacityMask><Path Data='M0,0 H80 V80 H0 Z' Fill='#000000'><Path.OpacityMask>" +
            MakeVisual("Viewport='0,10,60,30'") + "</Path.OpacityMask></Path></Canvas>",
        // More than opaque is opaque.
        "<Canvas Opacity='0.5' OpacityMask='sc#2,0,0,0'><Path Data='M0,0 H80 V80 H0 Z' Fill='#FF0000' "
        "OpacityMask='sc#2,0,0,0'/></Canvas>",
    };
    for (const std::string& markup : cases) {
        const ISmartPtr<CPackage> package = MakePackage({markup});
        const ISmartPtr<PDF::CDoc> document = Convert(*package);
        const ISmartPtr<PDF::IPageEx> converted = document->GetPages()->GetPage(0);
        EXPECT_NEAR(converted->GetWidth(), 75, 1e-3);
        const ISmartPtr<CPage> page = GetPage(*package, 0);
        const std::vector<std::uint8_t> wanted = ReadPixels(page->CreateBitmapOnWhite(nullptr, 0));
        ExpectSame(Draw(*converted), wanted, "Straight: " + markup);

        const ISmartPtr<Content::IRichContentEx> content = page->GetRichContent();
        ExpectSame(DrawWrittenObjects(*content), wanted, "Objects: " + markup);
        // Edited pages are drawn from their objects.
        Content::IRichObject& first = QueryInterface<Content::IRichContent>(content.Get())->GetObjects().GetItem(0);
        first.SetOpacity(first.GetOpacity());
        ASSERT_TRUE(content->IsModified());
        ExpectSame(ReadPixels(page->CreateBitmapOnWhite(nullptr, 0)), wanted, "Drawn objects: " + markup);
    }
}

TEST(XPSToPDF, LettersStandWhereTheyStood)
{
    const std::string start = "<Glyphs FontUri='/a.ttf' Fill='#000000' OriginX='5' FontRenderingEmSize='";
    std::ifstream font("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    CPackageWriter writer;
    writer.AddPart("a.ttf", "application/vnd.ms-opentype", std::string(std::istreambuf_iterator<char>(font), {}));
    const ISmartPtr<CPackage> package = Load(writer.Write(
        {start + "12' OriginY='20' UnicodeString='wide' Indices=',150;,150'/>" + start +
         "12' OriginY='40' UnicodeString='office' Indices=';(3:1)100'/><Canvas RenderTransform='20,0,0,20,0,0'>" +
         start + "0.5' OriginY='3' UnicodeString='small'/></Canvas>"}));
    const ISmartPtr<PDF::CDoc> document = Convert(*package);
    EXPECT_EQ(document->GetPages()->GetPage(0)->GetText(0), GetPage(*package, 0)->GetText(0));
}

TEST(XPSToPDF, LinksAndOutlineLeadWhereTheyLed)
{
    const auto make = [] {
        return MakePackage(
            {"<Path Data='M10,10 H50 V30 H10 Z' Fill='#FF0000' FixedPage.NavigateUri='../Doc.fdoc#place'/>"
             "<Path Data='M10,40 H50 V60 H10 Z' Fill='#FF0000' FixedPage.NavigateUri='http://a.org/'/>"
             "<Path Data='M10,70 H50 V90 H10 Z' Fill='#FF0000' FixedPage.NavigateUri='../Doc.fdoc#gone'/>",
             "<Path Name='place' Data='M20,40 H50 V60 H10 Z' Fill='#FF0000'/>"},
            "<OutlineEntry OutlineLevel='1' Description='Chapter' OutlineTarget='../Doc.fdoc#place'/>", {"", "place"});
    };
    // The second package has the same names for its own places.
    const ISmartPtr<PDF::CDoc> document = Convert(*make(), Convert(*make()));
    PDF::CDocProps& properties = document->GetDOMService().GetDocProps();
    ASSERT_EQ(properties.GetPageList().size(), 4u);
    for (const std::uint32_t first : {0u, 2u}) {
        const PDF::IArray* links = properties.GetPageList()[first]->GetArray("Annots");
        ASSERT_TRUE(links);
        ASSERT_EQ(links->GetCount(), 2u);
        const auto place = PDF::FindDestination(properties, links->GetDictionary(0)->Get("Dest"));
        ASSERT_TRUE(place);
        EXPECT_EQ(place->page, std::int32_t(first) + 1);
        EXPECT_EQ(place->top, 45);
        EXPECT_EQ(links->GetDictionary(1)->GetDictionary("A")->GetString("URI")->GetBytes(), "http://a.org/");
    }
    EXPECT_EQ(document->GetOutlines()->GetFirstChild()->GetTitle(), u"Chapter");
}

TEST(XPSToPDF, LinksAndBookmarksLeadIntoOtherDocumentsOfThePackage)
{
    const ISmartPtr<PDF::CDoc> document = Convert(*MakeLinkedDocuments());
    PDF::CDocProps& properties = document->GetDOMService().GetDocProps();
    ASSERT_EQ(properties.GetPageList().size(), 4u);
    const PDF::IArray* links = properties.GetPageList()[0]->GetArray("Annots");
    const auto bookmark = document->GetOutlines()->GetFirstChild();
    ASSERT_TRUE(links && bookmark);
    for (PDF::IDictionary* item :
         {links->GetDictionary(0), properties.GetCatalog().GetDictionary("Outlines")->GetDictionary("First")}) {
        const auto place = PDF::FindDestination(properties, item->Get("Dest"));
        ASSERT_TRUE(place);
        EXPECT_EQ(place->page, 3);
        EXPECT_EQ(place->top, 60);
    }
}

TEST(XPSToPDF, PackagesTellOfVisualsThatAreLeftOut)
{
    for (const int levels : {2, 9}) {
        std::string nested = "<Path Data='M0,0 H9 V9 H0 Z' Fill='#FF0000'/>";
        for (int level = 0; level < levels; ++level)
            nested = MakeBox("<VisualBrush ViewboxUnits='Absolute' ViewportUnits='Absolute' Viewbox='0,0,100,100' "
                             "Viewport='0,0,100,100'><VisualBrush.Visual>" +
                             nested + "</VisualBrush.Visual></VisualBrush>");
        const auto package = MakePackage({nested});
        Convert(*package);
        EXPECT_EQ(package->IsAbridged(), levels == 9);
    }
}

TEST(XPSToPDF, DamagedPagesAndPagesLeftOutTakeNothingAlong)
{
    const std::string link = "<Path Data='M10,10 H50 V30 H10 Z' Fill='#FF0000' FixedPage.NavigateUri='../Doc.fdoc#";
    // The second page ends in the middle.
    const ISmartPtr<CPackage> package = MakePackage(
        {link + "place'/>", "<Path", link + "last'/><Path Name='last' Data='M20,40 H50 V60 H10 Z' Fill='#FF0000'/>"},
        "<OutlineEntry OutlineLevel='1' Description='Begins earlier' OutlineTarget='../Doc.fdoc#place'/>"
        "<OutlineEntry OutlineLevel='2' OutlineTarget='../Doc.fdoc#last'/>"
        "<OutlineEntry OutlineLevel='3' Description='Last' OutlineTarget='../Doc.fdoc#last'/>"
        "<OutlineEntry OutlineLevel='1' Description='Gone' OutlineTarget='../Doc.fdoc#gone'/>",
        {"", "place", "last"});
    const ISmartPtr<PDF::CDoc> whole = Convert(*package);
    EXPECT_EQ(whole->GetPages()->GetCount(), 3u);
    EXPECT_EQ(whole->GetPages()->GetPage(2)->GetDictionary().GetArray("Annots")->GetCount(), 1u);

    const ISmartPtr<PDF::CDoc> part = PDF::CDoc::Create();
    const ISmartPtr<ICombiner> combiner =
        package->CreateViewable()->CreateCombinerToPDF(*part, PDF::ConvertFlag::Outline);
    combiner->AddPage(2, 0, 0);
    combiner->Finish();
    const auto chapter = part->GetOutlines()->GetFirstChild();
    ASSERT_TRUE(chapter);
    EXPECT_EQ(chapter->GetTitle(), u"Begins earlier");
    EXPECT_FALSE(chapter->GetDest());
    ASSERT_TRUE(chapter->GetFirstChild());
    EXPECT_TRUE(chapter->GetFirstChild()->GetDest());
    EXPECT_EQ(chapter->GetFirstChild()->GetTitle(), u"Last");
    EXPECT_FALSE(part->GetOutlines()->GetNextChild(chapter.Get()));
}
