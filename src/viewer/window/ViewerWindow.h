// A viewer in a window of its own, which does by itself all that hosts of a viewer have to do.
//
// The window is an X11 window, and so is the host's around it. The host first has the window system know its own one
// (`gdk_display_sync`, `XSync`), and chooses X11 on desktops that have something else as well.
//
// Toolkits whose widgets share one window get covered by it: there the parent is a socket (`GtkSocket`). With such a
// one, Tab leads on to the host's next field. All hosts run GLib's main loop, or call `PumpEvents`.
#pragma once

#include "viewer/Viewers.h"

namespace QV::Viewer {

/// How a window is made, for `CreateViewerWindow`.
namespace WindowStyle {
/// Scroll bars are always there, even when there is nothing to be scrolled.
constexpr std::uint32_t FixedScrollBars = 0x02;
constexpr std::uint32_t ScrollBars = 0x04;
constexpr std::uint32_t WideBorder = 0x08;
constexpr std::uint32_t Border = 0x10;
} // namespace WindowStyle

/// Copies from what is edited or highlighted in the view, and pastes into what is edited. Plain text.
class ISystemClipboard {
public:
    /// The usual keys work, Ctrl+C and so on. Off at first. Before something is pasted while nothing is being edited,
    /// hosts hear of a text without a key, see `KeyEvent`.
    virtual bool IsEnabled() const = 0;
    virtual void SetEnabled(bool on) = 0;
    virtual bool CanPaste() const = 0;
    /// False for passwords.
    virtual bool CanCopy() const = 0;
    virtual bool CanCut() const = 0;
    /// The text comes a little later, if the same text is still being edited then.
    virtual void Paste() = 0;
    virtual void Copy() = 0;
    /// False when nothing was cut.
    virtual bool Cut() = 0;

protected:
    ~ISystemClipboard() = default;
};

/// Lives as long as its window, whoever holds it: the host destroys the window by its handle, or the one around it.
/// After that the viewer is empty, and can be kept.
class IWinViewer : public IRefObject {
public:
    /// Its events go to the window, which passes them on to its own sink.
    virtual ISmartPtr<IViewer> GetViewer() const = 0;
    /// The X11 window; 0 once it is gone. Hosts set its cursor when they answer `Pointer::CursorQuery`; unanswered it
    /// is the arrow.
    virtual std::uintptr_t GetHandle() const = 0;
    virtual ISystemClipboard& GetClipboard() = 0;

    // What the user can do. All but the gestures and dragging are on at first.

    /// Arrows and page keys scroll.
    virtual bool GetKeyboardNavigation() const = 0;
    virtual void SetKeyboardNavigation(bool on) = 0;
    /// The scroll bars do.
    virtual bool GetScrollMessages() const = 0;
    virtual void SetScrollMessages(bool on) = 0;
    /// The wheel scrolls, and with Ctrl it zooms.
    virtual bool GetWheelNavigation() const = 0;
    virtual void SetWheelNavigation(bool on) = 0;
    /// The view can be dragged with the left button.
    virtual bool GetDragPanning() const = 0;
    virtual void SetDragPanning(bool on) = 0;
    virtual bool GetGestureZoom() const = 0;
    virtual void SetGestureZoom(bool on) = 0;
    virtual bool GetGesturePan() const = 0;
    virtual void SetGesturePan(bool on) = 0;
    /// Turning two fingers by more than 30 degrees turns the pages, once a gesture.
    virtual bool GetGestureRotate() const = 0;
    virtual void SetGestureRotate(bool on) = 0;

    /// Hears each event of the viewer after the window. Not counted.
    virtual void SetEventSink(IViewerEvents* sink) = 0;
};

} // namespace QV::Viewer
