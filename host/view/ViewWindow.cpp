#include "ViewWindow.h"

#include "../Errors.h"
#include "ActionHost.h"
#include "Menu.h"
#include "ViewSetup.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/navigation/actions/Actions.h"
#include "platform/Application.h"
#include "platform/documents/DocEvents.h"

#include <gtk/gtkx.h>

namespace Host {

using namespace QV;
using namespace QV::Viewer;

/// Of the exception that is being handled.
static std::string DescribeProblem()
{
    try {
        throw;
    } catch (const CFileError& error) {
        return error.file + ": " + error.problem;
    } catch (const CException& error) {
        return Describe(error.GetCode());
    } catch (const std::exception& error) {
        return error.what();
    }
}

/// Nothing may be thrown through GTK, nor through the viewer.
template<class Action>
void CViewWindow::Try(Action action)
{
    try {
        action();
    } catch (...) {
        const std::string problem = DescribeProblem();
        message_ ? gtk_label_set_text(GTK_LABEL(message_), problem.c_str())
                 : g_printerr("velantro: %s\n", problem.c_str());
    }
}

/// Calls a member of the window for a signal of GTK.
template<auto Member>
void CViewWindow::Connect(GtkWidget* widget, const char* signal)
{
    const auto call = [](GtkWidget*, void* data) {
        auto* window = static_cast<CViewWindow*>(data);
        window->Try([&] { (window->*Member)(); });
    };
    g_signal_connect(widget, signal, G_CALLBACK(static_cast<void (*)(GtkWidget*, void*)>(call)), this);
}

CViewWindow::CViewWindow(const CArguments& arguments)
    : document_(OpenDocument(arguments)),
      file_(arguments.GetFile()),
      tool_host_(document_, file_),
      media_host_(document_),
      search_(document_)
{
    frame_ = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_title(GTK_WINDOW(frame_), arguments.GetFile().c_str());
    gtk_window_set_default_size(GTK_WINDOW(frame_), 1000, 800);
    const auto stays_open = [](GtkWidget*, GdkEvent*, void* data) -> int {
        bool closes = false;
        auto* window = static_cast<CViewWindow*>(data);
        window->Try([&] { closes = window->MayClose(); });
        return !closes;
    };
    g_signal_connect(frame_, "delete-event", G_CALLBACK(static_cast<int (*)(GtkWidget*, GdkEvent*, void*)>(stays_open)),
                     this);
    Connect<&CViewWindow::OnClosed>(frame_, "destroy");
    GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    GtkWidget* bar = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 4);
    BuildBar(bar);
    socket_ = gtk_socket_new();
    gtk_widget_set_can_focus(socket_, true);
    gtk_box_pack_start(GTK_BOX(column), bar, false, false, 4);
    gtk_box_pack_start(GTK_BOX(column), socket_, true, true, 0);
    gtk_container_add(GTK_CONTAINER(frame_), column);
    gtk_widget_show_all(frame_);
    CreateViewer();
    ShowDocument();
    // Keys scroll before anybody has clicked.
    gtk_widget_grab_focus(socket_);
}

CViewWindow::~CViewWindow()
{
    EndIdleWork();
    window_->SetEventSink(nullptr);
}

void CViewWindow::EndIdleWork()
{
    for (unsigned* source : {&reading_, &ending_step_, &searching_})
        if (const unsigned id = std::exchange(*source, 0)) g_source_remove(id);
}

