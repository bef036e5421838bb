// A screen that nobody sees, with a host's window on it, and somebody who uses pointer and keys.
#pragma once

#include <xcb/xcb.h>

#include <cstdint>
#include <string>
#include <vector>

namespace Tools {

class CScreen {
public:
    /// Null on machines without such a server. It ends with this process.
    static CScreen* Get();

    xcb_connection_t* GetServer() const { return server_; }
    /// A plain window, as toolkits make them. It is there when this returns, and has the keyboard.
    xcb_window_t CreateHost(int width, int height);
    void Focus(xcb_window_t window);
    xcb_window_t GetFocused() const;
    /// From a window manager.
    bool HasFrame(xcb_window_t window) const;

    /// What the program of that name does with pointer and keys: "mousemove 10 10 click 1". Then its events are
    /// handled.
    void Use(const std::string& actions);
    /// Handles all events, and what comes of them.
    void HandleEvents();
    /// Handles them until then; false when it lasts too long.
    template<class Condition>
    bool WaitFor(Condition condition)
    {
        for (int tries = 0; tries < 1000 && !condition(); ++tries) HandleEvents();
        return condition();
    }

    /// What can be seen of the window, row by row, without alpha.
    std::vector<std::uint32_t> GetPixels(xcb_window_t window) const;
    /// The presses of keys that the host's own window has got.
    int CountKeysOfHost() const;

private:
    explicit CScreen(xcb_connection_t* server) : server_(server) {}
    xcb_connection_t* server_;
};

} // namespace Tools
