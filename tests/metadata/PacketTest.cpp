/*
 * Loads XMP packets from text, reads and changes them through the typed schemes of CDocument, and
 * checks the text that comes out. SPacket wraps one description into a whole packet, loads it and
 * can have xmllint judge its current state. Schemes and containers work directly on the document,
 * so tests edit through them and then look at both the values and the text. Loading with
 * Validation::None leaves out the rules for PDF and PDF/A, which have a test of their own at the
 * end.
 */
#include "metadata/Document.h"
#include "metadata/PacketComparison.h"

#include "TestTools.h"
#include "base/Unicode.h"
#include "pdf/core/Dom.h"
#include "platform/App.h"

using namespace QV;
using namespace QV::XMP;

namespace {

const std::string RDF = "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'";

std::string MakePacket(const std::string& descriptions)
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF " + RDF + ">" + descriptions + "</rdf:RDF></x:xmpmeta>";
}

/// One description with these declarations and properties.
struct SPacket {
    // A failed load is reported but doesn't stop the test, since ASSERT can't return from a
    // constructor. The methods below need a document that was loaded.
    SPacket(const std::string& declarations, const std::string& properties)
    {
        const std::string text =
            MakePacket("<rdf:Description rdf:about='' " + declarations + ">" + properties + "</rdf:Description>");
        EXPECT_EQ(document.Load(Tools::MakeStream(text), Validation::None), LoadStatus::Loaded) << text;
    }
    std::string GetText() { return ToUtf8(*document.GetText()); }
    bool Holds(const std::string& part) { return GetText().find(part) != std::string::npos; }
    /// Other readers of XML take it, prefixes included.
    bool IsGood()
    {
        // Written anew on each call, so the verdict is about the packet after the latest change.
        folder.Write("packet.xml", GetText());
        return folder.Run("xmllint --noout packet.xml") && folder.output.empty();
    }
    CDocument document;
    Tools::CTempFolder folder;
};

// A missing container counts as empty. An item without a value shows as "-", so that it still
// takes its place.
std::vector<std::u16string> GetItems(IRdfContainer* container)
{
    std::vector<std::u16string> items;
    for (std::uint32_t index = 0; container && index < container->GetCount(); ++index)
        items.push_back(container->GetItem(index)->GetValue().value_or(u"-"));
    return items;
}

} // namespace

TEST(Packet, Frames)
{
    const std::string description = "<rdf:Description rdf:about=''/>", rdf = "<rdf:RDF " + RDF + ">";
    // RDF needs at least one description and may hold comments, but no text or other elements
    // beside it. The outer element may be called xapmeta or be missing. The last case claims
    // UTF-16 but comes in single bytes, and has to load all the same.
    const std::pair<std::string, LoadStatus> cases[] = {
        {"", LoadStatus::NotXML},
        {"<x:xmpmeta", LoadStatus::NotXML},
        {"<a/>", LoadStatus::NotMetadata},
        {MakePacket(""), LoadStatus::WrongFrame},
        {MakePacket(description + "text"), LoadStatus::WrongFrame},
        {MakePacket(description + "<a/>"), LoadStatus::WrongFrame},
        {MakePacket(description + "<!-- more --> " + description), LoadStatus::Loaded},
        {"<x:xapmeta xmlns:x='adobe:ns:meta/'>" + rdf + description + "</rdf:RDF></x:xapmeta>", LoadStatus::Loaded},
        {rdf + description + "</rdf:RDF>", LoadStatus::Loaded},
        {"<?xml version='1.0' encoding='UTF-16'?>" + MakePacket(description), LoadStatus::Loaded},
    };
    CDocument document;
    for (const auto& [text, status] : cases) {
        EXPECT_EQ(document.Load(Tools::MakeStream(text), Validation::None), status) << text;
        // Text and schemes exist only after a successful load, which the next two checks tie
        // together.
        const OptionalText saved = document.GetText();
        EXPECT_EQ(saved.has_value(), status == LoadStatus::Loaded);
        EXPECT_EQ(document.GetScheme(SchemeType::DublinCore) != nullptr, saved.has_value());
        if (!saved) continue;
        // Whatever the input had around it, the output has the xpacket lines and no XML
        // declaration, and it loads again.
        EXPECT_EQ(saved->find(u"<?xml "), saved->npos);
        EXPECT_TRUE(saved->starts_with(u"<?xpacket ") && saved->ends_with(u"?>")) << ToUtf8(*saved);
        EXPECT_EQ(document.LoadText(*saved, Validation::None), status) << ToUtf8(*saved);
    }
    // Only begin and id stay, in this order. The size and the encoding of the old text needn't be
    // true for the new one.
    for (const std::string line :
         {"begin='' id='W5M0' bytes='17' encoding=\"utf-16\"", "bytes='17' begin='' id='W5M0'"}) {
        const std::string wrapped = "<?xpacket " + line + "?>" + MakePacket(description) + "<?xpacket end='w'?>";
        ASSERT_EQ(document.Load(Tools::MakeStream(wrapped), Validation::None), LoadStatus::Loaded);
        EXPECT_TRUE(document.GetText()->starts_with(u"<?xpacket begin='' id='W5M0'?>")) << ToUtf8(*document.GetText());
        EXPECT_TRUE(document.GetText()->ends_with(u"<?xpacket end='w'?>"));
    }
    // A scheme that somebody kept doesn't reach into the next packet.
    const auto kept = document.Get<IDublinCoreScheme>(SchemeType::DublinCore);
    // Writing through the scheme that was kept must neither fail nor show up in the new packet.
    document.CreateEmpty();
    kept->SetTitle(u"Old");
    EXPECT_FALSE(document.Get<IDublinCoreScheme>(SchemeType::DublinCore)->GetTitle());
}