/// Asks what becomes of changes. Those that are still being made count, too.
bool CViewWindow::MayClose()
{
    if (!document_->GetProperties().IsModified()) return true;
    GtkWidget* question = gtk_message_dialog_new(GTK_WINDOW(frame_), GTK_DIALOG_MODAL, GTK_MESSAGE_QUESTION,
                                                 GTK_BUTTONS_NONE, "Save the changes to %s?", file_.c_str());
    gtk_dialog_add_buttons(GTK_DIALOG(question), "Close without saving", GTK_RESPONSE_NO, "Cancel", GTK_RESPONSE_CANCEL,
                           "Save", GTK_RESPONSE_YES, nullptr);
    gtk_dialog_set_default_response(GTK_DIALOG(question), GTK_RESPONSE_YES);
    const int answer = gtk_dialog_run(GTK_DIALOG(question));
    gtk_widget_destroy(question);
    return answer == GTK_RESPONSE_NO || (answer == GTK_RESPONSE_YES && Save());
}

void CViewWindow::OnClosed()
{
    EndIdleWork();
    if (window_) window_->SetEventSink(nullptr);
    message_ = nullptr;
    // What was copied in the view goes on to whoever keeps it for other programs, which takes a moment.
    constexpr unsigned moment = 300;
    const auto quit = [](void*) -> int {
        gtk_main_quit();
        return G_SOURCE_REMOVE;
    };
    g_timeout_add(moment, quit, nullptr);
}

void CViewWindow::BuildBar(GtkWidget* bar)
{
    const auto add = [&](GtkWidget* widget) {
        gtk_box_pack_start(GTK_BOX(bar), widget, false, false, 0);
        return widget;
    };
    back_ = add(gtk_button_new_from_icon_name("go-previous", GTK_ICON_SIZE_BUTTON));
    forward_ = add(gtk_button_new_from_icon_name("go-next", GTK_ICON_SIZE_BUTTON));
    page_ = add(gtk_entry_new());
    gtk_entry_set_width_chars(GTK_ENTRY(page_), 5);
    page_count_ = add(gtk_label_new(nullptr));
    find_ = add(gtk_search_entry_new());
    tools_ = add(gtk_menu_button_new());
    gtk_menu_button_set_popup(GTK_MENU_BUTTON(tools_), BuildMenu());
    gtk_button_set_label(GTK_BUTTON(tools_), GetMenuTools().front().label);
    message_ = add(gtk_label_new(nullptr));
    gtk_label_set_ellipsize(GTK_LABEL(message_), PANGO_ELLIPSIZE_MIDDLE);
    gtk_box_set_child_packing(GTK_BOX(bar), message_, true, true, 0, GTK_PACK_START);
    gtk_label_set_xalign(GTK_LABEL(message_), 0);
}

GtkWidget* CViewWindow::BuildMenu()
{
    CMenu menu(frame_);
    const auto add = [&](const char* label, char key, GdkModifierType modifier, auto action) {
        menu.Add(label, key, modifier, [this, action] { Try(action); });
    };
    for (const MenuTool& tool : GetMenuTools())
        add(tool.label, tool.key, GDK_MOD1_MASK, [this, &tool] { ChooseTool(tool); });
    menu.AddLine();
    add("Save", 's', GDK_CONTROL_MASK, [this] { Save(); });
    add("Undo", 'z', GDK_CONTROL_MASK, [this] { Undo(false); });
    add("Redo", 'y', GDK_CONTROL_MASK, [this] { Undo(true); });
    menu.AddLine();
    add("Search", 'f', GDK_CONTROL_MASK, [this] { gtk_widget_grab_focus(find_); });
    add("Larger", '+', GDK_CONTROL_MASK, [this] { viewer_->GetCanvas().ZoomStepCentered(false); });
    add("Smaller", '-', GDK_CONTROL_MASK, [this] { viewer_->GetCanvas().ZoomStepCentered(true); });
    add("As wide as the window", '0', GDK_CONTROL_MASK,
        [this] { viewer_->GetCanvas().SetZoomMode(ZoomMode::FitWidth); });
    gtk_widget_show_all(menu.Get());
    return menu.Get();
}

