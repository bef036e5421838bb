/*
 * Checks the outline tree: edits with undo and redo, saving, mending of damaged trees, and the
 * places that items lead to. The trees are turned into indented text, once through the library's
 * own items and once through qpdf and mutool on a saved file, and the texts are compared. The
 * longest test also keeps a simple model of parents and children, against which random edits are
 * measured.
 */
#include "pdf/navigation/actions/Outline.h"

#include "base/Unicode.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "pdf/navigation/actions/Actions.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/actions/NamedDests.h"

#include <filesystem>
#include <map>
#include <random>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

/// The titles below an item, with a tab for each level.
void Write(IOutlineItem& parent, std::size_t level, std::string& text)
{
    // The parent is asked for the child behind a given one, and null ends the level. Children are
    // written right after their parent, one tab deeper.
    for (ISmartPtr<IOutlineItem> item = parent.GetFirstChild(); item; item = parent.GetNextChild(item.Get())) {
        const std::u16string title = *item->GetTitle();
        text += std::string(level, '\t') + '"' + std::string(title.begin(), title.end()) + "\"\n";
        Write(*item, level + 1, text);
    }
}

/// The same as another program finds it in the file, which it must not mend.
std::string ReadByMuPDF(const Tools::CTempFolder& folder, const std::string& name)
{
    // The file must pass qpdf's own check before its outline is looked at.
    EXPECT_TRUE(folder.Run("qpdf --check " + name)) << folder.output;
    // Warnings go into the output too, so a repair that mutool reports spoils the comparison; just
    // the lines about unknown links and repeats are taken out. The sed part drops the sign in
    // front and what follows the title. Top-level titles keep one tab, which is why callers write
    // the expected text from level 1.
    EXPECT_TRUE(
        folder.Run("mutool show " + name +
                   " outline 2>&1 | grep -v 'unknown link\\|repeated' | sed -E 's/^[-+|]//; s/\"\\t[^\"]*$/\"/'"));
    return folder.output;
}

/// What the test thinks that the outline is: the children of each item by their numbers. 0 is the root.
using Model = std::map<int, std::vector<int>>;

// An item counts as below itself, so the caller can refuse both a move into itself and one into
// its own descendants with one question.
bool IsBelow(const Model& model, int item, int ancestor)
{
    if (item == ancestor) return true;
    // A missing entry means the same as an empty one: the item has no children.
    for (const int child : model.count(ancestor) ? model.at(ancestor) : std::vector<int>())
        if (IsBelow(model, item, child)) return true;
    return false;
}

void Write(const Model& model, int parent, std::size_t level, std::string& text)
{
    for (const int child : model.count(parent) ? model.at(parent) : std::vector<int>()) {
        text += std::string(level, '\t') + '"' + std::to_string(child) + "\"\n";
        Write(model, child, level + 1, text);
    }
}

} // namespace

