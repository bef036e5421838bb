/*
 * Works out which steps lead from the top of a form's data to the value of a field in its design.
 * The constructor walks the design once in document order and hands containers to Place, which
 * records an element's steps and the group they begin at, by the path of its binding or by name
 * and count. Find then follows those groups from a field up to the top and joins the steps. Names
 * stay views into the design, so it must outlive the object and keep them unchanged.
 */
#include "pdf/forms/xfa/DataPlaces.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/forms/Limits.h"

#include <algorithm>

namespace QV::PDFXFA {

// "form1[0].#subform[1].name" gives form1 with 0, the element name subform with 1, and name with
// 0. The names are views into path. One bad step, such as the empty one in "a..b", empties the
// whole result.
std::vector<SPathStep> SplitPath(std::u16string_view path)
{
    std::vector<SPathStep> steps;
    while (!path.empty()) {
        const std::size_t dot = std::min(path.find(u'.'), path.size());
        std::u16string_view name = path.substr(0, dot);
        path.remove_prefix(std::min(dot + 1, path.size()));
        SPathStep& step = steps.emplace_back();
        const std::size_t bracket = name.ends_with(u']') ? name.rfind(u'[') : name.npos;
        if (bracket != name.npos) {
            const std::string digits = ToUtf8(name.substr(bracket + 1));
            // What doesn't parse counts as 0.
            const std::int32_t index = ParseNumber<std::int32_t>(digits).value_or(0);
            if (index < 0 || index > PDF::Limits::XFAIndex) return {};
            step.index = std::uint32_t(index);
            name = name.substr(0, bracket);
        }
        step.is_element = name.starts_with(u'#');
        step.name = name.substr(step.is_element);
        if (step.name.empty()) return {};
    }
    return steps;
}

CDataPlaces::CDataPlaces(const XML::Node& design)
{
    constexpr std::u16string_view containers[] = {u"subform", u"subformSet", u"area",    u"exclGroup",
                                                  u"field",   u"pageSet",    u"pageArea"};
    struct SPending {
        const XML::Node* element;
        const XML::Node* group;
    };
    std::vector<SPending> pending{{&design, nullptr}};
    Counts counts;
    while (!pending.empty()) {
        const auto [element, group] = pending.back();
        pending.pop_back();
        // An element without a place hands its own group on: two unnamed, unbound subforms with a
        // field "a" each yield a[0] and a[1] in one group.
        const bool is_placed = Place(*element, group, counts);
        // The buttons of a group share its value.
        if (element->GetName() == u"exclGroup" || element->GetName() == u"field") continue;
        // Pushed last to first, so that the first child is popped first: the counts, record_ and
        // the first of the shared fields depend on document order.
        for (const XML::Node* child = element->GetLastChild(); child; child = child->GetPreviousSibling())
            if (std::ranges::find(containers, child->GetName()) != std::end(containers))
                pending.push_back({child, is_placed ? element : group});
    }
}

static std::u16string_view GetBinding(const XML::Node& element, std::u16string_view attribute)
{
    const XML::Node* binding = element.FindChild(u"bind");
    return binding ? binding->GetAttributeValue(attribute) : std::u16string_view();
}

bool CDataPlaces::IsShared(const XML::Node& field)
{
    return GetBinding(field, u"match") == u"global";
}

bool CDataPlaces::Place(const XML::Node& element, const XML::Node* group, Counts& counts)
{
    const std::u16string_view kind = element.GetName(), name = element.GetAttributeValue(u"name");
    const bool has_data = kind == u"subform" || kind == u"exclGroup" || kind == u"field";
    const std::u16string_view match = GetBinding(element, u"match"), path = GetBinding(element, u"ref");
    if (!has_data || match == u"none") return false;
    // From the group around it, or from the outermost one.
    const std::pair<std::u16string_view, const XML::Node*> starts[] = {{u"$.", group}, {u"$record.", record_}};
    for (const auto& [start, from] : starts) {
        if (match != u"dataRef" || !from || !path.starts_with(start)) continue;
        // A path that SplitPath refuses leaves no steps, and Find then gives an empty path for the
        // element and for what is placed within it.
        places_[&element] = {from, SplitPath(path.substr(start.size()))};
        return true;
    }
    if (name.empty()) return false;
    if (!record_) record_ = &element;
    if (IsShared(element)) {
        const auto [first, is_new] = shared_.try_emplace(name, &element);
        if (!is_new) {
            places_[&element] = places_[first->second];
            return true;
        }
    }
    places_[&element] = {group, {{name, counts[group][name]++}}};
    return true;
}

std::vector<SPathStep> CDataPlaces::Find(const SDesignPlace& field) const
{
    std::vector<SPathStep> path;
    std::size_t numbered = 0;
    for (const XML::Node* node = field.element; node;) {
        const auto place = places_.find(node);
        if (place == places_.end() || place->second.steps.empty()) return {};
        path.insert(path.begin(), place->second.steps.begin(), place->second.steps.end());
        const auto copy = field.copies.find(node);
        if (copy != field.copies.end()) {
            // The node's own last step takes the copy: for price in row in form1, copy 2 of row
            // makes form1[0].row[2].price[0].
            path[place->second.steps.size() - 1].index += copy->second;
            ++numbered;
        }
        node = place->second.group;
    }
    // Copies of a group that the data lack can't be told apart there.
    return numbered == field.copies.size() ? path : std::vector<SPathStep>();
}

} // namespace QV::PDFXFA
