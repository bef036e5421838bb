#include "platform/documents/BaseEventDocument.h"

namespace QV {

bool RaiseDocEvent(IDocEvent& event, IBaseDocument& document, IDocEvents& own_handler)
{
    if (auto* nameless = dynamic_cast<IBaseDocEvent*>(&event)) nameless->SetDocument(document);
    IDocEvents* sink = document.GetEventSink();
    if (sink) sink->OnEvent(event);
    if (!event.IsHandled()) own_handler.OnEvent(event);

    const bool handled = event.IsHandled();
    auto* field = event.GetCode() == DocEvent::Field ? dynamic_cast<IDocFieldEventEx*>(&event) : nullptr;
    if (!field || field->GetEventKind() != FieldEvent::Keystroke || !sink || field->IsRejected()) return handled;
    field->BeginValidation();
    event.SetHandled(false);
    sink->OnEvent(event);
    if (handled) event.SetHandled(true);
    return event.IsHandled();
}

} // namespace QV
