#include "xps/TestPackages.h"

#include "content/ContentTools.h"
#include "xps/convert/RCtoXPS.h"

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
