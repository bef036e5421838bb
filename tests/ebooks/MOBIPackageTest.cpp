/*
 * Builds books of the MOBI family record by record, imports them and checks pages, links, outline,
 * search, thumbnails and exports. The fixture joins the records into a file and opens it with a
 * new package; its import also resolves the links, so they are settled before a further import
 * adds pages. Newer books are put together from frames, fragments and index records, while older
 * ones and plain texts need little more than a header and one text record.
 */
#include "ebooks/MOBIPackage.h"

#include "codecs/packages/ZipArchive.h"
#include "ebooks/BookTools.h"
#include "ebooks/MobiFile.h"

using namespace QV;
using namespace Tools;
using namespace Tools::Mobi;

namespace {

class MOBI : public BookTest {
protected:
    PALM::BookFormat Open(const std::vector<std::string>& records, const std::string& type = "BOOKMOBI")
    {
        book = CApp::Instance().GetFactory().CreateMOBIPackage();
        book->Open(MakeStream(MakeFile(records, type)));
        return book->GetFormat();
    }
    std::uint32_t Import(std::uint32_t options = 0)
    {
        const std::uint32_t count = book->Import(document.Get(), 0, options);
        document->ResolveLinks();
        return count;
    }

    ISmartPtr<PALM::IPackage> book;
};

/// Each part consists of fragments. The contents lead to the fragment and the place in it.
std::vector<std::string> MakeKf8(const std::vector<std::vector<std::string>>& parts,
                                 const std::vector<std::pair<std::uint32_t, std::uint32_t>>& contents,
                                 const std::string& sheet)
{
    // The link in the head names flow 1, which is the style sheet.
    const std::string frame = "<html><head><link rel='stylesheet' href='kindle:flow:0001?mime=text/css'/></head><body>"
                              "</body></html>";
    // Fragments belong just before the closing body tag, at byte 87 of the 101 bytes of the frame.
    const auto inside = std::uint32_t(frame.find("</body>"));
    std::string text;
    std::vector<EntryValues> frames, fragments, items;
    for (const std::vector<std::string>& part : parts) {
        const auto start = std::uint32_t(text.size()), count = std::uint32_t(part.size());
        // The entry must be added before the fragments, which refer to their frame by its index.
        // It holds the number of fragments, then start and length of the frame.
        frames.push_back({"S", {{1, {count}}, {6, {start, std::uint32_t(frame.size())}}}});
        text += frame;
        std::uint32_t place = start + inside;
        for (const std::string& fragment : part) {
            const auto length = std::uint32_t(fragment.size());
            // The label is the place in the text at which the fragment is to be inserted.
            // Fragments of 10 and 5 bytes in the first part get 87 and 97; the next part starts at
            // 101 + 15 = 116, and its first fragment gets 203.
            fragments.push_back({std::to_string(place), {{3, {std::uint32_t(frames.size() - 1)}}, {6, {0, length}}}});
            place += length;
            text += fragment;
        }
    }
    std::string labels;
    for (const auto& [fragment, offset] : contents) {
        // The offset of the label is taken before the label is appended, so the entries point to
        // 0, 2, 4 and so on, at "A", "B", "C".
        items.push_back({"", {{3, {std::uint32_t(labels.size())}}, {6, {fragment, offset}}}});
        labels += Varint(1) + char('A' + items.size() - 1);
    }
    const std::uint32_t end = std::uint32_t(text.size()), all = end + std::uint32_t(sheet.size());
    // The numbers in the header must match the order below: text 1, flow table 2, frames 3 and 4,
    // fragments 5 and 6, contents 7 to 9, picture 10. Without contents the label record is empty
    // but still there, so the picture keeps its number.
    std::vector<std::string> records{
        MakeHeader(
            {.version = 8, .resources = 10, .fragments = 5, .frames = 3, .contents = 7, .flows = 2, .flow_count = 2},
            {{100, "Ada"}, {503, "Title"}}),
        text + sheet,
        "FDST" + Number(12, 4) + Number(2, 4) + Number(0, 4) + Number(end, 4) + Number(end, 4) + Number(all, 4)};
    for (const auto& index :
         {MakeIndex({1, 6}, frames), MakeIndex({3, 6}, fragments), MakeIndex({3, 6}, items, {labels})})
        records.insert(records.end(), index.begin(), index.end());
    records.push_back(MakePicture());
    return records;
}

} // namespace

