/*
 * Keeps the core properties of a package as child elements of one XML root. A table turns a
 * property into its element name and namespace, and both reading and writing go through it. Texts
 * are stored as they are; dates pass through the W3CDTF functions, and created and modified also
 * carry a type attribute. The constructor makes sure of a root, on which the other methods rely.
 */
#include "xps/package/CoreProperties.h"

#include "platform/xml/XmlFunctions.h"
#include "xps/package/Dates.h"
#include "xps/package/Vocabulary.h"

namespace QV::XPS {

namespace {

constexpr std::u16string_view package_uri = CorePropertiesNamespace;
constexpr std::u16string_view elements_uri = u"http://purl.org/dc/elements/1.1/";
constexpr std::u16string_view terms_uri = u"http://purl.org/dc/terms/";
constexpr std::u16string_view instance_uri = u"http://www.w3.org/2001/XMLSchema-instance";

// Where a property is stored: the same local name in another namespace would be a different
// element.
struct SElement {
    std::u16string_view name;
    std::u16string_view uri;
};

/// In the order of `CoreProperty`.
constexpr SElement elements[] = {
    {u"category", package_uri},    {u"contentStatus", package_uri}, {u"contentType", package_uri},
    {u"creator", elements_uri},    {u"description", elements_uri},  {u"identifier", elements_uri},
    {u"keywords", package_uri},    {u"language", elements_uri},     {u"lastModifiedBy", package_uri},
    {u"revision", package_uri},    {u"subject", elements_uri},      {u"title", elements_uri},
    {u"version", package_uri},     {u"created", terms_uri},         {u"modified", terms_uri},
    {u"lastPrinted", package_uri},
};

} // namespace

CCoreProps::CCoreProps(const ISmartPtr<OPC::XmlPart>& part) : part_(part)
{
    const XML::DocumentPtr document = part->GetXmlDocument();
    // An existing root stays as it is, with whatever prefixes it declares, so later code can't
    // count on the ones below.
    if (document->GetRoot()) return;
    XML::Node& root = *document->GetRoot(u"cp:coreProperties");
    root.SetAttribute(u"xmlns:cp", package_uri);
    root.SetAttribute(u"xmlns:dc", elements_uri);
    root.SetAttribute(u"xmlns:dcterms", terms_uri);
    root.SetAttribute(u"xmlns:dcmitype", u"http://purl.org/dc/dcmitype/");
    root.SetAttribute(u"xmlns:xsi", instance_uri);
}

XML::Node* CCoreProps::Find(CoreProperty property) const
{
    // The property is used as an index without a check, so the enumeration and the table have to
    // grow together.
    const auto& [name, uri] = elements[std::size_t(property)];
    return XML::FindChildElement(*part_->GetXmlDocument()->GetRoot(), name, uri);
}

std::optional<std::u16string> CCoreProps::GetText(CoreProperty property) const
{
    const XML::Node* element = Find(property);
    // An element without content counts as absent, just like a missing one.
    return element && element->GetFirstChild() ? std::optional(XML::GetInnerText(element)) : std::nullopt;
}

XML::Node& CCoreProps::Write(CoreProperty property, std::u16string_view text)
{
    const auto& [name, uri] = elements[std::size_t(property)];
    XML::Node& root = *part_->GetXmlDocument()->GetRoot();
    XML::Node* element = XML::FindChildElement(root, name, uri, true);
    if (!element) {
        element = root.AddChild(name);
        // The name has no prefix, so this default namespace is what lets Find recognise the
        // element later.
        element->SetAttribute(u"xmlns", uri);
    }
    while (XML::Node* child = element->GetFirstChild()) element->RemoveChild(*child);
    // The old content is gone by now, so the new text replaces it instead of following it.
    element->AppendText(text);
    return *element;
}

void CCoreProps::SetText(CoreProperty property, std::u16string_view text)
{
    Write(property, text);
}

bool CCoreProps::GetDate(CoreProperty property, qv_datetime& time) const
{
    // A missing property is parsed as an empty text, which gives false.
    return ParseW3CDTF(GetText(property).value_or(u""), time);
}

void CCoreProps::SetDate(CoreProperty property, const qv_datetime& time)
{
    XML::Node& element = Write(property, FormatW3CDTF(time));
    // lastPrinted belongs to the package namespace and gets no type; a type that is already there
    // stays.
    if (property == CoreProperty::LastPrinted || XML::FindAttribute(&element, u"type", instance_uri)) return;
    // The type is a name with a prefix, which has to mean something here.
    if (XML::LookupPrefixOf(&element, terms_uri) != u"dcterms") element.SetAttribute(u"xmlns:dcterms", terms_uri);
    // If the root binds another prefix to this namespace, or none, xsi is declared on the element
    // itself. This has to precede the attribute below, which uses it.
    if (XML::LookupPrefixOf(&element, instance_uri) != u"xsi") element.SetAttribute(u"xmlns:xsi", instance_uri);
    element.SetAttribute(u"xsi:type", u"dcterms:W3CDTF");
}

} // namespace QV::XPS
