#include "html/source/BookXml.h"

#include "TestTools.h"
#include "platform/xml/XmlFunctions.h"

#include <gtest/gtest.h>

using namespace QV;

TEST(BookXml, SingleSignsCostNoBook)
{
    const auto read = [](const std::string& text) {
        const XML::DocumentPtr book = XHTML::LoadBookXml(*Tools::MakeStream(text), XML::LoadOption::NamedCharacters);
        return XML::GetInnerText(book->GetRoot());
    };
    const struct {
        std::string text;
        std::u16string_view words;
    } cases[] = {
        {"<a>R&D, AT&T; &amp; &#65;&eacute;</a>", u"R&D, AT&T; & Aé"},
        {"<a>&; &#; &#8;&#xFFFF;& <![CDATA[b&c]]><!-- & --></a>", u"&; &#; & b&c"},
        {"<a>1 < 2<b/> <3 <</a>", u"1 < 2 <3 <"},
        {"\r\n <?xml version='1.0'?><a>b</a>", u"b"},
        {"<a>b\x08\x1F"
         "c</a>",
         u"bc"},
        {"<?xml version='1.0' encoding='utf-8'?><a>caf\xE9</a>", u"café"},
        {"<?xml version='1.0' encoding='windows-1251'?><a>\xC4\xE0 & \xC4\xE0</a>", u"Да & Да"},
    };
    for (const auto& [text, words] : cases) EXPECT_EQ(read(text), words) << text;
    for (const std::string lost : {"", "&", "< a>"}) EXPECT_THROW(read(lost), CException) << lost;
}

TEST(BookXml, TagsThatAreMissingOrWrongCostNoText)
{
    const std::pair<std::string, std::string> cases[] = {
        {"<a><b>1<c>2</b>3</c>4", "<a><b>1<c>2</c></b>34</a>"},
        {"<a>1</b></x>2<b", "<a>12<b/></a>"},
        {"<!DOCTYPE a><!DOCTYPE b><a>1", "<a>1</a>"},
        {"<a><!-- -- -->1<!-- 2<![CDATA[3]]></a>4", "<a>1 23</a>"},
        {"<a b=1 b='2' c d=\"&<'\" e=\"3>4<f g='5/></a>",
         "<a b=\"1\" d=\"&amp;&lt;&apos;\" e=\"3\">4<f g=\"5/\"/></a>"},
        // An unknown element may stand anywhere, emphasis around paragraphs, too.
        {"<a><i><p>1</p><p>2<u>3</u><p>4</i></a>", "<a><i><p>1</p><p>2<u>3</u></p><p>4</p></i></a>"},
        // Each paragraph and section would else hold all that follow.
        {"<a><body><section><title><p>1<section><p>2<empty-line>3<p>4<image x='5'>6<body>7",
         "<a><body><section><title><p>1</p></title><section><p>2<empty-line/>3</p>"
         "<p>4<image x=\"5\"/>6</p></section></section></body><body>7</body></a>"},
    };
    for (const auto& [text, mended] : cases) {
        const XML::DocumentPtr book = XHTML::LoadBookXml(*Tools::MakeStream(text), XML::LoadOption::WhiteSpace);
        const StreamPtr saved = CreateMemoryStream();
        book->SaveNode(*saved, *book->GetRoot());
        EXPECT_EQ(ReadWholeStream(*saved), mended) << text;
    }
}
