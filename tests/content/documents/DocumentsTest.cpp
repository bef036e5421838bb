/*
 * Checks converted documents through their page provider: links, outline, text, search and the
 * view for display. The fixture holds the document and a reference to the provider inside it; the
 * tests fill the provider and then question the document. Links are stored as plain targets first
 * and get their page numbers in ResolveLinks, so that call has to come between adding and
 * describing. The describing helpers turn links and outline into short strings, so one comparison
 * covers order, targets and what was dropped.
 */
#include "content/ContentTools.h"
#include "ooxml/BaseDocument.h"

using namespace QV;
using namespace QV::Content;
using OOXML::CBaseDocument;

namespace {

class ConvertedDocument : public testing::Test {
protected:
    void AddPages(int count)
    {
        while (count-- > 0) pages.AddPage(200, 300, false);
    }
    static void AddText(CRichContent& page, std::u16string_view letters, double x, double y)
    {
        auto& text = Tools::Add<CRichText>(page.GetObjects());
        text.InsertText(0, letters, nullptr);
        text.SetMatrix(qv_matrix::Translation(x, y));
    }
    std::string DescribeLinks()
    {
        std::string links;
        for (std::uint32_t page = 0; page < pages.GetPageCount(); ++page)
            for (const auto& link : pages.GetPageLinks(page)) links += Describe(*link);
        return links;
    }
    // A link inside the document yields its page index, counted from 0; the position on that page
    // is fetched but not compared.
    static std::string Describe(const Viewer::IHotSpot& link)
    {
        qv_point point;
        const auto* local = dynamic_cast<const Viewer::IHotSpotLocalLink*>(&link);
        return local ? std::to_string(local->GetDestination(point)) + ' ' : "out ";
    }
    std::string DescribeOutline()
    {
        std::string text;
        for (const CRCOutline* item : ListItems(pages.GetOutline())) {
            for (const char16_t letter : item->GetTitle()) text += char(letter);
            text += item->GetLink() ? Describe(*item->GetLink()) : "- ";
        }
        return text;
    }

    // Must be declared before `pages`, whose initializer already asks the document for its
    // provider.
    ISmartPtr<CBaseDocument> document = MakeRef<CBaseDocument>();
    CRCDocProvider& pages = document->GetProvider();
};

} // namespace

TEST_F(ConvertedDocument, LinksLeadToTheirPages)
{
    EXPECT_THROW(pages.AddExternalLink({}, u"a"), CException);
    AddPages(5);
    // Two files with the same anchor; the third one knows positions only.
    pages.SetFileAlias(u"one.html", u"1");
    pages.SetFileAlias(u"two.html", u"2");
    pages.SetFileAlias(u"book", u"3");
    pages.AddBookmark(u"1", 0, {});
    pages.AddBookmark(u"1#here", 1, {3, 4});
    // A second bookmark of the same name changes nothing: "one.html#here" is still expected on
    // page 1, not 4.
    pages.AddBookmark(u"1#here", 4, {});
    pages.AddBookmark(u"2", 2, {});
    pages.AddBookmark(u"2#here", 3, {});
    pages.AddBookmark(u"note", 4, {});
    for (const auto& [position, name, page] : {std::tuple(10u, u"a", 1u), {20u, u"b", 2u}, {30u, u"c", 3u}}) {
        pages.AddAnchorPosition(u"3", position, name);
        pages.AddBookmark(std::u16string(u"3#") + name, page, {});
    }
    pages.SetFileAlias(u"C#.html", u"1");
    // A bookmark with the exact name goes before positions, so "book#15" leads to page 0 although
    // 15 lies between the anchors at 10 and 20.
    pages.AddBookmark(u"3#15", 0, {});
    const std::u16string_view targets[] = {
        u"C#.html",  u"C#.html#here",  u"one.html#h%65re", u"book#15", u"one.html#here", u"two.html#here",
        u"two.html", u"one.html#lost", u"#note",           u"#lost",   u"lost.html",     u"http://example.org/",
        u"book#5",   u"book#16",       u"book#000020",     u"book#99"};
    for (const std::u16string_view target : targets) pages.AddExternalLink({0, 0, 10, 10}, target);

    CRCOutline& outline = pages.GetOutline();
    outline.AddChild(u"A").SetExternalLink(u"one.html#here");
    CRCOutline& chapter = outline.AddChild(u"B");
    chapter.AddChild(u"C").SetExternalLink(u"two.html");
    chapter.AddChild(u"D").SetExternalLink(u"lost.html");
    chapter.SetExternalLink(u"lost.html");
    outline.AddChild(u"E").SetExternalLink(u"http://example.org/");
    outline.AddChild(u"F").AddChild(u"G");
    document->ResolveLinks();
    // An unknown anchor in a known file falls back to the file's start ("one.html#lost" gives 0),
    // while "#lost" without a file stays outside. Positions lead to anchors: 5 to the one at 10,
    // 16 and 000020 to the one at 20, and 99, past the end, to the last at 30.
    EXPECT_EQ(DescribeLinks(), "0 1 1 0 1 3 2 0 4 out out out 1 2 2 3 ");
    // D, F and G lead nowhere and are gone. B leads nowhere either but stays, without a link,
    // because its child C has a page.
    EXPECT_EQ(DescribeOutline(), "A1 B- C2 Eout ");
    // No item starts on page 4, so the closest one before it counts, C on page 2. Page 0 comes
    // before A and has none.
    EXPECT_EQ(document->FindOutlineItem(4)->GetTitle(), u"C");
    EXPECT_EQ(document->FindOutlineItem(0), nullptr);
    EXPECT_THROW(document->FindOutlineItem(5), CException);
    EXPECT_EQ(outline.GetNextChild(*outline.GetFirstChild())->GetTitle(), u"B");

    document->RemovePage(2);
    // The three links to page 2 have gone with it, and higher numbers moved down by one: 3 became
    // 2 and 4 became 3.
    EXPECT_EQ(DescribeLinks(), "0 1 1 0 1 2 0 3 out out out 1 2 ");
    EXPECT_EQ(DescribeOutline(), "A1 Eout ");
    EXPECT_THROW(document->RemovePage(4), CException);
}

