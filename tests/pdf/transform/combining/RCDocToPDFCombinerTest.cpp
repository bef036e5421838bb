#include "pdf/transform/combining/RCDocToPDFCombiner.h"

#include "content/ContentTools.h"
#include "ooxml/BaseDocument.h"
#include "pdf/PDFFiles.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/Doc.h"
#include "platform/documents/Combiner.h"

using namespace QV;
using namespace QV::PDF;

TEST(RCDocToPDFCombiner, WritesPagesWithAllThatLeadsToThem)
{
    const auto source = MakeRef<OOXML::CBaseDocument>();
    CRCDocProvider& pages = source->GetProvider();
    for (const std::u16string_view word : {u"one", u"two", u"three"}) {
        auto& text = Tools::Add<QV::Content::CRichText>(pages.AddPage(200, 300, false)->GetObjects());
        text.InsertText(0, word, nullptr);
        text.SetMatrix(qv_matrix::Translation(20, 100));
    }
    pages.SetPageLabel(0, u"Cover");
    pages.AddBookmark(u"second", 1, {20, 100});
    pages.AddBookmark(u"last", 2, {0, 0});
    for (const char16_t* target : {u"#second", u"#last", u"http://example.org/", u" "})
        pages.AddExternalLink({10, 20, 30, 40}, target);
    pages.GetOutline().AddChild(u"Chapter").AddChild(u"Section").SetExternalLink(u"#last");
    pages.GetProperties() = {{u"Title", u"Book"}, {u"CDate", u"D:20180102"}};
    pages.ResolveLinks();

    for (const std::uint32_t names : {0u, ConvertFlag::NamedPlaces}) {
        const ISmartPtr<CDoc> target = CDoc::Create();
        const ISmartPtr<ICombiner> combiner = source->CreateViewable()->CreateCombinerToPDF(
            *target, ConvertFlag::Links | ConvertFlag::Outline | ConvertFlag::EmbedKnownFonts |
                         ConvertFlag::EmbedUnknownFonts | names);
        combiner->AddPages(0, 0, nullptr);
        combiner->Finish();
        combiner->Finish();
        const StreamPtr saved = CreateMemoryStream();
        target->SaveToStream(saved);

        const Tools::CTempFolder folder;
        folder.Write("book.pdf", Tools::ReadAll(*saved));
        ASSERT_TRUE(folder.Run("qpdf --check book.pdf && pdfinfo book.pdf && pdftotext -bbox book.pdf - && "
                               "pdffonts book.pdf"))
            << folder.output;
        for (const char* part : {"Title:           Book", "Jan  2 00:00:00 2018", "200 x 300 pts", ">one<", ">three<",
                                 "xMin=\"20.0", " yes "})
            EXPECT_NE(folder.output.find(part), std::string::npos) << part << "\n" << folder.output;

        const ISmartPtr<CDoc> book = Tools::LoadPDF(saved);
        CDocProps& properties = book->GetDOMService().GetDocProps();
        EXPECT_EQ(book->CreateViewable()->GetPageLabel(0), u"Cover");
        EXPECT_EQ(book->CreateViewable()->GetPageLabel(1), u"1");
        const IArray* links = properties.GetPageList()[2]->GetArray("Annots");
        ASSERT_EQ(links->GetCount(), 3u) << "a blank leads nowhere";
        const auto place = FindDestination(properties, links->GetDictionary(0)->Get("Dest"));
        EXPECT_EQ(place->page, 1);
        EXPECT_EQ(place->top, 200);
        EXPECT_EQ(links->GetDictionary(2)->GetDictionary("A")->GetString("URI")->GetBytes(), "http://example.org/");
        const IDictionary* chapter = properties.GetCatalog().GetDictionary("Outlines")->GetDictionary("First");
        EXPECT_EQ(FindDestination(properties, chapter->GetDictionary("First")->Get("Dest"))->page, 2);
        EXPECT_EQ(ListNamedDestinations(properties.GetCatalog()).size(), names ? 2u : 0u);
    }
}

TEST(RCDocToPDFCombiner, PagesLongerThanAllowedHaveLongerUnits)
{
    const auto source = MakeRef<OOXML::CBaseDocument>();
    auto& text = Tools::Add<QV::Content::CRichText>(source->GetProvider().AddPage(100, 28800, false)->GetObjects());
    text.InsertText(0, u"end", nullptr);
    text.SetMatrix(qv_matrix::Translation(20, 28000));
    source->GetProvider().AddExternalLink({10, 28000, 30, 40}, u"http://example.org/");
    const ISmartPtr<CDoc> target = CDoc::Create();
    const ISmartPtr<ICombiner> combiner = source->CreateViewable()->CreateCombinerToPDF(*target, ConvertFlag::Links);
    combiner->AddPages(0, 0, nullptr);
    combiner->Finish();
    const IDictionary& page = *target->GetDOMService().GetDocProps().GetPageList()[0];
    EXPECT_EQ(page.GetArray("MediaBox")->GetNumeric(3)->GetValue(), 14400);
    EXPECT_EQ(page.GetNumeric("UserUnit")->GetValue(), 2);
    EXPECT_EQ(page.GetArray("Annots")->GetDictionary(0)->GetArray("Rect")->GetNumeric(1)->GetValue(), 380);
    EXPECT_EQ(target->CreateViewable()->GetPageSize(0).height, 28800);
}

TEST(RCDocToPDFCombiner, SavesAmongPagesHaveAllLettersSoFar)
{
    const auto source = MakeRef<OOXML::CBaseDocument>();
    for (const std::u16string_view word : {u"one", u"\u0416\u0437"})
        Tools::Add<QV::Content::CRichText>(source->GetProvider().AddPage(200, 300, false)->GetObjects())
            .InsertText(0, word, nullptr);
    const ISmartPtr<CDoc> target = CDoc::Create();
    const ISmartPtr<ICombiner> combiner = source->CreateViewable()->CreateCombinerToPDF(*target, 0);
    const Tools::CTempFolder folder;
    for (std::uint32_t page = 0; page < 2; ++page) {
        combiner->AddPage(page, page, 0);
        const StreamPtr saved = CreateMemoryStream();
        target->SaveToStream(saved);
        folder.Write("book.pdf", Tools::ReadAll(*saved));
        ASSERT_TRUE(folder.Run("pdftotext book.pdf - && pdffonts book.pdf | tail -n +3")) << folder.output;
        EXPECT_NE(folder.output.find(page ? "\u0416\u0437" : "one"), std::string::npos) << folder.output;
        EXPECT_EQ(folder.output.find(" no  no "), std::string::npos) << folder.output;
    }
}
