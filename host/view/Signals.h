// What GTK calls back.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <utility>

namespace Host {

/// Calls the action, which must not throw, for a signal of a widget, and keeps it as long as that lives.
inline void ConnectAction(GtkWidget* widget, const char* signal, std::function<void()> action)
{
    using Action = std::function<void()>;
    const auto call = [](GtkWidget*, void* data) { (*static_cast<Action*>(data))(); };
    const auto forget = [](void* data, GClosure*) { delete static_cast<Action*>(data); };
    g_signal_connect_data(widget, signal, G_CALLBACK(static_cast<void (*)(GtkWidget*, void*)>(call)),
                          new Action(std::move(action)), forget, GConnectFlags(0));
}

} // namespace Host
