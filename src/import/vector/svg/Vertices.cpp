/*
 * Collects the corners of an outline and turns them into places and angles for markers. Each
 * drawing call ends in AddPiece, which stores the direction in which a piece leaves its first
 * corner and the one in which it arrives at its last. FinishFigure then fills the directions that
 * are still missing from neighbouring corners, and Finish halves the angle between the two. A
 * MoveTo must come before the first piece, since pieces start from the last corner stored.
 */
#include "import/vector/svg/Vertices.h"

#include "base/Arcs.h"

namespace QV::SVG {

static qv_point GetDirection(const qv_point& from, const qv_point& to)
{
    const qv_point line = to - from;
    const double length = line.GetLength();
    // Points in one place give a zero vector, which the callers read as "no direction yet".
    return length > 0 ? line * (1 / length) : qv_point();
}

// The last point is the end, those before it are control points. Controls that coincide with an
// end tell no direction and are passed over: from (0,0) over (0,0) and (10,0) to (10,10) it leaves
// along x and arrives along y.
void CVertexCollector::AddPiece(std::initializer_list<qv_point> points)
{
    // Another figure from where the last one began.
    if (is_closed_) MoveTo(corners_[figure_].place);
    const qv_point from = corners_.back().place, end = *(points.end() - 1);
    qv_point leaving, arriving;
    for (const qv_point& point : points)
        if (leaving == qv_point()) leaving = GetDirection(from, point);
    for (const qv_point& point : points)
        if (point != end) arriving = GetDirection(point, end);
    corners_.back().leaving = leaving;
    corners_.push_back({end, arriving == qv_point() ? GetDirection(from, end) : arriving, {}});
}

// Arrivals are filled from front to back and departures from back to front, so that a run of
// corners in one place gets its direction across its whole length.
void CVertexCollector::FinishFigure()
{
    for (std::size_t index = figure_ + 1; index < corners_.size(); ++index)
        if (corners_[index].arriving == qv_point()) corners_[index].arriving = corners_[index - 1].arriving;
    for (std::size_t index = corners_.size(); index-- > figure_ + 1;)
        if (corners_[index - 1].leaving == qv_point()) corners_[index - 1].leaving = corners_[index].leaving;
    // The first and the last corner are the same place here, so each gets the direction it lacks
    // from the other.
    if (is_closed_) {
        corners_[figure_].arriving = corners_.back().arriving;
        corners_.back().leaving = corners_[figure_].leaving;
    }
    // Index of the corner that the next MoveTo adds.
    figure_ = corners_.size();
    is_closed_ = false;
}

void CVertexCollector::MoveTo(const qv_point& point)
{
    if (!corners_.empty()) FinishFigure();
    corners_.push_back({point, {}, {}});
}

void CVertexCollector::ClosePath()
{
    if (corners_.empty() || is_closed_) return;
    // Adds a second corner at the start even when the line is already there; its direction then
    // comes from FinishFigure.
    AddPiece({corners_[figure_].place});
    is_closed_ = true;
}

void CVertexCollector::LineTo(std::span<const qv_point> points)
{
    for (const qv_point& point : points) AddPiece({point});
}

void CVertexCollector::CurveTo(std::span<const qv_point> points)
{
    // Control points and end come in threes; an incomplete rest is dropped.
    for (; points.size() >= 3; points = points.subspan(3)) AddPiece({points[0], points[1], points[2]});
}

void CVertexCollector::QuadTo(std::span<const qv_point> points)
{
    for (; points.size() >= 2; points = points.subspan(2)) AddPiece({points[0], points[1]});
}

void CVertexCollector::SmoothCurveTo(std::span<const qv_point> points)
{
    QuadTo(points);
}

void CVertexCollector::ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large,
                             bool is_positive)
{
    std::vector<qv_point> curves;
    Graphics::EllipticalArcToBeziers({corners_.back().place, end, radii, rotation, is_large, is_positive}, curves);
    if (curves.size() < 3) return AddPiece({end});
    // The first control point and the last one before the end give the directions at both ends;
    // joints between the curves get no corner. Of two curves with six points these are numbers 0
    // and 4.
    AddPiece({curves.front(), curves[curves.size() - 2], end});
}

std::vector<SVertex> CVertexCollector::Finish()
{
    if (!corners_.empty()) FinishFigure();
    std::vector<SVertex> vertices;
    vertices.reserve(corners_.size());
    for (const SCorner& corner : corners_) {
        // Both have length 1, so their sum points half way: along x and then along y gives 45
        // degrees. At the ends of an open line one of them is zero and the other decides alone.
        qv_point middle = corner.arriving + corner.leaving;
        // A line that turns back.
        if (middle.GetLength() < 1e-6) middle = {-corner.arriving.y, corner.arriving.x};
        vertices.push_back({corner.place, GetLineDirection({}, middle)});
    }
    return vertices;
}

} // namespace QV::SVG
