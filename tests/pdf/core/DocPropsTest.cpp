/*
 * Checks the properties of a document: version, identifiers, viewer preferences, metadata, info
 * texts, permissions, archive level and automatic text. Nearly every test opens a tiny one-page
 * file whose catalog it extends with its own entries, sets values through the properties, and then
 * looks either at the getters or at the raw catalog. One test saves the file and lets command line
 * programs read it, so that the writing is not judged by the code that did it. Several tests also
 * require that an entry goes away entirely when its value is cleared.
 */
#include "pdf/core/DocProps.h"

#include "base/Unicode.h"
#include "pdf/PDFFiles.h"
#include "pdf/core/Dom.h"
#include "pdf/core/document/Metadata.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/signatures/Signatures.h"

using namespace QV;
using namespace QV::PDF;

namespace {

// The dom must stay declared before the properties: members are set up in this order, and the
// reference comes from a call that already loads into the dom.
struct SOpened {
    // The catalog text goes inside the catalog's dictionary and the trailer text behind /Root.
    // Object 4 is a small metadata stream that counts only when a test adds "/Metadata 4 0 R".
    explicit SOpened(const std::string& catalog, const std::string& trailer = {})
        : properties(Load({"<</Type/Catalog/Pages 2 0 R" + catalog + ">>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>",
                           "<</Type/Metadata/Subtype/XML/Filter/ASCIIHexDecode/Length 7>>stream\n3C612F3E\nendstream"},
                          trailer))
    {}
    CDocProps& Load(const std::vector<std::string>& objects, const std::string& trailer)
    {
        dom.Load(Tools::MakeStream(Tools::MakePDF(objects, "/Root 1 0 R" + trailer)));
        return dom.GetDocProps();
    }
    std::string Save(const std::string& name)
    {
        // The file goes through memory into the temporary folder, where the programs started by
        // Run find it under its plain name.
        const StreamPtr output = CreateMemoryStream();
        dom.Save(output, true);
        return folder.Write(name, Tools::ReadAll(*output));
    }
    CDom dom;
    CDocProps& properties;
    Tools::CTempFolder folder;
};

} // namespace

TEST(DocProps, VersionAndIdentifiers)
{
    SOpened file("", "/ID[<AB01>]");
    CDocProps& properties = file.properties;
    EXPECT_EQ(properties.GetVersion(), u"1.4");
    // The whole text must match a known version: a trailing space, a missing dot or an empty text
    // is refused just as an unknown number is.
    for (const char16_t* wrong : {u"1.8", u"1.7 ", u"2.1", u"17", u""})
        EXPECT_EQ(Tools::CodeOf([&] { properties.SetVersion(wrong); }), Error::InvalidParam);
    properties.GetSaveOptions().pdfa_level = 0x1B;
    // Setting the version that is already there keeps the archive level. A real change, to 1.6,
    // drops it to 0.
    properties.SetVersion(u"1.4");
    EXPECT_EQ(properties.GetSaveOptions().pdfa_level, 0x1Bu);
    properties.SetVersion(u"1.6");
    EXPECT_EQ(properties.GetSaveOptions().pdfa_level, 0u);
    EXPECT_EQ(properties.GetVersion(), u"1.6");

    EXPECT_EQ(properties.GetFirstID(), u"AB01");
    EXPECT_EQ(properties.GetSecondID(), u"");
    properties.SetSecondID(u"ff00");
    // Small hex digits are accepted and come back as capitals. An odd number of digits, as in ABC,
    // or a letter beyond F is refused.
    EXPECT_EQ(properties.GetSecondID(), u"FF00");
    for (const char16_t* wrong : {u"ABC", u"AG"})
        EXPECT_EQ(Tools::CodeOf([&] { properties.SetFirstID(wrong); }), Error::InvalidParam);
    SOpened without("");
    without.properties.SetSecondID(u"12");
    // The identifier is a pair in the file, so setting the second part where there is none fills
    // the first with the same value.
    EXPECT_EQ(without.properties.GetFirstID(), u"12");

    properties.SetExtension(u"ADBE", {}, 0);
    EXPECT_EQ(properties.GetExtensionLevel(u"ADBE"), 0);
    properties.SetExtension(u"ADBE", u"1.7", 3);
    EXPECT_EQ(properties.GetExtensionBaseVersion(u"ADBE"), u"1.7");
    EXPECT_EQ(properties.GetExtensionLevel(u"ADBE"), 3);
}

