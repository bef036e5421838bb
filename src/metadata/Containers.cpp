/*
 * Reads and changes the values and lists of a packet directly on its XML nodes. A container makes
 * an item object when a node is first asked for and hands out the same one afterwards; an item
 * does likewise with the scheme over its structure. The type given to an item decides whether it
 * has a text or a structure, and calls of the other sort throw `InvalidUse`.
 */
#include "metadata/Containers.h"

#include "metadata/NamedSchemes.h"
#include "metadata/Properties.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XMP {

namespace {

// Indexed by the number of a `ContainerKind`, so the order has to be that of the enumeration.
constexpr std::u16string_view KindNames[] = {u"", u"Bag", u"Seq", u"Alt"};

std::u16string MakeRdfName(XML::Node& element, std::u16string_view name)
{
    return EnsurePrefix(element, Namespace::RDF, u"rdf") + u':' + std::u16string(name);
}

bool IsStructure(SchemeType type)
{
    return type >= SchemeType::CustomStructure;
}

} // namespace

// Items

OptionalText CRdfProperty::GetValue()
{
    if (IsStructure(type_)) ThrowError(Error::InvalidUse);
    // Follows first children down to the first node that isn't an element: a property that holds a
    // `Bag` of the items `a` and `b` gives `a`.
    const XML::Node* node = element_.GetFirstChild();
    while (node && node->GetType() == XML::NodeType::Element) node = node->GetFirstChild();
    return node ? OptionalText(node->GetValue()) : std::nullopt;
}

void CRdfProperty::SetValue(std::u16string_view text)
{
    if (IsStructure(type_) || element_.GetType() != XML::NodeType::Element) ThrowError(Error::InvalidUse);
    ClearElement(element_);
    if (!text.empty()) element_.AppendText(text);
}

OptionalText CRdfProperty::GetLanguage()
{
    const XML::Attribute* language = element_.FindAttribute(u"xml:lang");
    return language ? OptionalText(language->GetValue()) : std::nullopt;
}

void CRdfProperty::SetLanguage(OptionalView language)
{
    if (language)
        element_.SetAttribute(u"xml:lang", *language);
    else
        element_.RemoveAttribute(u"xml:lang");
}

ISmartPtr<IScheme> CRdfProperty::GetCustomStructure(std::u16string_view uri)
{
    if (type_ != SchemeType::CustomStructure) ThrowError(Error::InvalidUse);
    // The namespace counts only in the first call; later ones get the structure made then,
    // whatever they pass.
    if (!structure_) structure_ = MakeStructure(element_, type_, uri);
    return structure_;
}

ISmartPtr<IScheme> CRdfProperty::GetStructure()
{
    if (type_ <= SchemeType::CustomStructure) ThrowError(Error::InvalidUse);
    if (!structure_) structure_ = MakeStructure(element_, type_);
    return structure_;
}

// Containers

ContainerKind GetContainerKind(const XML::Node* element)
{
    if (XML::NodeMatches(element, {}, Namespace::RDF))
        for (const ContainerKind kind : {ContainerKind::Bag, ContainerKind::Seq, ContainerKind::Alt})
            if (element->GetLocalName() == KindNames[std::uint32_t(kind)]) return kind;
    return ContainerKind::None;
}

XML::Node& AddContainerElement(XML::Node& property, ContainerKind kind)
{
    return *property.AddChild(MakeRdfName(property, KindNames[std::uint32_t(kind)]));
}

CRdfProperty* CRdfContainer::GetItemOf(XML::Node& node)
{
    // Keyed by node, not by index, so an item keeps its object when others are moved or removed
    // around it.
    std::unique_ptr<CRdfProperty>& item = items_[&node];
    if (!item) item = std::make_unique<CRdfProperty>(node, items_type_);
    return item.get();
}

IRdfProperty* CRdfContainer::GetItem(std::uint32_t index)
{
    XML::Node* node = element_.GetChild(index);
    return node ? GetItemOf(*node) : nullptr;
}

IRdfProperty* CRdfContainer::AddItem()
{
    CRdfProperty* item = GetItemOf(*element_.AddChild(MakeRdfName(element_, u"li")));
    const bool has_languages = items_type_ == SchemeType::DublinCore && GetKind() == ContainerKind::Alt;
    // The count already includes the new item, so 1 means that it is the first of the
    // alternatives.
    if (has_languages && GetCount() == 1) item->SetLanguage(u"x-default");
    return item;
}

bool CRdfContainer::RemoveItem(std::uint32_t index)
{
    XML::Node* node = element_.GetChild(index);
    if (!node) return false;
    // The object refers to the node, so it goes first; pointers to it that callers hold end here.
    items_.erase(node);
    element_.RemoveChild(*node);
    return true;
}

void CRdfContainer::SetKind(ContainerKind kind)
{
    if (kind != GetKind()) element_.SetName(MakeRdfName(element_, KindNames[std::uint32_t(kind)]));
    ClearElement(element_);
}

} // namespace QV::XMP
