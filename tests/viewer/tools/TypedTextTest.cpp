// What is typed stands where it will stand when it is finished.
#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/appearance/controls/Controls.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/text/TextOptions.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/forms/Forms.h"
#include "viewer/CreateControl.h"

#include "pdf/PDFFiles.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

using namespace QV;
using namespace QV::Controls;

namespace {

// Compares text in an open control with the finished appearance of the same annotation. For each
// case a document with one annotation is built, UpdateAppearance makes the finished look, and a
// control is created for the annotation and given focus. Baselines come from the lines of the
// layout on one side and from the Tm operators of the appearance on the other. Letters come from
// the drawn glyph runs and from the text of a page on which the annotation was placed as content.
// Both sides are brought to page units, and then letter, line and left end must agree.
struct PlacedLetter {
    char16_t letter;
    /// Left end, and the line, counted from the top.
    double x;
    std::uint32_t line;
};

bool IsSeen(char16_t unit)
{
    // Leaves out control characters, spaces and no-break spaces, so the two lists are compared by
    // visible letters alone.
    return unit > ' ' && unit != 0xA0;
}

ITextLayout& GetLayout(IControl& control)
{
    auto* box = dynamic_cast<IControlTextBox*>(&control);
    // The pointer cast gives null for a control that is no text box. The reference cast then
    // throws std::bad_cast if it is no free text either.
    return box ? *box->GetEditorLayout() : *dynamic_cast<IControlFreeText&>(control).GetTextLayout();
}

/// From the top, above the lower edge of the annotation.
std::vector<double> ListTypedBaselines(IControl& control, const qv_matrix& view, double bottom)
{
    std::vector<double> baselines;
    ITextLayout& layout = GetLayout(control);
    for (const Text::Layout::Line& line : layout.GetTextLayout()->GetLines()) {
        // Top and baseline count downwards from the layout's rectangle in the view. With the view
        // of the test, 60 from the top is (600 - 60) / 2 = 270 on the page, and 70 above a bottom
        // of 200.
        const qv_point place(0, layout.GetRect().y + line.top + line.baseline);
        baselines.push_back(place.Transformed(view.GetInverse()).y - bottom);
    }
    return baselines;
}

std::vector<double> ListFinishedBaselines(PDF::IAnnot& annotation)
{
    PDF::IDictionary& dictionary = QueryInterface<PDF::IDocObject>(&annotation)->GetObject();
    const std::string content = ReadWholeStream(*dictionary.GetDictionary("AP")->GetStream("N")->GetDecodedData());
    // Several Tm operators on one baseline count once, and the largest value comes first, in the
    // order of the layout's lines from the top.
    std::set<double, std::greater<>> baselines;
    // The last number before Tm is the height. In "1 0 0 1 2 70.5 Tm" the search finds the blank
    // before Tm, rfind starts one character earlier and finds the blank before 70.5, and stod
    // stops after the number.
    for (std::size_t end = 0; (end = content.find(" Tm", end + 1)) != content.npos;)
        baselines.insert(std::stod(content.substr(content.rfind(' ', end - 1))));
    return {baselines.begin(), baselines.end()};
}

std::vector<PlacedLetter> ListTyped(IControl& control, const qv_matrix& view)
{
    ITextLayout& layout = GetLayout(control);
    struct CSink final : Text::LayoutSink {
        void DrawRun(const qv_point& origin, const Text::GlyphRun& run, IRefObject*) override
        {
            // Starts again for each run, as clusters are listed by glyph within the run. This
            // relies on PlaceGlyphs calling back once for each glyph, in order.
            std::size_t index = 0;
            Text::PlaceGlyphs(run, origin, [&](std::uint16_t, const qv_matrix& matrix) {
                const auto [known, is_new] = places.try_emplace(run.clusters[index++], matrix.e);
                // One letter may be drawn with several glyphs; the leftmost counts, so 40 and then
                // 36 gives 36.
                known->second = std::min(known->second, matrix.e);
            });
        }
        void DrawLine(const qv_rect&, IRefObject*) override {}
        // Sorted by position in the text, so the letters are listed in reading order even where a
        // line is drawn from right to left.
        std::map<std::uint32_t, double> places;
    } sink;
    Text::Layout& text = *layout.GetTextLayout();
    text.Draw(sink, layout.GetRect().GetOrigin());
    std::vector<PlacedLetter> letters;
    for (const auto& [unit, x] : sink.places)
        if (IsSeen(text.GetText()[unit]))
            letters.push_back(
                {text.GetText()[unit], qv_point(x, 0).Transformed(view.GetInverse()).x, text.FindLine(unit)});
    return letters;
}

std::vector<PlacedLetter> ListFinished(PDF::CDoc& document)
{
    using namespace PDF::Content::TextOption;
    constexpr std::uint32_t as_read = Spaces | Lines | OrderCharacters | OrderLines | RightToLeft | BareReturns;
    // Adds a second page to the document, so the page to read is fetched by its number before
    // that.
    const ISmartPtr<PDF::IPageEx> page = document.GetPages()->GetPage(0), shown = document.GetPages()->AddPage();
    shown->SetMediaBox({0, 0, 300, 300});
    // Turns the annotation into page content, from which the text and its geometry are read below.
    shown->PlaceXObject(*page->CreateFormFromContent(PDF::IPage::AllAnnotations), {}, false);
    const std::u16string text = shown->GetText(as_read);
    std::vector<PlacedLetter> letters;
    std::uint32_t line = 0;
    for (std::uint32_t unit = 0; unit < text.size(); ++unit) {
        if (text[unit] == '\r') ++line;
        if (!IsSeen(text[unit])) continue;
        // The range holds a single unit, and the left edge of its first box is compared with the
        // typed letter.
        letters.push_back({text[unit], shown->GetTextGeometry(as_read, unit, unit + 1)[0].GetBounds().x, line});
    }
    return letters;
}

// Pairs such as AV and Ty show whether both sides kern alike, and the repeats make the text longer
// than one line of the field. The key is included, so cases simply append it.
constexpr const char* Sentence = "/V(AVAST Ty We To Va. AVAST Ty We To Va. AVAST Ty We To Va. AVAST Ty We To Va.)";

} // namespace

