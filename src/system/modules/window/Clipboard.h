// The text that programs copy and paste.
#pragma once

#include "Connection.h"
#include "system/WindowModule.h"

#include <xcb/xfixes.h>

namespace QV::Windows {

/// A hidden window owns our text, so that it outlives those that were seen.
class CClipboard final : public OS::IClipboard {
public:
    explicit CClipboard(CConnection& connection);

    bool HasText() const override { return is_owner_ || others_have_text_; }
    void SetText(std::u16string_view text) override;
    void ReadText(OS::IClipboardReader& reader, std::uint32_t length) override;
    void ForgetReader(OS::IClipboardReader& reader) override;

    void OnEvent(const xcb_generic_event_t& event);
    void OnNewOwner(const xcb_xfixes_selection_notify_event_t& event);
    /// A text that another program fetches in pieces: its window has taken one.
    bool OnPieceTaken(const xcb_property_notify_event_t& event);
    /// Our last window has gone. The program that keeps texts for others takes ours over, if there is one.
    void HandOver();

private:
    // Ours, for others.
    void Answer(const xcb_selection_request_event_t& request);
    bool Convert(xcb_window_t window, xcb_atom_t target, xcb_atom_t property);
    bool ConvertPairs(xcb_window_t window, xcb_atom_t property);
    void Send(xcb_window_t window, xcb_atom_t type, xcb_atom_t property, std::string text);
    std::size_t GetLargestPiece() const;

    // Theirs.
    void AskForTargets();
    void Ask(xcb_atom_t target);
    void OnAnswer(const xcb_selection_notify_event_t& event);
    void OnPiece();
    struct Property {
        xcb_atom_t type = XCB_ATOM_NONE;
        std::string data;
    };
    Property TakeProperty();
    void Deliver();

    struct Transfer {
        xcb_window_t window;
        xcb_atom_t property;
        xcb_atom_t type;
        std::string text;
        std::size_t sent;
    };

    CConnection& connection_;
    xcb_window_t window_;
    std::string text_;
    bool is_owner_ = false;
    xcb_timestamp_t owned_since_ = 0;
    std::vector<Transfer> transfers_;

    bool others_have_text_ = false;
    OS::IClipboardReader* reader_ = nullptr;
    /// As many bytes as the reader may need.
    std::size_t wanted_ = 0;
    /// What was asked for, and whether it comes in pieces.
    xcb_atom_t asked_ = XCB_ATOM_NONE;
    bool comes_in_pieces_ = false;
    std::string received_;
};

} // namespace QV::Windows
