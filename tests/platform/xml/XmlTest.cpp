#include "platform/xml/XmlFunctions.h"

#include "TestTools.h"

#include <ctime>

using namespace QV;
using namespace QV::XML;
using namespace std::string_literals;

namespace {

DocumentPtr Load(const std::string& text, std::uint8_t options = 0)
{
    const DocumentPtr document = MakeRef<Document>();
    document->SetLoadOptions(options);
    document->LoadFromMemory(text.data(), text.size());
    return document;
}

std::string Save(Document& document, bool indent = false, bool mark = false)
{
    const StreamPtr stream = CreateMemoryStream();
    document.Save(*stream, indent, mark);
    return Tools::ReadAll(*stream);
}

std::string ToWide(const std::string& text)
{
    std::string wide;
    for (const char unit : text) wide += unit, wide += '\0';
    return wide;
}

struct Notes final : INotifyMod {
    void OnModified(bool modified) override { heard += modified ? 'm' : 's'; }
    std::string heard;
};

} // namespace

TEST(Xml, KeepsWhatItIsAskedToKeep)
{
    const struct {
        std::uint8_t options;
        std::string text, saved;
    } cases[] = {
        {0, "<a>x<!--c--><![CDATA[<y>]]></a>", "<a>x&lt;y&gt;</a>"},
        {5, "<a>x<!--c--><![CDATA[<y>]]></a>", "<a>x<!--c--><![CDATA[<y>]]></a>"},
        {1, "<?xml version=\"1.0\" encoding=\"utf-8\"?><?p some data?><a/><!--end-->",
         "<?xml version=\"1.0\" encoding=\"utf-8\"?><?p some data?><a/><!--end-->"},
        {2, "<!DOCTYPE a PUBLIC \"p\" \"s\"><a/>", "<!DOCTYPE a PUBLIC \"p\" \"s\"><a/>"},
        {0, "<a>\n <b/> </a>", "<a><b/></a>"},
        {8, "<a> <b/></a>", "<a> <b/></a>"},
        {0, "<a xml:space=\"preserve\"> <b> </b></a>", "<a xml:space=\"preserve\"> <b> </b></a>"},
        {0, "<h:p xmlns:h=\"http://www.w3.org/1999/xhtml\"><h:i>a</h:i> <h:b>b</h:b></h:p>",
         "<h:p xmlns:h=\"http://www.w3.org/1999/xhtml\"><h:i>a</h:i> <h:b>b</h:b></h:p>"},
        {0, "<a x=\"a&#10;'&quot;b\">\xC3\xA9&#x1F600;\t</a>",
         "<a x=\"a&#x000A;&apos;&quot;b\">&#x00E9;&#x01F600;&#x0009;</a>"},
        // What stands behind the root is of no account.
        {0, "<a/>\0\0"s, "<a/>"},
        {0, "<a/><b/>", "<a/>"},
        // Characters with names, with and without a document type.
        {16, "<math title=\"&alpha;\">&nbsp;&forall;</math>", "<math title=\"&#x03B1;\">&#x00A0;&#x2200;</math>"},
        {0, "<!DOCTYPE html SYSTEM \"x.dtd\"><p>a&nbsp;b&nosuchname;</p>", "<p>a&#x00A0;b&amp;nosuchname;</p>"},
        {0, "<!DOCTYPE html><p title=\"&nosuchname;&eacute;\">&nbsp;<![CDATA[&no;]]></p>",
         "<p title=\"&amp;nosuchname;&#x00E9;\">&#x00A0;&amp;no;</p>"},
        {0, "<?xml version=\"1.0\" standalone=\"yes\"?><!DOCTYPE p SYSTEM \"x.dtd\"><p>&nbsp;</p>",
         "<?xml version=\"1.0\" standalone=\"yes\"?><p>&#x00A0;</p>"},
        // What the text declares itself holds.
        {0, "<!DOCTYPE p [<!ENTITY % x SYSTEM \"y\">%x;<!ENTITY nbsp \"own\"><!ENTITY z \"z&nbsp;\">]><p>&z;</p>",
         "<p>zown</p>"},
        // Nothing outside the text is opened.
        {0, "<!DOCTYPE a [<!ENTITY f SYSTEM \"file:///etc/passwd\">]><a>x&f;</a>", "<a>x</a>"},
    };
    for (const auto& [options, text, saved] : cases) EXPECT_EQ(Save(*Load(text, options)), saved) << text;
}

