/*
 * Shows a blinking caret by inverting pixels of a bitmap. SetPlace lights it and starts a timer,
 * each tick flips `is_lit_` and tells the owner, and the owner changes the picture through TakeOff
 * and PutOn. What was inverted is remembered apart from the wanted place, so the caret can move
 * before the old one is taken off.
 */
#include "viewer/window/Caret.h"

#include "base/Numbers.h"

#include <cmath>
#include <numbers>

namespace QV::Viewer {

constexpr std::uint32_t BlinkTime = 530;
constexpr std::uint32_t LastBlink = 10000 / BlinkTime;
/// Texts lean a little when their page does; such a caret is drawn upright.
constexpr double SmallestAngle = 5;

void CCaret::SetPlace(const qv_rect& place, double angle)
{
    const bool is_there = place.width > 0 && place.height > 0;
    const double turned = std::abs(angle) >= SmallestAngle ? angle : 0;
    // The same place again must not restart the blinking.
    if (is_there && place == place_ && turned == angle_) return;
    place_ = is_there ? place : qv_rect();
    angle_ = turned;
    is_lit_ = is_there;
    blinks_ = 0;
    timer_ = is_there ? OS::CreateTimer(this, BlinkTime) : nullptr;
}

void CCaret::OnTimer()
{
    is_lit_ = !is_lit_;
    // LastBlink is 18. Even ticks are lit, so the timer ends at tick 20, after 10.6 seconds.
    if (++blinks_ > LastBlink && is_lit_) timer_ = nullptr;
    owner_.OnBlink();
}

void CCaret::Invert(Drawing::Bitmap& picture, const Drawing::PixelRect& box) const
{
    const double radians = drawn_angle_ * std::numbers::pi / 180;
    const double cosine = std::cos(radians), sine = std::sin(radians);
    const double width = std::max(drawn_place_.width, 1.0), height = drawn_place_.height;
    for (std::int32_t y = box.top; y < box.bottom; ++y) {
        Drawing::Pixel* pixels = picture.GetPixels(y);
        for (std::int32_t x = box.left; x < box.right; ++x) {
            const double dx = x + 0.5 - drawn_place_.x, dy = y + 0.5 - drawn_place_.y;
            const double across = dx * cosine + dy * sine, along = dy * cosine - dx * sine;
            // The highest byte of the pixel is left as it was.
            if (across >= 0 && across < width && along >= 0 && along < height) pixels[x] ^= 0x00FFFFFF;
        }
    }
}

Drawing::PixelRect CCaret::PutOn(Drawing::Bitmap& picture, const Drawing::PixelRect& limits)
{
    // Inverting a second time would erase a caret that is already on.
    if (!is_lit_ || !drawn_.IsEmpty()) return {};
    drawn_place_ = {std::floor(place_.x), std::floor(place_.y), place_.width, place_.height};
    drawn_angle_ = angle_;
    const double reach = std::hypot(place_.width, place_.height) + 1;
    const auto to_pixel = [](double value) { return ClampTo<std::int32_t>(std::ceil(value)); };
    // A turned caret can extend to any side of its corner, an upright one only right and down.
    const double left = angle_ == 0 ? 0 : reach, top = left;
    const Drawing::PixelRect box{to_pixel(drawn_place_.x - left), to_pixel(drawn_place_.y - top),
                                 to_pixel(drawn_place_.x + reach), to_pixel(drawn_place_.y + reach)};
    drawn_ = box.Intersected(limits);
    if (drawn_.IsEmpty()) return drawn_ = {};
    Invert(picture, drawn_);
    return drawn_;
}

Drawing::PixelRect CCaret::TakeOff(Drawing::Bitmap& picture)
{
    const Drawing::PixelRect box = std::exchange(drawn_, {});
    if (!box.IsEmpty()) Invert(picture, box);
    return box;
}

} // namespace QV::Viewer
