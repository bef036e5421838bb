#include "pdf/core/objects/OwnParts.h"

#include "base/Guards.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/Deputies.h"

#include <map>
#include <tuple>
#include <unordered_set>

namespace QV::PDF {

namespace {

struct COwnParts final : CBaseMemObject {
    struct SCopy {
        CContainer* part = nullptr;
        /// The state of the original that it was made from.
        std::uint64_t change = 0;
    };
    using Key = std::tuple<const CContainer*, std::string, const CContainer*>;

    /// By owner, key and original.
    std::map<Key, SCopy> copies;
    std::unordered_set<const IObject*> own;
    /// Thousands of owners may share a list of a million entries. Beyond it they go on sharing.
    CStepBudget steps{Limits::OwnPartSteps};
};

COwnParts& GetRecord(const CContainer& object)
{
    return object.GetOwner().GetCache<COwnParts>();
}

/// Whether the place has a dictionary or an array that others may name as well.
bool MayBeShared(const IObject* object)
{
    const bool is_known =
        object && (object->GetType() == ObjectType::Dictionary || object->GetType() == ObjectType::Array);
    return is_known && object->IsIndirect() && !IsOwnPart(*object);
}

std::uint64_t CountValues(IObject* value)
{
    std::uint64_t count = 1;
    if (const IDictionary* dictionary = As<IDictionary>(value))
        for (std::uint32_t index = 0; index < dictionary->GetCount(); ++index)
            count += CountValues(dictionary->GetRaw(dictionary->GetKey(index)));
    else if (const IArray* list = As<IArray>(value))
        for (std::uint32_t index = 0; index < list->GetCount(); ++index) count += CountValues(list->GetRaw(index));
    return count;
}

/// Hosts may hold a copy that was made before the original changed, so it stays the same object.
void Fill(CContainer& copy, CContainer& original)
{
    IObject* values = original.Clone(copy.GetFactory());
    if (IArray* list = As<IArray>(values))
        static_cast<IArray&>(copy).GetElements() = list->GetElements();
    else
        static_cast<IDictionary&>(copy).SetEntries(static_cast<IDictionary*>(values)->GetEntries());
    copy.SetParent(nullptr);
}

CContainer* MakeCopy(const SPartPlace& place, CContainer& original)
{
    CObjectStorage& storage = original.GetFactory();
    CContainer* copy = original.GetType() == ObjectType::Array ? static_cast<CContainer*>(storage.MakeArray())
                                                               : storage.MakeDictionary();
    CDeputies& deputies = copy->GetOwner().GetCache<CDeputies>();
    deputies.Add(*copy, [place, copy, original = &original, &deputies] {
        // The owner may be such a copy itself.
        if (CContainer* outer = place.owner->GetHolder()) deputies.TakePlace(*outer);
        // Something else may have been put there meanwhile.
        if (ResolveObject(place.get()) == original) place.set(copy->GetFactory().MakeReference(copy));
    });
    GetRecord(original).own.insert(copy);
    return copy;
}

} // namespace

IObject* GetOwnPart(const SPartPlace& place)
{
    IObject* object = ResolveObject(place.get());
    if (!MayBeShared(object)) return object;
    auto& original = static_cast<CContainer&>(*object);
    COwnParts& record = GetRecord(original);
    COwnParts::SCopy& copy = record.copies[{place.owner, place.key, &original}];
    const std::uint64_t change = original.GetLastChange();
    if (copy.part && copy.change == change) return copy.part;
    if (!record.steps.TryTake(CountValues(object))) return copy.part ? copy.part : object;
    if (!copy.part) copy.part = MakeCopy(place, original);
    Fill(*copy.part, original);
    copy.change = change;
    return copy.part;
}

void NoteOwnPart(CContainer& part)
{
    part.GetOwner().GetCache<CDeputies>().Add(part, [] {});
    GetRecord(part).own.insert(&part);
}

bool IsOwnPart(const IObject& object)
{
    // All of them have the flag, and few others.
    if (!object.HasFlag(ObjectFlag::QuietlyChanged) || !object.IsContainer()) return false;
    const auto& container = static_cast<const CContainer&>(object);
    return GetRecord(container).own.contains(&object);
}

SPartPlace GetPartPlace(IDictionary& owner, std::string_view key)
{
    const std::string name(key);
    return {&owner, name, [&owner, name] { return owner.GetRaw(name); },
            [&owner, name](IObject* reference) { owner.Set(name, reference); }};
}

SPartPlace GetPartPlace(IArray& owner, std::uint32_t index)
{
    IObject* part = owner.Get(index);
    // Others may come and go before it.
    return {&owner,
            {},
            [&owner, part] { return part && FindIn(&owner, *part) >= 0 ? part : nullptr; },
            [&owner, part](IObject* reference) {
                for (std::uint32_t place = 0; place < owner.GetCount(); ++place)
                    if (owner.Get(place) == part) owner.Set(place, reference);
            }};
}

IDictionary& EnsureOwnDictionary(IDictionary& owner, std::string_view key)
{
    IDictionary* own = GetOwn<IDictionary>(owner, key);
    return own ? *own : EnsureDictionary(owner, key, false);
}

IArray& EnsureOwnArray(IDictionary& owner, std::string_view key)
{
    IArray* own = GetOwn<IArray>(owner, key);
    return own ? *own : EnsureArray(owner, key);
}

} // namespace QV::PDF
