/*
 * Builds outlines, answers geometric questions about them and replays finished shapes into other
 * receivers. A helper has two stages: drawing calls fill a builder, and EndPath turns that into
 * the geometry which tests, combinations and transformations work on. A helper made with a
 * suitable device matrix moves the points of moves, lines and arcs to the middle of pixels. The
 * two replay functions walk through a geometry's verbs and points in step and apply its own matrix
 * before the caller's.
 */
#include "graphics/shapes/PathHelper.h"

namespace QV::Graphics {

namespace {

class CPathHelper final : public CRefCounter<IPathHelper> {
public:
    explicit CPathHelper(const qv_matrix* device)
    {
        // Without a matrix, or with one that is rotated or can't be inverted, points are taken as
        // they are given.
        if (!device || device->IsRotated() || !device->IsInvertible()) return;
        snaps_ = true;
        device_ = *device;
        inverse_ = device->GetInverse();
    }
    // Starts in the second stage: the shape is ready for tests without EndPath.
    explicit CPathHelper(Drawing::GeometryPtr geometry) : geometry_(std::move(geometry)) {}

    void MoveTo(const qv_point& point, bool filled) override
    {
        const qv_point start = Snap(point);
        builder_.MoveTo(start.x, start.y, filled);
    }
    void LineTo(const qv_point& point) override
    {
        const qv_point end = Snap(point);
        builder_.LineTo(end.x, end.y);
    }
    void ArcTo(const qv_point& point) override
    {
        const qv_point end = Snap(point);
        // Radii are the distances from the current point along both axes, so the arc is a quarter
        // of an ellipse. The end is snapped first so that the radii fit it.
        builder_.ArcTo(end, (builder_.GetCurrentPoint() - end).Abs(), 0, false, true);
    }
    void AddRectangle(const qv_rect& rect, bool filled) override
    {
        MoveTo(rect.GetOrigin(), filled);
        LineTo(rect.GetBottomRight());
        LineTo(rect.GetTopRight());
        LineTo(rect.GetTopLeft());
        EndFigure(true);
    }
    void EndFigure(bool closed) override
    {
        if (closed) builder_.Close();
    }
    void CurveTo(const qv_point& control1, const qv_point& control2, const qv_point& end) override
    {
        // Curves go in as given; neither their control points nor their end is snapped.
        builder_.CubicTo(control1.x, control1.y, control2.x, control2.y, end.x, end.y);
    }
    void CurveToEnd(const qv_point& control1, const qv_point& end) override { CurveTo(control1, end, end); }
    void CurveFromCurrent(const qv_point& control2, const qv_point& end) override
    {
        // The current point doubles as the first control point, as the end doubles as the second
        // one in CurveToEnd.
        CurveTo(builder_.GetCurrentPoint(), control2, end);
    }
    void AddQuads(const IRegion& region) override
    {
        for (const qv_quad& quad : region.GetQuads()) AddQuad(quad);
    }
    void AddQuad(const qv_quad& quad) override
    {
        MoveTo(quad.p0, true);
        LineTo(quad.p1);
        // p3 comes before p2 because the corners are numbered row by row. In the order of their
        // numbers the outline would cross itself.
        LineTo(quad.p3);
        LineTo(quad.p2);
        EndFigure(true);
    }
    void EndPath(bool non_zero) override
    {
        // Until this has run, most questions end in `InvalidUse`, while GetBounds gives an empty
        // rectangle and IsRectangle says false.
        geometry_ = builder_.Finish(non_zero ? Drawing::FillRule::NonZero : Drawing::FillRule::EvenOdd);
    }

    bool HitTest(const qv_point& point, double width) const override
    {
        // A point counts if it is inside or on the outline drawn with `width`. A width of 0 tests
        // the inside alone.
        return Drawing::FillContainsPoint(GetPath(), point) ||
               (width > 0 && Drawing::StrokeContainsPoint(GetPath(), width, {}, point));
    }
    bool IntersectsQuad(const qv_quad& quad) const override { return IntersectsQuads(CRegion({quad})); }
    bool IntersectsQuads(const IRegion& region) const override
    {
        // Made without a device matrix, so the quads are compared exactly where they are.
        CPathHelper quads(nullptr);
        quads.AddQuads(region);
        quads.EndPath(true);
        return Intersects(quads, false, Drawing::ScreenTolerance);
    }
    bool Intersects(const IPathHelper& other, bool contained_only, double tolerance) const override
    {
        const Drawing::Relation relation = Drawing::Compare(GetPath(), GetPathOf(other), tolerance);
        // `Within` means that this path lies inside the other. Without `contained_only` any
        // contact will do, also when this path surrounds the other.
        return contained_only ? relation == Drawing::Relation::Within : relation != Drawing::Relation::Apart;
    }
    bool ContainsRect(const qv_rect& rect, const qv_matrix* matrix) const override
    {
        const Drawing::GeometryPtr shape = Drawing::Geometry::CreateRectangle(rect);
        // The rectangle goes first, since `Within` speaks of the first shape lying inside the
        // second.
        return Drawing::Compare(matrix ? *shape->Transformed(*matrix) : *shape, GetPath()) == Drawing::Relation::Within;
    }

