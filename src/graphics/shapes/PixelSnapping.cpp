#include "graphics/shapes/PixelSnapping.h"

namespace QV::Graphics {

qv_rect SnapRect(const qv_matrix& matrix, const qv_rect& rect)
{
    // What arithmetic alone has moved across the border of a pixel.
    constexpr double noise = 0.001;
    if (!matrix.IsRightAngleRotation()) return rect;
    qv_rect pixels = rect;
    pixels.Transform(matrix);
    const double left = std::floor(pixels.x + noise), top = std::floor(pixels.y + noise);
    const double right = std::max(std::ceil(pixels.GetMaxX() - noise), left + 1);
    const double bottom = std::max(std::ceil(pixels.GetMaxY() - noise), top + 1);
    qv_rect snapped(left, top, right - left, bottom - top);
    snapped.Transform(matrix.GetInverse());
    return snapped;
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
