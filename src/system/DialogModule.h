// What the module for dialogs offers: a picture with buttons on the screen.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace QV::OS {

struct SDialog {
    struct SButton {
        int left, top, width, height;
    };
    /// UTF-8.
    std::string caption;
    /// 0xFFRRGGBB, row by row.
    const std::uint32_t* pixels = nullptr;
    int width = 0, height = 0;
    /// Bytes from one row to the next.
    int stride = 0;
    std::vector<SButton> buttons;
    /// The buttons that Return, and Escape or closing the window, stand for.
    int default_button = 0;
    int cancel_button = 0;
    /// True for a button that is no answer: it has changed the pixels, in place, and perhaps the buttons. Without this
    /// function each button is an answer.
    std::function<bool(int button)> press;
    /// The X11 window that the dialog stays above; 0 for none.
    std::uintptr_t owner = 0;
};

struct SDialogModule {
    static constexpr const char* Name = "dialog";
    static constexpr std::uint32_t Version = 2;

    std::uint32_t version;
    /// Waits for an answer: the number of a button; -1 at once when there is no screen.
    int (*show)(const SDialog& dialog);
};

} // namespace QV::OS
