// Fields, links and notes under the hands of a user.
#include "graphics/appearance/controls/Controls.h"
#include "graphics/appearance/controls/TextEditor.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/Actions.h"
#include "viewer/ViewerTools.h"

using namespace Tools;
using namespace QV::Viewer;
using namespace QV::PDF;

namespace {

/// In a view of 400 x 400, where a unit is a pixel.
class ViewerAnnots : public testing::Test, protected IViewerEvents {
protected:
    // The resolution, the widget flag and the size are set before the document is handed over, and
    // the view is drawn once at the end, so that tests start from a page that has been laid out.
    void SetUp() override
    {
        document = MakeForm();
        viewer = MakeRef<CViewer>();
        viewer->GetConfig().SetResolution(72);
        viewer->GetConfig().GetConfigPDF().SetWidgetFlag(true);
        viewer->SetViewSize(400, 400);
        viewer->SetDocument(document->CreateViewable().Get());
        viewer->SetEventSink(this);
        viewer->SetFocused(true);
        DrawView(*viewer);
    }
    // The sink is the fixture itself. Members are destroyed in reverse order, `events` before
    // `viewer`, so an event sent while the viewer goes away would write to a dead string.
    void TearDown() override { viewer->SetEventSink(nullptr); }

    void OnEvent(ViewerEvent& event) override
    {
        // The pointer is borrowed and replaced at every such event, with null once editing ends.
        // Tests therefore read `editor` anew after each step and take null for "nobody is typing".
        if (event.GetCode() == EventCode::TextEditor) editor = static_cast<TextEditorEvent&>(event).editor;
        const auto* told = dynamic_cast<PDFAnnotEvent*>(&event);
        if (!told) return;
        constexpr std::pair<std::uint32_t, const char*> names[] = {
            {ActionTrigger::MouseUp, "up"},    {ActionTrigger::MouseDown, "down"}, {ActionTrigger::MouseEnter, "in"},
            {ActionTrigger::MouseExit, "out"}, {ActionTrigger::Focus, "focus"},    {ActionTrigger::Blur, "blur"},
        };
        // Triggers are compared for equality, not as bits, and one that is not in the table leaves
        // no trace in the log.
        for (const auto& [trigger, name] : names) {
            if (trigger == told->trigger) events += std::string(name) + " " + GetName(told->annotation) + ", ";
        }
    }
    // Widgets go by the full name of their field, and whatever is neither widget nor link is
    // called a note. The name is narrowed character by character, which suits ASCII names only.
    static std::string GetName(IAnnot& annotation)
    {
        auto* widget = QueryInterface<IWidget>(&annotation);
        if (!widget) return annotation.GetType() == AnnotationType::Link ? "link" : "note";
        const std::u16string name = widget->GetField()->GetFullName().value();
        return std::string(name.begin(), name.end());
    }

    /// On the first page.
    void Send(double x, double y, std::uint32_t kind)
    {
        // Tests give y as PDF does, upwards from the bottom of a page 300 high, while the matrix
        // wants it from the top: 260 becomes 40. The matrix is asked for at each call, so
        // scrolling in between does no harm.
        const qv_point point = qv_point(x, 300 - y).Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
        viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), kind);
    }
    // No move comes before the press, so a click by itself logs no "in".
    void Click(double x, double y)
    {
        Send(x, y, Pointer::LeftPress);
        Send(x, y, Pointer::LeftRelease);
    }
    // Empties the log as well, so that an expectation covers just what happened since the last
    // call.
    std::string TakeEvents() { return std::exchange(events, {}); }
    // Reads the document and not the editor, so typed text shows up here only after it has been
    // written to the field. A field without a value reads as empty. The name must be that of a
    // text field, as the result of the query is used unchecked.
    std::u16string GetValue(const char16_t* name)
    {
        return QueryInterface<IFieldText>(document->GetFormFields()->FindNode(name))->GetValue().value_or(u"");
    }

    ISmartPtr<CDoc> document;
    ISmartPtr<CViewer> viewer;
    // Not owned; set by OnEvent and null while no text is being edited.
    IRichTextEditor* editor = nullptr;
    std::string events;
};

