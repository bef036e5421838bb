#include "base/Numbers.h"
#include "base/PixelFormat.h"
#include "graphics/Limits.h"
#include "graphics/pages/NestedDrawing.h"

namespace QV::Graphics {

Drawing::PixelRect GetPixels(qv_rect box, const qv_matrix& device)
{
    constexpr double frame = 2;
    box.Transform(device);
    return {ClampTo<std::int32_t>(std::floor(box.x - frame)), ClampTo<std::int32_t>(std::floor(box.y - frame)),
            ClampTo<std::int32_t>(std::ceil(box.GetMaxX() + frame)),
            ClampTo<std::int32_t>(std::ceil(box.GetMaxY() + frame))};
}

namespace {

/// Lies over a part of another target, pixel on pixel unless that is too large.
class CPicture {
public:
    CPicture(Drawing::Target& covered, const Drawing::PixelRect& area)
        : size_{std::min(area.GetWidth(), Limits::MaskSide), std::min(area.GetHeight(), Limits::MaskSide)},
          is_exact_(size_.width == area.GetWidth() && size_.height == area.GetHeight()),
          from_pixels_(
              qv_matrix::Translation(-area.left, -area.top) *
              qv_matrix::Scaling(double(size_.width) / area.GetWidth(), double(size_.height) / area.GetHeight())),
          to_units_(from_pixels_.GetInverse() * covered.GetScale().GetInverse()),
          bitmap_(Drawing::Bitmap::Create(size_)),
          target_(Drawing::Target::CreateForBitmap(bitmap_))
    {
        target_->GetState().is_text_aliased = covered.GetState().is_text_aliased;
    }

    Drawing::Target& GetTarget() { return *target_; }
    /// `matrix` leads to pixels of the other target.
    void Draw(const DrawContent& draw, const qv_matrix& matrix) { draw(*target_, matrix * from_pixels_); }
    template<class Change>
    void ChangePixels(Change&& change)
    {
        for (std::int32_t y = 0; y < size_.height; ++y) {
            Drawing::Pixel* pixels = bitmap_->GetPixels(y);
            std::transform(pixels, pixels + size_.width, pixels, change);
        }
    }
    Drawing::BrushPtr MakeBrush() const
    {
        const Drawing::BrushPtr brush =
            Drawing::Brush::CreateBitmap(bitmap_, Drawing::Extend::None, Drawing::Extend::None,
                                         is_exact_ ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear);
        brush->SetTransform(to_units_);
        return brush;
    }

private:
    Drawing::PixelSize size_;
    bool is_exact_;
    qv_matrix from_pixels_, to_units_;
    ISmartPtr<Drawing::Bitmap> bitmap_;
    Drawing::TargetPtr target_;
};

std::uint32_t GetLuminosity(Drawing::Pixel pixel)
{
    return GetGrey(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
}

} // namespace

Drawing::BrushPtr MakePictureBrush(Drawing::Target& target, const Drawing::PixelRect& area, const qv_matrix& matrix,
                                   const DrawContent& draw)
{
    if (area.IsEmpty()) return Drawing::Brush::CreateSolid({0, 0, 0, 0});
    CPicture picture(target, area);
    picture.Draw(draw, matrix);
    return picture.MakeBrush();
}

Drawing::BrushPtr MakeMaskBrush(Drawing::Target& target, const Drawing::PixelRect& wanted, const MaskContent& content,
                                const DrawContent& draw)
{
    // Where nothing is drawn the mask has one value, mostly 0.
    Drawing::PixelRect area = wanted;
    if (content.reach && !content.transfer[content.by_luminosity ? GetLuminosity(content.backdrop.ToPixel()) : 0])
        area = area.Intersected(*content.reach);
    if (area.IsEmpty()) return Drawing::Brush::CreateSolid({0, 0, 0, 0});
    CPicture picture(target, area);
    if (content.by_luminosity) picture.GetTarget().Clear(content.backdrop);
    picture.Draw(draw, content.matrix);
    picture.ChangePixels([&](Drawing::Pixel pixel) {
        return Drawing::Pixel(content.transfer[content.by_luminosity ? GetLuminosity(pixel) : pixel >> 24]) << 24;
    });
    return picture.MakeBrush();
}

} // namespace QV::Graphics
