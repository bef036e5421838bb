#include "Focus.h"

namespace QV::Windows {

namespace {

enum EmbedMessage : std::uint32_t {
    EmbeddedNotify = 0,
    RequestFocus = 3,
    FocusIn = 4,
    FocusOut = 5,
    FocusNext = 6,
    FocusPrevious = 7
};

/// What a `FocusIn` says of the way by which the keyboard came.
enum EmbedDetail : std::uint32_t { FocusFirst = 1, FocusLast = 2 };

/// Hosts and window managers nest their windows a few times at most.
constexpr int DeepestNesting = 64;

} // namespace

CFocus::CFocus(CConnection& connection, xcb_window_t window, xcb_window_t parent)
    : connection_(connection),
      window_(window)
{
    FindTopLevel(parent);
    // Version 0, to be shown.
    const std::uint32_t info[] = {0, 1};
    const xcb_atom_t name = connection.GetAtoms().embed_info;
    xcb_change_property(connection.GetServer(), XCB_PROP_MODE_REPLACE, window, name, name, 32, 2, info);
}

/// The window that a window manager knows, or else the outermost one.
void CFocus::FindTopLevel(xcb_window_t parent)
{
    xcb_connection_t* server = connection_.GetServer();
    const xcb_atom_t state = connection_.GetAtoms().window_state;
    for (int depth = 0; parent && parent != connection_.GetScreen().root && depth < DeepestNesting; ++depth) {
        top_level_ = parent;
        const auto property = xcb_get_property(server, false, parent, state, XCB_ATOM_ANY, 0, 0);
        const auto tree = xcb_query_tree(server, parent);
        const Reply<xcb_get_property_reply_t> is_managed(xcb_get_property_reply(server, property, nullptr));
        const Reply<xcb_query_tree_reply_t> around(xcb_query_tree_reply(server, tree, nullptr));
        if ((is_managed && is_managed->type != XCB_ATOM_NONE) || !around) break;
        parent = around->parent;
    }
    const std::uint32_t events = XCB_EVENT_MASK_FOCUS_CHANGE;
    if (top_level_) xcb_change_window_attributes(server, top_level_, XCB_CW_EVENT_MASK, &events);
}

/// With the event's time a window manager that asks for the host at the same moment would win now and then.
void CFocus::TakeKeyboard(xcb_window_t window)
{
    xcb_set_input_focus(connection_.GetServer(), XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
}

void CFocus::TellEmbedder(std::uint32_t message)
{
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = embedder_;
    event.type = connection_.GetAtoms().embed;
    event.data.data32[0] = connection_.GetTime();
    event.data.data32[1] = message;
    xcb_send_event(connection_.GetServer(), false, embedder_, 0, reinterpret_cast<const char*>(&event));
}

void CFocus::OnPress()
{
    was_pressed_last_ = true;
    if (has_focus_) return;
    if (IsEmbedded())
        TellEmbedder(RequestFocus);
    else
        TakeKeyboard(window_);
}

/// Whether the pointer is over the host's own window, and not over another program's.
bool CFocus::IsOverHost() const
{
    xcb_connection_t* server = connection_.GetServer();
    const xcb_window_t root = connection_.GetScreen().root;
    const Reply<xcb_query_pointer_reply_t> pointer(
        xcb_query_pointer_reply(server, xcb_query_pointer(server, root), nullptr));
    if (!pointer || !pointer->child) return false;
    xcb_window_t outermost = top_level_;
    for (int depth = 0; depth < DeepestNesting; ++depth) {
        const Reply<xcb_query_tree_reply_t> around(
            xcb_query_tree_reply(server, xcb_query_tree(server, outermost), nullptr));
        if (!around) return false;
        if (around->parent == root) return outermost == pointer->child;
        outermost = around->parent;
    }
    return false;
}

void CFocus::OnAnyPress(bool is_inside)
{
    if (is_inside || IsEmbedded()) return;
    // Changing to another program is no press of the host's.
    if (!was_pressed_last_ || !IsOverHost()) return;
    was_pressed_last_ = false;
    if (has_focus_) TakeKeyboard(top_level_);
}

void CFocus::OnTopLevelFocus(const xcb_focus_in_event_t& event)
{
    const bool is_change = event.mode == XCB_NOTIFY_MODE_NORMAL || event.mode == XCB_NOTIFY_MODE_WHILE_GRABBED;
    if (!IsEmbedded() && was_pressed_last_ && is_change && event.detail != XCB_NOTIFY_DETAIL_INFERIOR &&
        event.detail != XCB_NOTIFY_DETAIL_POINTER)
        TakeKeyboard(window_);
}

bool CFocus::OnEmbedding(const xcb_client_message_event_t& event, bool& has_focus)
{
    switch (event.data.data32[1]) {
    case EmbeddedNotify: embedder_ = event.data.data32[3]; return false;
    case FocusIn: has_focus = true; return true;
    case FocusOut: has_focus = false; return true;
    default: return false;
    }
}

std::optional<bool> CFocus::GetTabDirection(const xcb_client_message_event_t& event)
{
    const std::uint32_t detail = event.data.data32[1] == FocusIn ? event.data.data32[2] : 0;
    if (detail != FocusFirst && detail != FocusLast) return std::nullopt;
    return detail == FocusLast;
}

void CFocus::LeaveByTab(bool backwards)
{
    if (IsEmbedded()) TellEmbedder(backwards ? FocusPrevious : FocusNext);
}

} // namespace QV::Windows
