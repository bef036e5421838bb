/*
 * Takes an event past the listeners, the host's sink and the document's own handler, in that
 * order. A keystroke that wasn't rejected goes to the first two again for validation, if there was
 * an audience.
 */
#include "platform/documents/BaseEventDocument.h"

#include <algorithm>

namespace QV {

/// Any of them may add and remove others.
static void Tell(IDocEvent& event, IBaseDocument& document, const DocListeners& listeners)
{
    // Whoever is removed meanwhile is skipped, as it may be gone; whoever is added isn't called in
    // this round.
    for (IDocEvents* listener : DocListeners(listeners)) {
        if (std::find(listeners.begin(), listeners.end(), listener) != listeners.end()) listener->OnEvent(event);
    }
    IDocEvents* sink = document.GetEventSink();
    if (sink && !event.IsHandled()) sink->OnEvent(event);
}

bool RaiseDocEvent(IDocEvent& event, IBaseDocument& document, const DocListeners& listeners, IDocEvents& own_handler)
{
    // Somebody may close it.
    const ISmartPtr<IBaseDocument> kept(&document);
    if (auto* nameless = dynamic_cast<IBaseDocEvent*>(&event)) nameless->SetDocument(document);
    const bool has_audience = document.GetEventSink() || !listeners.empty();
    Tell(event, document, listeners);
    if (!event.IsHandled()) own_handler.OnEvent(event);

    const bool handled = event.IsHandled();
    auto* field = event.GetCode() == DocEvent::Field ? dynamic_cast<IDocFieldEventEx*>(&event) : nullptr;
    if (!field || field->GetEventKind() != FieldEvent::Keystroke || !has_audience || field->IsRejected())
        return handled;
    field->BeginValidation();
    // A handled event wouldn't reach the sink, so the mark is lifted for this round and restored
    // afterwards.
    event.SetHandled(false);
    Tell(event, document, listeners);
    if (handled) event.SetHandled(true);
    return event.IsHandled();
}

} // namespace QV
