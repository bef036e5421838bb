/*
 * Wraps a page or annotation trigger in an event and sends it through the canvas, whose answer
 * goes back to the caller.
 */
#include "viewer/controllers/PDFEvents.h"

#include "pdf/forms/FieldEvents.h"

namespace QV::Viewer {

bool CPDFEvents::RaisePageEvent(std::uint32_t trigger, std::int32_t page) const
{
    CDocEvent<IDocEvent> event(trigger, &document_);
    PDFPageEvent told(trigger, document_, event, page);
    return canvas_.SendEvent(told);
}

bool CPDFEvents::RaiseAnnotEvent(std::uint32_t trigger, PDF::IAnnot& annotation) const
{
    const ISmartPtr<PDF::IAnnot> hold(&annotation);
    auto* widget = QueryInterface<PDF::IWidget>(&annotation);
    // Widgets with a field tell of it in a field event; other annotations, and widgets without
    // one, get a plain document event with the trigger.
    if (const ISmartPtr<PDF::IFormField> field = widget ? widget->GetField() : nullptr) {
        PDF::CDocFieldEvent event(*field, FieldEvent(), {});
        event.SetDocument(document_);
        PDFAnnotEvent told(trigger, document_, event, annotation);
        return canvas_.SendEvent(told);
    }
    CDocEvent<IDocEvent> event(trigger, &document_);
    PDFAnnotEvent told(trigger, document_, event, annotation);
    return canvas_.SendEvent(told);
}

} // namespace QV::Viewer
