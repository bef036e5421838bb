/*
 * Decides whether a selector holds for an element by walking from the element up through its
 * parents. The compounds are compared from the subject leftwards: `MatchChildren` takes a run that
 * is joined by ">", and `Matches` looks for the next run among the ancestors. Both share `index`,
 * the number of compounds already matched. A run that fails leaves it alone, so the same run can
 * be tried again one ancestor higher.
 */
#include "css/Matching.h"

#include <algorithm>

namespace QV::CSS {

namespace {

// `Odd` and `Even` are values of `wanted` itself, so they are asked for before the plain
// comparison. Places count from 1: a wanted 0 fits nothing.
bool IsNumber(std::uint32_t place, std::uint32_t wanted)
{
    if (wanted == SCondition::Odd) return place % 2 == 1;
    if (wanted == SCondition::Even) return place % 2 == 0;
    return place == wanted;
}

bool Holds(const SCondition& condition, INodeStyler& node)
{
    switch (condition.kind) {
    case SCondition::Id: return node.GetNames().id == condition.value;
    case SCondition::Class:
        return std::ranges::find(node.GetNames().classes, condition.value) != node.GetNames().classes.end();
    case SCondition::HasAttribute: return node.HasAttribute(condition.attribute);
    case SCondition::AttributeEquals:
        return node.HasAttribute(condition.attribute) && node.GetAttribute(condition.attribute) == condition.value;
    case SCondition::ChildNumber: return IsNumber(node.GetChildIndex(nullptr), condition.number);
    case SCondition::LastChildNumber: {
        std::uint32_t count = 0;
        const std::uint32_t index = node.GetChildIndex(&count);
        // Of 5 children the last has index 5, and 5 - 5 + 1 = 1; the fourth gets 2.
        return IsNumber(count - index + 1, condition.number);
    }
    case SCondition::Link: return node.GetNames().tag == "a" && !node.GetAttribute(u"href").empty();
    case SCondition::Root: return !node.GetParentStyler();
    }
    return false;
}

bool Holds(const SCompound& compound, INodeStyler& node)
{
    if (!compound.tag.empty() && compound.tag != "*" && compound.tag != node.GetNames().tag) return false;
    return std::ranges::all_of(compound.conditions,
                               [&](const SCondition& condition) { return Holds(condition, node); });
}

/// Compares elements and their parents with what is joined by ">", from `index` on, which moves behind it. Answers the
/// uppermost of these elements, or null.
INodeStyler* MatchChildren(const SSelector& selector, std::size_t& index, INodeStyler* node, CStepBudget& steps)
{
    for (std::size_t next = index; node; node = node->GetParentStyler()) {
        steps.Take();
        if (!Holds(selector.compounds[next], *node)) break;
        // The parser never sets `is_child` for the leftmost compound, so `next` stays inside the
        // selector.
        if (selector.compounds[next++].is_child) continue;
        index = next;
        return node;
    }
    return nullptr;
}

} // namespace

// Looks at neither `is_usable` nor `pseudo_element`; both are left to the caller.
bool Matches(const SSelector& selector, INodeStyler& node, CStepBudget& steps)
{
    std::size_t index = 0;
    INodeStyler* top = MatchChildren(selector, index, &node, steps);
    // The nearest ancestor that fits leaves most for what stands further to the left, so no other need be tried.
    while (top && index < selector.compounds.size()) {
        INodeStyler* ancestor = top->GetParentStyler();
        for (top = nullptr; ancestor && !top; ancestor = ancestor->GetParentStyler())
            top = MatchChildren(selector, index, ancestor, steps);
    }
    return top != nullptr;
}

} // namespace QV::CSS