TEST(Outline, EditsAndUndoLeaveWholeTrees)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    Tools::CUndoStack undo(document->GetDOMService());
    // The index in this list is the number of the item in the model and also its title. Removed
    // items stay in it, so numbers are not used twice.
    std::vector<ISmartPtr<IOutlineItem>> items = {document->GetOutlines()};
    EXPECT_FALSE(document->GetProperties().IsModified());
    Model model;
    std::mt19937 random(3);
    for (int step = 0; step < 1500; ++step) {
        const Model before = model;
        std::vector<std::pair<int, int>> places;
        for (const auto& [parent, children] : model)
            for (const int child : children) places.emplace_back(parent, child);
        const auto choose_neighbour = [&](int parent) -> int {
            const std::vector<int>& children = model[parent];
            // 0 stands for no neighbour, which puts the item at the end. That is free to use, as
            // the root is nobody's child.
            return children.empty() || random() % 3 == 0 ? 0 : children[random() % children.size()];
        };
        const auto insert = [&](int parent, int item, int next) {
            std::vector<int>& children = model[parent];
            children.insert(next ? std::ranges::find(children, next) : children.end(), item);
        };
        {
            const auto transaction = undo.BeginPDFTransaction();
            // Without any item the pair is 0 and 0, and the item number 0 leads to the insertion
            // below.
            const auto [old_parent, item] = places.empty() ? std::pair(0, 0) : places[random() % places.size()];
            const int parent = places.empty() || random() % 4 == 0 ? 0 : places[random() % places.size()].second;
            const int next = choose_neighbour(parent);
            const IOutlineItem* anchor = next ? items[std::size_t(next)].Get() : nullptr;
            if (random() % 3 == 0 || !item) {
                const std::string title = std::to_string(items.size());
                items.push_back(
                    items[std::size_t(parent)]->InsertChild(std::u16string(title.begin(), title.end()), anchor));
                insert(parent, int(items.size()) - 1, next);
            } else if (random() % 3 == 0) {
                items[std::size_t(old_parent)]->RemoveChild(*items[std::size_t(item)]);
                // Just the link from the parent goes. The children of a removed item keep their
                // entries, so later steps may still pick them, but the comparison starts at 0 and
                // doesn't see them.
                std::erase(model[old_parent], item);
            } else if (!IsBelow(model, parent, item)) {
                // A move may be refused, for example to the place that the item already has. The
                // model then stays as it is, and the next comparison shows whether the tree did
                // too.
                const std::uint32_t code =
                    CodeOf([&] { items[std::size_t(item)]->MoveTo(*items[std::size_t(parent)], anchor); });
                if (code == 0) {
                    std::erase(model[old_parent], item);
                    insert(parent, item, next);
                }
            }
        }
        const Model after = model;
        // Leaves the step undone, or undoes and redoes it, and sets the model to match.
        if (random() % 3 == 0) undo.Undo(), model = before;
        if (model == before && random() % 2) undo.Redo(), model = after;
        // Steps that stand are compared at every fiftieth one. A step that was undone, and so
        // changed the model back, is compared at once.
        if (model == after && step % 50) continue;
        std::string expected, found;
        Write(model, 0, 1, expected);
        Write(*items[0], 1, found);
        ASSERT_EQ(found, expected) << step;
    }
    const Tools::CTempFolder folder;
    const std::string path = folder / "out.pdf";
    document->SaveToFile(std::u16string(path.begin(), path.end()));
    std::string expected;
    Write(model, 0, 1, expected);
    // Makes sure that the edits have left a tree large enough for the last comparison to mean
    // something.
    EXPECT_GT(expected.size(), 500u);
    EXPECT_EQ(ReadByMuPDF(folder, "out.pdf"), expected);
}

/// A save takes an empty outline out of the file, which undo knows nothing of.
TEST(Outline, ComesBackAfterASaveWithoutIt)
{
    // Filled first, "b" is inserted after the save and undone before the removal of "a" is.
    // Otherwise the removal is undone first, and "b" comes and goes afterwards. Either way two
    // undos lead back to "a" alone.
    for (const bool is_filled_first : {false, true}) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
        // Inserted before the undo stack listens, so no undo can take "a" away.
        document->GetOutlines()->InsertChild(u"a");
        Viewer::CUndoStack undo;
        undo.SetDepth(9);
        undo.SetListener(&document->GetDOMService());
        const auto insert = [&] {
            const auto transaction = undo.BeginPDFTransaction();
            document->GetOutlines()->InsertChild(u"b");
        };
        {
            const auto transaction = undo.BeginPDFTransaction();
            document->GetOutlines()->RemoveChild(*document->GetOutlines()->GetFirstChild());
        }
        // At this point the outline has no items, so the save drops it while the undo stack still
        // holds the removal that refers to it.
        document->SaveToStream(CreateMemoryStream());
        if (is_filled_first) insert();
        undo.Undo();
        if (!is_filled_first) insert();
        (void)document->GetOutlines();
        undo.Undo();
        std::string text;
        Write(*document->GetOutlines(), 0, text);
        EXPECT_EQ(text, "\"a\"\n");
    }
}

TEST(Outline, DamagedOnesOpenAndAreMended)
{
    // Circles of "Next", "First" and "Parent", and one item below two others.
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>", "<</First 5 0 R/Last 5 0 R/Parent 5 0 R>>",
         "<</Title(a)/Next 6 0 R/First 7 0 R/Parent 5 0 R>>", "<</Title(b)/Next 5 0 R/First 4 0 R/Dest[3 0 R/Fit]>>",
         "<</Title(c)/First 5 0 R/Next 8 0 R>>", "<</Title(d)/Next 6 0 R>>"});
    const ISmartPtr<CDoc> document = Tools::LoadPDF(file);
    // The search has to end in spite of the circles, and finds the only item with a destination.
    EXPECT_EQ(document->FindOutlineItemForPage(0)->GetTitle(), u"b");
    std::string text;
    Write(*document->GetOutlines(), 1, text);
    // Both "a" and "d" name "b" as their next one; it stays on the top level behind "a". Links
    // back to "a" or to the root are not followed, so each title appears once.
    EXPECT_EQ(text, "\t\"a\"\n\t\t\"c\"\n\t\t\"d\"\n\t\"b\"\n");
    // The tree is mended as it is read, which doesn't count as a change, yet the saved file must
    // have the mended form.
    EXPECT_FALSE(document->GetProperties().IsModified());
    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    folder.Write("out.pdf", Tools::ReadAll(*saved));
    EXPECT_EQ(ReadByMuPDF(folder, "out.pdf"), text);
}

