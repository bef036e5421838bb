// How large a text is when it is drawn.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

#include <string>
#include <string_view>

namespace QV::Graphics {

namespace TextFlag {
constexpr std::uint32_t Italic = 0x01;
constexpr std::uint32_t Bold = 0x02;
/// Lines that are too long end in "…".
constexpr std::uint32_t Ellipsis = 0x10;
constexpr std::uint32_t NoWrapping = 0x20;
/// What goes beyond the rectangle is drawn too.
constexpr std::uint32_t NoClipping = 0x80;
} // namespace TextFlag

struct TextDrawStyle {
    double font_size = 12;
    std::uint32_t flags = 0;
    std::u16string family;
    /// For drawing into a rectangle. 1 centred, 2 centred where the text fits, 3 right, others left.
    std::uint32_t horizontal_placement = 0;
    /// 5 middle, 6 bottom, others top.
    std::uint32_t vertical_placement = 0;
    /// Of the lines among themselves: 1 centred, 2 right, others left.
    std::uint32_t text_alignment = 0;
};

class ITextMeasurer : public IRefObject {
public:
    /// Lays the text out in lines of at most `bounds.width`. `result` gets the width, with blanks at the ends of lines,
    /// the height, and as `y` how far the first line reaches below its baseline, negative. False, and `result`
    /// unchanged, when there is no font at all.
    virtual bool Measure(std::u16string_view text, const qv_size& bounds, const TextDrawStyle& style,
                         qv_rect& result) = 0;

protected:
    ~ITextMeasurer() = default;
};

} // namespace QV::Graphics
