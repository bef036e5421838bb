/*
 * Imports short pieces of HTML and checks the pages that come of them, by their text, the places
 * and targets of their links, and single pixels of the rendered page. The fixture gives each test
 * its own document, and its Import reads the source and then resolves the links. A loader and a
 * page setup have to be in place before the import they shall act on. Cases that share a document
 * reset it in between, and where a size matters they set up the page again after that, while an
 * import without a reset adds pages behind those already there.
 */
#include "html/RichTextDocument.h"

#include "TestTools.h"
#include "base/Unicode.h"
#include "content/documents/DocProvider.h"
#include "content/objects/ContentWalk.h"
#include "content/objects/RichCollection.h"
#include "content/objects/RichText.h"
#include "platform/App.h"
#include "platform/documents/DocLoader.h"
#include "platform/graphics/BitmapData.h"

#include <functional>
#include <gtest/gtest.h>

using namespace QV;
using namespace QV::XHTML;

namespace {

/// Says what the page is called, and how many pages there may be.
class CNamingLoader final : public IDocLoader {
public:
    // Noted with a blank in front, in the same string as the pages, so that a test can check the
    // order in which files were asked for and pages were made. The null stream means that no
    // picture or style sheet ever arrives through this loader.
    StreamPtr OpenFile(std::u16string_view path, std::u16string_view) override
    {
        events += u" " + std::u16string(path);
        return nullptr;
    }
    ILoadProvider* FindFile(std::u16string_view) override { return nullptr; }
    // Relative links are resolved against this path: a%20b.html turns into a file in the same
    // folder, with its blank decoded.
    std::u16string GetDocumentPath() const override { return u"\\\\qv\\book\\one.html"; }
    std::u16string GetDocumentId() const override { return u"one"; }
    bool IsLocalLink(std::u16string_view path) override
    {
        links += u" " + std::u16string(path);
        return true;
    }
    // The hook runs before the answer is given, so it acts in the middle of an import. With most
    // at 2, a count of 1 is answered with true and a count of 2 with false, which ends the
    // document after two pages.
    bool Continue(std::uint32_t count) override
    {
        events += u" page";
        if (when_asked) when_asked();
        return count < most;
    }

    /// Files and pages, as they were asked for.
    std::u16string events;
    std::function<void()> when_asked;
    // Kept apart from the events, as links would disturb the order of files and pages there.
    std::u16string links;
    // Plenty for the short sources here. The test with the long chapter has to raise it.
    std::uint32_t most = 100;
};

class WebPageTest : public testing::Test {
protected:
    // Links may lead to targets further down the source, so they are resolved when the whole of it
    // has been laid out.
    void Import(std::string_view page, std::uint32_t flags = 0)
    {
        document->ImportMarkup(Tools::MakeStream(page), flags);
        document->ResolveLinks();
    }
    // Line ends are reduced to a single \n and those at the end of the page are dropped, so
    // "one\r\ntwo\r\n" is compared as "one\ntwo". Blanks stay as they are, since some tests are
    // about them.
    std::string GetText(std::uint32_t page = 0)
    {
        std::string text = ToUtf8(document->GetText(page, page));
        std::erase(text, '\r');
        while (text.ends_with('\n')) text.pop_back();
        return text;
    }
    // Looks at the first page alone, so a test that counts links has to keep them all there.
    const CRCDocProvider::Links& GetLinks()
    {
        return dynamic_cast<IRCDocExtension&>(*document).GetProvider().GetPageLinks(0);
    }
    /// In which each text of the first page begins.
    std::vector<const Content::CTextStyle*> GetTextStyles()
    {
        // Takes the style of the first run of each text, in the order in which the objects are
        // visited. The pointers are borrowed from the document and must be used before it is
        // reset.
        std::vector<const Content::CTextStyle*> styles;
        const CRCDocProvider& pages = dynamic_cast<IRCDocExtension&>(*document).GetProvider();
        Content::VisitObjects(pages.GetPageContent(0)->GetCollection(), [&](Content::CBaseObject& object) {
            if (const auto* text = dynamic_cast<Content::CRichText*>(&object))
                styles.push_back(text->GetRuns().Get(0).style);
        });
        return styles;
    }
    // Gives (-1, -1) for a link that leads out of the document and for one whose destination is
    // negative, so a check for a minimum height fails for a link without a target.
    static qv_point GetPlace(const CRCDocProvider::Links::value_type& link)
    {
        qv_point point;
        const auto* local = dynamic_cast<Viewer::IHotSpotLocalLink*>(link.Get());
        return local && local->GetDestination(point) >= 0 ? point : qv_point(-1, -1);
    }

