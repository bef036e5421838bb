#include "pdf/content/redaction/StructureTexts.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/Tree.h"

namespace QV::PDF::Content {

namespace {

/// What belongs to a part of the page or to an annotation. `key` has the place in the tree.
IObject* FindElements(IDictionary& owner, std::string_view key)
{
    const INumeric* place = owner.GetNumeric(key);
    IDictionary* root = owner.GetOwner().GetDocProps().GetCatalog().GetDictionary("StructTreeRoot");
    return place && root ? CNumberTree(root->GetDictionary("ParentTree")).Lookup(place->GetInteger()) : nullptr;
}

void RemoveTexts(IDictionary* element)
{
    for (std::uint32_t step = 0; element && step < PDF::Limits::ParentSteps; ++step) {
        if (element->GetNameValue("Type") == "StructTreeRoot") return;
        for (const std::string_view key : {"ActualText", "Alt", "E", "T"}) element->Remove(key);
        element = element->GetDictionary("P");
    }
}

} // namespace

void RemoveStructureTexts(IDictionary& owner, const std::set<std::int32_t>& marks)
{
    if (marks.empty()) return;
    IArray* elements = As<IArray>(FindElements(owner, "StructParents"));
    for (const std::int32_t mark : marks)
        if (elements && mark >= 0 && std::uint32_t(mark) < elements->GetCount())
            RemoveTexts(elements->GetDictionary(std::uint32_t(mark)));
}

void RemoveStructureTexts(IDictionary& object, bool all_marks)
{
    RemoveTexts(As<IDictionary>(FindElements(object, "StructParent")));
    IArray* elements = all_marks ? As<IArray>(FindElements(object, "StructParents")) : nullptr;
    for (std::uint32_t index = 0; elements && index < elements->GetCount(); ++index)
        RemoveTexts(elements->GetDictionary(index));
}

} // namespace QV::PDF::Content
