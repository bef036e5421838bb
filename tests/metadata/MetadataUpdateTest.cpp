/*
 * Saves small PDFs that are built in memory and checks what their XMP packet says afterwards,
 * mainly for files that claim to be PDF/A. MakeWholePacket and MakeFile put the input together,
 * and Save loads it, applies an edit, writes the document and hands back its packet. Save also
 * replaces the bytes it was given, so calls with the same string build on each other. Results are
 * searched as text with Holds, so expectations depend on quotes and prefixes as the writer puts
 * them.
 */
#include "base/Unicode.h"
#include "metadata/Document.h"
#include "pdf/PDFFiles.h"
#include "pdf/core/Dom.h"
#include "pdf/core/security/Security.h"

using namespace QV;
using namespace QV::XMP;

namespace {

// The references rely on the order of this list: 1 is the catalog, 4 the packet and 5 the Info
// dictionary. `info` comes without its angle brackets.
std::string MakeFile(const std::string& info, const std::string& packet)
{
    return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>",
                           Tools::MakeStreamObject("/Type/Metadata/Subtype/XML", packet), "<<" + info + ">>"},
                          "/Root 1 0 R/Info 5 0 R");
}

// Attributes stand in single quotes here, so a match with double quotes shows text that was
// written anew.
std::string MakeWholePacket(const std::string& properties)
{
    return "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?><x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
           "xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:xmp='http://ns.adobe.com/xap/1.0/' "
           "xmlns:xmpMM='http://ns.adobe.com/xap/1.0/mm/' xmlns:pdfx='http://ns.adobe.com/pdfx/1.3/' "
           "xmlns:stRef='http://ns.adobe.com/xap/1.0/sType/ResourceRef#' xmlns:c='urn:custom' "
           "xmlns:tiff='http://ns.adobe.com/tiff/1.0/' "
           "xmlns:stEvt='http://ns.adobe.com/xap/1.0/sType/ResourceEvent#' "
           "xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/'>" +
           properties + "</rdf:Description></rdf:RDF></x:xmpmeta><?xpacket end='w'?>";
}

const std::string Title = "<dc:title><rdf:Alt><rdf:li xml:lang='de'>Titel</rdf:li>"
                          "<rdf:li xml:lang='x-default'>Title</rdf:li></rdf:Alt></dc:title>";
const std::string Authors =
    "<dc:creator><rdf:Seq><rdf:li>A</rdf:li><rdf:li>B</rdf:li><rdf:li>C</rdf:li></rdf:Seq></dc:creator>";

/// The packet after a save.
std::string Save(std::string& file, const std::function<void(PDF::CDocProps&)>& edit = {})
{
    PDF::CDom dom;
    dom.Load(Tools::MakeStream(file));
    if (edit) edit(dom.GetDocProps());
    const StreamPtr output = CreateMemoryStream();
    dom.Save(output, true);
    file = Tools::ReadAll(*output);
    // Read from the document that did the saving, not from a fresh load of `file`. Without a
    // packet the result is empty, and a check that something is missing would pass for no good
    // reason.
    return ToUtf8(dom.GetDocProps().GetMetadata().value_or(u""));
}

bool Holds(const std::string& packet, const std::string& part)
{
    return packet.find(part) != std::string::npos;
}

} // namespace

