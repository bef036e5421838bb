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

BrushReader::BrushReader(const Brush& brush, const qv_matrix& target) : brush_(brush), kind_(brush.kind_)
{
    alpha_ = ToByte(brush.opacity_);
    if (kind_ == Brush::Kind::Solid) {
        solid_ = brush.color_.ToPixel(brush.opacity_);
        return;
    }
    inverse_ = brush.transform_ * target;
    is_empty_ = !inverse_.Invert() || alpha_ == 0;
    if (kind_ == Brush::Kind::Bitmap) return;
    if (brush.stops_.empty()) {
        is_empty_ = true;
    } else if (brush.stops_.size() == 1) {
        kind_ = Brush::Kind::Solid;
        solid_ = brush.stops_[0].color.ToPixel(brush.opacity_);
    } else {
        MakeTable();
    }
}

static float Mix(float a, float b, float share, bool linear_light)
{
    if (!linear_light) return a + (b - a) * share;
    const float light = std::pow(std::max(a, 0.0f), 2.2f) * (1 - share) + std::pow(std::max(b, 0.0f), 2.2f) * share;
    return std::pow(light, 1 / 2.2f);
}

void BrushReader::MakeTable()
{
    constexpr std::size_t size = 1024;
    const std::vector<GradientStop>& stops = brush_.stops_;
    table_.resize(size + 1);
    std::size_t next = 0;
    for (std::size_t index = 0; index <= size; ++index) {
        const float position = float(index) / size;
        while (next < stops.size() && stops[next].position <= position) ++next;
        Color color;
        if (next == 0) {
            color = stops.front().color;
        } else if (next == stops.size()) {
            color = stops.back().color;
        } else {
            const GradientStop& a = stops[next - 1];
            const GradientStop& b = stops[next];
            const float share = (position - a.position) / (b.position - a.position);
            const bool light = brush_.linear_light_;
            color = {Mix(a.color.red, b.color.red, share, light), Mix(a.color.green, b.color.green, share, light),
                     Mix(a.color.blue, b.color.blue, share, light),
                     a.color.alpha + (b.color.alpha - a.color.alpha) * share};
        }
        table_[index] = color.ToPixel(brush_.opacity_);
    }
}

Pixel BrushReader::LookUp(double position) const
{
    if (position < 0 || position > 1) {
        switch (brush_.extend_x_) {
        case Extend::Clamp:
            if (position < 0 ? !brush_.extends_start_ : !brush_.extends_end_) return 0;
            position = position < 0 ? 0 : 1;
            break;
        case Extend::Wrap: position -= std::floor(position); break;
        case Extend::Mirror:
            position = std::fabs(std::fmod(position, 2.0));
            if (position > 1) position = 2 - position;
            break;
        case Extend::None: return 0;
        }
    }
    if (!(position >= 0)) return 0;
    return table_[std::size_t(position * double(table_.size() - 1) + 0.5)];
}

void BrushReader::Read(std::int32_t x, std::int32_t y, std::int32_t count, Pixel* pixels) const
{
    if (kind_ == Brush::Kind::Solid) {
        std::fill_n(pixels, count, solid_);
        return;
    }
    const qv_point first = qv_point(x + 0.5, y + 0.5).Transformed(inverse_);
    if (kind_ == Brush::Kind::Linear) return ReadLinear(first, count, pixels);
    if (kind_ == Brush::Kind::Radial) return ReadRadial(first, count, pixels);
    if (brush_.sampling_ == Sampling::Nearest)
        ReadNearest(first, count, pixels);
    else
        ReadInterpolated(first, count, pixels);
    if (alpha_ == 255) return;
    for (std::int32_t index = 0; index < count; ++index) pixels[index] = ScalePixel(pixels[index], alpha_);
}

void BrushReader::ReadLinear(const qv_point& first, std::int32_t count, Pixel* pixels) const
{
    const qv_point axis = brush_.end_ - brush_.start_;
    const double square = axis.x * axis.x + axis.y * axis.y;
    const auto position = [&](const qv_point& point) {
        return square > 0 ? (point.x * axis.x + point.y * axis.y) / square : 0;
    };
    double at = position(first - brush_.start_);
    const double step = position({inverse_.a, inverse_.b});
    for (std::int32_t index = 0; index < count; ++index, at += step) pixels[index] = LookUp(at);
}