TEST_F(ViewerAnnots, EventsComeInOrder)
{
    Send(50, 260, Pointer::Move);
    EXPECT_EQ(TakeEvents(), "in one, ");
    // The focus comes with the press and not with the release, hence its place between "down" and
    // "up".
    Click(50, 260);
    EXPECT_EQ(TakeEvents(), "down one, focus one, up one, ");
    // Hidden and locked fields are passed over, and so is the end of the page.
    viewer->OnKey(Key::Tab, KeyFlag::Pressed);
    EXPECT_EQ(TakeEvents(), "blur one, focus two, ");
    viewer->OnKey(Key::Tab, KeyFlag::Pressed);
    EXPECT_EQ(TakeEvents(), "blur two, focus three, ");
    // Pages count from 0, so Tab has gone on to the second page.
    EXPECT_EQ(viewer->GetCanvas().GetHighlightPage(), 1);
    // The refused Tab must leave the focus where it is: the log is not emptied here, and the next
    // expectation still begins with "blur three".
    EXPECT_FALSE(viewer->OnKey(Key::Tab, KeyFlag::Pressed)) << "the host goes on from here, a check box too";
    viewer->OnKey(Key::Tab, KeyFlag::Pressed | KeyFlag::Shift);
    EXPECT_EQ(TakeEvents(), "blur three, focus two, ");
    // Another window, and back.
    EXPECT_TRUE(editor);
    // Losing the window closes the editor, but the field stays the chosen one. That is why no
    // "blur" or "focus" is logged and the editor is back afterwards.
    viewer->SetFocused(false);
    EXPECT_FALSE(editor);
    viewer->SetFocused(true);
    EXPECT_TRUE(editor);
    EXPECT_EQ(TakeEvents(), "");
    Click(200, 30);
    EXPECT_EQ(TakeEvents(), "blur two, ");
    EXPECT_FALSE(editor);
}

TEST_F(ViewerAnnots, QuickClicksCountAll)
{
    // Send only knows the first page, so this test scrolls to the second and works out its own
    // point there.
    viewer->GetCanvas().GoToPagePoint(1, {0, 0});
    DrawView(*viewer);
    const auto box = QueryInterface<IFieldButton>(document->GetFormFields()->FindNode(u"three"));
    const qv_point point = qv_point(60, 40).Transformed(viewer->GetCanvas().GetPageViewMatrix(1));
    const auto send = [&](std::uint32_t kind) { viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), kind); };
    // The second press of a quick pair arrives as a double click instead of a press. It has to
    // switch the box like the others, and each round compares with the state just before it.
    for (const std::uint32_t press : {Pointer::LeftPress, Pointer::LeftDoubleClick, Pointer::LeftPress}) {
        const bool was_on = box->IsChecked(0);
        send(press);
        send(Pointer::LeftRelease);
        EXPECT_NE(box->IsChecked(0), was_on);
    }
}

TEST_F(ViewerAnnots, TabEntersTheForm)
{
    // Nothing has the focus yet, so going backwards enters at the last field.
    viewer->OnKey(Key::Tab, KeyFlag::Pressed | KeyFlag::Shift);
    EXPECT_EQ(TakeEvents(), "focus three, ");
    // Drops the focus without a click. Whatever this and the scrolling log is thrown away by
    // TakeEvents before the next Tab.
    viewer->GetCanvas().SelectObject(nullptr, -1);
    viewer->GetCanvas().GoToPagePoint(0, {0, 0});
    TakeEvents();
    viewer->OnKey(Key::Tab, KeyFlag::Pressed);
    EXPECT_EQ(TakeEvents(), "focus one, ");
    viewer->GetCanvas().SelectObject(nullptr, -1);
    viewer->GetCanvas().GoToPagePoint(1, {0, 0});
    TakeEvents();
    viewer->OnKey(Key::Tab, KeyFlag::Pressed);
    EXPECT_EQ(TakeEvents(), "focus three, ") << "from the page in view on";
}