TEST(MetadataUpdate, WhatArchiveFilesSayStays)
{
    // Info and packet agree, in different words: "A; B; C" against a list of three, and 03:04:05Z
    // against 04:04:05+01:00, which is the same moment. The packet has to keep its own form of
    // them.
    std::string file = MakeFile(
        "/Title(Title)/Author(A; B; C)/CreationDate(D:20200102030405Z)",
        MakeWholePacket(
            "<pdfaid:part>2</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>" + Title + Authors +
            "<xmp:CreateDate>2020-01-02T04:04:05+01:00</xmp:CreateDate><xmp:Rating>5</xmp:Rating>"
            "<xmpMM:DerivedFrom rdf:parseType='Resource'><stRef:instanceID>7"
            "</stRef:instanceID></xmpMM:DerivedFrom><xmpMM:History><rdf:Seq>"
            "<rdf:li stEvt:action='saved'/></rdf:Seq></xmpMM:History><tiff:Make>M</tiff:Make><c:own>1</c:own>"));
    // The second pass loads what the first one wrote, so the writer's own output has to survive as
    // well.
    for (int save = 0; save < 2; ++save) {
        const std::string packet = Save(file);
        for (const char* part : {"Titel<", "Title<", ">A<", ">B<", ">C<", "04:04:05+01:00", "<stRef:instanceID>7",
                                 "stEvt:action=\"saved\"", "<tiff:Make>M<", "<pdfaid:part>2<", "<pdfaid:conformance>B<",
                                 "ModifyDate", "<xmp:Rating>5<"})
            EXPECT_TRUE(Holds(packet, part)) << part << packet;
        // Only what the packet describes may stay.
        EXPECT_FALSE(Holds(packet, "urn:custom")) << packet;
        // Finding the parts doesn't show that the whole is still XML. A mere warning wouldn't make
        // xmllint fail, so it has to stay silent too.
        const Tools::CTempFolder folder;
        folder.Write("packet.xml", packet);
        EXPECT_TRUE(folder.Run("xmllint --noout packet.xml") && folder.output.empty()) << folder.output;
    }
    // The first part knows authors only as one text.
    const std::string packet = Save(file, [](PDF::CDocProps& document) {
        document.SetVersion(u"1.4");
        // The file said part 2 until now, and 0x1B turns that into part 1. tiff:Make passed both
        // saves above and has to go with this one.
        document.GetSaveOptions().pdfa_level = 0x1B;
    });
    EXPECT_TRUE(Holds(packet, "<rdf:li>A; B; C</rdf:li>") && Holds(packet, "<pdfaid:part>1<")) << packet;
    EXPECT_FALSE(Holds(packet, "tiff")) << packet;
}

TEST(MetadataUpdate, ThePacketFollowsInfo)
{
    // In a PDF name #20 is a space, so this key is "Size " with a space at its end. The packet
    // spells that space as U+2182 and the hexadecimal digits 0020, because an element's name can't
    // hold it. The literals break off before the digits, which would otherwise belong to the \x
    // escape.
    std::string file = MakeFile("/Title(Title)/Subject(Gone)/Size#20(Gone)/CreationDate()",
                                MakeWholePacket(Title + Authors + "<xmp:CreateDate>2020-01-02</xmp:CreateDate>" +
                                                "<dc:description>Gone</dc:description><pdfx:Own>Stays</pdfx:Own>"
                                                "<pdfx:Size\xE2\x86\x82"
                                                "0020>Gone</pdfx:Size\xE2\x86\x82"
                                                "0020>"
                                                "<pdfaid:part>7</pdfaid:part><c:own>1</c:own>"));
    // No update is asked for yet and the values are still there, so the losses below come from the
    // edit.
    const std::string before = Save(file);
    EXPECT_TRUE(Holds(before, "Gone") && Holds(before, "<pdfaid:part>7<")) << before;
    const std::string packet = Save(file, [](PDF::CDocProps& document) {
        document.GetSaveOptions().update_metadata = true;
        // A new title replaces all languages, so "Titel" has to go too. Empty text removes an
        // entry from Info and its counterpart from the packet.
        document.SetInfoText(u"Title", u"Neu");
        document.SetInfoText(u"Subject", {});
        document.SetInfoText(u"Size ", {});
        document.SetInfoText(u"Keywords", u"one;two");
        // None of these can name a property in XML as it stands, because of spaces, brackets, a
        // leading digit or a colon. Each key is its own value, which would reveal a mix-up.
        for (const char16_t* key : {u"Size (mm)", u"1st", u"a:b", u"Order Nr"}) document.SetInfoText(key, key);
    });
    // Keywords appear both as single items and as the whole text. The empty CreationDate in Info
    // doesn't remove the packet's date.
    for (const char* part : {">Neu<", ">A<", ">B<", ">one<", ">two<", ">one;two<", "<pdfx:Own>Stays<", "<c:own>1<",
                             ">Size (mm)<", ">1st<", ">a:b<", ">Order Nr<", "application/pdf", ">2020-01-02<"})
        EXPECT_TRUE(Holds(packet, part)) << part << packet;
    for (const char* part : {"Titel", "Gone", "pdfaid"}) EXPECT_FALSE(Holds(packet, part)) << part << packet;

    // Reads the packet back to see the escapes undone. A property answers to its key from Info
    // and, as the last check shows, to its escaped name as well.
    CDocument document;
    ASSERT_EQ(document.LoadText(FromUtf8(packet), Validation::None), LoadStatus::Loaded);
    const auto entries = document.Get<IPDFExtScheme>(SchemeType::PDFExtension);
    for (const char16_t* key : {u"Size (mm)", u"1st", u"a:b", u"Order Nr"}) EXPECT_EQ(entries->GetProperty(key), key);
    EXPECT_EQ(entries->GetProperty(u"Order\x2182"
                                   u"0020Nr"),
              u"Order Nr");
}

