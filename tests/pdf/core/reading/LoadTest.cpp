/*
 * Loads whole, damaged, protected and oversized files and checks that their pages are still found,
 * or that loading fails soon with a definite error. The files are mostly small texts put together
 * in memory, in which Replace breaks one spot. Breaking the keyword of the cross-reference table
 * forces the loader to scan for objects, and leaving it intact tests repairs of single objects.
 * Later checks save the result and load it again, because what the loader missed would be lost
 * there. The helpers near the end build files that unpack to far more than their size.
 */
#include "codecs/filters/FlateFilter.h"
#include "pdf/core/Dom.h"
#include "platform/files/FileSystem.h"

#include "pdf/PDFFiles.h"

#include <ctime>

using namespace QV;
using namespace QV::PDF;
using Tools::MakeStreamObject;

static StreamPtr OpenSample(const std::string& name)
{
    return OS::CFileSystem::Instance().OpenFile(OS::FromSystemPath(SHARED_CORPUS "/pdf/" + name),
                                                OS::OpenMode::Existing);
}

TEST(Loading, DamagedSamplesShowTheirPages)
{
    // The samples are not part of every checkout, so the test is skipped without them.
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const std::pair<const char*, int> samples[] = {{"helloworld-bad.pdf", 1},
                                                   {"issue2177.pdf", 1},
                                                   {"xref_command_missing.pdf", 1},
                                                   {"outlines_for_editor.pdf", 5},
                                                   {"issue6069.pdf", 1}};
    for (const auto& [name, pages] : samples) {
        CDom dom;
        dom.Load(OpenSample(name));
        EXPECT_EQ(dom.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0), pages) << name;
    }
}

TEST(Loading, FileWithCutOffEndIsScanned)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    // Only cross-reference streams and object streams: no "trailer" anywhere.
    const std::string whole = Tools::ReadAll(*OpenSample("issue11279.pdf"));
    CDom intact, cut;
    intact.Load(Tools::MakeStream(whole));
    cut.Load(Tools::MakeStream(whole.substr(0, whole.size() - 100)));
    EXPECT_EQ(cut.GetState(), DomState::Scanned);
    // A scanned document counts as modified from the start, since what is in memory no longer
    // matches the file.
    EXPECT_TRUE(cut.GetSaveOptions().is_modified);
    // The defaults differ, 0 here and -1 below, so two missing counts can't pass as equal.
    EXPECT_EQ(cut.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0),
              intact.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", -1));
}

// The update before it is whole, so the file would open with the last changes missing.
TEST(Loading, AnUpdateWhoseEndIsCutOffStillCounts)
{
    CDom dom, cut;
    const StreamPtr file = Tools::MakeStream(Tools::MakePageFile());
    dom.Load(file);
    dom.GetDocProps().GetCatalog().Set("Lang", dom.GetObjectStorage().MakeString("de"));
    dom.SaveIncremental(file);
    const std::string whole = Tools::ReadAll(*file);
    // The last startxref belongs to the update, so its objects stay while the pointer to them
    // goes. The startxref of the first save is still there and must not win, or Lang would be
    // missing.
    cut.Load(Tools::MakeStream(whole.substr(0, whole.rfind("startxref"))));
    EXPECT_TRUE(cut.GetCatalog()->GetString("Lang"));
}

TEST(Loading, APageWhoseNewContentIsCutOffShowsWhatItHadBefore)
{
    // The update replaces page 3 and points it to object 9, which breaks off within its
    // dictionary. The loader has to go back to the earlier object 3, whose content is whole.
    const std::string update =
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents[9 0 R]>>endobj 9 0 obj<</Len";
    CDom dom;
    dom.Load(Tools::MakeStream(Tools::MakePageFile() + update));
    EXPECT_TRUE(dom.GetDocProps().GetPageList().at(0)->GetStream("Contents"));
}

