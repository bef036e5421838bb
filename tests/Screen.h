// A screen that nobody sees, with a host's window on it, and somebody who uses pointer and keys.
#pragma once

#include "Patience.h"
#include "TestTools.h"

#include <sys/types.h>
#include <xcb/xcb.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Tools {

/// A program beside the test, which ends with this object. It runs in a folder; what it says goes into "log" there.
class CProgram {
public:
    CProgram(const CTempFolder& folder, const std::string& command);
    ~CProgram();
    CProgram(const CProgram&) = delete;
    CProgram& operator=(const CProgram&) = delete;

    bool HasEnded();
    /// Empty while it works. The same text again means that it has slept all the time.
    std::string GetSleep() const;

private:
    pid_t process_;
};

class CScreen {
public:
    /// Null on machines without such a server. It ends with this process.
    static CScreen* Get();

    xcb_connection_t* GetServer() const { return server_; }
    /// A plain window, as toolkits make them. It is there when this returns, and has the keyboard.
    xcb_window_t CreateHost(int width, int height);
    void Focus(xcb_window_t window);
    xcb_atom_t GetAtom(std::string_view name) const;
    xcb_window_t GetFocused() const;
    /// Takes over the windows that are there, too; null on machines without one.
    std::unique_ptr<CProgram> StartWindowManager(const CTempFolder& folder);
    /// Can be seen; 0 when none comes. A regular expression finds its title.
    xcb_window_t WaitForWindow(const std::string& title);

    /// What the program of that name does with pointer and keys: "mousemove 10 10 click 1". Then everybody has dealt
    /// with it. Keys that follow a click in the same call may still go where they went before.
    void Use(const std::string& actions);
    /// Until nobody has anything to do any more: neither this program, nor the server, nor any `CProgram`.
    void HandleEvents();
    /// For what comes by itself. Busy machines take their time; false when there is no more hope.
    template<class Condition>
    bool WaitFor(Condition condition)
    {
        const auto end = std::chrono::steady_clock::now() + Patience;
        while (!condition() && std::chrono::steady_clock::now() < end) HandleEvents();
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
