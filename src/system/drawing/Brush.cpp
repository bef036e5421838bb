#include "system/drawing/Brush.h"

#include "base/Numbers.h"
#include "system/drawing/Pixels.h"

namespace QV::Drawing {

static std::uint32_t ToByte(float value)
{
    return value >= 1 ? 255 : value > 0 ? std::uint32_t(value * 255 + 0.5f) : 0;
}

Pixel Color::ToPixel(float opacity) const
{
    const std::uint32_t a = ToByte(std::clamp(alpha, 0.0f, 1.0f) * opacity);
    const Pixel opaque = 0xFF000000 | ToByte(red) << 16 | ToByte(green) << 8 | ToByte(blue);
    return a == 255 ? opaque : ScalePixel(opaque, a);
}

static float Mix(float a, float b, float share, bool linear_light)
{
    if (!linear_light) return a + (b - a) * share;
    const float light = std::pow(std::max(a, 0.0f), 2.2f) * (1 - share) + std::pow(std::max(b, 0.0f), 2.2f) * share;
    return std::pow(light, 1 / 2.2f);
}

Color MixStops(const GradientStop& a, const GradientStop& b, float position, bool linear_light)
{
    const float share = (position - a.position) / (b.position - a.position);
    return {Mix(a.color.red, b.color.red, share, linear_light), Mix(a.color.green, b.color.green, share, linear_light),
            Mix(a.color.blue, b.color.blue, share, linear_light),
            a.color.alpha + (b.color.alpha - a.color.alpha) * share};
}

BrushPtr Brush::CreateSolid(const Color& color)
{
    BrushPtr brush = MakeRef<Brush>();
    brush->color_ = color;
    return brush;
}

BrushPtr Brush::CreateLinear(const qv_point& start, const qv_point& end, std::vector<GradientStop> stops, Extend extend,
                             bool linear_light)
{
    BrushPtr brush = MakeRef<Brush>();
    brush->kind_ = Kind::Linear;
    brush->start_ = start;
    brush->end_ = end;
    brush->stops_ = std::move(stops);
    brush->extend_x_ = extend;
    brush->linear_light_ = linear_light;
    return brush;
}

BrushPtr Brush::CreateRadial(const qv_point& center0, double radius0, const qv_point& center1, double radius1,
                             std::vector<GradientStop> stops, Extend extend, bool linear_light)
{
    BrushPtr brush = CreateLinear(center0, center1, std::move(stops), extend, linear_light);
    brush->kind_ = Kind::Radial;
    brush->radius0_ = radius0;
    brush->radius1_ = radius1;
    return brush;
}

BrushPtr Brush::CreateBitmap(const ISmartPtr<Bitmap>& bitmap, Extend extend_x, Extend extend_y, Sampling sampling)
{
    if (!bitmap || bitmap->IsAlphaOnly()) ThrowError(Error::InvalidParam);
    BrushPtr brush = MakeRef<Brush>();
    brush->kind_ = Kind::Bitmap;
    brush->bitmap_ = bitmap;
    brush->extend_x_ = extend_x;
    brush->extend_y_ = extend_y;
    brush->sampling_ = sampling;
    return brush;
}

} // namespace QV::Drawing
