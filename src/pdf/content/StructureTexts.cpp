#include "pdf/content/StructureTexts.h"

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

} // namespace

void RemoveStructureTexts(IDictionary& owner, const std::set<std::int32_t>& marks)
{
    const INumeric* place = owner.GetNumeric("StructParents");
    IDictionary* root = owner.GetOwner().GetDocProps().GetCatalog().GetDictionary("StructTreeRoot");
    if (!place || !root || marks.empty()) return;
    IArray* elements = As<IArray>(FindNumber(root->GetDictionary("ParentTree"), place->GetInteger()));
    for (const std::int32_t mark : marks) {
        const bool is_listed = elements && mark >= 0 && std::uint32_t(mark) < elements->GetCount();
        IDictionary* element = is_listed ? elements->GetDictionary(std::uint32_t(mark)) : nullptr;
        for (std::uint32_t step = 0; element && element != root && step < PDF::Limits::ParentSteps; ++step) {
            for (const std::string_view key : {"ActualText", "Alt", "E", "T"}) element->Remove(key);
            element = element->GetDictionary("P");
        }
    }
}

} // namespace QV::PDF::Content