// Changes the first match only. In a file with one table, "xref" therefore hits the keyword of the
// table, which comes before startxref. A text that isn't found is reported, as the test would
// otherwise run on an undamaged file.
static std::string Replace(std::string text, const std::string& from, const std::string& to)
{
    const std::size_t at = text.find(from);
    EXPECT_NE(at, std::string::npos) << from;
    return at == std::string::npos ? text : text.replace(at, from.size(), to);
}

namespace {

/// A file on a disk, or behind a network, that fails once.
class CFailingFile final : public CRefCounter<IStream> {
public:
    explicit CFailingFile(std::string_view data) : file_(Tools::MakeStream(data)) {}
    std::uint64_t GetSize() override { return file_->GetSize(); }
    void Rewind() override { file_->Rewind(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override
    {
        // Counts down and throws once, on the read that finds 0. With 2, two reads succeed, the
        // third throws and leaves -1, and later reads succeed again. The initial -1 doesn't get to
        // 0, so such a file doesn't fail.
        if (good_reads-- == 0) ThrowError(Error::System);
        return file_->Read(buffer, count);
    }
    // Loading and saving elsewhere must leave the source alone, so a write shows up as an error.
    std::uint32_t Write(const void*, std::uint32_t) override { ThrowError(Error::AccessDenied); }
    std::uint64_t GetPosition() override { return file_->GetPosition(); }
    void Seek(std::uint64_t distance, SeekOrigin origin) override { file_->Seek(distance, origin); }
    void SetSize(std::uint64_t) override { ThrowError(Error::AccessDenied); }
    void CopyTo(IStream& target, std::uint64_t count) override { file_->CopyTo(target, count); }
    // Without a direct buffer callers have to ask for their bytes, which lets Read fail.
    std::uint8_t* GetDirectBuffer(std::uint32_t&, std::uint64_t) override { return nullptr; }

    int good_reads = -1;

private:
    StreamPtr file_;
};

} // namespace

// What counted as damage would be left out of the next save.
TEST(Loading, AFailingDiskIsNoDamage)
{
    CDom dom;
    const StreamPtr file = CreateMemoryStream();
    dom.Load(Tools::MakeStream(Tools::MakePageFile()));
    dom.Save(file, true);
    dom.GetDocProps().GetCatalog().Set("Lang", dom.GetObjectStorage().MakeString("de"));
    // The file now has a first part and an update, so failures can hit the reading of either.
    dom.SaveIncremental(file);
    const std::string whole = Tools::ReadAll(*file);
    bool has_failed = true;
    // Each round lets one more read succeed than the round before, so the failure moves through
    // the whole load and save. The loop ends with the first round that needs no more reads than it
    // was given.
    for (int good_reads = 0; has_failed; ++good_reads) {
        const auto flaky = MakeRef<CFailingFile>(whole);
        flaky->good_reads = good_reads;
        CDom again;
        const std::uint32_t code = Tools::CodeOf([&] {
            again.Load(flaky);
            again.Save(CreateMemoryStream(), false);
        });
        // The counter is below zero only if the failure has happened. In that case the error must
        // reach the caller, even if the loader could have gone on by treating the object as
        // damaged.
        has_failed = flaky->good_reads < 0;
        EXPECT_EQ(code, has_failed ? Error::System : 0) << good_reads;
    }
}

// Only one row is wrong, so the file as a whole opens as it is.
TEST(Loading, AnObjectBesideItsRowIsFoundAndGetsARightOne)
{
    const Tools::CTempFolder folder;
    std::string file = Tools::MakePageFile();
    const std::string offset = std::to_string(file.find("4 0 obj"));
    // Rows hold offsets with ten digits, so an offset of 180 is looked for as 0000000180. The new
    // offset has the same length, which keeps everything behind it in place, but it doesn't lead
    // to object 4.
    file = Replace(file, std::string(10 - offset.size(), '0') + offset, "0000000033");
    CDom dom;
    dom.Load(Tools::MakeStream(file));
    EXPECT_EQ(dom.GetState(), DomState::Loaded);
    IDictionary* page = dom.GetDocProps().GetPageList().at(0);
    ASSERT_TRUE(page->GetStream("Contents"));
    // A change to another object gives the update something to write. The row of object 4 has to
    // be put right along with it, or the external tools would follow the wrong offset.
    dom.GetDocProps().GetCatalog().Set("Lang", dom.GetObjectStorage().MakeString("de"));
    const StreamPtr update = CreateMemoryStream();
    dom.SaveIncremental(update);
    folder.Write("update.pdf", Tools::ReadAll(*update));
    EXPECT_TRUE(folder.Run("qpdf --check update.pdf && pdftotext update.pdf - | grep Hello")) << folder.output;
}

TEST(Loading, PagesOutliveWhatLeadsToThem)
{
    const std::string whole = Tools::MakePageFile();
    // Each pair breaks another link on the way to the page: the array of kids, its target, the
    // page tree node, the root reference, the catalog, the generation number of the content, and a
    // newer page that is incomplete.
    const std::string damages[][2] = {{"/Kids[3 0 R]", "/Kids[~3 0 R"},
                                      {"/Kids[3 0 R]", "/Kids[9 0 R]"},
                                      {"2 0 obj", "2 0 oXj"},
                                      {"/Root 1 0 R", "/Root 7 0 R"},
                                      {"1 0 obj", "1 0 oXj"},
                                      {"4 0 obj", "4 7 obj"},
                                      // An update of which only the beginning has arrived.
                                      {"%%EOF", "%%EOF\n3 0 obj<</Type/Page/Parent 2 0 R/Con"}};
    for (const auto& [from, to] : damages) {
        CDom dom;
        // The table is broken first, so each of these damages meets a loader that has to scan.
        dom.Load(Tools::MakeStream(Replace(Replace(whole, "xref", "xrXf"), from, to)));
        const std::vector<IDictionary*> pages = dom.GetDocProps().GetPageList();
        ASSERT_EQ(pages.size(), 1u) << from;
        EXPECT_TRUE(pages[0]->GetStream("Contents")) << from;
    }
    // These leave the cross-references as they are.
    for (const auto& [from, to] : {std::pair("/Kids[", "/Kxds["), std::pair("/Pages 2 0 R", "/Pxges 2 0 R")}) {
        CDom dom;
        // Both replacements are as long as what they replace, so no offset changes.
        dom.Load(Tools::MakeStream(Replace(whole, from, to)));
        EXPECT_EQ(dom.GetDocProps().GetPageList().size(), 1u) << from;
    }
}

TEST(Loading, ATextWithoutItsEndTakesNoOtherObjectsAlong)
{
    // The title opens a parenthesis that isn't closed. (A) and (B) are balanced within it, so by
    // the rules of the syntax the text would run on through object 4, the page, up to the lone
    // parenthesis in the content of object 5. The loader has to end it early and still find the
    // author and the subject.
    const std::string file = Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[4 0 R]>>",
                                             "<</Title(no end/Author(A)/Subject(B)>>",
                                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 5 0 R>>",
                                             MakeStreamObject("", "1 0 0 RG ) Tj")});
    // The first round has valid cross-references, the second has to scan.
    for (const std::string& damaged : {file, Replace(file, "xref", "xrXf")}) {
        CDom dom;
        // The first /Root is in the trailer, behind the objects and the table, so the insertion
        // moves none of them.
        dom.Load(Tools::MakeStream(Replace(damaged, "/Root", "/Info 3 0 R/Root")));
        EXPECT_TRUE(dom.GetDocProps().GetPageList().at(0)->GetStream("Contents"));
        IDictionary* info = dom.GetTrailer()->GetDictionary("Info");
        EXPECT_TRUE(info && info->GetString("Author") && info->GetString("Subject"));
    }
}

