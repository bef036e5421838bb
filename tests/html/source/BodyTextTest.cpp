#include "html/source/BodyTextExtractor.h"

#include "TestTools.h"

#include <gtest/gtest.h>

using namespace QV::XHTML;

TEST(BodyText, KeepsWordsWholeAndParagraphsApart)
{
    const auto extract = [](bool is_xml, const char* source) {
        return CBodyTextExtractor(is_xml).Extract(*Tools::MakeStream(source));
    };
    EXPECT_EQ(extract(false, "<title>No</title><style>p {}</style><p><b>O</b>nce<br>upon<!-- not --> <i>a</i>\n\t time"
                             "<script>x</script><table><td>1<td>2</table>"),
              u" Once upon a time 1 2 ");
    EXPECT_EQ(extract(true, "<FictionBook><description>no</description><body><p>a<emphasis>b</emphasis></p><p><style "
                            "name='x'>c</style></p>"
                            "</body><body><p>d</p></body></FictionBook>"),
              u" ab c d ");
    EXPECT_EQ(Tools::CodeOf([&] { extract(true, "words"); }), QV::Error::InvalidFormat);
}
