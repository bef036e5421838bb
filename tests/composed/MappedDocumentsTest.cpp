// Documents made of pictures, of some pages of another one, of several documents.
#include "composed/AcquisitionDocument.h"
#include "composed/CompositeDocument.h"
#include "composed/FragmentDocument.h"
#include "composed/ImageDocument.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/Doc.h"
#include "platform/App.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/SearchProvider.h"

#include "graphics/PrintedSheet.h"
#include "pdf/PDFFiles.h"

using namespace QV;
using Graphics::IBitmapDataEx;
using Tools::CodeOf;
using PagePlace = std::pair<int, qv_point>;

namespace {

CAppFactory& Factory()
{
    return static_cast<CAppFactory&>(CApp::Instance().GetFactory());
}

/// Red, with one blue pixel in the upper left corner.
ISmartPtr<IBitmapDataEx> MakeFrame(std::uint32_t width, std::uint32_t height)
{
    std::vector<std::uint8_t> pixels(std::size_t(width) * height * 3);
    for (std::size_t at = 0; at < pixels.size(); at += 3) pixels[at] = 255;
    pixels[0] = 0;
    pixels[2] = 255;
    return Factory().CreateStreamBitmap(width, height, Graphics::PixelRGB24, pixels.data());
}

ISmartPtr<IImageDocument> MakePicture(std::uint32_t width, std::uint32_t height, std::uint32_t dots_per_inch)
{
    ISmartPtr<IImageDocument> document = Factory().CreateImageDocument();
    document->SetImage(MakeFrame(width, height), dots_per_inch);
    return document;
}

/// Square inches with their numbers, from 0 on. Each has a link to page 1 on the left and one to page 3 on the right;
/// page 0 has a bookmark.
ISmartPtr<PDF::CDoc> MakeBook(int count = 4)
{
    std::string kids;
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>>", "", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
        "<</First 5 0 R/Last 5 0 R/Count 1>>", "<</Title(Start)/Parent 4 0 R/Dest[6 0 R/Fit]>>"};
    for (int page = 0; page < count; ++page) {
        const std::string number = std::to_string(objects.size() + 1);
        kids += number + " 0 R ";
        objects.push_back("<</Type/Page/Parent 2 0 R/Resources<</Font<</F 3 0 R>>>>/Contents " +
                          std::to_string(objects.size() + 2) +
                          " 0 R/Annots[<</Subtype/Link/Rect[0 0 36 72]/Dest[8 0 R/XYZ 0 60 0]>>"
                          "<</Subtype/Link/Rect[36 0 72 72]/Dest[12 0 R/Fit]>>]>>");
        objects.push_back("<</Length 29>>stream\nBT /F 20 Tf 9 30 Td (" + std::to_string(page) + ") Tj ET\nendstream");
    }
    objects[1] = "<</Type/Pages/Count " + std::to_string(count) + "/Kids[" + kids +
                 "]/MediaBox[0 0 72 72]/CropBox[0 0 72 72]/Rotate 0>>";
    return Tools::LoadPDF(Tools::MakePDF(objects));
}

std::string ReadPages(IBaseDocument& document)
{
    std::string text;
    const ISmartPtr<Viewer::IDocumentProvider> viewable = document.CreateViewable();
    for (std::uint32_t page = 0; page < viewable->GetPageCount(); ++page) {
        const std::u16string words = viewable->GetPageText(page, 0);
        text += words.empty() ? '-' : char(words[0]);
    }
    return text;
}

/// Where a link leads, with the point there; page -1 for nowhere.
PagePlace FollowLink(IBaseDocument& document, std::uint32_t page, const qv_point& point)
{
    const auto link =
        QueryInterface<Viewer::IHotSpotLocalLink>(document.CreateViewable()->GetHotSpots(point, page, nullptr));
    if (!link) return {-1, {}};
    EXPECT_EQ(link->GetSource().Get(), static_cast<IRefObject*>(&document));
    qv_point target;
    const int destination = link->GetDestination(target);
    return {destination, target};
}