// A packet that can't be read must not keep anybody from saving.
TEST(MetadataUpdate, BrokenPacketsAreReplaced)
{
    // This is good XML, but it has loose text in a list and an item without fields. The claim of
    // part 3 must survive that.
    std::string stray = MakeFile(
        "", MakeWholePacket(
                "<pdfaid:part>3</pdfaid:part><e:schemas xmlns:e='http://www.aiim.org/pdfa/ns/extension/'><rdf:Bag>"
                "stray<rdf:li rdf:parseType='Resource'/></rdf:Bag></e:schemas>"));
    EXPECT_TRUE(Holds(Save(stray), "<pdfaid:part>3<"));
    // This isn't XML at all, so nothing can be kept, and the new packet takes its title from Info
    // as the default language.
    std::string file = MakeFile("/Title(Title)", "<x:xmpmeta");
    const std::string packet =
        Save(file, [](PDF::CDocProps& document) { document.GetSaveOptions().update_metadata = true; });
    EXPECT_TRUE(Holds(packet, "<rdf:li xml:lang=\"x-default\">Title<")) << packet;
}

TEST(MetadataUpdate, OnlyArchiveFilesClaimToBeSome)
{
    const std::string part = "<pdfaid:part>2</pdfaid:part>";
    for (const std::string conformance : {"", "<pdfaid:conformance>b</pdfaid:conformance>"}) {
        std::string file = MakeFile("", MakeWholePacket(part + conformance));
        const std::string packet = Save(file);
        EXPECT_TRUE(Holds(packet, "<pdfaid:conformance>B<")) << packet;
    }
    // Either edit ends the claim: the first takes away the level, the second encrypts the file,
    // which PDF/A forbids.
    const std::function<void(PDF::CDocProps&)> edits[] = {
        [](PDF::CDocProps& document) { document.GetSaveOptions().pdfa_level = 0; },
        [](PDF::CDocProps& document) {
            document.GetSecurity().SetSecurity(PDF::SecurityKind::Password);
            dynamic_cast<PDF::IPasswordSecurity&>(document.GetSecurity().GetStandardSecurity())
                .SetUserPassword(u"user");
        }};
    for (const auto& edit : edits) {
        std::string file = MakeFile("", MakeWholePacket(part + "<pdfaid:conformance>B</pdfaid:conformance>"));
        const std::string packet = Save(file, edit);
        // An empty packet wouldn't hold the claim either, so that has to be ruled out.
        EXPECT_FALSE(packet.empty() || Holds(packet, "pdfaid:part")) << packet;
    }
}

