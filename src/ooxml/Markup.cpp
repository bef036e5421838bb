#include "ooxml/Markup.h"

namespace QV::OOXML {

const XML::Node* FindChild(const XML::Node* parent, std::u16string_view name, std::u16string_view uri)
{
    for (const XML::Node& child : CElements(parent))
        if (child.GetLocalName() == name && (uri.empty() || XML::NodeMatches(&child, name, uri))) return &child;
    return nullptr;
}

static const XML::Attribute* FindLocalAttribute(const XML::Node* element, std::u16string_view name)
{
    const XML::Attribute* attribute = element ? element->GetFirstAttribute() : nullptr;
    // "xmlns:w" is no "w".
    while (attribute && (attribute->GetLocalName() != name || attribute->GetName().starts_with(u"xmlns:")))
        attribute = attribute->GetNextAttribute();
    return attribute;
}

std::optional<std::u16string_view> GetAttribute(const XML::Node* element, std::u16string_view name)
{
    const XML::Attribute* attribute = FindLocalAttribute(element, name);
    return attribute ? std::optional(attribute->GetValue()) : std::nullopt;
}

std::optional<std::int32_t> GetIntAttribute(const XML::Node* element, std::u16string_view name)
{
    const XML::Attribute* attribute = FindLocalAttribute(element, name);
    return attribute ? std::optional(attribute->GetValueInt()) : std::nullopt;
}

std::optional<double> GetDoubleAttribute(const XML::Node* element, std::u16string_view name)
{
    const XML::Attribute* attribute = FindLocalAttribute(element, name);
    return attribute ? std::optional(attribute->GetValueDouble()) : std::nullopt;
}

bool IsTrueValue(std::u16string_view text)
{
    return text.starts_with(u'1') || text == u"true" || text == u"on";
}

bool IsTrueElement(const XML::Node& element)
{
    const auto value = GetAttribute(&element, u"val");
    return !value || IsTrueValue(*value);
}

} // namespace QV::OOXML
