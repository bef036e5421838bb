// Paragraphs become lines and blocks, and these stand on pages.
#include "html/flow/PlaceContext.h"

#include "content/RCHolder.h"
#include "content/objects/RichText.h"
#include "content/objects/RichVector.h"
#include "html/ImportProps.h"
#include "html/flow/Layouter.h"
#include "html/flow/TextStyles.h"
#include "html/source/HtmlDocument.h"
#include "html/source/Provider.h"
#include "html/style/ComputedStyle.h"

#include <gtest/gtest.h>

namespace QV::XHTML {

namespace {

// Stands in for the layouter and holds the least a place context needs: a parsed body, styles and
// a page size. Tests add content to the context and then call Place, which finishes it, so nothing
// can be added afterwards.
class CLayout final : public ILayouter {
public:
    explicit CLayout(double width, double height = 1000) : area_(0, 0, width, height)
    {
        // The order matters: the provider needs the parsed page, its start yields the body, and
        // the context takes its style from that.
        page_.ParseText("<body>");
        provider_ = std::make_unique<CXHTMLProvider>(page_.GetRoot(), root_, rules_, nullptr);
        body = provider_->Start(nullptr).body;
        context = MakeRef<CXHTMLPlaceContext>(width, body->GetStylePtr(), body);
    }

    StylePtr MakeStyle(std::string_view declarations = {}, IStyle* parent = nullptr)
    {
        const StylePtr style = (parent ? *parent : *body->GetStyle()).CreateStyle();
        for (const CSS::SDeclaration& declaration : CSS::ParseDeclarations(declarations))
            style->SetProperty(declaration.name, declaration.value);
        return style;
    }
    FragmentPtr MakeText(std::u16string_view text, const StylePtr& style, std::uint32_t flags = 0)
    {
        return MakeRef<CContentFragment>(text, &styles_.Get(*style), style, nullptr, flags);
    }
    void AddText(std::u16string_view text, std::string_view declarations = {})
    {
        context->AddFragment(MakeText(text, MakeStyle(declarations)));
    }
    // The first flush ends a line that is still open, so that it isn't drawn into the new block.
    // The second one puts the text into the block before that is closed. The declarations apply to
    // both the block and its text.
    void AddParagraph(std::u16string_view text, std::string_view declarations = {})
    {
        context->FlushLine(true);
        context->OpenBlock(MakeStyle(declarations), nullptr);
        AddText(text, declarations);
        context->FlushLine(true);
        context->CloseBlock();
    }
    /// Something that stands at the side.
    void AddFloat(double width, double height, std::string_view side = "left")
    {
        const StylePtr style = MakeStyle("float: " + std::string(side));
        const auto box = MakeRef<CXHTMLPlaceContext>(width, style, body);
        box->NewLine(height);
        box->Finish();
        context->AddFragment(MakeRef<CContentFragment>(box, style, nullptr, qv_size(width, height)));
    }

    struct Line {
        std::u16string text;
        double x, y;
    };
    /// As the pages show them.
    std::vector<std::vector<Line>> Place()
    {
        // Places one page after the other until the context no longer reports a part. The limit of
        // 50 keeps a layout that makes no progress from running forever.
        context->Finish();
        std::vector<std::vector<Line>> pages;
        qv_point origin;
        for (PlaceState state = PlaceState::Part; state == PlaceState::Part && pages.size() < 50;) {
            const auto content = holder_.CreateRichContent(area_.width, area_.height, 0);
            SPageArea page{area_, *this};
            // The context asks for this through PageHasContent, so it has to start anew with each
            // page.
            has_content_ = false;
            double bottom = 0;
            const Content::CCopyScope scope(*content, {});
            state = context->PlaceContent(content->GetCollection(), origin, page, bottom);
            // Moves the content up by what the page has taken. If a page of 45 is cut at 40, the
            // next one goes on at 40 and no line is lost or halved.
            origin.y -= page.cut.value_or(area_.height);
            pages.emplace_back();
            for (Content::CBaseObject* object : content->GetCollection().GetList()) {
                if (object->GetObjectType() != Content::ObjectType::Text) continue;
                const auto& text = static_cast<Content::CRichText&>(*object);
                // The last two values of the matrix are its shift, and so the place of the text on
                // the page.
                pages.back().push_back({text.GetText(), text.GetOwnMatrix().e, text.GetOwnMatrix().f});
            }
        }
        return pages;
    }

    // ILayouter