TEST(Outline, OthersFindNothingToMendInASavedFile)
{
    const std::string path = SHARED_CORPUS "/pdf/issue10900.pdf";
    if (!std::filesystem::exists(path)) GTEST_SKIP();
    const ISmartPtr<CDoc> document = CDoc::Create();
    document->LoadFromFile(FromUtf8(path), 0);
    EXPECT_TRUE(document->GetOutlines()->GetFirstChild());
    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    folder.Write("out.pdf", Tools::ReadAll(*saved));
    // The pipe's result is that of grep, so it tells whether mutool speaks of repairing. It must
    // do so for the file as it came, or its silence about the saved one would prove nothing.
    EXPECT_TRUE(folder.Run("mutool show " + path + " outline 2>&1 | grep repairing"));
    EXPECT_FALSE(folder.Run("mutool show out.pdf outline 2>&1 | grep repairing")) << folder.output;
}

TEST(Outline, ItemsLeadToPlacesByNameOrNot)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Dests<</Old 4 0 R>>>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>", "[3 0 R/Fit]"}));
    // One name stands in the catalog's "Dests" dictionary and the other is created through the
    // document, and an item must find its page by either.
    document->GetNamedDests()->CreateDest(u"New")->SetPage(*document->GetPages()->GetPage(0));
    const ISmartPtr<IOutlineItem> root = document->GetOutlines(), item = root->InsertChild(u"Title");
    EXPECT_FALSE(item->GetDest());
    for (const std::u16string name : {u"Old", u"New"}) {
        item->SetDestName(name);
        EXPECT_EQ(item->GetDestName(), name);
        EXPECT_EQ(document->FindOutlineItemForPage(0), item);
    }
    EXPECT_EQ(CodeOf([&] { item->SetDestName(u"Missing"); }), Error::InvalidParam);
    // A destination of its own replaces the name, so the item has one or the other.
    item->CreateDest()->SetPage(*document->GetPages()->GetPage(0));
    EXPECT_EQ(item->GetDest()->GetPage(), document->GetPages()->GetPage(0));
    EXPECT_FALSE(item->GetDestName());
    EXPECT_EQ(item->GetActions()->AddAction(ActionType::URI)->GetActionType(), ActionType::URI);
    EXPECT_EQ(item->GetActions()->GetCount(), 1u);

    const ISmartPtr<IOutlineItem> below = item->InsertChild(u"Below");
    // An item can't go below its own child, the root can't go anywhere, and a move to the end of
    // the root is no move for an item that is already there.
    EXPECT_EQ(CodeOf([&] { item->MoveTo(*below); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { root->MoveTo(*below); }), Error::InvalidUse);
    EXPECT_EQ(CodeOf([&] { item->MoveTo(*root); }), Error::InvalidParam);
    root->RemoveChild(*item);
    EXPECT_EQ(CodeOf([&] { root->RemoveChild(*item); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { root->SetTitle(u"Root"); }), Error::InvalidUse);
}

TEST(Outline, ItemsStayWhenTheirNewParentIsGone)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    const ISmartPtr<IOutlineItem> root = document->GetOutlines(), item = root->InsertChild(u"Item");
    // Created after the first item, so that the undo below takes back just the new parent.
    Tools::CUndoStack undo(document->GetDOMService());
    ISmartPtr<IOutlineItem> parent;
    {
        const auto transaction = undo.BeginPDFTransaction();
        parent = root->InsertChild(u"Parent");
    }
    undo.Undo();
    // The pointer keeps the undone parent alive, but it is no longer in the tree. The refusal must
    // come before the item is taken from its old place, or the item would be lost.
    EXPECT_EQ(CodeOf([&] { item->MoveTo(*parent); }), Error::InvalidUse);
    EXPECT_EQ(root->GetFirstChild(), item);
}