/// Combined with bookmarks and links, saved and opened again.
ISmartPtr<PDF::CDoc> CopyToPDF(IBaseDocument& source, ICombineProgress* progress = nullptr)
{
    const ISmartPtr<PDF::CDoc> target = PDF::CDoc::Create();
    const ISmartPtr<ICombiner> combiner =
        source.CreateViewable()->CreateCombinerToPDF(*target, CombineFlag::Outline | CombineFlag::Links);
    combiner->AddPages(0, 0, progress);
    combiner->Finish();
    return Tools::Reopen(*target);
}

int CountBookmarks(PDF::CDoc& document)
{
    int count = 0;
    const PDF::IDictionary* outline = document.GetCollections().GetCatalog().GetDictionary("Outlines");
    for (const PDF::IDictionary* item = outline ? outline->GetDictionary("First") : nullptr; item;
         item = item->GetDictionary("Next"))
        ++count;
    return count;
}

} // namespace

TEST(ImageDocument, EachFrameHasItsTrueSize)
{
    const ISmartPtr<IImageDocument> document = Factory().CreateImageDocument();
    EXPECT_EQ(CodeOf([&] { document->CreateViewable(); }), Error::InvalidUse);
    const ISmartPtr<IBitmapDataEx> fine = MakeFrame(300, 600), coarse = MakeFrame(100, 50);
    fine->SetAttachment(coarse);
    for (const std::uint32_t resolution : {15u, 65537u})
        EXPECT_EQ(CodeOf([&] { document->SetImage(fine, resolution); }), Error::InvalidParam);
    document->SetImage(fine, 300);
    coarse->SetResolutionFrom(100);

    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    EXPECT_EQ(pages->GetPageCount(), 2u);
    EXPECT_EQ(pages->GetUnitsPerInch(), 300u);
    EXPECT_EQ(pages->GetPageSize(0), qv_size(300, 600));
    EXPECT_EQ(pages->GetPageSize(1), qv_size(300, 150));
    EXPECT_EQ(CodeOf([&] { pages->GetPageSize(2); }), Error::OutOfRange);

    // Turned by a quarter, the corner of the second one comes to lie on the right.
    const auto context = Graphics::CBitmapContext::Create(60, 110, {96, 96}, false);
    EXPECT_FALSE(pages->DrawPageEx(1, *context, pages->GetPageMatrix(1, 1, 90, 5, 5, 100), 0, 0));
    EXPECT_FALSE(context->IsOpen());
    const auto shown = QueryInterface<IBitmapDataEx>(context->CreateBitmapData(true));
    const auto read = [&](std::uint32_t x, std::uint32_t y) {
        std::array<std::uint8_t, 4> pixel;
        shown->ReadBGRA(x, y, 1, 1, pixel);
        const bool is_blue = pixel[0] > 128, is_red = pixel[2] > 128;
        return std::string(is_blue == is_red ? "none" : is_blue ? "blue" : "red");
    };
    EXPECT_EQ(read(54, 5) + " " + read(5, 104), "blue red");
    EXPECT_EQ(read(4, 5) + " " + read(55, 5) + " " + read(54, 105), "none none none");
}

TEST(ImageDocument, BecomesPagesOfItsSizeWhateverTheirNeighboursAreLike)
{
    const ISmartPtr<PDF::CDoc> target = MakeBook(1);
    const ISmartPtr<IImageDocument> picture = MakePicture(300, 200, 150);
    const ISmartPtr<ICombiner> combiner = picture->CreateViewable()->CreateCombinerToPDF(*target, 0);
    EXPECT_EQ(CodeOf([&] { combiner->AddPage(0, 2, 0); }), Error::OutOfRange);
    combiner->AddPages(0, 0, nullptr);
    combiner->Finish();
    ASSERT_EQ(target->GetPages()->GetCount(), 2u);
    EXPECT_EQ(target->GetPages()->GetPage(0)->GetDisplaySize(), qv_size(144, 96));
    EXPECT_NE(target->GetPages()->GetPage(0)->GetPageImage(), nullptr);
    EXPECT_TRUE(target->GetProperties().IsModified());
}