    void AddLink(const qv_rect&, std::u16string_view) override {}
    void AddAnchor(const qv_point&, std::u16string_view) override {}
    bool PageHasContent() const override { return has_content_; }
    void SetPageHasContent() override { has_content_ = true; }
    void CountRuns(std::size_t) override {}
    ISmartPtr<Content::ISharedBitmap> GetPicture(std::u16string_view) override { return nullptr; }

private:
    CRCHolder holder_;
    // Members are built in the order of their declaration, so the holder comes before the content
    // made from it, and that before the styles that measure with it.
    const ISmartPtr<Content::CRichContent> measuring_ =
        holder_.CreateRichContent(1, 1, Content::ContentOption::ComplexText);
    CTextStyles styles_{*measuring_};
    StylePtr root_ = MakeRef<CXHTMLStyle>(CImportProps());
    CSS::CManager rules_;
    CHTMLDocument page_;
    std::unique_ptr<CXHTMLProvider> provider_;
    qv_rect area_;
    bool has_content_ = false;

public:
    // Declared last and so destroyed first, while the provider and the parsed page still exist.
    EntityPtr body;
    PlaceContextPtr context;
};

// Puts a bar between the lines, so that a whole layout can be compared as one string such as "one
// two|three".
std::u16string Join(const std::vector<CLayout::Line>& lines)
{
    std::u16string text;
    for (const auto& line : lines) text += (text.empty() ? u"" : u"|") + line.text;
    return text;
}

} // namespace

// Blanks at the end of a line vanish, a number isn't divided at its comma, and a word of 15
// letters is broken after the ten that fit. Japanese text may end a line between two characters
// without any blank.
TEST(PlaceContext, LinesEndWhereTheirScriptAllowsIt)
{
    const struct {
        std::u16string_view text;
        double width;
        std::u16string_view lines;
    } cases[] = {
        // Ten letters of Courier New in 10 points are 60 points wide.
        {u"one two three  four", 60, u"one two|three|four"},
        {u"10,000.00 km", 60, u"10,000.00|km"},
        {u"abcdefghijklmno p", 60, u"abcdefghij|klmno p"},
        {u"日本語の文章です。", 50, u"日本語の文|章です。"},
    };
    for (const auto& [text, width, lines] : cases) {
        // The small addition keeps rounding from pushing out a letter that just fits.
        CLayout layout(width + 0.1);
        layout.AddText(text, "font: 10pt 'Courier New'");
        layout.context->FlushLine(true);
        EXPECT_EQ(Join(layout.Place()[0]), lines);
    }
}

// Ten letters fit into a line. Blanks at its start are given up as far as needed: four before
// eight letters shrink to two, and twenty before an x to nine. Blanks at the end are dropped and
// never make a line of their own.
TEST(PlaceContext, BlanksThatAreKeptEndNoLine)
{
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        {u"  |            ", u"  |"},
        {u"  abc     defghijk", u"  abc|defghijk"},
        {u"    abcdefgh", u"  abcdefgh"},
        {u"                    x", u"         x"},
        {u"  abcdefghijklm", u"abcdefghij|klm"},
        // Narrower blanks make room for drawings.
        {u"  |       #   ", u"  |       #"},
        // Rules stay one line, but signs that say something stay legible.
        {u"+-------------+", u"+-------------+"},
        {u"+[>+++<-]+++++", u"+[>+++<-]+|++++"},
    };
    for (const auto& [text, lines] : cases) {
        CLayout layout(60.1);
        layout.AddText(text, "font: 10pt 'Courier New'; white-space: pre");
        layout.context->FlushLine(true);
        EXPECT_EQ(Join(layout.Place()[0]), lines);
    }
}

// The word begins in one style and ends in another, with no blank between. All its eight letters
// move to the second line, though "tw" would still fit on the first.
TEST(PlaceContext, WordsOfSeveralStylesStayWhole)
{
    CLayout layout(60.1);
    layout.AddText(u"one tw", "font: 10pt 'Courier New'");
    layout.AddText(u"othree", "font: bold 10pt 'Courier New'");
    layout.AddText(u" four", "font: 10pt 'Courier New'");
    layout.context->FlushLine(true);
    EXPECT_EQ(Join(layout.Place()[0]), u"one|twothree|four");
}

