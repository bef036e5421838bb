/*
 * Drives the list of files attached to a PDF through IEmbeddedFilesEx: adding, removing, moving
 * between portfolio folders, replacing data, undoing and repairing for PDF/A. The tests start from
 * small documents that are mostly built in memory, and read files back by name or through the
 * NextFile walk. Where the saved form matters, Check writes the document out and has qpdf list and
 * extract the attachments, so that the result does not rest on the library's own reader. A
 * std::map from name to data serves as the model the document is compared with.
 */
#include "pdf/navigation/files/EmbeddedFiles.h"

#include "base/Unicode.h"
#include "pdf/ArchiveMessages.h"
#include "pdf/FileData.h"
#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/document/PDFAContext.h"

#include <filesystem>
#include <map>
#include <random>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;
using Tools::ReadData;

namespace {

// The file reference is dropped at once, so the entry has to live on in the document. The second
// argument of Embed asks for compression.
void Attach(IEmbeddedFilesEx& files, std::u16string_view name, std::string_view data)
{
    files.CreateFile(name)->Embed(Tools::MakeStream(data), true);
}

// Makes one shell word of a name with spaces or brackets, such as "plan (2).pdf". The text must
// not hold a single quote itself, as that would end the word early.
std::string Quote(const std::string& text)
{
    return "'" + text + "'";
}

/// Another program finds just these files in the document, with these data.
void Check(CDoc& document, const std::map<std::u16string, std::string>& expected)
{
    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document.SaveToStream(saved);
    folder.Write("out.pdf", Tools::ReadAll(*saved));
    EXPECT_TRUE(folder.Run("qpdf --check out.pdf")) << folder.output;
    // An ASSERT here leaves Check alone; the calling test goes on after it.
    ASSERT_TRUE(folder.Run("qpdf --list-attachments out.pdf")) << folder.output;
    std::string names;
    // The map is sorted by UTF-16 units, and the listing has to come in the same order, since the
    // two texts are compared as wholes.
    for (const auto& [name, data] : expected) names += ToUtf8(name) + "\n";
    std::string listed = folder.output;
    // Without attachments qpdf prints a notice instead of names, which must not be taken for one.
    if (expected.empty()) listed.clear();
    std::string only_names;
    for (std::size_t start = 0; start < listed.size();) {
        const std::size_t end = listed.find('\n', start);
        const std::string line = listed.substr(start, end - start);
        // A line looks like "plan.pdf -> 8,0". Cutting at the last arrow leaves "plan.pdf", even
        // if the name had an arrow of its own.
        only_names += line.substr(0, line.rfind(" -> ")) + "\n";
        start = end + 1;
    }
    EXPECT_EQ(only_names, names);
    int checked = 0;
    for (const auto& [name, data] : expected) {
        // Extraction starts a process for each file, so it stops after the first 20 in map order.
        // The names have been compared in full above.
        if (++checked > 20) break;
        ASSERT_TRUE(folder.Run("qpdf --show-attachment=" + Quote(ToUtf8(name)) + " out.pdf")) << folder.output;
        EXPECT_EQ(folder.output, data) << ToUtf8(name);
    }
}

} // namespace