/// The data of the picture that is all there is on a page.
static StreamPtr GetImageFile(PDF::IPageEx& page)
{
    const auto image = QueryInterface<PDF::CXOImage>(page.GetPageImage());
    return static_cast<PDF::IStreamObject&>(image->GetObject()).GetRawData();
}

TEST(ImageDocument, PhotographsStayTheFilesThatTheyWere)
{
    // Noise, which nothing packs without loss.
    std::vector<std::uint8_t> pixels(400 * 300 * 3);
    std::uint32_t random = 1;
    for (std::uint8_t& pixel : pixels) pixel = std::uint8_t((random = random * 1664525 + 1013904223) >> 24);
    const StreamPtr file = CreateMemoryStream();
    Factory()
        .CreateStreamBitmap(400, 300, Graphics::PixelRGB24, pixels.data())
        ->SaveToStream(file, Graphics::ImageContainer::JPEG, 40);
    const std::string bytes = Tools::ReadAll(*file);
    const auto open = [&] { return Factory().CreateWICObject(Tools::MakeStream(bytes)); };
    const auto convert = [&](const ISmartPtr<IBitmapDataEx>& picture) {
        const ISmartPtr<IImageDocument> document = Factory().CreateImageDocument();
        document->SetImage(ISmartPtr<IBitmapDataEx>(picture), 300);
        const ISmartPtr<PDF::CDoc> target = MakeBook(0);
        const ISmartPtr<ICombiner> combiner = document->CreateViewable()->CreateCombinerToPDF(*target, 0);
        combiner->AddPages(0, 0, nullptr);
        combiner->Finish();
        return Tools::ReadAll(*GetImageFile(*target->GetPages()->GetPage(0)));
    };
    const ISmartPtr<IBitmapDataEx> picture = open();
    EXPECT_EQ(convert(picture), bytes);
    // Looking at it changes nothing, painting does.
    const std::uint8_t first = picture->GetRow(7)[0];
    EXPECT_EQ(convert(picture), bytes);
    picture->GetRow(7)[0] = std::uint8_t(first ^ 0xFF);
    picture->CommitRow(7);
    EXPECT_EQ(picture->GetRow(7)[0], first ^ 0xFF);
    EXPECT_NE(convert(picture), bytes);
    const ISmartPtr<IBitmapDataEx> other = open();
    ASSERT_NE(other->GetPixelBuffer(), nullptr);
    EXPECT_EQ(other->GetPixelBuffer()[7 * 400 * 3], first);
    EXPECT_NE(convert(other), bytes);
}

/// Black in the upper left quarter, as it is stored, 64 × 32 pixels.
static std::string MakePhotograph(char turn, Graphics::PixelFormat format)
{
    const auto picture = QueryInterface<IBitmapDataEx>(
        Factory().CreateStreamBitmap(64, 32, Graphics::PixelRGB24, std::vector<std::uint8_t>(64 * 32 * 3, 255).data()));
    for (std::uint32_t y = 0; y < 16; ++y) {
        std::fill_n(picture->GetRow(y), 32 * 3, std::uint8_t(0));
        picture->CommitRow(y);
    }
    const StreamPtr file = CreateMemoryStream();
    picture->ConvertTo(format)->SaveToStream(file, Graphics::ImageContainer::JPEG, 90);
    std::string bytes = Tools::ReadAll(*file);
    std::string camera("\xFF\xE1\0\x22"
                       "Exif\0\0MM\0*\0\0\0\x08\0\1\x01\x12\0\3\0\0\0\1\0T\0\0\0\0\0\0",
                       36);
    camera[camera.find('T')] = turn;
    return bytes.insert(2, camera);
}