TEST(PlaceContext, LinesGoRoundWhatFloats)
{
    CLayout layout(120.1);
    constexpr std::string_view style = "font: 10pt/12pt 'Courier New'";
    // Two lines of 12 points fit beside the float, each with room for ten letters. The third
    // begins at 24, where the float ends, and has the full width again.
    layout.AddFloat(60, 24);
    layout.AddText(u"aaaaaaaaaa bbbbbbbbbb cccccccccc dddddddd", style);
    layout.context->FlushLine(true);
    const auto lines = layout.Place()[0];
    ASSERT_EQ(Join(lines), u"aaaaaaaaaa|bbbbbbbbbb|cccccccccc dddddddd");
    EXPECT_DOUBLE_EQ(lines[1].x, 60);
    EXPECT_DOUBLE_EQ(lines[2].x, 0);
    EXPECT_DOUBLE_EQ(lines[2].y - lines[1].y, 12);

    // No word fits beside it, so the text goes on below.
    CLayout narrow(120.1);
    // Beside this float 20 points are left, room for three letters.
    narrow.AddFloat(100, 50, "right");
    narrow.AddText(u"aaaaaaaaaa bb", style);
    narrow.context->FlushLine(true);
    const auto below = narrow.Place()[0];
    EXPECT_EQ(Join(below), u"aaaaaaaaaa bb");
    EXPECT_GT(below[0].y, 50);

    // A float without height ends where it begins.
    CLayout flat(50);
    flat.AddFloat(45, 0);
    flat.AddParagraph(u"aa bb", style);
    EXPECT_EQ(Join(flat.Place()[0]), u"aa bb");

    // Wider than the page, with text behind it.
    CLayout wide(50);
    wide.AddFloat(800, 20);
    wide.AddText(u"aa bb", style);
    wide.context->FlushLine(true);
    EXPECT_EQ(Join(wide.Place()[0]), u"aa bb");
}

// Of margins that meet, the largest counts: between a and b that is 20, which makes 30 with the
// height of the line. Between b and c it is the 30 of the block, as the empty paragraph adds
// nothing. The padding of 5 then keeps the margin of c inside the block, so its 10 are added, and
// below c the same happens with 20 + 5 + 10.
TEST(PlaceContext, MarginsCollapseAndPaddingsKeepThemInside)
{
    constexpr std::string_view style = "font: 10pt/10pt 'Courier New'; margin: 10pt 0 20pt";
    CLayout layout(200);
    layout.AddParagraph(u"a", style);
    layout.AddParagraph(u"b", style);
    // Nothing to be seen, so its margins join the others.
    layout.AddParagraph(u" ", "margin: 15pt");
    layout.context->OpenBlock(layout.MakeStyle("padding: 5pt; margin-top: 30pt"), nullptr);
    layout.AddParagraph(u"c", style);
    layout.context->CloseBlock();
    layout.AddParagraph(u"d", style);
    const auto lines = layout.Place()[0];
    ASSERT_EQ(Join(lines), u"a|b|c|d");
    EXPECT_DOUBLE_EQ(lines[1].y - lines[0].y, 30);
    EXPECT_DOUBLE_EQ(lines[2].y - lines[1].y, 10 + 30 + 5 + 10);
    EXPECT_DOUBLE_EQ(lines[2].x, 5);
    EXPECT_DOUBLE_EQ(lines[3].y - lines[2].y, 10 + 20 + 5 + 10);
}

TEST(PlaceContext, MarkersStandBesideTheFirstLineOfTheirItem)
{
    constexpr std::string_view style = "font: 10pt 'Courier New'";
    // A marker outside ends 6 points before the item, which begins at 30. Its two letters take 12,
    // so it starts at 12 and the line keeps room for 20 letters. Inside it starts at 30 and uses
    // up part of the line, so the second word no longer fits.
    for (const bool outside : {true, false}) {
        CLayout layout(150.1);
        const StylePtr item = layout.MakeStyle("margin-left: 30pt");
        layout.context->OpenBlock(item, nullptr);
        const FragmentPtr marker = layout.MakeText(u"1.", layout.MakeStyle(style), FragmentFlag::Marker);
        layout.context->AddMarker(marker, outside, 6);
        layout.AddParagraph(u"aaaaaaaaaa bbbbbbbbb cc", style);
        layout.context->CloseBlock();
        const auto lines = layout.Place()[0];
        ASSERT_EQ(Join(lines), outside ? u"1.aaaaaaaaaa bbbbbbbbb|cc" : u"1.aaaaaaaaaa|bbbbbbbbb cc");
        EXPECT_NEAR(lines[0].x, outside ? 12 : 30, 0.01);
        EXPECT_DOUBLE_EQ(lines[1].x, 30);
    }
}

