#include "pdf/content/redaction/StructureTexts.h"

#include "base/Guards.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"

namespace QV::PDF::Content {

namespace {

/// The value of a number in a tree of numbers; null when it isn't there.
IObject* FindNumber(IDictionary* root, std::int32_t number)
{
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending{root};
    while (!pending.empty()) {
        IDictionary* node = pending.back();
        pending.pop_back();
        if (!node || !visited.Enter(node)) continue;
        IArray* numbers = node->GetArray("Nums");
        for (std::uint32_t index = 0; numbers && index + 1 < numbers->GetCount(); index += 2)
            if (const INumeric* key = numbers->GetNumeric(index); key && key->GetInteger() == number)
                return numbers->Get(index + 1);
        IArray* kids = node->GetArray("Kids");
        for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index)
            pending.push_back(kids->GetDictionary(index));
    }
    return nullptr;
}

/// What belongs to a part of the page or to an annotation. `key` has the place in the tree.
IObject* FindElements(IDictionary& owner, std::string_view key)
{
    const INumeric* place = owner.GetNumeric(key);
    IDictionary* root = owner.GetOwner().GetDocProps().GetCatalog().GetDictionary("StructTreeRoot");
    return place && root ? FindNumber(root->GetDictionary("ParentTree"), place->GetInteger()) : nullptr;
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
