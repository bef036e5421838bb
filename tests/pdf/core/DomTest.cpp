// Hosts hear of edits while these go on, and answer with anything.
#include "content/Objects.h"
#include "pdf/annots/Annots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Layers.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/transform/cleaning/Optimizing.h"
#include "viewer/UndoStack.h"

#include "pdf/PDFFiles.h"

#include <functional>

using namespace QV;
using namespace QV::PDF;

namespace {

// The first page, object 3, has what the edits below look for: a text field (6), a redaction (7)
// and, by way of the outlines, a bookmark (9) that leads to it. Both pages draw the same content
// stream, object 5, so a change to one page's content must not be mistaken for a change to both.
std::string MakeFile()
{
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 5 0 R"
                             "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
    return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R]/DA(/Helv 9 Tf)>>/Outlines 8 0 R>>",
                           "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page + "/Annots[6 0 R 7 0 R]>>", page + ">>",
                           Tools::MakeStreamObject("", "BT /F1 24 Tf 20 100 Td (Hello) Tj ET 0 0 50 50 re f"),
                           "<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[0 0 90 20]/P 3 0 R>>",
                           "<</Type/Annot/Subtype/Redact/Rect[0 90 50 120]/P 3 0 R>>",
                           "<</Type/Outlines/First 9 0 R/Last 9 0 R/Count 1>>",
                           "<</Title(One)/Parent 8 0 R/Dest[3 0 R/Fit]>>"});
}

/// Answers one event, the one that `countdown` events come before.
struct CHost final : IDocEvents {
    void OnEvent(IDocEvent&) override
    {
        // With a countdown of 2 two events pass and the third finds 0. After that the count is
        // negative, so events that the answer itself raises do not start it again.
        if (countdown-- == 0) answer();
    }
    int countdown = 0;
    std::function<void()> answer;
};

// The least that a document needs of a viewer: an undo stack to record its steps in.
struct CViewer final : Viewer::IUndoOwner {
    Viewer::IUndoStack& GetUndoStack() override { return steps; }
    Viewer::CUndoStack steps;
};

using Document = ISmartPtr<CDoc>;

