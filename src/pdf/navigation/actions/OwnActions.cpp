/*
 * Gives one object its own copies of actions that it may share with others, and leaves the
 * document alone until a copy changes. GetOwnActions lists the chain in a slot, returns it as it
 * is when nothing is shared, and otherwise hands out copies kept in a COwnActions record in the
 * cache of the owning document. MakeCopies registers each copy with CDeputies together with a
 * callback that runs Place, which puts the first copy into the slot and gives the owner a trigger
 * dictionary of its own if needed. TakeOwnActions does this at once.
 */
#include "pdf/navigation/actions/OwnActions.h"

#include "base/Guards.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/Deputies.h"
#include "pdf/core/objects/OwnParts.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace QV::PDF {

namespace {

/// The copies for one slot, by what they were made of.
struct SCopies {
    // Pairs stay when the chain changes, so MakeCopies fills the same copy again and a pointer
    // handed out earlier goes on standing for the same original.
    std::unordered_map<const IDictionary*, IDictionary*> of;
    std::vector<IDictionary*> originals;
    // The greatest GetLastChange among the originals when they were copied. Another value means
    // that the copies are out of date.
    std::uint64_t last_change = 0;
    /// Too much to copy.
    bool is_refused = false;
};

struct COwnActions : CBaseMemObject {
    struct SSlotHash {
        std::size_t operator()(const std::pair<IDictionary*, std::string_view>& slot) const
        {
            return std::hash<const void*>()(slot.first) ^ std::hash<std::string_view>()(slot.second);
        }
    };

    /// Those that only one object names.
    std::unordered_set<const IDictionary*> own;
    std::unordered_map<std::pair<IDictionary*, std::string_view>, SCopies, SSlotHash> copies;
    /// Thousands of links may share a long chain, or a list of a million fields. Beyond it they go on sharing.
    CStepBudget steps{Limits::ActionSteps};
};

/// Copies an action with what is edited through it. Pages, fields, attached files and the like stay the same.
class CActionCloner final : public IIndirectCloner {
public:
    explicit CActionCloner(const SCopies& copies) : copies_(copies) {}

    IObject* CloneObject(IObject* value) override
    {
        const IDictionary* action = As<IDictionary>(ResolveObject(value));
        const auto copy = copies_.of.find(action);
        // The originals must not be empty here. GetOwnActions ensures it by returning early for an
        // empty chain.
        CObjectStorage& storage = copies_.originals.front()->GetFactory();
        return copy != copies_.of.end() ? storage.MakeReference(copy->second) : value->Clone(storage);
    }
    IObject* CloneEntry(IDictionary& source, std::string_view key, IObject* value) override
    {
        IObject* target = ResolveObject(value);
        if (!target) return value->Clone(source.GetFactory());
        // A list is cloned with this cloner, so that its items are led to their copies, too. An
        // action that follows itself becomes a copy that follows itself.
        if (key == "Next") return As<IArray>(target) ? target->Clone(source.GetFactory(), this) : CloneObject(value);
        return (IsPartOfAction(key, *target) ? target : value)->Clone(source.GetFactory());
    }

private:
    static bool IsPartOfAction(std::string_view key, IObject& value)
    {
        if (value.GetType() == ObjectType::Array) return true;
        const IDictionary* dictionary = As<IDictionary>(&value);
        if (!dictionary) return false;
        // A file specification with "EF" holds an attached file and stays shared; one that only
        // names a file is copied.
        if (key == "F") return !dictionary->Get("EF");
        // The way to an attached file; fields and annotations to be hidden stand under this key, too.
        if (key == "T") return dictionary->GetName("R");
        return key == "Win" || key == "Trans";
    }

