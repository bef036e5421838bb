#include "pdf/content/redaction/StructureTexts.h"

#include "base/Guards.h"
#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"

namespace QV::PDF::Content {

namespace {

void RemoveTexts(IDictionary* element)
{
    for (std::uint32_t step = 0; element && step < PDF::Limits::ParentSteps; ++step) {
        if (element->GetNameValue("Type") == "StructTreeRoot") return;
        // Formulas bring their source as a file.
        for (const std::string_view key : {"ActualText", "Alt", "E", "T", "AF"}) element->Remove(key);
        element = element->GetDictionary("P");
    }
}

/// Looks through all elements, for documents that lack the tree that leads to them.
class CElementSearch {
public:
    CElementSearch(IDictionary& owner, const std::set<std::int32_t>& marks) : owner_(owner), marks_(marks) {}

    void RemoveTextsFrom(IDictionary& root)
    {
        AddElement(root, nullptr);
        while (!pending_.empty()) {
            const Element element = pending_.back();
            pending_.pop_back();
            IObject* const content = element.object->Get("K");
            if (IArray* parts = As<IArray>(content))
                for (std::uint32_t index = 0; index < parts->GetCount(); ++index) AddPart(element, parts->Get(index));
            else
                AddPart(element, content);
        }
    }

private:
    struct Element {
        IDictionary* object;
        IDictionary* page;
    };

    void AddElement(IDictionary& object, IDictionary* page)
    {
        IDictionary* const own = object.GetDictionary("Pg");
        if (visited_.Enter(&object)) pending_.push_back({&object, own ? own : page});
    }
    /// The number of a mark, a dictionary that also tells where the mark stands, or another element.
    void AddPart(const Element& element, IObject* part)
    {
        IDictionary* const dictionary = As<IDictionary>(part);
        const INumeric* mark = dictionary ? dictionary->GetNumeric("MCID") : As<INumeric>(part);
        if (!mark) {
            if (dictionary) AddElement(*dictionary, element.page);
            return;
        }
        IDictionary* place = dictionary ? dictionary->GetStream("Stm") : nullptr;
        if (!place && dictionary) place = dictionary->GetDictionary("Pg");
        if ((place ? place : element.page) == &owner_ && marks_.contains(mark->GetInteger()))
            RemoveTexts(element.object);
    }

    IDictionary& owner_;
    const std::set<std::int32_t>& marks_;
    std::vector<Element> pending_;
    CVisitedSet<const IDictionary*> visited_;
};

} // namespace

void RemoveStructureTexts(IDictionary& owner, const std::set<std::int32_t>& marks)
{
    if (marks.empty()) return;
    IArray* elements = As<IArray>(FindStructure(owner, "StructParents"));
    IDictionary* root = owner.GetOwner().GetDocProps().GetCatalog().GetDictionary("StructTreeRoot");
    if (!elements && root) return CElementSearch(owner, marks).RemoveTextsFrom(*root);
    for (const std::int32_t mark : marks)
        if (elements && mark >= 0 && std::uint32_t(mark) < elements->GetCount())
            RemoveTexts(elements->GetDictionary(std::uint32_t(mark)));
}

void RemoveStructureTexts(IDictionary& object, bool all_marks)
{
    RemoveTexts(As<IDictionary>(FindStructure(object, "StructParent")));
    IArray* elements = all_marks ? As<IArray>(FindStructure(object, "StructParents")) : nullptr;
    for (std::uint32_t index = 0; elements && index < elements->GetCount(); ++index)
        RemoveTexts(elements->GetDictionary(index));
}

} // namespace QV::PDF::Content
