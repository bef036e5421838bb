#include "pdf/content/links/Destination.h"

#include "base/Guards.h"
#include "pdf/content/pages/Pages.h"

namespace QV::PDF {

namespace {

IArray* AsDestination(IObject* object)
{
    object = ResolveObject(object);
    if (IDictionary* dictionary = As<IDictionary>(object)) object = dictionary->Get("D");
    return As<IArray>(object);
}

IDictionary* GetNameTree(IDictionary& catalog)
{
    IDictionary* names = catalog.GetDictionary("Names");
    return names ? names->GetDictionary("Dests") : nullptr;
}

/// Names stand in the catalog in old files, in a tree since.
IArray* FindNamed(IDictionary& catalog, std::string_view name)
{
    IDictionary* old = catalog.GetDictionary("Dests");
    IObject* found = old ? old->Get(name) : nullptr;
    return AsDestination(found ? found : FindInNameTree(GetNameTree(catalog), name));
}

std::int32_t FindPage(CDocProps& properties, IObject* page)
{
    const std::vector<IDictionary*> pages = properties.GetPageList();
    if (const INumeric* index = As<INumeric>(page))
        return index->GetValue() >= 0 && index->GetValue() < double(pages.size()) ? index->GetInteger() : -1;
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
        destination.left = number(2);
        destination.bottom = number(3);
        destination.right = number(4);
        destination.top = number(5);
    }
    return destination;
}

} // namespace

IArray* FindDestinationArray(IDictionary& catalog, IObject* value)
{
    if (IArray* array = As<IArray>(value)) return array;
    return GetKeyBytes(value).empty() ? nullptr : FindNamed(catalog, GetKeyBytes(value));
}

std::optional<SDestination> FindDestination(CDocProps& properties, IObject* value)
{
    IArray* array = FindDestinationArray(properties.GetCatalog(), value);
    return array ? std::optional(Read(properties, *array)) : std::nullopt;
}

std::vector<SNamedDestination> ListNamedDestinations(IDictionary& catalog)
{
    std::vector<SNamedDestination> found;
    const auto add = [&](std::string_view name, IObject* value, bool is_old) {
        if (IArray* destination = AsDestination(value)) found.push_back({name, destination, is_old});
    };
    if (IDictionary* old = catalog.GetDictionary("Dests"))
        for (const auto& entry : old->GetEntries()) add(entry.key, entry.value, true);
    for (const SNameTreeEntry& entry : ListNameTree(GetNameTree(catalog))) add(entry.key, entry.value, false);
    return found;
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
        const auto change = names.find(GetKeyBytes(place));
        if (change == names.end()) continue;
        CObjectStorage& storage = catalog.GetFactory();
        if (As<IName>(place))
            dictionary.Set(key, storage.MakeName(change->second));
        else
            dictionary.Set(key, storage.MakeString(change->second));
    }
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
    if (IDictionary* tree = GetNameTree(catalog)) RenameInNameTree(*tree, names);
    RenameInLinks(catalog, names);
}

void AddNamedDestination(IDictionary& catalog, const SNamedDestination& destination)
{
    if (FindNamed(catalog, destination.name)) return;
    if (destination.is_old) {
        EnsureDictionary(catalog, "Dests", true).Set(destination.name, destination.array);
        return;
    }
    IDictionary& names = EnsureDictionary(catalog, "Names", true);
    InsertIntoNameTree(EnsureDictionary(names, "Dests", true), destination.name, destination.array);
}

} // namespace QV::PDF