TEST_F(ViewerAnnots, UndoTakesBackWhatIsBeingTyped)
{
    IUndoStack& steps = viewer->GetUndoStack();
    steps.SetDepth(10);
    Click(50, 260);
    editor->InsertText(u"first");
    viewer->OnKey(Key::Tab, KeyFlag::Pressed);
    // Nobody has made a step of the first one.
    editor->InsertText(u"second");
    // "second" is still only in the editor of field two. Undo has to make a step of it first and
    // take back that one; otherwise it would hit "first", which leaving field one has stored.
    EXPECT_TRUE(steps.Undo());
    DrawView(*viewer);
    EXPECT_EQ(GetValue(u"one"), u"first");
    EXPECT_EQ(editor->GetText(), u"");
    EXPECT_TRUE(steps.Redo());
    DrawView(*viewer);
    EXPECT_EQ(GetValue(u"two"), u"second");
    EXPECT_EQ(editor->GetText(), u"second");
}

TEST_F(ViewerAnnots, OnlyWhatWasPressedIsLetGo)
{
    // A click at (50, 110) leads away from the first page, so the current page tells whether it
    // was carried out.
    const auto is_on_first_page = [&] { return viewer->GetCanvas().GetCurrentPage() == 0; };
    Send(160, 110, Pointer::LeftPress);
    // Pressed on the note and released elsewhere: neither place gets an "up", and the page stays.
    Send(50, 110, Pointer::LeftRelease);
    EXPECT_EQ(TakeEvents(), "down note, focus note, ");
    EXPECT_TRUE(is_on_first_page());
    Send(50, 110, Pointer::LeftPress);
    // Losing the focus between press and release forgets the press, so the release that follows
    // does nothing.
    viewer->SetFocused(false);
    Send(50, 110, Pointer::LeftRelease);
    EXPECT_TRUE(is_on_first_page());
    // A second finger makes a gesture of the press.
    Send(50, 110, Pointer::LeftPress);
    Send(50, 110, Pointer::EndOfDrag);
    EXPECT_TRUE(is_on_first_page());
    // The click that brings the focus counts.
    Send(50, 110, Pointer::LeftPress);
    // The viewer has been without focus since the second attempt, so this press comes first and
    // the focus after it. Gaining the focus must not drop the press as losing it does.
    viewer->SetFocused(true);
    // A drift of two units across and one down still counts as a click.
    Send(52, 109, Pointer::Move);
    Send(52, 109, Pointer::LeftRelease);
    EXPECT_FALSE(is_on_first_page());
}

TEST_F(ViewerAnnots, WhatIsStillTypedIsSaved)
{
    Click(50, 260);
    ASSERT_TRUE(editor);
    editor->InsertText(u"Ada");
    EXPECT_EQ(GetValue(u"one"), u"");
    const StreamPtr file = CreateMemoryStream();
    // Saving writes the pending text to the field first, so the file and the document agree.
    document->SaveToStream(file);
    EXPECT_EQ(GetValue(u"one"), u"Ada");
    // The focus has stayed.
    ASSERT_TRUE(editor);
    editor->InsertText(u" L.");
    // Taking the document away stores the pending text too. The test holds its own reference, so
    // the field can still be read.
    viewer->SetDocument(nullptr);
    EXPECT_EQ(GetValue(u"one"), u"Ada L.");
}

TEST_F(ViewerAnnots, AnotherLoadIsNotAskedAboutOldFields)
{
    // " Lovelace" is typed into a field that the load then replaces. Writing it on SetDocument
    // would change the new content, so the value must be the "Ada" from the file.
    const auto load_anew = [&](const ISmartPtr<IDocumentProvider>& shown) {
        Click(50, 260);
        ASSERT_TRUE(editor);
        // From the second round on the field already holds "Ada". Selecting all makes the
        // insertion replace it instead of giving "AdaAda".
        editor->SetSelection({0, editor->GetTextLength()});
        editor->InsertText(u"Ada");
        const StreamPtr file = CreateMemoryStream();
        document->SaveToStream(file);
        editor->InsertText(u" Lovelace");
        document->LoadFromStream(file);
        viewer->SetDocument(shown.Get());
        EXPECT_EQ(GetValue(u"one"), u"Ada");
    };
    // Three ways for the viewer to learn of the load: the same provider again, a new one for the
    // same document, and none at all.
    load_anew(viewer->GetDocument());
    DrawView(*viewer);
    load_anew(document->CreateViewable());
    DrawView(*viewer);
    load_anew(nullptr);
}