TEST(EmbeddedFiles, OthersFindWhatIsLeft)
{
    const Tools::CTempFolder folder;
    folder.Write("page.pdf", Tools::MakePageFile());
    folder.Write("data", "theirs");
    // Five keys are added one by one, each run reading old.pdf and replacing it. The file named
    // data gives each attachment the content "theirs".
    std::string by_qpdf = "cp page.pdf old.pdf; for n in '\u03B1 one' '\u3042' b '\u00E9t\u00E9' Z; do qpdf old.pdf "
                          "--add-attachment data --key=\"$n\" -- new.pdf && mv new.pdf old.pdf; done";
    ASSERT_TRUE(folder.Run(by_qpdf)) << folder.output;
    // Sorted by bytes, so that names in Unicode come last.
    const std::string by_bytes = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Kids[4 0 R 5 0 R]>>>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>",
         "<</Limits[(Z)(b)]/Names[(Z)6 0 R(b)6 0 R]>>",
         "<</Limits[(\351t\351)<FEFF3042>]/Names[(\351t\351)6 0 R<FEFF03B10020006F006E0065>6 0 R<FEFF3042>6 0 R]>>",
         "<</Type/Filespec/F(x)/UF(x)/EF<</F 7 0 R>>>>", "<</Type/EmbeddedFile/Length 6>>stream\ntheirs\nendstream"});
    // The start is a document without attachments, then a tree made by qpdf, then the one written
    // by hand.
    for (const std::string& file : {Tools::MakePageFile(), folder.Read("old.pdf"), by_bytes}) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(file);
        const ISmartPtr<IEmbeddedFilesEx> files = document->GetEmbeddedFiles();
        std::map<std::u16string, std::string> expected;
        // The model is filled through the interface itself; listing and reading must leave the
        // document unmodified, as the next check demands.
        for (std::uint32_t index = 0; index < files->GetCount(); ++index)
            expected[files->GetFileName(index)] = ReadData(*files->GetFile(files->GetFileName(index)));
        EXPECT_FALSE(document->GetProperties().IsModified());
        EXPECT_EQ(expected.size(), file == Tools::MakePageFile() ? 0u : 5u);

        Tools::CUndoStack undo(document->GetDOMService());
        // A fixed seed makes a failure repeatable.
        std::mt19937 random(5);
        for (int step = 0; step < 300; ++step) {
            const auto before = expected;
            const char16_t script[] = {u'a', u'\u03B1', u'\u3042', u'\u00E0'};
            std::u16string name(1 + random() % 4, u'_');
            // Names have one to four letters, each from one of four runs of 20 characters, for
            // instance a to t. That mixes names that fit one byte per letter with others that need
            // Unicode.
            for (char16_t& letter : name) letter = char16_t(script[random() % 4] + random() % 20);
            {
                // The inner block ends the transaction before Undo is called below.
                const auto transaction = undo.BeginPDFTransaction();
                if (random() % 3 == 0 && !expected.empty()) {
                    name = std::next(expected.begin(), int(random() % expected.size()))->first;
                    files->RemoveFile(name);
                    // The name is a copy, so it stays valid while its entry is erased from the
                    // map.
                    expected.erase(name);
                } else if (expected.emplace(name, std::to_string(step)).second) {
                    // Reached when emplace found the name new. A duplicate leaves the transaction
                    // empty, and an undo after it must not change the count either.
                    Attach(*files, name, std::to_string(step));
                }
            }
            // The comma keeps both parts under the if: the document steps back and the model
            // returns to its copy from before the step.
            if (random() % 4 == 0) undo.Undo(), expected = before;
            ASSERT_EQ(files->GetCount(), expected.size());
        }
        // Makes sure that the random steps left a large set for Check, not a nearly empty one.
        EXPECT_GT(expected.size(), 60u);
        Check(*document, expected);
    }
}

// Removing the last attachment takes the Names entry out of the catalog, and undo has to bring
// back entry and data. The second pass saves while they are detached, which must not lose them.
// The file is attached before the undo stack exists, so the one step to undo is the removal.
TEST(EmbeddedFiles, TheOnlyOneComesBackAfterASave)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    Attach(*document->GetEmbeddedFiles(), u"a", "1");
    Tools::CUndoStack undo(document->GetDOMService());
    for (const bool save_between : {false, true}) {
        {
            const auto transaction = undo.BeginPDFTransaction();
            document->GetEmbeddedFiles()->RemoveFile(u"a");
        }
        EXPECT_FALSE(document->GetCollections().GetCatalog().Get("Names"));
        if (save_between) document->SaveToStream(CreateMemoryStream());
        undo.Undo();
        Check(*document, {{u"a", "1"}});
    }
}

