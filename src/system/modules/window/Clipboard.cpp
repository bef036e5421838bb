#include "Clipboard.h"

#include "base/Unicode.h"

#include <algorithm>

namespace QV::Windows {

CClipboard::CClipboard(CConnection& connection)
    : connection_(connection),
      window_(xcb_generate_id(connection.GetServer()))
{
    xcb_connection_t* server = connection.GetServer();
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(server, 0, window_, connection.GetScreen().root, -1, -1, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
    xcb_xfixes_select_selection_input(server, window_, connection.GetAtoms().clipboard,
                                      XCB_XFIXES_SELECTION_EVENT_MASK_SET_SELECTION_OWNER |
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_WINDOW_DESTROY |
                                          XCB_XFIXES_SELECTION_EVENT_MASK_SELECTION_CLIENT_CLOSE);
    AskForTargets();
}

// Our text

void CClipboard::SetText(std::u16string_view text)
{
    text_ = ToUtf8(text);
    is_owner_ = true;
    // The host's keys are unknown here, so the last time may be long ago.
    xcb_set_selection_owner(connection_.GetServer(), window_, connection_.GetAtoms().clipboard, XCB_CURRENT_TIME);
}

void CClipboard::HandOver()
{
    if (!is_owner_) return;
    const Atoms& atoms = connection_.GetAtoms();
    xcb_convert_selection(connection_.GetServer(), window_, atoms.clipboard_manager, atoms.save_targets, XCB_ATOM_NONE,
                          XCB_CURRENT_TIME);
}

std::size_t CClipboard::GetLargestPiece() const
{
    return std::min<std::size_t>(std::size_t(xcb_get_maximum_request_length(connection_.GetServer())) * 4 / 2,
                                 256 << 10);
}

void CClipboard::Send(xcb_window_t window, xcb_atom_t type, xcb_atom_t property, std::string text)
{
    xcb_connection_t* server = connection_.GetServer();
    if (text.size() <= GetLargestPiece()) {
        xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, property, type, 8, std::uint32_t(text.size()),
                            text.data());
        return;
    }
    // One that has gone away in the middle of a text would keep it for good.
    constexpr std::size_t most_transfers = 16;
    if (transfers_.size() >= most_transfers) transfers_.erase(transfers_.begin());
    const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(server, window, XCB_CW_EVENT_MASK, &events);
    const auto size = std::uint32_t(text.size());
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, property, connection_.GetAtoms().incremental, 32, 1,
                        &size);
    transfers_.push_back({window, property, type, std::move(text), 0});
}

bool CClipboard::OnPieceTaken(const xcb_property_notify_event_t& event)
{
    const auto transfer = std::find_if(transfers_.begin(), transfers_.end(), [&](const Transfer& each) {
        return each.window == event.window && each.property == event.atom;
    });
    if (transfer == transfers_.end() || event.state != XCB_PROPERTY_DELETE) return false;
    const std::size_t count = std::min(GetLargestPiece(), transfer->text.size() - transfer->sent);
    xcb_change_property(connection_.GetServer(), XCB_PROP_MODE_REPLACE, event.window, event.atom, transfer->type, 8,
                        std::uint32_t(count), transfer->text.data() + transfer->sent);
    transfer->sent += count;
    // An empty piece is the end.
    if (count == 0) transfers_.erase(transfer);
    return true;
}

