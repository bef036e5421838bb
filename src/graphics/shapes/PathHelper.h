// Builds a path, then answers questions about it and combines it with others.
#pragma once

#include "platform/graphics/PathDrawer.h"
#include "platform/graphics/PathSaver.h"
#include "system/drawing/Shapes.h"

namespace QV::Graphics {

/// First comes the path, up to `EndPath`, then the questions. Of other paths only areas count, not lines.
class IPathHelper : public IPathDrawer, public IRefObject {
public:
    /// On the filled area, or within a pen of that width on the outline.
    virtual bool HitTest(const qv_point& point, double width) const = 0;
    virtual bool IntersectsQuad(const qv_quad& quad) const = 0;
    virtual bool IntersectsQuads(const IRegion& region) const = 0;
    /// With `contained_only` the whole path must lie within the other.
    virtual bool Intersects(const IPathHelper& other, bool contained_only,
                            double tolerance = Drawing::ScreenTolerance) const = 0;
    virtual bool ContainsRect(const qv_rect& rect, const qv_matrix* matrix) const = 0;
    virtual void Transform(const qv_matrix& matrix) = 0;
    /// The result, mapped through the matrix, takes the place of this path, or goes to a receiver if there is one.
    /// Hollow figures of this path are cut as lines.
    virtual void Combine(const IPathHelper& other, const qv_matrix& matrix, Drawing::CombineMode mode,
                         IPathDrawer* receiver, double tolerance = Drawing::ScreenTolerance) = 0;
    /// Of what a pen of that width covers. All zero without a path.
    virtual qv_rect GetBounds(double width) const = 0;
    virtual ISmartPtr<IPathHelper> CreateTransformed(const qv_matrix& matrix) const = 0;
    /// Which share of this path's area, or of the other's, both have in common.
    virtual double GetCoverage(const IPathHelper& other, bool relative_to_this) const = 0;
    virtual bool IsRectangle() const = 0;
    /// What was built so far, or null before `EndPath`.
    virtual const Drawing::GeometryPtr& GetGeometry() const = 0;
};

using PathHelperPtr = ISmartPtr<IPathHelper>;

/// With a device matrix the ends of straight lines move to the middle of pixels, unless it turns them.
PathHelperPtr CreatePathHelper(const qv_matrix* device = nullptr);

/// Draws a finished shape into a receiver, mapped through a matrix.
void ReplayGeometry(const Drawing::Geometry& geometry, const qv_matrix& matrix, IPathDrawer& receiver);
/// The same as content: rectangles along the axes stay rectangles. How the path is painted is up to the caller.
/// Without hollow figures for those that fill it.
void ReplayGeometry(const Drawing::Geometry& geometry, const qv_matrix& matrix, IPathSaver& receiver,
                    bool with_hollow = true);

} // namespace QV::Graphics
