/*
 * Finds elements and attributes by local name and namespace, walks the tree in the order of the
 * text and gathers text from it. Prefixes are resolved through the declarations on a node and its
 * ancestors, so a result depends on where the node hangs. The child functions search through
 * Node::FindElement and can add a child when the search stopped just short of the index asked for.
 * Nothing is kept between calls here.
 */
#include "platform/xml/XmlFunctions.h"

#include "base/Unicode.h"
#include "platform/streams/Base64.h"

namespace QV::XML {

namespace {

std::u16string_view GetAttributeNamespace(const Node& element, const Attribute& attribute)
{
    const auto prefix = attribute.GetPrefix();
    // An attribute without a prefix borrows the one of its element: `val` on an element `w:p` is
    // looked up under "w". If the element has no prefix either, the empty one asks for the default
    // namespace.
    return element.LookupNamespace(prefix ? *prefix : element.GetPrefix().value_or(u""));
}

} // namespace

std::optional<std::u16string_view> LookupPrefixOf(const Node* node, std::u16string_view uri)
{
    for (; node; node = node->GetParent())
        for (const Attribute* attribute = node->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            if (IsNamespaceDeclarationOf(*attribute, uri)) return attribute->GetLocalName();
    return std::nullopt;
}

bool IsNamespaceDeclarationOf(const Attribute& attribute, std::u16string_view uri)
{
    // A default declaration, plain `xmlns`, has no prefix and so never counts; with the test for
    // an empty value, an empty `uri` finds nothing.
    return !attribute.GetValue().empty() && attribute.GetPrefix() == u"xmlns" && attribute.GetValue() == uri;
}

bool NodeHasName(const Node* node, std::u16string_view name, NodeType type)
{
    return node && node->GetType() == type && node->GetName() == name;
}

bool NodeMatches(const Node* node, std::u16string_view local_name, std::u16string_view uri, NodeType type)
{
    if (!node || node->GetType() != type) return false;
    if (!local_name.empty() && node->GetLocalName() != local_name) return false;
    // Unlike in AttributeMatches, an empty `uri` is no wildcard: it fits only a node whose prefix
    // resolves to no namespace.
    return node->LookupNamespace(node->GetPrefix().value_or(u"")) == uri;
}

bool AttributeMatches(const Node& element, const Attribute& attribute, std::u16string_view local_name,
                      std::u16string_view uri)
{
    if (!local_name.empty() && attribute.GetLocalName() != local_name) return false;
    if (local_name.empty() && uri.empty()) return false;
    const std::u16string_view own = GetAttributeNamespace(element, attribute);
    return !own.empty() && (uri.empty() || own == uri);
}

Attribute* FindAttribute(const Node* element, std::u16string_view local_name, std::u16string_view uri)
{
    Attribute* attribute = element ? element->GetFirstAttribute() : nullptr;
    while (attribute && !AttributeMatches(*element, *attribute, local_name, uri))
        attribute = attribute->GetNextAttribute();
    return attribute;
}

std::optional<std::int32_t> GetAttributeIntNS(const Node* element, std::u16string_view local_name,
                                              std::u16string_view uri)
{
    const Attribute* attribute = FindAttribute(element, local_name, uri);
    // A value that can't be read as a number gives 0; only a missing attribute gives nullopt.
    return attribute ? std::optional(attribute->GetValueInt()) : std::nullopt;
}

std::optional<std::string> GetAttributeBinaryNS(const Node* element, std::u16string_view local_name,
                                                std::u16string_view uri)
{
    const Attribute* attribute = FindAttribute(element, local_name, uri);
    if (!attribute || attribute->GetValue().empty()) return std::nullopt;
    return DecodeBase64(ToUtf8(attribute->GetValue()));
}

Node* GetNextNode(const Node& node, const Node* top)
{
    if (node.GetFirstChild()) return node.GetFirstChild();
    // Without children, climb until a node has a following sibling. The climb ends at `top`, so
    // siblings of `top` itself are never returned.
    const Node* last = &node;
    while (last && last != top && !last->GetNextSibling()) last = last->GetParent();
    return last && last != top ? last->GetNextSibling() : nullptr;
}

Node* FindChildElement(Node& parent, std::u16string_view local_name, std::u16string_view uri, bool create,
                       std::uint32_t index)
{
    std::uint32_t found = 0;
    Node* child = parent.FindElement(local_name, uri, index, found);
    if (child || !create) return child;
    // After a failed search `found` is the number of matches. With two of them, index 2 adds the
    // third, while index 3 would leave a gap and throws.
    if (found != index) ThrowError(Error::InvalidUse);
    const auto prefix = LookupPrefixOf(&parent, uri);
    if (!prefix) return nullptr;
    return parent.AddChild(std::u16string(*prefix) + u":" + std::u16string(local_name));
}

Node* FindOrCreateChild(Node& parent, std::u16string_view name, bool create, std::uint32_t index)
{
    std::uint32_t found = 0;
    Node* child = parent.FindElement(name, std::nullopt, index, found);
    if (child || !create) return child;
    if (found != index) ThrowError(Error::InvalidUse);
    return parent.AddChild(name);
}

std::u16string GetInnerText(const Node* node, std::u16string_view separator)
{
    if (!node) return {};
    if (node->GetType() != NodeType::Element) {
        const bool has_text = node->GetType() == NodeType::Text || node->GetType() == NodeType::CDATA;
        return has_text ? std::u16string(node->GetValue()) : std::u16string();
    }
    std::u16string text;
    const bool separates = node->GetFirstChild() && node->GetFirstChild()->GetType() == NodeType::Element;
    for (const Node* child = node->GetFirstChild(); child; child = child->GetNextSibling()) {
        // Only children of `node` itself are separated, as the recursion passes no separator.
        // Children with the texts "1" and "2" and the separator "," give "1,2"; nothing is put in
        // front while the text is still empty.
        if (separates && child->GetType() == NodeType::Element && !text.empty()) text += separator;
        text += GetInnerText(child);
    }
    return text;
}

std::u16string GetBeginning(const Node& node, std::size_t enough)
{
    std::u16string text;
    for (const Node* next = &node; next && text.size() < enough; next = GetNextNode(*next, &node))
        if (next->GetType() == NodeType::Text || next->GetType() == NodeType::CDATA)
            text.append(next->GetValue(), 0, enough - text.size());
    return text;
}

StreamPtr GetTextAsStream(const Node* node)
{
    const std::u16string text = GetInnerText(node);
    return text.empty() ? nullptr : DecodeBase64ToStream(ToUtf8(text));
}

} // namespace QV::XML
