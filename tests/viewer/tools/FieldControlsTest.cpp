// Fields are filled in as a person does it, without a window.
#include "base/Unicode.h"
#include "graphics/appearance/AnnotRenderer.h"
#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/text/TextOptions.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/Forms.h"
#include "platform/documents/DocumentProvider.h"
#include "system/Locale.h"
#include "viewer/CreateControl.h"
#include "viewer/ViewerEvents.h"

#include "pdf/PDFFiles.h"

#include <random>

using namespace QV;
using namespace QV::Controls;
namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;

namespace {

class FieldControls : public testing::Test, protected Viewer::IViewerEvents {
protected:
    /// One field, with a widget from (10, 250) to (210, 290) of a page of 300 x 300 unless it says otherwise.
    void Open(const std::string& field, const std::string& xml_form = {})
    {
        const bool has_place = field.find("/Rect") != std::string::npos;
        document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/DA(/Helv 12 Tf 0 g)" +
                 std::string(xml_form.empty() ? "" : "/XFA 5 0 R") + ">>>>",
             "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
             "<</Subtype/Widget/T(f)/P 3 0 R" + std::string(has_place ? "" : "/Rect[10 250 210 290]") + field + ">>",
             Tools::MakeStreamObject("", xml_form)}));
        if (!xml_form.empty()) document->GetFormFields()->SetXFAOptions(PDF::XFAOption::BindFields);
        node = document->GetFormFields()->FindNode(u"f");
        control = CreateControl(QueryInterface<PDF::IAnnot>(node));
        Place();
    }
    template<class Field>
    ISmartPtr<Field> Get() const
    {
        return QueryInterface<Field>(node);
    }
    void Place()
    {
        if (control) control->SetPlacement({2, 0, 0, -2, 0, 600}, {0, 0, 600, 600}, look);
    }
    void Focus(bool focused = true) { control->SetFocus(focused, this); }
    void Leave()
    {
        Focus(false);
        control->Commit(false);
    }
    void Press(std::uint32_t key) { control->OnKey(key, KeyFlag::Pressed); }
    /// On the page.
    InputResult Click(double x, double y, std::uint32_t kind)
    {
        return control->OnMouse(std::int32_t(2 * x), std::int32_t(600 - 2 * y), kind);
    }
    InputResult Click(double x, double y)
    {
        Click(x, y, Pointer::Move);
        Click(x, y, Pointer::LeftPress);
        return Click(x, y, Pointer::LeftRelease);
    }
    bool IsModified() const { return document->GetDOMService().GetDocProps().IsModified(); }
    void OnEvent(Viewer::ViewerEvent& event) override
    {
        if (answer) answer(event);
        if (event.GetCode() == Viewer::EventCode::TextEditor)
            editor = static_cast<Viewer::TextEditorEvent&>(event).editor;
    }

    ISmartPtr<PDF::CDoc> document;
    ISmartPtr<PDF::IFormNode> node;
    ControlPtr control;
    ControlLook look;
    /// That which gets typed text.
    Viewer::IRichTextEditor* editor = nullptr;
    std::function<void(Viewer::ViewerEvent&)> answer;
};

TEST_F(FieldControls, WhatIsOnlyLookedAtStays)
{
    for (const char* field :
         {"/FT/Tx", "/FT/Tx/V(a\\nb)/Ff 4096", "/FT/Tx/V(x)/MaxLen 3",
          "/FT/Tx/Ff 33554432/V(x)/RV(<body><p>x</p></body>)", "/FT/Ch/Ff 131072/Opt[[(b)(Berlin)]]/V(b)",
          "/FT/Ch/Ff 393216/Opt[[(b)(Berlin)]]/V(b)", "/FT/Ch/Opt[(a)(b)(c)(d)(e)(f)]/V(e)", "/FT/Btn"}) {
        SCOPED_TRACE(field);
        Open(field);
        ASSERT_TRUE(control);
        Focus();
        Place();
        Press(Key::End);
        Leave();
        EXPECT_FALSE(IsModified());
    }
}