TEST_F(ViewerAnnots, FieldsAreMarkedAsAskedFor)
{
    // Ff 2 makes a field required and Ff 1 read-only, while F 2 hides the annotation.
    document = LoadPDF(
        MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R 7 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
                 "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                 "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R 6 0 R 7 0 R]>>",
                 "<</Subtype/Widget/P 3 0 R/FT/Tx/T(wanted)/Ff 2/Rect[10 250 110 270]>>",
                 "<</Subtype/Widget/P 3 0 R/FT/Tx/T(locked)/Ff 1/Rect[10 200 110 220]>>",
                 "<</Subtype/Widget/P 3 0 R/FT/Sig/T(sign)/Rect[10 100 110 160]>>",
                 "<</Subtype/Widget/P 3 0 R/FT/Tx/T(hidden)/F 2/Rect[10 50 110 70]>>"}));
    viewer->SetDocument(document->CreateViewable().Get());
    const auto get_color = [&](double x, double y) { return GetColorAt(*viewer, 0, {x, 300 - y}); };
    // The flags replace the earlier ones as a whole, so each call shows just the marks it names.
    const auto show = [&](std::uint32_t flags) {
        viewer->GetConfig().SetPDFInteractionFlags(flags);
        viewer->Refresh(true, true);
    };
    const std::vector<int> white{255, 255, 255};
    show(0);
    EXPECT_EQ(get_color(60, 260), white);
    EXPECT_EQ(get_color(20, 110), white);
    show(InteractionFlag::ColorFields | InteractionFlag::OutlineRequired | InteractionFlag::MarkUnsigned);
    // The tint is half transparent: red 140 over white 255 gives about 197, with 2 to spare for
    // rounding.
    EXPECT_NEAR(get_color(60, 260)[0], (255 + 140) / 2, 2);
    // The field ends at y = 250, so 248.5 is just outside it, where the outline of a required
    // field runs.
    EXPECT_NEAR(get_color(60, 248.5)[1], 0, 2);
    EXPECT_EQ(get_color(60, 210), white);
    // Not while somebody is in it, and again when something else is highlighted.
    Click(60, 260);
    EXPECT_EQ(get_color(100, 260), white);
    // An empty region takes the highlight from the field without showing anything itself, and the
    // tint has to come back.
    viewer->GetCanvas().SelectObject(MakeRef<Graphics::CRegion>(qv_quad_list()).Get(), 0);
    EXPECT_NEAR(get_color(100, 260)[0], (255 + 140) / 2, 2);
    // The icon fills no more than a corner of its field.
    EXPECT_NE(get_color(20, 110), get_color(100, 150));
    show(InteractionFlag::ShowNames);
    EXPECT_NE(get_color(60, 210), white);
    // Hidden fields do not even show their names.
    EXPECT_EQ(get_color(60, 60), white);
}

TEST_F(ViewerAnnots, ButtonsLookAsThePointerHasThem)
{
    // The box is as large as the buttons, 100 x 50, so the fill covers a button entirely and one
    // pixel in its middle tells which look is shown.
    const auto look = [](const char* color) {
        const std::string content = std::string(color) + " rg 0 0 100 50 re f";
        return MakeStreamObject("/Subtype/Form/BBox[0 0 100 50]", content);
    };
    document = LoadPDF(MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R]>>",
         "<</Subtype/Widget/P 3 0 R/FT/Btn/Ff 65536/T(one)/Rect[10 200 110 250]/AP<</N 6 0 R>>>>",
         "<</Subtype/Widget/P 3 0 R/FT/Btn/Ff 65536/T(two)/Rect[10 100 110 150]/AP<</N 6 0 R/R 7 0 R/D 8 0 R>>>>",
         look("1 0 0"), look("0 1 0"), look("0 0 1")}));
    viewer->SetDocument(document->CreateViewable().Get());
    const auto get_colors = [&] {
        // The middles of the two buttons, y = 225 and 125, measured from the top of the page.
        const auto one = GetColorAt(*viewer, 0, {60, 75}), two = GetColorAt(*viewer, 0, {60, 175});
        return std::pair(one, two);
    };
    const std::vector<int> red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};
    EXPECT_EQ(get_colors(), std::pair(red, red));
    for (const double y : {225, 125}) {
        // The first move is for the button that it leaves.
        Send(60, y + 1, Pointer::Move);
        Send(60, y, Pointer::Move);
        // Button one has only a normal look and stays red throughout. Button two has all three:
        // green under the pointer, then blue while pressed.
        EXPECT_EQ(get_colors(), std::pair(red, y > 200 ? red : green));
        Send(60, y, Pointer::LeftPress);
        EXPECT_EQ(get_colors(), std::pair(red, y > 200 ? red : blue));
        Send(60, y, Pointer::LeftRelease);
    }
}

