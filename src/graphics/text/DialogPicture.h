// What windows with a few buttons are made of.
#pragma once

#include "graphics/contexts/BitmapContext.h"
#include "system/DialogModule.h"

namespace QV::Graphics {

/// Everything is placed in pixels from the upper left corner.
class CDialogPicture {
public:
    static constexpr double Margin = 16, ButtonHeight = 30, TextSize = 13;

    /// Empty.
    explicit CDialogPicture(const qv_size& size);

    CBitmapContext& GetContext() { return *context_; }
    /// Centred.
    void DrawText(const qv_rect& place, std::u16string_view text, double size = TextSize,
                  const CColorValue& color = {});
    /// Buttons are numbered in this order.
    void AddButton(const qv_rect& place, std::u16string_view label);
    /// Takes everything away, buttons too.
    void Clear();

    /// The number of the button that was the answer; -1 at once without a screen. Buttons for which `press` is true,
    /// after it has painted the picture anew, are none.
    int Ask(std::u16string_view caption, int default_button, int cancel_button, std::uintptr_t owner = 0,
            std::function<bool(int button)> press = {});

private:
    ISmartPtr<CBitmapContext> context_;
    OS::SDialog dialog_;
};

/// Painting opens fonts, which a host without a screen has no use for.
bool HasScreen();

} // namespace QV::Graphics
