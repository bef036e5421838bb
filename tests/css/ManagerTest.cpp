/*
 * Feeds sheets to CManager and checks which properties an element and its ::before receive, and
 * which font file is found for a family and weight. Style makes a new manager, adds the sheet and
 * applies it to an SElement, whose parent pointers form the tree that selectors are compared with.
 * As properties are appended to a string, the tests see their order and not just the winner. The
 * last test reads sheets from bytes in several encodings.
 */
#include "css/Manager.h"

#include "base/Unicode.h"

#include <gtest/gtest.h>

namespace QV::CSS {
namespace {

/// An element that writes down what it is given.
struct SElement final : INodeStyler {
    SElement(SElement* above, std::string_view name, std::map<std::u16string, std::string, std::less<>> values = {})
        : parent(above),
          tag(name),
          attributes(std::move(values))
    {}
    std::string GetTagName() override { return tag; }
    INodeStyler* GetParentStyler() override { return parent; }
    std::string GetAttribute(std::u16string_view name) override
    {
        const auto found = attributes.find(name);
        return found == attributes.end() ? std::string() : found->second;
    }
    bool HasAttribute(std::u16string_view name) override { return attributes.contains(name); }
    void SetProperty(std::string_view name, std::string_view value) override
    {
        given += std::string(name) + ':' + std::string(value) + ' ';
    }
    std::uint32_t GetChildIndex(std::uint32_t* of) override
    {
        if (of) *of = count;
        return index;
    }
    INodeStyler* GetPseudoElement(PseudoElement which) override
    {
        // Rules for other pseudo-elements have nowhere to go, nor have those for ::before until a
        // test sets it.
        return which == PseudoElement::Before ? before.get() : nullptr;
    }