// Each edit gets a freshly loaded file and must raise at least one event. The lambdas capture
// nothing, since they have to turn into plain function pointers. The names serve only to tell
// which pair failed.
const std::pair<const char*, void (*)(CDoc&)> Edits[] = {
    {"title", [](CDoc& document) { document.GetProperties().SetInfoText(u"Title", u"A"); }},
    {"metadata", [](CDoc& document) { document.GetProperties().SetMetadata(u"<x/>"); }},
    {"turn", [](CDoc& document) { document.GetPages()->GetPage(0)->SetRotate(90); }},
    {"crop",
     [](CDoc& document) {
         document.GetPages()->GetPage(0)->SetMediaBox({0, 0, 9, 9});
     }},
    {"move", [](CDoc& document) { document.GetPages()->MovePage(0, 2); }},
    {"remove", [](CDoc& document) { document.GetPages()->RemovePage(0); }},
    {"insert", [](CDoc& document) { document.GetPages()->InsertPages(1, 2, nullptr); }},
    {"copy",
     [](CDoc& document) {
         const auto pages = document.GetPages();
         pages->InsertPageCopy(*pages->GetPage(0), 0);
     }},
    {"append",
     [](CDoc& document) {
         // When an answer makes one of these calls throw, EndAppend is not reached here.
         // AnswerEdit calls it once more for that reason.
         document.BeginAppend(*Tools::LoadPDF(MakeFile()), ~0u);
         document.AppendPages(1, ~0u, nullptr);
         document.EndAppend();
     }},
    {"objects",
     [](CDoc& document) {
         // The content is held until the end of the lambda, so the host's answer during the save
         // meets a document whose objects are still in use.
         const auto content = document.GetPages()->GetPage(0)->CreateRichContent(0);
         const auto objects = QueryInterface<QV::Content::IRichContent>(content);
         objects->GetObjects().GetItem(1).Transform(qv_matrix::Translation(5, 5));
         document.SaveToStream(CreateMemoryStream());
     }},
    {"redact", [](CDoc& document) { document.GetPages()->GetPage(0)->ApplyRedactions(); }},
    {"text", [](CDoc& document) { document.GetPages()->GetPage(0)->ReplaceText(0, 5, u"Bye", 0, true); }},
    {"outlines", [](CDoc& document) { document.GetPages()->GetPage(0)->VectorizeText(~0u, nullptr, true, true); }},
    {"flatten", [](CDoc& document) { document.GetPages()->GetPage(0)->Flatten(~0u); }},
    {"note",
     [](CDoc& document) {
         const auto annotation = document.GetPages()->GetPage(0)->GetAnnots()->CreateItem(AnnotationType::Square);
         annotation->SetRect({0, 0, 9, 9});
         annotation->UpdateAppearance();
     }},
    {"field",
     [](CDoc& document) {
         const auto fields = document.GetFormFields();
         // Both switches are turned on first, so that setting the value also runs the events and
         // calculations of the fields.
         fields->SetFieldEventsOn(true);
         fields->SetAutoCalculateOn(true);
         QueryInterface<IFieldText>(fields->FindNode(u"a"))->SetValue(u"new");
     }},
    {"bookmark", [](CDoc& document) { document.GetOutlines()->InsertChild(u"Two"); }},
    {"layer", [](CDoc& document) { document.GetLayers()->CreateLayer(u"L")->SetOn(false); }},
    {"fonts", [](CDoc& document) { document.GetCollections().EmbedFonts(true); }},
    {"optimise",
     [](CDoc& document) {
         document.GetOptimizer().CleanDocument(~0u);
         document.GetOptimizer().CleanForm(Optimize::FlattenForm);
     }},
    {"archive", [](CDoc& document) { document.ConvertToPDFA(0x2B, 0, nullptr); }},
    {"save", [](CDoc& document) { document.SaveToStream(CreateMemoryStream()); }},
};

// What a host may do in the middle of an edit. The pointer comes by reference so that "close" can
// let go of the document while the edit further up the stack still works on it.
const std::pair<std::string_view, void (*)(Document&, Viewer::CUndoStack&)> Answers[] = {
    {"load", [](Document& document, auto&) { document->LoadFromStream(Tools::MakeStream(MakeFile())); }},
    {"reset", [](Document& document, auto&) { document->Reset(); }},
    {"close", [](Document& document, auto&) { document = nullptr; }},
    {"remove the page", [](Document& document, auto&) { document->GetPages()->RemovePage(0); }},
    {"undo", [](Document&, Viewer::CUndoStack& steps) { steps.Undo(); }},
    {"save", [](Document& document, auto&) { document->SaveToStream(CreateMemoryStream()); }},
};

/// Steps that can be undone.
void MovePages(CDoc& document, Viewer::CUndoStack& steps)
{
    // Recording lasts as long as this object lives, so all four changes below fall into one
    // transaction.
    const auto step = steps.BeginPDFTransaction();
    const auto pages = document.GetPages();
    // In a file of two pages, 2 is the place behind the last one. After the insertion there are
    // three pages and that place is 3.
    pages->MovePage(0, 2);
    pages->InsertPage(0)->SetMediaBox({0, 0, 9, 9});
    pages->MovePage(0, 3);
    pages->MovePage(0, 2);
}

