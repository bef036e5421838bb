// The receiver of paths.
#pragma once

#include "platform/graphics/Region.h"

namespace QV::Graphics {

/// Takes a path segment by segment: figures, then `EndPath` once. Whoever keeps a path replays it into one of these.
class IPathDrawer {
public:
    /// Begins a figure. One that is not filled is only ever stroked.
    virtual void MoveTo(const qv_point& point, bool filled) = 0;
    virtual void LineTo(const qv_point& end) = 0;
    /// A quarter of an ellipse, clockwise with y down.
    virtual void ArcTo(const qv_point& end) = 0;
    virtual void AddRectangle(const qv_rect& rect, bool filled) = 0;
    virtual void EndFigure(bool closed) = 0;
    virtual void CurveTo(const qv_point& control1, const qv_point& control2, const qv_point& end) = 0;
    /// The end is the second control point too.
    virtual void CurveToEnd(const qv_point& control1, const qv_point& end) = 0;
    /// The current point is the first control point too.
    virtual void CurveFromCurrent(const qv_point& control2, const qv_point& end) = 0;
    virtual void AddQuads(const IRegion& region) = 0;
    virtual void AddQuad(const qv_quad& quad) = 0;
    /// By the non-zero rule or the even-odd one.
    virtual void EndPath(bool non_zero) = 0;

protected:
    ~IPathDrawer() = default;
};

} // namespace QV::Graphics