TEST_F(FieldControls, LettersTypedAtOnceArrive)
{
    Open("/FT/Tx/V(old )");
    Focus();
    ASSERT_TRUE(editor);
    for (const char16_t* letter : {u"G", u"r", u"ö", u"ß", u"e", u"\U0001F44D", u"!"}) editor->InsertText(letter);
    EXPECT_TRUE(IsModified());
    Press(Key::Backspace);
    Press(Key::Backspace);
    Leave();
    EXPECT_FALSE(editor);
    EXPECT_EQ(Get<PDF::IFieldText>()->GetValue(), u"old Größe");

    Open("/FT/Tx/MaxLen 5");
    Focus();
    editor->InsertText(u"1234567");
    Leave();
    EXPECT_EQ(Get<PDF::IFieldText>()->GetValue(), u"12345");

    // A cell for each, in a field that doesn't scroll.
    Open("/FT/Tx/MaxLen 9/Ff 25165824/MK<</BC[0]>>/BS<</W 2>>");
    Focus();
    Place();
    for (const char16_t* digit : {u"1", u"2", u"3", u"4", u"5", u"6", u"7", u"8", u"9", u"0"})
        editor->InsertText(digit);
    Leave();
    EXPECT_EQ(Get<PDF::IFieldText>()->GetValue(), u"123456789");

    Open("/FT/Tx/Ff 4096");
    Focus();
    editor->InsertText(u"a");
    Press(Key::Enter);
    editor->InsertText(u"b");
    Leave();
    EXPECT_EQ(Get<PDF::IFieldText>()->GetValue(), u"a\rb");
}

TEST_F(FieldControls, FormattedTextHasAsManyLinesAsItsField)
{
    for (const bool is_multiline : {false, true}) {
        Open("/FT/Tx/Rect[10 250 60 290]/V(x)/RV(<body><p>x</p></body>)/Ff " +
             std::to_string(0x2000000 + 4096 * is_multiline));
        Focus();
        editor->InsertText(u" and words that are wider");
        Leave();
        const auto page = document->GetPages()->GetPage(0);
        ASSERT_TRUE(page->Flatten(PDF::IPage::AllAnnotations));
        const std::u16string text = page->GetTextRegion(PDF::Content::TextOption::Lines)->GetText();
        EXPECT_EQ(text.find(u'\r') + 2 < text.size(), is_multiline);
    }
}

// Programs that draw such a form themselves leave out letters that its fonts lack.
TEST_F(FieldControls, WhatIsTypedBringsTheLooksOfTheFormUpToDate)
{
    for (const bool is_signed : {false, true}) {
        Open("/FT/Tx");
        const auto form = document->GetFormFields();
        form->SetNeedAppearances(true);
        PDF::IDictionary* entries = document->GetDOMService().GetCatalog()->GetDictionary("AcroForm");
        if (is_signed) entries->Set("SigFlags", entries->GetFactory().MakeNumber(3));
        Focus();
        editor->InsertText(u"Łódź");
        Leave();
        EXPECT_EQ(form->GetNeedAppearances(), is_signed);
    }
}

TEST_F(FieldControls, LettersFindTheirPlacesInAMask)
{
    Open("/FT/Tx", "<xdp><template><field name=\"f\"><ui><picture>99-AA</picture><textEdit/></ui>"
                   "<format><picture>99-AA</picture></format></field></template></xdp>");
    Focus();
    ASSERT_TRUE(editor);
    editor->InsertText(u"1b");
    editor->InsertText(u"2bc3");
    EXPECT_EQ(editor->GetText(), u"12bc");
    Press(Key::Home);
    editor->InsertText(u"7");
    Press(Key::Right);
    editor->InsertText(u"a");
    editor->SetSelection({2, 3});
    EXPECT_EQ(editor->GetSelection(true)->start, 3u);
    Leave();
    EXPECT_EQ(Get<PDF::IFieldText>()->GetValue(), u"72-ac");
}

