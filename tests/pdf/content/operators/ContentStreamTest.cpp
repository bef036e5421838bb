/*
 * Covers the content stream of a page from its operators to the saved file. Operators are added by
 * program, moved between streams or read from a page, and CContentStream::Write turns them into
 * the text that most tests compare. The page tests also follow the way back: a stream marked as
 * modified replaces the page's Contents when the document is saved, unless its source was damaged.
 */
#include "pdf/content/operators/ContentStream.h"
#include "codecs/images/StreamBitmap.h"
#include "pdf/content/Page.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using namespace QV::PDF::Content;

namespace {

std::string GetText(const CContentStream& content)
{
    return Tools::ReadAll(*content.Write());
}

// The given content is the first of two streams, and the second holds a single Q. Tests can thus
// see what happens at the seam between them.
ISmartPtr<CDoc> LoadPage(const std::string& content)
{
    return Tools::LoadPDF(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                          "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents[4 0 R 5 0 R]>>",
                                          Tools::MakeStreamObject("", content), "<</Length 1>>stream\nQ\nendstream"}));
}

} // namespace

TEST(ContentStream, OperatorsMadeByProgram)
{
    CContentStream content;
    const std::string font = "F1";
    content.Add<Operator_q>();
    // The small number has to come out as .00001, since PDF syntax has no exponents.
    content.AddMatrix<Operator_cm>(qv_matrix(2, 0, 0, 0.00001, 1, 1));
    content.Add<Operator_re>(10.125, 20, 30, 40);
    content.Add<Operator_J>(2);
    content.AddDashes(std::array{3.f, 2.f}, 0.5);
    content.AddColor<Operator_scn>(std::array{0.5f, 0.f, 1.f});
    content.AddColor<Operator_SCN>({}, "P0");
    content.AddMark<Operator_BDC>("OC", "Pr1");
    content.Add<Operator_Tf>(font, 12);
    content.AddText(std::array{TextItem{"", 120}, TextItem{"a(", 0}, TextItem{"", 5}, TextItem{"", 0}});
    EXPECT_EQ(GetText(content), "q\n2 0 0 .00001 1 1 cm\n10.125 20 30 40 re\n2 J\n[3 2] .5 d\n.5 0 1 scn\n/P0 SCN\n"
                                "/OC/Pr1 BDC\n/F1 12 Tf\n[120(a\\()0()5]TJ\n ");
}

TEST(ContentStream, MovedOperatorsOutliveTheirSource)
{
    CContentStream target;
    target.Add<Operator_Do>("Old");
    {
        CContentStream source;
        source.Add<Operator_Do>("New");
        source.Add<Operator_n>();
        // With true the operators go in front of those already there. The source is destroyed at
        // the end of this block, so the target must keep their memory alive by itself.
        source.MoveOperatorsTo(target, true);
        EXPECT_TRUE(source.GetOperators().empty());
    }
    EXPECT_TRUE(target.IsModified());
    EXPECT_EQ(GetText(target), "/New Do\nn\n/Old Do\n ");
}

TEST(PageContent, ChangesAreWrittenBack)
{
    const ISmartPtr<CDoc> document = LoadPage("q 0 0");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const ISmartPtr<CContentStream> content = page->GetContentStream();
    // The operands of the first stream end with it.
    EXPECT_EQ(GetText(*content), "q\nQ\n ");
    // A second call gives the same object, so changes made through one pointer are seen through
    // the other. Reading alone must not mark the document as modified.
    EXPECT_EQ(page->GetContentStream(), content);
    EXPECT_FALSE(document->GetProperties().IsModified());

    content->Add<Operator_n>();
    // Marks the stream for writing; the reopened document shows that the added operator reached
    // the file.
    content->SetModified(true);
    const ISmartPtr<CDoc> reloaded = Tools::Reopen(*document);
    EXPECT_EQ(GetText(*reloaded->GetPages()->GetPage(0)->GetContentStream()), "q\nQ\nn\n ");

    // What others put in the place of the content counts at once.
    IDictionary& dictionary = page->GetDictionary();
    // The stream read earlier is still held here, yet the page must not hand it out again once its
    // entry is gone.
    dictionary.Remove("Contents");
    EXPECT_TRUE(page->GetContentStream()->GetOperators().empty());
}

TEST(PageContent, DamagedContentStaysInTheFile)
{
    const ISmartPtr<CDoc> document = LoadPage("q 1 w [ 1 2 > 3 w");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const ISmartPtr<CContentStream> content = page->GetContentStream();
    // The array is never closed properly. Reading goes on behind it and finds 3 w, but the stream
    // remembers that something was lost.
    EXPECT_FALSE(content->IsValid());
    EXPECT_EQ(GetText(*content), "q\n1 w\n3 w\nQ\n ");
    IObject* before = page->GetDictionary().GetRaw("Contents");
    content->SetModified(true);
    QueryInterface<IDocObject>(page.Get())->Flush();
    // Writing the operators would drop the damaged part for good, so Contents keeps the very same
    // object although the stream was marked as modified.
    EXPECT_EQ(page->GetDictionary().GetRaw("Contents"), before);
}

TEST(PageContent, ScannedPages)
{
    // A scan is a page that paints one picture and nothing else; a matrix and a clip around it do
    // no harm. A second drawing of the picture, a filled path or the lack of a picture rules it
    // out.
    const std::pair<const char*, bool> cases[] = {{"q 9 0 0 9 0 0 cm 0 0 1 1 re W n /Scan Do Q", true},
                                                  {"/Scan Do /Scan Do", false},
                                                  {"/Scan Do 0 0 1 1 re f", false},
                                                  {"0 0 1 1 re n", false}};
    for (const auto& [content, is_scan] : cases) {
        const ISmartPtr<CDoc> document = LoadPage(content);
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
        CObjectStorage& storage = document->GetDOMService().GetObjectStorage();
        IStreamObject* image = storage.MakeStream(CreateMemoryStream());
        image->Set("Subtype", storage.MakeName("Image"));
        IDictionary* images = storage.MakeDictionary();
        images->Set("Scan", storage.MakeReference(image));
        IDictionary* resources = storage.MakeDictionary();
        resources->Set("XObject", images);
        page->GetDictionary().Set("Resources", resources);
        EXPECT_EQ(page->GetPageImage(), is_scan ? CXOImage::FromObject(image) : nullptr) << content;
    }
}

TEST(ContentStream, PicturesInContent)
{
    const auto bitmap = Graphics::CStreamBitmap::Create(2, 2, Graphics::PixelGrey8);
    for (std::uint32_t row = 0; row < 2; ++row) {
        // Row 0 is filled with 'a' and row 1 with 'b', so the data appear in the content as aabb.
        std::fill_n(bitmap->GetRow(row), 2, std::uint8_t('a' + row));
        bitmap->CommitRow(row);
    }
    CContentStream content;
    content.AddInlineImage(*bitmap);
    EXPECT_EQ(GetText(content), "BI/BPC 8/CS/G/H 2/W 2 ID\naabb\nEI\n ");
    const auto indexed = Graphics::CStreamBitmap::Create(2, 2, Graphics::PixelIndexed8);
    EXPECT_EQ(Tools::CodeOf([&] { content.AddInlineImage(*indexed); }), Error::InvalidFormat);
    // The refused picture must not leave a half-made operator behind.
    EXPECT_EQ(content.GetOperators().size(), 1u);
}
