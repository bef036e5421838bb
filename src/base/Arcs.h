// Elliptical arcs as Bézier curves.
#pragma once

#include "base/Geometry.h"

namespace QV::Graphics {

/// Appends three points for each curve: two control points and its end. Angles are in radians and grow from the x axis
/// towards the y axis, a negative sweep goes the other way. Arcs shorter than a
/// hundredth append nothing.
void CenterArcToBeziers(const qv_point& center, const qv_point& radii, double start, double sweep,
                        std::vector<qv_point>& curves);

/// An arc as SVG describes it: of an ellipse that is turned by `rotation` degrees, from a point to another. Radii that
/// are too short grow until the ellipse reaches both.
struct EndpointArc {
    qv_point from, to;
    qv_point radii;
    double rotation = 0;
    /// The longer way round.
    bool is_large = false;
    /// Towards growing angles.
    bool is_positive = true;
};

/// Appends the arc's curves; the end point alone for a straight line (a radius is 0) or a tiny arc, nothing when both
/// ends are one.
void EllipticalArcToBeziers(const EndpointArc& arc, std::vector<qv_point>& curves);

} // namespace QV::Graphics