TEST(Loading, ObjectsOfAnAttachedFileStayInIt)
{
    // The attached file has objects with the same numbers and a page tree with a single page. If
    // they replaced the outer ones, the count below would be 1 and not 2. The length of the stream
    // is in object 6, behind it, so it isn't known yet to a reader that goes through the bytes in
    // order.
    const std::string attached = Tools::MakePageFile();
    CDom dom;
    dom.Load(Tools::MakeStream(Replace(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                        "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                        "<</Length 6 0 R>>stream\n" + attached + "\nendstream", std::to_string(attached.size())}),
        "startxref", "startXref")));
    EXPECT_EQ(dom.GetDocProps().GetPageList().size(), 2u);
}

TEST(Loading, TextsOfDamagedFilesMayTellOfObjects)
{
    // The counterpart of a text without its end: here both texts are closed, so the word endobj
    // inside them must not end the object, although the broken table makes the loader scan for
    // such words.
    const std::string file = Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[4 0 R]>>",
                                             "<</Title(Why endobj is there)/Subject(On endobj)>>",
                                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>"});
    CDom dom;
    dom.Load(Tools::MakeStream(Replace(Replace(file, "xref", "xrXf"), "/Root", "/Info 3 0 R/Root")));
    IDictionary* info = dom.GetTrailer()->GetDictionary("Info");
    ASSERT_TRUE(info && info->GetString("Title") && info->GetString("Subject"));
    EXPECT_EQ(info->GetString("Title")->GetText(), u"Why endobj is there");
}

