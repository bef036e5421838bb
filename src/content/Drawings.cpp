#include "content/Drawings.h"

#include "pdf/core/DOMService.h"

#include <map>

namespace QV::Content {

using PDF::IDictionary;

namespace {

/// By the drawing and the resources that it was shown with.
class CCompleteDrawings final : public CBaseMemObject {
public:
    struct Copy {
        IDictionary* copy = nullptr;
        /// The change of the drawing that it was made after.
        std::uint64_t stamp = 0;
    };
    std::map<std::pair<const IDictionary*, const IDictionary*>, Copy> copies;
};

template<class Complete>
IDictionary& GetCopy(IDictionary& source, IDictionary* resources, Complete complete)
{
    const std::uint64_t stamp = source.GetLastChange();
    CCompleteDrawings::Copy& known = source.GetOwner().GetCache<CCompleteDrawings>().copies[{&source, resources}];
    if (!known.copy || known.stamp != stamp) {
        known = {PDF::AsDictionary(source.IObject::Clone(source.GetFactory())), stamp};
        complete(*known.copy);
    }
    return *known.copy;
}

} // namespace

IDictionary& CompleteDrawing(IDictionary& drawing, IDictionary* resources)
{
    // Damaged files name pictures where a drawing should be.
    const bool is_picture = drawing.GetNameValue("Subtype") == "Image";
    if (!resources || is_picture || drawing.GetDictionary("Resources")) return drawing;
    return GetCopy(drawing, resources,
                   [&](IDictionary& copy) { copy.Set("Resources", resources->Clone(copy.GetFactory())); });
}

IDictionary& CompleteMask(IDictionary& mask, IDictionary* resources)
{
    PDF::IStreamObject* form = mask.GetStream("G");
    IDictionary* complete = form ? &CompleteDrawing(*form, resources) : nullptr;
    if (complete == form) return mask;
    return GetCopy(mask, resources,
                   [&](IDictionary& copy) { copy.Set("G", copy.GetFactory().MakeReference(complete)); });
}

void MakeFormGroup(PDF::IStreamObject& form)
{
    if (form.GetDictionary("Group")) return;
    IDictionary* group = form.GetFactory().MakeDictionary();
    group->Set("Type", form.GetFactory().MakeName("Group"));
    group->Set("S", form.GetFactory().MakeName("Transparency"));
    form.Set("Group", group);
}

} // namespace QV::Content