    ISmartPtr<IRichTextDocumentEx> document = CApp::Instance().GetFactory().CreateRichTextDocument();
};

} // namespace

// The outer list starts at 3 and goes on with 4 although two lists stand between its items. The
// value 9 then sets the count anew, so the next item is 10. The inner lists have signs and numbers
// of their own, or no marker at all, as for m.
TEST_F(WebPageTest, ListsCountOnBehindListsInside)
{
    Import("<ol start=3><li>a<ul><li>x</ul><ul style='list-style-type:none'><li>m</ul><li>b<ol "
           "type=i><li>y<li>z</ol><li value=9>c<li>d</ol>");
    EXPECT_EQ(GetText(), "3.a\n◦x\nm\n4.b\ni.y\nii.z\n9.c\n10.d");
    // However the list inside is displayed.
    for (const char* style : {"display:inline-block", "display:inline", "float:left", "position:absolute"}) {
        // The inner list stands in the second item, so b has to be the third whichever way that
        // list is taken out of the normal flow.
        document->Reset();
        Import("<ol><li>a<li><ul style='list-style:none;" + std::string(style) + "'><li>x</ul><li>b</ol>");
        EXPECT_NE(GetText().find("3.b"), std::string::npos) << style << GetText();
    }
}

// Blanks at the start of the paragraph and a second one behind "a " vanish, as does text of size
// 0, and neither the wbr nor the soft hyphen leaves a trace in the text. In the pre element the
// blanks at the start of a line stay.
TEST_F(WebPageTest, TextKeepsItsBlanksWhereTheyAreSeen)
{
    Import("<style>span {font-size: 0} em::before {content: '<'} em::after {content: '>'}</style>"
           "<p> a <b> b</b> <span>gone</span>c<wbr>d so&shy;ft <em>q</em><br><br>e<pre> 1\n\n  "
           "2\n</pre><div>f</div>g<table>"
           "<tr><td>h</table>i");
    EXPECT_EQ(GetText(), "a b cd soft <q>\ne\n 1\n  2\nf\ng\nh\ni");
}

TEST_F(WebPageTest, LinksLeadToWhatTheyName)
{
    // The loader must outlive the import, as it is asked about the links while the document is
    // worked on.
    CNamingLoader loader;
    document->SetLoader(&loader);
    document->SetPageSetup({}, -1);
    Import("<title>Title</title><a href='#1'>x</a> <a href='#t'>y</a> <a href='#b'>z</a> <a href='a%20b.html#c'>w</a> "
           "<a href='#'>no</a><p style='margin-top:100px'><a href='http://q/?a=%26'>out <b id=1>in</b></a><p>"
           "<a style='display:inline-block' href='#1'>button</a><table id=t><tr><td id=b>cell</table>"
           "<p style='float:left' id=f>note</p><a href='#f'>floating</a>",
           ImportFlag::IdTargets | ImportFlag::TitleOutline);
    const CRCDocProvider::Links& links = GetLinks();
    ASSERT_EQ(links.size(), 7u);
    // The target stands below a margin of 100 pixels, which are 75 points.
    EXPECT_GT(GetPlace(links[0]).y, 75);
    // Between the two targets lies the paragraph with the button, so the table begins clearly
    // lower. Its first cell begins at nearly the same height as the table itself.
    EXPECT_GT(GetPlace(links[1]).y, GetPlace(links[0]).y + 20);
    EXPECT_NEAR(GetPlace(links[2]).y, GetPlace(links[1]).y, 5);
    // Both lead to the same id. That they are not just both unresolved follows from the check of
    // the first one above.
    EXPECT_EQ(GetPlace(links[5]), GetPlace(links[0]));
    EXPECT_GT(GetPlace(links[6]).y, GetPlace(links[1]).y);
    // The target keeps the escape as it was written, while the loader is asked with the decoded
    // path, where %26 has become &. The loader sees no part behind a #, and it isn't asked about
    // links within the page.
    EXPECT_EQ(dynamic_cast<Viewer::IHotSpotExtLink&>(*links[4]).GetTarget(), u"http://q/?a=%26");
    EXPECT_EQ(loader.links, u" \\\\qv\\book\\a b.html http://q/?a=&");
    // The outline item comes from the title element, as TitleOutline is among the flags.
    EXPECT_TRUE(document->FindOutlineItem(0));
}