TEST(Loading, APageWithACountIsNoLostNode)
{
    CDom dom;
    // Count normally marks a node of the page tree, but the type says that this is a page. Taking
    // it for a node that has lost its kids would report a repair where nothing is wrong.
    dom.Load(Tools::MakeStream(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                               "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Count 1>>"})));
    EXPECT_EQ(dom.GetDocProps().GetPageList().size(), 1u);
    EXPECT_FALSE(dom.IsRepaired());
}

TEST(Loading, PagesBelowALostNodeStayInTheirPlace)
{
    // Rotate serves as a label for the expected position. The root lists 4, 3 and 7, and the lost
    // node 3 held 5 and 6, which still name it as their parent. So the order must be 4, 5, 6, 7,
    // with rotations 0, 90, 180 and 270.
    const std::string file =
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 4/Kids[4 0 R 3 0 R 7 0 R]>>",
                        "<</Type/Pages/Parent 2 0 R/Count 2/Kids[5 0 R 6 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/Rotate 0>>", "<</Type/Page/Parent 3 0 R/Rotate 90>>",
                        "<</Type/Page/Parent 3 0 R/Rotate 180>>", "<</Type/Page/Parent 2 0 R/Rotate 270>>"});
    CDom dom;
    dom.Load(Tools::MakeStream(Replace(Replace(file, "xref", "xrXf"), "3 0 obj", "3 0 oXj")));
    const std::vector<IDictionary*> pages = dom.GetDocProps().GetPageList();
    ASSERT_EQ(pages.size(), 4u);
    for (int index = 0; index < 4; ++index) EXPECT_EQ(pages[index]->GetNumber("Rotate", -1), index * 90);
}

TEST(Loading, HostsLearnOfDamageAndOfLostPages)
{
    // The last object gives the number of pages a second time. When node 2 is lost, its Count goes
    // with it, and N 2 is the only entry left to show that one of the pages is missing.
    const std::string whole =
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                        MakeStreamObject("", "n"), "<</Linearized 1/N 2>>"});
    const std::string scanned = Replace(whole, "xref", "xrXf"), rootless = Replace(scanned, "2 0 obj", "2 0 oXj");
    // A wrong Count alone is no damage. Repaired means that all pages were found in spite of an
    // error. A page whose content stream is gone counts as lost, too, as the case with object 5
    // shows.
    const std::pair<std::string, FileDamage> cases[] = {
        {whole, FileDamage::None},
        {Replace(whole, "/Count 2", "/Count 3"), FileDamage::None},
        {Replace(whole, "%PDF", "%XXX"), FileDamage::Repaired},
        {scanned, FileDamage::Repaired},
        {rootless, FileDamage::Repaired},
        {Replace(whole, "4 0 obj", "4 0 oXj"), FileDamage::PagesLost},
        {Replace(scanned, "4 0 obj", "4 0 oXj"), FileDamage::PagesLost},
        {Replace(scanned, "5 0 obj", "5 0 oXj"), FileDamage::PagesLost},
        {Replace(rootless, "4 0 obj", "4 0 oXj"), FileDamage::PagesLost}};
    for (const auto& [file, damage] : cases) EXPECT_EQ(Tools::LoadPDF(file)->GetDamage(), damage) << file;
}

