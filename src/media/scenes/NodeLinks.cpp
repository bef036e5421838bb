/*
 * Keeps the two directions of the node graph in step: each counted entry in a parent's list of
 * children has an uncounted entry in the child's list of parents. `Add` and `Remove` change both
 * lists, and `TakeChildren` parts a node from all its children at once. `Add` refuses links that
 * would close a circle, which counted children could never free.
 */
#include "media/scenes/NodeLinks.h"

namespace QV::U3D {

/// Files nest nodes deeper than destructors can call each other: children that nobody else holds give up their own
/// first.
CNodeLinks::~CNodeLinks()
{
    for (Children left = TakeChildren(); !left.empty();) {
        const ISmartPtr<CNodeLinks> child = std::move(left.back());
        left.pop_back();
        child->AddRef();
        // After the extra pair of calls the count is what it was; 1 means that only `child` holds
        // the node, so it dies at the end of this round.
        if (child->Release() > 1) continue;
        // Emptied beforehand, its destructor finds no children and the calls don't nest.
        Children below = child->TakeChildren();
        std::move(below.begin(), below.end(), std::back_inserter(left));
    }
}

CNodeLinks::Children CNodeLinks::TakeChildren()
{
    for (const ISmartPtr<CNodeLinks>& child : children_)
        std::erase_if(child->parents_, [this](const SParent& parent) { return parent.node == this; });
    return std::exchange(children_, {});
}

std::optional<std::uint32_t> CNodeLinks::Add(CNodeLinks& parent, CStepBudget& budget)
{
    budget.Take(parents_.size());
    // Nothing is returned when the parent is this node or stands below it; both lists are still
    // untouched then.
    if (IsAbove(parent, budget)) return {};
    parent.children_.push_back(ISmartPtr(this));
    parents_.push_back({&parent, IdentityMatrix});
    return GetParentCount() - 1;
}

bool CNodeLinks::IsAbove(const CNodeLinks& node, CStepBudget& budget) const
{
    if (&node == this) return true;
    if (children_.empty()) return false;
    // A node that is reached along several ways is looked at once.
    CVisitedSet<const CNodeLinks*> visited;
    for (std::vector<const CNodeLinks*> left{&node}; !left.empty();) {
        const CNodeLinks& current = *left.back();
        left.pop_back();
        budget.Take(1 + current.parents_.size());
        for (const SParent& parent : current.parents_) {
            if (parent.node == this) return true;
            if (visited.Enter(parent.node)) left.push_back(parent.node);
        }
    }
    return false;
}

void CNodeLinks::Remove(std::uint32_t parent)
{
    Children& siblings = GetParent(parent).children_;
    parents_.erase(parents_.begin() + parent);
    // The same parent may be there twice. One entry goes for the one erased above; which one
    // doesn't matter, since they are equal.
    const auto last = std::find(siblings.rbegin(), siblings.rend(), this);
    // The parent may have been all that held this node.
    const ISmartPtr<CNodeLinks> held = *last;
    siblings.erase(std::next(last).base());
}

} // namespace QV::U3D
