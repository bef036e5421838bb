#include "pdf/content/operators/ContentResources.h"

#include "pdf/content/operators/GraphicsState.h"
#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/DocObject.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

struct Category {
    const char* key;
    /// Of the names that are made here.
    const char* prefix;
};

Category GetNames(Resource category)
{
    switch (category) {
    case Resource::ExtGState: return {"ExtGState", "Ex"};
    case Resource::ColorSpace: return {"ColorSpace", "Cs"};
    case Resource::Pattern: return {"Pattern", "P"};
    case Resource::Shading: return {"Shading", "Sh"};
    case Resource::XObject: return {"XObject", "I"};
    case Resource::Font: return {"Font", "F"};
    case Resource::Properties: return {"Properties", "Pr"};
    }
    ThrowError(Error::InvalidParam);
}

/// For two dictionaries at once: a container that stood in the old one alone gets a number of its own. Callers may go
/// through the old one meanwhile, since it keeps its keys.
IObject* ShareValue(IDictionary& old, std::string_view key, IObject* value)
{
    if (!value->IsContainer()) return value;
    IObject* reference = old.GetFactory().MakeReference(value);
    old.Set(key, reference);
    return reference;
}

IDictionary* CopyCategory(IDictionary& source)
{
    CObjectStorage& storage = source.GetFactory();
    IDictionary* copy = storage.MakeDictionary();
    for (const auto& entry : source.GetEntries()) copy->Set(entry.key, ShareValue(source, entry.key, entry.value));
    return copy;
}

IDictionary* CopyResources(IDictionary* source, CObjectStorage& storage)
{
    IDictionary* copy = storage.MakeDictionary();
    if (!source) return copy;
    for (const auto& entry : source->GetEntries()) {
        IDictionary* category = As<IDictionary>(ResolveObject(entry.value));
        copy->Set(entry.key, category ? CopyCategory(*category) : ShareValue(*source, entry.key, entry.value));
    }
    return copy;
}

/// Which name an object has. Drawings list tens of thousands of them, one after the other.
class CListedObjects final : public CBaseMemObject {
public:
    /// Empty when it has none.
    std::string FindName(IDictionary& entries, IObject* object)
    {
        const auto& names = GetNames(entries);
        const auto found = names.find(object);
        // Nobody tells when an entry was replaced.
        const bool is_right = found != names.end() && ResolveObject(entries.GetRaw(found->second)) == object;
        return is_right ? found->second : std::string();
    }
    void Add(IDictionary& entries, const IObject* object, const std::string& name)
    {
        const auto list = lists_.find(&entries);
        if (list == lists_.end()) return;
        list->second.names.insert_or_assign(object, name);
        list->second.count = entries.GetCount();
    }

private:
    struct List {
        /// Of the entries when they were read. The number of their last change would tell of all that stands in the
        /// same object, and pages add to several lists by turns. An object that is missed here gets a second name.
        std::optional<std::uint32_t> count;
        std::unordered_map<const IObject*, std::string> names;
    };

    const std::unordered_map<const IObject*, std::string>& GetNames(IDictionary& entries)
    {
        constexpr std::size_t most = 64;
        if (lists_.size() > most) lists_.clear();
        List& list = lists_[&entries];
        if (const std::uint32_t count = entries.GetCount(); list.count != count) {
            list.count = count;
            list.names.clear();
            for (const auto& entry : entries.GetEntries()) list.names.emplace(ResolveObject(entry.value), entry.key);
        }
        return list.names;
    }

    std::unordered_map<const IDictionary*, List> lists_;
};

/// What stands in its holder itself belongs to nobody else.
IDictionary* GetOwn(IDictionary& holder, std::string_view key)
{
    IDictionary* own = As<IDictionary>(holder.GetRaw(key));
    return own && !own->IsIndirect() ? own : nullptr;
}

} // namespace

IDictionary* CContentResources::GetDictionary() const
{
    return GetInherited<IDictionary>(owner_.Get(), "Resources");
}

IDictionary* CContentResources::GetCategory(Resource category) const
{
    const char* key = GetNames(category).key;
    IDictionary* resources = GetDictionary();
    return resources ? resources->GetDictionary(key) : nullptr;
}

