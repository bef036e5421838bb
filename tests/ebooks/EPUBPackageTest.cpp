/*
 * Builds small EPUB books in memory, imports them and compares the resulting document with short
 * strings for its pages, links and outline. A map from entry name to content stands for the book:
 * a test changes a few entries, the fixture zips the map into a stream and opens a new package on
 * it. Links are settled in a separate step after the import. The document keeps its pages between
 * imports, so a test that imports again either resets it or counts on the pages already there.
 */
#include "ebooks/EPUBPackage.h"

#include "codecs/packages/ZipArchive.h"
#include "ebooks/BookTools.h"

using namespace QV;
using namespace Tools;

namespace {

using Files = std::map<std::string, std::string>;

// The body goes in as it is, so it has to bring its own markup and escapes.
std::string Page(const char* body)
{
    std::string page = "<?xml version='1.0'?><html xmlns='http://www.w3.org/1999/xhtml'><head><title/></head><body>";
    return page.append(body).append("</body></html>");
}

/// Two chapters, notes that only a link leads to, and a cover that the first chapter shows, too.
Files MakeBook()
{
    // Manifest and links spell the first chapter with percent escapes, while the archive holds the
    // decoded name. The spine names two.xhtml twice, once with a fragment, and also an id that the
    // manifest lacks. The manifest lists big.bmp, but the archive has no such entry.
    return {
        {"mimetype", "application/epub+zip\n"},
        {"META-INF/container.xml",
         "<c:container xmlns:c='urn:oasis:names:tc:opendocument:xmlns:container'><c:rootfiles><c:rootfile "
         "full-path='OEBPS/book.opf' media-type='application/oebps-package+xml'/></c:rootfiles></c:container>"},
        {"OEBPS/book.opf",
         "<opf:package xmlns:opf='http://www.idpf.org/2007/opf' xmlns:dc='dc'><opf:metadata><dc:title>Old</dc:title>"
         "<dc:title>New</dc:title><dc:creator>A</dc:creator><dc:creator>B</dc:creator><dc:date/><dc:date>2001</dc:date>"
         "<opf:meta name='cover' content='img'/></opf:metadata><opf:manifest>"
         "<opf:item id='one' href='text/%C3%9Cber%20uns.xhtml'/><opf:item id='two' href='text/two.xhtml'/>"
         "<opf:item id='again' href='text/two.xhtml#end'/><opf:item id='notes' href='text/notes.xhtml'/>"
         "<opf:item id='unread' href='unread.xhtml'/><opf:item id='big' href='big.bmp'/>"
         "<opf:item id='img' href='c.bmp'/><opf:item id='nav' href='nav.xhtml' properties='scripted nav'/>"
         "<opf:item id='ncx' href='toc.ncx'/></opf:manifest><opf:spine toc='ncx'><opf:itemref idref='one'/>"
         "<opf:itemref idref='two'/><opf:itemref idref='again'/><opf:itemref idref='notes' linear='no'/>"
         "<opf:itemref idref='missing'/></opf:spine><opf:guide><opf:reference title='Start' "
         "href='text/two.xhtml'/></opf:guide></opf:package>"},
        {"OEBPS/toc.ncx",
         "<ncx xmlns='http://www.daisy.org/z3986/2005/ncx/'><navMap><navPoint><navLabel><text>One</text></navLabel>"
         "<content src='text/%C3%9Cber%20uns.xhtml'/><navPoint><navLabel><text>Gone</text></navLabel><content "
         "src='unread.xhtml'/><navPoint><navLabel><text>End</text></navLabel><content src='text/two.xhtml#end'/>"
         "</navPoint></navPoint></navPoint></navMap></ncx>"},
        {"OEBPS/nav.xhtml", Page("<nav epub:type='x toc'><h1>No</h1><ol><li><a href='text/two.xhtml'>T<i>wo</i></a>"
                                 "<ol><li><span>x</span><ol><li><a href='text/notes.xhtml'>N</a></li></ol></li></ol>"
                                 "</li></ol></nav>")},
        {"OEBPS/text/Über uns.xhtml",
         Page("<p>First <img src='../c.bmp'/><a href='two.xhtml#end'>to</a> <a href='notes.xhtml#1'>note</a></p>")},
        {"OEBPS/text/two.xhtml",
         Page("<p>Second</p><p id='end'>End</p><a href='%C3%9Cber%20uns.xhtml'>up</a><a href='http://a/'>w</a>")},
        {"OEBPS/text/notes.xhtml", Page("<p id='1'>Notes</p><a href='../unread.xhtml'>more</a>")},
        {"OEBPS/unread.xhtml", Page("Unread")},
        {"OEBPS/c.bmp", MakePicture()}};
}

class EPUB : public BookTest {
protected:
    OCF::OpenState Open(const Files& files)
    {
        ZIP::Archive archive;
        // The map is sorted by name, so mimetype is added last, after META-INF and OEBPS.
        for (const auto& [name, data] : files) archive.GetEntry(name, true).SetData(MakeStream(data), true);
        StreamPtr stream;
        archive.Save(stream);
        book = CApp::Instance().GetFactory().CreateEPUBPackage();
        book->Open(stream);
        return book->GetOpenState();
    }
    std::uint32_t Import(const Files& files)
    {
        // The state is not looked at here; a book that stays closed makes the import below throw.
        Open(files);
        const std::uint32_t count = book->Import(document.Get(), XHTML::ImportFlag::IdTargets);
        document->ResolveLinks();
        return count;
    }