TEST_F(FieldControls, NumbersAreTypedAsTheFormWritesThem)
{
    Open("/FT/Tx", "<xdp><template><field name=\"f\" locale=\"de_DE\"><ui><numericEdit/></ui>"
                   "<format><picture>num{$z,zz9.99}</picture></format></field></template><localeSet>"
                   "<locale name=\"en_US\"/><locale name=\"de_DE\"><numberSymbols>"
                   "<numberSymbol name=\"decimal\">,</numberSymbol><numberSymbol name=\"grouping\">.</numberSymbol>"
                   "</numberSymbols><currencySymbols><currencySymbol name=\"symbol\">EUR </currencySymbol>"
                   "</currencySymbols></locale></localeSet></xdp>");
    const auto field = Get<PDF::IFieldText>();
    Focus();
    for (const char16_t* typed : {u"1", u".", u"2", u"x", u"3", u"4", u",", u"5"}) editor->InsertText(typed);
    Leave();
    EXPECT_EQ(field->GetNumericValue(), 1234.5);
    EXPECT_EQ(field->GetValue(), u"EUR 1.234,50");
    Focus();
    EXPECT_EQ(editor->GetText(), u"1234,5");
    editor->SetSelection({0, 6});
    editor->InsertText(u"7,25");
    Press(Key::Home);
    editor->InsertText(u"1");
    Leave();
    EXPECT_EQ(field->GetNumericValue(), 17.25);
}

TEST_F(FieldControls, LinesAreAsFarApartAsInFinishedFields)
{
    Open("/FT/Tx/Ff 4096/V(a\\nb)");
    Focus();
    ITextLayout& layout = *static_cast<IControlTextBox&>(*control).GetEditorLayout();
    EXPECT_NEAR(layout.GetCaretRect(2)->box.y - layout.GetCaretRect(0)->box.y, 2 * 1.5 * 12, 0.1);
}

TEST_F(FieldControls, PasswordsHaveTheSignOfTheirForm)
{
    for (const auto& [sign, shown] : {std::pair(u8"#", u"##"), std::pair(u8"\U0001F44D", u"**")}) {
        Open("/FT/Tx/Ff 8192", "<xdp><template><field name=\"f\"><ui><passwordEdit passwordChar=\"" +
                                   std::string(reinterpret_cast<const char*>(sign)) +
                                   "\"/></ui></field></template></xdp>");
        Focus();
        editor->InsertText(u"ab");
        EXPECT_EQ(static_cast<IControlTextBox&>(*control).GetEditorLayout()->GetText(), shown);
        Leave();
        PDF::IDictionary& widget = QueryInterface<PDF::IDocObject>(node.Get())->GetObject();
        const std::string finished = ReadWholeStream(*widget.GetDictionary("AP")->GetStream("N")->GetDecodedData());
        EXPECT_NE(finished.find("(" + ToUtf8(shown) + ")"), std::string::npos) << finished;
    }
}

/// Fields are committed at many moments, and nobody wants to be told of a refusal each time.
TEST_F(FieldControls, WhatTheHostRefusesIsForgotten)
{
    struct Host final : IDocEvents {
        void OnEvent(IDocEvent& event) override
        {
            auto* field = dynamic_cast<IDocFieldEventEx*>(&event);
            if (!field) return;
            ++events;
            field->Reject();
            event.SetHandled(true);
        }
        int events = 0;
    } host;
    for (const char* field : {"/FT/Tx/V(old)", "/FT/Ch/Ff 393216/Opt[(old)]/V(old)"}) {
        Open(field);
        document->SetEventSink(&host);
        document->GetFormFields()->SetFieldEventsOn(true);
        Focus();
        editor->InsertText(u"new");
        host.events = 0;
        Leave();
        EXPECT_GT(std::exchange(host.events, 0), 0);
        control->Commit(false);
        EXPECT_EQ(host.events, 0);
        Focus();
        EXPECT_EQ(editor->GetText(), u"old");
        document->SetEventSink(nullptr);
    }
}

