/*
 * Turns the package document into lists of files, reading order, properties and references. The
 * manifest is read first, because the spine and the cover name their files by its ids. Paths are
 * resolved against the folder of the package document. Ids without a file are dropped, so each id
 * in the spine has one, and users of the spine may dereference what FindFile gives.
 */
#include "ebooks/EPUBContents.h"

#include "html/source/Attributes.h"
#include "html/source/BodyTextExtractor.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"

#include <algorithm>

namespace QV::OCF {

namespace {

/// What counts when an element occurs more than once.
enum class Repeated { First, Last, Joined };

struct Field {
    std::u16string_view element, property;
    Repeated repeated;
    std::u16string_view separator = {};
};
// The names cross over: a description becomes the Subject, and subjects become Keywords. Elements
// that aren't listed are passed over.
constexpr Field Fields[] = {
    {u"title", u"Title", Repeated::Last},
    {u"description", u"Subject", Repeated::Last},
    {u"creator", u"Author", Repeated::Joined, u", "},
    {u"subject", u"Keywords", Repeated::Joined, u" "},
    {u"date", u"CDate", Repeated::First},
    {u"contributor", u"Contributor", Repeated::First},
    {u"publisher", u"Publisher", Repeated::First},
    {u"rights", u"Copyright", Repeated::First},
    {u"language", u"Language", Repeated::First},
    {u"identifier", u"Identifier", Repeated::First},
};

template<class Use>
void ForEachElement(const XML::Node& parent, Use use)
{
    for (const XML::Node* child = parent.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) use(*child);
}

} // namespace

const XML::Node* FindLocal(const XML::Node* parent, std::u16string_view name)
{
    // A null parent gives null, so that calls can be nested without checks between them.
    for (const XML::Node* child = parent ? parent->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element && child->GetLocalName() == name) return child;
    return nullptr;
}

bool HasWord(std::u16string_view list, std::u16string_view word)
{
    constexpr std::u16string_view blanks = u" \t\r\n";
    while (!list.empty()) {
        // Without a blank the search gives npos, and the size takes its place. "cover-image nav"
        // has its first end at 11, drops 12 characters, and finds "nav" next.
        const std::size_t end = std::min(list.find_first_of(blanks), list.size());
        if (list.substr(0, end) == word) return true;
        // Behind the last word there is no blank to drop; removing more than is left would be
        // undefined.
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return false;
}

SContents::SContents(const XML::Node& package, const CUri& address)
{
    const CUri folder = address.GetParent();
    const XML::Node* manifest = FindLocal(&package, u"manifest");
    const XML::Node* order = FindLocal(&package, u"spine");
    has_text = manifest && order;
    // Has to come before the others, which look up ids in the list that it fills.
    if (manifest) ReadFiles(*manifest, folder);
    if (order) ReadSpine(*order);
    if (const XML::Node* metadata = FindLocal(&package, u"metadata")) ReadMetadata(*metadata);
    if (const XML::Node* references = FindLocal(&package, u"guide")) ReadGuide(*references, folder);
}

void SContents::ReadFiles(const XML::Node& manifest, const CUri& folder)
{
    ForEachElement(manifest, [&](const XML::Node& item) {
        const std::u16string_view id = item.GetAttributeValue(u"id"), path = item.GetAttributeValue(u"href");
        if (path.empty()) return;
        // With the package in "OEBPS", "text/a.xhtml" is the file "OEBPS/text/a.xhtml".
        const CUri address(XHTML::ReadAddress(path), &folder);
        // If an id occurs twice, the last one counts. An item without an id can still be the
        // navigation document.
        if (!id.empty()) files.insert_or_assign(std::u16string(id), address);
        if (HasWord(item.GetAttributeValue(u"properties"), u"nav")) navigation = address;
    });
}

void SContents::ReadSpine(const XML::Node& order)
{
    // No toc attribute means an empty id, which ReadFiles never stores, so ncx stays empty.
    if (const CUri* file = FindFile(order.GetAttributeValue(u"toc"))) ncx = *file;
    ForEachElement(order, [&](const XML::Node& item) {
        const std::u16string_view id = item.GetAttributeValue(u"idref");
        // What is left out for linear="no" can still get into a document by a link to it. An id
        // that stands here twice stays twice; the import skips the second.
        if (item.GetAttributeValue(u"linear") != u"no" && FindFile(id)) spine.emplace_back(id);
    });
}

void SContents::ReadMetadata(const XML::Node& metadata)
{
    ForEachElement(metadata, [this](const XML::Node& element) {
        const std::u16string_view name = element.GetLocalName();
        // The content of this one is an id of the manifest, not a path.
        if (name == u"meta" && element.GetAttributeValue(u"name") == u"cover") {
            if (const CUri* file = FindFile(element.GetAttributeValue(u"content"))) cover = *file;
            return;
        }
        const auto field = std::ranges::find(Fields, name, &Field::element);
        if (field == std::end(Fields)) return;
        // Makes the entry even if the element turns out to be blank; its value is empty then.
        std::u16string& value = properties[std::u16string(field->property)];
        // Kept in a variable because the trimmed text is only a view of it.
        const std::u16string joined = XHTML::JoinBlanks(XML::GetInnerText(&element));
        const std::u16string_view text = TrimLeft(TrimRight(joined));
        if (text.empty()) return;
        // Blank elements don't count, so First means the first with a text. Creators "A" and "B"
        // give "A, B", while titles "A" and "B" give "B".
        if (value.empty() || field->repeated == Repeated::Last)
            value = text;
        else if (field->repeated == Repeated::Joined)
            value.append(field->separator).append(text);
    });
}

void SContents::ReadGuide(const XML::Node& references, const CUri& folder)
{
    ForEachElement(references, [&](const XML::Node& reference) {
        const std::u16string_view title = reference.GetAttributeValue(u"title");
        const std::u16string_view path = reference.GetAttributeValue(u"href");
        if (!title.empty() && !path.empty())
            guide.push_back({std::u16string(title), CUri(XHTML::ReadAddress(path), &folder)});
    });
}

} // namespace QV::OCF
