// Notes that a host puts over the pages, and users open and write into.
#include "viewer/NoteKinds.h"
#include "viewer/tools/ToolFixture.h"

#include "graphics/appearance/controls/TextEditor.h"

using namespace Tools;

namespace {

// Shows one turned page and works on the notes of its canvas. The editor is the one from the
// latest TextEditor event and becomes null when writing ends, so tests can tell from it whether a
// note is being written into.
class ViewerNotes : public ToolFixture {
protected:
    void SetUp() override
    {
        Show("/Rotate 90");
        notes = viewer->GetCanvas().GetDynNotes();
    }
    void OnEvent(ViewerEvent& event) override
    {
        if (event.GetCode() == EventCode::TextEditor) editor = static_cast<TextEditorEvent&>(event).editor;
    }
    /// On the page as it is shown.
    void ClickAt(double x, double y)
    {
        const qv_point point = qv_point(x, y).Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
        viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), Pointer::Move);
        viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), Pointer::LeftPress);
        viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), Pointer::LeftRelease);
        DrawView(*viewer);
    }
    // The box is filled with opaque green, so that IsGreen can tell from one pixel whether it is
    // shown. It has no popup of its own yet: tests call ResetPopup before they use one.
    DynNotePtr MakeBox(const qv_rect& rect)
    {
        const DynNotePtr note = notes->CreateNote(0, DynNoteKind::Square);
        dynamic_cast<IDynBoxEx&>(*note).SetRect(rect);
        dynamic_cast<IDynPathStyle&>(*note).SetFillColor(CColorValue(ColorKind::RGBA, {0, 1, 0, 1}));
        return note;
    }
    bool IsGreen(double x, double y) { return GetColorAt(*viewer, 0, {x, y}) == std::vector<int>{0, 255, 0}; }

    IDynNotes* notes = nullptr;
    IRichTextEditor* editor = nullptr;
};

} // namespace

TEST_F(ViewerNotes, AreOpenedWrittenIntoAndRemoved)
{
    const DynNotePtr box = MakeBox({100, 100, 60, 40});
    EXPECT_TRUE(IsGreen(130, 120));
    auto& note = dynamic_cast<IDynNoteEx&>(*box);
    note.ResetPopup(false);
    ClickAt(130, 120);
    ASSERT_TRUE(editor);
    editor->InsertText(u"Look here");
    EXPECT_EQ(viewer->GetCanvas().GetHighlightKind(), HighlightKind::DynamicNote);
    // A click on empty paper ends the writing. That is when the text reaches the popup, which
    // stays open.
    ClickAt(30, 500);
    EXPECT_FALSE(editor);
    EXPECT_EQ(note.GetPopup()->GetText(), u"Look here");
    EXPECT_TRUE(note.GetPopup()->IsOpen());
    // What the host changes shows at once, and isn't undone by the next commit.
    note.GetPopup()->SetText(u"Look there");
    ClickAt(130, 120);
    ClickAt(30, 500);
    // The editor was opened and left without typing, so it must not write back the text it had
    // before.
    EXPECT_EQ(note.GetPopup()->GetText(), u"Look there");
    // Beside the note, the window leaves room for a second click, which closes it. What the host changes then isn't
    // lost either.
    note.GetPopup()->SetRect({400, 300, 150, 100});
    DrawView(*viewer);
    ClickAt(130, 120);
    ClickAt(130, 120);
    EXPECT_FALSE(note.GetPopup()->IsOpen());
    note.GetPopup()->SetText(u"Look up");
    ClickAt(130, 120);
    ASSERT_TRUE(editor);
    editor->InsertText(u"!");
    ClickAt(30, 500);
    // The caret stands before the text when the editor opens, so what is typed goes in front. The
    // text is the host's latest, although it was set while the popup was closed.
    EXPECT_EQ(note.GetPopup()->GetText(), u"!Look up");
    // The upper note is hit.
    note.GetPopup()->SetOpen(false);
    // The second box covers the first exactly, and the one made later lies above.
    const DynNotePtr above = MakeBox({100, 100, 60, 40});
    dynamic_cast<IDynNoteEx&>(*above).ResetPopup(false);
    ClickAt(130, 120);
    // The cast gives both pointers the same base type, as the highlight may be something other
    // than a note.
    EXPECT_EQ(viewer->GetCanvas().GetHighlight(), static_cast<IRefObject*>(above.Get()));
    notes->RemoveNote(*above);
    notes->RemoveNote(*box);
    EXPECT_FALSE(IsGreen(130, 120));
    EXPECT_EQ(viewer->GetCanvas().GetHighlight(), nullptr);
    // The pointer held by the test keeps the removed note alive, and its popup must still take
    // changes with no window to show them.
    note.GetPopup()->SetText(u"Nobody shows it");
}