// A section and an empty span stand right before a heading, and links to either must lead to the
// page where the heading ends up, even when it doesn't fit below the filler and moves on.
TEST_F(WebPageTest, LinksLeadToThePageOfTheHeadingBehindTheirAnchor)
{
    CNamingLoader loader;
    document->SetLoader(&loader);
    // Pages are 60 points high, so fillers from 0 to 56 points move the heading step by step
    // across the end of the first page.
    for (int height = 0; height < 60; height += 4) {
        document->Reset();
        document->SetPageSetup({0, 0, 0, 0, 200, 60}, -1);
        Import("<a href='#a'>x</a> <a href='#b'>y</a><div style='height:" + std::to_string(height) +
                   "pt'>z</div><section id=a><span id=b></span><h2>head</h2></section>",
               ImportFlag::IdTargets);
        // Searches page by page for the heading. The assertion ends the test if no page has it,
        // instead of asking for pages that don't exist.
        std::uint32_t page = 0;
        while (GetText(page).find("head") == std::string::npos) ASSERT_LT(++page, document->GetPageCount());
        qv_point point;
        ASSERT_EQ(GetLinks().size(), 2u);
        // Here the return value itself counts, as it is the number of the page, where GetPlace
        // looks at its sign alone.
        for (const auto& link : GetLinks())
            EXPECT_EQ(dynamic_cast<Viewer::IHotSpotLocalLink&>(*link).GetDestination(point), std::int32_t(page))
                << height;
    }
}

// A block without anything visible still ends a page when its style says so, whether the rule
// stands on the block, on a child or next to an anchor. Two such blocks in a row end one page and
// leave no empty one between them, hence two pages in each case.
TEST_F(WebPageTest, EmptyBlocksMayEndPages)
{
    const std::string before = "page-break-before:always", after = "page-break-after:always";
    for (const std::string& empty :
         {"<div style='" + before + "'></div>", "<div><p style='" + before + "'></p></div>",
          "<div style='" + before + "'><a name=x></a></div>", "<div style='" + after + "'></div>",
          "<div style='" + after + "'></div><div style='" + after + "'></div>"}) {
        document->Reset();
        Import("<p>one</p>" + empty + "<p>two</p><p>three</p><p>four</p>");
        ASSERT_EQ(document->GetPageCount(), 2u) << empty;
        EXPECT_EQ(GetText(), "one") << empty;
        EXPECT_EQ(GetText(1), "two\nthree\nfour") << empty;
    }
}

// Whether the break is wanted before or after the long block, it adds one page to the usual
// number: the title or the last line gets a page of its own. If the rule were applied again
// wherever the block is divided between pages, the count would be far higher.
TEST_F(WebPageTest, LongBlocksBreakPagesAtTheirEdgesAlone)
{
    std::string lines;
    for (int line = 0; line < 1000; ++line) lines += "<p>line</p>";
    Import("<div>" + lines + "</div>");
    const std::uint32_t usual = document->GetPageCount();
    // Makes sure that the block is divided often enough for the comparison to mean something.
    ASSERT_GT(usual, 30u);
    for (const char* edge : {"before", "after"}) {
        document->Reset();
        Import("<p>title</p><div style='page-break-" + std::string(edge) + ":always'>" + lines + "</div><p>end</p>");
        EXPECT_EQ(document->GetPageCount(), usual + 1) << edge;
    }
}

// Eight paragraphs need more than two pages of 60 points, but the loader refuses to go on at the
// second.
TEST_F(WebPageTest, PagesEndWhereTheHostWants)
{
    CNamingLoader loader;
    loader.most = 2;
    document->SetLoader(&loader);
    document->SetPageSetup({0, 0, 0, 0, 200, 60}, -1);
    const std::string lines = "<p>a<p>b<p>c<p>d<p>e<p>f<p>g<p>h";
    Import(lines);
    EXPECT_EQ(document->GetPageCount(), 2u);
    loader.most = 100;
    // Without a reset the new pages are added to the two there are, so the title is on the page
    // with index 2. The rest of the next page depends on how many lines fit, so its first four
    // letters are enough.
    Import("<p>Title<p style='page-break-before:always'>next" + lines);
    EXPECT_EQ(GetText(2), "Title");
    EXPECT_EQ(GetText(3).substr(0, 4), "next");
}

// The hook tries the reset from within the import. It has to be refused with an error and must not
// harm the text that is being laid out, while the same call succeeds once the import is over.
TEST_F(WebPageTest, DocumentsCantBeResetWhileTheyAreFilled)
{
    CNamingLoader loader;
    // Starts as 0, so the test also fails if the hook is never called.
    std::uint32_t code = 0;
    loader.when_asked = [&] { code = Tools::CodeOf([&] { document->Reset(); }); };
    document->SetLoader(&loader);
    Import("one");
    EXPECT_EQ(code, Error::InvalidUse);
    EXPECT_EQ(GetText(), "one");
    document->Reset();
    EXPECT_EQ(document->GetPageCount(), 0u);
}