TEST_F(FieldControls, TheHostHearsOfATextThatDoesNotFitTheFormat)
{
    struct Host final : IDocEvents {
        void OnEvent(IDocEvent& event) override
        {
            const auto* field = dynamic_cast<IDocFieldEventEx*>(&event);
            if (field && field->IsRejected()) refused += field->GetValue();
        }
        std::u16string refused;
    } host;
    Open("/FT/Tx", "<xdp><template><field name=\"f\"><ui><textEdit/></ui>"
                   "<format><picture>99-AA</picture></format></field></template></xdp>");
    document->SetEventSink(&host);
    document->GetFormFields()->SetFieldEventsOn(true);
    for (const char16_t* typed : {u"1", u"12-ab"}) {
        Focus();
        editor->InsertText(typed);
        Leave();
    }
    document->SetEventSink(nullptr);
    EXPECT_EQ(host.refused, u"1");
    EXPECT_EQ(Get<PDF::IFieldText>()->GetValue(), u"12-ab");
}

TEST_F(FieldControls, ListsOfferTheirOptions)
{
    Open("/FT/Ch/Ff 2097152/Opt[(Anna)(Bert)(Carl)]");
    Focus();
    Click(50, 285);
    Press(Key::Down);
    Press(Key::Space);
    Leave();
    EXPECT_TRUE(Get<PDF::IFieldChoice>()->IsSelected(0));
    EXPECT_TRUE(Get<PDF::IFieldChoice>()->IsSelected(1));
    EXPECT_FALSE(Get<PDF::IFieldChoice>()->IsSelected(2));

    // A wheel and a pointer that left the list choose nothing.
    std::string options;
    for (int number = 0; number < 100; ++number) options += "(" + std::to_string(number) + ")";
    Open("/FT/Ch/Opt[" + options + "]");
    Focus();
    auto& list = static_cast<IControlList&>(*control);
    EXPECT_EQ(Click(50, 270, Pointer::Wheel | std::uint16_t(-3)), InputResult::Changed);
    EXPECT_EQ(list.GetTopIndex(), 3u);
    Click(50, 270, Pointer::LeftPress);
    Click(50, 100, Pointer::LeftRelease);
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetSelectedIndex(), -1);
    Leave();
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetTopIndex(), 3u) << "other programs show the same part";
    Focus();
    Press(Key::Down);
    EXPECT_EQ(list.GetTopIndex(), 0u) << "the first key shows the first item";
    Leave();
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetTopIndex(), 3u) << "nobody has scrolled";
    Focus();
    Press(Key::Down);
    Press(Key::End);
    EXPECT_TRUE(list.GetPartRect(ListPart::Items).ContainsRect(list.GetItem(99)->rect));
}

TEST_F(FieldControls, CombosAreChosenFromOrTypedInto)
{
    const std::string options = "/Opt[[(b)(Berlin)][(k)(Bonn)]]/V(b)";
    Open("/FT/Ch/Ff 131072" + options);
    Focus();
    auto& combo = static_cast<IControlCombo&>(*control);
    Click(50, 270, Pointer::LeftPress);
    ASSERT_TRUE(combo.GetDropList());
    const qv_rect bonn = combo.GetDropList()->GetItem(1)->rect;
    Click(bonn.GetCenter().x / 2, (600 - bonn.GetCenter().y) / 2);
    EXPECT_FALSE(combo.GetDropList());
    Leave();
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetSelectedIndex(), 1);

    Open("/FT/Ch/Ff 393216" + options);
    Focus();
    ASSERT_TRUE(editor);
    EXPECT_EQ(editor->GetText(), u"Berlin");
    editor->InsertText(u"Bonn");
    Leave();
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetSelectedIndex(), 1);
    Focus();
    editor->InsertText(u"Bremen");
    Leave();
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetSelectedIndex(), -1);
    EXPECT_EQ(Get<PDF::IFieldChoice>()->GetSelectedText(false), u"Bremen");
    // As undo does it.
    Focus();
    Get<PDF::IFieldChoice>()->SetSelected(0, true);
    Place();
    EXPECT_EQ(editor->GetText(), u"Berlin");
}

