#include "xps/TestPackages.h"

#include "content/ContentTools.h"
#include "content/Objects.h"
#include "content/RichContent.h"
#include "fonts/programs/TrueTypeFont.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/XPSPages.h"
#include "pdf/core/Doc.h"
#include "xps/Navigation.h"

#include <fstream>

using namespace QV;
using namespace QV::XPS;
using Content::ObjectType;

namespace {

/// Types of objects by their letters, those of groups in brackets.
std::string List(Content::IRichCollection& objects)
{
    std::string types;
    for (std::uint32_t index = 0; index < objects.GetCount(); ++index) {
        Content::IRichObject& object = objects.GetItem(index);
        switch (object.GetType()) {
        case ObjectType::Group:
            types += "(" + List(static_cast<Content::IRichGroup&>(object).GetChildren()) + ")";
            break;
        case ObjectType::Vector: types += "v"; break;
        case ObjectType::Raster: types += "r"; break;
        case ObjectType::Text: types += "t"; break;
        case ObjectType::Composite: types += "c"; break;
        case ObjectType::Point: types += "?"; break;
        }
    }
    return types;
}

ISmartPtr<Content::IRichContent> GetContent(CPage& page)
{
    return QueryInterface<Content::IRichContent>(page.GetRichContent());
}

std::string ReadFont()
{
    std::ifstream font("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(font), {});
}

} // namespace

TEST(XPSPageObjects, CanvasesAreGroupsOnlyWhereTheyHaveTo)
{
    const std::string path = "<Path Data='M0,0 H10 V10 Z' Fill='#FF0000'/>",
                      moved = "<Path RenderTransform='1,0,0,1,5,5' Data='M0,0 H10 V10 Z' Fill='#FF0000'/>",
                      clip = "<Canvas Clip='M0,0 H9 V9 Z' Opacity='0.5'>", end = "</Canvas>";
    const struct {
        std::string markup, objects;
        double opacity;
    } cases[] = {
        {"<Canvas Opacity='0.5'>" + path + path + end, "(vv)", 0.5},
        {clip + path + end, "v", 0.5},
        {clip + moved + end, "(v)", 0.5},
        {"<Canvas Opacity='0.5'><Canvas Opacity='0.5'>" + moved + end + end, "v", 0.25},
        // As large as the page.
        {"<Canvas Clip='M0,0 H100 V100 H0 Z'>" + moved + end, "v", 1},
        {"<Canvas/>" + path, "v", 1},
        // There for their links and names alone.
        {path + "<Path Data='M0,0 H10 V10 Z' Fill='#00000000' FixedPage.NavigateUri='#1'/><Path Data='M0,0 H10 V10 Z' "
                "Fill='#00FFFFFF' Name='place'/>",
         "v", 1},
        // One outline for the area, another one for the line.
        {"<Path Fill='#FF0000' Stroke='#000000'><Path.Data><PathGeometry><PathFigure StartPoint='0,0' IsClosed='true'>"
         "<PolyLineSegment Points='10,0'/><PolyLineSegment Points='10,10' IsStroked='false'/></PathFigure>"
         "</PathGeometry></Path.Data></Path>",
         "vv", 1},
        // What can't be read is left out, and the rest comes.
        {"<Path Data='M0,0 L1' Fill='#FF0000'/>" + path, "v", 1},
    };
    for (const auto& [markup, objects, opacity] : cases) {
        const ISmartPtr<CPackage> package = MakePackage({markup});
        const ISmartPtr<Content::IRichContent> content = GetContent(*GetPage(*package, 0));
        EXPECT_EQ(List(content->GetObjects()), objects) << markup;
        EXPECT_DOUBLE_EQ(content->GetObjects().GetItem(0).GetOpacity(), opacity) << markup;
        EXPECT_FALSE(content->IsModified());
    }
}

TEST(XPSPageObjects, LettersStandWhereTheyStood)
{
    const std::string start = "<Glyphs FontUri='/a.ttf' Fill='#000000' FontRenderingEmSize='12' ";
    CPackageWriter writer;
    writer.AddPart("a.ttf", "application/vnd.ms-opentype", ReadFont());
    const ISmartPtr<CPackage> package = Load(
        writer.Write({start + "OriginX='5' OriginY='20' UnicodeString='{}wide' Indices=',150;,150'/>" + start +
                      "OriginX='5' OriginY='40' UnicodeString='office' Indices=';(3:1)100'/>" + start +
                      "OriginX='90' OriginY='60' BidiLevel='1' UnicodeString='\xD7\xA9\xD7\x9C\xD7\x95\xD7\x9D'/>" +
                      start + "OriginX='90' OriginY='80' BidiLevel='1' UnicodeString='abc' Indices=',90'/>"}));
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    const ISmartPtr<Content::IRichContent> content = GetContent(*page);
    ASSERT_EQ(List(content->GetObjects()), "tttt");
    const std::u16string texts[] = {u"wide", u"office", u"\u05E9\u05DC\u05D5\u05DD", u"abc"};
    const auto draw = [&] {
        std::vector<std::uint8_t> pixels(400 * 400 * 4);
        const qv_matrix matrix = qv_matrix::Scaling(4, 4);
        page->CreateBitmapOnWhite(&matrix, 0)->ReadBGRA(0, 0, 400, 400, pixels);
        return pixels;
    };
    const std::vector<std::uint8_t> wanted = draw();
    for (std::uint32_t index = 0; index < 4; ++index) {
        auto& text = dynamic_cast<Content::IRichText&>(content->GetObjects().GetItem(index));
        EXPECT_EQ(text.GetText(), texts[index]);
        text.SetOpacity(1);
    }
    ASSERT_TRUE(content->IsModified());
    const std::vector<std::uint8_t> shown = draw();
    std::size_t different = 0;
    for (std::size_t index = 0; index < wanted.size(); ++index)
        different += std::abs(wanted[index] - shown[index]) > 64;
    EXPECT_LT(different, 200u);
}

TEST(XPSPageObjects, TypedLettersShowThoughTheirFontWasCut)
{
    const std::string whole = ReadFont();
    const auto font = MakeRef<CTrueTypeFont>(CreateMemoryStream(whole.data(), whole.size()));
    const StreamPtr cut = CreateMemoryStream();
    font->WriteWithGlyphs(*cut, {font->GetGlyphIndex('a')}, {});
    CPackageWriter writer;
    writer.AddPart("a.ttf", "application/vnd.ms-opentype", Tools::ReadAll(*cut));
    const ISmartPtr<CPackage> package =
        Load(writer.Write({"<Glyphs FontUri='/a.ttf' Fill='#000000' FontRenderingEmSize='30' OriginX='5' OriginY='50' "
                           "UnicodeString='a'/>"}));
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    const auto measure_ink = [&] {
        std::vector<std::uint8_t> pixels(100 * 100 * 4);
        page->CreateBitmapOnWhite(nullptr, 0)->ReadBGRA(0, 0, 100, 100, pixels);
        return std::ranges::count(pixels, 0);
    };
    const auto before = measure_ink();
    const ISmartPtr<Content::IRichContent> content = GetContent(*page);
    dynamic_cast<Content::IRichText&>(content->GetObjects().GetItem(0)).InsertText(1, u" QW", nullptr);
    EXPECT_GT(measure_ink(), 2 * before);
}

TEST(XPSPageObjects, SinglePagesBecomePagesOfPDFDocuments)
{
    CPackageWriter writer;
    writer.AddPart("a.ttf", "application/vnd.ms-opentype", ReadFont());
    const ISmartPtr<CPackage> package =
        Load(writer.Write({"<Glyphs FontUri='/a.ttf' Fill='#000000' FontRenderingEmSize='12' OriginX='5' OriginY='20' "
                           "UnicodeString='words'/>"}));
    const ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
    const ISmartPtr<PDF::IPagesEx> pages = document->GetPages();
    pages->AddPage();
    auto* target = QueryInterface<PDF::IXPSPages>(pages.Get());
    const ISmartPtr<PDF::IPageEx> page = target->InsertXPSPage(*GetPage(*package, 0), 0);
    EXPECT_EQ(pages->GetPageIndex(*page), 0);
    EXPECT_EQ(page->GetMediaBox(), qv_rect(0, 0, 75, 75));
    EXPECT_EQ(page->GetText(0), GetPage(*package, 0)->GetText(0));
    EXPECT_THROW(target->InsertXPSPage(*GetPage(*package, 0), 3), CException);
    EXPECT_EQ(pages->GetCount(), 2u);
}

TEST(XPSPageObjects, EditsComeBackFromTheSavedPackage)
{
    const ISmartPtr<CPackage> package =
        MakePackage({"<Path Data='M0,0 H50 V50 H0 Z' Fill='#FF0000'/><Path Data='M50,50 H90 V90 H50 Z' Fill='#0000FF' "
                     "FixedPage.NavigateUri='http://a.org/'/>"});
    for (int round = 0; round < 2; ++round) {
        const ISmartPtr<CPage> page = GetPage(*package, 0);
        {
            const ISmartPtr<Content::IRichContent> content = GetContent(*page);
            ASSERT_EQ(List(content->GetObjects()), "vv");
            content->GetObjects().GetItem(0).Transform(qv_matrix::Translation(5, 0));
            EXPECT_TRUE(package->IsModified());
        }
        const StreamPtr saved = CreateMemoryStream();
        package->Save(saved);
        saved->Rewind();
        package->Load(saved);
    }
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    std::vector<std::uint8_t> pixels(100 * 100 * 4);
    page->CreateBitmapOnWhite(nullptr, 0)->ReadBGRA(0, 0, 100, 100, pixels);
    const auto get_blue = [&](std::size_t x, std::size_t y) { return int(pixels[(y * 100 + x) * 4]); };
    EXPECT_EQ(get_blue(8, 20), 255);
    EXPECT_EQ(get_blue(12, 20), 0);
    EXPECT_EQ(get_blue(58, 20), 0);
    ASSERT_EQ(page->GetLinks().GetCount(), 1u);
    EXPECT_EQ(page->GetLinks().GetLink(0)->GetExternalUri(), u"http://a.org/");
}

TEST(XPSPageObjects, WaitForTheSizeOfTheirPage)
{
    for (const bool is_held : {false, true}) {
        const ISmartPtr<CPackage> package = MakePackage({""});
        const ISmartPtr<IPageEx> page = package->GetDocuments().GetOwnDocument(0)->AppendPage();
        ISmartPtr<Content::IRichContent> content = QueryInterface<Content::IRichContent>(page->GetRichContent());
        EXPECT_EQ(content->GetResolution(), 96u);
        Tools::AddBox(content->GetObjects(), {20, 30, 40, 50});
        if (!is_held) content = nullptr;
        page->SetSize({200, 200});
        package->Save(CreateMemoryStream());
        content = QueryInterface<Content::IRichContent>(page->GetRichContent());
        ASSERT_EQ(List(content->GetObjects()), "v");
        EXPECT_EQ(content->GetObjectsBounds(), qv_rect(20, 30, 40, 50));
    }
}

TEST(XPSPageObjects, StayBesideThePageWhenOthersAreEdited)
{
    const std::string box = "Data='M120,0 H150 V50 H120 Z' Fill='#0000FF'/>";
    const ISmartPtr<CPackage> package =
        MakePackage({"<Path Data='M0,0 H50 V50 H0 Z' Fill='#FF0000'/><Path Clip='M120,0 H140 V40 H120 Z' " + box +
                     "<Canvas Clip='M120,0 H140 V40 H120 Z'><Path " + box + "<Path " + box + "</Canvas>"});
    const ISmartPtr<CPage> page = GetPage(*package, 0);
    const auto edit = [&] {
        const ISmartPtr<Content::IRichContent> content = GetContent(*page);
        content->GetObjects().GetItem(0).SetOpacity(0.5);
        return List(content->GetObjects());
    };
    const std::string objects = edit();
    EXPECT_EQ(edit(), objects);
    page->SetSize({200, 200});
    const auto picture = page->CreateBitmapOnWhite(nullptr, 0);
    // Red of the box, of what its clip cuts off, and of the ground.
    const std::pair<std::uint32_t, int> cases[] = {{130, 0}, {145, 255}, {110, 255}};
    for (const auto& [x, red] : cases) {
        std::uint8_t pixel[4];
        picture->ReadBGRA(x, 20, 1, 1, pixel);
        EXPECT_EQ(pixel[2], red) << x;
    }
}
