// A menu whose commands have keys.
#pragma once

#include "viewer/ViewerEvents.h"

#include <gtk/gtk.h>

#include <functional>

namespace Host {

class CMenu {
public:
    /// The keys work in the whole window, without the menu, too. Whoever shows the menu owns it.
    explicit CMenu(GtkWidget* window);

    /// The action must not throw.
    void Add(const char* label, char key, GdkModifierType modifier, std::function<void()> action);
    void AddLine();
    GtkWidget* Get() const { return menu_; }

    /// For keys that GTK doesn't see, since the view has the keyboard. False for one that no command has.
    static bool Press(GtkWidget* window, const QV::Viewer::KeyEvent& event);

private:
    GtkWidget* menu_;
    /// The window owns them.
    GtkAccelGroup* keys_;
};

} // namespace Host