TEST(DocProps, ViewerPreferencesKeepTheirNeighbours)
{
    using namespace ViewerPreference;
    // Direction and PrintScaling have no flag in the word that is read and set below, so they are
    // the neighbours that must survive.
    SOpened file("/PageMode/FullScreen/PageLayout/TwoColumnRight/ViewerPreferences<</Direction/R2L/PrintScaling/None"
                 "/NonFullScreenPageMode/UseThumbs/HideToolbar true/CenterWindow true>>");
    CDocProps& properties = file.properties;
    EXPECT_EQ(properties.GetPageLayout(), PageLayout::TwoColumnRight);
    // The bars have positive flags: HideToolbar true shows as a missing toolbar flag, while the
    // menu bar and window controls, which nothing hides, are set. Thumbnails comes from
    // NonFullScreenPageMode, because PageMode itself is taken by FullScreen.
    EXPECT_EQ(properties.GetViewerPreferences(), FullScreen | Thumbnails | MenuBar | WindowControls | CenterWindow);
    properties.SetViewerPreferences(Default);
    EXPECT_EQ(properties.GetViewerPreferences(), Default);
    const IDictionary* preferences = file.dom.GetCatalog()->GetDictionary("ViewerPreferences");
    ASSERT_TRUE(preferences);
    // Of five entries the three that the flags stand for are gone, and the two neighbours remain.
    EXPECT_EQ(preferences->GetCount(), 2u);
    EXPECT_FALSE(file.dom.GetCatalog()->Get("PageMode"));

    // The words are set one after another on the same file, so each must also clear what the one
    // before it wrote. The last needs two entries at once, one for the full screen and one for the
    // panel.
    for (const std::uint32_t word : {Default | Outlines, Layers | DocumentTitle, Default | FullScreen | Attachments}) {
        properties.SetViewerPreferences(word);
        EXPECT_EQ(properties.GetViewerPreferences(), word);
    }
    properties.SetPageLayout(PageLayout::None);
    EXPECT_FALSE(file.dom.GetCatalog()->Get("PageLayout"));

    SOpened plain("");
    plain.properties.SetViewerPreferences(Default | FitWindow);
    plain.properties.SetViewerPreferences(Default);
    // Without neighbours the dictionary that FitWindow needed is removed again, not left empty.
    EXPECT_FALSE(plain.dom.GetCatalog()->Get("ViewerPreferences"));
}

TEST(DocProps, OtherProgramsReadWhatIsSet)
{
    SOpened file("/Metadata 4 0 R");
    CDocProps& properties = file.properties;
    EXPECT_EQ(properties.GetMetadata(), u"<a/>");
    properties.SetMetadata(u"<müsli/>");
    properties.SetInfoText(u"Title", u"Größe");
    properties.SetInfoText(u"Author", u"山田");
    properties.SetBaseURI(u"http://example.org/");
    properties.GetPieceInfo(u"Test", true)->SetText(u"Key", u"Value", false);
    // Asking with false must return null and must not add an entry for the name.
    EXPECT_EQ(properties.GetPieceInfo(u"Other", false), nullptr);
    file.Save("out.pdf");

    // These checks need pdfinfo and qpdf on the machine. The output is printed on failure because
    // it is all that tells why a program refused the file.
    ASSERT_TRUE(file.folder.Run("pdfinfo -meta out.pdf")) << file.folder.output;
    EXPECT_EQ(file.folder.output, "<müsli/>\n");
    ASSERT_TRUE(file.folder.Run("pdfinfo out.pdf")) << file.folder.output;
    // The test sets no ModDate, so the date must have been written along with the other changes.
    for (const char* line : {"Title:           Größe", "Author:          山田", "ModDate:"})
        EXPECT_NE(file.folder.output.find(line), std::string::npos) << file.folder.output;
    // The second command runs only if the check passes, and its output is then searched for the
    // values that pdfinfo does not print.
    ASSERT_TRUE(file.folder.Run("qpdf --check out.pdf && qpdf --json out.pdf")) << file.folder.output;
    for (const char* part : {"u:Value", "u:http://example.org/"})
        EXPECT_NE(file.folder.output.find(part), std::string::npos) << part;

    // Empty braces mean no value, which removes the entry. For the base URI the dictionary around
    // it goes as well, since nothing else is in it.
    properties.SetMetadata({});
    properties.SetBaseURI({});
    properties.SetInfoText(u"Title", {});
    EXPECT_FALSE(properties.GetMetadata());
    EXPECT_FALSE(file.dom.GetCatalog()->Get("URI"));
    EXPECT_FALSE(properties.GetInfoText(u"Title"));
}

TEST(DocProps, FormsInXML)
{
    // NeedsRendering alone counts for nothing. An XFA entry gives 1, and both together give 2.
    EXPECT_EQ(SOpened("/AcroForm<</Fields[]>>/NeedsRendering true").properties.GetXFAState(), 0u);
    EXPECT_EQ(SOpened("/AcroForm<</XFA[]>>").properties.GetXFAState(), 1u);
    EXPECT_EQ(SOpened("/AcroForm<</XFA[]>>/NeedsRendering true").properties.GetXFAState(), 2u);
}