// Pages are handed over as soon as nothing that follows can change them, which shows in the files
// that are asked for in between.
TEST_F(WebPageTest, FirstPagesAreThereBeforeTheLastAreLaidOut)
{
    CNamingLoader loader;
    document->SetLoader(&loader);
    document->SetPageSetup({0, 0, 0, 0, 200, 200}, -1);
    Import("<div>a<p style='page-break-after:always' id=x>b</p> <img src=1>c<h1 style='page-break-before:always'>"
           "<img src=2>d</h1><div style='border:1px solid'>e<p style='page-break-before:always'><img src=3>f</div>"
           "<p style='page-break-after:always'>g</p><a name=end></a></div><a href='#end'></a>",
           ImportFlag::IdTargets);
    // The first page is done before picture 1 is asked for and the second before picture 2.
    // Picture 3 stands behind a break within a bordered block, and it is asked for before the
    // third page is done. The last break is followed by an empty anchor and an empty link, which
    // get no page of their own.
    EXPECT_EQ(loader.events, u" page 1 page 2 3 page page");
    ASSERT_EQ(document->GetPageCount(), 4u) << "no empty one at the end";
    const char* const texts[] = {"a\nb", "c", "d\ne", "f\ng"};
    for (std::uint32_t page = 0; page < 4; ++page) EXPECT_EQ(GetText(page), texts[page]);
}

// Compares a long source that is laid out while it is read with one that has the same visible
// content, page by page. An element placed at the top of the first page forces the import to read
// everything before the first page is made.
TEST_F(WebPageTest, LongChaptersBecomePagesWhileTheyAreReadAsIfTheyWereReadFirst)
{
    std::string page = "<body bgcolor=silver><div style='margin:30px; padding:20px'>";
    // The floats come with every seventh section and the boxes with every eleventh, so pages end
    // at ever different combinations of floats, borders, lists and margins.
    for (int number = 0; number < 2000; ++number) {
        page += "<div style='padding:1px 5px 9px; margin:13px'><p>Word " + std::to_string(number) +
                "<ul><li><p>item<li>item</ul></div><h2>Title</h2>";
        if (number % 7 == 0) page += "<div style='float:left; height:40px'>beside</div>one<br>two<br>three";
        if (number % 11 == 0) page += "<div style='border:1px solid'><p>box</div>";
    }
    // What may stand on the first page has to be read before that is made.
    const std::string late = "<div style='position:absolute; top:0'>late</div>";
    page += "</div><img src=last>";
    CNamingLoader loader;
    // Two thousand sections need far more pages of this size than the default of 100 would allow.
    loader.most = 10000;
    document->SetLoader(&loader);
    document->SetPageSetup({20, 20, 20, 20, 300, 300}, -1);
    // Collects the text of each page and the bounds of the first object on it. Each page must
    // therefore hold at least one object.
    const auto get_pages = [&] {
        std::vector<std::u16string> pages;
        std::vector<qv_rect> places;
        for (std::uint32_t number = 0; number < document->GetPageCount(); ++number) {
            pages.push_back(document->GetText(number, number));
            const auto content = dynamic_cast<IRCDocExtension&>(*document).GetProvider().GetPageContent(number);
            places.push_back(content->GetCollection().GetList().front()->GetParentBounds());
        }
        return std::pair(pages, places);
    };
    Import(page + late);
    // The last picture of the source was asked for before the first page was reported, so the
    // source had been read to its end by then.
    EXPECT_LT(loader.events.find(u" last"), loader.events.find(u" page"));
    EXPECT_NE(GetText(0).find("late"), std::string::npos);
    document->Reset();
    document->SetPageSetup({20, 20, 20, 20, 300, 300}, -1);
    // The late block is commented out and the link at the end is empty, so nothing visible is
    // added and the pages have to equal those of the plain source below.
    Import(page + "<!--" + late + "--><a style='top: absolute'></a>");
    const auto [texts, places] = get_pages();

    document->Reset();
    document->SetPageSetup({20, 20, 20, 20, 300, 300}, -1);
    // The events of the earlier imports would otherwise be found first.
    loader.events.clear();
    Import(page);
    // No other file is asked for before the last picture, and each page adds the five characters
    // of " page". A position beyond 100 thus means that at least 21 pages were done by then.
    EXPECT_GT(loader.events.find(u" last"), 100u);
    const auto [same_texts, same_places] = get_pages();
    // The loop uses one index for both lists, so their sizes have to agree first.
    ASSERT_EQ(texts.size(), same_texts.size());
    for (std::size_t number = 0; number < texts.size(); ++number) {
        // Ends at the first page that differs, as those behind it would most likely differ too.
        ASSERT_EQ(texts[number], same_texts[number]) << number;
        ASSERT_NEAR(places[number].height, same_places[number].height, 0.01) << number;
    }
}