TEST(ImageDocument, PhotographsStandUprightOnPagesAndPaper)
{
    for (const char turn : {2, 4, 6, 7}) {
        SCOPED_TRACE(int(turn));
        const auto format = turn == 4 ? Graphics::PixelCMYK32 : Graphics::PixelRGB24;
        const std::string bytes = MakePhotograph(turn, format);
        const ISmartPtr<IImageDocument> document = Factory().CreateImageDocument();
        document->SetImage(Factory().CreateWICObject(Tools::MakeStream(bytes)), 72);
        const ISmartPtr<PDF::CDoc> target = MakeBook(0);
        const ISmartPtr<ICombiner> combiner = document->CreateViewable()->CreateCombinerToPDF(*target, 0);
        combiner->AddPages(0, 0, nullptr);
        combiner->Finish();
        const auto page = target->GetPages()->GetPage(0);
        EXPECT_EQ(Tools::ReadAll(*GetImageFile(*page)), bytes);
        // Where only an upright picture will do, it stays a photograph.
        const auto upright = target->GetCollections().CreateImageFromBitmap(
            Factory().CreateWICObject(Tools::MakeStream(bytes)), PDF::ImageFilter::Unknown, 50);
        EXPECT_EQ(upright->GetFilter(), PDF::ImageFilter::DCT);
        EXPECT_EQ(upright->GetWidth(), turn < 5 ? 64 : 32);

        const qv_size size = turn < 5 ? qv_size(64, 32) : qv_size(32, 64);
        EXPECT_EQ(page->GetDisplaySize(), size);
        const bool is_right = turn == 2 || turn == 3 || turn == 6 || turn == 7;
        const bool is_low = turn == 3 || turn == 4 || turn == 7 || turn == 8;
        const ISmartPtr<IBaseDocument> both[] = {document, target};
        for (const ISmartPtr<IBaseDocument>& shown : both) {
            const auto pages = shown->CreateViewable();
            const Tools::CPrintedSheet sheet(size, 96, [&](Graphics::IDrawingContextEx& context) {
                pages->DrawPageEx(0, context, pages->GetPageMatrix(0, 1, 0, 0, 0, 96), 0, 0);
            });
            for (const bool right : {false, true})
                for (const bool low : {false, true}) {
                    const std::uint32_t color =
                        sheet.GetColor(size.width * (right ? 0.8 : 0.2), size.height * (low ? 0.8 : 0.2));
                    EXPECT_EQ((color & 255) < 100, right == is_right && low == is_low)
                        << right << low << std::hex << color;
                }
        }
    }
}

TEST(FragmentDocument, ShowsPagesInItsOrderAndCopiesThemTwice)
{
    const ISmartPtr<PDF::CDoc> book = MakeBook();
    const ISmartPtr<IFragmentDocument> part = Factory().CreateFragmentDocument();
    EXPECT_EQ(CodeOf([&] { part->CreateViewable(); }), Error::InvalidUse);
    part->SetSource(book, u"3-1,2");
    EXPECT_EQ(ReadPages(*part), "2101");
    EXPECT_EQ(part->GetSourcePageIndex(2), 0u);
    EXPECT_EQ(part->GetFragmentPageIndex(1), 1u);
    EXPECT_EQ(CodeOf([&] { part->GetFragmentPageIndex(3); }), Error::InvalidParam);
    EXPECT_EQ(FollowLink(*part, 0, {9, 9}), PagePlace(1, {0, 12}));
    EXPECT_EQ(FollowLink(*part, 0, {50, 9}).first, -1);

    const ISmartPtr<PDF::CDoc> copy = CopyToPDF(*part);
    EXPECT_EQ(ReadPages(*copy), "2101");
    EXPECT_EQ(CountBookmarks(*copy), 1);

    part->SetSource(book, u"1,2,1");
    EXPECT_EQ(FollowLink(*CopyToPDF(*part), 2, {9, 9}).first, 1);
    const ISmartPtr<PDF::CDoc> own = MakeBook();
    part->SetSource(own, u"2-,2");
    const ISmartPtr<ICombiner> combiner = part->CreateViewable()->CreateCombinerToPDF(*own, CombineFlag::Links);
    combiner->AddPages(0, 0, nullptr);
    combiner->Finish();
    EXPECT_EQ(ReadPages(*own), "12310123");
    EXPECT_EQ(FollowLink(*own, 1, {9, 9}).first, 0);

    part->SetSource(book, u"2-");
    part->SetCacheLimit(1);
    const ISmartPtr<Viewer::IDocumentProvider> pages = part->CreateViewable();
    pages->GetPageText(2, 0);
    book->GetPages()->RemovePage(3);
    // The page that was used last is gone.
    EXPECT_EQ(pages->GetPageText(0, 0).substr(0, 1), u"1");
    EXPECT_EQ(pages->GetPageCount(), 2u);
    part->Reset();
    EXPECT_EQ(pages->GetPageCount(), 0u);
    EXPECT_EQ(CodeOf([&] { part->ReleasePage(0); }), Error::OutOfRange);
}

