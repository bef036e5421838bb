/*
 * Walks style values with CValueReader and compares them as text. Describe looks at the kind of
 * the current value, takes the data that belongs to that kind and calls Next, until the kind is
 * End, so one case covers a whole sequence. ReadFontFamilies is checked separately, by the
 * comma-separated names it returns.
 */
#include "css/ValueReader.h"

#include <gmock/gmock.h>

namespace QV::CSS {
namespace {

using testing::ElementsAre;

/// Each value as the reader classifies it, with what belongs to its kind.
std::string Describe(std::string_view text)
{
    std::string result;
    for (CValueReader reader(text); reader.GetKind() != ValueKind::End; reader.Next()) {
        if (!result.empty()) result += ' ';
        switch (reader.GetKind()) {
        case ValueKind::ListStart: result += '('; break;
        case ValueKind::ListEnd: result += ')'; break;
        case ValueKind::String: result += "string:" + reader.GetText(); break;
        case ValueKind::Keyword:
            // Group and id are written as bare numbers, so renumbering the keywords can change the
            // expected 4.4, 7.0 and 0.3.
            result += "word:" + std::to_string(int(reader.GetGroup())) + "." + std::to_string(reader.GetId());
            break;
        case ValueKind::Number: result += "number:" + std::to_string(reader.GetNumber()).substr(0, 4); break;
        case ValueKind::Percentage: result += "part:" + std::to_string(reader.GetNumber()).substr(0, 4); break;
        // The text is cut and not rounded: 2.5cm is 70.866 points and becomes 70.86. Pixels count
        // as points here, 12px giving 12.00.
        case ValueKind::Dimension: result += "points:" + std::to_string(reader.GetPoints()).substr(0, 5); break;
        case ValueKind::Color: result += "color"; break;
        case ValueKind::Format: result += "format:" + reader.GetText(); break;
        case ValueKind::Url: result += "url:" + reader.GetText(); break;
        default: result += "?";
        }
    }
    return result;
}

TEST(CssValueReader, TellsValuesApart)
{
    // A comma or slash puts a list start before the value in front of it, and the list ends after
    // the first value that no separator follows. If the text ends there, no list end comes.
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"  \t", ""},
        {"12px/1.5 Arial", "( points:12.00 number:1.50 ) string:Arial"},
        {"Arial, 'Courier New', monospace", "( string:Arial string:Courier New word:4.4"},
        {"a, b c", "( string:a string:b ) string:c"},
        {"BOLD inherit", "word:7.0 word:0.3"},
        {"50% 2.5cm 1in -.5em", "part:0.50 points:70.86 points:72.00 points:-0.50"},
        {"+3 3e2px 5rem --", "string:+3 string:3e2px string:5rem string:--"},
        {"1-2 #-1-1-1", "number:1.00 string:#-1-1-1"},
        {"rgb( 255 , 0 , 0 ) DarkBlue #abc transparent red-hot", "color color color color string:red-hot"},
        {"url('a b.png') url(c(1).png) URL( )", "url:a b.png url:c(1).png url: "},
        {"format( \"truetype\" ) format('woff')", "format:truetype format:'woff'"},
        {", 'open", "( ( string:open"},
        {"\"", "string:"},
        {"12px/", "( points:12.00"},
    };
    for (const auto& [text, values] : cases) EXPECT_EQ(Describe(text), values) << text;
}

TEST(CssValueReader, ReadsFontFamilies)
{
    // Generic names become real fonts: serif turns into Times New Roman and, further down,
    // monospace into Courier New.
    EXPECT_EQ(ReadFontFamilies("Times New\n Roman, serif"), u"Times New Roman,Times New Roman");
    EXPECT_EQ(ReadFontFamilies("'Gill Sans, Bold', Arial Black,, \"ＭＳ 明朝\""),
              u"Gill Sans, Bold,Arial Black,ＭＳ 明朝");
    EXPECT_EQ(ReadFontFamilies("inherit"), u"");
    EXPECT_EQ(ReadFontFamilies("var(--mine, x), monospace"), u"Courier New");
}

} // namespace
} // namespace QV::CSS