// The text is laid out at a width of 100 and becomes a page that is both returned and found in the
// document. The \r divides paragraphs, so it is read back as a line end. A text without content
// gives no page.
TEST_F(WebPageTest, FragmentsAreOnePageAsLongAsTheyNeed)
{
    const auto text = CApp::Instance().CreateRichText();
    text->InsertText(0, u"One\rTwo", nullptr);
    const auto page = document->LayoutRichText(*text, 100, ImportFlag::Wrap);
    ASSERT_TRUE(page);
    EXPECT_EQ(GetText(), "One\nTwo");
    EXPECT_FALSE(document->LayoutRichText(*CApp::Instance().CreateRichText(), 100, 0));
}

// Thirty levels would use up the width of the page if each were indented in full: at the customary
// 40 pixels, the block quotes alone would begin 1200 pixels from the left. The text then had to
// run in a column of single letters over many pages, which the limit of four rules out.
TEST_F(WebPageTest, NothingLeavesThePageHoweverDeepItLies)
{
    const auto nest = [](std::string_view tags) {
        std::string text;
        for (int level = 0; level < 30; ++level) text.append(tags).append("answer to an answer");
        return text;
    };
    for (const std::string_view tags : {"<blockquote>", "<ul><li>", "<table><tr><td style='padding:9pt'>"}) {
        SCOPED_TRACE(tags);
        document->Reset();
        Import(nest(tags));
        auto& pages = dynamic_cast<IRCDocExtension&>(*document).GetProvider();
        ASSERT_LE(pages.GetPageCount(), 4u) << "one letter below the other";
        // A clip on a column would cut off what reaches beyond it, so none may be set.
        for (std::uint32_t page = 0; page < pages.GetPageCount(); ++page)
            for (const Content::CBaseObject* column : pages.GetPageContent(page)->GetCollection().GetList())
                EXPECT_FALSE(column->GetLook().clip);
    }
}

// On a page 300 wide, the first link stands right of the second, the first cell is at the right
// edge and the second in the left half. The item ends at about 270, as the usual indent of 40
// pixels is 30 points. The paragraph marked as ltr begins at the left again.
TEST_F(WebPageTest, PagesMayBeReadFromTheRight)
{
    document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
    Import("<html dir=rtl><body style='margin:0'>שלום <a href='http://1'>אחד</a> <a href='http://2'>שתיים</a>"
           "<table><tr><td><a href='http://3'>א</a><td><a href='http://4'>ב</a></table><ul><li><a href='http://5'>ג</a>"
           "</ul><p dir=ltr><a href='http://6'>one</a>");
    std::vector<qv_rect> areas;
    for (const auto& link : GetLinks()) areas.push_back(Viewer::GetLinkArea(*link));
    ASSERT_EQ(areas.size(), 6u);
    EXPECT_GT(areas[0].x, areas[1].GetMaxX());
    EXPECT_GT(areas[1].x, 150);
    EXPECT_GT(areas[2].x, 250);
    EXPECT_LT(areas[3].x, 150);
    EXPECT_NEAR(areas[4].GetMaxX(), 270, 12) << "behind its marker";
    EXPECT_LT(areas[5].x, 1);
}

// A link or an empty element with a direction of its own leaves the direction of a line with other
// words alone. Where the link is the sole visible text of its line, its direction counts, even
// with a blank or a break behind it.
TEST_F(WebPageTest, WordsDontTurnTheirLineRound)
{
    const struct {
        std::string_view paragraph;
        bool is_right_to_left;
    } cases[] = {{"<p dir=rtl><a href='http://x' dir=ltr>Office</a><b dir=rtl></b> כולל", true},
                 {"<p><b dir=rtl></b><a href='http://x' dir=rtl>דנה</a> writes", false},
                 // Alone in its line.
                 {"<p>Dana<br><a href='http://x' dir=rtl>שלום.</a> <br>", true},
                 {"<p><a href='http://x' dir=rtl>שלום.</a>&nbsp;", true}};
    for (const auto& [paragraph, is_right_to_left] : cases) {
        document->Reset();
        document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
        Import("<body style='margin:0'>" + std::string(paragraph));
        const qv_rect area = Viewer::GetLinkArea(*GetLinks().at(0));
        // Measures the gap between the link and the edge where the line begins. For a line from
        // the right that is 300 minus the right end of the link, otherwise its left end.
        EXPECT_NEAR(is_right_to_left ? 300 - area.GetMaxX() : area.x, 0, 1) << paragraph;
        EXPECT_EQ(GetTextStyles().back()->IsRightToLeft(), is_right_to_left) << paragraph;
    }
}

