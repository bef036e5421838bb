// Hosts that answer the steps of a tool with something else.
#include "graphics/appearance/controls/TextEditor.h"
#include "viewer/tools/ToolServices.h"

using namespace Tools;

namespace {

/// Answers the n-th event with something else, and all others as tools want it.
class CToolHost final : public IViewerEvents {
public:
    using Answer = std::function<void(CToolHost& host, CViewer& viewer)>;
    // Turns count from 0. With a turn that is never reached, such as std::size_t(-1), the host
    // only serves and counts, and an empty answer is not called.
    CToolHost(std::size_t turn, Answer answer) : turn_(turn), answer_(std::move(answer)) {}

    void OnEvent(ViewerEvent& event) override
    {
        // Kept before the return below, so an editor that is announced during an answer is known
        // too.
        if (event.GetCode() == EventCode::TextEditor) editor = static_cast<TextEditorEvent&>(event).editor;
        // Serving and answering can raise events themselves. Those come back here nested and are
        // neither counted nor answered, which keeps an answer from setting itself off again.
        if (!viewer || is_answering_) return;
        is_answering_ = true;
        // An answer may clear the viewer member; this reference keeps the viewer alive until the
        // event is dealt with.
        const ISmartPtr<CViewer> hold = viewer;
        if (event.GetCode() == EventCode::Tool) ServeTool(static_cast<ToolEvent&>(event).tool, *document);
        // The tool has been served by now, so the answer meets a tool that already has what it
        // asked for. Comparing before counting makes turn 0 the first event.
        if (count++ == turn_) answer_(*this, *hold);
        is_answering_ = false;
    }

    ISmartPtr<CDoc> document;
    ISmartPtr<CViewer> viewer;
    IRichTextEditor* editor = nullptr;
    std::size_t count = 0;

private:
    const std::size_t turn_;
    const Answer answer_;
    bool is_answering_ = false;
};

/// Nobody looks at the picture.
void Paint(CViewer& viewer)
{
    // Draw does a part of the work at a time and is called until it returns false.
    while (viewer.Draw(nullptr, false, nullptr)) {
    }
}

/// Clicks, drags and types with one tool, on an object and beside it.
void UseTool(CToolHost& host, std::uint32_t kind)
{
    // Looks up the viewer for each message, since an answer to the last one may have cleared it,
    // and holds it while the message is handled.
    const auto send = [&](std::int32_t x, std::int32_t y, std::uint32_t message) {
        if (const ISmartPtr<CViewer> viewer = host.viewer) viewer->OnMouse(x, y, message);
    };
    const auto drag = [&](std::int32_t x, std::int32_t y, std::int32_t to_x, std::int32_t to_y) {
        send(x, y, Pointer::LeftPress);
        // Stops halfway: from (60, 60) to (130, 120) the pointer passes (95, 90).
        send((x + to_x) / 2, (y + to_y) / 2, Pointer::Move);
        send(to_x, to_y, Pointer::Move);
        send(to_x, to_y, Pointer::LeftRelease);
        if (const ISmartPtr<CViewer> viewer = host.viewer) Paint(*viewer);
    };
    host.viewer = MakeRef<CViewer>();
    host.viewer->GetConfig().SetResolution(72);
    host.viewer->SetViewSize(250, 300);
    host.viewer->SetDocument(host.document->CreateViewable().Get());
    Paint(*host.viewer);
    // Set after the first painting, so that turns begin with the choice of the tool and not with
    // loading.
    host.viewer->SetEventSink(&host);
    host.viewer->SetTool(kind);
    // Start and end are the same, which makes this a click.
    drag(60, 60, 60, 60);
    drag(60, 60, 130, 120);
    // Typing can raise events whose answer clears host.viewer, so the viewer is held until the
    // text is in.
    const ISmartPtr<CViewer> typing = host.viewer;
    if (host.editor && typing) host.editor->InsertText(u"Ada");
    drag(130, 120, 170, 160);
    send(60, 60, Pointer::LeftDoubleClick);
    drag(180, 30, 30, 180);
    // The host is a local of the test and must not stay behind as a sink. The answer "the end" has
    // already done both steps.
    if (host.viewer) host.viewer->SetEventSink(nullptr);
    host.viewer = nullptr;
}

ISmartPtr<CDoc> MakePages()
{
    // The black box, the words and the red square overlap, so the same strokes of the pointer meet
    // content, text and an annotation.
    const std::string content = "0 g 50 130 60 30 re f BT /F1 20 Tf 40 135 Td (One two three) Tj ET";
    return LoadPDF(MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Annots[5 0 R]/Resources<</Font<</F1<</Type"
         "/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
         MakeStreamObject("", content), "<</Subtype/Square/Rect[20 120 80 180]/C[1 0 0]>>"}));
}