bool CClipboard::Convert(xcb_window_t window, xcb_atom_t target, xcb_atom_t property)
{
    const Atoms& atoms = connection_.GetAtoms();
    xcb_connection_t* server = connection_.GetServer();
    if (target == atoms.targets) {
        const xcb_atom_t targets[] = {atoms.targets,     atoms.multiple, atoms.timestamp,
                                      atoms.utf8_string, atoms.text,     XCB_ATOM_STRING};
        xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_ATOM, 32, std::size(targets),
                            targets);
        return true;
    }
    if (target == atoms.timestamp) {
        xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, property, XCB_ATOM_INTEGER, 32, 1, &owned_since_);
        return true;
    }
    if (target == atoms.multiple) return ConvertPairs(window, property);
    if (target == atoms.utf8_string || target == atoms.text) {
        Send(window, atoms.utf8_string, property, text_);
        return true;
    }
    if (target != XCB_ATOM_STRING) return false;
    // That one is Latin-1.
    std::string latin;
    const std::u16string text = FromUtf8(text_);
    for (std::size_t index = 0; index < text.size();) {
        const char32_t character = NextCodePoint(text, index);
        latin += character < 0x100 ? char(character) : '?';
    }
    Send(window, XCB_ATOM_STRING, property, std::move(latin));
    return true;
}

/// Several targets at once, each with the property where it is to go.
bool CClipboard::ConvertPairs(xcb_window_t window, xcb_atom_t property)
{
    constexpr std::uint32_t most_atoms = 64;
    xcb_connection_t* server = connection_.GetServer();
    const xcb_atom_t type = connection_.GetAtoms().atom_pair;
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        server, xcb_get_property(server, false, window, property, type, 0, most_atoms), nullptr));
    if (!reply || reply->format != 32) return false;
    const auto* atoms = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
    std::vector<xcb_atom_t> pairs(atoms, atoms + reply->value_len / 2 * 2);
    for (std::size_t index = 0; index < pairs.size(); index += 2) {
        const bool is_nested = pairs[index] == connection_.GetAtoms().multiple;
        if (is_nested || !Convert(window, pairs[index], pairs[index + 1])) pairs[index + 1] = XCB_ATOM_NONE;
    }
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, property, type, 32, std::uint32_t(pairs.size()),
                        pairs.data());
    return true;
}

void CClipboard::Answer(const xcb_selection_request_event_t& request)
{
    const xcb_atom_t property = request.property ? request.property : request.target;
    const bool is_done = is_owner_ && request.selection == connection_.GetAtoms().clipboard &&
                         Convert(request.requestor, request.target, property);
    xcb_selection_notify_event_t answer{};
    answer.response_type = XCB_SELECTION_NOTIFY;
    answer.time = request.time;
    answer.requestor = request.requestor;
    answer.selection = request.selection;
    answer.target = request.target;
    answer.property = is_done ? property : 0;
    xcb_send_event(connection_.GetServer(), false, request.requestor, 0, reinterpret_cast<const char*>(&answer));
}

// Texts of others

void CClipboard::OnNewOwner(const xcb_xfixes_selection_notify_event_t& event)
{
    if (event.owner == window_) {
        owned_since_ = event.selection_timestamp;
        return;
    }
    is_owner_ = false;
    text_.clear();
    others_have_text_ = false;
    if (event.owner) AskForTargets();
}

void CClipboard::AskForTargets()
{
    const Atoms& atoms = connection_.GetAtoms();
    xcb_convert_selection(connection_.GetServer(), window_, atoms.clipboard, atoms.targets, atoms.targets,
                          XCB_CURRENT_TIME);
}

void CClipboard::Ask(xcb_atom_t target)
{
    const Atoms& atoms = connection_.GetAtoms();
    asked_ = target;
    comes_in_pieces_ = false;
    received_.clear();
    xcb_convert_selection(connection_.GetServer(), window_, atoms.clipboard, target, atoms.transfer, XCB_CURRENT_TIME);
}

void CClipboard::ReadText(OS::IClipboardReader& reader, std::uint32_t length)
{
    // A character has at most three bytes for each of its units.
    wanted_ = std::size_t(length) * 3;
    reader_ = &reader;
    if (!is_owner_) return Ask(connection_.GetAtoms().utf8_string);
    received_ = text_;
    Deliver();
}

void CClipboard::ForgetReader(OS::IClipboardReader& reader)
{
    if (reader_ == &reader) reader_ = nullptr;
}

