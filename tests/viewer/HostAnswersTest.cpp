// Hosts that answer an event with something else.
#include "graphics/appearance/controls/TextEditor.h"
#include "viewer/ViewerTools.h"

using namespace Tools;
using namespace QV::Viewer;

namespace {

/// Answers the n-th event, and counts all.
class CAnsweringHost final : public IViewerEvents {
public:
    using Answer = std::function<void(CViewer& viewer)>;
    // Turns count from 0: turn 2 answers the third event, when codes has grown to 3 entries.
    CAnsweringHost(std::size_t turn, Answer answer) : turn_(turn), answer_(std::move(answer)) {}

    // The code is recorded before the answer runs, so events that the answer itself sets off come
    // in here again with a longer list. The length equals turn_ + 1 just once in a run, which
    // keeps an answer from answering itself without end.
    void OnEvent(ViewerEvent& event) override
    {
        codes.push_back(event.GetCode());
        // The event code tells the concrete type, so the cast is good only behind this comparison.
        if (event.GetCode() == EventCode::TextEditor) editor = static_cast<TextEditorEvent&>(event).editor;
        if (codes.size() == turn_ + 1 && viewer) answer_(*viewer);
    }

    // An answer may empty this in the middle of a step; UseViewer reads it anew before each step.
    ISmartPtr<CViewer> viewer;
    std::vector<std::uint32_t> codes;
    // Holds no reference: it is whatever the last TextEditor event carried, and null until one has
    // come.
    IRichTextEditor* editor = nullptr;

private:
    const std::size_t turn_;
    const Answer answer_;
};

/// What a person does in a minute. The host may close the viewer at any time.
void UseViewer(CAnsweringHost& host, IDocumentProvider& first, IDocumentProvider& second)
{
    // The copied pointer keeps the viewer alive until the step returns, even when an answer drops
    // the host's own reference halfway through. Once host.viewer is empty, the remaining steps do
    // nothing.
    const auto make = [&](auto&& work) {
        if (const ISmartPtr<CViewer> viewer = host.viewer) work(*viewer.Get(), viewer->GetCanvas());
    };
    host.viewer = MakeRef<CViewer>();
    host.viewer->SetEventSink(&host);
    host.viewer->GetConfig().SetCacheLimit(10);
    host.viewer->GetConfig().SetResolution(72);
    host.viewer->GetConfig().GetConfigPDF().SetWidgetFlag(true);
    host.viewer->GetConfig().SetForwardDocEvents(true);
    using Work = std::function<void(CViewer&, CCanvas&)>;
    // The returned step keeps a view of the text, not a copy. That holds because the callers pass
    // literals, which outlive the run.
    const auto type = [&](std::u16string_view text) -> Work {
        return [&host, text](CViewer&, CCanvas& canvas) {
            // Inserting text can set off events, and an answer to one may take the highlight away.
            // This reference keeps the highlighted object until InsertText has returned.
            const ISmartPtr<IRefObject> edited(canvas.GetHighlight());
            if (host.editor) host.editor->InsertText(text);
        };
    };
    // Each action is a step of its own, so that make looks at host.viewer again between any two of
    // them. The order counts: the size and the document come before the mouse, and the press on
    // the field comes before the typing.
    const Work steps[] = {
        [](CViewer& viewer, CCanvas&) { viewer.SetViewSize(300, 200); },
        [&](CViewer& viewer, CCanvas&) { viewer.SetDocument(&first); },
        [](CViewer& viewer, CCanvas&) { viewer.SetFocused(true); },
        [](CViewer& viewer, CCanvas&) { DrawView(viewer); },
        // Into the first field and the next one, over the link, and away.
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(60, 47, Pointer::Move); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(60, 47, Pointer::LeftPress); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(60, 47, Pointer::LeftRelease); },
        type(u"Ada"),
        [](CViewer& viewer, CCanvas&) { DrawView(viewer); },
        [](CViewer& viewer, CCanvas&) { viewer.OnKey(Key::Tab, KeyFlag::Pressed); },
        type(u"Lovelace"),
        [](CViewer& viewer, CCanvas&) { viewer.SetFocused(false); },
        [](CViewer& viewer, CCanvas&) { viewer.SetFocused(true); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(60, 197, Pointer::LeftPress); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(60, 197, Pointer::LeftRelease); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(160, 197, Pointer::RightPress); },
        [](CViewer&, CCanvas& canvas) { canvas.SetScrollPosition(0, 900); },
        [](CViewer&, CCanvas& canvas) {
            canvas.ZoomStep(false, {100, 100});
        },
        [](CViewer&, CCanvas& canvas) { canvas.SetZoomMode(ZoomMode::FitWidth); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(50, 50, Pointer::Move); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(50, 50, Pointer::LeftPress); },
        [](CViewer& viewer, CCanvas&) { viewer.OnMouse(50, 50, Pointer::LeftRelease); },
        [](CViewer& viewer, CCanvas&) { viewer.OnKey(Key::Tab, KeyFlag::Pressed); },
        [](CViewer&, CCanvas& canvas) { canvas.GoToPagePoint(1, {}); },
        [](CViewer& viewer, CCanvas&) { viewer.SetTool(ToolKind::Passive); },
        [&](CViewer& viewer, CCanvas&) {
            // Opens the second document at page index 1. The Navigate step further down then has a
            // way back that leads across documents.
            if (viewer.GetDocument() != &second) viewer.ReplaceDocument(&second, 1, true);
        },
        [](CViewer& viewer, CCanvas&) { DrawView(viewer); },
        [](CViewer&, CCanvas& canvas) { canvas.Navigate(true, true); },
        [](CViewer&, CCanvas& canvas) { canvas.SetRotation(90); },
        [](CViewer& viewer, CCanvas&) { viewer.Refresh(true, true); },
        [](CViewer& viewer, CCanvas&) { viewer.GetConfig().Apply(); },
        [](CViewer& viewer, CCanvas&) { viewer.SetDocument(nullptr); },
    };
    for (const Work& step : steps) make(step);
    // The sink goes before the last reference, so that closing the viewer adds no codes to the
    // list. If an answer has closed the viewer already, there is nothing left to detach.
    if (host.viewer) host.viewer->SetEventSink(nullptr);
    host.viewer = nullptr;
}

} // namespace