TEST(Xml, ReadsEveryEncoding)
{
    const std::string declared = "<?xml version=\"1.0\" encoding=\"";
    const std::string cases[] = {
        declared + "UTF-8\"?><a>\xD0\xB9</a>",
        "\xEF\xBB\xBF" + declared + "utf-16\"?><a>\xD0\xB9</a>",
        declared + "utf-16\"?><a>\xD0\xB9</a>",
        declared + "windows-1251\"?><a>\xE9</a>",
        declared + "koi8-r\"?><a>\xCA</a>",
        declared + "Shift_JIS\"?><a>\x84\x7A</a>",
        declared + "gb18030\"?><a>\xA7\xDB</a>",
        "\xFF\xFE" + ToWide(declared + "utf-16\"?><a>") + "\x39\x04" + ToWide("</a>"),
        ToWide(declared + "utf-8\"?><a>") + "\x39\x04" + ToWide("</a>"),
    };
    for (const std::string& text : cases) EXPECT_EQ(GetInnerText(Load(text)->GetRoot()), u"й") << text;
    // Characters of three and four bytes.
    EXPECT_EQ(GetInnerText(Load(declared + "gb18030\"?><a>\x81\x30\x86\x38</a>")->GetRoot()), u"À");
    EXPECT_EQ(GetInnerText(Load(declared + "EUC-JP\"?><a>\x8F\xB0\xA1</a>")->GetRoot()), u"\u4E02");
}

TEST(Xml, TextsArriveInPiecesOfAnySize)
{
    const std::string text = "<?xml version=\"1.0\" encoding=\"EUC-JP\"?><!DOCTYPE a [<!ENTITY own \"x>\">]>"
                             "<a t=\"&nosuch;\">\x8F\xB0\xA1&eacute;&own;<b/>&other;&own;&eacute;</a>";
    for (std::size_t size = 1; size < text.size(); ++size) {
        const DocumentPtr document = MakeRef<Document>();
        for (std::size_t start = 0; start < text.size(); start += size)
            document->LoadChunk(*Tools::MakeStream(text.substr(start, size)), start + size >= text.size());
        ASSERT_EQ(document->GetRoot()->GetAttributeValue(u"t"), u"&nosuch;") << size;
        ASSERT_EQ(GetInnerText(document->GetRoot()), u"\u4E02éx>&other;x>é") << size;
    }
}

TEST(Xml, DamagedTextIsAnError)
{
    std::string bomb = "<!DOCTYPE a [<!ENTITY e0 \"0123456789\">";
    for (int level = 1; level < 12; ++level) {
        const std::string inner = "&e" + std::to_string(level - 1) + ";";
        bomb += "<!ENTITY e" + std::to_string(level) + " \"";
        for (int count = 0; count < 10; ++count) bomb += inner;
        bomb += "\">";
    }
    std::string deep;
    for (int level = 0; level < 100000; ++level) deep += "<a>";
    for (const std::string& text :
         {""s, "no text"s, "<a><b></a>"s, "<a>x"s, "<a>&nbsp;</a>"s, bomb + "]><a>&e11;</a>", deep})
        EXPECT_EQ(Tools::CodeOf([&] { Load(text); }), Error::InvalidFormat) << text.substr(0, 50);
    // What came before stays.
    const DocumentPtr document = MakeRef<Document>();
    const std::string text = "<a><b>x</b><c>y";
    EXPECT_EQ(Tools::CodeOf([&] { document->LoadFromMemory(text.data(), text.size()); }), Error::InvalidFormat);
    EXPECT_EQ(GetInnerText(document->GetRoot()), u"xy");
    // The next load starts afresh.
    document->LoadFromMemory("<d/>", 4);
    EXPECT_EQ(document->GetRoot()->GetName(), u"d");
}

TEST(Xml, OneTextFromSeveralStreams)
{
    const DocumentPtr document = MakeRef<Document>();
    for (const char* part : {"<a x=\"1\"><b>t", "ext</b>", "<c/></a>"})
        document->LoadChunk(*Tools::MakeStream(part), false);
    document->LoadChunk(*Tools::MakeStream("<e y=\"2\"><f/></e>"), true);
    EXPECT_EQ(Save(*document), "<e y=\"2\"><b>text</b><c/><f/></e>");
    document->Load(*Tools::MakeStream("<?xml version=\"1.0\"?><a x=\"1\"><b/>"), true);
    EXPECT_EQ(Save(*document), "<a x=\"1\"/>");
}

