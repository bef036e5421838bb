/*
 * Builds small packages in memory, joins pages from several sources into a target and checks how
 * the pages look and where their links lead. Two ways are used: BeginCombine, CombinePages and
 * EndCombine on a document, and combiners made from a viewable, which take pages one by one and
 * end with Finish. Several tests look at the result after SaveAndLoad, so that they see what the
 * file holds and not just what is in memory. Colours and sizes tell which source a page came from.
 */
#include "xps/TestPackages.h"

#include "codecs/images/StreamBitmap.h"
#include "composed/ImageDocument.h"
#include "composed/sheets/Layout.h"
#include "content/Objects.h"
#include "platform/App.h"
#include "platform/graphics/FrameChain.h"
#include "platform/text/AutoText.h"
#include "xps/Navigation.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::XPS;

namespace {

ISmartPtr<CPackage> SaveAndLoad(CPackage& package)
{
    const StreamPtr file = CreateMemoryStream();
    package.Save(file);
    // Writing leaves the stream at its end, where Load would find nothing.
    file->Rewind();
    return Load(file);
}

constexpr std::uint32_t all = CombineFlag::Links | CombineFlag::Outline;

} // namespace

TEST(XPSCombining, SheetsKnowTheTitleOfTheirPackage)
{
    const auto package = Load(CPackageWriter().Write({""}));
    package->ResetCoreProperties(false);
    package->GetCoreProperties()->SetTitle(u"Novel");
    package->GetCoreProperties()->SetCreator(u"Poet");
    // Package and document are both taken as the source, since either has to lead to the package's
    // title.
    for (const ISmartPtr<IBaseDocument>& source :
         {ISmartPtr<IBaseDocument>(package), ISmartPtr<IBaseDocument>(package->GetDocumentSequence().GetDocument(0))}) {
        const ISmartPtr<Layout::IDocument> layout = CApp::Instance().GetFactory().CreateLayoutDocument();
        layout->SetSource(source);
        const Layout::DecoPtr header = layout->CreateDecoElement();
        auto& text = dynamic_cast<Content::IRichText&>(
            header->GetContent()->GetObjects().CreateObject(0, Content::ObjectType::Text));
        using namespace Content;
        text.GetAutoTextPattern()->SetPattern(
            std::u16string{AutoTextMark::Title, u'/', AutoTextMark::Subject, u'/', AutoTextMark::Author});
        // The result isn't needed: the marks in the pattern are replaced by their words when the
        // element is made viewable.
        header->CreateViewable({100, 100}, {0, 0, 100, 100}, nullptr);
        // The subject was not set and leaves a blank; the creator stands for the author.
        EXPECT_EQ(text.GetText(), u"Novel/ /Poet");
    }
}

TEST(XPSCombining, DocumentsAreJoinedThoughTheirPartsHaveTheSameNames)
{
    // Both sources come from here with the same part names, R/Fill.dict among them, but with a
    // colour of their own. A part taken for its namesake would show in the wrong colour.
    const auto make_source = [](const std::string& color) {
        CPackageWriter writer;
        writer.AddPart("R/Fill.dict", std::string(ContentType::Dictionary),
                       "<ResourceDictionary xmlns='http://schemas.microsoft.com/xps/2005/06' "
                       "xmlns:x='http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key'>"
                       "<SolidColorBrush x:Key='fill' Color='" +
                           color + "'/></ResourceDictionary>");
        const std::string dictionary = "<FixedPage.Resources><ResourceDictionary Source='../../R/Fill.dict'/>"
                                       "</FixedPage.Resources>";
        // The first page links to the second by name and the second to the first by number, so
        // both kinds of address have to hold once other pages stand before them.
        return Load(writer.Write({dictionary + "<Path Data='M0,0 H50 V50 H0 Z' Fill='{StaticResource fill}' "
                                               "FixedPage.NavigateUri='../Doc.fdoc#place'/>",
                                  "<Path Data='M0,0 H50 V50 H0 Z' Fill='#00FF00' FixedPage.NavigateUri='#1'/>"
                                  "<Path Data='M60,0 H90 V50 H60 Z' Fill='#00FF00' FixedPage.NavigateUri='#gone'/>"},
                                 "<OutlineEntry Description='" + color + "' OutlineTarget='../Doc.fdoc#place'/>",
                                 {"", "place"}));
    };
    const auto target = MakeRef<CPackage>();
    // The sources are XPS, so their markup has to change its namespaces as it is taken over.
    target->ConvertFormat(Format::OpenXPS);
    const ISmartPtr<IDocumentEx> document = target->GetDocumentSequence().AddDocument();
    for (const char* color : {"#FF0000", "#0000FF"}) {
        const auto source = make_source(color);
        document->BeginCombine(*source->GetDocumentSequence().GetDocument(0), all);
        // The page count is read anew in each round, 0 and then 2, so the second source goes to
        // the end.
        document->CombinePages(document->GetPageCount(), 0, nullptr);
        document->EndCombine();
    }
    const auto joined = SaveAndLoad(*target);
    ASSERT_EQ(joined->GetPageCount(), 4u);
    const std::array<int, 3> colors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {0, 255, 0}};
    // index ^ 1 pairs 0 with 1 and 2 with 3, the two pages of one source.
    for (std::uint32_t index = 0; index < 4; ++index) {
        const ISmartPtr<CPage> page = GetPage(*joined, index);
        std::uint8_t pixel[4];
        page->CreateBitmapOnWhite(nullptr, 0)->ReadBGRA(20, 20, 1, 1, pixel);
        EXPECT_EQ((std::array<int, 3>{pixel[2], pixel[1], pixel[0]}), colors[index]);
        // Each page leads to the other one of its source.
        EXPECT_EQ(page->GetLinks().FindLinkAt({20, 20})->GetPageIndex(), int(index ^ 1));
    }
    const ISmartPtr<ILinkEx> dead = GetPage(*joined, 1)->GetLinks().FindLinkAt({70, 20});
    EXPECT_TRUE(!dead || dead->GetPageIndex() < 0);
    const ISmartPtr<IOutlineItem> outline =
        joined->GetDocumentSequence().GetDocument(0)->GetDocStructure(false)->GetOutline();
    const ISmartPtr<IOutlineItem> red = outline->GetFirstChild(), blue = outline->GetNextChild(*red);
    // Both entries point to the name "place". The blue one must not end up at the page of the red
    // source, which brought the same name before.
    EXPECT_EQ(red->ResolveTargetPage(), 1);
    EXPECT_EQ(blue->ResolveTargetPage(), 3);
}