// In a portfolio the key of a file starts with the number of its folder, as in "<3>plan.pdf", so
// equal names can stand in different folders. Moving files together, or dissolving the portfolio,
// makes such names meet, and they must then be told apart without losing data.
TEST(EmbeddedFiles, EqualNamesSurviveThePortfolio)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    IDictionary& catalog = document->GetCollections().GetCatalog();
    const ISmartPtr<IEmbeddedFilesEx> files = document->GetEmbeddedFiles();
    Attach(*files, u"plan.pdf", "1");
    catalog.Set("Collection", catalog.GetFactory().MakeDictionary());
    files->SetPortfolioMode(true);
    Attach(*files, u"<3>plan.pdf", "2");
    Attach(*files, u"<5>plan.pdf", "3");
    Attach(*files, u"<5>a:b.", "4");
    // The shown name loses the folder number, and the colon and the final dot become underscores.
    // The key itself keeps them, as the lists below show.
    EXPECT_EQ(files->GetFile(u"<5>a:b.")->GetFileName(), u"a_b_");
    const ISmartPtr<IFileRef> second = files->GetFile(u"<3>plan.pdf");
    // D names the initial file by its key, so a move that changes the key has to change D too.
    catalog.GetDictionary("Collection")->Set("D", catalog.GetFactory().MakeString("<3>plan.pdf"));
    EXPECT_EQ(files->NextFile(3, nullptr), second);
    EXPECT_FALSE(files->NextFile(3, second.Get()));
    // Folder 5 has a plan.pdf already, so the moved one becomes "plan (2).pdf", with the number in
    // front of the extension.
    files->MoveFile(5, *second);
    EXPECT_EQ(files->FindFileKey(*second), u"<5>plan (2).pdf");
    EXPECT_EQ(catalog.GetDictionary("Collection")->GetString("D")->GetText(), u"<5>plan (2).pdf");
    // Folder 0 holds the first plan.pdf, and "plan (2).pdf" goes to the file with data 2, so the
    // one with data 3 ends as "plan (3).pdf".
    files->MoveFolderFiles(5, 0);
    Check(*document, {{u"<0>a:b.", "4"}, {u"<0>plan (2).pdf", "2"}, {u"<0>plan (3).pdf", "3"}, {u"<0>plan.pdf", "1"}});
    catalog.Remove("Collection");
    files->SetPortfolioMode(false);
    Check(*document, {{u"a:b.", "4"}, {u"plan (2).pdf", "2"}, {u"plan (3).pdf", "3"}, {u"plan.pdf", "1"}});
    // With portfolio mode off the keys have no number, and such files count as those of folder 0.
    files->RemoveFolderFiles(0);
    EXPECT_EQ(files->GetCount(), 0u);
}

// Names a and b share one specification. If NextFile looked up the previous file by its
// specification alone, it would take b for a and return b again and again. Entry c has no data at
// all and still counts.
TEST(EmbeddedFiles, OneWithTwoNamesIsListedTwice)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(a)3 0 R(b)3 0 R(c)<</F(c)>>]>>>>>>",
                        "<</Type/Pages/Count 0/Kids[]>>", "<</Type/Filespec/F(a)>>" + std::string(1000, ' ')}));
    const ISmartPtr<IEmbeddedFilesEx> files = document->GetEmbeddedFiles();
    int count = 0;
    // The limit of 9 ends the loop should the walk run in a circle.
    for (ISmartPtr<IFileRef> file; count < 9 && (file = files->NextFile(0, file.Get())); ++count) {
    }
    EXPECT_EQ(count, 3);
}

// New data that cannot be read must leave the old data, size and type in place. The broken stream
// claims 100 bytes but throws on Read and on CopyTo, so it fails whichever of them is used.
TEST(EmbeddedFiles, AFailedSourceLeavesTheOldData)
{
    class CBrokenStream final : public CRefCounter<IStream> {
    public:
        std::uint64_t GetSize() override { return 100; }
        void Rewind() override {}
        std::uint32_t Read(void*, std::uint32_t) override { ThrowError(Error::InvalidFormat); }
        std::uint32_t Write(const void*, std::uint32_t) override { return 0; }
        std::uint64_t GetPosition() override { return 0; }
        void Seek(std::uint64_t, SeekOrigin) override {}
        void SetSize(std::uint64_t) override {}
        void CopyTo(IStream&, std::uint64_t) override { ThrowError(Error::InvalidFormat); }
        // Without a direct buffer the caller has to go through the methods that throw.
        std::uint8_t* GetDirectBuffer(std::uint32_t&, std::uint64_t) override { return nullptr; }
    };
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    const ISmartPtr<IFileRef> file = document->GetEmbeddedFiles()->CreateFile(u"a");
    // Nothing is embedded yet, so there is no place for a type.
    EXPECT_EQ(CodeOf([&] { file->SetMimeType(u"text/plain"); }), Error::InvalidUse);
    file->Embed(Tools::MakeStream("old"), true);
    file->SetMimeType(u"text/plain");
    for (const bool compress : {false, true})
        EXPECT_EQ(CodeOf([&] { file->Embed(MakeRef<CBrokenStream>(), compress); }), Error::InvalidFormat);
    EXPECT_EQ(ReadData(*file), "old");
    EXPECT_EQ(file->GetSize(), 3u);
    EXPECT_EQ(file->GetMimeType(), u"text/plain");
    const qv_datetime created = file->GetCreationDate();
    EXPECT_TRUE(created.IsValid());
    file->Embed(Tools::MakeStream("newer"), false);
    EXPECT_EQ(ReadData(*file), "newer");
    EXPECT_EQ(file->GetSize(), 5u);
    // Replacing the data keeps the creation date of the first embedding.
    EXPECT_EQ(file->GetCreationDate(), created);
}

