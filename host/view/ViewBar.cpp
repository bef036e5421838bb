#include "ViewBar.h"

#include "../Errors.h"
#include "Signals.h"

#include <cstdlib>

namespace Host {

CViewBar::CViewBar() : bar_(gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 4))
{
    const auto add = [&](GtkWidget* widget) {
        gtk_box_pack_start(GTK_BOX(bar_), widget, false, false, 0);
        return widget;
    };
    back_ = add(gtk_button_new_from_icon_name("go-previous", GTK_ICON_SIZE_BUTTON));
    forward_ = add(gtk_button_new_from_icon_name("go-next", GTK_ICON_SIZE_BUTTON));
    page_ = add(gtk_entry_new());
    gtk_entry_set_width_chars(GTK_ENTRY(page_), 5);
    page_count_ = add(gtk_label_new(nullptr));
    find_ = add(gtk_search_entry_new());
    tools_ = add(gtk_menu_button_new());
    // A label alone would take the place of the arrow, without which nobody looks for a menu here.
    gtk_container_remove(GTK_CONTAINER(tools_), gtk_bin_get_child(GTK_BIN(tools_)));
    GtkWidget* menu_sign = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 8);
    tool_ = gtk_label_new(nullptr);
    gtk_box_pack_start(GTK_BOX(menu_sign), tool_, false, false, 0);
    gtk_box_pack_start(GTK_BOX(menu_sign), gtk_image_new_from_icon_name("pan-down-symbolic", GTK_ICON_SIZE_BUTTON),
                       false, false, 0);
    gtk_container_add(GTK_CONTAINER(tools_), menu_sign);
    message_ = add(gtk_label_new(nullptr));
    gtk_label_set_ellipsize(GTK_LABEL(message_), PANGO_ELLIPSIZE_MIDDLE);
    gtk_box_set_child_packing(GTK_BOX(bar_), message_, true, true, 0, GTK_PACK_START);
    gtk_label_set_xalign(GTK_LABEL(message_), 0);
}

void CViewBar::Answer(GtkWidget* widget, const char* signal, std::function<void()> action)
{
    ConnectAction(widget, signal, [this, action = std::move(action)] { Try(action); });
}

void CViewBar::Connect(SActions actions)
{
    actions_ = std::move(actions);
    const auto find = [this](bool back) { actions_.find(gtk_entry_get_text(GTK_ENTRY(find_)), back); };
    Answer(back_, "clicked", actions_.go_back);
    Answer(forward_, "clicked", actions_.go_forward);
    Answer(page_, "activate", [this] {
        actions_.go_to(std::atoi(gtk_entry_get_text(GTK_ENTRY(page_))) - 1);
        actions_.leave();
    });
    Answer(find_, "activate", [find] { find(false); });
    Answer(find_, "next-match", [find] { find(false); });
    Answer(find_, "previous-match", [find] { find(true); });
    Answer(find_, "stop-search", actions_.leave);
}

void CViewBar::SetPageCount(unsigned count)
{
    gtk_label_set_text(GTK_LABEL(page_count_), ("/ " + std::to_string(count)).c_str());
}

void CViewBar::SetPlace(int page, bool can_go_back, bool can_go_forward)
{
    // Scrolling comes through here, and the bar takes longer to draw than the pages.
    const std::string number = std::to_string(page + 1);
    if (number != gtk_entry_get_text(GTK_ENTRY(page_))) gtk_entry_set_text(GTK_ENTRY(page_), number.c_str());
    gtk_widget_set_sensitive(back_, can_go_back);
    gtk_widget_set_sensitive(forward_, can_go_forward);
}

void CViewBar::Say(const std::string& message)
{
    if (message_)
        gtk_label_set_text(GTK_LABEL(message_), message.c_str());
    else if (!message.empty())
        g_printerr("velantro: %s\n", message.c_str());
}

std::string CViewBar::DescribeProblem()
{
    try {
        throw;
    } catch (const CFileError& error) {
        return error.file + ": " + error.problem;
    } catch (const QV::CException& error) {
        // The document itself is open.
        const bool is_damaged = error.GetCode() == QV::Error::InvalidFormat;
        return is_damaged ? "this part of the document is damaged" : Describe(error.GetCode());
    } catch (const std::exception& error) {
        return error.what();
    }
}

} // namespace Host
