#include "pdf/content/annotations/AnnotRemoval.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"

namespace QV::PDF {

namespace {

/// Its window and the answers to it go with an annotation.
bool GoesWith(IDictionary& annotation, const AnnotSet& removed)
{
    return removed.contains(annotation.GetDictionary("IRT")) ||
           (annotation.GetNameValue("Subtype") == "Popup" && removed.contains(annotation.GetDictionary("Parent")));
}

bool RemoveFrom(IArray* array, IObject* object)
{
    for (std::uint32_t index = 0; array && index < array->GetCount(); ++index) {
        if (array->Get(index) != object) continue;
        array->Remove(index);
        return true;
    }
    return false;
}

/// Takes a widget out of the form; a field without any widget left goes as well.
void UnregisterWidget(IDictionary& widget, IDictionary& catalog)
{
    IDictionary* field = &widget;
    for (std::uint32_t step = 0; step < Limits::ParentSteps; ++step) {
        IDictionary* parent = field->GetDictionary("Parent");
        IArray* kids = parent ? parent->GetArray("Kids") : nullptr;
        if (!kids) break;
        if (!RemoveFrom(kids, field) || kids->GetCount()) return;
        field = parent;
    }
    if (IDictionary* form = catalog.GetDictionary("AcroForm")) RemoveFrom(form->GetArray("Fields"), field);
}

} // namespace

AnnotSet RemoveAnnotations(IDictionary& page, AnnotSet removed)
{
    IArray* annotations = page.GetArray("Annots");
    if (!annotations) return removed;
    for (std::size_t before = 0; before != removed.size();) {
        before = removed.size();
        for (std::uint32_t index = 0; index < annotations->GetCount(); ++index)
            if (IDictionary* other = annotations->GetDictionary(index); other && GoesWith(*other, removed))
                removed.insert(other);
    }
    for (std::uint32_t index = annotations->GetCount(); index-- > 0;) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!removed.contains(annotation)) continue;
        annotations->Remove(index);
        if (annotation->GetNameValue("Subtype") == "Widget")
            UnregisterWidget(*annotation, page.GetOwner().GetDocProps().GetCatalog());
    }
    return removed;
}

} // namespace QV::PDF
