/*
 * Turns the property parts of a package into lists of entries, each with a name, a kind and either
 * a text or a nested set. The constructors and the two factories fill entries_, and texts stay as
 * written until a getter converts them. Typed getters go through the virtual Require, so each
 * class decides which error a missing name or a wrong kind gives. Values that hold others are read
 * by ReadValue and FromList calling each other, to whatever depth the file has.
 */
#include "ooxml/package/PropertySets.h"

#include "base/Guards.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "ooxml/Markup.h"
#include "ooxml/Values.h"
#include "platform/text/TextHelpers.h"

#include <algorithm>

namespace QV::OOXML {

namespace {

struct SNamedKind {
    std::u16string_view name;
    PropertyKind kind;
};

// Kinds by the element names of typed values. A name that isn't here gets no kind at all, unlike
// in the two tables below, whose callers take it for a text.
const SNamedKind value_types[] = {
    {u"vector", PropertyKind::Composite}, {u"array", PropertyKind::Composite}, {u"blob", PropertyKind::Text},
    {u"oblob", PropertyKind::Text},       {u"empty", PropertyKind::Bool},      {u"null", PropertyKind::Bool},
    {u"i1", PropertyKind::Number},        {u"i2", PropertyKind::Number},       {u"i4", PropertyKind::Number},
    {u"i8", PropertyKind::Number},        {u"int", PropertyKind::Number},      {u"ui1", PropertyKind::Number},
    {u"ui2", PropertyKind::Number},       {u"ui4", PropertyKind::Number},      {u"ui8", PropertyKind::Number},
    {u"uint", PropertyKind::Number},      {u"r4", PropertyKind::Number},       {u"r8", PropertyKind::Number},
    {u"decimal", PropertyKind::Number},   {u"lpstr", PropertyKind::Text},      {u"lpwstr", PropertyKind::Text},
    {u"bstr", PropertyKind::Text},        {u"date", PropertyKind::Date},       {u"filetime", PropertyKind::Date},
    {u"bool", PropertyKind::Bool},        {u"cy", PropertyKind::Text},         {u"error", PropertyKind::Text},
    {u"stream", PropertyKind::Text},      {u"ostream", PropertyKind::Text},    {u"storage", PropertyKind::Text},
    {u"ostorage", PropertyKind::Text},    {u"vstream", PropertyKind::Text},    {u"clsid", PropertyKind::Text},
};

// All others are texts.

const SNamedKind core_properties[] = {
    {u"created", PropertyKind::Date}, {u"lastPrinted", PropertyKind::Date}, {u"modified", PropertyKind::Date}};

const SNamedKind extended_properties[] = {
    {u"AppVersion", PropertyKind::Number},
    {u"Characters", PropertyKind::Number},
    {u"CharactersWithSpaces", PropertyKind::Number},
    {u"DigSig", PropertyKind::Composite},
    {u"DocSecurity", PropertyKind::Number},
    {u"HeadingPairs", PropertyKind::Composite},
    {u"HiddenSlides", PropertyKind::Number},
    {u"HLinks", PropertyKind::Composite},
    {u"HyperlinksChanged", PropertyKind::Bool},
    {u"Lines", PropertyKind::Number},
    {u"LinksUpToDate", PropertyKind::Bool},
    {u"MMClips", PropertyKind::Number},
    {u"Notes", PropertyKind::Number},
    {u"Pages", PropertyKind::Number},
    {u"Paragraphs", PropertyKind::Number},
    {u"ScaleCrop", PropertyKind::Bool},
    {u"SharedDoc", PropertyKind::Bool},
    {u"Slides", PropertyKind::Number},
    {u"TitlesOfParts", PropertyKind::Composite},
    {u"TotalTime", PropertyKind::Number},
    {u"Words", PropertyKind::Number},
};

// The match is exact, case included. An empty result leaves the choice to the caller: ReadValue
// stores it as an unknown kind, while the core and extended settings replace it with Text.
template<std::size_t Count>
std::optional<PropertyKind> FindKind(const SNamedKind (&kinds)[Count], std::u16string_view name)
{
    for (const SNamedKind& kind : kinds)
        if (kind.name == name) return kind.kind;
    return std::nullopt;
}

const XML::Node* GetFirstElement(const XML::Node& parent)
{
    for (const XML::Node& child : CElements(&parent)) return &child;
    return nullptr;
}

// An element without child nodes gives no text rather than an empty one. GetBool needs that
// difference to tell "empty" and "null" from a written value.
std::optional<std::u16string> GetElementText(const XML::Node& element)
{
    return element.GetFirstChild() ? std::optional(XML::GetInnerText(&element)) : std::nullopt;
}

} // namespace

// The entry keeps the given name, even when the value comes from inside a "variant": with the name
// "variant0", a variant around an i4 of 7 becomes a Number called "variant0" with the text "7".
// Just one such wrapper is taken off, so a variant directly inside another ends up without a kind.
CProperties::SEntry CProperties::ReadValue(std::u16string name, const XML::Node& element)
{
    // A "variant" only says that its child has a type of its own.
    const XML::Node* value = element.GetLocalName() == u"variant" ? GetFirstElement(element) : &element;
    // An empty variant still gets an entry, so that the count and the numbers in the names of its
    // neighbours stay right. Asking for its type or value then gives InvalidFormat.
    if (!value) return {std::move(name), {}, {}, {}};
    const auto kind = FindKind(value_types, value->GetLocalName());
    if (kind == PropertyKind::Composite) return {std::move(name), kind, {}, FromList(*value)};
    return {std::move(name), kind, GetElementText(*value), {}};
}

// Each element is named by baseType and its position from 0, and an "array" or "vector" inside
// comes back here through ReadValue. Without a baseType the names are bare numbers.
std::unique_ptr<CProperties> CProperties::FromList(const XML::Node& list)
{
    auto properties = std::make_unique<CProperties>();
    const std::u16string prefix(GetAttribute(&list, u"baseType").value_or(u""));
    std::size_t count = 0;
    for (const XML::Node& element : CElements(&list)) {
        const std::string number = std::to_string(count++);
        properties->entries_.push_back(ReadValue(prefix + std::u16string(number.begin(), number.end()), element));
    }
    // Names are compared as texts, so with more than ten elements the index is no longer the
    // position: "lpstr10" stands between "lpstr1" and "lpstr2". The number in the name still tells
    // the place in the file.
    std::ranges::sort(properties->entries_, {}, &SEntry::name);
    return properties;
}

std::unique_ptr<CProperties> CProperties::FromValues(const XML::Node& property)
{
    auto properties = std::make_unique<CProperties>();
    for (const XML::Node& element : CElements(&property)) {
        const std::u16string_view name = element.GetLocalName();
        // The first child of a type wins, since names must be unique for a lookup by name.
        // FindEntry searches one by one, so it works here although the entries aren't sorted yet.
        if (!properties->FindEntry(name)) properties->entries_.push_back(ReadValue(std::u16string(name), element));
    }
    std::ranges::sort(properties->entries_, {}, &SEntry::name);
    return properties;
}

// A linear search, because the core and extended settings keep the order of the file and can't be
// searched by halves. Of several entries with one name, the first is found. The pointer leads into
// entries_ and would not outlive a change of that vector.
const CProperties::SEntry* CProperties::FindEntry(std::u16string_view name) const
{
    const auto found = std::ranges::find(entries_, name, &SEntry::name);
    return found == entries_.end() ? nullptr : &*found;
}

const CProperties::SEntry& CProperties::GetEntry(std::uint32_t index) const
{
    if (index >= entries_.size()) ThrowError(Error::OutOfRange);
    return entries_[index];
}

// The unknown kind has to be tested before the comparison: an unset kind differs from every kind,
// and would otherwise be reported as InvalidUse instead of InvalidFormat.
const CProperties::SEntry& CProperties::Require(std::u16string_view name, PropertyKind kind) const
{
    const SEntry* entry = FindEntry(name);
    if (!entry) ThrowError(Error::InvalidParam);
    if (!entry->kind) ThrowError(Error::InvalidFormat);
    if (entry->kind != kind) ThrowError(Error::InvalidUse);
    return *entry;
}

PropertyKind CProperties::GetType(std::uint32_t index) const
{
    const SEntry& entry = GetEntry(index);
    if (!entry.kind) ThrowError(Error::InvalidFormat);
    return *entry.kind;
}

std::optional<std::u16string> CProperties::GetText(std::u16string_view name) const
{
    return Require(name, PropertyKind::Text).text;
}

// A number without a text, or with one that can't be parsed, reads as 0, which a caller can't tell
// from a written zero. Only a missing name or a wrong kind is an error.
double CProperties::GetNumber(std::u16string_view name) const
{
    const std::u16string text = Require(name, PropertyKind::Number).text.value_or(u"");
    return ParseNumber<double>(ToUtf8(TrimLeft(text))).value_or(0);
}

qv_datetime CProperties::GetDate(std::u16string_view name) const
{
    const std::u16string text = Require(name, PropertyKind::Date).text.value_or(u"");
    return ParseDateTime(TrimRight(TrimLeft(text)));
}

// Only a missing text means true without being looked at; a text that is there is judged by
// IsTrueValue.
bool CProperties::GetBool(std::u16string_view name) const
{
    const SEntry& entry = Require(name, PropertyKind::Bool);
    // "empty" and "null" are there without a text.
    return !entry.text || IsTrueValue(*entry.text);
}

// The set is owned by its entry, so the pointer is good only as long as this object. It is null
// for an extended property of kind Composite that has no element inside.
const IProperties* CProperties::GetProperties(std::u16string_view name) const
{
    return Require(name, PropertyKind::Composite).properties.get();
}

// The parts.

CCoreSettings::CCoreSettings(const XML::Node* root)
{
    // Every child is kept, repeated names too; a lookup then finds the first of them, while the
    // index reaches them all.
    for (const XML::Node& element : CElements(root)) {
        const std::u16string_view name = element.GetLocalName();
        const PropertyKind kind = FindKind(core_properties, name).value_or(PropertyKind::Text);
        entries_.push_back({std::u16string(name), kind, GetElementText(element), {}});
    }
}

// Goes past Require on purpose of the looser rule: a missing name gives no text instead of an
// error, and a date such as "modified" can be read as it is written.
std::optional<std::u16string> CCoreSettings::GetText(std::u16string_view name) const
{
    const SEntry* entry = FindEntry(name);
    return entry ? entry->text : std::nullopt;
}

// Kinds that this set never has are refused before the name is looked up, so GetBool gives
// InvalidUse even for a name that isn't there. GetDate of a "title" gives InvalidParam, just as a
// missing name does.
const CProperties::SEntry& CCoreSettings::Require(std::u16string_view name, PropertyKind kind) const
{
    if (kind == PropertyKind::Bool || kind == PropertyKind::Composite) ThrowError(Error::InvalidUse);
    const SEntry* entry = FindEntry(name);
    if (!entry || entry->kind != kind) ThrowError(Error::InvalidParam);
    return *entry;
}

CAppSettings::CAppSettings(const XML::Node* root)
{
    for (const XML::Node& element : CElements(root)) {
        const std::u16string_view name = element.GetLocalName();
        const PropertyKind kind = FindKind(extended_properties, name).value_or(PropertyKind::Text);
        // The reference stays good while the entry is filled, since FromList builds a vector of
        // its own. A Bool gets a text even when its element is empty, so the rule of GetBool that
        // no text means true doesn't reach it.
        SEntry& entry = entries_.emplace_back(SEntry{std::u16string(name), kind, {}, {}});
        if (kind == PropertyKind::Bool)
            entry.text = XML::GetInnerText(&element);
        else if (kind != PropertyKind::Composite)
            entry.text = GetElementText(element);
        else if (const XML::Node* list = GetFirstElement(element))
            entry.properties = FromList(*list);
    }
}

// Numbers and booleans come back as written, so "Pages" can be read as a text too. A Composite has
// no text and gives nothing, as a missing name does.
std::optional<std::u16string> CAppSettings::GetText(std::u16string_view name) const
{
    const SEntry* entry = FindEntry(name);
    return entry ? entry->text : std::nullopt;
}

// The constructor sets a kind for every entry, so there is no unknown kind to test for, and a
// wrong kind is reported like a missing name.
const CProperties::SEntry& CAppSettings::Require(std::u16string_view name, PropertyKind kind) const
{
    const SEntry* entry = FindEntry(name);
    if (!entry || entry->kind != kind) ThrowError(Error::InvalidParam);
    return *entry;
}

// A user's property becomes a set of its own: "Status" with an lpwstr of "Draft" is read by
// GetProperties("Status") and then GetText("lpwstr"). Of several properties with one name the
// first is kept, and one without a name is stored under an empty name.
CCustomSettings::CCustomSettings(const XML::Node* root)
{
    CVisitedSet<std::u16string_view> met;
    for (const XML::Node& element : CElements(root)) {
        const std::u16string_view name = GetAttribute(&element, u"name").value_or(u"");
        if (met.Enter(name))
            entries_.push_back({std::u16string(name), PropertyKind::Composite, {}, CProperties::FromValues(element)});
    }
    std::ranges::sort(entries_, {}, &SEntry::name);
}

// Only GetProperties can succeed here; the other typed getters, GetText among them, end in
// InvalidUse whatever the name.
const CProperties::SEntry& CCustomSettings::Require(std::u16string_view name, PropertyKind kind) const
{
    if (kind != PropertyKind::Composite) ThrowError(Error::InvalidUse);
    const SEntry* entry = FindEntry(name);
    if (!entry) ThrowError(Error::InvalidParam);
    return *entry;
}

} // namespace QV::OOXML