    void Transform(const qv_matrix& matrix) override { geometry_ = GetPath().Transformed(matrix); }
    void Combine(const IPathHelper& other, const qv_matrix& matrix, Drawing::CombineMode mode, IPathDrawer* receiver,
                 double tolerance) override
    {
        const Drawing::GeometryPtr result = Drawing::Combine(GetPath(), GetPathOf(other), mode, tolerance);
        // With a receiver this helper keeps its shape and the result is only passed on. Otherwise
        // the result replaces the shape. Either way `matrix` is applied after combining.
        if (receiver)
            ReplayGeometry(*result, matrix, *receiver);
        else
            geometry_ = result->Transformed(matrix);
    }
    qv_rect GetBounds(double width) const override
    {
        return geometry_ ? Drawing::GetWidenedBounds(*geometry_, width) : qv_rect();
    }
    PathHelperPtr CreateTransformed(const qv_matrix& matrix) const override
    {
        return MakeRef<CPathHelper>(GetPath().Transformed(matrix));
    }
    double GetCoverage(const IPathHelper& other, bool relative_to_this) const override
    {
        const Drawing::Geometry& theirs = GetPathOf(other);
        const double common =
            Drawing::GetArea(*Drawing::Combine(GetPath(), theirs, Drawing::CombineMode::Intersection));
        // The share is taken of this shape or of the other one: a common area of 25 in a whole of
        // 100 gives 0.25. A whole without area can't be divided by, so the answer is then 0 or 1.
        const double whole = Drawing::GetArea(relative_to_this ? GetPath() : theirs);
        if (!IsNearZero(whole)) return common / whole;
        return IsNearZero(common) ? 0 : 1;
    }
    bool IsRectangle() const override
    {
        qv_rect rect;
        return geometry_ && geometry_->IsRectangle({}, rect);
    }
    const Drawing::GeometryPtr& GetGeometry() const override { return geometry_; }

private:
    const Drawing::Geometry& GetPath() const { return GetPathOf(*this); }
    static const Drawing::Geometry& GetPathOf(const IPathHelper& helper)
    {
        if (!helper.GetGeometry()) ThrowError(Error::InvalidUse);
        return *helper.GetGeometry();
    }

    qv_point Snap(const qv_point& point) const
    {
        if (!snaps_) return point;
        const qv_point pixel = point.Transformed(device_);
        // At a scale of 2, 5.3 lies at pixel position 10.6, which snaps to 10.5 and comes back as
        // 5.25.
        return qv_point(std::floor(pixel.x) + 0.5, std::floor(pixel.y) + 0.5).Transformed(inverse_);
    }

