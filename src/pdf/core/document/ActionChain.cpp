/*
 * Walks the actions that start at an entry of a dictionary and go on through "Next", either to
 * list them with the place each was found in or to remove those that a test refuses. Both walks
 * use a stack of their own instead of recursion and enter each dictionary once, so long chains and
 * cycles come to an end. When an action is removed, those that followed it move up into its place.
 */
#include "pdf/core/document/ActionChain.h"

#include "base/Guards.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// The array of several actions; null where there is one or none.
static IArray* FindList(const IDictionary& holder, std::string_view key)
{
    // Only "Next" may hold several actions in an array; other entries are read as a single
    // dictionary.
    return key == "Next" ? holder.GetArray(key) : nullptr;
}

std::vector<SActionPlace> ListActions(IDictionary& owner, std::string_view key)
{
    std::vector<SActionPlace> actions, pending;
    const auto enter = [&](IDictionary& holder, std::string_view entry) {
        IArray* list = FindList(holder, entry);
        // Pushed from last to first, so that the first comes off the stack first. If A is followed
        // by B and C, and B by D, the result is A, B, D, C.
        for (std::uint32_t index = list ? list->GetCount() : 0; index-- > 0;)
            pending.push_back({list->GetDictionary(index), &holder, entry, list, index});
        if (!list) pending.push_back({holder.GetDictionary(entry), &holder, entry, nullptr, 0});
    };
    CVisitedSet<const IDictionary*> visited;
    enter(owner, key);
    while (!pending.empty()) {
        const SActionPlace place = pending.back();
        pending.pop_back();
        // Missing entries and elements that are no dictionaries were pushed as null and drop out
        // here, as do actions already listed.
        if (!place.action || !visited.Enter(place.action)) continue;
        actions.push_back(place);
        enter(*place.action, "Next");
    }
    return actions;
}

namespace {

class CActionFilter {
public:
    explicit CActionFilter(const std::function<bool(const IDictionary&)>& is_kept) : is_kept_(is_kept) {}

    std::size_t Run(IDictionary& owner, std::string_view key)
    {
        // The owner's entry comes first; it fills pending_ with the actions that remain, whose own
        // "Next" is then filtered in turn.
        Filter(owner, key);
        while (!pending_.empty()) {
            IDictionary* action = pending_.back();
            pending_.pop_back();
            if (visited_.Enter(action)) Filter(*action, "Next");
        }
        return removed_;
    }

private:
    // Gives the elements raw, so that references are stored again as references.
    static std::vector<IObject*> GetElements(const IDictionary& holder, std::string_view key)
    {
        if (IArray* list = FindList(holder, key)) return {list->GetElements().begin(), list->GetElements().end()};
        return holder.GetDictionary(key) ? std::vector{holder.GetRaw(key)} : std::vector<IObject*>();
    }

    void Filter(IDictionary& holder, std::string_view key)
    {
        CObjectStorage& storage = holder.GetFactory();
        // From the last to the first.
        std::vector<IObject*> left = GetElements(holder, key), kept;
        // Makes the back of the vector the next element. If X is refused in [X, B] and is followed
        // by C and D, these are pushed in its place, and the result is C, D, B.
        std::ranges::reverse(left);
        CVisitedSet<const IDictionary*> refused;
        while (!left.empty()) {
            IObject* element = left.back();
            left.pop_back();
            const IDictionary* action = As<IDictionary>(ResolveObject(element));
            if (!action || is_kept_(*action)) {
                kept.push_back(element);
                continue;
            }
            // An action refused before under this entry isn't opened again, which ends cycles
            // among refused ones. Once the step budget is spent, refused actions still go, but
            // their followers no longer move up.
            if (!refused.Enter(action) || !steps_.TryTake()) continue;
            std::vector<IObject*> followers = GetElements(*action, "Next");
            std::ranges::reverse(followers);
            // The removed action may be in use elsewhere, and keeps what follows it.
            for (IObject* follower : followers)
                left.push_back(follower->IsContainer() ? storage.MakeReference(follower) : follower);
        }
        for (IObject* element : kept)
            if (auto* action = As<IDictionary>(ResolveObject(element))) pending_.push_back(action);
        // With nothing refused, the entry isn't written at all and the holder stays unedited.
        if (refused.GetCount() == 0) return;
        // Counted for each entry, so an action that is refused under two holders counts twice.
        removed_ += refused.GetCount();
        Store(holder, key, kept);
    }

    static void Store(IDictionary& holder, std::string_view key, const std::vector<IObject*>& actions)
    {
        if (actions.empty()) {
            holder.Remove(key);
        } else if (actions.size() == 1) {
            holder.Set(key, actions[0]);
        } else if (key == "Next") {
            IArray* list = holder.GetFactory().MakeArray();
            for (IObject* action : actions) list->Add(action);
            holder.Set(key, list);
        } else {
            // An entry other than "Next" can't hold an array, so the first action takes the rest
            // behind its own followers: for A, B, C with D already after A, its "Next" becomes D,
            // B, C. The inner call has the key "Next" and goes no deeper.
            holder.Set(key, actions[0]);
            IDictionary& first = *holder.GetDictionary(key);
            std::vector<IObject*> followers = GetElements(first, "Next");
            followers.insert(followers.end(), actions.begin() + 1, actions.end());
            Store(first, "Next", followers);
        }
    }

    // Only a reference, so the caller's function must live as long as the filter; FilterActions
    // uses the filter within a single expression.
    const std::function<bool(const IDictionary&)>& is_kept_;
    std::vector<IDictionary*> pending_;
    CVisitedSet<const IDictionary*> visited_;
    /// Many actions may share a long chain.
    CStepBudget steps_{Limits::ActionSteps};
    std::size_t removed_ = 0;
};

} // namespace

std::size_t FilterActions(IDictionary& owner, std::string_view key,
                          const std::function<bool(const IDictionary&)>& is_kept)
{
    return CActionFilter(is_kept).Run(owner, key);
}

} // namespace QV::PDF