TEST(Loading, TheFirstBytesMayBeWrong)
{
    const std::string whole = Tools::MakePageFile();
    // The first header is replaced by one of the same length, so offsets stay right. Without the
    // first 9 bytes they are 9 too high, and with 3000 bytes in front they are 3000 too low.
    for (const std::string& file :
         {Replace(whole, "%PDF-1.4", "%!PS\r\n\r\n"), whole.substr(9), std::string(3000, '\x81') + whole}) {
        CDom dom;
        dom.Load(Tools::MakeStream(file));
        EXPECT_EQ(dom.GetDocProps().GetPageList().size(), 1u) << file.substr(0, 9);
        // An incremental save keeps the existing bytes and appends to them, so the wrong beginning
        // would remain.
        EXPECT_FALSE(dom.CanSaveIncrementally()) << file.substr(0, 9);
    }
}

TEST(Loading, AVersionThatIsNoneIsNotSaved)
{
    CDom dom;
    // The replacement keeps the length of eight characters but leaves a version without its second
    // number. The saved file must get a valid header instead of a copy of this one.
    dom.Load(Tools::MakeStream(Replace(Tools::MakePageFile(), "%PDF-1.4", "%PDF-1\r\n")));
    const StreamPtr output = CreateMemoryStream();
    dom.Save(output, false);
    EXPECT_TRUE(Tools::ReadAll(*output).starts_with("%PDF-1.7\n"));
}

// The end of the file is gone, and what is left can't be read without the key.
TEST(Loading, DamagedFilesOpenThoughTheyAreProtected)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", Tools::MakePageFile());
    // With "disable" the objects lie open in the file and only their texts and streams are
    // encrypted. With "generate" objects are packed into encrypted streams, so a scan can't see
    // them before the password is set.
    for (const std::string objects : {"disable", "generate"}) {
        ASSERT_TRUE(folder.Run("qpdf --encrypt '' owner 256 -- --object-streams=" + objects + " plain.pdf whole.pdf"));
        const std::string whole = folder.Read("whole.pdf");
        CDom dom;
        dom.Load(Tools::MakeStream(whole.substr(0, whole.size() - 40)));
        // Loading itself succeeds, and only access to the content is refused until then.
        EXPECT_EQ(Tools::CodeOf([&] { dom.GetDocProps().GetCatalog(); }), Error::DocSecurity);
        // The cast to a reference throws if the security has no passwords, which fails the test at
        // this point.
        auto& settings = dynamic_cast<IPasswordSecurity&>(dom.GetSecurity().GetStandardSecurity());
        ASSERT_TRUE(settings.SetUserPassword(u""));
        const std::vector<IDictionary*> pages = dom.GetDocProps().GetPageList();
        ASSERT_EQ(pages.size(), 1u) << objects;
        EXPECT_NE(Tools::ReadAll(*pages[0]->GetStream("Contents")->GetDecodedData()).find("Hello"), std::string::npos);
        EXPECT_FALSE(dom.CanSaveIncrementally());
    }
}