void CClipboard::Deliver()
{
    const std::string text = std::exchange(received_, {});
    comes_in_pieces_ = false;
    OS::IClipboardReader* reader = std::exchange(reader_, nullptr);
    if (reader) connection_.Tell([&] { reader->OnClipboardText(FromUtf8(text)); });
}

CClipboard::Property CClipboard::TakeProperty()
{
    xcb_connection_t* server = connection_.GetServer();
    const xcb_atom_t name = connection_.GetAtoms().transfer;
    const auto length = std::uint32_t(std::max<std::size_t>(wanted_, 4096) / 4 + 1);
    const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(
        server, xcb_get_property(server, false, window_, name, XCB_ATOM_ANY, 0, length), nullptr));
    xcb_delete_property(server, window_, name);
    if (!reply) return {};
    const auto* data = static_cast<const char*>(xcb_get_property_value(reply.get()));
    return {reply->type, std::string(data, std::size_t(xcb_get_property_value_length(reply.get())))};
}

static std::string FromLatin(std::string_view text)
{
    return ToUtf8(std::u16string(reinterpret_cast<const unsigned char*>(text.data()),
                                 reinterpret_cast<const unsigned char*>(text.data()) + text.size()));
}

void CClipboard::OnAnswer(const xcb_selection_notify_event_t& event)
{
    const Atoms& atoms = connection_.GetAtoms();
    if (event.selection != atoms.clipboard) return;
    if (event.target == atoms.targets) {
        if (!event.property) return;
        xcb_connection_t* server = connection_.GetServer();
        const Reply<xcb_get_property_reply_t> reply(xcb_get_property_reply(
            server, xcb_get_property(server, true, window_, event.property, XCB_ATOM_ATOM, 0, 1024), nullptr));
        if (!reply || reply->format != 32) return;
        const auto* targets = static_cast<const xcb_atom_t*>(xcb_get_property_value(reply.get()));
        others_have_text_ = std::any_of(targets, targets + reply->value_len, [&](xcb_atom_t target) {
            return target == atoms.utf8_string || target == XCB_ATOM_STRING;
        });
        return;
    }
    // What was asked for before doesn't count any more.
    if (event.target != asked_ || !reader_) return;
    if (!event.property) {
        if (asked_ == atoms.utf8_string) Ask(XCB_ATOM_STRING);
        return;
    }
    Property property = TakeProperty();
    if (property.type == atoms.incremental) {
        comes_in_pieces_ = true;
        return;
    }
    received_ = property.type == XCB_ATOM_STRING ? FromLatin(property.data) : std::move(property.data);
    Deliver();
}

void CClipboard::OnPiece()
{
    const Property piece = TakeProperty();
    const bool is_end = piece.data.empty();
    if (received_.size() < wanted_) received_ += piece.type == XCB_ATOM_STRING ? FromLatin(piece.data) : piece.data;
    // The rest is fetched all the same, or the other program would wait for ever.
    if (is_end) Deliver();
}

void CClipboard::OnEvent(const xcb_generic_event_t& event)
{
    switch (event.response_type & 0x7F) {
    case XCB_SELECTION_REQUEST: return Answer(reinterpret_cast<const xcb_selection_request_event_t&>(event));
    case XCB_SELECTION_NOTIFY: return OnAnswer(reinterpret_cast<const xcb_selection_notify_event_t&>(event));
    case XCB_SELECTION_CLEAR: is_owner_ = false; return;
    case XCB_PROPERTY_NOTIFY: {
        const auto& change = reinterpret_cast<const xcb_property_notify_event_t&>(event);
        const bool is_new = change.state == XCB_PROPERTY_NEW_VALUE && change.atom == connection_.GetAtoms().transfer;
        if (is_new && comes_in_pieces_) OnPiece();
        return;
    }
    default: return;
    }
}

} // namespace QV::Windows