/// The host answers the event of this number. False when the edit raises fewer.
bool AnswerEdit(void (*edit)(CDoc&), void (*answer)(Document&, Viewer::CUndoStack&), bool records, int event)
{
    CHost host;
    Document document = Tools::LoadPDF(MakeFile());
    // Declared after the document and so destroyed before it. The viewer must be removed below, or
    // the document would keep a pointer to an object that is gone.
    CViewer viewer;
    viewer.steps.SetDepth(9);
    document->AddViewer(viewer);
    MovePages(*document, viewer.steps);
    // The prepared steps have already modified the document. The flag is cleared so that the edit
    // starts on an unmodified one and its first change is an event again.
    document->GetProperties().GetSaveOptions().is_modified = false;
    // The sink comes only now, so the events of the preparation are not counted and event 0 is the
    // first one of the edit.
    document->SetEventSink(&host);
    host.countdown = event;
    bool has_answered = false;
    host.answer = [&] {
        // Noted before the answer runs, because the answer may throw and would then leave the
        // caller believing that there was no such event.
        has_answered = true;
        answer(document, viewer.steps);
        // One answer is enough. After "close" the pointer is null and there is nothing to detach
        // from.
        if (document) document->SetEventSink(nullptr);
    };
    // An error is an acceptable end for an edit whose document was changed under it, so the code
    // is dropped. What counts is that the program survives and the document can be used
    // afterwards.
    Tools::CodeOf([&] {
        // The step lives until the edit is over, also when the edit throws. Without recording it
        // stays null.
        const auto step = records ? viewer.steps.BeginPDFTransaction() : nullptr;
        edit(*document);
    });
    // The host has closed the document, so nothing is left to detach, save or reopen.
    if (!document) return has_answered;
    document->SetEventSink(nullptr);
    document->RemoveViewer(viewer);
    // Nothing can be saved before.
    Tools::CodeOf([&] { document->EndAppend(); });
    // After a reset there are no pages, and the reopening is skipped. In the other cases what the
    // edit and the answer left together must still make a readable file.
    if (document->GetDOMService().GetDocProps().HasPages()) Tools::Reopen(*document);
    return has_answered;
}

} // namespace

TEST(DocumentEvents, HostsAnswerEditsWithAnything)
{
    for (const auto& [edit_name, edit] : Edits)
        for (const auto& [answer_name, answer] : Answers) {
            // Nothing can be undone while a step is recorded.
            const bool records = answer_name != "undo";
            // The number grows until the edit raises fewer events than that. An edit with three
            // events is thus run four times: answered at 0, 1 and 2, and once without an answer,
            // which ends the loop.
            int event = 0;
            const auto is_answered = [&] {
                // The trace holds only within its scope, so it stands in the lambda around the
                // call and names the pair and the event in every failure below it.
                SCOPED_TRACE(std::string(edit_name) + ", " + std::string(answer_name) + " at event " +
                             std::to_string(event));
                return AnswerEdit(edit, answer, records, event);
            };
            while (is_answered()) ++event;
            // An edit that raises no event would pass without having tested anything.
            EXPECT_GT(event, 0) << edit_name;
        }
}

TEST(DocumentEvents, HostsMayLoadTheDocumentWhenItsStepsGo)
{
    const Document document = Tools::LoadPDF(MakeFile());
    // The second viewer has no steps. It makes the document go on to another viewer after the
    // first one's observer has loaded new content.
    CViewer first, second;
    first.steps.SetDepth(9);
    document->AddViewer(first);
    document->AddViewer(second);
    MovePages(*document, first.steps);
    int events = 0;
    first.steps.SetObserver([&](Viewer::CUndoStack::Event) {
        // The load may itself make steps go and call the observer again. Only the first call
        // loads, so this does not run in circles.
        if (events++ == 0) document->LoadFromStream(Tools::MakeStream(MakeFile()));
    });
    document->Reset();
    EXPECT_GT(events, 0);
    // The reset was called first but ends last: the two pages loaded in between must be gone.
    EXPECT_FALSE(document->GetDOMService().GetDocProps().HasPages());
    // Both viewers are destroyed before the document, so they have to be taken off while they
    // still exist.
    document->RemoveViewer(second);
    document->RemoveViewer(first);
}