TEST(Loading, DamageInWhatSaysHowAFileIsProtectedDoesNotMakeItPlain)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", Tools::MakePageFile());
    ASSERT_TRUE(folder.Run("qpdf --encrypt '' owner 256 -- --object-streams=disable plain.pdf whole.pdf"));
    const std::string whole = folder.Read("whole.pdf");
    // "/Perms <" has 8 characters, so adding 9 skips the first digit of the value and damages the
    // second. The other place is the opening of the encryption dictionary, which then no longer
    // starts as one.
    for (const std::size_t place : {whole.find("/Perms <") + 9, whole.find("<< /CF <<")}) {
        std::string file = whole;
        file.at(place) = '?';
        CDom dom;
        dom.Load(Tools::MakeStream(file));
        auto& settings = dynamic_cast<IPasswordSecurity&>(dom.GetSecurity().GetStandardSecurity());
        // Setting the password shows that the document still counts as protected, and the readable
        // content below shows that the right key came out of the damaged data.
        ASSERT_TRUE(settings.SetUserPassword(u"")) << place;
        IDictionary& page = *dom.GetDocProps().GetPageList().at(0);
        EXPECT_NE(Tools::ReadAll(*page.GetStream("Contents")->GetDecodedData()).find("Hello"), std::string::npos);
    }
}

// Old programs see a page without content, new ones find it in an object stream.
TEST(Loading, FilesForOldAndNewProgramsShowWhatOldOnesMiss)
{
    // The object stream holds "4 0 90": object 4 at offset 0, counted from First 4, which is where
    // the 90 begins. The row of the cross-reference stream is 2, 5, 0: a packed object, in stream
    // 5, at index 0.
    std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Rotate 4 0 R>>", "null",
         "<</Type/ObjStm/N 1/First 4/Length 6>>stream\n4 0 90\nendstream",
         "<</Type/XRef/Size 5/Index[4 1]/W[1 1 1]/Length 3>>stream\n\x02\x05" + std::string(1, '\0') + "\nendstream"});
    const auto digits = [](std::size_t offset) {
        const std::string text = std::to_string(offset);
        return std::string(10 - text.size(), '0') + text;
    };
    // The table now calls object 4 free, which lets the entry of the cross-reference stream count.
    // Both texts have 18 characters, so no offset moves.
    file = Replace(file, digits(file.find("4 0 obj")) + " 00000 n", "0000000000 00000 f");
    // The trailer comes after all objects, so the inserted entry leaves the offset it names valid.
    file = Replace(file, "/Root", "/XRefStm " + std::to_string(file.find("6 0 obj")) + "/Root");
    CDom dom;
    dom.Load(Tools::MakeStream(file));
    EXPECT_EQ(dom.GetState(), DomState::Loaded);
    EXPECT_EQ(dom.GetDocProps().GetPageList().at(0)->GetNumber("Rotate", 0), 90);
}

TEST(Loading, FormDataNeedNoCrossReferences)
{
    const std::string file = "%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(a)/V(b)>>]>>>>endobj trailer<</Root 1 0 R>>";
    const auto get_field = [](CDom& dom) {
        return dom.GetCatalog()->GetDictionary("FDF")->GetArray("Fields")->GetDictionary(0);
    };
    CDom dom, again, no_form_data;
    dom.LoadFDF(Tools::MakeStream(file));
    // Form data are read without a table as a matter of course, so unlike a scanned PDF they don't
    // count as changed.
    EXPECT_FALSE(dom.GetSaveOptions().is_modified);
    get_field(dom)->Set("V", dom.GetObjectStorage().MakeString("c"));
    const StreamPtr output = CreateMemoryStream();
    dom.SaveFDF(output);
    EXPECT_TRUE(Tools::ReadAll(*output).starts_with("%FDF-1.2\n"));
    again.LoadFDF(output);
    EXPECT_EQ(get_field(again)->GetString("V")->GetBytes(), "c");
    // A document that wasn't loaded from form data has none to save.
    EXPECT_EQ(Tools::CodeOf([&] { no_form_data.SaveFDF(output); }), Error::InvalidUse);
}

