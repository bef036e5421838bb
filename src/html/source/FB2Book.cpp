#include "html/source/FB2Book.h"

#include "base/Guards.h"
#include "content/documents/DocLinks.h"
#include "html/Limits.h"
#include "html/source/BodyTextExtractor.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"

#include <set>

namespace QV::FB {

namespace {

bool IsNamed(const XML::Node& node, std::u16string_view name)
{
    return node.GetType() == XML::NodeType::Element && node.GetLocalName() == name;
}

/// A section's title stands at its start.
const XML::Node* FindTitle(const XML::Node& section)
{
    int elements = 0;
    for (const XML::Node* child = section.GetFirstChild(); child && elements < 3; child = child->GetNextSibling()) {
        if (IsNamed(*child, u"title")) return child;
        elements += child->GetType() == XML::NodeType::Element;
    }
    return nullptr;
}

/// Its lines are elements, with blanks between them where the file is indented.
std::u16string MakeLabel(const XML::Node* title)
{
    std::u16string label;
    for (const XML::Node* line = title ? title->GetFirstChild() : nullptr; line; line = line->GetNextSibling()) {
        if (line->GetType() != XML::NodeType::Element) continue;
        const std::u16string inner = XHTML::JoinBlanks(XML::GetInnerText(line));
        const std::u16string_view text = TrimLeft(TrimRight(inner));
        if (!text.empty()) (label += label.empty() ? u"" : u". ") += text;
    }
    return label.empty() ? std::u16string(TrimLeft(TrimRight(XHTML::JoinBlanks(XML::GetInnerText(title))))) : label;
}

class COutlineBuilder {
public:
    explicit COutlineBuilder(const XML::Node& body)
    {
        const XML::Node* book = body.GetParent() ? body.GetParent() : &body;
        for (const XML::Node* node = book; node; node = XML::GetNextNode(*node, book))
            if (node->GetType() == XML::NodeType::Element && node->FindAttribute(u"id"))
                ids_.emplace(node->GetAttributeValue(u"id"));
    }

    void Add(XML::Node& element, CRCOutline& parent, std::uint32_t depth)
    {
        const bool is_body = IsNamed(element, u"body");
        for (XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling()) {
            if (IsNamed(*child, u"p")) return;
            const bool is_section = IsNamed(*child, u"section");
            if (!is_section && !(is_body && IsNamed(*child, u"title"))) continue;
            const XML::Node* title = is_section ? FindTitle(*child) : child;
            const std::u16string label = MakeLabel(title);
            CRCOutline* item = &parent;
            if (!label.empty()) {
                item = &parent.AddChild(label);
                item->SetExternalLink(u"#" + GetId(*child));
            }
            // What lies deeper than anybody reads joins the level above.
            if (is_section && depth < XHTML::Limits::Depth)
                Add(*child, depth < XHTML::Limits::OutlineDepth ? *item : parent, depth + 1);
        }
    }

private:
    std::u16string GetId(XML::Node& element)
    {
        if (!element.GetAttributeValue(u"id").empty()) return std::u16string(element.GetAttributeValue(u"id"));
        std::u16string id;
        do {
            id = std::u16string(element.GetLocalName()) + WidenString(std::to_string(++counter_));
        } while (!ids_.insert(id).second);
        element.SetAttribute(u"id", id);
        return id;
    }

    std::set<std::u16string> ids_;
    std::uint32_t counter_ = 0;
};

} // namespace

std::u16string GetLinkAttributeName(const XML::Node& book)
{
    const auto prefix = book.LookupPrefix(XML::LinkNamespace);
    return prefix && !prefix->empty() ? std::u16string(*prefix) + u":href" : u"href";
}

StreamPtr OpenBinary(std::u16string_view link, const XML::Node& book)
{
    if (!link.starts_with(u'#')) return nullptr;
    for (const XML::Node* child = book.GetFirstChild(); child; child = child->GetNextSibling())
        if (IsNamed(*child, u"binary") && child->GetAttributeValue(u"id") == link.substr(1))
            return XML::GetTextAsStream(child);
    return nullptr;
}

void BuildOutline(XML::Node& body, CRCOutline& parent)
{
    COutlineBuilder(body).Add(body, parent, 0);
}

} // namespace QV::FB
