#include "system/Timer.h"

#include <glib.h>

namespace QV::OS {

namespace {

class CTimer final : public CRefCounter<IRefObject> {
public:
    CTimer(ITimer* callback, std::uint32_t interval) : callback_(callback), source_(g_timeout_source_new(interval))
    {
        g_source_set_callback(source_, &CTimer::Tick, this, nullptr);
        g_source_attach(source_, nullptr);
    }
    ~CTimer() override
    {
        g_source_destroy(source_);
        g_source_unref(source_);
    }

private:
    static gboolean Tick(gpointer data)
    {
        // The owner may let go of its timer in the call.
        const ISmartPtr<CTimer> timer(static_cast<CTimer*>(data));
        try {
            timer->callback_->OnTimer();
        } catch (const CException&) {
            // Whoever threw has written to the log; nothing may pass through GLib.
        } catch (...) {
            if (const ErrorObserver observer = error_observer) observer(GetCurrentErrorCode());
        }
        return G_SOURCE_CONTINUE;
    }

    ITimer* callback_;
    GSource* source_;
};

} // namespace

ISmartPtr<IRefObject> CreateTimer(ITimer* callback, std::uint32_t interval)
{
    if (!callback || !interval) ThrowError(Error::InvalidUse);
    return MakeRef<CTimer>(callback, interval);
}

void PumpEvents()
{
    // Once: what calls back for longer than its interval is always due.
    g_main_context_iteration(nullptr, false);
}

} // namespace QV::OS