TEST(Loading, ATrailerAloneIsEnough)
{
    // Object 1 has neither a type nor an endobj, its only page is written directly into Kids, and
    // the root is a dictionary within the trailer. The page has to be recognised by where it
    // stands.
    const std::string file = "%PDF-1.4\n1 0 obj<</Kids[<</Parent 1 0 R/MediaBox[0 0 9 9]>>]>>\n2 0 obj null endobj\n"
                             "trailer<</Root<</Pages 1 0 R>>>>";
    CDom dom;
    dom.Load(Tools::MakeStream(file + std::string(256, ' ')));
    EXPECT_EQ(dom.GetDocProps().GetPageList().size(), 1u);
}

TEST(Loading, HostileFilesEndSoon)
{
    const std::string header = "%PDF-1.7\n";
    const std::string filler(300, ' ');
    // In turn: a stream whose length is the stream itself, a million nested arrays, a table that
    // claims 2147483648 rows, and 9999 texts without an end. They would lead to endless recursion,
    // an exhausted stack, a huge allocation or repeated reading to the end of the file. The header
    // has 9 bytes, so startxref 9 does find the table.
    const std::string files[] = {
        header + "1 0 obj<</Length 1 0 R>>stream\nx\nendstream endobj trailer<</Root 1 0 R>>" + filler,
        header + std::string(1'000'000, '['),
        header + "xref\n0 2147483648\ntrailer<<>>startxref 9" + filler,
        header +
            [] {
                std::string text;
                for (int number = 1; number < 10000; ++number)
                    text += std::to_string(number) + " 0 obj (unterminated\n";
                return text;
            }(),
    };
    for (const std::string& file : files) {
        CDom dom;
        EXPECT_EQ(Tools::CodeOf([&] { dom.Load(Tools::MakeStream(file)); }), Error::InvalidFormat)
            << file.substr(0, 80);
    }
}

namespace {

// Repeated bytes shrink to very little, so the files stay small while their content is large.
std::string Pack(const std::string& data)
{
    const StreamPtr packed = CreateMemoryStream();
    Filters::CFlateFilter().Encode(Tools::MakeStream(data), *packed);
    return Tools::ReadAll(*packed);
}

std::string Repeat(std::string_view text, std::size_t count)
{
    std::string all;
    while (count--) all += text;
    return all;
}

/// The file's own cross-references are replaced by a stream: objects 1 to 4 stand as before, number 9 is packed.
std::string AddXRefStream(std::string file, const std::string& entries, const std::string& rows)
{
    // Cuts off the table and what follows it. The pattern includes the line break and the 0 of the
    // first row number, so it doesn't match a startxref followed by its offset.
    file.resize(file.rfind("xref\n0 "));
    // Taken after the cut, since object 8 starts exactly there and startxref must name that place.
    const std::string place = std::to_string(file.size());
    return file + "8 0 obj" + MakeStreamObject("/Type/XRef/Root 1 0 R/Filter/FlateDecode" + entries, Pack(rows)) +
           "endobj startxref " + place;
}

/// The first object stream has `data`, and the page refers to the object in it.
std::string MakePackedFile(const std::string& entries, const std::string& data)
{
    // The catalog refers to object 9, so the packed object is reached from the root.
    const std::string file = Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/X 9 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
         MakeStreamObject("/Type/ObjStm/Filter/FlateDecode" + entries, Pack(data))});
    // Object 0 comes first in the index and gets a row of five zeros, which marks it as free.
    std::string rows(5, '\0');
    for (const char* object : {"1 0 obj", "2 0 obj", "3 0 obj", "4 0 obj"}) {
        const std::size_t place = file.find(object);
        // One row with widths 1, 3 and 1: the type, the offset with its highest byte first, and
        // the generation. Offset 300 gives 1, 0, 1, 44, 0.
        rows += {1, char(place >> 16), char(place >> 8), char(place), 0};
    }
    // The last row belongs to object 9: type 2 for a packed object, stream 4 in three bytes, and
    // index 0 within it.
    return AddXRefStream(file, "/Size 10/W[1 3 1]/Index[0 5 9 1]", rows + std::string("\2\0\0\4\0", 5));
}