// The item has no text, yet its marker gets a line, and the next paragraph begins below the float
// of 300 points instead of beside it.
TEST(PlaceContext, ItemsAreAsHighAsWhatFloatsInThem)
{
    CLayout layout(200);
    layout.context->OpenBlock(layout.MakeStyle("margin-left: 30pt"), nullptr);
    layout.context->AddMarker(layout.MakeText(u"1.", layout.MakeStyle(), FragmentFlag::Marker), true, 6);
    layout.AddFloat(100, 300);
    layout.context->FlushLine(true);
    layout.context->CloseBlock();
    layout.AddParagraph(u"behind");
    const auto lines = layout.Place()[0];
    ASSERT_EQ(Join(lines), u"1.|behind");
    EXPECT_LT(lines[0].x, 30);
    EXPECT_GT(lines[1].y - lines[0].y, 290);
}

// The second block opens before the first has any line, so both markers wait for the same text.
// The outer one comes first and stands at 30 - 6 - 12 = 12.
TEST(PlaceContext, MarkersOfListsThatBeginWithEachOtherShareALine)
{
    constexpr std::string_view style = "font: 10pt 'Courier New'";
    CLayout layout(200);
    for (const std::u16string_view text : {u"1.", u"*"}) {
        layout.context->OpenBlock(layout.MakeStyle("padding-left: 30pt"), nullptr);
        layout.context->AddMarker(layout.MakeText(text, layout.MakeStyle(style), FragmentFlag::Marker), true, 6);
    }
    layout.AddParagraph(u"a", style);
    const auto lines = layout.Place()[0];
    ASSERT_EQ(Join(lines), u"1.*a");
    EXPECT_NEAR(lines[0].x, 12, 0.01);
}

// Boxes of 80 points never fit into 50. Each still has to be placed on a line of its own, neither
// skipped nor tried again and again.
TEST(PlaceContext, WhatIsTooWideComesOnce)
{
    CLayout layout(50);
    const StylePtr style = layout.MakeStyle("display: inline-block");
    for (int count = 0; count < 2; ++count) {
        const auto box = MakeRef<CXHTMLPlaceContext>(80, style, layout.body);
        box->AddFragment(layout.MakeText(u"box", layout.MakeStyle()));
        box->FlushLine(true);
        // The box has to be finished first, as its height is known only then.
        layout.context->AddFragment(MakeRef<CContentFragment>(box, style, nullptr, qv_size(80, box->Finish().height)));
    }
    layout.context->FlushLine(true);
    EXPECT_EQ(Join(layout.Place()[0]), u"box|box");
}

TEST(PlaceContext, PagesEndBetweenLinesAndWhereStylesSay)
{
    constexpr std::string_view style = "font: 10pt/10pt 'Courier New'";
    CLayout layout(60.1, 45);
    std::u16string text;
    // Ten words of nine letters, each as wide as 54 of the 60 points, so each fills a line.
    for (char16_t letter = u'a'; letter < u'k'; ++letter) text += std::u16string(9, letter) + u" ";
    layout.AddParagraph(text, style);
    layout.AddParagraph(u"chapter", std::string(style) + "; page-break-before: always");
    layout.AddParagraph(u"end", std::string(style) + "; page-break-after: always");
    // What can't be seen needs no page.
    layout.AddParagraph(u" ", style);
    // Four lines of 10 points fit into 45, so the ten lines take pages of four, four and two. The
    // chapter starts the fourth page, and "end" joins it. The break behind that would need a fifth
    // page if anything visible followed.
    const auto pages = layout.Place();
    ASSERT_EQ(pages.size(), 4u);
    EXPECT_EQ(pages[0].size(), 4u);
    EXPECT_EQ(pages[1].size(), 4u);
    EXPECT_EQ(Join(pages[2]), u"iiiiiiiii|jjjjjjjjj");
    EXPECT_EQ(Join(pages[3]), u"chapter|end");
    // Text begins at the same height after a wanted break as at the very start.
    EXPECT_NEAR(pages[3][0].y, pages[0][0].y, 0.01);
}

// Eleven letters fit, so the first line has the eight of "aa bb cc", 48 points wide, and the
// second has the four of "dddd" with 24. Justified text begins at the left in its last line too.
TEST(PlaceContext, LinesFillTheirRoomOrStandInTheMiddle)
{
    const auto place = [](std::string_view align) {
        CLayout layout(70.1);
        layout.AddParagraph(u"aa bb cc dddd", "font: 10pt 'Courier New'; text-align: " + std::string(align));
        return layout.Place()[0];
    };
    EXPECT_NEAR(place("center")[0].x, (70.1 - 48) / 2, 0.01);
    EXPECT_NEAR(place("right")[1].x, 70.1 - 24, 0.01);
    EXPECT_NEAR(place("justify")[1].x, 0, 0.01);
}

} // namespace QV::XHTML
