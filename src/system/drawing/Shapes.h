// What is known about a shape, and shapes made of others.
#pragma once

#include "base/Guards.h"
#include "system/drawing/Geometry.h"
#include "system/drawing/Stroke.h"

namespace QV::Drawing {

/// How far lines may stray from curves: a quarter of a pixel on screen. What is written into files wants less.
constexpr double ScreenTolerance = 0.25;

bool FillContainsPoint(const Geometry& geometry, const qv_point& point);
bool StrokeContainsPoint(const Geometry& geometry, double width, const StrokeStyle& style, const qv_point& point);
/// Bounds of what a pen covers. Without width those of the shape.
qv_rect GetWidenedBounds(const Geometry& geometry, double width, const StrokeStyle& style = {},
                         const qv_matrix& matrix = {});
/// What is covered twice counts once.
double GetArea(const Geometry& geometry, double tolerance = ScreenTolerance);

enum class Relation : std::uint8_t {
    Apart = 1,
    /// The first lies inside the second; two equal shapes too.
    Within = 2,
    Contains = 3,
    Overlap = 4
};
Relation Compare(const Geometry& first, const Geometry& second, double tolerance = ScreenTolerance);

enum class CombineMode : std::uint8_t {
    Union,
    Intersection,
    ExclusiveOr,
    /** The first without the second. */ Difference
};
/// Hollow figures take part as lines: an intersection keeps what of them lies inside the second shape, a difference
/// what lies outside. `crossings`: see `PolygonClipper::Execute`.
GeometryPtr Combine(const Geometry& first, const Geometry& second, CombineMode mode, double tolerance = ScreenTolerance,
                    CStepBudget* crossings = nullptr);

/// The area that a pen covers, as a shape. Dashes outside `visible` may be left out.
GeometryPtr Widen(const Geometry& geometry, double width, const StrokeStyle& style = {},
                  double tolerance = ScreenTolerance, const qv_rect* visible = nullptr);

} // namespace QV::Drawing
