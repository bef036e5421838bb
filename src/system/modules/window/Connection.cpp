#include "Connection.h"

#include "Clipboard.h"
#include "InputMethod.h"
#include "Keyboard.h"
#include "PointerDevices.h"
#include "SharedPicture.h"
#include "Window.h"

#include <glib.h>
#include <xcb/xcb_cursor.h>
#include <xcb/xfixes.h>
#include <xcb/xinput.h>
#include <xkbcommon/xkbcommon-x11.h>
// The header has a member that is a word of C++.
#define explicit is_explicit
#include <xcb/xkb.h>
#undef explicit

#include <algorithm>

namespace QV::Windows {

static std::unique_ptr<CConnection>& GetOpenConnection()
{
    // Never destroyed: the host's other objects may go later.
    static auto* connection = new std::unique_ptr<CConnection>();
    return *connection;
}

struct CConnection::Source {
    GSource base;
    CConnection* connection;
    void* socket;

    static CConnection& Get(GSource* source) { return *reinterpret_cast<Source*>(source)->connection; }
    static gboolean Prepare(GSource* source, gint* timeout)
    {
        CConnection& connection = Get(source);
        *timeout = -1;
        xcb_flush(connection.server_);
        // Replies that were waited for may have brought events along.
        return connection.ReadEvents(true) || connection.is_lost_;
    }
    static gboolean Check(GSource* source)
    {
        CConnection& connection = Get(source);
        const bool has_data = g_source_query_unix_fd(source, reinterpret_cast<Source*>(source)->socket) != 0;
        return connection.ReadEvents(!has_data) || connection.is_lost_;
    }
    static gboolean Dispatch(GSource* source, GSourceFunc, gpointer)
    {
        Get(source).HandleEvents();
        return G_SOURCE_CONTINUE;
    }
    static constexpr GSourceFuncs Functions{&Prepare, &Check, &Dispatch, nullptr, nullptr, nullptr};
};

CConnection* CConnection::Get()
{
    std::unique_ptr<CConnection>& open = GetOpenConnection();
    if (open && open->is_lost_ && open->depth_ == 0) open = nullptr;
    if (open) return open->is_lost_ ? nullptr : open.get();
    int screen = 0;
    xcb_connection_t* server = xcb_connect(nullptr, &screen);
    std::unique_ptr<CConnection> connection(new CConnection(server, screen));
    if (connection->Start(screen)) open = std::move(connection);
    return open.get();
}

CConnection::CConnection(xcb_connection_t* server, int screen) : server_(server)
{
    if (xcb_connection_has_error(server_)) return;
    screen_ = CSharedPicture::FindScreen(server_, screen);
}

CConnection::~CConnection()
{
    if (source_) {
        g_source_destroy(&source_->base);
        g_source_unref(&source_->base);
    }
    windows_.clear();
    input_method_ = nullptr;
    clipboard_ = nullptr;
    keyboard_ = nullptr;
    devices_ = nullptr;
    xcb_disconnect(server_);
}

bool CConnection::Start(int screen)
{
    if (!screen_ || !StartInput()) return false;
    ReadAtoms();
    if (xcb_cursor_context_t* theme = nullptr; xcb_cursor_context_new(server_, screen_, &theme) == 0) {
        arrow_ = xcb_cursor_load_cursor(theme, "left_ptr");
        xcb_cursor_context_free(theme);
    }
    keyboard_ = std::make_unique<CKeyboard>(server_);
    keyboard_->ReadLayout();
    devices_ = std::make_unique<CPointerDevices>(server_);
    clipboard_ = std::make_unique<CClipboard>(*this);
    input_method_ = CInputMethod::Create(*this, screen);

    GSource* source = g_source_new(const_cast<GSourceFuncs*>(&Source::Functions), sizeof(Source));
    source_ = reinterpret_cast<Source*>(source);
    source_->connection = this;
    source_->socket = g_source_add_unix_fd(source, xcb_get_file_descriptor(server_), G_IO_IN);
    // Hosts open dialogs from within a click, and want the windows behind to be painted.
    g_source_set_can_recurse(source, true);
    g_source_attach(source, nullptr);
    return true;
}

bool CConnection::StartInput()
{
    const auto* input = xcb_get_extension_data(server_, &xcb_input_id);
    const auto* fixes = xcb_get_extension_data(server_, &xcb_xfixes_id);
    if (!input || !input->present || !fixes || !fixes->present) return false;
    input_opcode_ = input->major_opcode;
    fixes_event_ = fixes->first_event;
    const Reply<xcb_input_xi_query_version_reply_t> version(
        xcb_input_xi_query_version_reply(server_, xcb_input_xi_query_version(server_, 2, 4), nullptr));
    if (!version || version->major_version < 2 || (version->major_version == 2 && version->minor_version < 2))
        return false;
    has_pinches_ = version->major_version > 2 || version->minor_version >= 4;
    std::free(xcb_xfixes_query_version_reply(server_, xcb_xfixes_query_version(server_, 5, 0), nullptr));

    // Presses anywhere tell where the person is working.
    const struct {
        xcb_input_event_mask_t head{XCB_INPUT_DEVICE_ALL_MASTER, 1};
        std::uint32_t mask = XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS;
    } presses;
    xcb_input_xi_select_events(server_, screen_->root, 1, &presses.head);

    if (!xkb_x11_setup_xkb_extension(server_, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                                     XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &keyboard_event_, nullptr))
        return true;
    // Keys that are held repeat without being let go each time.
    const std::uint32_t repeats = XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT;
    std::free(xcb_xkb_per_client_flags_reply(
        server_, xcb_xkb_per_client_flags(server_, XCB_XKB_ID_USE_CORE_KBD, repeats, repeats, 0, 0, 0), nullptr));
    const std::uint16_t changes = XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
    constexpr std::uint16_t all_parts = 0xFF;
    xcb_xkb_select_events(server_, XCB_XKB_ID_USE_CORE_KBD, changes, 0, changes, all_parts, all_parts, nullptr);
    return true;
}

void CConnection::ReadAtoms()
{
    const struct {
        const char* name;
        xcb_atom_t Atoms::*atom;
    } names[] = {{"CLIPBOARD", &Atoms::clipboard},
                 {"CLIPBOARD_MANAGER", &Atoms::clipboard_manager},
                 {"SAVE_TARGETS", &Atoms::save_targets},
                 {"TARGETS", &Atoms::targets},
                 {"MULTIPLE", &Atoms::multiple},
                 {"TIMESTAMP", &Atoms::timestamp},
                 {"ATOM_PAIR", &Atoms::atom_pair},
                 {"UTF8_STRING", &Atoms::utf8_string},
                 {"TEXT", &Atoms::text},
                 {"INCR", &Atoms::incremental},
                 {"VELANTRO_TRANSFER", &Atoms::transfer},
                 {"_XEMBED", &Atoms::embed},
                 {"_XEMBED_INFO", &Atoms::embed_info},
                 {"WM_STATE", &Atoms::window_state}};
    std::vector<xcb_intern_atom_cookie_t> questions;
    for (const auto& row : names)
        questions.push_back(
            xcb_intern_atom(server_, false, std::uint16_t(std::char_traits<char>::length(row.name)), row.name));
    for (std::size_t index = 0; index < questions.size(); ++index) {
        const Reply<xcb_intern_atom_reply_t> answer(xcb_intern_atom_reply(server_, questions[index], nullptr));
        if (answer) atoms_.*names[index].atom = answer->atom;
    }
}

void CConnection::Add(std::unique_ptr<CWindow> window)
{
    windows_.push_back(std::move(window));
}

CWindow* CConnection::FindWindow(xcb_window_t window) const
{
    for (const auto& each : windows_) {
        if (each->GetHandle() == window) return each.get();
    }
    return nullptr;
}

// Events

/// Whether there are any.
bool CConnection::ReadEvents(bool only_queued)
{
    const auto read = [&] { return only_queued ? xcb_poll_for_queued_event(server_) : xcb_poll_for_event(server_); };
    while (xcb_generic_event_t* event = read()) events_.emplace_back(event);
    if (xcb_connection_has_error(server_)) is_lost_ = true;
    return !events_.empty();
}

void CConnection::HandleEvents()
{
    // Held for the whole of it, so that windows don't go between two events.
    Tell([&] {
        while (!events_.empty()) {
            const Reply<xcb_generic_event_t> event = std::move(events_.front());
            events_.pop_front();
            HandleEvent(*event);
        }
        for (std::size_t index = 0; index < windows_.size(); ++index) windows_[index]->FinishEvents();
        if (is_lost_) Lose();
    });
}

void CConnection::Lose()
{
    if (source_) g_source_destroy(&source_->base);
    for (std::size_t index = 0; index < windows_.size(); ++index) windows_[index]->End();
}

void CConnection::DropGoneWindows()
{
    const std::size_t gone = std::erase_if(windows_, [](const auto& window) { return window->IsGone(); });
    if (gone > 0 && windows_.empty() && !is_lost_) clipboard_->HandOver();
}

/// The window that an event is about stands at another place in each kind.
static xcb_window_t GetWindow(const xcb_generic_event_t& event)
{
    switch (event.response_type & 0x7F) {
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE: return reinterpret_cast<const xcb_key_press_event_t&>(event).event;
    case XCB_FOCUS_IN:
    case XCB_FOCUS_OUT: return reinterpret_cast<const xcb_focus_in_event_t&>(event).event;
    case XCB_EXPOSE: return reinterpret_cast<const xcb_expose_event_t&>(event).window;
    case XCB_DESTROY_NOTIFY: return reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window;
    case XCB_UNMAP_NOTIFY: return reinterpret_cast<const xcb_unmap_notify_event_t&>(event).window;
    case XCB_CONFIGURE_NOTIFY: return reinterpret_cast<const xcb_configure_notify_event_t&>(event).window;
    case XCB_CLIENT_MESSAGE: return reinterpret_cast<const xcb_client_message_event_t&>(event).window;
    default: return 0;
    }
}

void CConnection::HandleEvent(xcb_generic_event_t& event)
{
    if (input_method_ && input_method_->Filter(event)) return;
    const std::uint8_t type = event.response_type & 0x7F;
    switch (type) {
    case XCB_GE_GENERIC: return HandleInputEvent(reinterpret_cast<const xcb_ge_generic_event_t&>(event));
    case XCB_SELECTION_REQUEST:
    case XCB_SELECTION_NOTIFY:
    case XCB_SELECTION_CLEAR: return clipboard_->OnEvent(event);
    case XCB_PROPERTY_NOTIFY:
        if (!clipboard_->OnPieceTaken(reinterpret_cast<const xcb_property_notify_event_t&>(event)))
            clipboard_->OnEvent(event);
        return;
    case XCB_MAPPING_NOTIFY: keyboard_->ReadLayout(); return;
    default: break;
    }
    if (type == fixes_event_ + XCB_XFIXES_SELECTION_NOTIFY)
        return clipboard_->OnNewOwner(reinterpret_cast<const xcb_xfixes_selection_notify_event_t&>(event));
    if (keyboard_event_ && type == keyboard_event_) {
        keyboard_->ReadLayout();
        return;
    }
    const xcb_window_t window = GetWindow(event);
    if (CWindow* own = FindWindow(window)) return own->OnEvent(event);
    if (type != XCB_FOCUS_IN) return;
    for (const auto& each : windows_) {
        if (each->GetFocus().GetTopLevel() == window)
            each->GetFocus().OnTopLevelFocus(reinterpret_cast<const xcb_focus_in_event_t&>(event));
    }
}

void CConnection::OnReturnedKey(const xcb_key_press_event_t& event)
{
    if (CWindow* window = FindWindow(event.event)) window->UseKey(event);
}

void CConnection::OnComposedText(xcb_window_t window, std::u16string_view text)
{
    if (CWindow* own = FindWindow(window)) own->TellText(text);
}

void CConnection::HandleInputEvent(const xcb_ge_generic_event_t& event)
{
    if (event.extension != input_opcode_) return;
    switch (event.event_type) {
    case XCB_INPUT_RAW_BUTTON_PRESS:
        for (const auto& window : windows_) window->OnAnyPress();
        return;
    case XCB_INPUT_DEVICE_CHANGED: return devices_->Clear();
    default: break;
    }
    // All others that are asked for have it at the same place.
    if (CWindow* window = FindWindow(reinterpret_cast<const xcb_input_button_press_event_t&>(event).event))
        window->OnInput(event);
}

} // namespace QV::Windows

namespace {

using namespace QV;

OS::IWindow* CreateWindow(const OS::WindowPlace& place, OS::IWindowListener& listener)
{
    Windows::CConnection* connection = Windows::CConnection::Get();
    if (!connection) return nullptr;
    std::unique_ptr<Windows::CWindow> window = Windows::CWindow::Create(*connection, place, listener);
    OS::IWindow* created = window.get();
    if (window) connection->Add(std::move(window));
    return created;
}

OS::IClipboard* GetClipboard()
{
    Windows::CConnection* connection = Windows::CConnection::Get();
    return connection ? &connection->GetClipboard() : nullptr;
}

} // namespace

extern "C" __attribute__((visibility("default"))) const OS::WindowModule* GetModuleTable()
{
    static const OS::WindowModule table{OS::WindowModule::Version, &CreateWindow, &GetClipboard};
    return &table;
}