TEST(DocProps, PermissionsAreSignatures)
{
    SOpened file("");
    CDocProps& properties = file.properties;
    EXPECT_EQ(properties.GetPermission(u"DocMDP"), nullptr);
    const ISmartPtr<ISignature> made = properties.CreatePermission(u"DocMDP");
    EXPECT_EQ(made->GetStatus(), SignatureStatus::New);
    EXPECT_EQ(properties.GetPermission(u"DocMDP"), made);
    // One signature may stand under two names. Clearing the first name must not touch the second.
    properties.SetPermission(u"UR3", made);
    properties.SetPermission(u"DocMDP", nullptr);
    EXPECT_EQ(properties.GetPermission(u"DocMDP"), nullptr);
    EXPECT_EQ(properties.GetPermission(u"UR3"), made);
    EXPECT_EQ(Tools::CodeOf([&] { properties.CreatePermission(u""); }), Error::InvalidParam);
}

namespace {

// The smallest collection that the holder can keep. It counts as empty exactly when its dictionary
// has no entries, so the test steers the holder by adding and removing keys.
class CTestCollection final : public CDocObjectT<IRefObject>, public ICatalogCollection {
public:
    explicit CTestCollection(IDictionary* dictionary) : CDocObjectT(dictionary) {}
    bool IsEmpty() const override { return GetObject().GetCount() == 0; }
};

} // namespace

TEST(DocProps, CollectionsGetTheirPlaceWhenTheyHaveSomething)
{
    SOpened file("");
    IDictionary& catalog = file.properties.GetCatalog();
    CCollectionHolder holder("Test", "Names");
    const auto collection = holder.Get<CTestCollection>(catalog);
    // An empty collection leaves no trace: no "Names" dictionary is made, and the document does
    // not count as changed merely because somebody asked for the collection.
    holder.WriteBack(catalog);
    EXPECT_FALSE(catalog.Get("Names"));
    EXPECT_FALSE(file.dom.GetSaveOptions().is_modified);

    collection->GetObject().Set("First", file.dom.GetObjectStorage().MakeNumber(1));
    // The change counts although the catalog does not lead to this dictionary yet; it does so only
    // after the next WriteBack.
    EXPECT_TRUE(file.dom.GetSaveOptions().is_modified);
    holder.WriteBack(catalog);
    ASSERT_TRUE(catalog.GetDictionary("Names"));
    // The addresses are compared, because the catalog must hold the collection's own dictionary.
    // Later edits to a mere copy would be lost.
    EXPECT_EQ(catalog.GetDictionary("Names")->GetDictionary("Test"), &collection->GetObject());

    collection->GetObject().Remove("First");
    holder.WriteBack(catalog);
    // Only the entry goes and "Names" stays. The holder keeps the collection meanwhile, so the
    // next key brings it back into its place.
    EXPECT_FALSE(catalog.GetDictionary("Names")->Get("Test"));
    collection->GetObject().Set("Again", file.dom.GetObjectStorage().MakeNumber(1));
    holder.WriteBack(catalog);
    EXPECT_TRUE(catalog.GetDictionary("Names")->Get("Test"));
}

TEST(DocProps, MetadataInEveryEncoding)
{
    // Writes each character as size bytes in the wanted order. With size 2, ü (0xFC) becomes 00 FC
    // when big-endian and FC 00 otherwise. Surrogate pairs are not made, so the text must stay
    // below 0x10000.
    const auto encode = [](std::u32string_view text, int size, bool is_big_endian) {
        std::string bytes;
        for (const char32_t character : text)
            for (int i = 0; i < size; ++i) bytes += char(character >> 8 * (is_big_endian ? size - 1 - i : i));
        return bytes;
    };
    // The prefixes are unusual on purpose of the check: the namespace addresses must decide, not
    // the names in front of the colon. The ü shows whether characters beyond ASCII survive.
    const std::u32string text = U"<x:xmpmeta xmlns:x='adobe:ns:meta/'><r:RDF "
                                U"xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><r:Description "
                                U"xmlns:p='http://www.aiim.org/pdfa/ns/id/' p:part='2' p:amd='ü'/></r:RDF></x:xmpmeta>";
    for (const int size : {2, 4}) {
        for (const bool is_big_endian : {false, true}) {
            // The mark is encoded like the rest, so it has the same width and byte order. The text
            // read back must not contain it, and without it the encoding has to be recognised from
            // the text itself.
            for (const std::u32string mark : {U"", U"\uFEFF"}) {
                SOpened file("/Metadata 4 0 R");
                const std::string packet = encode(mark + text, size, is_big_endian);
                SetMetadataStream(*file.dom.GetCatalog(), Tools::MakeStream(packet));
                EXPECT_EQ(file.properties.GetMetadata(), std::u16string(text.begin(), text.end())) << size;
                // Part 2 without a conformance counts as level B.
                EXPECT_EQ(file.properties.GetSaveOptions().pdfa_level, 0x2Bu) << size;
            }
        }
    }
}

