#include "pdf/content/links/NameTree.h"

#include "base/Guards.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

std::string_view GetKeyBytes(IObject* object)
{
    if (const IName* name = As<IName>(object)) return name->GetName();
    if (const IString* string = As<IString>(object)) return string->GetBytes();
    return {};
}

/// Calls `visit` for the nodes in their order, until it answers true. It may refuse to enter one by `enters`. Nodes may
/// refer to each other in circles.
template<class Enters, class Visit>
static void WalkNodes(IDictionary* root, Enters enters, Visit visit)
{
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending = {root};
    while (!pending.empty()) {
        IDictionary* node = pending.back();
        pending.pop_back();
        if (!node || !visited.Enter(node) || !enters(*node)) continue;
        if (visit(*node)) return;
        if (IArray* kids = node->GetArray("Kids"))
            for (std::uint32_t index = kids->GetCount(); index-- > 0;) pending.push_back(kids->GetDictionary(index));
    }
}

IObject* FindInNameTree(IDictionary* root, std::string_view key)
{
    IObject* found = nullptr;
    const auto may_hold = [&](IDictionary& node) {
        IArray* limits = node.GetArray("Limits");
        if (!limits || limits->GetCount() < 2) return true;
        return key >= GetKeyBytes(limits->Get(0)) && key <= GetKeyBytes(limits->Get(1));
    };
    WalkNodes(root, may_hold, [&](IDictionary& node) {
        IArray* names = node.GetArray("Names");
        for (std::uint32_t index = 0; names && !found && index + 1 < names->GetCount(); index += 2)
            if (GetKeyBytes(names->Get(index)) == key) found = names->Get(index + 1);
        return found != nullptr;
    });
    return found;
}

std::vector<SNameTreeEntry> ListNameTree(IDictionary* root)
{
    std::vector<SNameTreeEntry> entries;
    WalkNodes(
        root, [](IDictionary&) { return true; },
        [&](IDictionary& node) {
            IArray* names = node.GetArray("Names");
            for (std::uint32_t index = 0; names && index + 1 < names->GetCount(); index += 2)
                entries.push_back({GetKeyBytes(names->Get(index)), names->GetRaw(index + 1)});
            return false;
        });
    return entries;
}

void RenameInNameTree(IDictionary& root, const NameChanges& names)
{
    CObjectStorage& storage = root.GetFactory();
    std::map<std::string, IObject*, std::less<>> entries;
    bool has_changed = false;
    for (const SNameTreeEntry& entry : ListNameTree(&root)) {
        const auto change = names.find(entry.key);
        has_changed |= change != names.end();
        IObject* value = entry.value->IsContainer() ? storage.MakeReference(entry.value) : entry.value;
        entries.emplace(change == names.end() ? std::string(entry.key) : change->second, value);
    }
    if (!has_changed) return;
    constexpr std::uint32_t names_of_leaf = 64;
    IArray* leaves = storage.MakeArray();
    for (auto next = entries.begin(); next != entries.end();) {
        IDictionary* leaf = storage.MakeDictionary();
        IArray* list = storage.MakeArray();
        IArray* limits = storage.MakeArray();
        limits->Add(storage.MakeString(next->first));
        for (std::uint32_t count = 0; count < names_of_leaf && next != entries.end(); ++count, ++next) {
            list->Add(storage.MakeString(next->first));
            list->Add(next->second);
        }
        limits->Add(storage.MakeString(std::prev(next)->first));
        leaf->Set("Limits", limits);
        leaf->Set("Names", list);
        leaves->Add(storage.MakeReference(leaf));
    }
    for (const std::string_view key : {"Names", "Limits"}) root.Remove(key);
    root.Set("Kids", leaves);
}

static void WidenLimits(IDictionary& node, std::string_view key)
{
    IArray* limits = node.GetArray("Limits");
    if (!limits || limits->GetCount() < 2) return;
    CObjectStorage& storage = node.GetFactory();
    if (key < GetKeyBytes(limits->Get(0))) limits->Set(0, storage.MakeString(key));
    if (key > GetKeyBytes(limits->Get(1))) limits->Set(1, storage.MakeString(key));
}

/// The first kid that ends behind the key, else the last one.
static IDictionary* ChooseKid(IDictionary& node, std::string_view key)
{
    IArray* kids = node.GetArray("Kids");
    IDictionary* chosen = nullptr;
    for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index) {
        IDictionary* kid = kids->GetDictionary(index);
        if (!kid) continue;
        chosen = kid;
        IArray* limits = kid->GetArray("Limits");
        if (limits && limits->GetCount() >= 2 && key <= GetKeyBytes(limits->Get(1))) break;
    }
    return chosen;
}

void InsertIntoNameTree(IDictionary& root, std::string_view key, IObject* value)
{
    IDictionary* node = &root;
    CVisitedSet<const IDictionary*> visited;
    for (IDictionary* kid = node; kid && visited.Enter(kid); kid = ChooseKid(*node, key)) {
        node = kid;
        WidenLimits(*node, key);
    }
    CObjectStorage& storage = root.GetFactory();
    IArray* names = node->GetArray("Names");
    if (!names) node->Set("Names", names = storage.MakeArray());
    std::uint32_t place = 0;
    while (place + 1 < names->GetCount() && GetKeyBytes(names->Get(place)) < key) place += 2;
    names->Insert(storage.MakeString(key), place);
    names->Insert(value, place + 1);
}

} // namespace QV::PDF
