// What the module for dialogs offers: a picture with buttons on the screen.
#pragma once

#include <cstdint>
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
};

struct SDialogModule {
    static constexpr const char* Name = "dialog";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// Waits for an answer: the number of a button; -1 at once when there is no screen.
    int (*show)(const SDialog& dialog);
};

} // namespace QV::OS
