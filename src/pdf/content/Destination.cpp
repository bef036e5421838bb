/*
 * Turns the value of a link or bookmark target into a page index and a view. An array is read as
 * it is; a name or string is first looked up in the catalog, in the "Dests" dictionary and then in
 * the name tree, and must lead to an array or to a dictionary with one under "D". The page is
 * given by number or by its dictionary, and the kind of fit decides which numbers of the array are
 * read.
 */
#include "pdf/content/Destination.h"

#include "pdf/content/Pages.h"

namespace QV::PDF {

namespace {

// Names and strings serve alike as keys; anything else gives an empty key, which FindDestination
// doesn't look up.
std::string_view GetKey(IObject* value)
{
    if (const IName* name = As<IName>(value)) return name->GetName();
    if (const IString* string = As<IString>(value)) return string->GetBytes();
    return {};
}

/// The value of a key in a name tree, whose nodes may refer to each other in circles.
IObject* FindInNameTree(IDictionary* root, std::string_view key)
{
    // Entering each node once ends the walk even where kids lead back to a parent.
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending = {root};
    while (!pending.empty()) {
        IDictionary* node = pending.back();
        pending.pop_back();
        if (!node || !visited.Enter(node)) continue;
        // A node without usable limits is searched all the same; limits only save work.
        if (IArray* limits = node->GetArray("Limits"); limits && limits->GetCount() >= 2)
            if (key < GetKey(limits->Get(0)) || key > GetKey(limits->Get(1))) continue;
        if (IArray* names = node->GetArray("Names"))
            for (std::uint32_t index = 0; index + 1 < names->GetCount(); index += 2)
                if (GetKey(names->Get(index)) == key) return names->Get(index + 1);
        // Pushed from last to first, so that the first kid is taken off the stack next.
        if (IArray* kids = node->GetArray("Kids"))
            for (std::uint32_t index = kids->GetCount(); index-- > 0;) pending.push_back(kids->GetDictionary(index));
    }
    return nullptr;
}

/// Names stand in the catalog in old files, in a tree since.
IArray* FindNamed(IDictionary& catalog, std::string_view name)
{
    IDictionary* old = catalog.GetDictionary("Dests");
    IObject* found = old ? old->Get(name) : nullptr;
    IDictionary* names = catalog.GetDictionary("Names");
    if (!found && names) found = FindInNameTree(names->GetDictionary("Dests"), name);
    if (IDictionary* dictionary = As<IDictionary>(found)) found = dictionary->Get("D");
    return As<IArray>(found);
}

std::int32_t FindPage(CDocProps& properties, IObject* page)
{
    const std::vector<IDictionary*> pages = properties.GetPageList();
    if (const INumeric* index = As<INumeric>(page))
        return index->GetValue() >= 0 && index->GetValue() < double(pages.size()) ? index->GetInteger() : -1;
    // Compares by identity: a dictionary outside the page list gives -1, just like a number out of
    // range.
    const auto found = std::find(pages.begin(), pages.end(), page);
    return page && found != pages.end() ? std::int32_t(found - pages.begin()) : -1;
}

SDestination Read(CDocProps& properties, IArray& array)
{
    SDestination destination;
    if (array.GetCount() == 0) return destination;
    destination.page = FindPage(properties, array.Get(0));
    const IName* fit = array.GetCount() > 1 ? array.GetName(1) : nullptr;
    destination.fit = fit ? fit->GetName() : "Fit";
    // A number that is missing or of another type stays unset, so [page /XYZ null 700] sets top to
    // 700 and leaves left open.
    const auto number = [&](std::uint32_t index) -> std::optional<double> {
        const INumeric* value = index < array.GetCount() ? array.GetNumeric(index) : nullptr;
        return value ? std::optional(value->GetValue()) : std::nullopt;
    };
    if (destination.fit == "XYZ") {
        destination.left = number(2);
        destination.top = number(3);
    } else if (destination.fit == "FitH" || destination.fit == "FitBH") {
        destination.top = number(2);
    } else if (destination.fit == "FitV" || destination.fit == "FitBV") {
        destination.left = number(2);
    } else if (destination.fit == "FitR") {
        // The array holds left, bottom, right, top in this order.
        destination.left = number(2);
        destination.bottom = number(3);
        destination.right = number(4);
        destination.top = number(5);
    }
    return destination;
}

} // namespace

std::optional<SDestination> FindDestination(CDocProps& properties, IObject* value)
{
    IArray* array = As<IArray>(value);
    if (!array && !GetKey(value).empty()) array = FindNamed(properties.GetCatalog(), GetKey(value));
    if (!array) return std::nullopt;
    return Read(properties, *array);
}

} // namespace QV::PDF
