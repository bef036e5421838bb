#include "graphics/shapes/PixelSnapping.h"

namespace QV::Graphics {

namespace {

struct Side {
    double low, high;
};

/// `snap` moves one side of a rectangle in pixels.
template<class Snap>
qv_rect SnapSides(const qv_matrix& matrix, const qv_rect& rect, const Snap& snap)
{
    if (!matrix.IsRightAngleRotation()) return rect;
    qv_rect pixels = rect;
    pixels.Transform(matrix);
    const Side x = snap(pixels.x, pixels.GetMaxX()), y = snap(pixels.y, pixels.GetMaxY());
    qv_rect snapped(x.low, y.low, x.high - x.low, y.high - y.low);
    snapped.Transform(matrix.GetInverse());
    return snapped;
}

} // namespace

qv_rect SnapRect(const qv_matrix& matrix, const qv_rect& rect)
{
    // What arithmetic alone has moved across the border of a pixel.
    constexpr double noise = 0.001;
    return SnapSides(matrix, rect, [](double low, double high) {
        const double first = std::floor(low + noise);
        return Side{first, std::max(std::ceil(high - noise), first + 1)};
    });
}

qv_rect AlignRect(const qv_matrix& matrix, const qv_rect& rect)
{
    // Strips that files place side by side with few decimals leave no gap.
    constexpr double slack = 0.05;
    return SnapSides(matrix, rect, [](double low, double high) {
        const double first = std::floor(low + 0.5 - slack), last = std::floor(high + 0.5 + slack);
        if (last > first) return Side{first, last};
        const double middle = std::floor((low + high) / 2);
        return Side{middle, middle + 1};
    });
}

qv_point SnapPoint(const qv_matrix& matrix, const qv_point& point, double width)
{
    qv_point pixel = point;
    matrix.TransformPoint(pixel);
    const bool is_even = std::fabs(std::remainder(width, 2.0)) < 0.001;
    const auto snap = [is_even](double value) { return is_even ? std::floor(value + 0.5) : std::floor(value) + 0.5; };
    qv_point snapped(snap(pixel.x), snap(pixel.y));
    matrix.GetInverse().TransformPoint(snapped);
    return snapped;
}

} // namespace QV::Graphics
