/*
 * Exercises the folders, files, initial file and appearance of a PDF portfolio. Folder trees are
 * written as short strings such as "A[D]BC", which makes the outcome of a move easy to compare.
 * Random sequences of creating, moving and removing are checked against a model or against the
 * saved and reopened document, and files are told apart by their data because their names may
 * change. Handmade Collection dictionaries supply damaged links, odd numbers and unusual values
 * that reading has to cope with.
 */
#include "pdf/navigation/files/Portfolio.h"

#include "base/Unicode.h"
#include "pdf/FileData.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/navigation/files/EmbeddedFiles.h"

#include <map>
#include <random>
#include <set>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;
using Tools::ReadData;

namespace {

// The catalog, page tree and page are objects 1 to 3, so the extra objects are numbered from 4. An
// empty collection text leaves the Collection entry out, which makes a document without a
// portfolio.
ISmartPtr<CDoc> MakeDocument(const std::string& collection = "", const std::vector<std::string>& more = {})
{
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R" + (collection.empty() ? "" : "/Collection<<" + collection + ">>") + ">>",
        "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"};
    objects.insert(objects.end(), more.begin(), more.end());
    return Tools::LoadPDF(Tools::MakePDF(objects));
}

/// Such as "A[B]C": the names of the folders below one.
std::string List(const IPortfolioFolder& parent)
{
    std::string text;
    // Passing null gives the first child, and passing a child gives the one after it, until null
    // ends the walk.
    for (ISmartPtr<IPortfolioFolder> folder; (folder = parent.GetNextChild(folder.Get()));) {
        // Compares addresses, so asking a child for its parent must give the very object the
        // caller holds.
        EXPECT_EQ(folder->GetParent().Get(), &parent);
        text += ToUtf8(folder->GetName());
        if (const std::string below = List(*folder); !below.empty()) text += "[" + below + "]";
    }
    return text;
}

// Searches depth first for a name of one letter, with "/" standing for the start folder itself.
// The result is null if there is none, and callers here use it unchecked, so they must name a
// folder that exists.
ISmartPtr<IPortfolioFolder> Find(const ISmartPtr<IPortfolioFolder>& parent, char name)
{
    if (name == '/') return parent;
    for (ISmartPtr<IPortfolioFolder> folder; (folder = parent->GetNextChild(folder.Get()));) {
        if (folder->GetName() == std::u16string(1, char16_t(name))) return folder;
        if (const auto found = Find(folder, name)) return found;
    }
    return nullptr;
}

} // namespace

