#include "pdf/content/links/Destination.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/document/CatalogTree.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

namespace {

IArray* AsDestination(IObject* object)
{
    object = ResolveObject(object);
    if (IDictionary* dictionary = As<IDictionary>(object)) object = dictionary->Get("D");
    return As<IArray>(object);
}

std::string_view GetBytes(IObject* name)
{
    if (const IName* old = As<IName>(name)) return old->GetName();
    if (const IString* string = As<IString>(name)) return string->GetBytes();
    return {};
}

IArray* FindInTree(IDictionary& catalog, std::u16string_view name)
{
    return AsDestination(GetCatalogTree(catalog, "Dests").Lookup(name));
}

IArray* FindOld(IDictionary& catalog, std::u16string_view name)
{
    const IDictionary* old = catalog.GetDictionary("Dests");
    return old ? AsDestination(old->Get(FindKeyOfText(*old, name))) : nullptr;
}

/// Files that are older than the tree have names, later ones strings. Each is looked for where it belongs first.
IArray* FindNamed(IDictionary& catalog, IObject* name)
{
    if (const IString* string = As<IString>(name)) {
        const std::u16string text = string->GetText();
        IArray* found = FindInTree(catalog, text);
        return found ? found : FindOld(catalog, text);
    }
    const IName* old = As<IName>(name);
    if (!old) return nullptr;
    const std::u16string text = DecodeName(old->GetName());
    IArray* found = FindOld(catalog, text);
    return found ? found : FindInTree(catalog, text);
}

std::int32_t FindPage(CDocProps& properties, IObject* page)
{
    const std::vector<IDictionary*> pages = properties.GetPageList();
    if (const INumeric* index = As<INumeric>(page))
        return index->GetValue() >= 0 && index->GetValue() < double(pages.size()) ? index->GetInteger() : -1;
    const auto found = std::find(pages.begin(), pages.end(), page);
    return page && found != pages.end() ? std::int32_t(found - pages.begin()) : -1;
}

} // namespace

IArray* FindDestinationArray(IDictionary& catalog, IObject* value)
{
    if (IArray* array = As<IArray>(value)) return array;
    return FindNamed(catalog, value);
}

bool IsPage(const IDictionary& target)
{
    return target.GetNameValue("Type") == "Page" || target.GetRaw("Contents") || target.GetRaw("MediaBox") ||
           target.GetRaw("CropBox");
}

std::optional<SDestination> FindDestination(CDocProps& properties, IObject* value)
{
    IArray* array = FindDestinationArray(properties.GetCatalog(), value);
    if (!array) return std::nullopt;
    return SDestination{ReadDestView(*array), array->GetCount() ? FindPage(properties, array->Get(0)) : -1};
}

std::vector<SNamedDestination> ListNamedDestinations(IDictionary& catalog)
{
    std::vector<SNamedDestination> found;
    const auto add = [&](std::string_view name, IObject* value, bool is_old) {
        if (IArray* destination = AsDestination(value)) found.push_back({name, destination, is_old});
    };
    if (IDictionary* old = catalog.GetDictionary("Dests"))
        for (const auto& entry : old->GetEntries()) add(entry.key, entry.value, true);
    for (const CNameTree::SEntry& entry : GetCatalogTree(catalog, "Dests").GetEntries())
        add(GetBytes(ResolveObject(entry.key)), entry.value, false);
    return found;
}

std::optional<SNamedDestination> FindNamedDestination(IDictionary& catalog, std::u16string_view name)
{
    const std::optional<CNameTree::SEntry> entry = GetCatalogTree(catalog, "Dests").Find(name);
    if (IArray* found = entry ? AsDestination(entry->value) : nullptr)
        return SNamedDestination{GetBytes(ResolveObject(entry->key)), found, false};
    IArray* found = name.empty() ? nullptr : FindOld(catalog, name);
    if (!found) return std::nullopt;
    return SNamedDestination{catalog.GetFactory().Keep(FindKeyOfText(*catalog.GetDictionary("Dests"), name)), found,
                             true};
}

std::u16string GetText(const SNamedDestination& destination)
{
    return destination.is_old ? DecodeName(destination.name) : DecodeTextString(destination.name);
}

/// Links, bookmarks, actions and whatever else a file has.
static void RenameInLinks(IDictionary& catalog, const NameChanges& names)
{
    CVisitedSet<const IObject*> visited;
    std::vector<IObject*> pending = {&catalog};
    while (!pending.empty()) {
        IObject* object = ResolveObject(pending.back());
        pending.pop_back();
        if (!object || !object->IsContainer() || !visited.Enter(object)) continue;
        if (IArray* array = As<IArray>(object)) {
            pending.insert(pending.end(), array->GetElements().begin(), array->GetElements().end());
            continue;
        }
        IDictionary& dictionary = *AsDictionary(object);
        for (const auto& entry : dictionary.GetEntries())
            if (entry.value->IsContainer() || entry.value->GetType() == ObjectType::Indirect)
                pending.push_back(entry.value);
        // "D" of other actions is about other files.
        const std::string_view key = dictionary.GetNameValue("S") == "GoTo" ? "D" : "Dest";
        IObject* place = dictionary.Get(key);
        const auto change = names.find(GetBytes(place));
        if (change == names.end()) continue;
        CObjectStorage& storage = catalog.GetFactory();
        if (As<IName>(place))
            dictionary.Set(key, storage.MakeName(change->second));
        else
            dictionary.Set(key, storage.MakeString(change->second));
    }
}

/// Writes the whole tree anew: the old names would stay in its limits.
static void RenameInTree(IDictionary& catalog, const NameChanges& names)
{
    CNameTree tree = GetCatalogTree(catalog, "Dests");
    std::multimap<std::u16string, CNameTree::SEntry> entries;
    bool has_changed = false;
    for (CNameTree::SEntry entry : tree.GetEntries()) {
        const auto change = names.find(GetBytes(ResolveObject(entry.key)));
        if (change != names.end()) entry.key = catalog.GetFactory().MakeString(change->second), has_changed = true;
        entries.emplace(*SNameKeys::Read(entry.key), entry);
    }
    if (!has_changed) return;
    std::vector<CNameTree::SEntry> sorted;
    for (const auto& [text, entry] : entries) sorted.push_back(entry);
    tree.BuildFromSorted(sorted);
}

void RenameDestinations(IDictionary& catalog, const NameChanges& names)
{
    if (names.empty()) return;
    if (IDictionary* old = catalog.GetDictionary("Dests"))
        for (const auto& [name, other] : names) {
            IObject* place = old->GetRaw(name);
            if (!place) continue;
            old->Set(other, place->IsContainer() ? catalog.GetFactory().MakeReference(place) : place);
            old->Remove(name);
        }
    RenameInTree(catalog, names);
    RenameInLinks(catalog, names);
}

void AddNamedDestination(IDictionary& catalog, const SNamedDestination& destination)
{
    if (FindNamedDestination(catalog, GetText(destination))) return;
    if (destination.is_old)
        EnsureDictionary(catalog, "Dests", true).Set(destination.name, destination.array);
    else
        EnsureCatalogTree(catalog, "Dests")
            .Insert(catalog.GetFactory().MakeString(destination.name), destination.array);
}

} // namespace QV::PDF
