// Somebody does anything in a window, in any order, and so does the host. Nothing may fail, and the file stays sound.
#include "pdf/forms/Forms.h"
#include "platform/documents/SearchProvider.h"
#include "viewer/NoteKinds.h"
#include "viewer/tools/ToolServices.h"
#include "viewer/window/WinViewer.h"

#include "Screen.h"

#include <random>
#include <sstream>

using namespace Tools;

namespace {

/// Two pages with a field of each kind, annotations, a link, text and figures.
ISmartPtr<CDoc> MakeAll()
{
    // Both pages share this stream as object 5, so the searched word "two" stands on each of them,
    // and the highlight of the second page lies over the text line at y 235.
    const std::string content = "0 g 50 130 60 30 re f 1 0 0 RG 20 20 m 90 60 l S "
                                "BT /F1 20 Tf 40 235 Td (One two three) Tj ET";
    // Left open inside the Annots array. Each page appends its own references and closes the array
    // and the dictionary itself.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 5 0 R/Resources<</Font<</F1"
                             "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>/Annots[";
    // The strings are numbered from 1 in this order: catalog, page tree, two pages, the shared
    // content, fields 6 to 9, annotations 10 to 14. One put in between shifts the numbers behind
    // it, and the references have to follow. The combo box has Ff 393216, which is 131072 +
    // 262144: a combo whose text can also be typed.
    return LoadPDF(MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R 7 0 R 8 0 R 9 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page + "6 0 R 7 0 R 8 0 R 9 0 R 10 0 R 11 0 R 12 0 R 13 0 R]>>",
         page + "14 0 R]/Rotate 90>>", MakeStreamObject("", content),
         "<</Subtype/Widget/P 3 0 R/FT/Tx/T(text)/Rect[10 270 110 290]>>",
         "<</Subtype/Widget/P 3 0 R/FT/Ch/Ff 393216/T(combo)/Opt[(a)(b)]/Rect[120 270 200 290]>>",
         "<</Subtype/Widget/P 3 0 R/FT/Ch/T(list)/Opt[(a)(b)(c)(d)(e)]/Rect[210 250 290 290]>>",
         "<</Subtype/Widget/P 3 0 R/FT/Btn/T(tick)/Rect[10 240 30 260]>>",
         "<</Subtype/Text/P 3 0 R/Rect[250 200 270 220]/Contents(Note)/Popup 11 0 R>>",
         "<</Subtype/Popup/P 3 0 R/Parent 10 0 R/Rect[100 100 280 190]/Open true>>",
         "<</Subtype/Square/P 3 0 R/Rect[150 30 250 90]/C[1 0 0]>>",
         "<</Subtype/Link/P 3 0 R/Rect[10 170 60 190]/Dest[4 0 R/XYZ 0 200 2]>>",
         "<</Subtype/Highlight/P 4 0 R/Rect[40 230 160 255]/QuadPoints[40 255 160 255 40 230 160 230]/C[1 1 0]>>"}));
}

// One generator decides what happens. The test calls Act for the user, Act reaches the viewer
// directly or through the window's listener, and events that come back land in OnEvent, where the
// host may act in between. Acts run inside Try, so a refusal with a known code is part of the
// session, while another one fails the test.
class RandomSession : public testing::Test, protected IViewerEvents {
protected:
    void TearDown() override { Close(); }