// The characters of the first paragraph are used in both languages. Those of a second paragraph,
// which are simplified Chinese, or the lang attribute decide for the first paragraph too, so the
// font can't be chosen from the paragraph alone.
TEST_F(WebPageTest, ParagraphsHaveTheFontOfTheirLanguage)
{
    // The first one alone could be Japanese.
    for (const auto& [page, family] :
         {std::pair("<p>人民", u"MS Mincho"), {"<p>人民<p>电话", u"SimSun"}, {"<html lang=zh><p>人民", u"SimSun"}}) {
        document->Reset();
        Import(page);
        EXPECT_EQ(GetTextStyles().at(0)->GetTextFont().GetFace().family, family) << page;
    }
}

// At the usual font size of 12 points 6em are 72 points, and so is an inch.
TEST_F(WebPageTest, DrawingsAreAsLargeAsPictures)
{
    Import("<a href='http://q'><svg width='6em' height='1in'><path d='M0 0H96V96H0'/></svg></a>");
    ASSERT_EQ(GetLinks().size(), 1u);
    const qv_size size = Viewer::GetLinkArea(*GetLinks()[0]).GetSize();
    EXPECT_NEAR(size.width, 72, 0.1);
    EXPECT_NEAR(size.height, 72, 0.1);
}

TEST_F(WebPageTest, PicturesThatFillTheirPlaceKeepTheirShape)
{
    // The drawing is twice as wide as high and the page is 300 by 600 points. A height of 20% is
    // 120, so the width becomes 240. With both sides at 100% the width of 300 sets the limit,
    // which leaves 150 for the height. Two fixed lengths are taken as they are: 50 by 100 pixels
    // are 37.5 by 75 points. In the last case 72 by 36 points grow by 3 points of padding on each
    // side to 78 by 42, and the border isn't part of the link's area.
    const struct {
        std::string_view style;
        qv_size size;
    } cases[] = {
        {"width:100%;height:100%", {300, 150}},  {"height:20%", {240, 120}},
        {"width:50px;height:100px", {37.5, 75}}, {"width:400px;max-width:100px", {75, 37.5}},
        {"display:block;width:50%", {150, 75}},  {"display:block;width:96px;padding:4px;border:1px solid", {78, 42}},
    };
    for (const auto& [style, size] : cases) {
        document->Reset();
        document->SetPageSetup({0, 0, 0, 0, 300, 600}, -1);
        Import("<body style='margin:0'><a href='http://q'><svg viewBox='0 0 20 10' style='" + std::string(style) +
               "'><path d='M0 0H20V10H0'/></svg></a>");
        ASSERT_EQ(GetLinks().size(), 1u) << style;
        const qv_rect area = Viewer::GetLinkArea(*GetLinks()[0]);
        EXPECT_NEAR(area.width, size.width, 0.1) << style;
        EXPECT_NEAR(area.height, size.height, 0.1) << style;
    }
}

// A block made by a style sheet gets its own line, but a hidden one leaves neither text nor an
// empty line.
TEST_F(WebPageTest, StyleSheetsMayAddLines)
{
    Import("<style>.note::before {content: 'Warning'; display: block} .note::after {content: '.'; display: block; "
           "visibility: hidden}</style><div class=note><p>Do not open</p></div>next");
    EXPECT_EQ(GetText(), "Warning\nDo not open\nnext");
}

// What decides is whether the line can be seen, not what it contains: the x is left out when it is
// hidden or cut to no height, and a visible full stop stays. In the third case the later height
// replaces the 0, so the x shows again.
TEST_F(WebPageTest, LinesThatOnlyEndFloatsAreToldByTheirStyle)
{
    const std::pair<std::string, std::string> cases[] = {
        {"content: 'x'; visibility: hidden", "a\nb"},
        {"content: 'x'; height: 0; overflow: hidden", "a\nb"},
        {"content: 'x'; height: 0; height: auto", "a\nx\nb"},
        {"content: '.'", "a\n.\nb"},
    };
    for (const auto& [style, text] : cases) {
        document->Reset();
        Import("<style>div::after {display: block; " + style + "}</style><div>a</div>b");
        EXPECT_EQ(GetText(), text) << style;
    }
}