    Drawing::GeometryBuilder builder_;
    Drawing::GeometryPtr geometry_;
    bool snaps_ = false;
    qv_matrix device_, inverse_;
};

} // namespace

PathHelperPtr CreatePathHelper(const qv_matrix* device)
{
    return MakeRef<CPathHelper>(device);
}

void ReplayGeometry(const Drawing::Geometry& geometry, const qv_matrix& matrix, IPathDrawer& receiver)
{
    using Drawing::Verb;
    const qv_matrix full = geometry.GetMatrix() * matrix;
    const qv_pointf* next = geometry.GetPath().points.data();
    const auto take = [&] {
        const qv_point point(next->x, next->y);
        ++next;
        return point.Transformed(full);
    };
    bool is_open = false;
    const auto end = [&](bool closed) {
        // Clears the flag as it reads it, so a figure is ended once: after a Close, the next move
        // finds nothing open.
        if (std::exchange(is_open, false)) receiver.EndFigure(closed);
    };
    for (const Verb verb : geometry.GetPath().verbs) {
        switch (verb) {
        case Verb::MoveTo:
        case Verb::MoveToHollow:
            end(false);
            receiver.MoveTo(take(), verb == Verb::MoveTo);
            is_open = true;
            break;
        case Verb::LineTo: receiver.LineTo(take()); break;
        case Verb::CubicTo: {
            // The points must be taken in their stored order. Declarations run from left to right,
            // whereas three calls among the arguments could run in any order.
            const qv_point control1 = take(), control2 = take();
            receiver.CurveTo(control1, control2, take());
            break;
        }
        case Verb::Close: end(true); break;
        }
    }
    // The last figure may have been left open, with no further move to end it.
    end(false);
    receiver.EndPath(geometry.GetFillRule() == Drawing::FillRule::NonZero);
}

namespace {

using MappedPoints = std::span<const qv_point>;

/// Four corners whose first side is level, and a verb for each; a fifth point may lie on the first.
bool IsRectangle(std::span<const Drawing::Verb> verbs, MappedPoints points, qv_rect& rect)
{
    using Drawing::Verb;
    std::size_t lines = 0;
    while (lines + 1 < verbs.size() && verbs[lines + 1] == Verb::LineTo) ++lines;
    // Three lines after the move make four corners. A fourth line is accepted if it leads back to
    // the first point exactly.
    if (lines != 3 && !(lines == 4 && points[4] == points[0])) return false;
    if (lines + 1 >= verbs.size() || verbs[lines + 1] != Verb::Close) return false;
    // The sides must be level and upright in turn, compared without tolerance. A rectangle that
    // starts with an upright side isn't recognised and is replayed as lines.
    if (points[0].y != points[1].y || points[1].x != points[2].x || points[2].y != points[3].y ||
        points[3].x != points[0].x)
        return false;
    // Width and height may be negative, which keeps the starting corner: (10, 0), (0, 0), (0, 5),
    // (10, 5) gives x 10 and width -10.
    rect = {points[0].x, points[0].y, points[2].x - points[0].x, points[2].y - points[0].y};
    return true;
}

} // namespace

/// How many points the figure takes that begins here; `index` comes to its last verb.
static std::size_t PassFigure(std::span<const Drawing::Verb> verbs, std::size_t& index)
{
    using Drawing::Verb;
    // Begins with the point of the move itself. A move, a line, a curve and a close take 1 + 1 + 3
    // + 0 = 5 points.
    std::size_t points = 1;
    for (; index + 1 < verbs.size() && verbs[index + 1] != Verb::MoveTo && verbs[index + 1] != Verb::MoveToHollow;
         ++index)
        points += verbs[index + 1] == Verb::CubicTo ? 3 : verbs[index + 1] == Verb::LineTo ? 1 : 0;
    return points;
}

void ReplayGeometry(const Drawing::Geometry& geometry, const qv_matrix& matrix, IPathSaver& receiver, bool with_hollow)
{
    using Drawing::Verb;
    const qv_matrix full = geometry.GetMatrix() * matrix;
    std::vector<qv_point> mapped;
    mapped.reserve(geometry.GetPath().points.size());
    // Mapped ahead of the walk, because IsRectangle must judge the corners as the receiver gets
    // them; a turn can make a rectangle slanted.
    for (const qv_pointf& point : geometry.GetPath().points)
        mapped.push_back(qv_point(point.x, point.y).Transformed(full));
    receiver.BeginPath(geometry.GetFillRule() == Drawing::FillRule::EvenOdd);
    const std::span<const Verb> verbs = geometry.GetPath().verbs;
    MappedPoints points = mapped;
    for (std::size_t index = 0; index < verbs.size(); ++index) {
        std::size_t used = 1;
        qv_rect rect;
        switch (verbs[index]) {
        case Verb::MoveTo:
        case Verb::MoveToHollow:
            if (verbs[index] == Verb::MoveToHollow && !with_hollow) {
                // Skips the whole figure. `index` stays on its last verb, since the loop steps on
                // by itself.
                used = PassFigure(verbs, index);
                break;
            }
            if (!IsRectangle(verbs.subspan(index), points, rect)) {
                receiver.MoveTo(points[0]);
                break;
            }
            // Stands for the whole figure. The loop below stops at the Close that IsRectangle has
            // made sure of, so no ClosePath follows. It counts 4 points, or 5 if the first corner
            // is repeated.
            receiver.AddRectangle(rect);
            while (verbs[++index] != Verb::Close) ++used;
            break;
        case Verb::LineTo: receiver.LineTo(points.first(1)); break;
        case Verb::CubicTo: receiver.CurveTo(points.first(used = 3)); break;
        case Verb::Close:
            receiver.ClosePath();
            used = 0;
            break;
        }
        // Keeps the points in step with the verbs, so `used` must be right for each case,
        // including 0 for a Close.
        points = points.subspan(used);
    }
}

} // namespace QV::Graphics