    SElement* parent;
    std::string tag;
    std::map<std::u16string, std::string, std::less<>> attributes;
    std::uint32_t index = 1, count = 1;
    std::unique_ptr<SElement> before;
    std::string given;
};

std::string Style(SElement& element, std::string_view sheet, std::string_view inline_style = {})
{
    CManager manager;
    manager.AddStylesheetText(sheet);
    // One test may style the same element many times, so what earlier calls gave must go. What its
    // ::before was given stays.
    element.given.clear();
    manager.ApplyStyles(element, inline_style);
    return element.given;
}

TEST(CssManager, AppliesTheStrongestLast)
{
    SElement p(nullptr, "P", {{u"class", "x z"}, {u"id", "y"}});
    // Types come first, then classes, the id and the inline style. Rules of equal strength keep
    // their order in the sheet, and !important does not move a:4 behind a:1.
    EXPECT_EQ(Style(p, "#y {a: 1} .x {a: 2} p {a: 3} .x {a: 4 !important}", "a: 5"), "a:3 a:2 a:4 a:1 a:5 ");
    // Once, as strong as its best selector.
    EXPECT_EQ(Style(p, "p, .x, p.x {a: 1} .z.x {a: 2} .x {a: 3}"), "a:3 a:1 a:2 ");
}

TEST(CssManager, GivesPseudoElementsTheirOwn)
{
    SElement link(nullptr, "a");
    link.before = std::make_unique<SElement>(nullptr, "a");
    EXPECT_EQ(Style(link, "a::before, a {a: 1} a:before {b: 2} a::after {c: 3} a::first-letter {d: 4}"), "a:1 ");
    EXPECT_EQ(link.before->given, "a:1 b:2 ");
}

TEST(CssManager, ComparesSelectorsWithTheElementAndThoseAround)
{
    SElement top(nullptr, "div", {{u"class", "x"}}), outer(&top, "section"), inner(&outer, "div"), list(&inner, "ul");
    SElement item(&list, "li", {{u"href", ""}, {u"title", "T"}});
    // Second of four is third from the end, which is why nth-last-child(odd) fits and
    // nth-child(odd) does not.
    item.index = 2;
    item.count = 4;
    const std::pair<const char*, bool> cases[] = {
        {"li", true},
        {"*", false},
        {"div li", true},
        {"div > li", false},
        {"div > ul > li", true},
        {"div.x li", true},
        {"section.x li", false},
        // Another div stands nearer, but not below a section's parent.
        {"div > section li", true},
        {"div > section > div li", true},
        {"div div div li", false},
        {"* > ul li", true},
        {"li:nth-child(2)", true},
        {"li:nth-child( ODD )", false},
        {"li:nth-last-child(odd)", true},
        {"li:nth-child(2n)", false},
        {"li:first-child", false},
        {"li:link", false},
        {"li[HREF]", true},
        {"li[title=t]", false},
        {"li[title='T']", true},
        {"li:not(.a)", false},
        {"li + li", false},
        {"svg|li", false},
    };
    for (const auto& [selector, fits] : cases)
        EXPECT_EQ(Style(item, std::string(selector) + "{a: b}") != "", fits) << selector;
}

TEST(CssManager, EndsWhereSheetsWouldTakeForEver)
{
    CManager manager;
    manager.AddStylesheetText("p{a:" + std::string(1'000'000, 'b') + "}");
    SElement p(nullptr, "p");
    const auto style_many = [&] {
        // One manager serves all calls, which together would hand over a thousand times a million
        // characters. Clearing what was given keeps the element itself small meanwhile.
        for (int count = 0; count < 1000; ++count, p.given.clear()) manager.ApplyStyles(p);
    };
    EXPECT_THROW(style_many(), CException);
}

TEST(CssManager, FindsFontsOfSheets)
{
    CManager manager;
    // Of the first list, b,1.ttf is the one expected: local(x) and the WOFF file are passed over,
    // and the quoted comma does not split the address, which is then resolved against the folder
    // of the sheet.
    manager.AddStylesheet(MakeRef<CStylesheet>(
        "@font-face {font-family: My Font; src: local(x), url(a.woff) format('woff'), url('b,1.ttf')"
        "format(\"TrueType\")}"
        "@font-face {font-family: 'my font'; src: url(bold.ttf); font-weight: bold}"
        "@font-face {font-family: Other; src: url(c.otf) format(opentype)}",
        u"\\\\qv\\epub\\OEBPS\\css\\a.css"));
    const auto find = [&](std::u16string_view family, std::uint32_t weight) {
        const std::u16string* file = manager.FindFontFile(family, MakeStyleWord(weight, 5, 0));
        return file ? ToUtf8(*file) : "";
    };
    EXPECT_EQ(find(u"MY font", 400), "\\\\qv\\epub\\OEBPS\\css\\b,1.ttf");
    EXPECT_EQ(find(u"my font", 500), find(u"my font", 400));
    // The bold face is taken at 600; 550 still gets the normal one.
    EXPECT_EQ(find(u"my font", 550), find(u"my font", 400));
    EXPECT_EQ(find(u"my font", 600), "\\\\qv\\epub\\OEBPS\\css\\bold.ttf");
    EXPECT_EQ(find(u"other", 400), "");
}

TEST(CssStylesheet, ReadsFilesInTheirEncoding)
{
    const auto read = [](std::string_view bytes) -> std::string {
        const auto sheet = CreateStylesheetFromStream(*CreateMemoryStream(bytes.data(), bytes.size()));
        return sheet && !sheet->GetRules().empty() ? sheet->GetRules()[0].declarations.at(0).value : "";
    };
    EXPECT_EQ(read("p{a:'→'}"), "\"→\"");
    EXPECT_EQ(read("\xEF\xBB\xBFp{a:'→'}"), "\"→\"");
    // A lone 0x80 is not valid UTF-8. It is read as Windows-1252, where it is the euro sign.
    EXPECT_EQ(read("p{a:'\x80'}"), "\"€\"");
    // The length is given because the text holds zero bytes, and without it the view would end at
    // the first of them.
    EXPECT_EQ(read(std::string_view("\xFF\xFEp\0{\0a\0:\0'\0\x92\x21'\0}\0", 18)), "\"→\"");
    EXPECT_EQ(read(" <STYLE type='text/css'>\r\n p{a:b}</style>"), "b");
    EXPECT_EQ(read(""), "");
}

} // namespace
} // namespace QV::CSS