TEST_F(WebPageTest, LettersAreAsDarkAsTheyShould)
{
    // The darkest value to be found on a white page, from 0 for black to 255 for nothing drawn.
    // Black at an opacity of 0.4 gives 255 * 0.6 = 153. Transparent letters that shall cut out
    // their background are drawn in full, and with NoColors the black page stays white.
    const struct {
        std::string_view page;
        std::uint32_t flags;
        int darkest;
    } cases[] = {
        {"<p style='color:transparent'>M<u>M</u>", 0, 255},
        {"<p style='color:rgba(0,0,0,.4)'>MM", 0, 153},
        {"<p style='color:transparent;-webkit-background-clip:text'>MM", 0, 0},
        {"<body bgcolor=black text=white><p>&nbsp;", ImportFlag::NoColors, 255},
    };
    for (const auto& [source, flags, wanted] : cases) {
        document->Reset();
        document->SetPageSetup({0, 0, 0, 0, 300, 100}, -1);
        // Strokes this thick cover whole pixels, so the smoothed edges of the letters don't decide
        // the result.
        Import("<style>p {font: bold 60pt Arial; margin: 0}</style>" + std::string(source), flags);
        // At 72 dots per inch a point is a pixel, so the page fills the buffer of 300 by 100
        // pixels with four bytes each.
        const auto page = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 72, 0, 0);
        std::vector<std::uint8_t> pixels(300 * 100 * 4);
        dynamic_cast<Graphics::IBitmapDataEx&>(*page).ReadBGRA(0, 0, 300, 100, pixels);
        int darkest = 255;
        // Reads the blue byte alone, which is enough as the colours here are shades of grey.
        for (std::size_t pixel = 0; pixel < pixels.size(); pixel += 4) darkest = std::min<int>(darkest, pixels[pixel]);
        EXPECT_NEAR(darkest, wanted, 3) << source;
        // Letters that can't be seen are still part of the text.
        EXPECT_FALSE(GetText().empty());
    }
}

// The two floats stand side by side without a blank in the source, so one has to be added between
// their words.
TEST_F(WebPageTest, WordsOfMenusStandApart)
{
    Import("<div><a style='display:block;float:left' href='http://a'>Home</a><a style='display:block;float:left' "
           "href='http://b'>About</a></div>");
    EXPECT_EQ(GetText(), "Home About");
    EXPECT_EQ(GetLinks().size(), 2u);
}

TEST_F(WebPageTest, PicturesMayStandInThePageItself)
{
    // One black pixel.
    const std::string picture =
        "data:image/bmp;base64,Qk06AAAAAAAAADYAAAAoAAAAAQAAAAEAAAABABgAAAAAAAQAAAAAAAAAAAAAAAAAAA"
        "AAAAAAAAAAAA==";
    document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
    Import("<link rel=stylesheet href='data:text/css,body{margin:0}'><style>div {padding: 30pt 0; background: url(" +
           picture + ")}</style><img width=96 height=96 src='" + picture + "'><div>&nbsp;</div>");
    const auto page = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 72, 0, 0);
    // The picture is 72 points high and stands at the top, so the first row of pixels hits it. The
    // second lies in the block below, whose padding alone makes it 60 points high, and shows the
    // repeated background.
    for (const std::uint32_t y : {10u, 100u}) {
        std::uint8_t pixel[4];
        dynamic_cast<Graphics::IBitmapDataEx&>(*page).ReadBGRA(10, y, 1, 1, pixel);
        EXPECT_LT(pixel[1], 100) << y;
    }
}

// The long word in the second column claims all the room it can get. The first column must still
// be wide enough for the words that the style sheet adds to the 5, or "inclusive" would be broken.
TEST_F(WebPageTest, ColumnsHaveRoomForTextOfStyleSheets)
{
    Import("<style>.b::before {content: 'about '} .b::after {content: ' EUR inclusive'}</style><table><tr><td "
           "class=b>5<td>" +
           std::string(400, 'x') + "</table>");
    EXPECT_NE(GetText().find("inclusive"), std::string::npos) << GetText();
}