TEST(XPSCombining, EachSourceHasItsOwnOptions)
{
    const std::string link = "<Path Data='M0,0 H50 V50 H0 Z' Fill='#00FF00' FixedPage.NavigateUri='#1'/>";
    const auto one = MakePackage({link}), other = MakePackage({link}), target = MakePackage({""});
    CDocument& document = *target->GetDocuments().GetOwnDocument(0);
    // Two combiners work on the same document at once, and their pages are added in turn. The
    // flags of one must not reach the other.
    const auto without = one->CreateViewable()->CreateCombinerToXPS(document, 0);
    const auto with = other->CreateViewable()->CreateCombinerToXPS(document, CombineFlag::Links);
    without->AddPage(0, 1, 0);
    with->AddPage(0, 2, 0);
    without->Finish();
    with->Finish();
    EXPECT_EQ(GetPage(*target, 1)->GetLinks().GetCount(), 0u);
    // #1 in the source means its first page, which is now at index 2.
    EXPECT_EQ(GetPage(*target, 2)->GetLinks().GetLink(0)->GetPageIndex(), 2);
}

TEST(XPSCombining, AllPagesAtOnceOrOneByOne)
{
    // One document takes another way than all of a package.
    for (const auto& source : {MakeLinkedDocuments(), MakePackage({"", "", "", ""})}) {
        const auto target = MakePackage({""});
        const auto combiner =
            source->CreateViewable()->CreateCombinerToXPS(*target->GetDocuments().GetOwnDocument(0), all);
        combiner->AddPage(3, 0, 0);
        // Once a page is added by itself, AddPages refuses. The target stays at its blank page and
        // the one added.
        EXPECT_EQ(Tools::CodeOf([&] { combiner->AddPages(0, 0, nullptr); }), Error::InvalidUse);
        EXPECT_EQ(target->GetPageCount(), 2u);
    }
}

TEST(XPSCombining, PicturesKeepTheirSizeOnPaper)
{
    Graphics::CFrameChain frames;
    const std::vector<std::uint8_t> pixels(30 * 60 * 3, 0);
    for (int frame = 0; frame < 5; ++frame) {
        const auto picture = MakeRef<Graphics::CStreamBitmap>(CreateMemoryStream(pixels.data(), pixels.size()), 30, 60,
                                                              Graphics::PixelBGR24);
        picture->SetResolution(300);
        frames.Add(picture);
    }
    const ISmartPtr<IImageDocument> source = CApp::Instance().GetFactory().CreateImageDocument();
    source->SetImage(frames.GetFirst(), 300);
    const auto package = MakePackage({""});
    const ISmartPtr<IDocumentEx> document = package->GetDocumentSequence().GetDocument(0);
    document->BeginCombine(*source, 0);
    document->CombinePages(1, 0, nullptr);
    document->EndCombine();
    const auto saved = SaveAndLoad(*package);
    ASSERT_EQ(saved->GetPageCount(), 6u);
    for (std::uint32_t index = 1; index < 6; ++index) {
        const ISmartPtr<CPage> page = GetPage(*saved, index);
        // 30 pixels at 300 dpi are 0.1 inch, which is 9.6 in units of 1/96 inch; 60 pixels are
        // 19.2.
        EXPECT_NEAR(page->GetWidth(), 9.6, 1);
        EXPECT_NEAR(page->GetHeight(), 19.2, 1);
        std::uint8_t pixel[4];
        // The point is near the middle of the picture. Its pixels are 0 and the paper is white, so
        // one channel tells them apart.
        page->CreateBitmapOnWhite(nullptr, 0)->ReadBGRA(5, 10, 1, 1, pixel);
        EXPECT_EQ(pixel[0], 0);
    }
}

TEST(XPSCombining, ImportedPagesAreAsTheyWereJustEdited)
{
    const auto source = MakePackage({""}), target = MakePackage({""});
    const ISmartPtr<CPage> edited = GetPage(*source, 0);
    edited->SetSize({33, 44});
    const ISmartPtr<IDocumentEx> document = target->GetDocumentSequence().GetDocument(0);
    // The source was not saved, so the new size is found in the edited page and not in the stream
    // it was loaded from.
    document->ImportPage(*edited, 0);
    EXPECT_EQ(GetPage(*SaveAndLoad(*target), 0)->GetWidth(), 33);
}