TEST(CompositeDocument, PagesOfAllKindsFollowOneAnother)
{
    const ISmartPtr<PDF::CDoc> book = MakeBook();
    const ISmartPtr<IFragmentDocument> part = Factory().CreateFragmentDocument();
    part->SetSource(book, u"4,2,1");
    const ISmartPtr<ICompositeDocument> all = Factory().CreateCompositeDocument();
    all->InsertMember(part, 0);
    all->InsertMember(MakePicture(288, 144, 144), 0);
    all->InsertMember(book, 2);
    EXPECT_EQ(CodeOf([&] { all->InsertMember(book, 4); }), Error::OutOfRange);
    EXPECT_EQ(CodeOf([&] { all->InsertMember(Factory().CreateAcquisitionDocument(), 0); }), Error::InvalidParam);

    EXPECT_EQ(ReadPages(*all), "-3100123");
    EXPECT_EQ(all->GetMemberOfPage(4), 2u);
    EXPECT_EQ(all->GetPageInMember(3), 2u);
    EXPECT_EQ(all->GetPageIndex(2, 3), 7u);
    EXPECT_EQ(CodeOf([&] { all->GetPageIndex(1, 3); }), Error::OutOfRange);
    const ISmartPtr<Viewer::IDocumentProvider> pages = all->CreateViewable();
    EXPECT_EQ(pages->GetUnitsPerInch(), 144u);
    EXPECT_EQ(pages->GetPageSize(0), qv_size(288, 144));
    EXPECT_EQ(pages->GetPageSize(1), qv_size(144, 144));
    // Links stay in their member; points are in the units of the whole.
    EXPECT_EQ(FollowLink(*all, 1, {60, 20}), PagePlace(2, {0, 24}));
    EXPECT_EQ(FollowLink(*all, 5, {100, 20}).first, 7);

    const ISmartPtr<ISearchProvider> search = all->CreateSearchProvider();
    search->Start(u"2", 0, 0);
    ASSERT_TRUE(search->FindNext(nullptr));
    EXPECT_EQ(search->GetPage(), 6);

    const ISmartPtr<PDF::CDoc> copy = CopyToPDF(*all);
    EXPECT_EQ(ReadPages(*copy), "-3100123");
    // One from the selection, one from the book itself.
    EXPECT_EQ(CountBookmarks(*copy), 2);
    struct : ICombineProgress {
        bool OnPage(std::uint32_t done, std::uint32_t total) override { return total == 8 && done < 2; }
    } cancelling;
    EXPECT_EQ(ReadPages(*CopyToPDF(*all, &cancelling)), "-3");

    // A viewer could undo the edits of one document only.
    EXPECT_FALSE(pages->ReplaceText(1, 0, 1, u"9", 0, 0));
    all->MoveMember(0, 2);
    EXPECT_EQ(ReadPages(*all), "3100123-");
    EXPECT_EQ(pages->GetPageLabel(7), u"8");
    all->RemoveMember(1);
    EXPECT_EQ(ReadPages(*all), "310-");
}

