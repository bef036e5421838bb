/*
 * Opens a page for the annotation tools, answers whether an annotation belongs to it, and marks
 * annotations that a tool draws itself. Dictionaries stand for annotations here: they are compared
 * by address, so different wrappers of one dictionary count as the same annotation.
 */
#include "viewer/tools/AnnotToolState.h"

#include "pdf/core/objects/DocObject.h"

namespace QV::Viewer {

using PDF::ObjectFlag::DrawnByTool;

ToolPage::ToolPage(PDF::IDocumentEx& document, std::int32_t index)
    : page(document.GetPages()->GetPage(std::uint32_t(index))),
      life(&page->GetDictionary().GetFactory().GetLifeMark()),
      display(page->GetDisplayMatrix(1, 0, 0, 0, 72)),
      box(page->GetBoxRect()),
      area(box)
{
    area.Transform(display);
}

bool ToolPage::HasAnnot(const PDF::IAnnot& annotation) const
{
    if (!IsAlive()) return false;
    // The set is rebuilt when the document's change number differs from the one it was made for.
    if (known_change_ != life->GetChangeNumber()) {
        known_.clear();
        const PDF::IArray* annotations = page->GetDictionary().GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            known_.insert(annotations->GetDictionary(index));
        known_change_ = life->GetChangeNumber();
    }
    return known_.contains(&dynamic_cast<const PDF::IDocObject&>(annotation).GetObject());
}

DrawnByToolGuard::DrawnByToolGuard(const PDF::IAnnot& annotation)
    : annotation_(&dynamic_cast<const PDF::IDocObject&>(annotation).GetObject())
{
    annotation_->AddFlags(DrawnByTool);
}

DrawnByToolGuard::~DrawnByToolGuard()
{
    // After another load the dictionary is gone, and its flag with it.
    if (annotation_.IsAlive()) annotation_->RemoveFlags(DrawnByTool);
}

} // namespace QV::Viewer