    const SCopies& copies_;
};

COwnActions& GetRecord(const IDictionary& object)
{
    return object.GetOwner().GetCache<COwnActions>();
}

/// Triggers may be shared as a whole.
bool IsHolderShared(const SActionSlot& slot)
{
    const IDictionary* holder = slot.is_trigger ? slot.FindHolder() : nullptr;
    // A direct dictionary stands in one place, so just an indirect one can be shared. It counts as
    // such unless IsOwnPart says otherwise.
    return holder && holder->IsIndirect() && !IsOwnPart(*holder);
}

bool IsShared(const SActionSlot& slot, const std::vector<IDictionary*>& actions)
{
    const COwnActions& record = GetRecord(*slot.owner);
    // A copy takes its place by reference, so without its entry in `own` it would count as shared
    // and be copied again.
    const auto is_shared = [&](const IDictionary* one) { return one->IsIndirect() && !record.own.contains(one); };
    return IsHolderShared(slot) || std::ranges::any_of(actions, is_shared);
}

/// How much there is to copy of an action.
std::uint64_t CountValues(IObject* value)
{
    // Raw items aren't resolved, so a reference counts as one and can't lead into a loop. The list
    // [1 [2 3]] counts as 5: two lists and three numbers.
    std::uint64_t count = 1;
    if (const IArray* list = As<IArray>(value))
        for (std::uint32_t index = 0; index < list->GetCount(); ++index) count += CountValues(list->GetRaw(index));
    return count;
}
std::uint64_t CountValues(const std::vector<IDictionary*>& actions)
{
    // References are resolved for direct entries of an action: one with a name and a list of three
    // fields costs 1 + 1 + 4 = 6.
    std::uint64_t count = actions.size();
    for (IDictionary* action : actions)
        for (const auto& entry : action->GetEntries()) count += CountValues(ResolveObject(entry.value));
    return count;
}

// Needs a holder; both callers check for one first. Once the owner has the copy under "AA", a
// second call finds that one and returns it unchanged.
IDictionary& TakeOwnHolder(const SActionSlot& slot)
{
    IDictionary& holder = *slot.FindHolder();
    if (!IsHolderShared(slot)) return holder;
    CObjectStorage& storage = holder.GetFactory();
    IDictionary* copy = storage.MakeDictionary();
    for (std::uint32_t index = 0; index < holder.GetCount(); ++index) {
        const std::string_view key = holder.GetKey(index);
        IObject* value = holder.GetRaw(key);
        // Other triggers go on with the very same actions, for which there may be copies already.
        copy->Set(key, value->IsContainer() ? storage.MakeReference(value) : value);
    }
    slot.owner->Set("AA", copy);
    return *copy;
}

/// Nothing happens where they stand already, and where something else was put meanwhile.
void Place(const SActionSlot& slot, const IDictionary* original, IDictionary* copy)
{
    const IDictionary* holder = slot.FindHolder();
    if (!holder || holder->GetDictionary(slot.key) != original || original == copy) return;
    TakeOwnHolder(slot).Set(slot.key, copy->GetFactory().MakeReference(copy));
}

std::vector<IDictionary*> ListOf(const SActionSlot& slot)
{
    std::vector<IDictionary*> actions;
    for (const SActionPlace& place : slot.List()) actions.push_back(place.action);
    return actions;
}

void MakeCopies(const SActionSlot& slot, SCopies& copies)
{
    CObjectStorage& storage = slot.owner->GetFactory();
    COwnActions& record = GetRecord(*slot.owner);
    // All copies must exist before the first is filled, as the cloner looks them up for "Next",
    // which may lead forward or back.
    for (const IDictionary* original : copies.originals) {
        IDictionary*& copy = copies.of[original];
        if (copy) continue;
        copy = storage.MakeDictionary();
        record.own.insert(copy);
    }
    const IDictionary* first = copies.originals.front();
    CActionCloner cloner(copies);
    for (IDictionary* original : copies.originals) {
        IDictionary* copy = copies.of[original];
        // Whichever copy changes, the first goes into the slot, for the others hang on it. The
        // slot is captured by value because the callback outlasts this call.
        const auto take_place = [slot, first, copy = copies.of[first]] { Place(slot, first, copy); };
        slot.owner->GetOwner().GetCache<CDeputies>().Add(*copy, take_place);
        // Hosts may hold one that was made before the shared one changed.
        copy->GetEntries().Clear();
        original->CopyMissingEntries(*copy, cloner);
        copy->SetParent(nullptr);
    }
}

} // namespace

std::vector<IDictionary*> GetOwnActions(const SActionSlot& slot)
{
    std::vector<IDictionary*> actions = ListOf(slot);
    if (actions.empty() || !IsShared(slot, actions)) return actions;
    COwnActions& record = GetRecord(*slot.owner);
    SCopies& copies = record.copies[{slot.owner, slot.key}];
    std::uint64_t change = 0;
    for (IDictionary* action : actions) change = std::max(change, action->GetLastChange());
    if (copies.originals != actions || copies.last_change != change) {
        // The originals aren't recorded on a refusal, so later calls come here again and get the
        // shared actions without asking the budget.
        if (copies.is_refused) return actions;
        copies.is_refused = !record.steps.TryTake(CountValues(actions));
        if (copies.is_refused) return actions;
        copies.originals = actions;
        copies.last_change = change;
        MakeCopies(slot, copies);
    }
    for (IDictionary*& action : actions) action = copies.of[action];
    return actions;
}

IDictionary* GetOwnAction(IDictionary& owner, std::string_view key)
{
    const std::vector<IDictionary*> actions = GetOwnActions({&owner, key});
    return actions.empty() ? nullptr : actions.front();
}

IDictionary* FindOwnAction(const SActionSlot& slot, const IDictionary& action)
{
    // GetOwnActions doesn't change what stands in the slot, so both lists match index by index.
    const std::vector<IDictionary*> shared = ListOf(slot), own = GetOwnActions(slot);
    for (std::size_t index = 0; index < own.size(); ++index)
        if (own[index] == &action || shared[index] == &action) return own[index];
    return nullptr;
}

void TakeOwnActions(const SActionSlot& slot)
{
    const std::vector<IDictionary*> actions = GetOwnActions(slot);
    if (!actions.empty()) Place(slot, slot.FindHolder()->GetDictionary(slot.key), actions.front());
    // Done even for an empty chain, so that an action put there next doesn't reach others that
    // share the triggers.
    if (slot.FindHolder()) TakeOwnHolder(slot);
}

void NoteOwnAction(const IDictionary& action)
{
    GetRecord(action).own.insert(&action);
}

} // namespace QV::PDF