TEST_F(ConvertedDocument, TextIsReadInLinesAndFoundWhereItIs)
{
    AddPages(2);
    AddText(*pages.GetPageContent(0), u"The end", 10, 20);
    AddText(*pages.GetPageContent(0), u"Start", 10, 40);
    AddText(*pages.GetPageContent(0), u"over", 50, 40);
    AddText(*pages.GetPageContent(1), u"again", 10, 20);
    // Pieces at the same height join with a space, lines and pages with a line break. A last page
    // past the end is cut to the real one, but a reversed range throws.
    EXPECT_EQ(document->GetText(0, 99), u"The end\r\nStart over\r\nagain");
    EXPECT_THROW(document->GetText(1, 0), CException);

    const ISmartPtr<ISearchProvider> search = document->CreateSearchProvider();
    // Matches regardless of case and across the line break between "end" and "Start".
    search->Start(u"end start", 0, 0);
    ASSERT_TRUE(search->FindNext(nullptr));
    const qv_quad_list found = search->GetFoundRegions();
    ASSERT_FALSE(found.empty());
    // Text stands on its line; the y axis points down.
    const qv_rect first = found.front().GetBounds();
    EXPECT_LT(first.y, 20);
    EXPECT_GT(first.GetMaxY(), 20);
}

TEST_F(ConvertedDocument, PagesAreShownAsTheyAre)
{
    AddPages(1);
    pages.AddExternalLink({10, 10, 30, 30}, u"low");
    pages.AddExternalLink({20, 20, 30, 30}, u"high");
    const ISmartPtr<Viewer::IDocumentProvider> view = document->CreateViewable();
    EXPECT_EQ(view->GetPageSize(0), qv_size(200, 300));
    EXPECT_EQ(view->GetPageLabel(0), u"1");
    for (const int rotation : {0, 90, 180, 270}) {
        const qv_matrix matrix = view->GetPageMatrix(0, 2, rotation, 7, 9, 144);
        qv_rect box(0, 0, 200, 300);
        box.Transform(matrix);
        // The page of 200 by 300 grows by zoom 2 and by 144/72, fourfold together, to 800 by 1200.
        // Quarter turns swap the sides, and the corner stays at (7, 9).
        const qv_size size = rotation % 180 ? qv_size(1200, 800) : qv_size(800, 1200);
        EXPECT_TRUE(box.IsEqual({7, 9, size}, 1e-6)) << rotation;
    }
    const auto get_target = [&](double x) {
        const auto link = QueryInterface<Viewer::IHotSpotExtLink>(view->GetHotSpots({x, x}, 0, nullptr));
        return link ? link->GetTarget() : std::u16string();
    };
    EXPECT_EQ(get_target(15), u"low");
    // Both links cover 30, as they span 10 to 40 and 20 to 50; the one added later wins.
    EXPECT_EQ(get_target(30), u"high");
    EXPECT_EQ(get_target(60), u"");
    // The view follows its document.
    document->Reset();
    EXPECT_EQ(view->GetPageCount(), 0u);
}
