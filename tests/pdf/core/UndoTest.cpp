/*
 * Checks that edits to a document can be undone and redone as one step, by comparing the saved
 * bytes before and after. CStack plays the undo stack: BeginPDFTransaction hands the document a
 * recorder, the finished operations arrive through Push, and EndTransaction takes the recorder
 * away again. The second test shows how an operation given by the caller replaces the edits
 * recorded under it.
 */
#include "pdf/core/Dom.h"
#include "pdf/core/UndoTransaction.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Keeps one transaction.
class CStack final : public Viewer::IUndoStack {
public:
    explicit CStack(CDom& dom) : dom_(dom) {}
    std::uint32_t GetDepth() const override { return 1; }
    void SetDepth(std::uint32_t) override {}
    std::uint32_t GetUndoCount() const override { return std::uint32_t(operations.size()); }
    std::uint32_t GetRedoCount() const override { return 0; }
    bool InTransaction() const override { return false; }
    ISmartPtr<Viewer::IUndoTransaction> BeginTransaction() override { return nullptr; }
    ISmartPtr<Viewer::IUndoTransaction> BeginPDFTransaction() override
    {
        // Drops what earlier transactions left, so Undo and Redo concern the latest one.
        operations.clear();
        const auto transaction = MakeRef<CUndoPDFTransaction>(*this);
        // From here on the document knows the transaction, and edits to its objects can be
        // recorded there.
        dom_.OnPDFTransaction(transaction.Get());
        return transaction;
    }
    bool Undo() override
    {
        // Goes backwards because later edits build on earlier ones. The test comes before the
        // decrement, so three operations run as 2, 1, 0 and an empty list ends at once, without
        // the unsigned index wrapping around.
        for (std::size_t index = operations.size(); index-- > 0;) operations[index]->Undo();
        return true;
    }
    bool Redo() override
    {
        // Runs in the order of recording. Undo leaves the list as it is, so the same operations
        // can go back and forth more than once.
        for (const auto& operation : operations) operation->Redo();
        return true;
    }
    void Clear() override { operations.clear(); }
    bool HasOption(std::uint32_t) const override { return false; }
    void SetOption(std::uint32_t, bool) override {}
    void SetListener(Viewer::IUndoListener*) override {}
    void Push(const ISmartPtr<Viewer::IUndoOperation>& operation) override { operations.push_back(operation); }
    void Clean(const Viewer::RichContentSet&) override {}
    CLifeMark& GetLifeMark() override { return *mark; }
    void EndTransaction() override { dom_.OnPDFTransaction(nullptr); }

    std::vector<ISmartPtr<Viewer::IUndoOperation>> operations;
    ISmartPtr<CLifeMark> mark = MakeRef<CLifeMark>();

private:
    CDom& dom_;
};

// Its Undo changes nothing, which lets a test see that an edit it stands for is not taken back.
struct CPageOperation final : CRefCounter<Viewer::IUndoOperation> {
    void Undo() override {}
    void Redo() override {}
    bool Touches(const Viewer::RichContentSet&) override { return false; }
    bool IsEmpty() const override { return false; }
};

std::string SaveText(CDom& dom)
{
    // With a new identifier or date in each save, two saves of the same content could differ and
    // byte comparison would mean nothing.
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
    CStack stack(dom);
    IDictionary& page = *dom.GetCatalog()->GetDictionary("Pages")->GetArray("Kids")->GetDictionary(0);
    IArray& box = *page.GetArray("MediaBox");
    CObjectStorage& storage = dom.GetObjectStorage();
    // A fixed seed gives the same sequence of edits in each run, so a failure can be repeated.
    std::srand(1);
    {
        // The inner block ends the transaction before the checks, which need its result on the
        // stack.
        const auto transaction = stack.BeginPDFTransaction();
        for (int step = 0; step < 300; ++step) {
            // An empty array gives place 0, as the remainder of a division by zero is undefined.
            // Otherwise place is a valid index; the cases that need an element check the count
            // again and add one instead.
            const std::uint32_t place = box.GetCount() ? std::rand() % box.GetCount() : 0;
            // With just five names, later steps often overwrite or remove what earlier ones set.
            const std::string key = "QV" + std::to_string(std::rand() % 5);
            // Numbers 6 and 7 both reach the default, so keys are set about twice as often as they
            // are removed. Case 3 clears the array only at steps divisible by 20, which keeps it
            // from being empty most of the time.
            switch (std::rand() % 8) {
            case 0: box.Insert(storage.MakeNumber(step), place); break;
            case 1: box.GetCount() ? box.Remove(place) : box.Add(storage.MakeNull()); break;
            case 2: box.GetCount() ? box.Set(place, storage.MakeDictionary()) : box.Add(storage.MakeNull()); break;
            case 3: step % 20 ? box.Add(storage.MakeName("N")) : box.Clear(); break;
            case 4: page.Remove(key); break;
            case 5: page.GetStream("Contents")->SetRawData(Tools::MakeStream(key)); break;
            default: page.Set(key, storage.MakeNumber(step)); break;
            }
        }
    }
    // The 300 steps, on an array, a dictionary and a stream, arrive as a single operation.
    EXPECT_EQ(stack.GetUndoCount(), 1u);
    const std::string after = SaveText(dom);
    stack.Undo();
    // Taking edits back is a change too, so the document still counts as modified.
    EXPECT_TRUE(dom.GetSaveOptions().is_modified);
    EXPECT_EQ(SaveText(dom), before);
    stack.Redo();
    EXPECT_EQ(SaveText(dom), after);

    // The update after an undo has what came back.
    stack.Undo();
    // The stream starts empty and is then loaded by itself, so the incremental save must give a
    // complete file, not just the changed objects.
    const StreamPtr update = CreateMemoryStream();
    dom.SaveIncremental(update);
    CDom again;
    again.Load(update);
    EXPECT_EQ(SaveText(again), before);
}

TEST(PDFUndo, AHigherEditStandsForWhatItDoes)
{
    CDom dom;
    CStack stack(dom);
    IDictionary& catalog = dom.GetDocProps().GetCatalog();
    CObjectStorage& storage = dom.GetObjectStorage();
    const ISmartPtr<CPageOperation> pages = MakeRef<CPageOperation>();
    auto transaction = stack.BeginPDFTransaction();
    catalog.Set("A", storage.MakeNull());
    {
        const auto operation = BeginUndoOperation(&catalog);
        // Lets go of the transaction while an operation still works in it; the recorder must stay
        // until that one ends as well.
        transaction = nullptr;
        catalog.Set("B", storage.MakeNull());
        // From here, pages takes the place of the recorded change to B.
        operation->SetUndoOperation(pages);
        // The transaction lasts as long as somebody works in it.
        EXPECT_TRUE(dom.GetUndoRecorder(false));
    }
    EXPECT_FALSE(dom.GetUndoRecorder(false));
    // The change to A comes first, as it was made before the operation began, and pages follows.
    ASSERT_EQ(stack.GetUndoCount(), 2u);
    EXPECT_EQ(stack.operations[1].Get(), pages.Get());
    stack.Undo();
    // A is gone, but B stays, because its undoing was left to pages, which does nothing.
    EXPECT_FALSE(catalog.GetRaw("A"));
    EXPECT_TRUE(catalog.GetRaw("B"));
    // Without an open transaction there is nothing to record in, and the caller gets a null
    // pointer.
    EXPECT_FALSE(BeginUndoOperation(&catalog));
}
