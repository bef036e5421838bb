#include "system/drawing/Shapes.h"

#include "system/drawing/Flatten.h"
#include "system/drawing/PolygonClipper.h"

namespace QV::Drawing {

namespace {

/// Steps within the tolerance that coordinates are rounded to.
constexpr double Precision = 1024;

/// How often the figures go round a point.
class WindingCounter final : public LineSink {
public:
    explicit WindingCounter(const qv_point& point) : point_(point) {}

    void BeginFigure(const qv_point& start, bool filled) override
    {
        start_ = current_ = start;
        is_filled_ = filled;
    }
    void AddLine(const qv_point& end) override
    {
        if (is_filled_) Count(current_, end);
        current_ = end;
    }
    void EndFigure(bool) override
    {
        if (is_filled_) Count(current_, start_);
    }
    bool IsInside(FillRule rule) const { return rule == FillRule::EvenOdd ? winding_ % 2 != 0 : winding_ != 0; }

private:
    void Count(const qv_point& from, const qv_point& to)
    {
        if ((from.y <= point_.y) == (to.y <= point_.y)) return;
        const double side = (to.x - from.x) * (point_.y - from.y) - (point_.x - from.x) * (to.y - from.y);
        if (from.y <= point_.y && side > 0) ++winding_;
        if (from.y > point_.y && side < 0) --winding_;
    }

    qv_point point_, start_, current_;
    bool is_filled_ = true;
    int winding_ = 0;
};

class BoundsCollector final : public LineSink {
public:
    void BeginFigure(const qv_point& start, bool) override { AddLine(start); }
    void AddLine(const qv_point& end) override { points_.push_back(end); }
    void EndFigure(bool) override
    {
        if (!points_.empty()) points_ = Reduce();
    }
    qv_rect GetBounds() const { return qv_rect::FromPoints(points_.data(), points_.size()); }

private:
    std::vector<qv_point> Reduce() const
    {
        const qv_rect bounds = GetBounds();
        return {bounds.GetOrigin(), bounds.GetTopRight()};
    }

    std::vector<qv_point> points_;
};

class PolygonCollector final : public LineSink {
public:
    void BeginFigure(const qv_point& start, bool filled) override
    {
        (filled ? areas : lines).emplace_back(1, start);
        is_filled_ = filled;
    }
    void AddLine(const qv_point& end) override { (is_filled_ ? areas : lines).back().push_back(end); }
    void EndFigure(bool closed) override
    {
        if (!is_filled_ && closed) lines.back().push_back(lines.back().front());
    }

    std::vector<Polygon> areas, lines;

private:
    bool is_filled_ = true;
};

class GeometryCollector final : public LineSink {
public:
    void BeginFigure(const qv_point& start, bool filled) override { builder_.MoveTo(start.x, start.y, filled); }
    void AddLine(const qv_point& end) override { builder_.LineTo(end.x, end.y); }
    void EndFigure(bool closed) override
    {
        if (closed) builder_.Close();
    }
    GeometryPtr Finish(FillRule rule) { return builder_.Finish(rule); }

private:
    GeometryBuilder builder_;
};

PolygonClipper::Rule ToClipperRule(const Geometry& geometry)
{
    return geometry.GetFillRule() == FillRule::EvenOdd ? PolygonClipper::Rule::EvenOdd : PolygonClipper::Rule::NonZero;
}

/// Two shapes, ready to be combined in several ways.
class Pair {
public:
    Pair(const Geometry& first, const Geometry& second, double tolerance)
        : clipper_(Precision / tolerance),
          first_rule_(ToClipperRule(first)),
          second_rule_(ToClipperRule(second))
    {
        PolygonCollector subjects, clips;
        Flatten(first, {}, tolerance, subjects);
        Flatten(second, {}, tolerance, clips);
        for (Polygon& polygon : subjects.areas) clipper_.AddSubject(std::move(polygon));
        for (Polygon& line : subjects.lines) clipper_.AddSubjectLine(std::move(line));
        for (Polygon& polygon : clips.areas) clipper_.AddClip(std::move(polygon));
    }

