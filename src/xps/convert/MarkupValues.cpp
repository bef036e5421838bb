#include "xps/convert/MarkupValues.h"

#include "base/Unicode.h"
#include "xps/pages/GradientBrushes.h"

#include <cmath>
#include <numeric>

namespace QV::XPS {

/// With the number of the face in a collection, which no name of a part has.
ISmartPtr<CXPSFont> FindFont(const CResourceStack& scope, SMarkup glyphs)
{
    const std::u16string_view uri = glyphs.Get(u"FontUri");
    const std::size_t end = std::min(uri.find(u'#'), uri.size());
    return scope.GetResources().FindFont(scope.ResolvePath(glyphs, uri.substr(0, end)) + ToUtf8(uri.substr(end)));
}

// Pens

/// PDF has no gaps without length: the dashes around them are one.
static void JoinDashes(const Drawing::StrokeStyle& style, double width, std::vector<float>& dashes, double& phase)
{
    const std::vector<double>& given = style.dashes;
    if (std::ranges::any_of(given, [](double length) { return length < 0; })) return;
    const std::size_t count = given.size() % 2 ? 2 * given.size() : given.size();
    for (std::size_t index = 0; index < count; ++index) {
        const float length = float(given[index % given.size()] * width);
        const bool is_gap = index % 2;
        if (is_gap ? length > 0 : dashes.size() % 2 == 0)
            dashes.push_back(length);
        else if (!is_gap)
            dashes.back() += length;
    }
    phase = style.dash_offset * width;
    if (dashes.size() < 2) return dashes.clear();
    if (dashes.size() % 2 == 0) return;
    // The last one goes on with the first.
    phase += dashes.back();
    dashes.front() += dashes.back();
    dashes.pop_back();
}

PDF::Content::StrokeState MakeStroke(const SPen& pen)
{
    const auto get_cap = [](Drawing::Cap cap) {
        constexpr std::int32_t butt = 0, round = 1, square = 2;
        return cap == Drawing::Cap::Flat ? butt : cap == Drawing::Cap::Square ? square : round;
    };
    PDF::Content::StrokeState stroke;
    stroke.width = pen.width;
    std::vector<float> dashes;
    JoinDashes(pen.style, pen.width, dashes, stroke.phase);
    // Readers of PDF disagree about phases below 0.
    const double whole = std::accumulate(dashes.begin(), dashes.end(), 0.);
    if (stroke.phase < 0 && whole > 0) stroke.phase += std::ceil(-stroke.phase / whole) * whole;
    stroke.cap = get_cap(dashes.empty() ? pen.style.end_cap : pen.style.dash_cap);
    stroke.join = pen.style.join == Drawing::Join::Miter ? 0 : pen.style.join == Drawing::Join::Round ? 1 : 2;
    stroke.miter_limit = pen.style.GetMiterLimit();
    if (!dashes.empty()) stroke.dashes = std::make_shared<const std::vector<float>>(std::move(dashes));
    return stroke;
}

// Gradients

namespace {

/// Which periods of a gradient an area shows; the gradient itself is number 0.
struct SPeriods {
    std::int32_t first = 0;
    /// Behind the last one.
    std::int32_t end = 1;

