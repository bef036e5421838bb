// Brushes and pens of markup in the terms of PDF and of objects, which know fewer kinds.
#pragma once

#include "pdf/content/colors/Shading.h"
#include "pdf/content/operators/GraphicsState.h"
#include "xps/markup/Brushes.h"
#include "xps/markup/Pens.h"

namespace QV::XPS {

/// Of a run of glyphs; null when it is missing.
ISmartPtr<CXPSFont> FindFont(const CResourceStack& scope, SMarkup glyphs);

PDF::Content::StrokeState MakeStroke(const SPen& pen);

/// A gradient that goes on beyond both ends with its last colours, and no other way.
struct SPlacedGradient {
    struct SEnd {
        qv_point center;
        double radius = 0;
    };
    PDF::GradientStops stops;
    bool is_radial = false;
    /// Without radii where it isn't radial.
    SEnd first, last;
    /// To the element that is painted.
    qv_matrix matrix;

    std::vector<double> GetCoords() const;
};

/// As far as `bounds`, in the element's units, show it. Nothing for a gradient without length, which has its last
/// colour.
std::optional<SPlacedGradient> PlaceGradient(const SBrush& brush, const qv_rect& bounds);

} // namespace QV::XPS
