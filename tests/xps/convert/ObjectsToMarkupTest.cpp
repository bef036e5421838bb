#include "xps/TestPackages.h"

#include "codecs/images/ColorProfile.h"
#include "codecs/images/ImageFiles.h"
#include "content/ContentTools.h"
#include "xps/convert/RCtoXPS.h"

#include <fstream>
#include <functional>

using namespace QV;
using namespace QV::XPS;

/// Names of all parts.
static std::set<std::string> ListParts(CPackage& package)
{
    std::set<std::string> names;
    package.GetOPCPackage().EnumParts([&](const std::string& name) { return names.insert(name).second || true; });
    return names;
}

TEST(ObjectsToXPS, PagesShowTheObjectsAndKeepTheirLinks)
{
    using namespace Content;
    const ISmartPtr<CPackage> package = MakePackage(
        {"<Path Name='place' Data='M0,0 H9 V9 H0 Z' Fill='#FF0000' FixedPage.NavigateUri='http://a.org/'/>"}, {},
        {"place"});
    CRCHolder holder;
    const ISmartPtr<CRichContent> content = holder.CreateRichContent(100, 100, ContentOption::XPS);
    auto& group = Tools::Add<CRichGroup>(content->GetObjects());
    Tools::AddBox(group.GetChildren(), {20, 10, 30, 20});
    group.SetMatrix({1, 0, 0, 1, 10, 0});
    auto& text = Tools::Add<CRichText>(content->GetObjects());
    text.SetMatrix({1, 0, 0, 1, 10, 70});
    text.InsertText(0, u"Hello", nullptr);
    auto& raster = Tools::Add<CRichRaster>(content->GetObjects());
    raster.SetBitmap(Tools::MakePicture(10, 10));
    raster.SetMatrix({1, 0, 0, 1, 80, 80});

    const ISmartPtr<CPage> page = package->GetDocuments().GetOwnDocument(0)->GetOwnPage(0);
    WriteObjects(*content, *page);
    const std::set<std::string> parts = ListParts(*package);
    // Another edit brings no new fonts and pictures.
    WriteObjects(*content, *page);
    EXPECT_EQ(ListParts(*package), parts);

    const StreamPtr saved = CreateMemoryStream();
    package->Save(saved);
    saved->Rewind();
    const ISmartPtr<CPackage> again = Load(saved);
    const ISmartPtr<CDocument> document = again->GetDocuments().GetOwnDocument(0);
    const ISmartPtr<CPage> written = document->GetOwnPage(0);
    const auto picture = written->CreateBitmapOnWhite(nullptr, 0);
    const auto look = [&](std::uint32_t x, std::uint32_t y) {
        std::uint8_t pixel[4];
        picture->ReadBGRA(x, y, 1, 1, pixel);
        return int(pixel[0]);
    };
    EXPECT_EQ(look(4, 4), 255);
    EXPECT_EQ(look(35, 15), 0);
    EXPECT_EQ(look(25, 15), 255);
    EXPECT_NEAR(look(85, 85), 128, 2);
    EXPECT_EQ(look(75, 85), 255);
    EXPECT_NE(written->GetText(0).find(u"Hello"), std::u16string::npos);
    EXPECT_TRUE(written->GetXmlPart()->GetXmlDocument()->GetRoot()->FindChild(u"Canvas"));
    ASSERT_EQ(written->GetLinks().GetCount(), 1u);
    EXPECT_EQ(written->GetLinks().GetLink(0)->GetExternalUri(), u"http://a.org/");
    EXPECT_EQ(document->GetNames().GetTargetPage(u"place"), 0u);
}