TEST_F(ViewerAnnots, RedactionsShowWhatWillStandThere)
{
    document = CDoc::Create();
    const auto fill = [](const std::string& color) {
        const std::string content = color + " rg 0 0 100 50 re f";
        return MakeStreamObject("/Subtype/Form/BBox[0 0 100 50]", content);
    };
    document->LoadFromStream(
        MakeStream(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
                            "<</Subtype/Redact/P 3 0 R/F 4/Rect[100 100 200 150]/AP<</N 5 0 R/R 6 0 R>>>>",
                            fill("1 0 0"), fill("0 0 1")})));
    IViewerConfigPDF& config = viewer->GetConfig().GetConfigPDF();
    // Adds redactions to the kinds already in the mask instead of replacing them.
    config.SetAnnotMaskC(config.GetAnnotMaskC() | AnnotationType::Redact);
    viewer->SetDocument(document->CreateViewable().Get());
    // The middle of the redaction: 300 - 125 = 175 from the top.
    const auto get_color = [&] { return GetColorAt(*viewer, 0, {150, 175}); };
    const std::vector<int> red = get_color();
    Send(150, 125, Pointer::Move);
    const std::vector<int> blue = get_color();
    EXPECT_NE(blue, red);
    // Once the pointer has left, the normal look must return.
    Send(30, 30, Pointer::Move);
    EXPECT_EQ(get_color(), red);
}

TEST_F(ViewerAnnots, TextsAreWrittenWhereThatIsAllowed)
{
    struct Case {
        std::uint32_t mode;
        const char* flags;
        bool can_write;
    };
    // Writing takes both the mode and the annotation's consent: mode 1 refuses where 3 allows, and
    // 68 is 64 + 4, where 64 means read-only.
    for (const Case& tried : {Case{3, "4", true}, Case{1, "4", false}, Case{3, "68", false}}) {
        SCOPED_TRACE(std::to_string(tried.mode) + " " + tried.flags);
        document =
            LoadPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R]>>",
                             "<</Subtype/FreeText/P 3 0 R/Rect[100 100 200 150]/DA(/Helv 12 Tf 0 g)/Contents(Old)/F " +
                                 std::string(tried.flags) + ">>"}));
        IViewerConfigPDF& config = viewer->GetConfig().GetConfigPDF();
        config.SetControllerMode(tried.mode);
        config.SetAnnotMaskC(config.GetAnnotMaskC() | AnnotationType::FreeText);
        viewer->SetDocument(document->CreateViewable().Get());
        DrawView(*viewer);
        Click(150, 125);
        EXPECT_EQ(editor != nullptr, tried.can_write);
        if (editor) editor->InsertText(u"New ");
        DrawView(*viewer);
        // Clicking an empty place ends the editing, which is what writes the text to the
        // annotation.
        Click(30, 30);
        EXPECT_FALSE(editor);
        const auto text = document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0)->GetContents().value_or(u"");
        EXPECT_EQ(text.find(u"New") != std::u16string::npos, tried.can_write);
    }
}

