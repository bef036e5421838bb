/*
 * Draws content into a bitmap over a part of a target and returns it as a brush in that target's
 * units. A mask goes one step further: its pixels are turned into alpha through a transfer table
 * before the brush is made.
 */
#include "base/Numbers.h"
#include "base/PixelFormat.h"
#include "graphics/pages/CoveringPicture.h"
#include "system/drawing/Pixels.h"

namespace QV::Graphics {

// Two pixels are added on each side before rounding outwards: a box from 10.4 to 20.2 gives 8 to
// 23. Boxes too large for an integer are clamped.
Drawing::PixelRect GetPixels(qv_rect box, const qv_matrix& device)
{
    constexpr double frame = 2;
    box.Transform(device);
    return {ClampTo<std::int32_t>(std::floor(box.x - frame)), ClampTo<std::int32_t>(std::floor(box.y - frame)),
            ClampTo<std::int32_t>(std::ceil(box.GetMaxX() + frame)),
            ClampTo<std::int32_t>(std::ceil(box.GetMaxY() + frame))};
}

/// The group is done when it comes on its backdrop: nothing in it blends with that.
static std::uint32_t GetLuminosityOn(std::uint32_t backdrop, Drawing::Pixel pixel)
{
    // The pixel's colours are already multiplied by its alpha, so only the backdrop is weighted.
    // Backdrop 255, alpha 128 and lightness 100 give 100 + 127 = 227. The limit keeps the sum a
    // valid index of the table.
    return std::min(Drawing::GetLightness(pixel) + (backdrop * (255 - (pixel >> 24)) + 127) / 255, 255u);
}

Drawing::BrushPtr MakePictureBrush(Drawing::Target& target, const Drawing::PixelRect& area, const qv_matrix& matrix,
                                   const DrawContent& draw)
{
    if (area.IsEmpty()) return Drawing::Brush::CreateSolid({0, 0, 0, 0});
    CCoveringPicture picture(target, area);
    picture.Draw(draw, matrix);
    return picture.MakeBrush();
}

Drawing::BrushPtr MakeMaskBrush(Drawing::Target& target, const Drawing::PixelRect& wanted, const MaskContent& content,
                                const DrawContent& draw)
{
    // Where nothing is drawn the mask has one value, mostly 0.
    Drawing::PixelRect area = wanted;
    const std::uint32_t backdrop = content.by_luminosity ? Drawing::GetLightness(content.backdrop.ToPixel()) : 0;
    // Outside its bitmap the brush has alpha 0. So the area may shrink to the reach only if
    // untouched pixels become 0 as well.
    if (content.reach && !content.transfer[backdrop]) area = area.Intersected(*content.reach);
    if (area.IsEmpty()) return Drawing::Brush::CreateSolid({0, 0, 0, 0});
    CCoveringPicture picture(target, area);
    picture.Draw(draw, content.matrix);
    const auto& transfer = content.transfer;
    if (content.by_luminosity)
        picture.ChangePixels(
            [&](Drawing::Pixel pixel) { return Drawing::Pixel(transfer[GetLuminosityOn(backdrop, pixel)]) << 24; });
    else
        picture.ChangePixels([&](Drawing::Pixel pixel) { return Drawing::Pixel(transfer[pixel >> 24]) << 24; });
    return picture.MakeBrush();
}

} // namespace QV::Graphics