void CViewWindow::CreateViewer()
{
    // The window system must know the socket before the library names it, over a connection of its own.
    gdk_display_sync(gtk_widget_get_display(socket_));
    GtkAllocation place;
    gtk_widget_get_allocation(socket_, &place);
    window_ =
        EntryPoint()->GetFactory().CreateViewerWindow({0, 0, double(place.width), double(place.height)},
                                                      gtk_socket_get_id(GTK_SOCKET(socket_)), WindowStyle::ScrollBars);
    if (!window_) throw std::runtime_error("the view can't be created");
    viewer_ = window_->GetViewer();
    cursor_.emplace(*window_, socket_);
    window_->GetClipboard().SetEnabled(true);
    window_->SetGestureZoom(true);
    window_->SetGesturePan(true);
    window_->SetEventSink(this);
}

void CViewWindow::ShowDocument()
{
    constexpr double usual_resolution = 96;
    const double known = gdk_screen_get_resolution(gtk_widget_get_screen(frame_));
    Host::ShowDocument(*viewer_, *document_,
                       (known > 0 ? known : usual_resolution) * gtk_widget_get_scale_factor(frame_));
    gtk_label_set_text(GTK_LABEL(page_count_), ("/ " + std::to_string(viewer_->GetPageCount())).c_str());

    Connect<&CViewWindow::GoBack>(back_, "clicked");
    Connect<&CViewWindow::GoForward>(forward_, "clicked");
    Connect<&CViewWindow::GoToTypedPage>(page_, "activate");
    Connect<&CViewWindow::FindNext>(find_, "activate");
    Connect<&CViewWindow::FindNext>(find_, "next-match");
    Connect<&CViewWindow::FindPrevious>(find_, "previous-match");
    UpdateBar();
}

// The bar

void CViewWindow::UpdateBar()
{
    IViewerCanvas& canvas = viewer_->GetCanvas();
    // Scrolling comes through here, and the bar takes longer to draw than the pages.
    const std::string page = std::to_string(canvas.GetCurrentPage() + 1);
    if (page != gtk_entry_get_text(GTK_ENTRY(page_))) gtk_entry_set_text(GTK_ENTRY(page_), page.c_str());
    gtk_widget_set_sensitive(back_, canvas.Navigate(true, false));
    gtk_widget_set_sensitive(forward_, canvas.Navigate(false, false));
}

void CViewWindow::GoToTypedPage()
{
    const int page = std::atoi(gtk_entry_get_text(GTK_ENTRY(page_))) - 1;
    if (page >= 0 && unsigned(page) < viewer_->GetPageCount()) viewer_->GetCanvas().GoToPagePoint(page, {0, 0});
    UpdateBar();
}

void CViewWindow::GoBack()
{
    viewer_->GetCanvas().Navigate(true, true);
}

void CViewWindow::GoForward()
{
    viewer_->GetCanvas().Navigate(false, true);
}

void CViewWindow::FindNext()
{
    Find(false);
}

void CViewWindow::FindPrevious()
{
    Find(true);
}

void CViewWindow::Find(bool back)
{
    const std::string term = gtk_entry_get_text(GTK_ENTRY(find_));
    if (term.empty() || viewer_->GetPageCount() == 0) return;
    search_.Begin(term, back, viewer_->GetCanvas().GetCurrentPage(), viewer_->GetPageCount());
    if (const unsigned id = std::exchange(searching_, 0)) g_source_remove(id);
    const auto search = [](void* data) -> int {
        auto* window = static_cast<CViewWindow*>(data);
        bool goes_on = false;
        window->Try([&] { goes_on = window->SearchPage(); });
        if (!goes_on) window->searching_ = 0;
        return goes_on;
    };
    if (!SearchPage()) return;
    // The window answers between two pages.
    gtk_label_set_text(GTK_LABEL(message_), "Searching…");
    searching_ = g_idle_add(search, this);
}

