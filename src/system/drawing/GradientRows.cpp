#include "system/drawing/GradientRows.h"

#include <cmath>
#include <limits>

namespace QV::Drawing {

namespace {

// As for blending, no pixel needs a branch, and all becomes part of the functions for each kind of processor.

/// Few enough to stay next to the processor.
constexpr std::int32_t PlacesAtOnce = 256;

/// `fold` brings places beyond the ends back.
template<class Fold>
void LookUpEach(const Pixel* colors, const double* places, std::int32_t count, Pixel* pixels, Fold&& fold)
{
    std::int32_t entries[PlacesAtOnce];
    for (std::int32_t index = 0; index < count; ++index) {
        const double place = fold(places[index]);
        double entry = place * GradientTable::Steps + 0.5;
        entry = place < 0 ? GradientTable::Before : entry;
        entry = place > 1 ? GradientTable::Behind : entry;
        entry = std::isnan(place) ? GradientTable::Clear : entry;
        entries[index] = std::int32_t(entry);
    }
    for (std::int32_t index = 0; index < count; ++index) pixels[index] = colors[entries[index]];
}

void LookUp(const GradientTable& table, const double* places, std::int32_t count, Pixel* pixels)
{
    const Pixel* colors = table.colors.data();
    switch (table.extend) {
    case Extend::Wrap:
        return LookUpEach(colors, places, count, pixels,
                          [](double place) { return place == 1 ? place : place - std::floor(place); });
    case Extend::Mirror:
        return LookUpEach(colors, places, count, pixels, [](double place) {
            const double turn = place - 2 * std::floor(place / 2);
            return turn > 1 ? 2 - turn : turn;
        });
    default: return LookUpEach(colors, places, count, pixels, [](double place) { return place; });
    }
}

template<class GetPlace>
void ReadRow(const GradientTable& table, std::int32_t count, Pixel* pixels, GetPlace&& get_place)
{
    double places[PlacesAtOnce];
    for (std::int32_t done = 0; done < count; done += PlacesAtOnce) {
        const std::int32_t length = std::min(count - done, PlacesAtOnce);
        for (std::int32_t index = 0; index < length; ++index) places[index] = get_place(double(done + index));
        LookUp(table, places, length, pixels + done);
    }
}

} // namespace

__attribute__((flatten, target_clones("avx2", "default"))) void
ReadLinearRow(const GradientTable& table, double at, double step, std::int32_t count, Pixel* pixels)
{
    ReadRow(table, count, pixels, [=](double index) { return at + step * index; });
}

Circles::Circles(const qv_point& axis, double radius0, double radius1, bool has_start, bool has_end)
    : axis(axis),
      radius(radius0),
      growth(radius1 - radius0),
      first(has_start ? std::numeric_limits<double>::lowest() : 0),
      last(has_end ? std::numeric_limits<double>::max() : 1)
{
    if (growth > 0) first = std::max(first, -radius / growth);
    if (growth < 0) last = std::min(last, -radius / growth);
}

/// The greatest place whose circle passes through the point and is painted: circles are painted one over the other.
__attribute__((flatten, target_clones("avx2", "default"))) void
ReadRadialRow(const GradientTable& table, const Circles& circles, const qv_point& start, const qv_point& step,
              std::int32_t count, Pixel* pixels)
{
    const Circles all = circles;
    const qv_point from = start, by = step;
    const double spread = all.GetSpread(), part = 1 / spread;
    const auto read = [&](auto&& solve) {
        ReadRow(table, count, pixels, [=](double index) {
            const double x = from.x + by.x * index, y = from.y + by.y * index;
            return solve(x * all.axis.x + y * all.axis.y + all.radius * all.growth,
                         x * x + y * y - all.radius * all.radius);
        });
    };
    const auto choose = [=](double high, double low) {
        const double second = low >= all.first && low <= all.last ? low : NAN;
        return high >= all.first && high <= all.last ? high : second;
    };
    if (all.IsNested()) {
        // Only one of the two has a radius.
        const double sign = all.growth > 0 ? part : -part;
        read([=](double b, double c) { return b * part - std::sqrt(std::max(b * b - spread * c, 0.0)) * sign; });
    } else if (spread < 1e-9) {
        read([=](double b, double c) {
            const double place = c / (2 * b);
            return choose(place, place);
        });
    } else {
        read([=](double b, double c) {
            // Right at the edge of what circles reach rounding would decide, from pixel to pixel.
            const double square = b * b, rest = square - spread * c;
            const double root = rest < -1e-12 * square ? NAN : std::sqrt(std::max(rest, 0.0));
            return choose((b + root) * part, (b - root) * part);
        });
    }
}

} // namespace QV::Drawing