TEST(Packet, RealOnesComeBack)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const Tools::CTempFolder folder;
    int count = 0;
    for (const char* part : {"/pdf", "/pdfa", "/zugferd/invoices"}) {
        for (const auto& entry : std::filesystem::directory_iterator(std::string(SHARED_CORPUS) + part)) {
            if (entry.path().extension() != ".pdf") continue;
            CDocument document;
            try {
                PDF::CDom file;
                file.Load(CApp::Instance().GetFactory().OpenFileForReading(FromUtf8(entry.path().string())));
                const auto packet = file.GetDocProps().GetMetadata();
                if (!packet || document.LoadText(*packet, Validation::None) != LoadStatus::Loaded) continue;
                // The number goes up only when the .new file is written. If the validation below
                // throws, the next packet that loads overwrites this file.
                folder.Write(std::to_string(count) + ".old", ToUtf8(*packet));
                // Those made with faults have some of them here. Others hold dates without a date.
                const bool is_faulty = entry.path().string().find("-fail-") != std::string::npos ||
                                       packet->find(u"<xmp:CreateDate/>") != std::u16string::npos;
                const Validation rules = part == std::string("/pdf") ? Validation::PDF : Validation::PDFA3;
                // A separate document does the strict load, so `document` still holds the packet
                // for the .new file.
                EXPECT_TRUE(is_faulty || CDocument().LoadText(*packet, rules) == LoadStatus::Loaded) << entry.path();
            } catch (const CException&) {
                continue;
            }
            // Files of a pair share a number, so *.old and *.new expand in the same order and the
            // joined texts line up. The comparison ignores the xpacket lines, white space and the
            // two names of the outer element.
            folder.Write(std::to_string(count++) + ".new", ToUtf8(*document.GetText()));
        }
    }
    // Without this, a corpus from which nothing loads would pass.
    EXPECT_GT(count, 100);
    // All at once: a program for each would take most of the time.
    EXPECT_TRUE(folder.Run("plain() { xmllint --c14n \"$@\" | sed 's/<.xpacket[^>]*>//g; s/xapmeta/xmpmeta/g' | "
                           "tr -d ' \\t\\r\\n' | sed 's/<x:xmpmeta/\\n&/g'; }\n"
                           "plain *.old >old.txt; plain *.new >new.txt; cmp old.txt new.txt"))
        << folder.output;
}