/// True while there are others to be searched.
bool CViewWindow::SearchPage()
{
    const CDocumentSearch::Result result = search_.SearchPage();
    if (result == CDocumentSearch::Result::GoesOn) return true;
    const bool is_found = result == CDocumentSearch::Result::Found;
    gtk_label_set_text(GTK_LABEL(message_), is_found ? nullptr : "Not found");
    if (!is_found) return false;
    // That ends what is being edited.
    BeginStep();
    viewer_->GetCanvas().ShowObject(search_.GetFound());
    return false;
}

// The menu

void CViewWindow::ChooseTool(const MenuTool& tool)
{
    step_ = nullptr;
    // What the last tool still writes can be undone, too.
    BeginStep();
    // All shapes have the same tool, which would go on with the last one.
    if (tool.shape) viewer_->SetTool(GetMenuTools().front().kind);
    tool_host_.SetShape(tool.shape);
    viewer_->SetTool(tool.kind);
    step_ = nullptr;
    // Else the first click only tells it the page.
    if (tool.kind == ToolKind::PageContent && tool_) tool_->SetPageIndex(viewer_->GetCanvas().GetCurrentPage());
    gtk_button_set_label(GTK_BUTTON(tools_), tool.label);
}

/// Behind what the file has, so that signatures stay valid; damaged files are written anew. False when that fails.
bool CViewWindow::Save()
{
    // Saving first writes what is being edited.
    BeginStep();
    const bool is_update = document_->CanSaveIncrementally();
    const char* message = "Saved";
    bool is_saved = true;
    try {
        is_update ? document_->SaveIncrementalToFile(DecodePath(file_)) : document_->SaveToFile(DecodePath(file_));
    } catch (const CException& error) {
        // There was nothing to save.
        is_saved = is_update && !document_->GetProperties().IsModified();
        message = is_saved ? "Nothing has changed" : Describe(error.GetCode());
    }
    gtk_label_set_text(GTK_LABEL(message_), message);
    return is_saved;
}

void CViewWindow::Undo(bool again)
{
    step_ = nullptr;
    IUndoStack& steps = viewer_->GetUndoStack();
    again ? steps.Redo() : steps.Undo();
    if (HasOtherPages()) ReadPagesLater(true);
}

/// What is undone is an edit like others, and nobody says which.
bool CViewWindow::HasOtherPages() const
{
    const ISmartPtr<IDocumentProvider> pages = viewer_->GetDocument();
    const std::uint32_t count = pages->GetPageCount();
    bool is_same = count == viewer_->GetPageCount();
    for (std::uint32_t page = 0; is_same && page < count; ++page)
        is_same = pages->GetPageSize(page) == viewer_->GetCanvas().GetPageSize(std::int32_t(page));
    return !is_same;
}

/// It lasts until the program has nothing else to do. The tool for the page's content records by itself.
void CViewWindow::BeginStep()
{
    if (step_ || viewer_->GetToolKind() == ToolKind::PageContent) return;
    step_ = viewer_->GetUndoStack().BeginPDFTransaction();
    const auto end = [](void* data) -> int {
        auto* window = static_cast<CViewWindow*>(data);
        window->ending_step_ = 0;
        window->Try([&] { window->step_ = nullptr; });
        return G_SOURCE_REMOVE;
    };
    if (!ending_step_) ending_step_ = g_idle_add(end, this);
}

bool CViewWindow::PressDelete(const KeyEvent& event)
{
    const bool is_delete = event.key == Key::Delete && event.flags & KeyFlag::Pressed;
    // Who writes into a note means its text.
    if (!is_delete || !tool_ || viewer_->GetCanvas().GetSelectedObject()) return false;
    BeginStep();
    const ISmartPtr<IUndoTransaction> step = step_ ? nullptr : viewer_->GetUndoStack().BeginTransaction();
    return tool_host_.DeleteSelected(*tool_);
}

void CViewWindow::AnswerKey(KeyEvent& event)
{
    if (CMenu::Press(frame_, event) || PressDelete(event))
        event.SetHandled(true);
    else
        BeginStep();
}

