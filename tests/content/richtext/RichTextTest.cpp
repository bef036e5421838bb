/*
 * Checks the rich text of the platform layer: its CSS styles, editing, reading and writing of
 * XHTML, paragraphs for drawing, and the text box that shows it. Small helpers make texts and
 * styles from CSS or markup, so that cases can stand in tables of input and expected result. Long
 * random runs compare the text with a plain list of letters, or with itself after saving and
 * loading. Styles are compared in two ways: by pointer where the same object must come back, and
 * by Compare where only the look counts.
 */
#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/text/TextBox.h"
#include "platform/xml/XmlDocument.h"

#include "TestTools.h"

#include <random>

namespace {

using namespace QV;
using namespace QV::XHTML;

using TextPtr = ISmartPtr<IRichTextEx>;

TextPtr MakeText(std::u16string_view letters = {})
{
    TextPtr text = CApp::Instance().CreateRichText();
    // A null style leaves the choice to the text. Empty letters make no call at all, so the text
    // stays new.
    if (!letters.empty()) text->InsertText(0, letters, nullptr);
    return text;
}

// Puts the content into an XHTML body, so it must be well-formed markup in UTF-8. The default
// style holds wherever the markup says nothing.
TextPtr ReadBody(const std::string& content, std::u16string_view default_style = {})
{
    TextPtr text = MakeText();
    text->LoadRichValue(
        FromUtf8("<?xml version=\"1.0\"?><body xmlns=\"http://www.w3.org/1999/xhtml\">" + content + "</body>"),
        default_style);
    return text;
}

RichTextStylePtr MakeStyle(std::u16string_view css = {})
{
    // Each call takes the end style of a new text, so even two styles with the same values are
    // different objects. The CSS is laid over the defaults, and what it doesn't name keeps its
    // default.
    RichTextStylePtr style = MakeText()->GetEndStyle();
    style->ParseCSS(css);
    return style;
}

// Saves markup and default style, then loads them into a text whose own style differs in font,
// size, colour and decoration. A property that saving left out would take on one of these and show
// up in the comparison.
TextPtr SaveAndLoad(IRichTextEx& text, std::u16string* saved = nullptr)
{
    std::u16string value, style;
    text.SaveRichValue(value, style);
    TextPtr loaded = MakeText();
    // Whoever opens it may begin with any style.
    loaded->GetEndStyle()->ParseCSS(u"font:italic bold 30pt Courier;color:#ff0000;text-decoration:underline");
    loaded->LoadRichValue(value, style);
    if (saved) *saved = value;
    return loaded;
}

void ExpectSameText(IRichTextEx& text, IRichTextEx& expected)
{
    // The texts must agree first, since the loop uses the length of one as index for both. ASSERT
    // leaves only this helper, not the test that called it.
    ASSERT_EQ(text.GetText(), expected.GetText());
    for (std::uint32_t index = 0; index < text.GetLength(); ++index)
        ASSERT_EQ(text.GetStyleAt(index)->Compare(*expected.GetStyleAt(index)), 0u) << index;
}

TEST(RichTextStyle, ReadsWhatProgramsWrite)
{
    // A font declaration sets back what it doesn't name: bold followed by "font: Arial 12pt"
    // leaves just the family, as 12pt is the default. Sizes lose their sign and are raised to at
    // least 1, so -14 gives 14 and 0.5 gives 1. Colour parts are cut to 0 to 255, which makes
    // rgb(300, -1,128) #ff0080. A value that can't be read changes nothing, and of two
    // declarations for one property the later wins.
    const struct {
        const char *css, *expected;
    } cases[] = {
        {"font: 'Arial' ,sans-serif 14.00pt;color:#0000D3", "font-family:'Arial';font-size:14.0pt;color:#0000d3;"},
        {"font: Courier,sans-serif 10.0pt; text-align:left; color:#E52237 ",
         "font-family:'Courier';font-size:10.0pt;color:#e52237;"},
        {"font: italic bold 9pt/12pt Times New Roman, serif",
         "font-family:'Times New Roman';font-size:9.0pt;font-weight:bold;font-style:italic;"},
        {"font:Courier normal 300 -11pt", "font-family:'Courier';font-size:11.0pt;font-weight:300;"},
        {"font-weight:bold;font: Arial 12pt", "font-family:'Arial';"},
        {"font-size:-14.0pt", "font-size:14.0pt;"},
        {"font-size:0.5pt", "font-size:1.0pt;"},
        {"FONT-SIZE : 10.25pt ; font-style: italic ;", "font-size:10.25pt;font-style:italic;"},
        {"font-size:infinite;font-weight:nan;line-height:x", ""},
        {"font-family:'',\"A;B: 'C'\", serif;font-size:20pt", "font-family:'A;B: \\'C\\'';font-size:20.0pt;"},
        {"font-family:O'Neil;font-size:20pt", "font-family:'O\\'Neil';font-size:20.0pt;"},
        {"color:rgb(300, -1,128)", "color:#ff0080;"},
        {"color:DarkBlue", "color:#00008b;"},
        {"color:#12345;color:#12345g;color:rgb(1,2)", ""},
        {"text-decoration:underline line-through", "text-decoration:underline line-through;"},
        {"text-decoration:line_through;font-stretch:ultra_expanded",
         "font-stretch:ultra-expanded;text-decoration:line-through;"},
        {"text-align:right;text-align:justify", "text-align:justify;"},
        {"line-height:19.0pt;letter-spacing:0.2pt;vertical-align:-3pt",
         "vertical-align:-3.0pt;line-height:19.0pt;letter-spacing:0.2pt;"},
        {"line-height:150%;unknown:1;;:;x", "line-height:150.0%;"},
        {"!font-size:20pt;font-size", ""},
    };
    for (const auto& test : cases) {
        const RichTextStylePtr style = MakeStyle(FromUtf8(test.css));
        // Compare tells which properties differ, and WriteCSS writes just those. Defaults such as
        // text-align:left therefore don't appear in the expected CSS.
        const std::u16string css = style->WriteCSS(style->Compare(*MakeStyle()));
        EXPECT_EQ(ToUtf8(css), test.expected) << test.css;
        // What was written must read back as the same style, quotes and backslashes in family
        // names included.
        EXPECT_EQ(MakeStyle(css)->Compare(*style), 0u) << test.css;
        EXPECT_EQ(style->Clone()->Compare(*style), 0u) << test.css;
    }
}

TEST(RichText, EditsLikeAListOfLettersWithStyles)
{
    // The fixed seed makes a failure come back at the same step.
    std::mt19937 random(7);
    const auto pick = [&](std::size_t end) { return std::uint32_t(random() % end); };
    // The first two look alike but are different objects. Letters are compared by style pointer
    // below, so a text that swapped one for the other would fail.
    const std::vector<RichTextStylePtr> styles = {MakeStyle(), MakeStyle(), MakeStyle(u"font-size:20pt")};
    const TextPtr text = MakeText();
    std::vector<std::pair<char16_t, RichTextStylePtr>> expected;
    for (int step = 0; step < 3000; ++step) {
        // The start may equal the length, which is a valid place to insert but has no letter to
        // restyle or delete; such a step does nothing unless it inserts.
        const std::uint32_t length = text->GetLength(), start = pick(length + 1);
        const RichTextStylePtr style = styles[pick(3)];
        if (length == 0 || pick(2) == 0) {
            // One to four times the same letter, so the loop below may insert each at the same
            // place without turning the order round.
            const std::u16string letters(1 + pick(4), char16_t('a' + pick(26)));
            const bool inherits = length && pick(2);
            text->InsertText(start, letters, inherits ? nullptr : style);
            // With a null style new letters take that of the letter before them, or of the first
            // letter when they go to the very beginning. It is looked up before the insertion
            // moves the letters.
            const RichTextStylePtr used = inherits ? expected[start ? start - 1 : 0].second : style;
            for (const char16_t letter : letters) expected.insert(expected.begin() + start, {letter, used});
        } else if (start < length) {
            // One to six letters, but not past the end.
            const std::uint32_t count = 1 + pick(std::min(length - start, 6u));
            if (pick(2)) {
                text->SetStyle(start, count, style);
                for (std::uint32_t index = start; index < start + count; ++index) expected[index].second = style;
            } else {
                text->Delete(start, count);
                expected.erase(expected.begin() + start, expected.begin() + start + count);
            }
        }
        // The whole text is compared after each step, so a failure points at the edit that caused
        // it.
        ASSERT_EQ(text->GetLength(), expected.size());
        for (std::uint32_t index = 0; index < expected.size(); ++index) {
            ASSERT_EQ(text->GetCharAt(index), expected[index].first);
            ASSERT_EQ(text->GetStyleAt(index), expected[index].second);
        }
    }
}

TEST(RichText, RefusesWhatIsNotThere)
{
    const TextPtr text = MakeText(u"abc");
    const RichTextStylePtr style = MakeStyle();
    // In 32 bits 2 + 0xFFFFFFFF wraps round to 1, so a check of start plus count against the
    // length would let this pass.
    EXPECT_EQ(Tools::CodeOf([&] { text->Delete(2, 0xFFFFFFFF); }), Error::OutOfRange);
    EXPECT_EQ(Tools::CodeOf([&] { text->SetStyle(1, 3, style); }), Error::OutOfRange);
    // InsertText takes a null style, SetStyle does not.
    EXPECT_EQ(Tools::CodeOf([&] { text->SetStyle(0, 1, nullptr); }), Error::InvalidParam);
    // Three is the last place to insert into three letters; 4 is beyond it.
    EXPECT_EQ(Tools::CodeOf([&] { text->InsertText(4, u"x", nullptr); }), Error::OutOfRange);
    EXPECT_EQ(Tools::CodeOf([&] { text->GetStyleAt(3); }), Error::OutOfRange);
    EXPECT_EQ(Tools::CodeOf([&] { text->GetCharAt(3); }), Error::OutOfRange);
    std::uint32_t position = 3;
    // A position at the end has no paragraph left. Callers must stop when the position reaches the
    // length.
    EXPECT_EQ(Tools::CodeOf([&] { text->GetParagraphRuns(position); }), Error::OutOfRange);
    // The markup breaks off inside an element. The old text is still there afterwards, so a failed
    // load replaces nothing.
    EXPECT_EQ(Tools::CodeOf([&] { text->LoadRichValue(u"<body><p>new", {}); }), Error::InvalidFormat);
    EXPECT_EQ(text->GetText(), u"abc");
}

TEST(RichText, EmptiedTextKeepsItsLastStyle)
{
    const TextPtr text = MakeText(u"ab\r\nc\nd");
    // Both kinds of line end become a single \r, which leaves six letters of the seven given.
    EXPECT_EQ(text->GetText(), u"ab\rc\rd");
    const RichTextStylePtr style = MakeStyle(u"font-size:20pt");
    // Only the last letter, the d, gets this style. When all six are deleted it is the one that
    // remains, and the next insertion without a style takes it.
    text->SetStyle(5, 1, style);
    text->Delete(0, 6);
    text->InsertText(0, u"new", nullptr);
    EXPECT_EQ(text->GetStyleAt(0), style);
}

TEST(RichText, ReadsParagraphsAndElements)
{
    // Paragraphs are joined by \r, and empty ones count. White space between paragraphs is
    // dropped, but a blank in its own span stays. A br that ends a paragraph or the body adds no
    // line, so "x" with two of them gives one \r. The character reference for \r counts as a break
    // too.
    const struct {
        const char* body;
        std::u16string_view expected;
    } cases[] = {
        {"<p>x</p><p>y</p>", u"x\ry"},
        {"\n  <p>x</p>\n  <p>y</p>\n", u"x\ry"},
        {"<p>x</p><p></p><p/><p>y</p>", u"x\r\r\ry"},
        {"<p><br/></p><p>y<br/></p><p>z</p>", u"\ry\rz"},
        {"x<p>y</p>", u"x\ry"},
        {"<p>x<span> </span><span>y</span>&#13;z</p>", u"x y\rz"},
        {"<span>x</span><br/><br/>", u"x\r"},
        {"<p></p>", u""},
        {"", u""},
    };
    for (const auto& test : cases) EXPECT_EQ(ReadBody(test.body)->GetText(), test.expected) << test.body;

    const TextPtr text = ReadBody(
        "<p style=\"color:#ff0000\">a<b>b<i>c</i></b><span style=\"color:#00ff00\">d</span></p>", u"font: Courier 9pt");
    // One entry for each of the letters a to d. Bold and italic add to the colour of the
    // paragraph; the span around d replaces that colour and, standing outside b, isn't bold.
    const char* const expected[] = {"color:#ff0000;", "font-weight:bold;color:#ff0000;",
                                    "font-weight:bold;font-style:italic;color:#ff0000;", "color:#00ff00;"};
    for (std::uint32_t index = 0; index < 4; ++index) {
        const RichTextStylePtr style = text->GetStyleAt(index);
        // Compared with the default style given to the load, so font and size don't show up.
        EXPECT_EQ(ToUtf8(style->WriteCSS(style->Compare(*MakeStyle(u"font: Courier 9pt")))), expected[index]);
    }
}

TEST(RichText, SampleNotesStayAsTheyAre)
{
    // The expected CSS is laid over the defaults of a new text, so it names only what differs from
    // them. In the first case Helvetica, normal stretch and left alignment are missing for that
    // reason.
    const struct {
        const char *default_style, *body, *expected;
    } cases[] = {
        {"font: Helv 14.0pt;font-stretch:Normal; text-align:left; color:#6BD929 ",
         "<p dir=\"ltr\" style=\"font-family:Helv\"><span style=\"line-height:19.0pt;color:#6BD828;"
         "font-family:Helvetica\">Hello World</span></p>",
         "font-size:14.0pt;color:#6bd828;line-height:19.0pt;"},
        {"font: 'Arial' ,sans-serif 14.00pt;color:#0000D3",
         "<p dir=\"ltr\"><span style=\"text-align:left;font-size:20pt;font-style:normal;font-weight:normal;"
         "color:#953F3C;font-family:ArialMT\">&#72;ello</span></p>",
         "font-size:20.0pt;font-family:'ArialMT';color:#953f3c;"},
        {"", "<p dir=\"ltr\"><span dir=\"ltr\" style=\"font-size:-14.0pt;text-align:left\">Hello world</span></p>",
         "font-size:14.0pt;"},
        {"font: Courier 12.0pt; text-align:left; color:#000000 ", "X          Y", "font-family:'Courier';"},
    };
    for (const auto& test : cases) {
        const TextPtr text = ReadBody(test.body, FromUtf8(test.default_style));
        EXPECT_EQ(text->GetStyleAt(0)->Compare(*MakeStyle(FromUtf8(test.expected))), 0u) << test.body;
        const TextPtr again = SaveAndLoad(*text);
        ExpectSameText(*again, *text);
        // A second trip starts from what the first one loaded and must still give the same letters
        // and styles.
        ExpectSameText(*SaveAndLoad(*again), *text);
    }
}

TEST(RichText, EveryLetterSurvivesSaving)
{
    std::mt19937 random(11);
    const auto pick = [&](std::size_t end) { return std::uint32_t(random() % end); };
    // Names with quotes, separators, a backslash or markup need escaping both in the CSS and in
    // the attribute around it. Names such as "12pt" and "bold" could be taken for a size or a
    // weight, and the blanks at the ends of " blank " must not be trimmed.
    constexpr std::u16string_view families[] = {
        u"Arial",        u"O'Neil \"Fat\"",  u"A;B:C,D", u"back\\slash'", u"<b>&amp;",
        u"\x6E38\x30B4", u"Times New Roman", u"12pt",    u" blank ",      u"bold"};
    // Runs of blanks, breaks, a tab, markup signs, a surrogate pair, a no-break space and "]]>",
    // which XML doesn't allow as plain character data.
    constexpr std::u16string_view pieces[] = {u"a", u"  ", u"\r", u"\t", u"<&>\"'", u"\xD83D\xDE00", u"\xA0", u"]]>"};
    const Tools::CTempFolder folder;
    for (int round = 0; round < 40; ++round) {
        const TextPtr text = MakeText();
        for (std::uint32_t count = 1 + pick(12); count > 0; --count) {
            const RichTextStylePtr style = MakeStyle();
            style->SetFontFamily(families[pick(std::size(families))]);
            // Sizes from 1 to 50.875 in steps of an eighth, which binary and decimal numbers both
            // hold exactly.
            style->SetFontSize(1 + pick(400) / 8.0);
            style->SetColor(CColorValue::FromBytes(
                ColorKind::RGB8, {std::uint8_t(pick(256)), std::uint8_t(pick(256)), std::uint8_t(pick(256))}));
            style->SetItalic(pick(2));
            style->SetWeight(100 * (1 + pick(9)));
            style->SetStretch(1 + pick(9));
            style->SetUnderline(pick(2));
            style->SetStrikeOut(pick(2));
            style->SetAlign(TextAlignment(1 + pick(4)));
            style->SetVerticalAlign(int(pick(5)) - 2);
            style->SetLineHeight({0.5 + pick(4), SLineHeight::Unit(pick(5))});
            style->SetLetterSpacing(pick(3) / 4.0);
            // The place may fall between the two halves of the pair. Such a round is dropped
            // below; a lone half is recognised by the UTF-8 bytes of U+FFFD, the replacement
            // character.
            text->InsertText(pick(text->GetLength() + 1), pieces[pick(std::size(pieces))], style);
        }
        // Half a pair can't be stored.
        if (ToUtf8(text->GetText()).find("\xEF\xBF\xBD") != std::string::npos) continue;
        std::u16string saved;
        const TextPtr loaded = SaveAndLoad(*text, &saved);
        ExpectSameText(*loaded, *text);
        std::u16string again;
        SaveAndLoad(*loaded, &again);
        // Saving what was loaded must give the same markup again, so that repeated saving doesn't
        // change or swell it.
        EXPECT_EQ(again, saved);
        folder.Write("body" + std::to_string(round) + ".xml", ToUtf8(saved));
    }
    // Passes without a check where xmllint isn't installed; otherwise each saved body must be
    // well-formed XML.
    EXPECT_TRUE(folder.Run("! which xmllint || xmllint --noout *.xml")) << folder.output;
}

TEST(RichText, WritesOneSpanForLettersThatLookTheSame)
{
    const TextPtr text = MakeText(u"ab\rcd");
    // A different style object with the same look for the b. It must not split "ab" into two
    // spans.
    text->SetStyle(1, 1, MakeStyle());
    text->SetStyle(4, 1, MakeStyle(u"font-style:italic"));
    const auto document = MakeRef<XML::Document>();
    // The returned CSS is the style of the whole body and names the defaults in full, so the spans
    // need only what differs.
    EXPECT_EQ(ToUtf8(text->WriteXHTML(*document)),
              "font-family:'Helvetica';font-size:12.0pt;font-weight:normal;font-style:normal;font-stretch:normal;"
              "color:#000000;text-decoration:none;text-align:left;");
    std::string content;
    for (const XML::Node* node = document->GetRoot()->GetFirstChild(); node; node = node->GetNextSibling()) {
        // Each node becomes name(style)text. The expected string is thus a span with "ab", a br
        // without text, a span with "c" and an italic span with "d".
        content += ToUtf8(node->GetName()) + "(" + ToUtf8(node->GetAttributeValue(u"style")) + ")";
        if (node->GetFirstChild()) content += ToUtf8(node->GetFirstChild()->GetValue());
    }
    EXPECT_EQ(content, "span()abbr()span()cspan(font-style:italic;)d");
}

TEST(RichText, GivesParagraphsForDrawing)
{
    const TextPtr text = MakeText(u"a\tb\r\rc\xA0\x3B1");
    const RichTextStylePtr style = MakeStyle();
    // Covers the b and the break behind it. The break belongs to the first paragraph but isn't
    // part of the text of its runs.
    text->SetStyle(2, 2, style);
    std::uint32_t position = 0;
    // Each call gives one paragraph and moves the position past its break: 0 to 4, then 5, then 8,
    // the length. The tab comes out as four blanks.
    const std::vector<TextRun> first = text->GetParagraphRuns(position);
    ASSERT_EQ(first.size(), 2u);
    EXPECT_EQ(first[0].text, u"a    ");
    EXPECT_EQ(first[1].text, u"b");
    EXPECT_EQ(first[1].style, style);
    EXPECT_EQ(position, 4u);
    // An empty paragraph gives a single blank instead of no run, so at(0) is valid.
    EXPECT_EQ(text->GetParagraphRuns(position).at(0).text, u" ");
    EXPECT_EQ(position, 5u);
    const std::vector<TextRun> last = text->GetParagraphRuns(position);
    // The no-break space comes out as a plain blank, and the Greek letter makes the run one
    // without simple letters.
    EXPECT_EQ(last.at(0).text, u"c \x3B1");
    EXPECT_FALSE(last[0].has_simple_letters);
    EXPECT_EQ(position, text->GetLength());
}

TEST(RichText, PlainTextCanOnlyBeRead)
{
    const TextPtr text = MakeText(u"old");
    // The byte order mark is skipped, the two bytes of the a umlaut become one unit, and \r\n
    // becomes \r.
    text->LoadPlainText(*Tools::MakeStream("\xEF\xBB\xBF\xC3\xA4\r\nb"), 0);
    EXPECT_FALSE(text->IsRich());
    EXPECT_EQ(text->GetText(), u"\xE4\rb");
    std::uint32_t position = 0;
    EXPECT_EQ(text->GetParagraphRuns(position).at(0).text, u"\xE4");
    // Plain text can be read and split into paragraphs, but has no styles. Editing, asking for a
    // style and saving as rich text are refused as wrong use, not as a wrong range.
    EXPECT_EQ(Tools::CodeOf([&] { text->InsertText(0, u"x", nullptr); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { text->GetStyleAt(0); }), Error::InvalidUse);
    std::u16string value, style;
    EXPECT_EQ(Tools::CodeOf([&] { text->SaveRichValue(value, style); }), Error::InvalidUse);

    // Loading XHTML makes the text rich again. The title in the head is not part of the text.
    text->LoadXHTML(*Tools::MakeStream("<html><head><title>T</title></head><body><p>rich</p></body></html>"));
    EXPECT_TRUE(text->IsRich());
    EXPECT_EQ(text->GetText(), u"rich");
    // An empty stream clears the letters, and the text stays rich.
    text->LoadPlainText(*Tools::MakeStream(""), 0);
    EXPECT_EQ(text->GetLength(), 0u);
    EXPECT_TRUE(text->IsRich());
}

/// Says the page number for each mark; nothing on page 9.
class CPageNumbers final : public Content::IAutoText {
public:
    bool ExpandAutoText(Content::IAutoTextMacro& pattern) override
    {
        std::u16string text = pattern.GetPattern();
        // Page indices count from 0, so index 0 shows "1". One character is enough up to index 8,
        // and index 9 is the page that gets an empty result.
        const std::uint32_t page = pattern.GetPageIndex();
        for (char16_t& letter : text)
            if (letter == Content::AutoTextMark::PageNumber) letter = char16_t('1' + page);
        pattern.SetResult(page == 9 ? u"" : text);
        return true;
    }
};

TEST(TextBox, ShowsAutomaticText)
{
    // Declared before the box that is given its address, so it is destroyed after the box.
    CPageNumbers source;
    const auto box = CApp::Instance().GetFactory().CreateXHTMLTextBox();
    const TextPtr text = box->GetRichText();
    // Automatic text takes the place of these letters and keeps their 20pt.
    text->InsertText(0, u"typed", MakeStyle(u"font-size:20pt"));
    // Switching off what was never on gives no pattern and leaves the typed text alone.
    EXPECT_EQ(box->EnableAutoText(nullptr), nullptr);
    EXPECT_EQ(text->GetText(), u"typed");

    Content::IAutoTextPattern* pattern = box->EnableAutoText(&source);
    ASSERT_TRUE(pattern);
    pattern->SetPattern(u"Page \xE001");
    pattern->SetAlign(TextAlignment::Right);
    // Setting the pattern fills it in at once for the first page, without UpdateAutoText.
    EXPECT_EQ(text->GetText(), u"Page 1");
    text->UpdateAutoText(9);
    // The empty result removes the letters but not the pattern or the style: the next update gives
    // "Page 3" for index 2, still in 20pt.
    EXPECT_EQ(text->GetText(), u"");
    text->UpdateAutoText(2);
    EXPECT_EQ(text->GetText(), u"Page 3");
    EXPECT_EQ(text->GetStyleAt(0)->GetFontSize(), 20);
    EXPECT_EQ(pattern->GetAlign(), TextAlignment::Right);

    box->EnableAutoText(nullptr);
    // The pattern was cut off from the box by the call before and now refuses changes.
    EXPECT_EQ(Tools::CodeOf([&] { pattern->SetPattern(u"x"); }), Error::InvalidUse);
}

TEST(TextBox, BorderEndsWithoutColorOrWidth)
{
    const auto box = CApp::Instance().GetFactory().CreateXHTMLTextBox();
    // Sets up a full dashed border again, because both ways of ending it below reset the style to
    // None.
    const auto set_border = [&] {
        box->SetBorderColor({ColorKind::RGB, {1, 0, 0}});
        box->SetBorderWidth(2);
        box->SetBorderStyle(BoxBorder::Dashed);
    };
    set_border();
    // A negative width counts as wrong use, a negative margin as a wrong parameter. Neither
    // touches the border that is there.
    EXPECT_EQ(Tools::CodeOf([&] { box->SetBorderWidth(-1); }), Error::InvalidUse);
    EXPECT_EQ(Tools::CodeOf([&] { box->SetMargins({.right = -1}); }), Error::InvalidParam);
    EXPECT_EQ(box->GetBorderStyle(), BoxBorder::Dashed);
    box->SetBorderWidth(0);
    EXPECT_EQ(box->GetBorderStyle(), BoxBorder::None);
    set_border();
    // An empty colour ends the border just as a width of 0 does.
    box->SetBorderColor({});
    EXPECT_EQ(box->GetBorderStyle(), BoxBorder::None);
    // No sides at all reads back as all four.
    box->SetBorderSides(0);
    EXPECT_EQ(box->GetBorderSides(), BoxSide::All);
}

} // namespace