    ISmartPtr<OCF::IPackage> book;
};

// A bar parts the pages and a line break the paragraphs. "upw" is two neighbouring links, "up" and
// "w".
const std::string Words = "First to note|Second\nEnd\nupw|Notes\nmore";

} // namespace

TEST_F(EPUB, BooksAreReadInTheirOrderAndWithWhatTheyLinkTo)
{
    // Five spine entries give three pages: the second naming of two.xhtml and the unknown id add
    // none.
    EXPECT_EQ(Import(MakeBook()), 3u);
    EXPECT_EQ(GetPages(), Words);
    // 2>out is the link to unread.xhtml, which is in the manifest but not in the spine.
    EXPECT_EQ(GetLinks(), "0>1 0>2 1>0 1>out 2>out ");
    // "Gone" leads to a file without a page and is dropped, so its child "End" moves up to "One".
    EXPECT_EQ(GetOutline(), "One0(End1)");
    // The last of two titles wins, the authors are joined, and the empty date gives way to 2001.
    EXPECT_EQ(GetProperty(u"Title") + GetProperty(u"Author") + GetProperty(u"CDate"), "NewA, B2001");
    EXPECT_EQ(book->GetAuthor(), u"A, B");
}

TEST_F(EPUB, LinksLeadToPicturesToo)
{
    Files files = MakeBook();
    files["OEBPS/text/two.xhtml"] = Page("<a href='../big.bmp'>big</a>");
    files["OEBPS/big.bmp"] = MakePicture();
    EXPECT_EQ(Import(files), 4u);
    // The picture becomes page 3, behind the notes. The new second chapter has no id "end", yet
    // 0>1 still leads to its page.
    EXPECT_EQ(GetLinks(), "0>1 0>2 1>3 2>out ");
}

TEST_F(EPUB, NamesMayHoldQuestionMarks)
{
    Files files = MakeBook();
    // The manifest item is the only mention of this path, 16 characters long. The spine goes by id
    // and still finds it.
    std::string& package = files["OEBPS/book.opf"];
    package.replace(package.find("text/notes.xhtml"), 16, "text/why%3F.xhtml");
    files["OEBPS/text/two.xhtml"] = Page("<a href='why%3F.xhtml'>why</a>");
    // %3F has to become part of the name here, not the start of a query.
    files["OEBPS/text/why?.xhtml"] = Page("Because");
    EXPECT_EQ(Import(files), 3u);
    EXPECT_NE(GetLinks().find("1>2"), std::string::npos) << GetLinks();
}

TEST_F(EPUB, OnlyWhatIsDamagedIsMissing)
{
    struct Case {
        const char* file;
        const char* data;
        std::string pages, outline;
    };
    const std::string notes = "|Notes\nmore", second = "Second\nEnd\nupw";
    // Null data removes the file. Without the first chapter an empty page keeps its place, so
    // two.xhtml stays page 1, but the notes are gone because only that chapter links to them. An
    // empty or broken NCX makes way for nav.xhtml, where the entry without a link is dropped and
    // "N" moves up to "Two". A space before the XML declaration and a bare ampersand do no harm.
    const Case cases[] = {
        {"mimetype", nullptr, Words, "One0(End1)"},
        {"OEBPS/c.bmp", "no picture", Words, "One0(End1)"},
        {"OEBPS/text/Über uns.xhtml", nullptr, "|" + second, "End1"},
        {"OEBPS/toc.ncx", "<ncx xmlns='http://www.daisy.org/z3986/2005/ncx/'/>", Words, "Two1(N2)"},
        {"OEBPS/toc.ncx", "<ncx", Words, "Two1(N2)"},
        {"OEBPS/toc.ncx",
         " <?xml version='1.0'?><ncx xmlns='http://www.daisy.org/z3986/2005/ncx/'><navMap><navPoint><navLabel><text>R&D"
         "</text></navLabel><content src='text/two.xhtml'/></navPoint></navMap></ncx>",
         Words, "R&D1"},
    };
    for (const Case& damage : cases) {
        SCOPED_TRACE(damage.file);
        // Pages of the case before would otherwise come first and shift the numbers.
        document->Reset();
        Files files = MakeBook();
        if (damage.data)
            files[damage.file] = damage.data;
        else
            files.erase(damage.file);
        Import(files);
        EXPECT_EQ(GetPages(), damage.pages);
        EXPECT_EQ(GetOutline(), damage.outline);
    }
    document->Reset();
    Files files = MakeBook();
    // With neither NCX nor nav.xhtml, the guide of the package is the last source for an outline.
    files.erase("OEBPS/toc.ncx");
    files.erase("OEBPS/nav.xhtml");
    Import(files);
    EXPECT_EQ(GetOutline(), "Start1");
}