void CViewWindow::AnswerTool(IToolState& tool)
{
    // That for no tool is gone after the event.
    tool_ = tool.GetToolKind() ? &tool : nullptr;
    const std::string message = tool_host_.Answer(tool);
    if (!message.empty()) gtk_label_set_text(GTK_LABEL(message_), message.c_str());
}

void CViewWindow::AnswerClick(ViewerEvent& event)
{
    const auto* click = dynamic_cast<const PDFAnnotEvent*>(&event);
    if (!click || click->trigger != PDF::ActionTrigger::MouseUp) return;
    if (const std::optional<std::string> message = media_host_.Click(*viewer_, click->annotation)) {
        event.SetHandled(true);
        gtk_label_set_text(GTK_LABEL(message_), message->c_str());
    } else if (CarryOutActions(*document_, viewer_->GetCanvas(), click->annotation)) {
        event.SetHandled(true);
    }
}

// What the viewer tells

void CViewWindow::OnEvent(ViewerEvent& event)
{
    switch (event.GetCode()) {
    case EventCode::CurrentPage:
    case EventCode::Scrolled: UpdateBar(); break;
    case EventCode::Pointer: {
        const auto& pointer = static_cast<const PointerEvent&>(event);
        const std::uint32_t kind = Pointer::GetKind(pointer.message);
        // The answer means that the cursor is set.
        if (kind == Pointer::CursorQuery)
            event.SetHandled(ShowLinkAt(pointer));
        else if (kind <= Pointer::RightDoubleClick || kind == Pointer::EndOfDrag)
            BeginStep();
        break;
    }
    case EventCode::Key: Try([&] { AnswerKey(static_cast<KeyEvent&>(event)); }); break;
    // A text is written when it loses the keyboard, to the bar for instance.
    case EventCode::TextEdit: BeginStep(); break;
    case EventCode::Tool: Try([&] { AnswerTool(static_cast<ToolEvent&>(event).tool); }); break;
    case EventCode::PDF: Try([&] { AnswerClick(event); }); break;
    // Edits don't show by themselves.
    case EventCode::Undo: ReadPagesLater(false); break;
    case EventCode::DocActivity:
        switch (IDocEvent& told = static_cast<const DocActivityEvent&>(event).event; told.GetCode()) {
        case DocEvent::Field: dynamic_cast<IDocFieldEventEx&>(told).RunScript(); break;
        case DocEvent::PageInserted:
        case DocEvent::PageIsRemoved:
        case DocEvent::PageMoved:
        case DocEvent::PageChanged: ReadPagesLater(true); break;
        default: break;
        }
        break;
    default: break;
    }
}

/// Says where it leads when it leaves the document.
bool CViewWindow::ShowLinkAt(const PointerEvent& event)
{
    const std::string last = cursor_->GetTarget();
    const bool has_cursor = cursor_->Show(event, tool_);
    if (cursor_->GetTarget() != last) gtk_label_set_text(GTK_LABEL(message_), cursor_->GetTarget().c_str());
    return has_cursor;
}

/// Many edits may come in a row, and in the middle of one the document can't be read.
void CViewWindow::ReadPagesLater(bool has_other_pages)
{
    has_other_pages_ = has_other_pages_ || has_other_pages;
    const auto read = [](void* data) -> int {
        auto* window = static_cast<CViewWindow*>(data);
        window->Try([&] { window->ReadPages(); });
        return G_SOURCE_REMOVE;
    };
    if (!reading_) reading_ = g_idle_add(read, this);
}

void CViewWindow::ReadPages()
{
    reading_ = 0;
    // Other pages, or pages of another size, have to be placed anew. Else their pictures are enough.
    if (std::exchange(has_other_pages_, false))
        viewer_->Relayout(std::max(viewer_->GetCanvas().GetCurrentPage(), 0), true);
    else
        viewer_->Refresh(true, true);
}

} // namespace Host
