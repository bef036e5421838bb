// The bar above the pages: where one is, a field for searching, the tools, and what there is to say.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

namespace Host {

class CViewBar {
public:
    /// What its buttons and fields do. Errors show in the bar.
    struct SActions {
        std::function<void()> go_back, go_forward;
        /// Pages count from 0.
        std::function<void(int page)> go_to;
        std::function<void(const std::string& term, bool back)> find;
        /// Keys are for the pages again.
        std::function<void()> leave;
    };

    CViewBar();
    GtkWidget* GetWidget() const { return bar_; }
    void Connect(SActions actions);
    void SetMenu(GtkWidget* menu) { gtk_menu_button_set_popup(GTK_MENU_BUTTON(tools_), menu); }
    void SetTool(const char* name) { gtk_label_set_text(GTK_LABEL(tool_), name); }
    void SetPageCount(unsigned count);
    void SetPlace(int page, bool can_go_back, bool can_go_forward);
    void EnterSearch() { gtk_widget_grab_focus(find_); }

    /// In the place of what stood there. Once the bar is gone, it goes to the terminal.
    void Say(const std::string& message);
    /// The window is closed, and its widgets with it.
    void Leave() { message_ = nullptr; }
    /// Nothing may be thrown through GTK, nor through the viewer: the bar tells it.
    template<class Action>
    void Try(Action action)
    {
        try {
            action();
        } catch (...) {
            Say(DescribeProblem());
        }
    }

private:
    /// Of the exception that is being handled.
    static std::string DescribeProblem();
    void Answer(GtkWidget* widget, const char* signal, std::function<void()> action);

    SActions actions_;
    GtkWidget* bar_;
    GtkWidget* back_;
    GtkWidget* forward_;
    GtkWidget* page_;
    GtkWidget* page_count_;
    GtkWidget* find_;
    GtkWidget* tools_;
    /// The name on it.
    GtkWidget* tool_;
    /// Where the link under the pointer leads, and what a search has found.
    GtkWidget* message_;
};

} // namespace Host