    void Include(double place)
    {
        constexpr double most = 500;
        first = std::min(first, std::int32_t(std::floor(std::clamp(place, -most, most))));
        end = std::max(end, std::int32_t(std::ceil(std::clamp(place, -most, most))));
    }
};

std::array<qv_point, 4> GetCorners(const qv_rect& rect)
{
    return {qv_point(rect.x, rect.y), qv_point(rect.x + rect.width, rect.y), qv_point(rect.x, rect.y + rect.height),
            qv_point(rect.x + rect.width, rect.y + rect.height)};
}

SPeriods FindPeriods(const SBrush& brush, const qv_point& start, const qv_point& end, double radius, qv_rect bounds,
                     const qv_matrix& matrix)
{
    SPeriods periods;
    if (brush.spread == SpreadMethod::Pad) return periods;
    bounds.Transform(matrix.GetInverse());
    const qv_point way(end.x - start.x, end.y - start.y);
    for (const qv_point& corner : GetCorners(bounds)) {
        const qv_point from(corner.x - start.x, corner.y - start.y);
        if (brush.kind == BrushKind::Linear)
            periods.Include((from.x * way.x + from.y * way.y) / (way.x * way.x + way.y * way.y));
        else if (const double room = radius - std::hypot(way.x, way.y); room > 0)
            // Circles grow at least so fast in every direction.
            periods.Include(std::hypot(from.x, from.y) / room);
        else
            // The circles lie in a cone, which has its tip outside: two of them meet in each point of it.
            periods.Include(std::max(from.x * way.x + from.y * way.y, 0.) * 2 /
                            std::max(way.x * way.x + way.y * way.y - radius * radius, 1e-9));
    }
    return periods;
}

PDF::GradientStops MakeStops(const SBrush& brush)
{
    PDF::GradientStops stops;
    const auto add = [&](const Drawing::GradientStop& stop) {
        stops.push_back({stop.position, {stop.color.red, stop.color.green, stop.color.blue}, stop.color.alpha});
    };
    const std::vector<Drawing::GradientStop> given = MakeGradientStops(brush);
    for (std::size_t index = 0; index < given.size(); ++index) {
        add(given[index]);
        if (!brush.mixes_light || index + 1 == given.size()) continue;
        // PDF mixes the values of colours only: light needs more stops.
        constexpr int steps = 8;
        const Drawing::GradientStop &from = given[index], &to = given[index + 1];
        for (int step = 1; step < steps && from.position < to.position; ++step) {
            const float position = from.position + (to.position - from.position) * float(step) / steps;
            add({position, Drawing::MixStops(from, to, position, true)});
        }
    }
    return stops;
}

} // namespace

std::vector<double> SPlacedGradient::GetCoords() const
{
    if (is_radial) return {first.center.x, first.center.y, first.radius, last.center.x, last.center.y, last.radius};
    return {first.center.x, first.center.y, last.center.x, last.center.y};
}

std::optional<SPlacedGradient> PlaceGradient(const SBrush& brush, const qv_rect& bounds)
{
    SPlacedGradient placed;
    placed.is_radial = brush.kind == BrushKind::Radial;
    const bool has_length = placed.is_radial ? brush.radii.x > 0 && brush.radii.y > 0 : brush.start != brush.end;
    if (!has_length || !brush.matrix.IsInvertible()) return std::nullopt;
    placed.matrix = brush.matrix;
    qv_point start = brush.start;
    const qv_point end = brush.end;
    if (placed.is_radial) {
        // A circle of the first radius, seen through a matrix that gives it the second one.
        const double squeeze = brush.radii.y / brush.radii.x;
        start.y = end.y + (start.y - end.y) / squeeze;
        placed.matrix = qv_matrix::ScalingAt(end, 1, squeeze) * placed.matrix;
    }
    placed.stops = MakeStops(brush);
    const SPeriods periods = FindPeriods(brush, start, end, brush.radii.x, bounds, placed.matrix);
    if (brush.spread == SpreadMethod::Repeat) PDF::RepeatGradientStops(placed.stops, periods.end - periods.first - 1);
    if (brush.spread == SpreadMethod::Reflect) PDF::ReflectGradientStops(placed.stops, -periods.first, periods.end - 1);
    const auto get_place = [&](std::int32_t period) {
        return qv_point(start.x + (end.x - start.x) * period, start.y + (end.y - start.y) * period);
    };
    placed.first = {get_place(periods.first), 0};
    placed.last = {get_place(periods.end), placed.is_radial ? brush.radii.x * periods.end : 0};
    return placed;
}

} // namespace QV::XPS
