// What GDI draws with. States keep copies, so large parts are shared and never change.
#pragma once

#include "import/metafile/RecordData.h"
#include "platform/graphics/BitmapData.h"
#include "platform/graphics/ColorValue.h"

#include <memory>
#include <string>
#include <variant>

namespace QV::GDI {

using Metafile::CRecordData;

/// Red, green and blue from the lowest byte on. With 1 on top the rest is the number of a colour in the palette.
using ColorRef = std::uint32_t;
constexpr ColorRef White = 0xFFFFFF;

inline CColorValue ToColorValue(ColorRef color)
{
    return CColorValue::FromBytes(ColorKind::RGB8,
                                  {std::uint8_t(color), std::uint8_t(color >> 8), std::uint8_t(color >> 16)});
}

/// Null or the colours that numbers stand for.
using PalettePtr = std::shared_ptr<const std::vector<ColorRef>>;

struct CBrush {
    enum : std::uint32_t { Solid = 0, Null = 1, Hatched = 2, Pattern = 6 };

    std::uint32_t style = Solid;
    ColorRef color = White;
    std::uint32_t hatch = 0;
    ISmartPtr<Graphics::IBitmapDataEx> pattern;
    /// The pattern is black and white, and shown in the colours of text and background.
    bool is_monochrome = false;

    bool IsNull() const { return style == Null; }
};

struct CPen {
    enum : std::uint32_t { Dash = 1, Dot, DashDot, DashDotDot, Null, UserStyle = 7, Alternate };
    static constexpr std::uint32_t Geometric = 0x10000;

    std::uint32_t style = 0;
    std::uint32_t width = 1;
    CBrush brush{CBrush::Solid, 0, 0, nullptr, false};
    std::shared_ptr<const std::vector<std::uint32_t>> dashes;

    bool IsNull() const { return (style & 0xF) == Null || brush.IsNull(); }
    /// As wide as a pixel, whatever the units are.
    bool IsCosmetic() const { return !(style & 0xF0000) || width == 0; }
};

struct CFont {
    std::int32_t height = 14;
    std::int32_t width = 0;
    /// Tenths of degrees.
    std::int32_t escapement = 0;
    std::uint32_t weight = 400;
    bool is_italic = false, is_underlined = false, is_struck_out = false;
    std::uint8_t character_set = 0;
    /// Letters of East Asian scripts lie on their sides: the name began with "@".
    bool is_vertical = false;
    std::u16string face = u"Arial";
};

using Object = std::variant<CBrush, CPen, CFont, PalettePtr>;

} // namespace QV::GDI
