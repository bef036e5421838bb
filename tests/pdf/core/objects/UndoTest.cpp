/*
 * Checks that undo and redo bring a document back to the exact state its saved bytes describe. One
 * test makes many random edits to a page and its MediaBox within a single transaction, then
 * compares the saved text before, after undo and after redo. The other puts a higher-level
 * operation in place of the recorded object changes and checks which edits an undo then takes
 * back. A transaction must have ended before its step can be counted or undone.
 */
#include "pdf/core/Dom.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

// Undo and Redo change nothing here, so whatever an undo takes back must come from recorded object
// changes and not from this operation.
struct CPageOperation final : CRefCounter<Viewer::IUndoOperation> {
    void Undo() override {}
    void Redo() override {}
    bool Touches(const Viewer::RichContentSet&) override { return false; }
    bool IsEmpty() const override { return false; }
};

std::string SaveText(CDom& dom)
{
    // With a new file ID or modification date, two saves of equal content would differ and the
    // text comparisons would fail.
    dom.GetSaveOptions().update_id = dom.GetSaveOptions().update_mod_date = false;
    const StreamPtr output = CreateMemoryStream();
    dom.Save(output, true);
    return Tools::ReadAll(*output);
}

} // namespace

TEST(PDFUndo, RandomEditsAreTakenBack)
{
    CDom dom;
    dom.Load(Tools::MakeStream(Tools::MakePageFile()));
    const std::string before = SaveText(dom);
    Tools::CUndoStack stack(dom);
    IDictionary& page = *dom.GetCatalog()->GetDictionary("Pages")->GetArray("Kids")->GetDictionary(0);
    IArray& box = *page.GetArray("MediaBox");
    CObjectStorage& storage = dom.GetObjectStorage();
    // A fixed seed gives the same edits on each run with the same library, so a failure can be
    // repeated.
    std::srand(1);
    {
        // The inner block ends the transaction, which has to happen before the undo steps are
        // counted.
        const auto transaction = stack.BeginPDFTransaction();
        for (int step = 0; step < 300; ++step) {
            // The array can be empty, and a remainder by zero is undefined, so place 0 stands in
            // then.
            const std::uint32_t place = box.GetCount() ? std::rand() % box.GetCount() : 0;
            const std::string key = "QV" + std::to_string(std::rand() % 5);
            switch (std::rand() % 8) {
            case 0: box.Insert(storage.MakeNumber(step), place); break;
            case 1: box.GetCount() ? box.Remove(place) : box.Add(storage.MakeNull()); break;
            case 2: box.GetCount() ? box.Set(place, storage.MakeDictionary()) : box.Add(storage.MakeNull()); break;
            // Clears only when the step is a multiple of 20, so that the array has time to grow
            // and still gets emptied now and then.
            case 3: step % 20 ? box.Add(storage.MakeName("N")) : box.Clear(); break;
            case 4: page.Remove(key); break;
            case 5: page.GetStream("Contents")->SetRawData(Tools::MakeStream(key)); break;
            default: page.Set(key, storage.MakeNumber(step)); break;
            }
        }
    }
    EXPECT_EQ(stack.GetUndoCount(), 1u);
    const std::string after = SaveText(dom);
    stack.Undo();
    EXPECT_TRUE(dom.GetSaveOptions().is_modified);
    EXPECT_EQ(SaveText(dom), before);
    stack.Redo();
    EXPECT_EQ(SaveText(dom), after);

    // The update after an undo has what came back.
    stack.Undo();
    const StreamPtr update = CreateMemoryStream();
    dom.SaveIncremental(update);
    CDom again;
    again.Load(update);
    EXPECT_EQ(SaveText(again), before);
}

TEST(PDFUndo, AHigherEditStandsForWhatItDoes)
{
    CDom dom;
    Tools::CUndoStack stack(dom);
    IDictionary& catalog = dom.GetDocProps().GetCatalog();
    CObjectStorage& storage = dom.GetObjectStorage();
    const ISmartPtr<CPageOperation> pages = MakeRef<CPageOperation>();
    auto transaction = stack.BeginPDFTransaction();
    catalog.Set("A", storage.MakeNull());
    {
        const auto operation = BeginUndoOperation(&catalog);
        transaction = nullptr;
        catalog.Set("B", storage.MakeNull());
        operation->SetUndoOperation(pages);
        // The transaction lasts as long as somebody works in it.
        EXPECT_TRUE(dom.GetUndoRecorder(false));
    }
    EXPECT_FALSE(dom.GetUndoRecorder(false));
    ASSERT_EQ(stack.GetUndoCount(), 1u);
    stack.Undo();
    // A was set before the operation began and is taken back by its own record. B was set inside
    // it, where the operation's Undo stands for the change, and that does nothing, so B stays.
    EXPECT_FALSE(catalog.GetRaw("A"));
    EXPECT_TRUE(catalog.GetRaw("B"));
    EXPECT_FALSE(BeginUndoOperation(&catalog));
}