// Runs 120 random steps over folders and files and demands after each that walking the known
// folders finds every file once. Then the portfolio is dissolved, and qpdf must still extract the
// same data.
TEST(Portfolio, FilesStayInTheirFoldersUntilItIsDissolved)
{
    const ISmartPtr<CDoc> document = MakeDocument();
    const ISmartPtr<IEmbeddedFilesEx> files = document->GetEmbeddedFiles();
    files->CreateFile(u"first.txt")->Embed(Tools::MakeStream("first"), true);
    EXPECT_EQ(document->GetPortfolio(false), nullptr);
    const ISmartPtr<IPortfolio> portfolio = document->GetPortfolio(true);
    const ISmartPtr<IPortfolioFolder> root = portfolio->GetRootFolder();
    // A file attached before there was a portfolio belongs to the root folder.
    EXPECT_EQ(ReadData(*root->GetFirstFile()), "first");
    portfolio->SetInitialFile(*root->GetFirstFile());

    std::mt19937 random(11);
    std::vector<ISmartPtr<IPortfolioFolder>> folders{root};
    // Holds data instead of names, as names get changed when they collide.
    std::multiset<std::string> expected{"first"};
    for (int step = 0; step < 120; ++step) {
        const ISmartPtr<IPortfolioFolder> folder = folders[random() % folders.size()],
                                          other = folders[random() % folders.size()];
        switch (random() % 5) {
        case 0: folders.push_back(folder->CreateChild(FromUtf8("f" + std::to_string(step)), nullptr)); break;
        case 1:
        case 2: {
            const std::string data = "data " + std::to_string(step);
            // Stored under a name of its own first and removed again at once, so keys come and go
            // between the lasting ones.
            const ISmartPtr<IFileRef> file = files->CreateFile(FromUtf8(std::to_string(step)));
            file->Embed(Tools::MakeStream(data), true);
            // All get one name where they are.
            files->RemoveFile(*files->FindFileKey(*file));
            const std::u16string key = MakeFileKey(folder->GetID(), u"invoice.pdf");
            bool is_taken = false;
            for (std::uint32_t index = 0; index < files->GetCount(); ++index)
                is_taken |= files->GetFileName(index) == key;
            // A folder takes one invoice.pdf. If it has one, the break leaves the switch before
            // the model grows, and the check after it still runs.
            if (is_taken) break;
            files->CreateFile(key)->Embed(Tools::MakeStream(data), true);
            expected.insert(data);
            break;
        }
        // Some moves are impossible, for instance into the folder itself, so the error code is
        // ignored. A failed move must not lose files either.
        case 3: CodeOf([&] { folder->MoveTo(*other, nullptr); }); break;
        case 4:
            if (folder == root || random() % 2) break;
            // The model is not reduced here, so the files of the removed folder have to turn up in
            // one that remains.
            folder->GetParent()->RemoveChild(*folder, false);
            folders = {root};
            for (std::size_t index = 0; index < folders.size(); ++index) {
                // Folders below the removed one may be gone too, so the list is rebuilt from the
                // root, growing while it is walked. The parent is copied because push_back may
                // move the elements.
                const ISmartPtr<IPortfolioFolder> parent = folders[index];
                for (ISmartPtr<IPortfolioFolder> child; (child = parent->GetNextChild(child.Get()));)
                    folders.push_back(child);
            }
            break;
        }
        // Each file is in a folder that exists.
        std::multiset<std::string> found;
        for (const auto& one : folders)
            for (ISmartPtr<IFileRef> file; (file = one->GetNextFile(file.Get()));) found.insert(ReadData(*file));
        ASSERT_EQ(found, expected) << step;
    }
    // The initial file must still be found after the other files and folders were moved about.
    EXPECT_EQ(ReadData(*portfolio->GetInitialFile()), "first");

    document->RemovePortfolio();
    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    folder.Write("a.pdf", Tools::ReadAll(*saved));
    ASSERT_TRUE(folder.Run("qpdf --check a.pdf && qpdf --list-attachments a.pdf")) << folder.output;
    std::multiset<std::string> found;
    for (std::uint32_t index = 0; index < files->GetCount(); ++index) {
        const std::string name = ToUtf8(files->GetFileName(index));
        // The folder numbers have gone from the names. The many files called invoice.pdf now share
        // one list and need different names, or qpdf could not fetch each of them.
        EXPECT_EQ(name.find('<'), name.npos);
        ASSERT_TRUE(folder.Run("qpdf '--show-attachment=" + name + "' a.pdf")) << folder.output;
        found.insert(folder.output);
    }
    EXPECT_EQ(found, expected);
}

