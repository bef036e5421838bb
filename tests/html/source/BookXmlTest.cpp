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
    for (const std::string lost : {"", "&", "<a>&", "<a b=&></a>", "<a></b>"})
        EXPECT_THROW(read(lost), CException) << lost;
}
