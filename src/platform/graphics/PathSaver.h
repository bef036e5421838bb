// The receiver of outlines from importers and shapes.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"

#include <span>

namespace QV::Graphics {

/// The numbers are stored by hosts.
enum class PathEnd : std::uint32_t {
    /// Paints nothing.
    Discard = 0,
    /// Becomes a part of the clip with the next painting.
    Clip = 1,
    ClipAndDiscard = 2,
    Stroke = 3,
    Fill = 4,
    FillAndStroke = 5
};

/// Takes an outline piece by piece, each from where the last one ended. Points that don't fill a whole segment are
/// ignored.
class IPathSaver : public IRefObject {
public:
    /// Maps all that follows, rectangles and arcs too.
    virtual void SetTransform(const qv_matrix& matrix) = 0;
    /// The rule by which the next path is filled or clips.
    virtual void BeginPath(bool even_odd) = 0;
    virtual void EndPath(PathEnd mode) = 0;
    virtual void MoveTo(const qv_point& point) = 0;
    virtual void ClosePath() = 0;
    virtual void AddRectangle(const qv_rect& rect)
    {
        const qv_point others[] = {rect.GetBottomRight(), rect.GetTopRight(), rect.GetTopLeft()};
        MoveTo(rect.GetOrigin());
        LineTo(others);
        ClosePath();
    }
    virtual void LineTo(std::span<const qv_point> points) = 0;
    /// Two control points and an end for each curve.
    virtual void CurveTo(std::span<const qv_point> points) = 0;
    /// One control point and an end.
    virtual void QuadTo(std::span<const qv_point> points) = 0;
    /// The second control point and an end; the first one mirrors the last control point of the curve before.
    virtual void SmoothCurveTo(std::span<const qv_point> points) = 0;
    /// An elliptical arc as SVG describes it; the rotation is in degrees.
    virtual void ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large,
                       bool is_positive) = 0;

protected:
    ~IPathSaver() = default;
};

} // namespace QV::Graphics