TEST_F(EPUB, TellsLargeChaptersFromDamagedOnes)
{
    Files files = MakeBook();
    files.erase("OEBPS/text/Über uns.xhtml");
    // 20 MiB of spaces: well-formed, but too much for one chapter.
    files["OEBPS/text/two.xhtml"] = Page(std::string(20 << 20, ' ').c_str());
    Import(files);
    // Only the removed chapter counts as damaged, neither the large one nor the spine's unknown
    // id.
    EXPECT_EQ(book->GetDamagedChapters().size(), 1u);
    // The book names it twice.
    EXPECT_EQ(book->GetLargeChapters(), std::vector<std::u16string>(2, u"two.xhtml"));
}

TEST_F(EPUB, ProtectedBooksStayClosed)
{
    const auto protect = [](const std::string& file) {
        Files files = MakeBook();
        files["META-INF/encryption.xml"] =
            "<encryption><e:EncryptedData xmlns:e='e'><e:CipherData><e:CipherReference URI='" + file +
            "'/></e:CipherData></e:EncryptedData></encryption>";
        return files;
    };
    EXPECT_EQ(Open(protect("OEBPS/text/%C3%9Cber%20uns.xhtml")), OCF::OpenState::Closed);
    EXPECT_THROW(book->Import(document.Get(), 0), CException);
    // An encrypted font does not keep the text from being read, so the book opens.
    EXPECT_EQ(Open(protect("OEBPS/fonts/a.ttf")), OCF::OpenState::Opened);
    // A stream that is no archive throws, whereas a protected book only reports its state.
    EXPECT_THROW(book->Open(MakeStream("")), CException);
}

TEST_F(EPUB, ASecondImportIsWhole)
{
    Open(MakeBook());
    // This limit ends the first import after one page.
    CPageLimit limit(2);
    document->SetLoader(&limit);
    EXPECT_EQ(book->Import(document.Get(), XHTML::ImportFlag::IdTargets), 1u);
    EXPECT_EQ(document->GetLoader(), &limit);
    // The limit lives in this test but the document in the fixture, so the pointer must not stay.
    // The next import also has to run to its end.
    document->SetLoader(nullptr);
    EXPECT_EQ(book->Import(document.Get(), XHTML::ImportFlag::IdTargets), 3u);
    document->ResolveLinks();
    EXPECT_EQ(GetPages(), "First to note|" + Words);
    // Page 0 is left from the stopped import, and its links find their targets among the new
    // pages. The link back to the first chapter leads to the new page 1, not to the old page 0.
    EXPECT_EQ(GetLinks(), "0>2 0>3 1>2 1>3 2>1 2>out 3>out ");
    EXPECT_EQ(GetOutline(), "One1(End2)");
}

TEST_F(EPUB, BooksAreLookedIntoWithoutAnImport)
{
    Open(MakeBook());
    EXPECT_TRUE(book->ContainsText(u"second", 0));
    // The notes are imported as a page, but the search leaves out this chapter, which the spine
    // marks as not linear.
    EXPECT_FALSE(book->ContainsText(u"Notes", 0));
    // The first call gives the cover in its own size, one pixel wide, the second a picture of the
    // height asked for. A height of 20 is refused.
    EXPECT_EQ(book->CreateThumbnail(false, 0)->GetWidth(), 1u);
    EXPECT_EQ(book->CreateThumbnail(true, 100)->GetHeight(), 100u);
    EXPECT_THROW(book->CreateThumbnail(true, 20), CException);
}