// Importing a specification into another document brings the data stream along, and the copy must
// carry the EmbeddedFile flag like its source.
TEST(EmbeddedFiles, CopiesAreStillProtectedAsAttachments)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile()),
                          other = Tools::LoadPDF(Tools::MakePageFile());
    const ISmartPtr<IFileRef> file = document->GetEmbeddedFiles()->CreateFile(u"a");
    file->Embed(Tools::MakeStream("data"), true);
    IDictionary& specification = QueryInterface<IDocObject>(file.Get())->GetObject();
    const auto* copy = static_cast<IDictionary*>(other->GetDOMService().Import(&specification));
    EXPECT_TRUE(copy->GetDictionary("EF")->GetStream("F")->HasFlag(ObjectFlag::EmbeddedFile));
}

// EF names its stream under UF and has no F, so reading has to try more than one key.
TEST(EmbeddedFiles, StreamsStandUnderAnyOfTheirKeys)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(a)<</F(a)/EF<</UF 3 0 R>>>>]>>>>>>",
         "<</Type/Pages/Count 0/Kids[]>>" + std::string(1000, ' '), "<</Length 4>>stream\ndata\nendstream"}));
    EXPECT_EQ(ReadData(*document->GetEmbeddedFiles()->GetFile(u"a")), "data");
}

// The document opens and lists its attachment without a password; the error comes when the data
// are read. The test is skipped where the sample file is absent.
TEST(EmbeddedFiles, EncipheredOnesNeedTheirPassword)
{
    const std::string path = SHARED_CORPUS "/pdf/auth-event-ef-open.pdf";
    if (!std::filesystem::exists(path)) GTEST_SKIP();
    const ISmartPtr<CDoc> document = CDoc::Create();
    document->LoadFromFile(FromUtf8(path), 0);
    const ISmartPtr<IEmbeddedFilesEx> files = document->GetEmbeddedFiles();
    ASSERT_EQ(files->GetCount(), 1u);
    const ISmartPtr<IFileRef> file = files->GetFile(files->GetFileName(0));
    EXPECT_EQ(CodeOf([&] { ReadData(*file); }), Error::DocSecurity);
}

TEST(EmbeddedFiles, PDFATakesWhatItsPartAllows)
{
    using Numbers = std::vector<std::uint32_t>;
    // Each case has a level, the number of files that stay and the messages expected in order.
    // With 0x1B none stays, with 0x2B one of three, with 0x3B both.
    const std::tuple<std::uint32_t, std::uint32_t, Numbers> cases[] = {
        {0x1B, 0, {0x0C}}, {0x2B, 1, {0x41, 0x34, 0x30}}, {0x3B, 2, {0x41, 0x34, 0x41, 0x34}}};
    for (const auto& [level, left, numbers] : cases) {
        const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
        const ISmartPtr<IEmbeddedFilesEx> files = document->GetEmbeddedFiles();
        // The metadata with this element set SCAN.PDF apart from plain.pdf, which is a PDF without
        // them.
        const std::string claim = "<pdfaid xmlns='http://www.aiim.org/pdfa/ns/id/'/>";
        const std::string archive =
            Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Metadata 3 0 R>>", "<</Type/Pages/Count 0/Kids[]>>",
                            Tools::MakeStreamObject("/Type/Metadata/Subtype/XML", claim)});
        Attach(*files, u"SCAN.PDF", archive);
        // Some programs name the data under the newer key alone.
        IDictionary& data =
            *QueryInterface<IDocObject>(files->GetFile(u"SCAN.PDF").Get())->GetObject().GetDictionary("EF");
        if (IObject* stream = data.GetRaw("F")) {
            // The stream goes under UF before F is removed, because the bare pointer does not keep
            // it alive.
            data.Set("UF", stream);
            data.Remove("F");
        }
        Attach(*files, u"data.xml", "x");
        if (level == 0x2B) Attach(*files, u"plain.pdf", Tools::MakePageFile());
        Tools::CArchiveMessages messages(level);
        files->RepairForPDFA(messages);
        EXPECT_EQ(files->GetCount(), left);
        EXPECT_EQ(messages.GetNumbers(), numbers);
        // Files that stay must also be listed in AF of the catalog. A missing array counts as
        // zero.
        const IArray* associated = document->GetCollections().GetCatalog().GetArray("AF");
        EXPECT_EQ(associated ? associated->GetCount() : 0, left);
    }
}
