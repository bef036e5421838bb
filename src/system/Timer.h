// Periodic calls from the host's own event loop. The library has no thread and no loop.
#pragma once

#include "base/RefObject.h"

namespace QV::OS {

/// Implemented by whoever owns a timer. Exceptions end in the timer.
class ITimer {
public:
    virtual void OnTimer() = 0;

protected:
    ~ITimer() = default;
};

/// Calls back every `interval` milliseconds until the object returned is released, which is allowed from within the
/// call. The calls come from GLib's main context, which GTK and most Qt programs run as they are; others call
/// `PumpEvents`. Code 0x4008 without a callback or an interval.
ISmartPtr<IRefObject> CreateTimer(ITimer* callback, std::uint32_t interval);

/// Makes the calls that are due, each once, for hosts with a loop of their own. Never waits.
void PumpEvents();

} // namespace QV::OS