    // Both ends are included. Choices draw from the one generator, so a seed repeats its session,
    // and a Pick added or removed changes what follows for existing seeds.
    std::int32_t Pick(std::int32_t from, std::int32_t to)
    {
        return std::uniform_int_distribution<std::int32_t>(from, to)(random_);
    }
    void Open()
    {
        host_ = screen_->CreateHost(400, 350);
        window_ = CApp::Instance().GetFactory().CreateViewerWindow({0, 0, 400, 350}, host_, WindowStyle::ScrollBars);
        ASSERT_TRUE(window_);
        window_->SetEventSink(this);
        window_->SetDragPanning(true);
        window_->SetGestureZoom(true);
        window_->SetGesturePan(true);
        window_->SetGestureRotate(true);
        viewer_ = window_->GetViewer();
        viewer_->GetUndoStack().SetDepth(20);
        IViewerConfig& config = viewer_->GetConfig();
        config.SetCacheLimit(5);
        config.SetCacheRetention(1);
        config.SetForwardDocEvents(true);
        config.GetConfigPDF().SetWidgetFlag(true);
        config.GetConfigPDF().SetControllerMode(3);
        config.GetConfigPDF().SetAnnotMaskC(0x0FFFFFFF);
        Show();
    }
    void Show()
    {
        // The member is replaced before the viewer gets the document, so an event raised by
        // SetDocument is already answered for the new one.
        document_ = MakeAll();
        viewer_->SetDocument(document_->CreateViewable().Get());
    }
    void Close()
    {
        // An open transaction is let go first, while the window still stands. Close runs in the
        // test and again from TearDown, where a missing window ends it here.
        step_ = nullptr;
        if (!window_) return;
        // Without the sink, the events of the closing window start no further random acts.
        window_->SetEventSink(nullptr);
        // Destroying the host destroys the viewer's window inside it too. The window object lives
        // on and has to learn this from the events handled below, which is why its handle must be
        // 0 afterwards.
        xcb_destroy_window(screen_->GetServer(), std::exchange(host_, 0));
        screen_->GetFocused();
        screen_->HandleEvents();
        EXPECT_EQ(window_->GetHandle(), 0u);
        window_ = nullptr;
    }
    // Input is handed to the listener directly, without a round through the screen's server, so
    // its order depends on the seed alone.
    OS::IWindowListener& GetListener() { return dynamic_cast<CWinViewer&>(*window_); }

    // What the host does here raises events again. They are dropped until the first answer is
    // finished, so answers don't nest. About one event in 201 makes the host act, and then without
    // user input.
    void OnEvent(ViewerEvent& event) override
    {
        if (is_answering_) return;
        is_answering_ = true;
        Try([&] {
            if (event.GetCode() == EventCode::Tool) ServeTool(static_cast<ToolEvent&>(event).tool, *document_);
            // Now and then the host does something by itself.
            if (Pick(0, 200) == 0) Act(false);
        });
        is_answering_ = false;
    }
    /// What hosts may not do just now has a code.
    template<class Action>
    void Try(Action action)
    {
        // Three codes count as an ordinary refusal, and any other code is reported. An exception
        // of another type isn't caught here and ends the test as a failure.
        try {
            action();
        } catch (const CException& error) {
            const std::uint32_t code = error.GetCode();
            EXPECT_TRUE(code == Error::OutOfRange || code == Error::InvalidUse || code == Error::InvalidParam) << code;
        }
    }