TEST(Packet, WritesWherePropertiesStand)
{
    const std::string dc = "http://purl.org/dc/elements/1.1/", xmp = "http://ns.adobe.com/xap/1.0/";
    // A new property takes a prefix that the description already binds to the namespace, such as
    // xap, and an attribute stays one. A default namespace or a prefix declared on a neighbour
    // doesn't count, so xmp gets declared. Where xmp already means something else, it becomes
    // xmp2. The last case replaces a structure with plain text.
    struct {
        std::string declarations, properties, expected;
    } cases[] = {
        {"xmlns:xap='" + xmp + "'", "<xap:Nickname>a</xap:Nickname>", "<xap:Label>New</xap:Label>"},
        {"xmlns:xap='" + xmp + "' xap:Label='old'", "", "xap:Label=\"New\""},
        {"xmlns='" + xmp + "'", "<Nickname>a</Nickname>", "<xmp:Label>New</xmp:Label>"},
        {"", "<z:Nickname xmlns:z='" + xmp + "'>a</z:Nickname>", "<xmp:Label>New</xmp:Label>"},
        {"xmlns:xmp='urn:other' xmp:a='1'", "<z:Nickname xmlns:z='" + xmp + "'>a</z:Nickname>", "<xmp2:Label>New"},
        {"xmlns:dc='" + dc + "'", "<dc:format>a</dc:format>", "<xmp:Label>New</xmp:Label>"},
        {"xmlns:xmp='" + xmp + "'", "<xmp:Label rdf:parseType='Resource'><xmp:a>1</xmp:a></xmp:Label>",
         "<xmp:Label>New</xmp:Label>"},
    };
    for (const auto& test : cases) {
        SPacket packet(test.declarations, test.properties);
        const auto scheme = packet.document.Get<IXMPBasicScheme>(SchemeType::XMPBasic);
        scheme->SetLabel(u"New");
        EXPECT_EQ(scheme->GetLabel(), u"New");
        EXPECT_TRUE(packet.Holds(test.expected) && packet.IsGood()) << packet.GetText() << packet.folder.output;
        // Empty braces remove the property, whether it was an element or an attribute.
        scheme->SetLabel({});
        EXPECT_FALSE(scheme->GetLabel());
        EXPECT_TRUE(packet.IsGood()) << packet.GetText() << packet.folder.output;
    }
}

TEST(Packet, ListsAndTheirLanguages)
{
    // The CDATA section splits the title into three pieces, which must be read as one: "A<B".
    SPacket packet("xmlns:dc='http://purl.org/dc/elements/1.1/'",
                   "<dc:title><rdf:Alt><rdf:li xml:lang='de'>A<![CDATA[<]]>B</rdf:li></rdf:Alt></dc:title>"
                   "<dc:creator><rdf:Seq><rdf:li>B</rdf:li><rdf:li>A</rdf:li></rdf:Seq></dc:creator>");
    const auto scheme = packet.document.Get<IDublinCoreScheme>(SchemeType::DublinCore);
    EXPECT_EQ(scheme->GetTitle(), u"A<B");
    scheme->GetTitleContainer(false)->AddItem()->SetValue(u"C");
    EXPECT_FALSE(scheme->GetTitleContainer(false)->GetItem(1)->GetLanguage());
    // Replaces the whole list: "A<B" and C are gone, and D is left alone as the default language.
    scheme->SetTitle(u"D");
    EXPECT_EQ(scheme->GetTitleContainer(false)->GetItem(0)->GetLanguage(), u"x-default");
    EXPECT_EQ(GetItems(scheme->GetTitleContainer(false)), std::vector<std::u16string>{u"D"});

    IRdfContainer* creators = scheme->GetCreatorContainer(false);
    // B, A becomes A, B and then A, B, C. Removing index 1 leaves A, C, so index 2 is past the end
    // and the answer is false.
    creators->MoveItem(1, 0);
    creators->AddItem()->SetValue(u"C");
    EXPECT_TRUE(creators->RemoveItem(1));
    EXPECT_FALSE(creators->RemoveItem(2));
    EXPECT_EQ(GetItems(creators), (std::vector<std::u16string>{u"A", u"C"}));
    // With true the list is emptied, but it's the same object. Setting no creator removes the list
    // altogether, and the getter returns null.
    EXPECT_EQ(scheme->GetCreatorContainer(true), creators);
    EXPECT_EQ(creators->GetCount(), 0u);
    scheme->SetCreator({});
    EXPECT_EQ(scheme->GetCreatorContainer(false), nullptr);

    scheme->SetDate({2018, 8, 17, 10, 20, 30});
    EXPECT_EQ(scheme->GetDate(), qv_datetime(2018, 8, 17, 10, 20, 30));
    scheme->SetDate({});
    EXPECT_FALSE(packet.Holds("dc:date"));
    const auto basic = packet.document.Get<IXMPBasicScheme>(SchemeType::XMPBasic);
    EXPECT_EQ(Tools::CodeOf([&] { basic->SetTitle(u"T"); }), Error::InvalidUse);
    EXPECT_TRUE(packet.IsGood()) << packet.folder.output;
}

