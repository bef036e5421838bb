// Brushes as plain values, for those who draw, convert or only ask whether anything shows.
#pragma once

#include "xps/markup/Colors.h"

namespace QV::XPS {

enum class BrushKind : std::uint8_t { Solid, Linear, Radial, Image, Visual };
/// How a gradient goes on beyond its ends.
enum class SpreadMethod : std::uint8_t { Pad, Reflect, Repeat };
enum class TileMode : std::uint8_t { None, Tile, FlipX, FlipY, FlipXY };

struct SBrushStop {
    double offset = 0;
    SColor color;
};

struct SBrush {
    BrushKind kind = BrushKind::Solid;
    /// Its own, without that of colours.
    double opacity = 1;
    /// From the brush to the element that it paints.
    qv_matrix matrix;

    SColor color;

    // Gradients. Lines run from `start` to `end`; ellipses lie around `end` and begin in `start`.
    std::vector<SBrushStop> stops;
    SpreadMethod spread = SpreadMethod::Pad;
    /// Mixed as light is, not as the values of colours.
    bool mixes_light = false;
    qv_point start, end;
    qv_point radii;

    // Tiles. What lies in the viewbox is shown in the viewport.
    qv_rect viewbox, viewport;
    TileMode tile_mode = TileMode::None;
    /// Names of parts; the profile is empty for most.
    std::string image, profile;
    /// What a visual brush shows: the element itself, or else its children.
    SMarkup visual;
    bool is_visual_element = false;

    qv_matrix GetTilePlace() const
    {
        return qv_matrix::Translation(-viewbox.x, -viewbox.y) *
               qv_matrix::Scaling(viewport.width / viewbox.width, viewport.height / viewbox.height) *
               qv_matrix::Translation(viewport.x, viewport.y);
    }
};

/// The brush in "Fill", "Stroke" or "OpacityMask"; nothing when there is none, or none that paints. Damaged ones
/// are logged and left out: the rest of the element still shows. What the brush refers to is named, not opened.
std::optional<SBrush> ReadBrush(const CResourceStack& scope, SMarkup element, std::u16string_view property);
/// The same for a brush in hand.
std::optional<SBrush> ReadBrushElement(const CResourceStack& scope, SMarkup brush);

/// How opaque a property paints: that of brush and colour together. 1 without a brush, for those who ask whether an
/// element shows.
double GetBrushAlpha(const CResourceStack& scope, SMarkup element, std::u16string_view property);

} // namespace QV::XPS
