#include "Menu.h"

#include "Signals.h"

namespace Host {

using namespace QV::Viewer;

CMenu::CMenu(GtkWidget* window) : menu_(gtk_menu_new()), keys_(gtk_accel_group_new())
{
    gtk_menu_set_accel_group(GTK_MENU(menu_), keys_);
    gtk_window_add_accel_group(GTK_WINDOW(window), keys_);
    g_object_unref(keys_);
}

void CMenu::Add(const char* label, char key, GdkModifierType modifier, std::function<void()> action)
{
    GtkWidget* item = gtk_menu_item_new_with_label(label);
    ConnectAction(item, "activate", std::move(action));
    gtk_widget_add_accelerator(item, "activate", keys_, guint(key), modifier, GTK_ACCEL_VISIBLE);
    gtk_menu_shell_append(GTK_MENU_SHELL(menu_), item);
}

void CMenu::AddLine()
{
    gtk_menu_shell_append(GTK_MENU_SHELL(menu_), gtk_separator_menu_item_new());
}

/// What GTK calls a key; 0 for keys that no menu has.
static guint GetMenuKey(std::uint32_t key)
{
    if (key >= 'A' && key <= 'Z') return gdk_keyval_to_lower(key);
    constexpr struct {
        std::uint32_t key, number_key;
        guint name;
    } signs[] = {{0xBB, 0x6B, GDK_KEY_plus}, {0xBD, 0x6D, GDK_KEY_minus}, {'0', 0x60, GDK_KEY_0}};
    for (const auto& sign : signs)
        if (key == sign.key || key == sign.number_key) return sign.name;
    return 0;
}

bool CMenu::Press(GtkWidget* window, const KeyEvent& event)
{
    const guint key = GetMenuKey(event.key);
    // On many keyboards the plus is above another sign.
    const bool has_shift = event.flags & KeyFlag::Shift && key != GDK_KEY_plus;
    if (!(event.flags & KeyFlag::Pressed) || event.flags & KeyFlag::RightAlt || has_shift) return false;
    const int modifiers =
        (event.flags & KeyFlag::Control ? GDK_CONTROL_MASK : 0) | (event.flags & KeyFlag::LeftAlt ? GDK_MOD1_MASK : 0);
    return modifiers && key && gtk_accel_groups_activate(G_OBJECT(window), key, GdkModifierType(modifiers));
}

} // namespace Host