// The index in this table is the parameter of the test, and the range is taken from its size, so a
// new row becomes a test of its own.
constexpr struct {
    // Ends the name of the test, where GoogleTest wants letters, digits and underscores only.
    const char* name;
    std::uint32_t kind;
} UsedTools[] = {
    {"Tracker", ToolKind::Tracker},       {"Cropper", ToolKind::Cropper},   {"RectMark", ToolKind::RectMark},
    {"TextSelect", ToolKind::TextSelect}, {"Snapshot", ToolKind::Snapshot}, {"Lens", ToolKind::Lens},
    {"TextBox", ToolKind::TextBox},       {"Stylus", ToolKind::Stylus},     {"PageContent", ToolKind::PageContent},
    {"Annot", ToolKind::Annot},           {"FreeText", ToolKind::FreeText}, {"Ink", ToolKind::Ink},
    {"Eraser", ToolKind::Eraser},         {"Shape", ToolKind::Shape}};

/// Each tool by itself, since hosts have many answers.
class ToolHosts : public ::testing::TestWithParam<std::size_t> {};

} // namespace

// A first run without an answer counts the events; then each answer is given once at each of these
// turns, with a new document and viewer. With 8 answers, 11 events make 88 runs.
TEST_P(ToolHosts, MayAnswerWithAnything)
{
    const std::pair<const char*, CToolHost::Answer> answers[] = {
        {"a reset",
         [](CToolHost&, CViewer& viewer) {
             if (viewer.GetTool()) viewer.GetTool()->GetToolState().Reset();
         }},
        {"another tool", [](CToolHost&, CViewer& viewer) { viewer.SetTool(ToolKind::Annot); }},
        {"no tool", [](CToolHost&, CViewer& viewer) { viewer.SetTool(ToolKind::None); }},
        {"fewer objects",
         [](CToolHost& host, CViewer&) {
             host.document->GetPages()->GetPage(0)->GetAnnots()->RemoveItems(0xFFFFFFFF);
         }},
        {"another document",
         [](CToolHost& host, CViewer& viewer) {
             // The host's document changes along with the viewer's, so later steps are served on
             // the pages that are shown.
             host.document = MakePages();
             viewer.SetDocument(host.document->CreateViewable().Get());
         }},
        {"no document", [](CToolHost&, CViewer& viewer) { viewer.SetDocument(nullptr); }},
        {"a new load",
         [](CToolHost& host, CViewer& viewer) {
             const StreamPtr file = CreateMemoryStream();
             host.document->SaveToStream(file);
             // The same document object is filled again from its own saved bytes, while the viewer
             // still shows it.
             host.document->LoadFromStream(file);
             if (viewer.GetDocument()) viewer.SetDocument(viewer.GetDocument().Get());
         }},
        {"the end", [](CToolHost& host, CViewer& viewer) { viewer.SetEventSink(nullptr), host.viewer = nullptr; }},
    };
    const std::uint32_t kind = UsedTools[GetParam()].kind;
    CToolHost listener(std::size_t(-1), {});
    listener.document = MakePages();
    UseTool(listener, kind);
    // Too few events would leave the loops below with little or nothing to try.
    EXPECT_GT(listener.count, 10u);
    for (const auto& [name, answer] : answers) {
        for (std::size_t turn = 0; turn < listener.count; ++turn) {
            CToolHost host(turn, answer);
            host.document = MakePages();
            try {
                UseTool(host, kind);
                // The document has to be fit for saving after the run; the bytes themselves are
                // dropped.
                host.document->SaveToStream(CreateMemoryStream());
            } catch (const std::exception& error) {
                // Reported with its turn and not passed on, so the remaining turns are still
                // tried.
                ADD_FAILURE() << name << " at " << turn << ": " << error.what();
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Tools, ToolHosts, testing::Range(std::size_t(0), std::size(UsedTools)),
                         [](const auto& info) { return UsedTools[info.param].name; });