TEST(Xml, SavesInTheRightForm)
{
    const DocumentPtr document = Load("<?xml version=\"1.0\" encoding=\"utf-8\"?><r><a/><b>t</b><p>x<i/>y</p></r>");
    EXPECT_EQ(Save(*document, true, true),
              "\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<r>\n\t<a/>\n\t<b>t</b>\n\t<p>x<i/>y</p>\n</r>");
    Node& declaration = *document->GetPrologNode()->GetFirstChild();
    declaration.SetAttribute(u"encoding", u"windows-1251");
    EXPECT_TRUE(Save(*document).starts_with("<?xml version=\"1.0\" encoding=\"utf-8\"?><r>"));
    declaration.SetAttribute(u"encoding", u"UTF-16");
    EXPECT_EQ(Save(*document).substr(0, 12), "\xFF\xFE" + ToWide("<?xml"));
    EXPECT_EQ(Save(*Load(Save(*document))), Save(*document));

    const DocumentPtr closed = MakeRef<Document>(nullptr, true);
    Node& root = *closed->GetRoot(u"a");
    root.AddChild(u"x", NodeType::Comment)->SetValue(u"a--b-");
    root.AddChild(u"x", NodeType::CDATA)->SetValue(u"a]]>\u0002b");
    root.AppendText(u"\u0001\xD800z");
    root.AddChild(u"e");
    EXPECT_EQ(Save(*closed), "<a><!--a- -b- --><![CDATA[a]]]]><![CDATA[>\xEF\xBF\xBD"
                             "b]]>&#xFFFD;&#xFFFD;z<e></e></a>");
    EXPECT_EQ(Tools::CodeOf([] { Save(*MakeRef<Document>()); }), Error::InvalidUse);

    const StreamPtr stream = CreateMemoryStream();
    closed->SaveStartTag(*stream, true);
    closed->SaveNode(*stream, *root.GetLastChild());
    closed->SaveStartTag(*stream, false);
    EXPECT_EQ(Tools::ReadAll(*stream), "<a><e></e></a>");
}

TEST(Xml, ChildrenMove)
{
    const auto order = [](std::uint32_t from, std::uint32_t to) {
        const DocumentPtr document = Load("<r><a/><b/><c/><d/></r>");
        document->GetRoot()->MoveChild(from, to);
        std::string names;
        for (std::uint32_t index = 0; index < 4; ++index)
            names += char(document->GetRoot()->GetChild(index)->GetName()[0]);
        return names;
    };
    EXPECT_EQ(order(0, 3), "bcda");
    EXPECT_EQ(order(1, 2), "acbd");
    EXPECT_EQ(order(3, 1), "adbc");
    EXPECT_EQ(order(2, 2), "abcd");
    EXPECT_EQ(Tools::CodeOf([&] { order(0, 4); }), Error::InvalidParam);

    const DocumentPtr document = Load("<r><a><x/></a><b/></r>");
    Node& root = *document->GetRoot();
    Node& a = *root.FindChild(u"a");
    EXPECT_EQ(root.FindChild(u"b", 1), nullptr);
    EXPECT_EQ(Tools::CodeOf([&] { root.AttachChild(a); }), Error::InvalidUse);
    root.RemoveChild(a);
    EXPECT_EQ(Tools::CodeOf([&] { a.FindChild(u"x")->AttachChild(a); }), Error::InvalidUse);
    root.FindChild(u"b")->AttachChild(a);
    root.CopyFrom(*root.FindByPath(u"/b/a"), true);
    EXPECT_EQ(Save(*document), "<a><x/></a>");
    for (const std::u16string_view name : {u"1a", u"", u"a b"})
        EXPECT_EQ(Tools::CodeOf([&] { root.AddChild(name); }), Error::InvalidFormat);
}