TEST_F(FieldControls, OpenListsFollowKeysAndPointer)
{
    Open("/FT/Ch/Ff 131072/Opt[(A)(B)(C)(D)]/V(C)");
    const auto field = Get<PDF::IFieldChoice>();
    auto& combo = static_cast<IControlCombo&>(*control);
    const auto get_marked = [&] {
        std::string marked;
        for (std::uint32_t index = 0; index < 4; ++index)
            if (combo.GetDropList()->GetItem(index)->is_selected) marked += char('A' + index);
        return marked;
    };
    Focus();
    Press(Key::Down);
    ASSERT_TRUE(combo.GetDropList());
    EXPECT_EQ(get_marked(), "C");
    Press(Key::Down);
    EXPECT_EQ(get_marked(), "D");
    Press(Key::Enter);
    EXPECT_FALSE(combo.GetDropList());
    EXPECT_EQ(field->GetSelectedIndex(), 3);
    // What is chosen already.
    Press(Key::Down);
    Press(Key::Enter);
    EXPECT_FALSE(combo.GetDropList());
    EXPECT_EQ(field->GetSelectedIndex(), 3);

    Press(Key::Down);
    EXPECT_EQ(Click(50, 270, Pointer::LeftPress), InputResult::Changed) << "on the field itself";
    EXPECT_FALSE(combo.GetDropList());
    Press(Key::Down);
    EXPECT_EQ(Click(250, 20, Pointer::LeftPress), InputResult::NotHandled) << "others need it";
    EXPECT_FALSE(combo.GetDropList());
}

TEST_F(FieldControls, DaysArePickedFromACalendar)
{
    // As tall as the calendar, and with the day's own grid below the press that opens it.
    const std::string form = "<xdp><template><field name=\"f\"><ui><dateTimeEdit/></ui></field></template></xdp>";
    Open("/FT/Tx/Rect[10 100 210 290]", form);
    const auto field = Get<PDF::IFieldText>();
    auto& calendar = static_cast<IControlCalendar&>(*control);
    const auto click = [&](const qv_point& place) {
        const auto x = std::int32_t(place.x), y = std::int32_t(place.y);
        control->OnMouse(x, y, Pointer::LeftPress);
        control->OnMouse(x, y, Pointer::LeftRelease);
    };
    const auto click_part = [&](CalendarPart part) { click(calendar.GetPartRect(part).GetCenter()); };
    const auto click_cell = [&](std::u16string_view text, bool last = false) {
        const CalendarGrid& grid = calendar.GetGrid();
        const auto& texts = grid.texts;
        const std::size_t index =
            last ? std::size_t(std::find(texts.rbegin(), texts.rend(), text).base() - texts.begin() - 1)
                 : std::size_t(std::find(texts.begin(), texts.end(), text) - texts.begin());
        ASSERT_LT(index, texts.size());
        click({grid.rect.x + (double(index % grid.columns) + 0.5) * grid.cell_size.width,
               grid.rect.y + (double(index / grid.columns) + 0.5) * grid.cell_size.height});
    };
    const auto open = [&](const qv_datetime& date) {
        Focus(false);
        field->SetDateValue(date);
        Focus();
        click({100, 100});
        ASSERT_TRUE(calendar.IsOpen());
    };
    open({2024, 1, 31});
    EXPECT_EQ(field->GetDateValue()->day, 31) << "the click that opens it picks nothing";
    click_part(CalendarPart::Next);
    EXPECT_EQ(calendar.GetDate(), qv_datetime(2024, 2, 29));
    click_part(CalendarPart::Title);
    click_part(CalendarPart::Title);
    EXPECT_EQ(calendar.GetTitleText(), u"2020-2029");
    EXPECT_EQ(calendar.GetGrid().selected, (CalendarGrid::Cell{1, 1}));
    click_cell(u"2019");
    EXPECT_EQ(calendar.GetDate(), qv_datetime(2019, 2, 28));
    click_cell(calendar.GetLocale().GetMonthName(9, true));
    EXPECT_EQ(calendar.GetView(), CalendarView::Days);
    // September 2019 began on a Sunday and ended on a Monday: its grid ends in October wherever weeks begin.
    click_cell(u" 5", true);
    EXPECT_FALSE(calendar.IsOpen());
    EXPECT_EQ(field->GetDateValue()->GetDayNumber(), qv_datetime(2019, 10, 5).GetDayNumber());

    for (const auto& [date, part] : {std::pair(qv_datetime(2099, 12, 5), CalendarPart::Next),
                                     std::pair(qv_datetime(1900, 1, 5), CalendarPart::Previous)}) {
        open(date);
        click_part(part);
        EXPECT_EQ(calendar.GetDate().GetDayNumber(), date.GetDayNumber());
    }
    Focus(false);
    EXPECT_FALSE(calendar.IsOpen());
}