TEST(ObjectsToXPS, WhatMarkupHasWordsForStaysWhenPagesAreWrittenAgainAndAgain)
{
    CPackageWriter writer;
    std::ifstream font("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    writer.AddPart("a.ttf", "application/vnd.ms-opentype", std::string(std::istreambuf_iterator<char>(font), {}));
    const float space[] = {0.95f, 1, 1.09f, 2, 2, 2, 0.6f, 0.3f, 0, 0.2f, 0.6f, 0.1f, 0.15f, 0.1f, 0.8f};
    writer.AddPart("own.icc", std::string(ContentType::Profile),
                   Encoders::CColorProfile::CreateCalibrated(space)->WriteVersion2());
    const ISmartPtr<CPackage> package = Load(writer.Write(
        {"<Glyphs FontUri='/a.ttf' Fill='#FF0000' FontRenderingEmSize='12' OriginX='5' OriginY='20' "
         "StyleSimulations='BoldSimulation' UnicodeString='bold'/>"
         // Clear letters, over drawn ones that no font has.
         "<Glyphs FontUri='/a.ttf' Fill='#00000000' FontRenderingEmSize='12' OriginX='60' OriginY='20' "
         "UnicodeString='seen' Indices='0;0;0;0'/>"
         "<Path Data='M0,30 H40 V40 H0 Z' Fill='ContextColor /own.icc 1,0.25,0.5,0.75'/>"
         "<Path Data='M0,50 H100 V60 H0 Z'><Path.Fill><VisualBrush ViewboxUnits='Absolute' ViewportUnits='Absolute' "
         "Viewbox='0,0,9,9' Viewport='0,0,9,9' TileMode='Tile'><VisualBrush.Visual><Path Data='M0,0 H5 V5 Z' "
         "Fill='#0000FF'/></VisualBrush.Visual></VisualBrush></Path.Fill></Path>"
         "<Path Data='M0,70 H100 V99 H0 Z'><Path.Fill><LinearGradientBrush MappingMode='Absolute' StartPoint='0,0' "
         "EndPoint='90,0'><LinearGradientBrush.GradientStops><GradientStop Offset='0' Color='#FF0000'/><GradientStop "
         "Offset='0.3' Color='#00FF00'/><GradientStop Offset='0.3' Color='#0000FF'/><GradientStop Offset='1' "
         "Color='#FFFFFF'/></LinearGradientBrush.GradientStops></LinearGradientBrush></Path.Fill></Path>"}));
    std::string markup[3];
    std::set<std::string> parts[3];
    for (int round = 0; round < 3; ++round) {
        const ISmartPtr<CPage> page = GetPage(*package, 0);
        {
            const ISmartPtr<Content::IRichContentEx> content = page->GetRichContent();
            auto& first = QueryInterface<Content::IRichContent>(content.Get())->GetObjects().GetItem(0);
            first.SetOpacity(first.GetOpacity());
        }
        const StreamPtr saved = CreateMemoryStream();
        package->Save(saved);
        saved->Rewind();
        package->Load(saved);
        for (const char* part : {"D/Pages/1.fpage", "Resources/qv.dict"})
            markup[round] += ReadWholeStream(*package->ReadPart(part)->ReadData());
        parts[round] = ListParts(*package);
    }
    EXPECT_EQ(markup[1], markup[2]);
    EXPECT_EQ(parts[0], parts[2]);
    const auto count = [&](std::string_view text) {
        std::size_t found = 0;
        for (std::size_t at = markup[2].find(text); at != std::string::npos; at = markup[2].find(text, at + 1)) ++found;
        return found;
    };
    EXPECT_EQ(count("BoldSimulation"), 1u);
    EXPECT_EQ(count("\"seen\""), 1u);
    EXPECT_EQ(count("own.icc 1,0.25,0.5,0.75"), 1u);
    EXPECT_EQ(count("<VisualBrush "), 1u);
    EXPECT_EQ(count("<GradientStop "), 4u);
}

// Whoever takes something from a page, or a page from a document, doesn't want others to find it in the package.
TEST(ObjectsToXPS, WhatWasDeletedLeavesThePackage)
{
    const StreamPtr pixels = CreateMemoryStream();
    Tools::MakePicture(4, 4)->SaveToStream(pixels, Graphics::ImageContainer::PNG, 0);
    const std::string picture = ReadWholeStream(*pixels);
    const auto paint = [](const std::string& name) {
        return "<Path Data='M0,0 H50 V50 H0 Z'><Path.Fill><ImageBrush ImageSource='" + name +
               "' Viewbox='0,0,4,4' Viewport='0,0,50,50' ViewboxUnits='Absolute' ViewportUnits='Absolute'/>"
               "</Path.Fill></Path>";
    };
    CPackageWriter writer;
    for (const char* name : {"a/1.png", "b/1.png", "a/b c.png", "b/both.png", "b/gone.png", "b/unused.png"})
        writer.AddPart(name, "image/png", picture);
    writer.AddPart("a/x.dict", std::string(ContentType::Dictionary),
                   "<ResourceDictionary xmlns='http://schemas.microsoft.com/xps/2005/06' "
                   "xmlns:x='http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key'>"
                   "<ImageBrush x:Key='k' ImageSource='../b/both.png' Viewbox='0,0,4,4' Viewport='0,0,50,50' "
                   "ViewboxUnits='Absolute' ViewportUnits='Absolute'/></ResourceDictionary>");
    const std::string dictionary =
        "<FixedPage.Resources><ResourceDictionary Source='/a/x.dict'/></FixedPage.Resources>";
    const std::string tiles =
        "<Path Data='M0,0 H99 V99 H0 Z'><Path.Fill><VisualBrush ViewboxUnits='Absolute' ViewportUnits='Absolute' "
        "Viewbox='0,0,50,50' Viewport='0,0,9,9' TileMode='Tile'><VisualBrush.Visual>" +
        paint("/a/1.png") + "</VisualBrush.Visual></VisualBrush></Path.Fill></Path>";
    const ISmartPtr<CPackage> package =
        Load(writer.Write({tiles + paint("../../a/b%20c.png") + paint("/b/both.png"),
                           dictionary + paint("/b/1.png") + "<Path Data='M0,0 H9 V9 Z' Fill='{StaticResource k}'/>",
                           paint("/b/gone.png") + paint("/a/b%20c.png")}));
    const auto save = [&] {
        const StreamPtr saved = CreateMemoryStream();
        package->Save(saved);
        saved->Rewind();
        package->Load(saved);
        std::string names;
        for (const std::string& name : ListParts(*package))
            if (name.ends_with(".png") || name.ends_with(".dict")) names += name + " ";
        return names;
    };
    EXPECT_EQ(save(), "a/1.png a/b c.png a/x.dict b/1.png b/both.png b/gone.png b/unused.png ");
    const auto edit = [&](const std::function<void(Content::IRichCollection&)>& change) {
        const ISmartPtr<Content::IRichContentEx> content = GetPage(*package, 0)->GetRichContent();
        change(QueryInterface<Content::IRichContent>(content.Get())->GetObjects());
    };
    // Tiles move into a dictionary, and go from there, too.
    edit([](auto& objects) { objects.GetItem(0).SetOpacity(1); });
    EXPECT_NE(save().find("Resources/qv.dict"), std::string::npos);
    edit([](auto& objects) {
        while (objects.GetCount()) objects.Remove(0);
    });
    EXPECT_EQ(save(), "a/b c.png a/x.dict b/1.png b/both.png b/gone.png b/unused.png ");
    package->GetDocumentSequence().GetDocument(0)->RemovePage(2);
    EXPECT_EQ(save(), "a/x.dict b/1.png b/both.png b/unused.png ");
    package->GetDocumentSequence().GetDocument(0)->RemovePage(1);
    EXPECT_EQ(save(), "b/unused.png ");
}

// Drawn anew, they would be larger and less sharp.
TEST(ObjectsToXPS, PicturesGoOnBeingMasks)
{
    const auto samples = Graphics::CStreamBitmap::Create(16, 16, Graphics::PixelGrey8);
    for (std::uint32_t row = 0; row < 16; ++row) {
        std::fill_n(samples->GetRow(row), 16, std::uint8_t(row * 17));
        samples->CommitRow(row);
    }
    samples->SetResolution(96);
    const StreamPtr file = CreateMemoryStream();
    Graphics::EncodeAlphaMask(*samples, file);
    CPackageWriter writer;
    writer.AddPart("mask.png", "image/png", ReadWholeStream(*file));
    const auto brush = [](const std::string& property) {
        return "<" + property +
               "><ImageBrush ImageSource='/mask.png' Viewbox='0,0,16,16' Viewport='10,10,80,80' "
               "ViewboxUnits='Absolute' ViewportUnits='Absolute'/></" +
               property + ">";
    };
    const ISmartPtr<CPackage> package =
        Load(writer.Write({"<Path Data='M10,10 H60 V90 H10 Z' Fill='#FF0000'>" + brush("Path.OpacityMask") +
                           "</Path><Canvas>" + brush("Canvas.OpacityMask") +
                           "<Path Data='M60,10 H70 V90 H60 Z' Fill='#0000FF'/><Path "
                           "Data='M70,10 H90 V90 H70 Z' Fill='#00FF00'/></Canvas>"}));
    const auto draw = [&] {
        std::vector<std::uint8_t> pixels(100 * 100 * 4);
        GetPage(*package, 0)->CreateBitmapOnWhite(nullptr, 0)->ReadBGRA(0, 0, 100, 100, pixels);
        return pixels;
    };
    const std::vector<std::uint8_t> wanted = draw();
    const std::set<std::string> parts = ListParts(*package);
    for (int round = 0; round < 2; ++round) {
        {
            const ISmartPtr<Content::IRichContentEx> content = GetPage(*package, 0)->GetRichContent();
            auto& first = QueryInterface<Content::IRichContent>(content.Get())->GetObjects().GetItem(0);
            first.SetOpacity(first.GetOpacity());
        }
        const StreamPtr saved = CreateMemoryStream();
        package->Save(saved);
        saved->Rewind();
        package->Load(saved);
        std::set<std::string> left = ListParts(*package);
        std::erase_if(left, [](const std::string& name) { return name.ends_with(".rels"); });
        for (const std::string& name : left) EXPECT_TRUE(parts.contains(name)) << name;
        const std::vector<std::uint8_t> shown = draw();
        int most = 0;
        for (std::size_t index = 0; index < shown.size(); ++index)
            most = std::max(most, std::abs(wanted[index] - shown[index]));
        EXPECT_LE(most, 2);
    }
}