// Strict readers look for declarations and descriptions in one place, and want all of a description.
TEST(MetadataUpdate, ArchivesUnderstandWhatOthersWrote)
{
    // Leaves the description incomplete: no title or prefix for the schema, one property with only
    // a name and another with only a category. The prefixes differ from those expected below, so
    // names have to be matched by namespace.
    const std::string extension =
        "<e:schemas xmlns:e='http://www.aiim.org/pdfa/ns/extension/' xmlns:s='http://www.aiim.org/pdfa/ns/schema#' "
        "xmlns:p='http://www.aiim.org/pdfa/ns/property#'><rdf:Bag><rdf:li rdf:parseType='Resource'>"
        "<s:namespaceURI>urn:custom</s:namespaceURI><s:property><rdf:Seq><rdf:li rdf:parseType='Resource'>"
        "<p:name>own</p:name></rdf:li><rdf:li rdf:parseType='Resource'><p:category>external</p:category></rdf:li>"
        "</rdf:Seq></s:property></rdf:li></rdf:Bag></e:schemas>";
    // Whatever must be dropped reads "Gone": text where a structure belongs, a second c:own, and
    // properties that nobody describes. The rest has to be put right, such as "params" for
    // "parameters" and a prefix declared on a list item.
    std::string file = MakeFile(
        "", MakeWholePacket(
                "<pdfaid:part>3</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance><c:own>1</c:own>"
                "<dc:rights><rdf:Alt><rdf:li><rdf:Description><rdf:value>Mine</rdf:value></rdf:Description></rdf:li>"
                "</rdf:Alt></dc:rights>"
                "<xmpMM:DerivedFrom>Gone</xmpMM:DerivedFrom><c:own>Gone</c:own><c:other>Gone</c:other><x:lost "
                "xmlns:x='urn:lost'>Gone</x:lost><xmpMM:History><rdf:Seq><rdf:li "
                "xmlns:ev='http://ns.adobe.com/xap/1.0/sType/ResourceEvent#' rdf:parseType='Resource'>"
                "<ev:action>saved</ev:action><ev:params>a</ev:params></rdf:li><rdf:li stEvt:params='b'/></rdf:Seq>"
                "</xmpMM:History>" +
                extension));
    const std::string packet = Save(file);
    for (const char* part :
         {"<c:own>1<", "xml:lang=\"x-default\">Mine<", "<ev:action>saved<", "<ev:parameters>a<", ":parameters=\"b\"",
          "<pdfaSchema:prefix>c<", "<pdfaSchema:schema>urn:custom<", "<pdfaProperty:description>own<",
          "<pdfaProperty:valueType>Text<", "<pdfaProperty:category>external<"})
        EXPECT_TRUE(Holds(packet, part)) << part << packet;
    for (const char* part : {"Gone", "li xmlns", "schemas xmlns"}) EXPECT_FALSE(Holds(packet, part)) << part << packet;
    const Tools::CTempFolder folder;
    folder.Write("packet.xml", packet);
    EXPECT_TRUE(folder.Run("xmllint --noout packet.xml") && folder.output.empty()) << folder.output;
}

TEST(MetadataUpdate, NewDescriptionsJoinThoseThatAreThere)
{
    const auto describe = [](const std::string& uri, const std::string& name) {
        return "<rdf:li rdf:parseType='Resource'><s:namespaceURI>" + uri +
               "</s:namespaceURI><s:property><rdf:Seq><rdf:li rdf:parseType='Resource'><p:name>" + name +
               "</p:name></rdf:li></rdf:Seq></s:property></rdf:li>";
    };
    const std::string own = describe("urn:custom", "own"), media = describe("http://ns.adobe.com/xap/1.0/mm/", "Foo");
    for (const std::string& described : {own, own + media}) {
        std::string file = MakeFile(
            "", MakeWholePacket("<pdfaid:part>3</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>"
                                "<xmpMM:OriginalDocumentID>7</xmpMM:OriginalDocumentID><c:own>1</c:own>"
                                "<xmpMM:Foo>2</xmpMM:Foo><e:schemas xmlns:e='http://www.aiim.org/pdfa/ns/extension/' "
                                "xmlns:s='http://www.aiim.org/pdfa/ns/schema#' "
                                "xmlns:p='http://www.aiim.org/pdfa/ns/property#'><rdf:Bag>" +
                                described + "</rdf:Bag></e:schemas>"));
        const std::string packet = Save(file);
        EXPECT_TRUE(Holds(packet, "<c:own>1<") && Holds(packet, "OriginalDocumentID>7<")) << packet;
        // Foo may stay only in the second round, where a description covers it. OriginalDocumentID
        // stays in both, although neither description names it.
        EXPECT_EQ(Holds(packet, "Foo>2<"), described != own) << packet;
        Save(file);
        EXPECT_FALSE(Holds(Save(file), "<rdf:Description rdf:about=\"\"/>"));
    }
}

