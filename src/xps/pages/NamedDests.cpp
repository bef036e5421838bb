/*
 * Keeps a sorted map from each listed name to the page that holds it, read from the document's
 * markup in the constructor. Where on the page a name lies isn't kept here: GetTarget asks the
 * links of the page, which loads them if need be. Changes go to the elements of the page, the list
 * in the markup and the map, and all three must agree. The map has plain pointers to pages, so a
 * page that leaves the document must go through ForgetPage first.
 */
#include "xps/pages/NamedDests.h"

#include "base/Unicode.h"
#include "xps/Document.h"
#include "xps/package/Elements.h"
#include "xps/pages/Links.h"

namespace QV::XPS {

constexpr std::u16string_view ListName = u"PageContent.LinkTargets";

CNamedDests::CNamedDests(CDocument& document) : document_(document)
{
    for (std::uint32_t index = 0; index < document.GetPageCount(); ++index) {
        // A page without the list has no names. A name listed for two pages ends up with the later
        // one, since the assignment replaces the earlier.
        const XML::Node* list = FindElement(document.GetPageContentNode(index), ListName);
        for (const XML::Node* child = list ? list->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
            if (const std::u16string_view name = child->GetAttributeValue(u"Name"); !name.empty())
                targets_[std::u16string(name)] = document.GetOwnPage(index).Get();
    }
}

std::u16string CNamedDests::GetName(std::uint32_t index) const
{
    if (index >= targets_.size()) ThrowError(Error::OutOfRange);
    // Walks the map from its start, so the order is that of the sorted names, and an index is good
    // only until a name comes or goes.
    return std::next(targets_.begin(), index)->first;
}

CPage& CNamedDests::FindPage(std::u16string_view name) const
{
    const auto found = targets_.find(name);
    if (found == targets_.end()) ThrowError(Error::InvalidParam);
    return *found->second;
}

std::uint32_t CNamedDests::GetTargetPage(std::u16string_view name) const
{
    return std::uint32_t(document_.GetPageIndex(FindPage(name)));
}

std::uint32_t CNamedDests::GetTarget(std::u16string_view name, qv_point& point)
{
    CPage& page = FindPage(name);
    // Stays the upper left corner when the name is listed but no element has it, or when the page
    // can't be read.
    point = {};
    try {
        const auto& places = page.GetOwnLinks().GetNamedPlaces();
        const auto found = places.find(std::u16string(name));
        if (found != places.end()) point = found->second;
    } catch (const CException& error) {
        // Links lead to damaged pages, too.
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
    return std::uint32_t(document_.GetPageIndex(page));
}

std::vector<std::u16string> CNamedDests::GetPageTargets(const CPage& page) const
{
    std::vector<std::u16string> names;
    for (const auto& [name, owner] : targets_)
        if (owner == &page) names.push_back(name);
    return names;
}

void CNamedDests::ForgetPage(const CPage& page)
{
    std::erase_if(targets_, [&](const auto& target) { return target.second == &page; });
}

// Changes

void CNamedDests::List(std::u16string_view name, std::uint32_t page)
{
    XML::Node& entry = document_.GetPageContentNode(page);
    XML::Node* list = FindElement(entry, ListName);
    if (!list) list = entry.AddChild(GetNameIn(entry, ListName));
    list->AddChild(GetNameIn(entry, u"LinkTarget"))->SetAttribute(u"Name", name);
    targets_[std::u16string(name)] = document_.GetOwnPage(page).Get();
}

void CNamedDests::AddTarget(std::u16string_view name, std::uint32_t page, const qv_point& point)
{
    if (name.empty() || page >= document_.GetPageCount() || HasTarget(name)) ThrowError(Error::InvalidParam);
    // Comes before the listing: when the page can't take the area and throws, no name is left in
    // the list or the map.
    document_.GetOwnPage(page)->GetOwnLinks().AddNamedArea(name, point);
    List(name, page);
}

std::u16string CNamedDests::AddUniqueTarget(std::u16string_view name, std::uint32_t page)
{
    std::u16string free(name);
    // The number goes behind the name as given, not behind the last try: with "a" and "a1" taken,
    // the answer is "a2".
    for (std::uint32_t number = 1; HasTarget(free); ++number)
        free = std::u16string(name) + FromUtf8(std::to_string(number));
    List(free, page);
    return free;
}

void CNamedDests::RemoveTarget(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    if (!HasTarget(name)) return;
    CPage& page = FindPage(name);
    page.GetOwnLinks().RemoveNamedArea(name);
    XML::Node& entry = document_.GetPageContentNode(std::uint32_t(document_.GetPageIndex(page)));
    XML::Node* list = FindElement(entry, ListName);
    for (XML::Node *child = list ? list->GetFirstChild() : nullptr, *next; child; child = next) {
        // Read before the child is removed, as a removed node has no sibling to go on with.
        next = child->GetNextSibling();
        if (child->GetAttributeValue(u"Name") == name) list->RemoveChild(*child);
    }
    if (list && !list->GetFirstChild()) entry.RemoveChild(*list);
    // Last, because FindPage needs the entry above. The lookup by view works through std::less<>.
    targets_.erase(targets_.find(name));
}

} // namespace QV::XPS