// Programs write structures in three forms. A new field must fit in, or nobody reads the packet any more.
TEST(Packet, Structures)
{
    // One event in three forms: fields straight in the item, in a nested description, and as
    // attributes.
    const std::string events[] = {
        "<rdf:li rdf:parseType='Resource'><e:action>saved</e:action></rdf:li>",
        "<rdf:li><rdf:Description><e:action>saved</e:action></rdf:Description></rdf:li>",
        "<rdf:li e:action='saved'/>",
    };
    for (const std::string& event : events) {
        SPacket packet("xmlns:m='http://ns.adobe.com/xap/1.0/mm/' "
                       "xmlns:e='http://ns.adobe.com/xap/1.0/sType/ResourceEvent#'",
                       "<m:History><rdf:Seq>" + event + "</rdf:Seq></m:History>");
        const auto scheme = packet.document.Get<IXMPMMScheme>(SchemeType::MediaManagement);
        IRdfContainer* history = scheme->GetHistoryContainer(false);
        ASSERT_TRUE(history);
        const auto first = QueryInterface<IResEventScheme>(history->GetItem(0)->GetStructure());
        EXPECT_EQ(first->GetAction(), u"saved") << event;
        // Adds a field to the first event, changes another and then appends a second event. The
        // checks after that show that the two don't mix.
        first->SetWhen(u"2020");
        first->SetAction(u"printed");
        const auto second = QueryInterface<IResEventScheme>(history->AddItem()->GetStructure());
        second->SetAction(u"closed");
        EXPECT_EQ(first->GetAction(), u"printed");
        EXPECT_EQ(first->GetWhen(), u"2020");
        EXPECT_EQ(Tools::CodeOf([&] { history->GetItem(0)->GetValue(); }), Error::InvalidUse);
        // Properties as attributes and as elements don't go together.
        EXPECT_FALSE(packet.Holds("e:action=\"")) << packet.GetText();
        EXPECT_TRUE(packet.IsGood()) << packet.folder.output;
        // `first` outlives its item here. Writing through it has to throw, as the packet no longer
        // has a place for the field.
        history->RemoveItem(0);
        EXPECT_EQ(Tools::CodeOf([&] { first->SetSoftwareAgent(u"Nobody"); }), Error::InvalidUse);
    }
    // Its first field is no list.
    SPacket packet("xmlns:c='urn:custom'", "<c:From rdf:parseType='Resource'><c:id>1</c:id></c:From>");
    const auto custom = packet.document.GetNextCustomScheme(nullptr);
    ASSERT_TRUE(custom);
    // Asking for a structure as text throws, while asking for it as a list gives null.
    // SetContainer replaces it with an empty list, fields included.
    EXPECT_EQ(Tools::CodeOf([&] { custom->GetProperty(u"From"); }), Error::InvalidUse);
    EXPECT_TRUE(custom->Exists());
    EXPECT_EQ(custom->GetContainer(u"From"), nullptr);
    EXPECT_EQ(custom->SetContainer(u"From", ContainerKind::Seq)->GetCount(), 0u);
    EXPECT_FALSE(packet.Holds("parseType") || packet.Holds("c:id")) << packet.GetText();
    // The scheme is in use with the prefix c, so another one is refused. The next test sets one
    // after Remove.
    EXPECT_EQ(Tools::CodeOf([&] { custom->SetPrefix(u"d", {}); }), Error::InvalidUse);
}

