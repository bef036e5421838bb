/*
 * Finds child elements by local name in whatever namespace, and builds names that match a parent's
 * prefix.
 */
#include "xps/package/Elements.h"

namespace QV::XPS {

XML::Node* FindElement(const XML::Node& parent, std::u16string_view local_name)
{
    for (XML::Node* child = parent.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element && child->GetLocalName() == local_name) return child;
    return nullptr;
}

std::u16string GetNameIn(const XML::Node& parent, std::u16string_view local_name)
{
    // With the parent "a:Root", "Item" becomes "a:Item"; without a prefix it stays "Item".
    const auto prefix = parent.GetPrefix();
    return prefix ? std::u16string(*prefix).append(u":").append(local_name) : std::u16string(local_name);
}

} // namespace QV::XPS