// Strict readers compare "Info" with the packet, word by word.
TEST(MetadataUpdate, ArchivesSayTheSameTwice)
{
    const std::string title = "\xEF\xBB\xBF\xC3\x84\xE2\x82\xAC", date = "D:20200102030405+00'00'";
    // The same date in UTF-16, high byte first: FE FF marks it, and a zero goes before each
    // character, as all of them are ASCII.
    std::string utf16_date = "\xFE\xFF";
    for (const char character : date) utf16_date += {'\0', character};
    // Two spellings in Info, then a packet with a fraction of a second and a zone. All three have
    // to end up as one moment with +00:00.
    for (const auto& [written, part_of_second] :
         {std::pair(date, ""), std::pair(utf16_date, ""), std::pair(date, ".123Z")}) {
        std::string file =
            MakeFile("/Title(" + title + ")/CreationDate(" + written + ")/ModDate(D:20210203)",
                     MakeWholePacket("<pdfaid:part>1</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>"
                                     "<xmp:CreateDate>2020-01-02T03:04:05" +
                                     std::string(part_of_second) +
                                     "</xmp:CreateDate>"
                                     "<p:SupplementalCategories xmlns:p='http://ns.adobe.com/photoshop/1.0/'>"
                                     "Kept</p:SupplementalCategories>"));
        const std::string packet = Save(file, [](PDF::CDocProps& document) {
            document.SetVersion(u"1.4");
            // Keeps the ModDate of the file, which is compared below. It names only a day and is
            // completed to midnight: D:20210203 becomes D:20210203000000.
            document.GetSaveOptions().update_mod_date = false;
            EXPECT_EQ(document.GetCreationDate().year, 2020);
        });
        for (const char* part : {"2020-01-02T03:04:05+00:00", "2021-02-03T00:00:00+00:00", ">Kept<"})
            EXPECT_TRUE(Holds(packet, part)) << part << packet;
        // "\xC4\u20AC", in the one encoding of Unicode that the first part knows.
        EXPECT_EQ(file.find("\xEF\xBB\xBF"), file.npos);
        for (const char* part : {"D:20200102030405", "D:20210203000000"}) EXPECT_TRUE(Holds(file, part)) << part;
    }
}

// They look for the schema of a property on its description.
TEST(MetadataUpdate, ArchivesDeclareNamespacesOnDescriptions)
{
    std::string outside =
        MakeWholePacket("<pdfaid:part>2</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>" + Title);
    // Moves everything from the first of these declarations to the end of the tag up to x:xmpmeta.
    // The XML means the same, but the description no longer declares anything itself.
    const std::size_t begin = outside.find("xmlns:dc"), end = outside.find('>', begin);
    const std::string declarations = outside.substr(begin, end - begin);
    outside.erase(begin, end - begin);
    outside.insert(outside.find("xmlns:x="), declarations + " ");
    std::string file = MakeFile("", outside);
    const std::string packet = Save(file);
    // Each declaration must come straight after rdf:about. A description has room for only one
    // there, so this takes at least three descriptions, one for each namespace.
    for (const char* part : {"xmlns:dc=", "xmlns:xmp=", "xmlns:pdfaid="})
        EXPECT_TRUE(Holds(packet, std::string("<rdf:Description rdf:about=\"\" ") + part)) << packet;
}
