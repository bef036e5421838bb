/*
 * Parses style texts and compares the result with a short written form. The two Write functions
 * turn declarations, and whole sheets with their imports and selectors, into one line, so that a
 * case shows what was kept and what was dropped. The tests cover how values are rewritten, where
 * parsing resumes after malformed input and how relative addresses are resolved.
 */
#include "css/Parser.h"

#include <gtest/gtest.h>

namespace QV::CSS {
namespace {

std::string Write(const std::vector<SDeclaration>& declarations)
{
    std::string text;
    for (const SDeclaration& declaration : declarations) text += declaration.name + ":" + declaration.value + ";";
    return text;
}

std::string Write(const SSheet& sheet)
{
    std::string text;
    for (const std::string& address : sheet.imports) text += "@" + address + " ";
    for (const SRule& rule : sheet.rules) {
        for (const SSelector& selector : rule.selectors) {
            // The sign says whether the selector is usable and the number counts its compounds:
            // "p:hover, q > r s" becomes -1+3. An @font-face rule has no selectors and starts with
            // the brace.
            text += selector.is_usable ? "+" : "-";
            text += std::to_string(selector.compounds.size());
        }
        text += "{" + Write(rule.declarations) + "}";
    }
    return text;
}

TEST(CssParser, WritesValuesForTheReader)
{
    // Strings are written in the kind of quotes they do not contain; with both kinds inside, the '
    // becomes ’. A bare 1rem or 90deg drops its declaration, but inside a function, as in
    // rotate(90deg), the unit passes.
    const std::pair<const char*, const char*> cases[] = {
        {"COLOR : Red", "color:Red;"},
        {"font: 12px / 1.5 Arial,serif ! important", "font:12px/ 1.5 Arial, serif;"},
        {"a: rgb(0 0 255); b: rgb( 255 , 0 , 0 )", "a:rgb(0 0 255);b:rgb(255,0,0);"},
        {"content: '\"'; content: '\\2192 a\\'b'; content: '\"\\''", "content:'\"';content:\"→a'b\";content:'\"’';"},
        {"background: url( a\\ b.png ) url(\"c(1).png\")", "background:url(a b.png) url(\"c(1).png\");"},
        {"font-family: Arial\\ Black; color: red\\9", "font-family:\"Arial Black\";color:\"red\t\";"},
        {"a: 1rem; b: 90deg; c: 5vw 2px; d: 1px\\9; e: rotate(90deg)", "e:rotate(90deg);"},
        {"a; b:; :c; *d: e; f: g h: i; j: {k: l}; m: n", "m:n;"},
        {"a: b(c; d: e", "a:b(c;d:e);"},
        {"a/**/:/* ; */b", "a:b;"},
        {"a: 'x\ny; b: c; d: e", "b:c;d:e;"},
        {"@x {a: b} c: d; @y z; e: f } g: h; i: j", "c:d;i:j;"},
        {"filter: alpha(opacity=50)", "filter:alpha(opacity=50);"},
    };
    for (const auto& [text, values] : cases) EXPECT_EQ(Write(ParseDeclarations(text)), values) << text;
}

TEST(CssParser, GoesOnBehindWhatIsMalformed)
{
    // A malformed selector list takes its block with it: after a stray }, the rule for q is lost
    // and the one for r is read again. A block still open at the end counts, so "q {d: e" gives a
    // rule.
    const std::pair<const char*, const char*> cases[] = {
        {"@charset 'x'; @import url(a.css) print; @import 'b.css'; p {a: b} @import 'c.css';",
         "@a.css @b.css +1{a:b;}"},
        {"@import 'a' only screen and (max-width: 9px); @import 'b' tv, ALL; @import 'c' layer(x) print; @import 'd' "
         "tv;"
         "@import 'e' layer;",
         "@b @c @e "},
        {"<!-- p {a: '}'; b: c} --> q {d: e", "+1{a:\"}\";b:c;}+1{d:e;}"},
        {"@media print {p {a: b} q {c: d}} p {e: f}", "+1{e:f;}"},
        {"@font-face {src: url(x)} ;p {a: b} p {c: d}", "{src:url(x);}+1{c:d;}"},
        {"p, {a: b} p..q {a: b} p:hover, q > r s {c: d} a + b, c ~ d, x[y^=z], n|m {e: f}", "-1+3{c:d;}-2-2-1-1{e:f;}"},
        {"p {a: b; {c: d} e: f; g: h} } q {i: j} r {k: l}", "+1{a:b;g:h;}+1{k:l;}"},
        {"} p {a: b", ""},
        {"@media (((((", ""},
    };
    for (const auto& [text, rules] : cases) EXPECT_EQ(Write(ParseSheet(text)), rules) << text;
}

TEST(CssParser, AddressesCountFromTheSheet)
{
    // A resolved address with parentheses is written in quotes, as c(1).png shows, while #d and
    // the data: address stay as they are.
    const SSheet sheet = ParseSheet("p {a: url(../img/a%20b.png); b: url(' /c(1).png '); c: url(#d); d: url(data:x,y)}",
                                    CUri(u"http://a/css/"));
    EXPECT_EQ(Write(sheet),
              "+1{a:url(http://a/img/a%20b.png);b:url(\"http://a/c(1).png\");c:url(#d);d:url(data:x,y);}");
}

} // namespace
} // namespace QV::CSS