// Two runs without answers must report the same events, as only then does a turn number mean the
// same event in every run. After that each answer is given at each of those events in a run of its
// own: with 40 events, an answer gets 40 runs.
TEST(ViewerHosts, MayAnswerWithAnything)
{
    const auto make_pages = [](std::size_t count) {
        return MakeDocument(std::vector<qv_size>(count, {300, 400}))->CreateViewable();
    };
    // The largest size_t plus 1 wraps to 0, while codes holds at least one entry when OnEvent
    // compares. So the empty answer, which would throw if called, isn't.
    CAnsweringHost listener(std::size_t(-1), {});
    // The temporaries live to the end of the full expression, which is after UseViewer has let go
    // of the viewer.
    UseViewer(listener, *MakeForm()->CreateViewable(), *make_pages(3));
    CAnsweringHost again(std::size_t(-1), {});
    UseViewer(again, *MakeForm()->CreateViewable(), *make_pages(3));
    EXPECT_EQ(listener.codes, again.codes);

    // Shared by all runs, unlike the other two documents, so a viewer left over from one run would
    // still hold it in the next.
    const auto third = make_pages(2);
    const std::pair<const char*, std::function<void(CAnsweringHost&, CViewer&)>> answers[] = {
        {"another tool", [](CAnsweringHost&, CViewer& viewer) { viewer.SetTool(viewer.GetToolKind() ? 0 : 1); }},
        {"another document", [&](CAnsweringHost&, CViewer& viewer) { viewer.SetDocument(third.Get()); }},
        {"no document", [](CAnsweringHost&, CViewer& viewer) { viewer.SetDocument(nullptr); }},
        {"another place", [](CAnsweringHost&, CViewer& viewer) { viewer.GetCanvas().GoToPagePoint(1, {}); }},
        {"another focus", [](CAnsweringHost&, CViewer& viewer) { viewer.GetCanvas().SelectObject(nullptr, -1); }},
        {"a new load",
         [](CAnsweringHost&, CViewer& viewer) {
             // Early events come before any document is set; then there is nothing to load again.
             if (viewer.GetDocument()) viewer.SetDocument(viewer.GetDocument().Get());
         }},
        {"another zoom", [](CAnsweringHost&, CViewer& viewer) { viewer.GetCanvas().SetZoomMode(ZoomMode::FitPage); }},
        {"another size", [](CAnsweringHost&, CViewer& viewer) { viewer.SetViewSize(100, 120); }},
        {"thumbnails",
         [](CAnsweringHost&, CViewer& viewer) {
             viewer.GetConfig().SetViewMode(ViewMode::Thumbnails);
             viewer.GetConfig().Apply();
         }},
        {"the end",
         [](CAnsweringHost& host, CViewer& viewer) {
             // The same order as at the end of UseViewer: first no more events, then the
             // reference. Within a step the viewer lives on until make lets its copy go.
             viewer.SetEventSink(nullptr);
             host.viewer = nullptr;
         }},
    };
    for (const auto& [name, answer] : answers) {
        for (std::size_t turn = 0; turn < listener.codes.size(); ++turn) {
            SCOPED_TRACE(std::string(name) + " at event " + std::to_string(turn));
            const auto first = MakeForm()->CreateViewable(), second = make_pages(3);
            // The answer needs the host, which doesn't exist yet when the answer is made. The
            // pointer is filled in before UseViewer can set off the first event.
            CAnsweringHost* present = nullptr;
            CAnsweringHost host(turn, [&, &act = answer](CViewer& viewer) { act(*present, viewer); });
            present = &host;
            try {
                UseViewer(host, *first, *second);
            } catch (const CException& error) {
                // Pages that the other document doesn't have, and tools that thumbnails don't.
                EXPECT_TRUE(error.GetCode() == Error::OutOfRange || error.GetCode() == Error::InvalidUse)
                    << error.what();
                // The exception has skipped the clean-up at the end of UseViewer. The sink must be
                // gone before host, a local, is destroyed, and the reference must be gone before
                // the probes below.
                if (host.viewer) host.viewer->SetEventSink(nullptr);
                host.viewer = nullptr;
            }
            // Nobody holds a document any more that isn't shown.
            for (const auto& document : {first, second, third}) {
                // A new viewer for each document, released before the next one, so that the probes
                // themselves hold nothing for long.
                const auto probe = MakeRef<CViewer>();
                EXPECT_EQ(CodeOf([&] { probe->SetDocument(document.Get()); }), 0u);
            }
        }
    }
}
