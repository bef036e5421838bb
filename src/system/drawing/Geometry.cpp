#include "system/drawing/Geometry.h"

#include "base/Arcs.h"

namespace QV::Drawing {

static qv_point ToPoint(const qv_pointf& point)
{
    return {point.x, point.y};
}

void GeometryBuilder::Add(Verb verb, double x, double y)
{
    path_.verbs.push_back(verb);
    path_.points.push_back({float(x), float(y)});
    current_ = {x, y};
}

void GeometryBuilder::MoveTo(double x, double y, bool filled)
{
    // A figure of nothing but its start is replaced.
    if (!path_.verbs.empty() && (path_.verbs.back() == Verb::MoveTo || path_.verbs.back() == Verb::MoveToHollow)) {
        path_.verbs.pop_back();
        path_.points.pop_back();
    }
    Add(filled ? Verb::MoveTo : Verb::MoveToHollow, x, y);
    start_ = current_;
    has_figure_ = true;
}

void GeometryBuilder::BeginSegment()
{
    if (!has_figure_) MoveTo(start_.x, start_.y);
}

void GeometryBuilder::LineTo(double x, double y)
{
    BeginSegment();
    Add(Verb::LineTo, x, y);
}

void GeometryBuilder::CubicTo(double x1, double y1, double x2, double y2, double x3, double y3)
{
    BeginSegment();
    path_.points.push_back({float(x1), float(y1)});
    path_.points.push_back({float(x2), float(y2)});
    Add(Verb::CubicTo, x3, y3);
}

void GeometryBuilder::QuadraticTo(double x1, double y1, double x2, double y2)
{
    const qv_point from = has_figure_ ? current_ : start_;
    CubicTo(from.x + (x1 - from.x) * 2 / 3, from.y + (y1 - from.y) * 2 / 3, x2 + (x1 - x2) * 2 / 3,
            y2 + (y1 - y2) * 2 / 3, x2, y2);
}

void GeometryBuilder::ArcTo(const qv_point& end, const qv_point& radii, double degrees, bool large, bool clockwise)
{
    BeginSegment();
    std::vector<qv_point> curves;
    Graphics::EllipticalArcToBeziers({current_, end, radii, degrees, large, clockwise}, curves);
    if (curves.size() < 3) return LineTo(end.x, end.y);
    for (std::size_t index = 0; index + 2 < curves.size(); index += 3) {
        const qv_point* c = curves.data() + index;
        CubicTo(c[0].x, c[0].y, c[1].x, c[1].y, c[2].x, c[2].y);
    }
}

void GeometryBuilder::Close()
{
    if (!has_figure_) return;
    path_.verbs.push_back(Verb::Close);
    current_ = start_;
    has_figure_ = false;
}

void GeometryBuilder::AddRectangle(const qv_rect& rect)
{
    // Most stand alone, and there are many of them.
    if (IsEmpty()) {
        path_.points.reserve(4);
        path_.verbs.reserve(5);
    }
    MoveTo(rect.x, rect.y);
    LineTo(rect.GetMaxX(), rect.y);
    LineTo(rect.GetMaxX(), rect.GetMaxY());
    LineTo(rect.x, rect.GetMaxY());
    Close();
}

void GeometryBuilder::Append(const Geometry& geometry, const qv_matrix& matrix)
{
    const qv_matrix full = geometry.GetMatrix() * matrix;
    const PathData& path = geometry.GetPath();
    path_.verbs.insert(path_.verbs.end(), path.verbs.begin(), path.verbs.end());
    // Without `reserve`, which would copy everything for each glyph of a long text.
    for (const qv_pointf& point : path.points) {
        const qv_point mapped = ToPoint(point).Transformed(full);
        path_.points.push_back({float(mapped.x), float(mapped.y)});
    }
    has_figure_ = false;
}

GeometryPtr GeometryBuilder::Finish(FillRule rule)
{
    // Many programs move on to the start of a shape that they have just closed.
    if (path_.verbs.size() > 1 && (path_.verbs.back() == Verb::MoveTo || path_.verbs.back() == Verb::MoveToHollow)) {
        path_.verbs.pop_back();
        path_.points.pop_back();
    }
    has_figure_ = false;
    return MakeRef<Geometry>(std::make_shared<const PathData>(std::move(path_)), rule);
}

GeometryPtr Geometry::CreateRectangle(const qv_rect& rect)
{
    GeometryBuilder builder;
    builder.AddRectangle(rect);
    return builder.Finish();
}

GeometryPtr Geometry::CreateEllipse(const qv_rect& bounds)
{
    constexpr double handle = 0.5522847498;
    const qv_point center = bounds.GetCenter();
    const double rx = bounds.width / 2, ry = bounds.height / 2, hx = rx * handle, hy = ry * handle;
    GeometryBuilder builder;
    builder.MoveTo(center.x + rx, center.y);
    builder.CubicTo(center.x + rx, center.y + hy, center.x + hx, center.y + ry, center.x, center.y + ry);
    builder.CubicTo(center.x - hx, center.y + ry, center.x - rx, center.y + hy, center.x - rx, center.y);
    builder.CubicTo(center.x - rx, center.y - hy, center.x - hx, center.y - ry, center.x, center.y - ry);
    builder.CubicTo(center.x + hx, center.y - ry, center.x + rx, center.y - hy, center.x + rx, center.y);
    builder.Close();
    return builder.Finish();
}

GeometryPtr Geometry::Transformed(const qv_matrix& matrix) const
{
    return MakeRef<Geometry>(path_, rule_, matrix_ * matrix);
}

GeometryPtr Geometry::WithRule(FillRule rule) const
{
    return MakeRef<Geometry>(path_, rule, matrix_);
}

/// Where a cubic's derivative is 0 in one coordinate, the curve may reach beyond its end points.
static void ExtendByExtremes(double p0, double p1, double p2, double p3, double& low, double& high)
{
    const double a = p3 - 3 * p2 + 3 * p1 - p0, b = 2 * (p2 - 2 * p1 + p0), c = p1 - p0;
    const auto extend = [&](double t) {
        if (!(t > 0 && t < 1)) return;
        const double u = 1 - t;
        const double value = u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
        low = std::min(low, value);
        high = std::max(high, value);
    };
    if (std::fabs(a) < 1e-12) {
        if (b != 0) extend(-c / b);
        return;
    }
    const double root = b * b - 4 * a * c;
    if (root < 0) return;
    extend((-b + std::sqrt(root)) / (2 * a));
    extend((-b - std::sqrt(root)) / (2 * a));
}

qv_rect Geometry::GetBounds(const qv_matrix& matrix) const
{
    const qv_matrix full = matrix_ * matrix;
    double low_x = INFINITY, low_y = INFINITY, high_x = -INFINITY, high_y = -INFINITY;
    const auto include = [&](const qv_point& point) {
        low_x = std::min(low_x, point.x), high_x = std::max(high_x, point.x);
        low_y = std::min(low_y, point.y), high_y = std::max(high_y, point.y);
    };
    qv_point current;
    const qv_pointf* next = path_->points.data();
    for (const Verb verb : path_->verbs) {
        if (verb == Verb::Close) continue;
        if (verb == Verb::CubicTo) {
            const qv_point p1 = ToPoint(next[0]).Transformed(full), p2 = ToPoint(next[1]).Transformed(full);
            const qv_point p3 = ToPoint(next[2]).Transformed(full);
            ExtendByExtremes(current.x, p1.x, p2.x, p3.x, low_x, high_x);
            ExtendByExtremes(current.y, p1.y, p2.y, p3.y, low_y, high_y);
            next += 2;
        }
        current = ToPoint(*next++).Transformed(full);
        include(current);
    }
    return low_x > high_x ? qv_rect() : qv_rect(low_x, low_y, high_x - low_x, high_y - low_y);
}

bool Geometry::IsRectangle(const qv_matrix& matrix, qv_rect& rect) const
{
    const std::vector<Verb>& verbs = path_->verbs;
    const std::size_t points = path_->points.size();
    if (points < 4 || points > 5 || verbs.empty() || verbs[0] != Verb::MoveTo) return false;
    if (std::count(verbs.begin(), verbs.end(), Verb::LineTo) != std::ptrdiff_t(points - 1)) return false;
    const qv_matrix full = matrix_ * matrix;
    if (!full.IsRightAngleRotation()) return false;
    const qv_pointf* p = path_->points.data();
    if (points == 5 && (p[4].x != p[0].x || p[4].y != p[0].y)) return false;
    const bool across = p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
    const bool upright = p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y;
    if (!across && !upright) return false;
    rect = qv_rect(ToPoint(p[0]), ToPoint(p[2]));
    rect.Transform(full);
    return true;
}

} // namespace QV::Drawing