    PolygonClipper::Result Execute(PolygonClipper::Operation operation, CStepBudget* crossings = nullptr) const
    {
        return clipper_.Execute(operation, first_rule_, second_rule_, crossings);
    }

private:
    PolygonClipper clipper_;
    PolygonClipper::Rule first_rule_, second_rule_;
};

double SumAreas(const std::vector<Polygon>& polygons)
{
    double sum = 0;
    for (const Polygon& polygon : polygons)
        for (std::size_t index = 0; index < polygon.size(); ++index) {
            const qv_point& from = polygon[index];
            const qv_point& to = polygon[(index + 1) % polygon.size()];
            sum += from.x * to.y - from.y * to.x;
        }
    return std::fabs(sum / 2);
}

double SumLengths(const std::vector<Polygon>& lines)
{
    double sum = 0;
    for (const Polygon& line : lines)
        for (std::size_t index = 1; index < line.size(); ++index) sum += (line[index] - line[index - 1]).GetLength();
    return sum;
}

} // namespace

bool FillContainsPoint(const Geometry& geometry, const qv_point& point)
{
    WindingCounter counter(point);
    Flatten(geometry, {}, ScreenTolerance, counter);
    return counter.IsInside(geometry.GetFillRule());
}

bool StrokeContainsPoint(const Geometry& geometry, double width, const StrokeStyle& style, const qv_point& point)
{
    WindingCounter counter(point);
    WidenStroke(geometry, {}, width, style, ScreenTolerance, counter);
    return counter.IsInside(FillRule::NonZero);
}

qv_rect GetWidenedBounds(const Geometry& geometry, double width, const StrokeStyle& style, const qv_matrix& matrix)
{
    if (!(width > 0)) return geometry.GetBounds(matrix);
    BoundsCollector bounds;
    WidenStroke(geometry, matrix, width, style, ScreenTolerance, bounds);
    return bounds.GetBounds();
}

double GetArea(const Geometry& geometry, double tolerance)
{
    PolygonCollector figures;
    Flatten(geometry, {}, tolerance, figures);
    PolygonClipper clipper(Precision / tolerance);
    for (Polygon& polygon : figures.areas) clipper.AddSubject(std::move(polygon));
    const PolygonClipper::Rule rule = ToClipperRule(geometry);
    return SumAreas(clipper.Execute(PolygonClipper::Operation::Union, rule, rule).areas);
}

Relation Compare(const Geometry& first, const Geometry& second, double tolerance)
{
    const Pair pair(first, second, tolerance);
    // Slivers along curves that were flattened apart don't count.
    const qv_rect bounds = first.GetBounds(), other = second.GetBounds();
    const double sliver = tolerance * 0.01 * std::min(bounds.width + bounds.height, other.width + other.height);
    const auto has_part = [&](PolygonClipper::Operation operation) {
        const PolygonClipper::Result result = pair.Execute(operation);
        return SumAreas(result.areas) > sliver || SumLengths(result.lines) > tolerance;
    };
    if (!has_part(PolygonClipper::Operation::Intersection)) return Relation::Apart;
    if (!has_part(PolygonClipper::Operation::Difference)) return Relation::Within;
    const Pair reversed(second, first, tolerance);
    const double rest = SumAreas(reversed.Execute(PolygonClipper::Operation::Difference).areas);
    return rest > sliver ? Relation::Overlap : Relation::Contains;
}

GeometryPtr Combine(const Geometry& first, const Geometry& second, CombineMode mode, double tolerance,
                    CStepBudget* crossings)
{
    static constexpr PolygonClipper::Operation operations[] = {
        PolygonClipper::Operation::Union, PolygonClipper::Operation::Intersection,
        PolygonClipper::Operation::ExclusiveOr, PolygonClipper::Operation::Difference};
    const PolygonClipper::Result result =
        Pair(first, second, tolerance).Execute(operations[std::size_t(mode)], crossings);
    GeometryCollector collector;
    const auto collect = [&](const std::vector<Polygon>& polygons, bool filled) {
        for (const Polygon& polygon : polygons) {
            collector.BeginFigure(polygon.front(), filled);
            for (std::size_t index = 1; index < polygon.size(); ++index) collector.AddLine(polygon[index]);
            collector.EndFigure(filled);
        }
    };
    collect(result.areas, true);
    collect(result.lines, false);
    return collector.Finish(FillRule::EvenOdd);
}

GeometryPtr Widen(const Geometry& geometry, double width, const StrokeStyle& style, double tolerance,
                  const qv_rect* visible)
{
    GeometryCollector collector;
    WidenStroke(geometry, {}, width, style, tolerance, collector, visible);
    return collector.Finish(FillRule::NonZero);
}

} // namespace QV::Drawing