/// The greatest t whose circle passes through the point and has a radius: circles are painted one over the other.
void BrushReader::ReadRadial(const qv_point& first, std::int32_t count, Pixel* pixels) const
{
    const qv_point axis = brush_.end_ - brush_.start_;
    const double r0 = brush_.radius0_, dr = brush_.radius1_ - r0;
    const double a = axis.x * axis.x + axis.y * axis.y - dr * dr;
    const bool start = brush_.extends_start_, end = brush_.extends_end_;
    const auto is_painted = [&](double t) {
        return r0 + t * dr >= 0 && (brush_.extend_x_ != Extend::Clamp || ((start || t >= 0) && (end || t <= 1)));
    };
    qv_point point = first - brush_.start_;
    for (std::int32_t index = 0; index < count; ++index, point += {inverse_.a, inverse_.b}) {
        const double b = point.x * axis.x + point.y * axis.y + r0 * dr;
        const double c = point.x * point.x + point.y * point.y - r0 * r0;
        double high, low;
        if (std::fabs(a) < 1e-9) {
            high = low = b != 0 ? c / (2 * b) : NAN;
        } else {
            const double root = b * b - a * c;
            if (root < 0) {
                pixels[index] = 0;
                continue;
            }
            high = (b + std::sqrt(root)) / a;
            low = (b - std::sqrt(root)) / a;
            if (high < low) std::swap(high, low);
        }
        pixels[index] = is_painted(high) ? LookUp(high) : is_painted(low) ? LookUp(low) : 0;
    }
}

/// The place inside 0 to size - 1, or -1 for none.
static std::int64_t Extended(std::int64_t place, std::int64_t size, Extend extend)
{
    if (place >= 0 && place < size) return place;
    switch (extend) {
    case Extend::Clamp: return place < 0 ? 0 : size - 1;
    case Extend::Wrap: return (place % size + size) % size;
    case Extend::Mirror:
        place = (place % (2 * size) + 2 * size) % (2 * size);
        return place < size ? place : 2 * size - 1 - place;
    case Extend::None: return -1;
    }
    return -1;
}

Pixel BrushReader::GetSample(std::int64_t x, std::int64_t y) const
{
    const PixelSize size = brush_.bitmap_->GetSize();
    x = Extended(x, size.width, brush_.extend_x_);
    y = Extended(y, size.height, brush_.extend_y_);
    return x < 0 || y < 0 ? 0 : brush_.bitmap_->GetPixels(std::int32_t(y))[x];
}

void BrushReader::ReadNearest(const qv_point& first, std::int32_t count, Pixel* pixels) const
{
    const PixelSize size = brush_.bitmap_->GetSize();
    // Upright pictures stay in one row, and mostly inside it.
    if (inverse_.b == 0) {
        const std::int64_t row = Extended(ClampTo<std::int64_t>(std::floor(first.y)), size.height, brush_.extend_y_);
        if (row < 0) return void(std::fill_n(pixels, count, 0));
        const Pixel* source = brush_.bitmap_->GetPixels(std::int32_t(row));
        const double last = first.x + inverse_.a * (count - 1);
        if (std::min(first.x, last) >= 0 && std::max(first.x, last) < size.width) {
            constexpr double one = 4294967296.0;
            std::int64_t place = std::int64_t(first.x * one);
            const std::int64_t step = std::int64_t(inverse_.a * one);
            for (std::int32_t index = 0; index < count; ++index, place += step)
                pixels[index] = source[std::min<std::int64_t>(place >> 32, size.width - 1)];
            return;
        }
    }
    qv_point point = first;
    for (std::int32_t index = 0; index < count; ++index, point += {inverse_.a, inverse_.b})
        pixels[index] =
            GetSample(ClampTo<std::int64_t>(std::floor(point.x)), ClampTo<std::int64_t>(std::floor(point.y)));
}

void BrushReader::ReadInterpolated(const qv_point& first, std::int32_t count, Pixel* pixels) const
{
    const PixelSize size = brush_.bitmap_->GetSize();
    qv_point point = first - qv_point(0.5, 0.5);
    for (std::int32_t index = 0; index < count; ++index, point += {inverse_.a, inverse_.b}) {
        const double floor_x = std::floor(point.x), floor_y = std::floor(point.y);
        const std::int64_t x = ClampTo<std::int64_t>(floor_x), y = ClampTo<std::int64_t>(floor_y);
        const std::uint32_t share_x = std::uint32_t((point.x - floor_x) * 255 + 0.5);
        const std::uint32_t share_y = std::uint32_t((point.y - floor_y) * 255 + 0.5);
        Pixel p00, p10, p01, p11;
        if (x >= 0 && y >= 0 && x + 1 < size.width && y + 1 < size.height) {
            const Pixel* upper = brush_.bitmap_->GetPixels(std::int32_t(y)) + x;
            const Pixel* lower = brush_.bitmap_->GetPixels(std::int32_t(y) + 1) + x;
            p00 = upper[0], p10 = upper[1], p01 = lower[0], p11 = lower[1];
        } else {
            p00 = GetSample(x, y), p10 = GetSample(x + 1, y);
            p01 = GetSample(x, y + 1), p11 = GetSample(x + 1, y + 1);
        }
        pixels[index] = MixPixels(MixPixels(p00, p10, share_x), MixPixels(p01, p11, share_x), share_y);
    }
}

} // namespace QV::Drawing