TEST(DocProps, PagesKeepMetadataThatTheyShareWithTheDocument)
{
    SOpened file("/Metadata 4 0 R");
    IDictionary& page = *file.properties.GetPageList().front();
    // The page points to the same stream object as the catalog, not to an equal one.
    page.Set("Metadata", page.GetFactory().MakeReference(file.properties.GetCatalog().GetStream("Metadata")));
    file.properties.UpdateMetadata();
    // Updating must give the document a new stream. Written into the shared one, the document's
    // new metadata would show up as the page's too.
    EXPECT_EQ(Tools::ReadAll(*GetMetadataStream(page)), "<a/>");
    EXPECT_NE(file.properties.GetMetadata(), u"<a/>");
}

TEST(DocProps, MetadataClaimArchiveLevels)
{
    // The Description tag is left open, so that a case can go on with attributes or close it and
    // put elements inside.
    const std::string start = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                              "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                              "xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/'";
    const std::string end = "</rdf:Description></rdf:RDF></x:xmpmeta>";
    // The upper hex digit is the part and the lower one the conformance: part 3 with U gives 0x3C,
    // and part 1 without a conformance gives 0x1B. Part 4 gives 0, and so does the last case,
    // whose tag never ends.
    const std::pair<std::string, std::uint32_t> cases[] = {
        {start + " pdfaid:part='2' pdfaid:conformance='B'>" + end, 0x2B},
        {start + "><pdfaid:part>3</pdfaid:part><pdfaid:conformance>U</pdfaid:conformance>" + end, 0x3C},
        {start + "><pdfaid:part>1</pdfaid:part>" + end, 0x1B},
        {start + "><pdfaid:part>4</pdfaid:part>" + end, 0},
        // Tells of the schema, and claims nothing.
        {start + "><ns>http://www.aiim.org/pdfa/ns/id/</ns><name>part</name>" + end, 0},
        {start, 0},
    };
    for (const auto& [packet, level] : cases) {
        SOpened file("/Metadata 4 0 R");
        file.properties.SetMetadata(FromUtf8(packet));
        // A level that is already decided would be returned as it is. Undecided makes the
        // properties work it out from the packet just set.
        file.dom.GetSaveOptions().pdfa_level = PDFALevelUndecided;
        EXPECT_EQ(file.properties.GetSaveOptions().pdfa_level, level) << packet;
    }
}

namespace {

// One text serves as pattern and result, so expanding overwrites the pattern. Each case therefore
// needs an object of its own.
struct SPattern final : QV::Content::IAutoTextMacro {
    SPattern(std::uint32_t page, std::u16string text) : page(page), text(std::move(text)) {}
    std::uint32_t GetPageIndex() const override { return page; }
    std::u16string GetPattern() const override { return text; }
    void SetResult(std::u16string_view value) override { text = value; }
    std::uint32_t page;
    std::u16string text;
};

} // namespace

TEST(DocProps, AutoTextNamesPageAndDocument)
{
    // Labels start at iv in small Roman numerals, so the label of the first page differs from its
    // number.
    SOpened file("/PageLabels<</Nums[0<</S/r/St 4>>]>>");
    // What stands in the title is not looked at again.
    file.properties.SetInfoText(u"Title", u"\xE001");
    // For page 0 the codes E001, E003 and E002 give number, page count and label: 1/1 (iv). A page
    // the document lacks, or none, gives 0. E004 gives the title, while E005 and E006 have no
    // value here and become a space. The unknown E00A becomes a question mark and makes the result
    // false, as does a text without codes.
    const struct {
        std::uint32_t page;
        const char16_t* pattern;
        const char16_t* text;
        bool is_known;
    } cases[] = {
        {0, u"plain", u"plain", false},
        {0, u"\xE001/\xE003 (\xE002)", u"1/1 (iv)", true},
        {5, u"\xE001\xE002", u"00", true},
        {SPattern::NoPage, u"\xE001", u"0", true},
        {0, u"\xE004\xE005|\xE006", u"\xE001 | ", true},
        {0, u"\xE001\xE00A", u"1?", false},
    };
    for (const auto& [page, pattern, text, is_known] : cases) {
        SPattern made(page, pattern);
        EXPECT_EQ(file.properties.ExpandAutoText(made), is_known);
        EXPECT_EQ(made.text, text);
    }
}