/// Searches by number go on from the last hit, which changes must not lead astray.
TEST(Xml, ChildrenAreFoundByNumberAfterChanges)
{
    const DocumentPtr document = Load("<r xmlns:p='u'><a/><p:a/><b/><a/><p:a/><a/></r>");
    Node& root = *document->GetRoot();
    const auto check = [&](const char* change) {
        for (const int last : {2, 0, 1, 3}) {
            std::vector<Node*> children, named, spaced;
            for (Node* child = root.GetFirstChild(); child; child = child->GetNextSibling()) {
                children.push_back(child);
                if (child->GetName() == u"a") named.push_back(child);
                if (NodeMatches(child, u"a", u"u")) spaced.push_back(child);
            }
            for (std::uint32_t index = 0; index < children.size(); ++index)
                ASSERT_EQ(root.GetChild(index), children[index]) << change;
            for (const int index : {0, last, 1, last}) {
                const auto expected = [&](const std::vector<Node*>& nodes) {
                    return std::size_t(index) < nodes.size() ? nodes[std::size_t(index)] : nullptr;
                };
                ASSERT_EQ(FindOrCreateChild(root, u"a", false, std::uint32_t(index)), expected(named)) << change;
                ASSERT_EQ(FindChildElement(root, u"a", u"u", false, std::uint32_t(index)), expected(spaced)) << change;
            }
        }
    };
    check("none");
    root.AddChild(u"a");
    check("appended");
    root.GetChild(0)->SetName(u"b");
    check("renamed");
    Node& taken = *root.GetChild(3);
    root.RemoveChild(taken);
    check("removed");
    root.AttachChild(taken, root.GetFirstChild());
    check("put in front");
    root.SetAttribute(u"xmlns:p", u"v");
    check("other namespace");
    root.GetChild(2)->CopyFrom(*root.GetChild(0), true);
    check("overwritten");
}

TEST(Xml, LargeSheetsAreMadeAndReadByNumber)
{
    constexpr std::uint32_t rows = 50'000, cells = 10;
    const DocumentPtr document = MakeRef<Document>();
    Node& sheet = *document->GetRoot(u"sheet");
    const auto measure = [](auto action) {
        const std::clock_t start = std::clock();
        action();
        return std::clock() - start;
    };
    const auto by_number = measure([&] {
        for (int pass = 0; pass < 2; ++pass)
            for (std::uint32_t row = 0; row < rows; ++row)
                for (std::uint32_t cell = 0; cell < cells; ++cell)
                    FindOrCreateChild(*FindOrCreateChild(sheet, u"row", true, row), u"c", true, cell);
    });
    std::uint32_t count = 0;
    const auto by_links = measure([&] {
        for (Node* row = sheet.GetFirstChild(); row; row = row->GetNextSibling())
            for (Node* cell = row->GetFirstChild(); cell; cell = cell->GetNextSibling()) ++count;
    });
    EXPECT_EQ(count, rows * cells);
    // Searching from the first row each time takes ten thousand times as long.
    EXPECT_LT(by_number, 500 * by_links);
}

TEST(Xml, TellsItsOwnerOfChanges)
{
    Notes notes;
    const DocumentPtr document = MakeRef<Document>(&notes);
    document->LoadFromMemory("<a x=\"1\"/>", 10);
    document->GetRoot()->RemoveAttribute(u"x");
    document->GetRoot()->SetAttributeDouble(u"y", 1.5);
    EXPECT_EQ(Save(*document), "<a y=\"1.50000\"/>");
    Save(*document);
    EXPECT_EQ(notes.heard, "sms");
}

TEST(Xml, NamespacesDecide)
{
    const DocumentPtr document = Load("<x:a xmlns:x=\"urn:u\" xmlns=\"urn:d\"><x:b id=\"7\"/><b/></x:a>");
    Node& root = *document->GetRoot();
    Node* b = FindChildElement(root, u"b", u"urn:u");
    ASSERT_TRUE(b);
    EXPECT_EQ(b->GetName(), u"x:b");
    EXPECT_EQ(GetAttributeIntNS(b, u"id", u"urn:u"), 7);
    EXPECT_EQ(FindChildElement(root, u"b", u"urn:u", false, 1), nullptr);
    EXPECT_EQ(Tools::CodeOf([&] { FindChildElement(root, u"b", u"urn:u", true, 2); }), Error::InvalidUse);
    EXPECT_EQ(FindChildElement(root, u"b", u"urn:u", true, 1)->GetName(), u"x:b");
    EXPECT_EQ(FindChildElement(root, u"b", u"urn:u", true, 1), root.GetLastChild());
    // A default namespace has no prefix to write.
    EXPECT_EQ(FindChildElement(root, u"c", u"urn:d", true), nullptr);
    EXPECT_EQ(root.LookupPrefix(u"urn:u"), u"x");
    EXPECT_EQ(b->LookupNamespace(u"x", true), u"");

    EXPECT_EQ(GetInnerText(Load("<a><b>x</b><c>y</c></a>")->GetRoot(), u", "), u"x, y");
    EXPECT_EQ(GetInnerText(Load("<a>t<b>x</b></a>")->GetRoot(), u", "), u"tx");
    EXPECT_EQ(Tools::ReadAll(*GetTextAsStream(Load("<a>\nAP8\n Q\n</a>")->GetRoot())), "\0\xFF\x10"s);
}