TEST(Packet, RemovedSchemesLeaveDeclarationsThatAreNeeded)
{
    SPacket packet("xmlns:c='urn:custom' xmlns:d='urn:other' c:a='1' d:b='1'",
                   "<c:b>2</c:b><d:From rdf:parseType='Resource'><c:id>1</c:id></d:From>");
    // c:id has a name from urn:custom but sits in a value of urn:other. Removing the custom scheme
    // takes c:a and c:b, yet the declaration of c has to stay for c:id.
    const auto custom = packet.document.GetCustomScheme(u"urn:custom");
    custom->Remove();
    EXPECT_TRUE(packet.Holds("c:id") && !packet.Holds("c:b") && !packet.Holds("c:a")) << packet.GetText();
    EXPECT_TRUE(packet.IsGood()) << packet.folder.output;
    // Now c:id goes with d:From, so nothing needs c any more, and after the second Remove no
    // "urn:" may be left.
    packet.document.GetCustomScheme(u"urn:other")->Remove();
    custom->Remove();
    EXPECT_FALSE(packet.Holds("urn:")) << packet.GetText();
    // A removed scheme can still be used: it takes a new prefix and is declared again with its
    // next property.
    custom->SetPrefix(u"new", {});
    custom->SetProperty(u"b", u"3");
    EXPECT_TRUE(packet.Holds("<new:b>3</new:b>") && packet.IsGood()) << packet.GetText();
    EXPECT_EQ(Tools::CodeOf([&] { custom->SetProperty(u"a:b", u"3"); }), Error::InvalidFormat);
}

TEST(Packet, SayTheSameInAnyForm)
{
    const std::string names = "xmlns:x='http://ns.adobe.com/xap/1.0/' xmlns:c='urn:custom' ";
    SPacket packet(names + "x:Label='a'",
                   "<x:ModifyDate>2020</x:ModifyDate><c:who rdf:parseType='Resource'><c:id>1</c:id>"
                   "<c:of>2</c:of></c:who><c:all><rdf:Seq><rdf:li>1</rdf:li><rdf:li>2</rdf:li>"
                   "</rdf:Seq></c:all>");
    const std::string label = "<x:Label>a</x:Label>", all = "<c:all><rdf:Seq><rdf:li>1</rdf:li><rdf:li>2</rdf:li>"
                                                            "</rdf:Seq></c:all>";
    // Equals c:who above, with another prefix for the same namespace, the fields in reverse order
    // as attributes of a nested description, and white space around it.
    const std::string who = "<d:who xmlns:d='urn:custom'> <rdf:Description d:of='2' d:id='1'/> </d:who>";
    std::string deep;
    // Nests 500 elements from the inside out. The comparison has to get through them and still
    // find the difference.
    for (int level = 0; level < 500; ++level) deep = "<c:a>" + deep + "</c:a>";
    // Order counts in lists but not among properties, and attributes equal elements. The
    // modification date is ignored only in the XMP namespace, so c:ModifyDate makes a difference.
    // A Label in urn:custom isn't x:Label, and exchanged values of c:id and c:of make another
    // structure.
    const std::tuple<std::string, std::string, bool> cases[] = {
        {"", all + who + label, true},
        {"x:ModifyDate='2024'", all + who + label, true},
        {"", who + label, false},
        {"", all + who + "<x:Label>b</x:Label>", false},
        {"", all + who + "<Label xmlns='urn:custom'>a</Label>", false},
        {"", "<c:all><rdf:Seq><rdf:li>2</rdf:li><rdf:li>1</rdf:li></rdf:Seq></c:all>" + who + label, false},
        {"", all + "<c:who rdf:parseType='Resource'><c:id>2</c:id><c:of>1</c:of></c:who>" + label, false},
        {"c:ModifyDate='2024'", all + who + label, false},
        {"", all + who + label + deep, false},
    };
    for (const auto& [attributes, properties, expected] : cases) {
        SPacket other(names + attributes, properties);
        EXPECT_EQ(SayTheSame(*packet.document.GetRdf(), *other.document.GetRdf()), expected) << other.GetText();
    }
}