TEST_F(ViewerAnnots, NotesWithoutAWindowGetOneHere)
{
    const auto get_note = [&] { return document->GetPages()->GetPage(0)->GetAnnots()->GetItem(5); };
    // Mode 1 has to go first: it must leave "Note" untouched, and the round with mode 3 starts
    // from that text.
    for (const std::uint32_t mode : {1, 3}) {
        viewer->GetConfig().GetConfigPDF().SetControllerMode(mode);
        // The document is already shown, so the new mode has to be applied to it.
        viewer->GetConfig().Apply();
        DrawView(*viewer);
        Click(160, 110);
        ASSERT_TRUE(editor);
        EXPECT_EQ(editor->GetText(), u"Note") << "it can be read at least";
        // Tried in mode 1 as well, where it must have no effect on the note. In mode 3 the caret
        // stands in front, which gives "My Note".
        editor->InsertText(u"My ");
        DrawView(*viewer);
        Click(30, 30);
        EXPECT_EQ(get_note()->GetContents(), mode == 3 ? u"My Note" : u"Note");
    }
    EXPECT_FALSE(QueryInterface<IMarkupAnnot>(get_note())->GetPopup()) << "the file has been given no window";
}

TEST_F(ViewerAnnots, AnotherLoadEndsWhatCouldBeUndone)
{
    IUndoStack& stack = viewer->GetUndoStack();
    stack.SetDepth(10);
    const StreamPtr file = CreateMemoryStream();
    document->SaveToStream(file);
    {
        // The step is complete when this object goes out of scope, hence the block around it.
        const auto step = stack.BeginPDFTransaction();
        document->GetPages()->GetPage(0)->SetRotate(90);
    }
    const ISmartPtr<IDocumentProvider> shown = viewer->GetDocument();
    // Setting the same provider again without a load must keep the history.
    viewer->SetDocument(shown.Get());
    ASSERT_EQ(stack.GetUndoCount(), 1u) << "nothing was loaded";
    document->LoadFromStream(file);
    // The step belongs to content that the load has replaced, so it can no longer be undone.
    viewer->SetDocument(shown.Get());
    EXPECT_EQ(stack.GetUndoCount(), 0u);
}

TEST_F(ViewerAnnots, NotesOpenAndCloseByClicks)
{
    document = LoadPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R]>>",
                                "<</Subtype/Text/P 3 0 R/Rect[20 250 40 270]/Contents(Old)/Popup 5 0 R>>",
                                "<</Subtype/Popup/P 3 0 R/Parent 4 0 R/Rect[100 150 280 270]>>"}));
    viewer->GetConfig().GetConfigPDF().SetControllerMode(3);
    viewer->SetDocument(document->CreateViewable().Get());
    DrawView(*viewer);
    const auto get_note = [&] { return document->GetPages()->GetPage(0)->GetAnnots()->GetItem(0); };
    // Open means here that the highlighted object is a control and is visible; a window that has
    // lost the highlight does not count.
    const auto is_open = [&] {
        const auto* control = QueryInterface<Controls::IControl>(viewer->GetCanvas().GetHighlight());
        return control && control->IsVisible();
    };
    Click(30, 260);
    ASSERT_TRUE(is_open());
    ASSERT_TRUE(editor);
    editor->InsertText(u"New ");
    DrawView(*viewer);
    // A click elsewhere writes the text, and the window stays.
    Click(30, 30);
    EXPECT_FALSE(editor);
    EXPECT_NE(get_note()->GetContents().value_or(u"").find(u"New"), std::u16string::npos);
    // As undo does it.
    get_note()->SetContents(u"Before");
    // The window was left open, so this click returns to it and does not close it. The editor must
    // take its text from the note again, or "New " would come back in place of "Before".
    Click(30, 260);
    EXPECT_TRUE(is_open());
    ASSERT_TRUE(editor);
    editor->InsertText(u"!");
    Click(30, 30);
    EXPECT_EQ(get_note()->GetContents(), u"!Before");
    const auto is_stored_open = [&] { return QueryInterface<IMarkupAnnot>(get_note())->GetPopup()->IsOpen(); };
    EXPECT_TRUE(is_stored_open());
    // The first click brings the highlight back to the open window, and the second closes it, also
    // in the stored state.
    Click(30, 260);
    Click(30, 260);
    EXPECT_FALSE(is_open());
    EXPECT_FALSE(is_stored_open());
    Click(30, 260);
    // The click before has opened the window. If the double click counted as another one, it would
    // close it again.
    Send(30, 260, Pointer::LeftDoubleClick);
    Send(30, 260, Pointer::LeftRelease);
    EXPECT_TRUE(is_open()) << "many open everything by a double click";
}

} // namespace
