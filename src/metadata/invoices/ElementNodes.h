// The nodes of an invoice, as its tables say.
#pragma once

#include "metadata/invoices/ElementTables.h"
#include "metadata/invoices/InvoiceElements.h"
#include "platform/xml/XmlDocument.h"

namespace QV::ZUGFeRD {

namespace Namespace {
constexpr std::u16string_view Invoice = u"urn:ferd:CrossIndustryDocument:invoice:1p0";
constexpr std::u16string_view Parts =
    u"urn:un:unece:uncefact:data:standard:ReusableAggregateBusinessInformationEntity:12";
constexpr std::u16string_view Values = u"urn:un:unece:uncefact:data:standard:UnqualifiedDataType:15";
constexpr std::u16string_view Codes = u"urn:un:unece:uncefact:data:standard:QualifiedDataType:12";
} // namespace Namespace

/// Which of its places an element has; `Anywhere` when there is only one.
std::uint16_t GetPlace(const XML::Node& node, ElementType type);
/// The row for a child at that place; null when it may not stand there.
const SChild* FindRule(ElementType type, std::uint16_t place, std::u16string_view name);

/// The first of this name from a node on, among its siblings.
XML::Node* FindSibling(XML::Node* node, ElementType parent_type, std::u16string_view name);
/// With `create` a missing one is put at its place; code 0x4008 when it isn't the next.
XML::Node* FindChildNode(XML::Node& parent, ElementType parent_type, std::u16string_view name, std::uint32_t index,
                         bool create);
/// What lies in elements that only wrap a value: the text of a date, the word of an indicator.
XML::Node* FindWrapped(XML::Node& node, std::u16string_view name, bool create);
/// Puts everything below an element in order. Unknown children go to the end.
void SortBranch(XML::Node& node, ElementType type);

/// None without any, and for elements that begin with something else.
OptionalText GetText(const XML::Node& node);
void SetText(XML::Node& node, std::u16string_view text);
/// The names from below the root on, with "\" between them.
std::u16string GetPath(const XML::Node& node);

} // namespace QV::ZUGFeRD