// There is no blank between the four elements and the text among them, so the column has to be as
// wide as the whole word and not as its longest piece.
TEST_F(WebPageTest, ColumnsHaveRoomForWordsOfSeveralElements)
{
    Import("<table><tr><td><b>W</b>ord<i>Press</i>is<u>good</u><td>" + std::string(400, 'x') + "</table>");
    EXPECT_NE(GetText().find("WordPressisgood"), std::string::npos) << GetText();
}

TEST_F(WebPageTest, NoLineRunsFromLinkToLink)
{
    document->SetPageSetup({0, 0, 0, 0, 300, 100}, -1);
    Import("<a href='http://a' style='margin-right:60px'>one</a><a href='http://b'>two</a>");
    ASSERT_EQ(GetLinks().size(), 2u);
    const auto page = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 72, 0, 0);
    // Tests one column of pixels over the full height of the page. Points can be used as pixels
    // here because the page is rendered at 72 dots per inch.
    const auto is_blank = [&](double x) {
        for (std::uint32_t y = 0; y < 100; ++y) {
            std::uint8_t pixel[4];
            dynamic_cast<Graphics::IBitmapDataEx&>(*page).ReadBGRA(std::uint32_t(x), y, 1, 1, pixel);
            if (pixel[1] < 200) return false;
        }
        return true;
    };
    const qv_rect one = Viewer::GetLinkArea(*GetLinks()[0]), two = Viewer::GetLinkArea(*GetLinks()[1]);
    // Shows that the test for blank columns does find the letters or their underline. The gap of
    // 60 pixels between the links is then checked in its middle.
    EXPECT_FALSE(is_blank(one.x + one.width / 2));
    EXPECT_TRUE(is_blank((one.GetMaxX() + two.x) / 2));
}

// The background is set on the head of the table and has to show in its empty cell, but not in the
// row of the body. At 96 dots per inch a CSS pixel is a pixel of the picture, so about 90 dark
// rows are expected, counted down the middle of the table.
TEST_F(WebPageTest, CellsHaveTheColorOfTheirRow)
{
    document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
    Import("<style>body {margin: 0} thead {background: black}</style>"
           "<table cellspacing=0 width=90><thead><tr><td height=90><tbody><tr><td height=90></table>");
    const auto page = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 96, 0, 0);
    std::uint32_t dark_rows = 0;
    for (std::uint32_t y = 0; y < 300; ++y) {
        std::uint8_t pixel[4];
        dynamic_cast<Graphics::IBitmapDataEx&>(*page).ReadBGRA(45, y, 1, 1, pixel);
        dark_rows += pixel[0] < 100;
    }
    EXPECT_NEAR(dark_rows, 90, 10);
}

TEST_F(WebPageTest, HostilePagesEnd)
{
    const auto repeat = [](std::string_view text, int count) {
        std::string all;
        while (count-- > 0) all += text;
        return all;
    };
    Import(repeat("<div><table><tr><td><span style='float:left'>", 3000) + "deep");
    // At this depth the letters of the last word may stand on lines of their own, so line ends are
    // removed before the comparison.
    std::string end = ToUtf8(document->GetText(0, document->GetPageCount()));
    std::erase_if(end, [](char unit) { return unit == '\r' || unit == '\n'; });
    EXPECT_TRUE(end.ends_with("deep")) << end;
    // Each paragraph wants a page, and 5000 are too many for the import. It ends with an error,
    // but the pages made so far remain.
    EXPECT_EQ(Tools::CodeOf([&] { Import("<style>p {page-break-before: always}</style>" + repeat("<p>x", 5000)); }),
              Error::InvalidFormat);
    EXPECT_GT(document->GetPageCount(), 1000u) << "what was laid out stays";
}

TEST_F(WebPageTest, LinesAreCountedWhereverTheyStand)
{
    // Empties the budget, so that the import can use no more than what it is granted for its own
    // source.
    CStepBudget& lines = dynamic_cast<IRCDocExtension&>(*document).GetProvider().GetBudget().text_parts;
    lines.Take(lines.GetLeft());
    std::string rows, letters;
    for (int row = 0; row < 1000; ++row) rows += "<tr><td>a<td>b<td>c", letters += "a b c ";
    EXPECT_EQ(Tools::CodeOf([&] { Import("<table>" + rows); }), 0u) << "as many as so long a source may have";
    lines.Take(lines.GetLeft());
    // Both sources have 3000 letters to place, but here each row takes 6 characters of source
    // instead of 19. The shorter source is granted less, so the same number of lines is too many.
    EXPECT_EQ(Tools::CodeOf([&] { Import("<p style='width: 1pt'>" + letters); }), Error::InvalidFormat);
}