TEST(Portfolio, FoldersAreArranged)
{
    // Object 4 is the root folder, and A, B, C and the nameless one are objects 5 to 8. C leads on
    // to A again, the nameless folder leads up to the root, B has no parent entry and a number too
    // large for a signed 32-bit value. Reading has to end in spite of the circles.
    const ISmartPtr<CDoc> document =
        MakeDocument("/Folders 4 0 R",
                     {"<</Child 5 0 R/Free[3 2147483646]>>", "<</ID 7/Name(A)/Parent 4 0 R/Next 6 0 R/Child 8 0 R>>",
                      "<</ID 4294967295/Name(B)/Next 7 0 R>>", "<</ID 2/Name(C)/Parent 4 0 R/Next 5 0 R>>",
                      // One without a name, which leads back up.
                      "<</ID 3/Next 4 0 R>>"});
    const ISmartPtr<IPortfolioFolder> root = document->GetPortfolio(false)->GetRootFolder();
    // Coping with the damaged links must not count as a change to the document.
    EXPECT_FALSE(document->GetProperties().IsModified());
    EXPECT_EQ(root->GetID(), 0);
    const ISmartPtr<IPortfolioFolder> nameless = Find(root, 'A')->GetFirstChild();
    nameless->MoveTo(*root, nullptr);
    nameless->MoveTo(*Find(root, 'A'), nullptr);
    nameless->SetName(u"D");
    EXPECT_EQ(List(*root), "A[D]BC");
    const ISmartPtr<IPortfolioFolder> made = root->CreateChild(u"E", Find(root, 'B').Get());
    // One above 7, the greatest usable number in the tree. B's 4294967295 does not count, and
    // neither does the start of the Free range, as 3 is in use.
    EXPECT_EQ(made->GetID(), 8);
    EXPECT_EQ(List(*root), "A[D]EBC");
    struct SStep {
        /// The folder, its new parent, and the one in front of which it goes; "/" for the root, "-" for the end.
        const char* move;
        // Zero means that the move succeeds.
        std::uint32_t code;
        // The whole tree after the step. Where an error is expected it equals the previous result,
        // so a refused move must change nothing.
        const char* result;
    };
    // Refused with InvalidParam are moves that would change nothing, such as C to the end where it
    // already is, and a folder to go in front of that is the moved one itself or no child of the
    // new parent. InvalidUse comes from moving a folder below itself or moving the root. "CAD"
    // puts C into A in front of D, which turns "EA[D]BC" into "EA[CD]B".
    const SStep steps[] = {
        {"A/B", 0, "EA[D]BC"},
        {"C/-", Error::InvalidParam, "EA[D]BC"},
        {"A/A", Error::InvalidParam, "EA[D]BC"},
        {"A/B", Error::InvalidParam, "EA[D]BC"},
        {"CAD", 0, "EA[CD]B"},
        {"ABD", Error::InvalidParam, "EA[CD]B"},
        {"AD-", Error::InvalidUse, "EA[CD]B"},
        {"/A-", Error::InvalidUse, "EA[CD]B"},
        {"BE-", 0, "E[B]A[CD]"},
        {"AB-", 0, "E[B[A[CD]]]"},
    };
    for (const auto& [move, code, result] : steps) {
        const auto before = move[2] == '-' ? nullptr : Find(root, move[2]);
        EXPECT_EQ(CodeOf([&] { Find(root, move[0])->MoveTo(*Find(root, move[1]), before.Get()); }), code) << move;
        EXPECT_EQ(List(*root), result) << move;
    }
    // Siblings may not share a name, whether by renaming or by creating.
    EXPECT_EQ(CodeOf([&] { Find(root, 'C')->SetName(u"D"); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { Find(root, 'A')->CreateChild(u"D", nullptr); }), Error::InvalidParam);
    Find(root, 'C')->SetName(u"x:y.");
    // The colon and the final dot become underscores. List puts nothing between siblings, so
    // "x_y_D" is the folder x_y_ followed by D.
    EXPECT_EQ(List(*root), "E[B[A[x_y_D]]]");
    EXPECT_EQ(CodeOf([&] { root->GetName(); }), Error::InvalidUse);

    // No number is left.
    const ISmartPtr<CDoc> full = MakeDocument("/Folders<</Child 4 0 R>>", {"<</ID 2147483645/Name(A)>>"});
    EXPECT_EQ(CodeOf([&] { full->GetPortfolio(false)->GetRootFolder()->CreateChild(u"B", nullptr); }),
              Error::OutOfRange);
}

// One that was removed still names its parent.
TEST(Portfolio, FoldersAreRemovedOnceAndComeBack)
{
    const ISmartPtr<CDoc> document = MakeDocument("/Folders<<>>");
    const ISmartPtr<IPortfolioFolder> root = document->GetPortfolio(false)->GetRootFolder();
    std::vector<ISmartPtr<IPortfolioFolder>> folders;
    for (const char16_t* name : {u"A", u"B", u"C"}) folders.push_back(root->CreateChild(name, nullptr));
    root->RemoveChild(*folders[0], false);
    // The folder has left the children of the root, so it can neither be removed again nor, below,
    // serve as the place to insert at.
    EXPECT_EQ(CodeOf([&] { root->RemoveChild(*folders[0], false); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { root->CreateChild(u"D", folders[0].Get()); }), Error::InvalidParam);
    // A removed folder that is still held can be put back, here in front of C.
    folders[0]->MoveTo(*root, folders[2].Get());
    EXPECT_EQ(List(*root), "BAC");

    std::mt19937 random(5);
    for (int step = 0; step < 2000; ++step) {
        // Draws from removed folders as well, so many steps use a folder or parent outside the
        // tree. Such calls may fail, and their codes are ignored.
        const auto choose = [&] { return folders[random() % folders.size()]; };
        const ISmartPtr<IPortfolioFolder> folder = choose(), parent = random() % 3 ? choose() : root;
        const ISmartPtr<IPortfolioFolder> before = random() % 2 ? choose() : nullptr;
        (void)CodeOf([&] {
            // Once 50 folders are held, these steps fall through to the last branch and remove one
            // instead.
            if (step % 3 == 0 && folders.size() < 50)
                folders.push_back(parent->CreateChild(FromUtf8(std::to_string(step)), before.Get()));
            else if (step % 3 == 1)
                folder->MoveTo(*parent, before.Get());
            else
                folder->GetParent()->RemoveChild(*folder, false);
        });
    }
    const std::string left = List(*root);
    // Guards against a nearly empty tree, which would make the comparison below worth little.
    EXPECT_GT(left.size(), 10u);
    // The links as saved must give the same tree as the folders in memory.
    EXPECT_EQ(List(*Tools::Reopen(*document)->GetPortfolio(false)->GetRootFolder()), left);
}

TEST(Portfolio, LooksAsItIsSet)
{
    const ISmartPtr<CDoc> document = MakeDocument("/View/Tiles/D(none)/Colors<</Background[.5 .5]>>");
    const ISmartPtr<IPortfolio> portfolio = document->GetPortfolio(false);
    EXPECT_EQ(portfolio->GetView(), PortfolioView::Tiles);
    // D names an attachment that does not exist.
    EXPECT_EQ(CodeOf([&] { portfolio->GetInitialFile(); }), Error::InvalidParam);
    const ISmartPtr<IPortfolioColors> colors = portfolio->GetColors();
    // Two numbers do not make an RGB colour. A colour with no entry at all gives InvalidUse
    // instead, as the next check shows.
    EXPECT_EQ(CodeOf([&] { colors->GetBackground(); }), Error::InvalidFormat);
    EXPECT_EQ(CodeOf([&] { colors->GetCardBorder(); }), Error::InvalidUse);
    // Other kinds of colours are converted.
    colors->SetCardBorder({ColorKind::Gray, {.25F}});
    // A component of 1.5 is out of range. The refused call must leave the earlier colour, gray .25
    // turned into .25 for red, green and blue.
    EXPECT_EQ(CodeOf([&] { colors->SetCardBorder({ColorKind::RGB, {0, 1.5F, 0}}); }), Error::InvalidParam);
    EXPECT_TRUE(colors->GetCardBorder().IsEqual({ColorKind::RGB, {.25F, .25F, .25F}}));
    portfolio->SetView(PortfolioView::Hidden);
    EXPECT_EQ(document->GetDOMService().GetCatalog()->GetDictionary("Collection")->GetNameValue("View"), "H");
    // Without a View entry the portfolio shows details; a name it does not know is reported as
    // Unknown and not as an error.
    EXPECT_EQ(MakeDocument("/Schema<<>>")->GetPortfolio(false)->GetView(), PortfolioView::Details);
    EXPECT_EQ(MakeDocument("/View/X")->GetPortfolio(false)->GetView(), PortfolioView::Unknown);
}