TEST_F(FieldControls, BoxesAreTicked)
{
    Open("/FT/Btn");
    const auto button = Get<PDF::IFieldButton>();
    EXPECT_EQ(Click(50, 270), InputResult::PassOn);
    EXPECT_TRUE(button->IsChecked(0));
    Click(50, 270, Pointer::LeftPress);
    Click(50, 100, Pointer::LeftRelease);
    EXPECT_TRUE(button->IsChecked(0)) << "let go beside it";
    control->OnKey(Key::Space, KeyFlag::Pressed);
    control->OnKey(Key::Space, 0);
    EXPECT_FALSE(button->IsChecked(0));
}

TEST_F(FieldControls, ButtonsLookAsOnTheirPage)
{
    const auto draw = [](auto action) {
        const auto context = Graphics::CBitmapContext::Create(300, 300, {96, 96}, false);
        context->Open();
        action(*context);
        std::vector<Drawing::Pixel> pixels;
        for (std::int32_t y = 0; y < 300; ++y)
            pixels.insert(pixels.end(), context->GetBitmap()->GetPixels(y), context->GetBitmap()->GetPixels(y) + 300);
        return pixels;
    };
    for (const int rotation : {0, 90}) {
        Open("/FT/Btn/Ff 65536/MK<</CA(Push)/BG[.8 .9 1]/BC[0]/R " + std::to_string(rotation) +
             ">>/BS<</W 2/S/B>>/DA(/Helv 14 Tf 1 0 0 rg)/Rect[100 100 200 180]");
        const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
        const qv_matrix view = pages->GetPageMatrix(0, 1, 0, 0, 0, 72);
        const auto finished = draw([&](Graphics::CBitmapContext& context) {
            while (pages->DrawPageEx(0, context, view, 0, PDF::IPage::AllAnnotations) &&
                   context.ContinueRendering(false))
                ;
        });
        const auto live = draw([&](Graphics::CBitmapContext& context) {
            const auto annotations = Graphics::CreateAnnotRenderer(context, *document->GetPages()->GetPage(0));
            annotations->BeginPage(view, nullptr, 0);
            context.DrawControl(*control, view, {.look = look, .annotations = annotations.get()});
        });
        EXPECT_EQ(live, finished);
        EXPECT_NE(std::ranges::count(live, Drawing::Pixel(0)), 300 * 300);
    }
}