TEST(Packet, DescribedSchemas)
{
    CDocument document;
    document.CreateEmpty();
    const auto extension = document.Get<IPDFAExtScheme>(SchemeType::PDFAExtension);
    // Describes two namespaces: urn:custom as a schema with the property b, and urn:type only as a
    // type of values with the field c.
    const auto schema =
        QueryInterface<IPDFASchemaScheme>(extension->GetSchemasContainer(true)->AddItem()->GetStructure());
    schema->SetNamespaceURI(u"urn:custom");
    const auto property = QueryInterface<IPDFAPropScheme>(schema->GetProperties(true)->AddItem()->GetStructure());
    property->SetName(u"b");
    const auto type = QueryInterface<IPDFAValTypeScheme>(schema->GetValueTypes(true)->AddItem()->GetStructure());
    type->SetNamespaceURI(u"urn:type");
    QueryInterface<IPDFAFieldScheme>(type->GetFields(true)->AddItem()->GetStructure())->SetName(u"c");
    for (const char16_t* uri : {u"urn:custom", u"urn:type"}) {
        // Index 4 is the first character after "urn:", c or t, and picks the prefix.
        document.GetCustomScheme(uri)->SetPrefix(uri[4] == 'c' ? u"c" : u"t", {});
        document.GetCustomScheme(uri)->SetProperty(u"b", u"1");
    }
    // Goes through text, so the descriptions below are found in what was read, not in objects just
    // made.
    ASSERT_EQ(document.LoadText(*document.GetText(), Validation::None), LoadStatus::Loaded);
    const auto loaded = document.Get<IPDFAExtScheme>(SchemeType::PDFAExtension)->FindSchema(u"urn:custom");
    ASSERT_TRUE(loaded);
    EXPECT_EQ(QueryInterface<IPDFAPropScheme>(loaded->GetProperties(false)->GetItem(0)->GetStructure())->GetName(),
              u"b");
    // What only describes values is no scheme.
    const auto custom = document.GetNextCustomScheme(nullptr);
    // Both namespaces have a property b, but only urn:custom is listed. Null starts the search,
    // and the scheme found last continues it.
    ASSERT_TRUE(custom);
    EXPECT_EQ(custom->GetNamespace(), u"urn:custom");
    EXPECT_EQ(document.GetNextCustomScheme(custom.Get()), nullptr);
}

TEST(Packet, Rules)
{
    const std::string xmp = "xmlns:xmp='http://ns.adobe.com/xap/1.0/' ",
                      dc = "xmlns:dc='http://purl.org/dc/elements/1.1/' ",
                      pdfaid = "xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/' ";
    // The flags are the verdicts under the rules PDF, PDFA1 and PDFA3. An unknown property and a
    // date without a day pass everywhere, while a title outside a list fails everywhere. Part 3
    // with U fails only for the first part, and the letter x passes only as PDF.
    struct {
        std::string declarations, properties;
        bool pdf, first_part, third_part;
    } const cases[] = {
        {xmp, "<xmp:ModifyDate>2020-01</xmp:ModifyDate><xmp:Own>x</xmp:Own>", true, true, true},
        {xmp, "<xmp:ModifyDate>yesterday</xmp:ModifyDate>", false, false, false},
        {xmp + "xmp:ModifyDate='yesterday'", "", false, false, false},
        {dc, "<dc:title>Title</dc:title>", false, false, false},
        {dc, "<dc:title><rdf:Alt><rdf:li>Title</rdf:li></rdf:Alt></dc:title>", true, true, true},
        {pdfaid, "<pdfaid:part>1</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>", true, true, true},
        {pdfaid + "pdfaid:part='3' pdfaid:conformance='U'", "", true, false, true},
        {pdfaid, "<pdfaid:part>3</pdfaid:part><pdfaid:conformance>x</pdfaid:conformance>", true, false, false},
    };
    for (const auto& test : cases) {
        SPacket packet(test.declarations, test.properties);
        // Copied first, because each check loads the text into the same document again.
        const std::u16string text = *packet.document.GetText();
        const auto is_valid = [&](Validation rules) {
            return packet.document.LoadText(text, rules) == LoadStatus::Loaded;
        };
        EXPECT_EQ(is_valid(Validation::PDF), test.pdf) << ToUtf8(text);
        EXPECT_EQ(is_valid(Validation::PDFA1), test.first_part) << ToUtf8(text);
        EXPECT_EQ(is_valid(Validation::PDFA3), test.third_part) << ToUtf8(text);
    }
    // They would keep the validator busy for minutes.
    std::string names;
    // One unknown property passes above, as xmp:Own does. It's the number of 5001 that must be
    // refused, although the same packet loads without rules.
    for (int count = 0; count < 5001; ++count) names += "<xmp:a" + std::to_string(count) + "/>";
    SPacket packet(xmp, names);
    EXPECT_EQ(packet.document.LoadText(*packet.document.GetText(), Validation::PDF), LoadStatus::NotValid);
}