    void Act(bool by_user)
    {
        // The host may show another one meanwhile.
        const ISmartPtr<CDoc> hold = document_;
        IViewerCanvas& canvas = viewer_->GetCanvas();
        // Choices 0 to 21 are open to the host and the user, 22 to 39 are input and the user's
        // alone. Pointer input takes 30 to 39 through the default, a quarter of what the user
        // does.
        const std::int32_t choice = by_user ? Pick(0, 39) : Pick(0, 21);
        switch (choice) {
        case 0: return viewer_->SetTool(std::uint32_t(Pick(0, 1) ? Pick(0, 11) : Pick(0x40, 0x44)));
        case 1: return canvas.SetRotation(std::uint32_t(Pick(0, 3)) * 90);
        case 2: return canvas.SetZoomMode(ZoomMode(Pick(0, 3)));
        // From 5 / 20 = 0.25 to 60 / 20 = 3, in steps of 0.05.
        case 3: return canvas.SetZoom(Pick(5, 60) / 20.0);
        case 4: canvas.Navigate(Pick(0, 1), true); return;
        // Page 2 lies behind the last of the two pages, so a target that doesn't exist is tried as
        // well.
        case 5: return canvas.GoToPagePoint(Pick(0, 2), {double(Pick(0, 300)), double(Pick(0, 300))});
        case 6: viewer_->GetUndoStack().Undo(); return;
        case 7: viewer_->GetUndoStack().Redo(); return;
        // Begins a transaction or, at the next turn, lets it go. Other acts, undo and a change of
        // document among them, happen while it is open.
        case 8: step_ = step_ ? nullptr : viewer_->GetUndoStack().BeginPDFTransaction(); return;
        case 9: return viewer_->Refresh(Pick(0, 1), Pick(0, 1));
        case 10: return viewer_->Relayout(Pick(0, 1), Pick(0, 1));
        case 11: document_->SaveToStream(CreateMemoryStream()); return;
        case 12: return RemoveAnnot();
        case 13: return document_->GetPages()->GetPage(std::uint32_t(Pick(0, 1)))->SetRotate(Pick(0, 3) * 90);
        case 14: return AddNote();
        case 15: return Find();
        case 16: return canvas.SetColumns(std::uint32_t(Pick(1, 3)));
        case 17:
            // Five times in six it is mode 3 or 4, otherwise 1 or 2.
            viewer_->GetConfig().SetViewMode(ViewMode(Pick(0, 5) ? Pick(3, 4) : Pick(1, 2)));
            return viewer_->GetConfig().Apply();
        case 18: return document_->GetFormFields()->ResetFields();
        case 19: return Pick(0, 2) ? viewer_->SetDocument(viewer_->GetDocument().Get()) : Load();
        // Two times in three the viewer gets the document it already has, otherwise the document
        // is written and read again.
        case 20: return Pick(0, 3) ? void() : Show();
        case 21: return canvas.SelectObject(nullptr, -1);
        case 22: return GetListener().OnFocus(Pick(0, 1));
        case 23: return GetListener().OnResize(Pick(20, 500), Pick(20, 400));
        case 24: return GetListener().OnText(Pick(0, 1) ? u"Ada" : u"\U0001F600e\u0301");
        // The second text has four UTF-16 units but two visible characters: a surrogate pair, and
        // a letter with a combining accent.
        case 25: return SendGesture();
        case 26:
        case 27:
        case 28: return SendKey();
        case 29: return Paint();
        default: return UsePointer();
        }
    }
    void RemoveAnnot()
    {
        const auto annotations = document_->GetPages()->GetPage(0)->GetAnnots();
        // The last annotation of the first page stays, so there is something left to work on.
        if (annotations->GetCount() < 2) return;
        const auto annotation = annotations->GetItem(std::uint32_t(Pick(0, std::int32_t(annotations->GetCount()) - 1)));
        annotations->RemoveItem(*annotation);
        viewer_->Refresh(true, true);
    }
    void AddNote()
    {
        IDynNotes* notes = viewer_->GetCanvas().GetDynNotes();
        // Six notes are cleared away at the next turn, so this method doesn't pile them up over
        // 500 actions.
        if (notes->GetCount() > 5) return notes->RemoveAll();
        // The mask has ten bits, 0 to 9, and the kind created below is one of just these.
        notes->SetEditableKinds(0x3FF);
        notes->CreateNote(std::uint32_t(Pick(0, 1)), DynNoteKind(1 << Pick(0, 9)));
    }
    void Find()
    {
        const auto search = document_->CreateSearchProvider();
        search->Start(u"two", 0, 0);
        if (search->FindNext(nullptr)) viewer_->GetCanvas().ShowObject(search.Get());
    }
    /// The same document from its file.
    void Load()
    {
        // The document object stays the same and only its content is read anew. The viewer is then
        // given its own document again, to start over with that content.
        const StreamPtr file = CreateMemoryStream();
        document_->SaveToStream(file);
        document_->LoadFromStream(file);
        viewer_->SetDocument(viewer_->GetDocument().Get());
    }
    void SendGesture()
    {
        constexpr OS::GestureKind kinds[] = {OS::GestureKind::Zoom, OS::GestureKind::Pan, OS::GestureKind::Rotate};
        const OS::GestureKind kind = kinds[Pick(0, 2)];
        // One gesture is a beginning and two further steps of the same kind. Place and value are
        // drawn anew for each step, and the value runs from 0 to 4, zero included.
        for (const bool begins : {true, false, false}) {
            if (window_) GetListener().OnGesture({kind, begins, Pick(0, 400), Pick(0, 350), Pick(0, 20) / 5.0});
        }
    }
    void SendKey()
    {
        constexpr std::uint32_t keys[] = {Key::Tab,    Key::Tab,  Key::Enter, Key::Escape, Key::Space, Key::Backspace,
                                          Key::Delete, Key::Home, Key::End,   Key::Up,     Key::Down,  Key::Left,
                                          Key::Right,  'A',       'C',        'V',         'X'};
        OS::KeyInput input{keys[Pick(0, std::int32_t(std::size(keys)) - 1)], true, {}};
        // Codes from 'A' upwards come with Control held, so the letters act as shortcuts; plain
        // typing goes through OnText. Below that, Control is held once in six times.
        input.held.left_control = input.key >= 'A' || Pick(0, 5) == 0;
        input.held.shift = Pick(0, 4) == 0;
        GetListener().OnKey(input);
        input.is_press = false;
        if (window_) GetListener().OnKey(input);
    }
    void UsePointer()
    {
        using Kind = OS::PointerInput::Kind;
        // The place may lie up to 20 pixels outside of the 400 by 350 window, on each side.
        OS::PointerInput input{Kind::Move, Pick(0, 9) == 0, Pick(-20, 420), Pick(-20, 370), 0, {}};
        input.held.left_control = Pick(0, 6) == 0;
        input.held.shift = Pick(0, 6) == 0;
        // All steps share one input, so the place and the held keys carry over from one to the
        // next.
        const auto send = [&](Kind kind) {
            input.kind = kind;
            if (window_) GetListener().OnPointer(input);
        };
        if (Pick(0, 5) == 0) {
            input.wheel = Pick(-3, 3) * 120;
            return send(Pick(0, 1) ? Kind::Wheel : Kind::HorizontalWheel);
        }
        send(Kind::Move);
        send(Pick(0, 6) ? Kind::Press : Kind::DoubleClick);
        for (std::int32_t moves = Pick(0, 3); moves > 0; --moves) {
            input.x += Pick(-60, 60);
            input.y += Pick(-60, 60);
            send(Kind::Move);
            if (Pick(0, 3) == 0) Paint();
        }
        // Sometimes nobody hears that the button was let go, and sometimes it was no click.
        if (Pick(0, 15)) send(Pick(0, 7) ? Kind::Release : Kind::Withdrawal);
    }
    void Paint()
    {
        // OnPaint is called again as long as it returns true. The limit of 50 keeps a painting
        // that doesn't end from hanging the test, and what is left over waits for a later turn.
        for (int block = 0; block < 50 && window_ && GetListener().OnPaint(); ++block) {
        }
    }

