// Elements and attributes by local name and namespace. Names, addresses and values are compared exactly.
//
// An attribute without a prefix counts as one of its element's namespace: the formats that are read here mean it so.
#pragma once

#include "platform/xml/XmlDocument.h"

namespace QV::XML {

/// Of addresses in drawings, web pages and books.
inline constexpr std::u16string_view LinkNamespace = u"http://www.w3.org/1999/xlink";

/// The prefix declared for a namespace at the node or above it. A default namespace has none.
std::optional<std::u16string_view> LookupPrefixOf(const Node* node, std::u16string_view uri);
/// `xmlns:prefix="uri"`.
bool IsNamespaceDeclarationOf(const Attribute& attribute, std::u16string_view uri);

bool NodeHasName(const Node* node, std::u16string_view name, NodeType type = NodeType::Element);
/// An empty local name fits every one.
bool NodeMatches(const Node* node, std::u16string_view local_name, std::u16string_view uri,
                 NodeType type = NodeType::Element);
/// An empty argument fits everything, but one of them must be given, and the attribute needs a namespace.
bool AttributeMatches(const Node& element, const Attribute& attribute, std::u16string_view local_name,
                      std::u16string_view uri);

Attribute* FindAttribute(const Node* element, std::u16string_view local_name, std::u16string_view uri = {});
std::optional<std::int32_t> GetAttributeIntNS(const Node* element, std::u16string_view local_name,
                                              std::u16string_view uri);
/// From Base64.
std::optional<std::string> GetAttributeBinaryNS(const Node* element, std::u16string_view local_name,
                                                std::u16string_view uri);

/// The next one in the order of the text; null behind the last one, or the last one in `top`.
Node* GetNextNode(const Node& node, const Node* top = nullptr);

/// The child element number `index` of those that match. With `create` a missing one is added when it is the next (code
/// 0x4008 when it isn't); null when its namespace has no prefix here.
Node* FindChildElement(Node& parent, std::u16string_view local_name, std::u16string_view uri, bool create = false,
                       std::uint32_t index = 0);
/// The same by the name as written.
Node* FindOrCreateChild(Node& parent, std::u16string_view name, bool create = true, std::uint32_t index = 0);

/// All text of an element, text or CDATA node. Where an element begins with an element, `separator` stands between the
/// texts of its children.
std::u16string GetInnerText(const Node* node, std::u16string_view separator = {});
/// Of the inner text: `enough` units, where there are so many. The first ones tell its direction.
std::u16string GetBeginning(const Node& node, std::size_t enough = 4096);
/// The inner text from Base64; null for none.
StreamPtr GetTextAsStream(const Node* node);

} // namespace QV::XML
