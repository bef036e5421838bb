#include "pdf/content/annotations/AnnotRemoval.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/DocObject.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

/// What goes with an annotation: its window and the answers to it. Pages may lose thousands of annotations one by one,
/// so this is kept until somebody else changes the document.
class CDependents final : public CBaseMemObject {
public:
    using Map = std::unordered_multimap<const IDictionary*, IDictionary*>;

    const Map& Get(IArray& annotations)
    {
        if (list_ == &annotations && change_ == GetChange(annotations)) return dependents_;
        dependents_.clear();
        for (std::uint32_t index = 0; index < annotations.GetCount(); ++index) {
            IDictionary* annotation = annotations.GetDictionary(index);
            if (!annotation) continue;
            if (IDictionary* question = annotation->GetDictionary("IRT")) dependents_.emplace(question, annotation);
            if (annotation->GetNameValue("Subtype") == "Popup")
                if (IDictionary* parent = annotation->GetDictionary("Parent")) dependents_.emplace(parent, annotation);
        }
        Keep(annotations);
        return dependents_;
    }
    /// Those that are gone can't be asked for.
    void Keep(IArray& annotations)
    {
        list_ = &annotations;
        change_ = GetChange(annotations);
    }

private:
    static std::uint64_t GetChange(IArray& annotations)
    {
        return annotations.GetFactory().GetLifeMark().GetChangeNumber();
    }

    const IArray* list_ = nullptr;
    std::uint64_t change_ = 0;
    Map dependents_;
};

/// Buttons list their export values in the order of their widgets.
void RemoveExportValue(IDictionary& field, const IDictionary& widget)
{
    const IArray* widgets = field.GetArray("Kids");
    IArray* values = field.GetArray("Opt");
    const IName* type = GetInherited<IName>(&field, "FT");
    if (!widgets || !values || !type || type->GetName() != "Btn") return;
    for (std::uint32_t index = std::min(widgets->GetCount(), values->GetCount()); index-- > 0;)
        if (widgets->Get(index) == &widget) values->Remove(index);
}

bool RemoveFrom(IArray* array, const IObject* object)
{
    bool has_been_there = false;
    for (std::uint32_t index = array ? array->GetCount() : 0; index-- > 0;) {
        if (array->Get(index) != object) continue;
        array->Remove(index);
        has_been_there = true;
    }
    return has_been_there;
}

} // namespace

void RemoveFromForm(IDictionary& node)
{
    IDictionary* form = node.GetOwner().GetDocProps().GetCatalog().GetDictionary("AcroForm");
    if (!form) return;
    IDictionary* removed = &node;
    for (std::uint32_t step = 0; step < Limits::ParentSteps; ++step) {
        RemoveFrom(form->GetArray("CO"), removed);
        IDictionary* parent = removed->GetDictionary("Parent");
        IArray* kids = parent ? parent->GetArray("Kids") : nullptr;
        if (!kids) break;
        RemoveExportValue(*parent, *removed);
        if (!RemoveFrom(kids, removed) || kids->GetCount()) return;
        removed = parent;
    }
    RemoveFrom(form->GetArray("Fields"), removed);
}

AnnotSet RemoveAnnotations(IDictionary& page, AnnotSet removed)
{
    IArray* annotations = page.GetArray("Annots");
    if (!annotations) return removed;
    CDependents& known = page.GetOwner().GetCache<CDependents>();
    const CDependents::Map& dependents = known.Get(*annotations);
    std::vector<IDictionary*> pending(removed.begin(), removed.end());
    while (!pending.empty()) {
        const auto [first, end] = dependents.equal_range(pending.back());
        pending.pop_back();
        for (auto dependent = first; dependent != end; ++dependent)
            if (removed.insert(dependent->second).second) pending.push_back(dependent->second);
    }
    std::size_t left = removed.size();
    for (std::uint32_t index = 0; left && index < annotations->GetCount();) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!removed.contains(annotation)) {
            ++index;
            continue;
        }
        --left;
        annotations->Remove(index);
        if (annotation->GetNameValue("Subtype") == "Widget") RemoveFromForm(*annotation);
    }
    known.Keep(*annotations);
    return removed;
}

} // namespace QV::PDF