TEST(TypedText, StandsWhereItIsFinished)
{
    const std::string kerned = Sentence;
    // The value and the body must tell the same text: a return in the value stands where a new
    // paragraph begins in the body.
    const auto rich = [](const std::string& value, const std::string& body) {
        return "/FT/Tx/Ff 33558528/V(" + value + ")/RV(<body>" + body + "</body>)";
    };
    const std::string hebrew = "<FEFF05D005D105D2002005D305D4002005D505D605D700200031003200330020"
                               "05D005D105D2002005D305D4002005D505D605D7>";
    const struct {
        const char* name;
        std::string field;
    } cases[] = {
        {"kerned", "/FT/Tx/Ff 4096" + kerned},
        {"kerned, at the right", "/FT/Tx/Ff 4096/Q 2" + kerned},
        {"kerned, centred", "/FT/Tx/Ff 4096/Q 1" + kerned},
        {"Hebrew", "/FT/Tx/Ff 4096/V" + hebrew},
        {"Hebrew, at the right", "/FT/Tx/Ff 4096/Q 2/V" + hebrew},
        {"a size with decimals", "/FT/Tx/DA(/Helv 9.5 Tf)/V(Tomorrow)"},
        {"as large as fits", "/FT/Tx/DA(/Helv 0 Tf)/V(Tomorrow)"},
        {"too long for its line", "/FT/Tx/DA(/Helv 0 Tf)" + kerned},
        {"a font that the form doesn't list", "/FT/Tx/DA(/Cour 12 Tf)/V(Tomorrow)"},
        {"another one", "/FT/Tx/Ff 4096/DA(/TiRo 12 Tf)" + kerned},
        {"a font of the form", "/FT/Tx/DA(/Wide 12 Tf)/V(Tomorrow)"},
        {"cells", "/FT/Tx/Ff 16777216/MaxLen 10/V(AVAi12)"},
        {"cells, at the right", "/FT/Tx/Ff 16777216/Q 2/MaxLen 10/V(AVAi12)"},
        {"cells, centred", "/FT/Tx/Ff 16777216/Q 1/MaxLen 10/V(AVAi12)"},
        {"each paragraph at its side", rich("left\\rright", "<p>left</p><p style=\"text-align:right\">right</p>")},
        {"letters set apart", rich("AVAST apart", "<p style=\"letter-spacing:3pt\">AVAST apart</p>")},
        {"several sizes", rich("abc\\rd", "<p>a<span style=\"font-size:20pt\">b</span>c</p><p>d</p>")},
        {"a font that a twin replaces",
         rich("Tip 1\\rb", "<p style=\"font-family:Calibri;font-size:18pt\">Tip 1</p><p>b</p>")},
        {"a note",
         "/Subtype/FreeText/DA(/Helv 12 Tf)/Contents(AVAST Ty We To Va. AVAST Ty We To Va. AVAST Ty We To Va.)"},
        {"a note in Times",
         "/Subtype/FreeText/Q 1/DA(/TiRo 12 Tf)/Contents(AVAST Ty We To Va. AVAST Ty We To Va. AVAST)"},
    };
    for (const auto& [name, entries] : cases) {
        SCOPED_TRACE(name);
        // A note is left out of the form's fields and gets no widget entries. It is object 4
        // either way, so the page lists it alike.
        const bool is_note = entries.find("/FreeText") != std::string::npos;
        const auto document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + std::string(is_note ? "" : "4 0 R") +
                 "]/DA(/Helv 12 Tf 0 g)/DR<</Font<</Wide 5 0 R>>>>>>>>",
             "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
             "<<" + std::string(is_note ? "" : "/Subtype/Widget/T(f)") + "/P 3 0 R/Rect[10 200 150 290]" + entries +
                 ">>",
             "<</Type/Font/Subtype/TrueType/BaseFont/Unheard/Encoding/WinAnsiEncoding/FirstChar 32/LastChar "
             "126/Widths[" +
                 [] {
                     std::string widths;
                     // No two characters are equally wide: code 97 gets 597 and code 98 gets 598.
                     // A side that measured with other widths would put the letters elsewhere. The
                     // 95 numbers match FirstChar 32 to LastChar 126.
                     for (int code = 32; code <= 126; ++code) widths += std::to_string(500 + code) + " ";
                     return widths;
                 }() +
                 "]>>"}));
        const ISmartPtr<PDF::IAnnot> annotation = document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0);
        // Makes the finished side, which both ListFinished and ListFinishedBaselines read, before
        // the control is created.
        annotation->UpdateAppearance();
        const ControlPtr control = CreateControl(annotation);
        ASSERT_TRUE(control);
        control->SetVisible(true);
        control->SetFocus(true, nullptr);
        // Doubles the page and turns it over: the upper left corner of the annotation, (10, 290),
        // comes to (20, 20).
        const qv_matrix view(2, 0, 0, -2, 0, 600);
        control->SetPlacement(view, {0, 0, 600, 600}, {});
        // Widgets begin in their corner.
        EXPECT_THAT(ListTypedBaselines(*control, view, is_note ? 0 : 200),
                    testing::Pointwise(testing::DoubleNear(0.1), ListFinishedBaselines(*annotation)));
        const std::vector<PlacedLetter> typed = ListTyped(*control, view), finished = ListFinished(*document);
        // The loop goes through both lists with one index, so their sizes must match. A failure
        // here ends the whole test, including the cases that follow.
        ASSERT_EQ(typed.size(), finished.size());
        for (std::size_t index = 0; index < typed.size(); ++index) {
            EXPECT_EQ(typed[index].letter, finished[index].letter);
            EXPECT_EQ(typed[index].line, finished[index].line) << index;
            EXPECT_NEAR(typed[index].x, finished[index].x, 0.05) << index;
        }
    }
}