TEST_F(MOBI, LinksAndContentsLeadToTheirPlaces)
{
    ASSERT_EQ(Open(MakeKf8({{"<em>gone</em>one <a href='kindle:pos:fid:0002:off:0000000000'>a</a>",
                             "<p aid='1'>two</p><a href='#3'>b</a><img src='kindle:embed:0001?mime=image/bmp'/>"
                             "<p id='3'>note</p>"},
                            {"<p aid='2'>three</p>", "<p aid='3'>four <a href='kindle:pos:fid:0001:off:0000000000'>c"
                                                     "</a></p>"}},
                           {{0, 0}, {3, 0}}, "em {display: none}")),
              PALM::BookFormat::Mobi);
    EXPECT_EQ(Import(), 2u);
    // "gone" is missing because the style sheet hides it, which shows that flow 1 is applied.
    EXPECT_EQ(GetPages(), "one a\ntwo\nb\nnote|three\nfour c");
    // Fragments are counted through the whole book: number 2 opens the second part, number 1 lies
    // in the first.
    EXPECT_EQ(GetLinks(), "0>1 0>0 1>0 ");
    EXPECT_EQ(GetOutline(), "A0 B1");
    EXPECT_EQ(GetProperty(u"Author") + GetProperty(u"Title"), "AdaTitle");

    // Behind another book, and after an import that the host has stopped.
    CPageLimit limit(3);
    document->SetLoader(&limit);
    EXPECT_EQ(Import(), 1u);
    document->SetLoader(nullptr);
    EXPECT_EQ(Import(), 2u);
    // Page 2 comes from the stopped import. Its link to the part that was never reached ends
    // outside, while pages 3 and 4 link to each other.
    EXPECT_EQ(GetLinks(), "0>1 0>0 1>0 2>out 2>2 3>4 3>3 4>3 ");

    EXPECT_TRUE(book->ContainsText(u"four", 0));
    EXPECT_FALSE(book->ContainsText(u"five", 0));
    EXPECT_EQ(book->CreateThumbnail(true, 100)->GetHeight(), 100u);
    // The book names no cover, so there is nothing to return unless a picture may be made in its
    // place.
    EXPECT_FALSE(book->CreateThumbnail(false, 0));

    ZIP::Archive files;
    files.Read(book->Export(PALM::ExportMode::Parts));
    std::string names;
    // The comma appends the name first and then returns true, which lets the listing go on.
    files.EnumEntries([&](const std::string& name) { return names += name + " ", true; });
    EXPECT_EQ(names, "00000.css 00000.html 00001.bmp 00001.css 00001.html ");
    EXPECT_FALSE(book->Export(PALM::ExportMode::Sources));
}

TEST_F(MOBI, PagesMayNameTheEncodingOfTheirSource)
{
    // The header says UTF-8, and that has to win over the charset in the page.
    Open(MakeKf8({{"<meta charset='iso-8859-1'><p>Füße"}}, {}, ""));
    Import();
    EXPECT_EQ(GetPages(), "Füße");
    EXPECT_TRUE(book->ContainsText(u"F\u00FC\u00DFe", 0));
}

TEST_F(MOBI, OldBooksAreOneText)
{
    Open({MakeHeader({.resources = 2}, {{201, Number(0, 4)}}), "<p>one<p><img recindex='00001'>two", MakePicture()});
    // Asking for KF8 does no harm to a book that has none. The first of the two pages is the
    // cover.
    EXPECT_EQ(Import(PALM::ImportOption::Kf8), 2u);
    EXPECT_EQ(GetPages(), "|one\ntwo");
    EXPECT_EQ(book->CreateThumbnail(false, 0)->GetWidth(), 1u);
    EXPECT_THROW(book->GetTextStream(), CException);
}

TEST_F(MOBI, EachBreakBeginsAPage)
{
    std::string text, pages = "0";
    for (int chapter = 0; chapter < 600; ++chapter) text += "<p>" + std::to_string(chapter) + "</p><mbp:pagebreak/>";
    // The last break has no end and still splits the page. That makes 602 pages: 600 chapters,
    // "bold" and "end".
    Open({MakeHeader({.resources = 2}), text + "<p><b>bold</b><mbp:pagebreak>end"});
    Import(PALM::ImportOption::Kf8);
    for (int chapter = 1; chapter < 600; ++chapter) pages += "|" + std::to_string(chapter);
    EXPECT_EQ(GetPages(), pages + "|bold|end");
}

TEST_F(MOBI, BooksWithoutTextAreEmpty)
{
    // The header promises a flow table in record 1, but that record is none. The calls below then
    // come back empty and do not throw.
    Open({MakeHeader({.version = 8, .flows = 1, .flow_count = 2}), "no flows"});
    EXPECT_EQ(Import(), 0u);
    EXPECT_FALSE(book->ContainsText(u"flows", 0));
    EXPECT_FALSE(book->CreateThumbnail(true, 100));
    EXPECT_FALSE(book->Export(PALM::ExportMode::Parts));
}

TEST_F(MOBI, PlainTextsKeepTheirLines)
{
    // The first 16 bytes are what stands before the MOBI mark, the whole header of a plain text.
    const std::string header = MakeHeader({}).substr(0, 16);
    Open({header, "a\x92\nb < c"}, "TEXtREAd");
    Import();
    EXPECT_EQ(GetPages(), "a’\nb < c");
    // The stream has the bytes as stored, while the page shows 0x92 as the quotation mark of
    // windows-1252.
    EXPECT_EQ(ReadAll(*book->GetTextStream()), "a\x92\nb < c");
    EXPECT_THROW(book->Export(PALM::ExportMode::Parts), CException);

    document->Reset();
    // The same type of file, but its text is HTML: the line break in the source is now a mere
    // space.
    Open({header, "<html><body>a<br>b\nc"}, "TEXtREAd");
    Import();
    EXPECT_EQ(GetPages(), "a\nb c");
    EXPECT_EQ(Open({"no book"}), PALM::BookFormat::None);
    EXPECT_THROW(Import(), CException);
}