TEST(CompositeDocument, MembersGoWhileTheyAreDrawn)
{
    // More than a block takes.
    std::string content;
    for (int count = 0; count < 5000; ++count) content += "0 g\n";
    const std::string file =
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]>>",
                        "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
                        Tools::MakeStreamObject("", content)});
    const ISmartPtr<ICompositeDocument> all = Factory().CreateCompositeDocument();
    for (std::uint32_t member = 0; member < 3; ++member) {
        const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(file);
        all->InsertMember(document, member);
    }
    all->SetCacheLimit(2);
    const ISmartPtr<Viewer::IDocumentProvider> pages = all->CreateViewable();
    const auto context = Graphics::CBitmapContext::Create(72, 72, {96, 96}, false);
    context->SetBlockExponent(1);
    while (all->GetMemberCount()) {
        const std::uint32_t last = pages->GetPageCount() - 1;
        const qv_matrix matrix = pages->GetPageMatrix(last, 1, 0, 0, 0, 72);
        bool goes_on = pages->DrawPageEx(last, *context, matrix, 0, 0);
        EXPECT_TRUE(goes_on);
        all->RemoveMember(all->GetMemberCount() - 1);
        while (goes_on) goes_on = context->ContinueRendering(false);
    }
}

TEST(CompositeDocument, CantShowItself)
{
    const ISmartPtr<ICompositeDocument> inner = Factory().CreateCompositeDocument();
    const ISmartPtr<ICompositeDocument> outer = Factory().CreateCompositeDocument();
    const ISmartPtr<IFragmentDocument> part = Factory().CreateFragmentDocument();
    part->SetSource(inner, u"-");
    outer->InsertMember(part, 0);
    EXPECT_EQ(CodeOf([&] { inner->InsertMember(outer, 0); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { part->SetSource(outer, u"-"); }), Error::InvalidParam);
    EXPECT_EQ(part->GetSourceDocument().Get(), static_cast<IBaseDocument*>(inner.Get()));
}

TEST(AcquisitionDocument, KeepsPicturesInOrder)
{
    const ISmartPtr<IAcquisitionDocument> scans = Factory().CreateAcquisitionDocument();
    const ISmartPtr<IBitmapDataEx> first = MakeFrame(10, 20), second = MakeFrame(30, 40);
    first->SetResolutionFrom(299.7);
    second->SetResolutionFrom(0);
    scans->InsertImage(first, 0);
    scans->InsertImage(second, 0);
    EXPECT_EQ(scans->GetPageImage(0).Get(), second.Get());
    EXPECT_EQ(first->GetResolution(), 299);
    EXPECT_EQ(second->GetResolution(), 96);
    scans->MovePage(0, 1);
    EXPECT_EQ(scans->GetPageImage(0).Get(), first.Get());
    EXPECT_EQ(CodeOf([&] { scans->InsertImage(first, 3); }), Error::OutOfRange);
    EXPECT_EQ(scans->CreateViewable()->GetPageCount(), 2u);

    // Each frame is a page, which can be moved and removed by its number.
    const ISmartPtr<IBitmapDataEx> fax = MakeFrame(50, 60), fax_end = MakeFrame(70, 80);
    fax->SetAttachment(fax_end);
    scans->InsertImage(fax, 1);
    EXPECT_EQ(scans->GetPageCount(), 4u);
    EXPECT_EQ(scans->GetPageImage(2).Get(), fax_end.Get());
    scans->RemovePage(1);
    EXPECT_EQ(scans->GetPageImage(1).Get(), fax_end.Get());
    EXPECT_EQ(scans->CreateViewable()->GetPageCount(), 3u);
}