std::string MakePageWith(const std::string& entries, const std::string& object, int count)
{
    std::string numbers;
    // Objects 1 to 3 are the catalog, the page tree and the page, so a count of 2 gives "4 0 R 5 0
    // R ".
    for (int index = 0; index < count; ++index) numbers += std::to_string(index + 4) + " 0 R ";
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                        "<</Type/Page/Parent 2 0 R" + entries + "[" + numbers + "]>>"};
    // Fills up with equal copies of the object, one for each reference written above.
    objects.resize(3 + count, object);
    return Tools::MakePDF(objects);
}

} // namespace

// Their cross-references are intact, so that no repair comes before what is asked for.
TEST(Loading, WholeFilesThatHoldMoreThanTheyShouldEndSoon)
{
    constexpr std::uint32_t many = 8'388'607;
    std::string sections = Tools::MakePageFile(), references;
    std::size_t previous = sections.rfind("xref\n0 ");
    // Builds 39,990 sections, each with one row and a Prev that leads to the section before it. A
    // loader that called itself for each of them would need a very deep stack.
    for (int number = 10; number < 40'000; ++number) {
        const std::size_t place = sections.size();
        sections += "xref " + std::to_string(number) + " 1\n0000000009 00000 n\ntrailer<</Root 1 0 R/Prev " +
                    std::to_string(previous) + ">>\n";
        previous = place;
        // The references ask for generation 7 while the rows give 0, so none of them fits its row.
        references += std::to_string(number) + " 7 R ";
    }
    const std::size_t place = sections.size();
    // The trailer names this array as Info, so the references in it can be reached from there.
    sections += "5 0 obj[" + references + "]endobj ";
    const std::size_t last = sections.size();
    sections += "xref 5 1\n" + std::string(10 - std::to_string(place).size(), '0') + std::to_string(place) +
                " 00000 n\ntrailer<</Root 1 0 R/Info 5 0 R/Prev " + std::to_string(previous) + ">>startxref " +
                std::to_string(last);
    // "rows" unpacks to 12 times 8,388,607 rows, about 100 million, of one byte each. In "packed
    // places" the 20 million pairs of 4 characters take 80,000,000 bytes and a space follows, so
    // First 80000001 hits the 1. "keys" repeats the same two keys 300,000 times in one dictionary.
    const std::pair<const char*, std::string> files[] = {
        {"rows", AddXRefStream(Tools::MakePageFile(),
                               "/Size 9/W[1 0 0]/Index[" + Repeat("0 " + std::to_string(many) + " ", 12) + "]",
                               std::string(std::size_t(many) * 12, '\0'))},
        {"sections", sections},
        {"streams without an end", MakePageWith("/Contents", "<</Length 3>>stream\n" + std::string(300, ' '), 9000)},
        {"strings without an end", MakePageWith("/Annots", "<</Subtype/Square/Contents(" + std::string(99, 'x'), 9000)},
        {"packed places", MakePackedFile("/N 20000000/First 80000001", "9 0 " + Repeat("7 0 ", 19'999'999) + " 1")},
        {"packed objects", MakePackedFile("/N 1/First 4", "9 0 [" + Repeat("0 ", 40'000'000) + "]")},
        {"keys", MakePageWith("/X<<" + Repeat("/A 1/B 1", 300'000) + ">>/Y", "null", 1)},
    };
    for (const auto& [name, file] : files) {
        // Measures processor time, so waiting for other processes doesn't count against the limit.
        const std::clock_t start = std::clock();
        CDom dom;
        dom.Load(Tools::MakeStream(file));
        EXPECT_EQ(dom.GetDocProps().GetPageList().size(), 1u) << name;
        const StreamPtr output = CreateMemoryStream();
        dom.Save(output, false);
        // Keeps the save from writing out what the file only claims or repeats: a file of 1 MB may
        // grow to 20 MB at most.
        EXPECT_LT(output->GetSize(), 10 * file.size() + 10'000'000) << name;
        // A second or less each, as long as nothing is read again and again.
        EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 10) << name;
    }
}