/// Whatever comes, from a person and from a host that edits while it is told of edits.
TEST_F(FieldControls, TakeInputInAnyOrder)
{
    std::mt19937 random(1);
    const auto pick = [&](std::uint32_t count) { return std::uint32_t(random() % count); };
    const auto edit = [&](Viewer::IRichTextEditor& text) {
        const std::uint32_t length = text.GetTextLength(), start = pick(length + 1);
        switch (pick(5)) {
        case 0: return text.SetSelection({start, start + pick(length - start + 1)});
        case 1: return text.SetCaretPos(start);
        case 2: return text.DeleteSelection();
        case 3: return text.InsertText(u"\U0001F44D\u05D0 e\u0301\r\nx");
        default: return;
        }
    };
    int depth = 0;
    answer = [&](Viewer::ViewerEvent& event) {
        if (event.GetCode() != Viewer::EventCode::TextEdit || depth > 2 || pick(8)) return;
        ++depth;
        edit(static_cast<Viewer::TextEditEvent&>(event).editor);
        if (pick(2)) event.Cancel();
        --depth;
    };
    constexpr std::uint32_t keys[] = {Key::Backspace, Key::Delete, Key::Enter, Key::Left, Key::Right, Key::Up,
                                      Key::Down,      Key::Home,   Key::End,   'A',       Key::Space, Key::Escape};
    constexpr std::uint32_t kinds[] = {Pointer::LeftPress, Pointer::LeftRelease, Pointer::LeftDoubleClick,
                                       Pointer::Move, Pointer::Wheel | 1};
    for (const char* field :
         {"/FT/Tx/V(some text)", "/FT/Tx/Ff 4096/V(a\nb)", "/FT/Tx/Ff 8192", "/FT/Tx/Ff 8388608/MaxLen 9",
          "/FT/Tx/Ff 33554432/V(x y)/RV(<body><p>x <b>y</b></p></body>)", "/FT/Ch/Opt[(a)(b)(c)(d)(e)]",
          "/FT/Ch/Ff 131072/Opt[(a)(b)]", "/FT/Ch/Ff 393216/Opt[(a)(b)]", "/FT/Btn", "/FT/Ch/Ff 393216",
          "/FT/Tx/V(x)/Rect[0 0 0 0]", "/FT/Ch/Rect[10 10 11 11]/Opt[(a)(b)]"}) {
        SCOPED_TRACE(field);
        Open(field);
        ASSERT_TRUE(control);
        for (int step = 0; step < 400; ++step) {
            switch (pick(8)) {
            case 0: Focus(pick(2)); break;
            case 1: control->Commit(false); break;
            case 2: Place(); break;
            case 3:
            case 4: control->OnKey(keys[pick(std::size(keys))], pick(64) << 16); break;
            case 5:
                if (editor) edit(*editor);
                break;
            default: Click(pick(300), 200 + pick(100), kinds[pick(std::size(kinds))]); break;
            }
        }
        Leave();
        const auto text = Get<PDF::IFieldText>();
        if (text && text->GetMaxLen()) {
            EXPECT_LE(text->GetValue().value_or(u"").size(), std::size_t(text->GetMaxLen()));
        }
    }
}

TEST_F(FieldControls, ClicksFindTheirLetterHoweverThePageIsTurned)
{
    for (const int widget : {0, 90, 180, 270})
        for (const int page : {0, 90, 180, 270}) {
            SCOPED_TRACE(testing::Message() << widget << ", " << page);
            Open("/FT/Tx/V(abcdef)/Rect[100 100 220 160]/MK<</R " + std::to_string(widget) + ">>");
            qv_matrix view{2, 0, 0, -2, 0, 600};
            view.RotateAt({300, 300}, page, true);
            control->SetPlacement(view, {0, 0, 600, 600}, look);
            // The field and nothing around it, where others are.
            const std::pair<qv_point, bool> points[] = {
                {{102, 102}, true}, {{218, 158}, true}, {{160, 165}, false}, {{160, 95}, false}, {{225, 130}, false}};
            for (const auto& [point, is_hit] : points) {
                const qv_point seen = point.Transformed(view);
                EXPECT_EQ(control->HitTest(std::int32_t(seen.x), std::int32_t(seen.y)), is_hit) << point.x;
            }
            Focus();
            auto& box = static_cast<IControlTextBox&>(*control);
            const CaretPlace place = *box.GetEditorLayout()->GetCaretRect(3);
            const qv_point spot = qv_point(place.box.x, place.box.GetCenter().y).Transformed(box.GetWidgetMatrix());
            control->OnMouse(std::int32_t(std::lround(spot.x)), std::int32_t(std::lround(spot.y)), Pointer::LeftPress);
            EXPECT_EQ(editor->GetCaretPos(), 3u);
            // Letters run as they do in the finished field.
            qv_point reading(1, 0);
            box.GetWidgetMatrix().TransformVector(reading);
            qv_point finished(std::cos(widget * std::numbers::pi / 180), std::sin(widget * std::numbers::pi / 180));
            view.TransformVector(finished);
            EXPECT_NEAR(reading.x, finished.x / 2, 1e-6);
            EXPECT_NEAR(reading.y, finished.y / 2, 1e-6);
        }
}

} // namespace
