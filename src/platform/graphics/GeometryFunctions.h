// Angles, distances and hit tests for what is drawn and edited by hand. Angles are in degrees.
#pragma once

#include "base/Matrix.h"

#include <cstdint>
#include <optional>
#include <span>

namespace QV::Graphics {

/// Unchanged when its length is 0.
qv_point NormalizeVector(const qv_point& vector);
double GetSlope(const qv_point& a, const qv_point& b);
/// The foot of the perpendicular on the endless line.
qv_point ProjectPointOnLine(const qv_point& point, const qv_point& a, const qv_point& b);

/// From 0 up to 360.
double NormalizeAngle360(double angle);
/// 0 to 180; 0 when a vector has no length.
double GetUnsignedAngle(const qv_point& a, const qv_point& b);
/// With (1, 0) as one vector: the direction of the other, 0 to 360. Both vectors count alike.
double GetAngleBetweenVectors(const qv_point& a, const qv_point& b);
/// Direction of the mapped x axis, 0 to 360.
double GetMatrixRotationAngle(const qv_matrix& matrix);

/// Closed lists and open ones give the same area.
double GetPolygonArea(std::span<const qv_point> points);
/// Whether the points run towards growing angles. The way back from the last to the first is not looked at.
bool IsPositiveOrientation(std::span<const qv_point> points);
bool IsPointInPolygon(std::span<const qv_point> points, const qv_point& point);

enum class SegmentSide : std::uint8_t { Within = 1, Beyond = 2, Before = 4, Negative = 8, Positive = 16 };
SegmentSide ClassifyPointToSegment(const qv_point& a, const qv_point& b, const qv_point& point);

/// The edge whose triangle, cut by the two diagonals, holds the point.
enum class RectEdge : std::uint8_t { LowX = 1, HighX = 2, HighY = 4, LowY = 8 };
RectEdge ClassifyPointToRect(const qv_rect& rect, const qv_point& point);
/// The foot of the perpendicular on that edge's line, which may lie beyond its ends.
qv_point SnapPointToRectEdge(const qv_point& point, const qv_rect& rect);

/// To the nearest point of the segment.
double GetSegmentDistance(const qv_point& point, const qv_point& a, const qv_point& b);
/// Within a rectangle around the segment that reaches `distance` to all sides.
bool IsPointNearSegment(const qv_point& a, const qv_point& b, const qv_point& point, double distance);
/// The segment of a line of some width under a point, or -1. Of a closed one the last segment leads back to the start.
std::int32_t HitTestPolylineSegment(const qv_point& point, std::span<const qv_point> points, double width, bool closed);

/// Where two circles meet; touching ones give the same point twice. Nothing when they are apart or one lies inside the
/// other.
struct PointPair {
    qv_point first, second;
};
std::optional<PointPair> CircleIntersections(const qv_point& center1, double radius1, const qv_point& center2,
                                             double radius2);

/// The end that a line gets when its direction snaps to a multiple of `step` degrees.
qv_point SnapLineToAngleStep(const qv_point& start, const qv_point& end, double step);

} // namespace QV::Graphics
