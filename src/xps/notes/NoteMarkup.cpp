/*
 * Reads and writes the XML element of one note: its kind, page number, marked segments and
 * contents. Reading nests lookups that pass null along, so a broken path ends as nothing; writing
 * creates what it doesn't find. Positions lie under Anchors/Resource/ContentLocator, contents
 * under Cargos/Resource. No value is cached, so a read sees the last write.
 */
#include "xps/notes/NoteMarkup.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/xml/XmlFunctions.h"
#include "system/Random.h"
#include "xps/NotesEx.h"
#include "xps/Values.h"

namespace QV::XPS {

namespace {

// A null parent gives null, so calls can be nested along a path without a check at every level.
XML::Node* Find(XML::Node* parent, std::u16string_view name, std::u16string_view uri = NoteUri::Core)
{
    return parent ? XML::FindChildElement(*parent, name, uri) : nullptr;
}

// Uses a prefix that is already in scope; without one, the child declares the namespace as its own
// default.
XML::Node& Add(XML::Node& parent, std::u16string_view name, std::u16string_view uri = NoteUri::Core)
{
    if (const auto prefix = XML::LookupPrefixOf(&parent, uri))
        return *parent.AddChild(std::u16string(*prefix).append(u":").append(name));
    XML::Node& child = *parent.AddChild(name);
    child.SetAttribute(u"xmlns", uri);
    return child;
}

XML::Node& Make(XML::Node& parent, std::u16string_view name, std::u16string_view uri = NoteUri::Core)
{
    XML::Node* child = Find(&parent, name, uri);
    return child ? *child : Add(parent, name, uri);
}

void NeedId(XML::Node& resource)
{
    if (resource.GetAttributeValue(u"Id").empty()) resource.SetAttribute(u"Id", FromUtf8(OS::NewGuidText()));
}

void AddItem(XML::Node& parent, const std::string& name, const std::string& value)
{
    XML::Node& item = Add(parent, u"Item");
    item.SetAttribute(u"Name", FromUtf8(name));
    item.SetAttribute(u"Value", FromUtf8(value));
}

// Gives "x,y" with at most six decimals: 1.23456789 becomes 1.234568.
std::string Write(const qv_point& point)
{
    return FormatShortest(std::round(point.x * 1e6) / 1e6) + "," + FormatShortest(std::round(point.y * 1e6) / 1e6);
}

} // namespace

// The prefix has to resolve to the base namespace, whatever it is called; then the first letter
// after the colon decides. With b bound to that namespace, "b:Highlight" is a highlight, while
// "Highlight" without a colon gives 0.
std::uint32_t CNoteMarkup::GetKind() const
{
    const std::u16string_view type = element_.GetAttributeValue(u"Type");
    const std::size_t colon = type.find(u':');
    if (colon == type.npos || element_.LookupNamespace(type.substr(0, colon)) != NoteUri::Base) return 0;
    switch (colon + 1 < type.size() ? type[colon + 1] : u'\0') {
    case 'T': return NoteKind::Text;
    case 'H': return NoteKind::Highlight;
    case 'I': return NoteKind::Ink;
    default: return 0;
    }
}

std::u16string CNoteMarkup::GetText(std::u16string_view attribute) const
{
    return std::u16string(element_.GetAttributeValue(attribute));
}

void CNoteMarkup::SetText(std::u16string_view attribute, std::u16string_view text)
{
    element_.SetAttribute(attribute, text);
}

// Where it belongs

XML::Node* CNoteMarkup::FindLocator(std::u16string_view name) const
{
    return Find(Find(Find(Find(&element_, u"Anchors"), u"Resource"), u"ContentLocator"), name, NoteUri::Base);
}

XML::Node& CNoteMarkup::MakeLocator(std::u16string_view name)
{
    XML::Node& resource = Make(Make(element_, u"Anchors"), u"Resource");
    NeedId(resource);
    return Make(Make(resource, u"ContentLocator"), name, NoteUri::Base);
}

// Takes the first Item without looking at its Name. No Item gives nothing, which is not the same
// as page 0.
std::optional<std::uint32_t> CNoteMarkup::GetPageNumber() const
{
    const XML::Node* item = Find(FindLocator(u"PageNumber"), u"Item");
    return item ? std::optional(std::uint32_t(item->GetAttributeInt(u"Value"))) : std::nullopt;
}

void CNoteMarkup::SetPageNumber(std::uint32_t page)
{
    XML::Node& item = Make(MakeLocator(u"PageNumber"), u"Item");
    // An unchanged number leaves the markup untouched. The check for an empty Value makes sure
    // that a new item is filled in even for page 0.
    if (!item.GetAttributeValue(u"Value").empty() && item.GetAttributeInt(u"Value") == std::int32_t(page)) return;
    item.SetAttribute(u"Name", u"Value");
    item.SetAttributeInt(u"Value", std::int32_t(page));
}

std::vector<CNoteMarkup::SSegment> CNoteMarkup::GetSegments() const
{
    std::vector<SSegment> segments;
    const XML::Node* range = FindLocator(u"FixedTextRange");
    for (const XML::Node* item = range ? range->GetFirstChild() : nullptr; item; item = item->GetNextSibling()) {
        double values[4];
        // The Count item holds a single number and drops out here. Segments come in document
        // order; their names aren't read.
        if (item->GetType() == XML::NodeType::Element &&
            ParseNumberList(item->GetAttributeValue(u"Value"), values) == 4)
            segments.push_back({{values[0], values[1]}, {values[2], values[3]}});
    }
    return segments;
}

void CNoteMarkup::SetSegments(const std::vector<SSegment>& segments)
{
    XML::Node& range = MakeLocator(u"FixedTextRange");
    // Old items have to go first, or GetSegments would return them together with the new ones.
    range.ClearChildren();
    AddItem(range, "Count", std::to_string(segments.size()));
    // A run from (10,26) to (110,26) as the first segment is written as Segment0 with "10,26
    // 110,26".
    for (std::size_t index = 0; index < segments.size(); ++index)
        AddItem(range, "Segment" + std::to_string(index),
                Write(segments[index].start) + " " + Write(segments[index].end));
}

// What it holds

XML::Node* CNoteMarkup::FindResource(std::u16string_view name) const
{
    XML::Node* cargos = Find(&element_, u"Cargos");
    // An empty name takes the first Resource, whatever that one is called.
    for (XML::Node* child = cargos ? cargos->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (XML::NodeMatches(child, u"Resource", NoteUri::Core) &&
            (name.empty() || child->GetAttributeValue(u"Name") == name))
            return child;
    return nullptr;
}

XML::Node* CNoteMarkup::FindCargo(std::u16string_view name, std::u16string_view content) const
{
    const XML::Node* resource = FindResource(name);
    // Compares local names alone, because Colors is written without a namespace and other contents
    // with the base one.
    for (XML::Node* child = resource ? resource->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element && child->GetLocalName() == content) return child;
    return nullptr;
}

// Looks for the content, then for a Resource to put it in, and creates what is missing, so a
// second call with the same arguments finds the same element.
XML::Node& CNoteMarkup::MakeCargo(std::u16string_view name, std::u16string_view content)
{
    if (XML::Node* found = FindCargo(name, content)) return *found;
    XML::Node* resource = FindResource(name);
    if (!resource) {
        resource = &Add(Make(element_, u"Cargos"), u"Resource");
        if (!name.empty()) resource->SetAttribute(u"Name", name);
    }
    NeedId(*resource);
    // Colours belong to no vocabulary.
    return name.empty() ? *resource->AddChild(content) : Make(*resource, content, NoteUri::Base);
}

// Takes away the whole Resource with everything in it; a missing one is no error.
void CNoteMarkup::RemoveCargo(std::u16string_view name)
{
    if (XML::Node* resource = FindResource(name)) resource->GetParent()->RemoveChild(*resource);
}

std::u16string_view GetBaseAttribute(const XML::Node& element, std::u16string_view name)
{
    const XML::Attribute* attribute = XML::FindAttribute(&element, name, NoteUri::Base);
    return attribute ? attribute->GetValue() : std::u16string_view();
}

void SetBaseAttribute(XML::Node& element, std::u16string_view name, std::u16string_view value)
{
    // XML puts an attribute without a prefix in no namespace, even below a default one, so the
    // prefix is written out for GetBaseAttribute to match.
    const auto prefix = XML::LookupPrefixOf(&element, NoteUri::Base);
    element.SetAttribute(prefix ? std::u16string(*prefix).append(u":").append(name) : std::u16string(name), value);
}

} // namespace QV::XPS