std::vector<IDictionary*> CContentResources::ListDictionaries(IDictionary& owner)
{
    std::vector<IDictionary*> found;
    IDictionary* holder = &owner;
    for (std::uint32_t step = 0; holder && step < Limits::ParentSteps; ++step) {
        if (IDictionary* resources = holder->GetDictionary("Resources")) found.push_back(resources);
        holder = holder->GetDictionary("Parent");
    }
    return found;
}

IObject* CContentResources::Lookup(Resource category, std::string_view name) const
{
    for (const IDictionary* resources : ListDictionaries(*owner_))
        if (IObject* found = Find(resources, category, name)) return found;
    return nullptr;
}

IObject* CContentResources::Find(const IDictionary* resources, Resource category, std::string_view name)
{
    const IDictionary* entries = resources ? resources->GetDictionary(GetNames(category).key) : nullptr;
    return entries ? entries->Get(name) : nullptr;
}

std::string CContentResources::GetResourceName(Resource category, IObject* object) const
{
    IDictionary* entries = GetCategory(category);
    object = ResolveObject(object);
    if (!entries || !object) return {};
    constexpr std::uint32_t few = 32;
    if (entries->GetCount() > few) return owner_->GetOwner().GetCache<CListedObjects>().FindName(*entries, object);
    for (const auto& entry : entries->GetEntries())
        if (ResolveObject(entry.value) == object) return std::string(entry.key);
    return {};
}

IDictionary& CContentResources::MakeOwnCategory(Resource category)
{
    IDictionary& owner = *owner_;
    const char* key = GetNames(category).key;
    IDictionary* resources = GetOwn(owner, "Resources");
    if (!resources) {
        resources = CopyResources(GetDictionary(), owner.GetFactory());
        owner.Set("Resources", resources);
    }
    IDictionary* entries = GetOwn(*resources, key);
    if (!entries) {
        IDictionary* shared = resources->GetDictionary(key);
        entries = shared ? CopyCategory(*shared) : owner.GetFactory().MakeDictionary();
        resources->Set(key, entries);
    }
    return *entries;
}

std::string CContentResources::AddResource(Resource category, IObject* object)
{
    object = owner_->GetOwner().Import(ResolveObject(object));
    if (!object) ThrowError(Error::InvalidParam);
    std::string name = GetResourceName(category, object);
    if (!name.empty()) return name;
    IDictionary& entries = MakeOwnCategory(category);
    // Content may use names from further up the page tree: these stay what they are. Most names that were made here
    // are still there, so the search begins behind them.
    std::uint32_t number = entries.GetCount();
    do name = GetNames(category).prefix + std::to_string(number++);
    while (Lookup(category, name));
    CObjectStorage& storage = owner_->GetFactory();
    entries.Set(name, object->IsContainer() ? storage.MakeReference(object) : storage.MakeValue(object));
    owner_->GetOwner().GetCache<CListedObjects>().Add(entries, object, name);
    return name;
}

void CContentResources::KeepBorrowed(IDictionary* borrowed)
{
    if (borrowed && !GetDictionary()) owner_->Set("Resources", borrowed->Clone(owner_->GetFactory()));
}

void CContentResources::TakeBorrowed(IDictionary& borrowed, Resource category, std::string_view name)
{
    IDictionary* entries = borrowed.GetDictionary(GetNames(category).key);
    if (IObject* value = entries ? entries->GetRaw(name) : nullptr)
        MakeOwnCategory(category).Set(name, ShareValue(*entries, name, value));
}

void CContentResources::ReplaceResource(Resource category, std::string_view name, IDictionary& object)
{
    MakeOwnCategory(category).Set(name, owner_->GetFactory().MakeReference(&object));
}

bool CContentResources::RemoveResource(Resource category, std::string_view name)
{
    IDictionary* entries = GetCategory(category);
    return entries && entries->GetRaw(name) && MakeOwnCategory(category).Remove(name);
}

bool CContentResources::UsesBlending() const
{
    class CBlendFinder final : public IResourceCallback {
        bool OnExtGState(IDictionary& settings) override
        {
            return PDF::Content::ReadBlendMode(settings.Get("BM")) == -1;
        }
    };
    CBlendFinder finder;
    constexpr std::uint32_t kinds = ResourceKind::ExtGState | ResourceKind::Pattern | ResourceKind::XObject;
    return !CResourceWalker(finder, kinds).WalkResources(GetDictionary());
}

} // namespace QV::PDF
