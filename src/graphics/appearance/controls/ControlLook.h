// What a viewer's settings say about the look of controls and notes.
#pragma once

#include "platform/graphics/ColorValue.h"

#include <string>

namespace QV::Controls {

/// The viewer's configuration holds one.
struct ControlLook {
    /// Pixels an inch.
    std::uint32_t resolution = 96;
    /// The viewer's flags for drawing PDF pages, see `PDFRenderFlag`. Text and backgrounds of controls follow those for
    /// text and for fills behind it.
    std::uint32_t flags = 0;
    /// Marks what is selected.
    CColorValue accent_color = CColorValue::FromBytes(ColorKind::RGB8, {240, 120, 40});
    /// These two replace the controls' own colours where `flags` want it.
    CColorValue page_color = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255});
    CColorValue text_color = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 0});

    /// Of notes that are open but not edited.
    double note_opacity = 0.5;
    /// Texts without a font of their own get these as well.
    std::u16string note_font = u"Arial";
    double note_font_size = 12;
    CColorValue note_text_color = CColorValue::FromBytes(ColorKind::RGB8, {40, 40, 40});
};

} // namespace QV::Controls