// Each kind is put into the same place, 200,200 to 240,230, through whichever interface it offers.
// The point 220,215 is the middle of that place and also lies on its diagonal, so it hits boxes as
// well as lines. 300,215 is 60 units to the right of the edge.
TEST_F(ViewerNotes, OfAllKindsLieWhereTheyAreHit)
{
    constexpr DynNoteKind kinds[] = {DynNoteKind::Sticky,    DynNoteKind::Highlight, DynNoteKind::Underline,
                                     DynNoteKind::StrikeOut, DynNoteKind::Line,      DynNoteKind::Square,
                                     DynNoteKind::Circle,    DynNoteKind::Polyline,  DynNoteKind::Ink,
                                     DynNoteKind::Stamp};
    for (const DynNoteKind kind : kinds) {
        const DynNotePtr note = notes->CreateNote(0, kind);
        const qv_rect place(200, 200, 40, 30);
        if (auto* sticky = QueryInterface<IDynStickyNoteEx>(note.Get())) sticky->SetPosition({220, 235});
        if (auto* mark = QueryInterface<IDynTextMarkupEx>(note.Get()))
            mark->SetRegion(Graphics::CRegion({qv_quad(place, true)}));
        if (auto* line = QueryInterface<IDynLineEx>(note.Get()))
            line->SetStartPoint(place.GetOrigin()), line->SetEndPoint({240, 230});
        if (auto* box = QueryInterface<IDynBoxEx>(note.Get())) box->SetRect(place);
        if (auto* points = QueryInterface<IDynPolylineEx>(note.Get()))
            points->InsertPoint(0, place.GetOrigin()), points->InsertPoint(1, {240, 230});
        if (auto* stamp = QueryInterface<IDynStampEx>(note.Get())) stamp->SetRect(place);
        if (auto* ink = QueryInterface<IDynInkEx>(note.Get())) {
            const auto stroke = ink->GetInk()->CreateStroke(0);
            // Ink counts in hundredths of a millimetre, 2540 to an inch, while the page has 72
            // units to an inch. 200 units are therefore about 7056.
            stroke->InsertPoint(0, {200 * 2540 / 72.0, 200 * 2540 / 72.0});
            stroke->InsertPoint(1, {240 * 2540 / 72.0, 230 * 2540 / 72.0});
        }
        auto& common = dynamic_cast<IDynNoteEx&>(*note);
        EXPECT_TRUE(common.HitTest({220, 215})) << std::uint32_t(kind);
        EXPECT_FALSE(common.HitTest({300, 215})) << std::uint32_t(kind);
        // Earlier notes stay where they are, which doesn't disturb the tests above, since HitTest
        // asks a single note.
        DrawView(*viewer);
    }
    EXPECT_EQ(CodeOf([&] { notes->CreateNote(0, DynNoteKind(3)); }), Error::InvalidUse);
}

TEST_F(ViewerNotes, IconsAreNoLargerOnFineScreens)
{
    const DynNotePtr note = notes->CreateNote(0, DynNoteKind::Sticky);
    auto& common = dynamic_cast<IDynNoteEx&>(*note);
    const qv_rect bounds = common.GetBounds();
    viewer->GetConfig().SetResolution(2 * viewer->GetConfig().GetResolution());
    viewer->GetConfig().Apply();
    // Bounds are in page units. With twice the resolution an icon needs twice the pixels to keep
    // its width on the page.
    EXPECT_NEAR(common.GetBounds().width, bounds.width, 0.01);
}

TEST_F(ViewerNotes, StayWithTheirDocument)
{
    const DynNotePtr box = MakeBox({100, 100, 60, 40});
    auto& note = dynamic_cast<IDynNoteEx&>(*box);
    note.ResetPopup(false);
    note.GetPopup()->SetOpen(true);
    DrawView(*viewer);
    // Tools close no notes.
    viewer->SetTool(ToolKind::Ink);
    DrawView(*viewer);
    EXPECT_TRUE(IsGreen(130, 120));
    viewer->SetTool(ToolKind::None);
    DrawView(*viewer);
    EXPECT_TRUE(note.GetPopup()->IsOpen());
    viewer->SetDocument(MakeDocument({{792, 612}})->CreateViewable().Get());
    // Another document empties the list, although the test still holds a pointer to the note.
    EXPECT_EQ(notes->GetCount(), 0u);
    EXPECT_FALSE(IsGreen(130, 120));
    // Hosts may keep it longer than the viewer.
    viewer->SetEventSink(nullptr);
    viewer = nullptr;
    // The note is now without a viewer, and changes to it or its popup must not reach for one.
    note.SetVisible(false);
    note.GetPopup()->SetOpen(false);
}
