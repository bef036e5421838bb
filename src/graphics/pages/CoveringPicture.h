// A picture that lies over a part of another target, pixel on pixel unless that is too large.
#pragma once

#include "graphics/Limits.h"
#include "graphics/pages/NestedDrawing.h"

namespace QV::Graphics {

/// `area` must not be empty.
class CCoveringPicture {
public:
    // Members are set in the order of their declaration, so each may use those above it. Each side
    // is limited by itself: an area of 3000 x 500 with a longest side of 2000 gets a bitmap of
    // 2000 x 500, scaled by 2/3 across and 1 down. An empty area would divide by zero here.
    CCoveringPicture(Drawing::Target& covered, const Drawing::PixelRect& area,
                     std::int32_t longest_side = Limits::MaskSide)
        : size_{std::min(area.GetWidth(), longest_side), std::min(area.GetHeight(), longest_side)},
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
    Drawing::Bitmap& GetBitmap() { return *bitmap_; }
    /// From pixels of the other target.
    const qv_matrix& GetMatrix() const { return from_pixels_; }
    /// `matrix` leads to pixels of the other target.
    void Draw(const DrawContent& draw, const qv_matrix& matrix) { draw(*target_, matrix * from_pixels_); }
    template<class Change>
    void ChangePixels(Change&& change)
    {
        // Row by row, as each row's address is asked for anew and nothing is assumed about the gap
        // between rows.
        for (std::int32_t y = 0; y < size_.height; ++y) {
            Drawing::Pixel* pixels = bitmap_->GetPixels(y);
            std::transform(pixels, pixels + size_.width, pixels, change);
        }
    }
    // Outside the bitmap the brush paints nothing, because it doesn't extend. Nearest sampling
    // keeps an exact copy unblurred; a reduced one is smoothed as it is stretched back.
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
    // The second leads back from the bitmap's pixels through the covered target's pixels to its
    // units.
    qv_matrix from_pixels_, to_units_;
    ISmartPtr<Drawing::Bitmap> bitmap_;
    Drawing::TargetPtr target_;
};

} // namespace QV::Graphics
