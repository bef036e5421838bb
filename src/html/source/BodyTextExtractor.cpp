#include "html/source/BodyTextExtractor.h"

#include "html/source/BookXml.h"
#include "html/source/HtmlDocument.h"

#include <set>

namespace QV::XHTML {

namespace {

/// They stand in the middle of words. Of all others no word goes on behind them.
bool IsInline(std::u16string_view element)
{
    static const std::set<std::u16string_view> names{
        u"a",   u"abbr", u"acronym", u"b",        u"bdi",   u"bdo",  u"big",    u"cite",          u"code",   u"data",
        u"del", u"dfn",  u"em",      u"emphasis", u"font",  u"i",    u"ins",    u"kbd",           u"mark",   u"nobr",
        u"q",   u"ruby", u"s",       u"samp",     u"small", u"span", u"strike", u"strikethrough", u"strong", u"style",
        u"sub", u"sup",  u"time",    u"tt",       u"u",     u"var",  u"wbr"};
    return names.contains(element);
}

bool HasNoText(std::u16string_view element)
{
    return element == u"script" || element == u"style" || element == u"template";
}

/// `is_book`: an FB2 book, whose "style" elements mark words.
std::u16string ReadBodies(const XML::Node& root, bool is_book)
{
    std::u16string text;
    std::uint32_t bodies = 0;
    const auto pass = [&](const XML::Node& element, std::int32_t step) {
        const std::u16string_view name = element.GetLocalName();
        if (name == u"body") bodies += std::uint32_t(step);
        if (!IsInline(name)) text += u' ';
    };
    for (const XML::Node* node = &root; node;) {
        const XML::NodeType type = node->GetType();
        const bool is_element = type == XML::NodeType::Element;
        if (bodies && (type == XML::NodeType::Text || type == XML::NodeType::CDATA)) text += node->GetValue();
        if (is_element) pass(*node, 1);
        const bool has_text = is_element && (is_book || !HasNoText(node->GetLocalName()));
        if (const XML::Node* child = has_text ? node->GetFirstChild() : nullptr) {
            node = child;
            continue;
        }
        if (is_element) pass(*node, -1);
        while (node != &root && !node->GetNextSibling()) pass(*(node = node->GetParent()), -1);
        node = node == &root ? nullptr : node->GetNextSibling();
    }
    return text;
}

} // namespace

std::u16string CBodyTextExtractor::Extract(IStream& stream, std::uint32_t code_page) const
{
    CHTMLDocument page;
    XML::DocumentPtr book;
    if (is_xml_)
        book = LoadBookXml(stream, XML::LoadOption::WhiteSpace | XML::LoadOption::NamedCharacters);
    else
        page.ParseStream(stream, code_page);
    const XML::Node* root = is_xml_ ? book->GetRoot() : page.GetRoot();
    if (!root) ThrowError(Error::InvalidFormat);
    return JoinBlanks(ReadBodies(*root, is_xml_));
}

std::u16string JoinBlanks(std::u16string_view text)
{
    std::u16string joined;
    joined.reserve(text.size());
    for (const char16_t unit : text) {
        // Nobody types soft hyphens to find a word.
        if (unit == u'\u00AD') continue;
        const bool is_blank = unit == u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r';
        if (!is_blank)
            joined += unit;
        else if (!joined.ends_with(u' '))
            joined += u' ';
    }
    return joined;
}

} // namespace QV::XHTML