    CScreen* screen_ = CScreen::Get();
    std::mt19937 random_;
    xcb_window_t host_ = 0;
    ISmartPtr<IWinViewer> window_;
    ISmartPtr<IViewer> viewer_;
    ISmartPtr<CDoc> document_;
    ISmartPtr<IUndoTransaction> step_;
    bool is_answering_ = false;
};

} // namespace

TEST_F(RandomSession, EndsWell)
{
    if (!screen_) GTEST_SKIP() << "no server for screens";
    // Others can be asked for: "100 5" are five sessions from that number on.
    int first = 0, sessions = 10;
    // With "100" alone, the second reading finds nothing and leaves the sessions at 10.
    if (const char* wanted = std::getenv("VELANTRO_SESSIONS")) std::istringstream(wanted) >> first >> sessions;
    // Stops after the first session that fails, so the number in the trace is the one to ask for
    // again.
    for (int seed = first; seed < first + sessions && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        random_.seed(std::uint32_t(seed));
        // An ASSERT inside of Open leaves only Open. This passes the failure on, so no session
        // runs without a window.
        ASSERT_NO_FATAL_FAILURE(Open());
        for (int action = 0; action < 500; ++action) {
            // Each action has its own Try: a refused one is skipped and the session goes on.
            Try([&] { Act(true); });
            if (action % 50 == 0) screen_->HandleEvents();
        }
        // The viewer goes on for a while without its window.
        Close();
        Try([&] { Show(); });
        Try([&] { viewer_->SetTool(ToolKind::Annot); });
        DrawView(dynamic_cast<CViewer&>(*viewer_));
        viewer_ = nullptr;
        // Nothing above adds or removes pages, so after whatever happened the saved file must
        // still open with both.
        const auto saved = Reopen(*document_);
        EXPECT_EQ(saved->GetPages()->GetCount(), 2u);
    }
}
