#include "base/PixelFormat.h"
#include "graphics/Limits.h"
#include "graphics/pages/NestedDrawing.h"

namespace QV::Graphics {

static std::uint32_t GetLuminosity(Drawing::Pixel pixel)
{
    return GetGrey(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
}

Drawing::BrushPtr MakeMaskBrush(Drawing::Target& masked, const Drawing::PixelRect& wanted, const MaskContent& content,
                                const DrawContent& draw)
{
    // Where nothing is drawn the mask has one value, mostly 0.
    Drawing::PixelRect area = wanted;
    if (content.reach && !content.transfer[content.by_luminosity ? GetLuminosity(content.backdrop.ToPixel()) : 0])
        area = area.Intersected(*content.reach);
    if (area.IsEmpty()) return Drawing::Brush::CreateSolid({0, 0, 0, 0});
    const Drawing::PixelSize size{std::min(area.GetWidth(), Limits::MaskSide),
                                  std::min(area.GetHeight(), Limits::MaskSide)};
    const qv_matrix to_picture =
        qv_matrix::Translation(-area.left, -area.top) *
        qv_matrix::Scaling(double(size.width) / area.GetWidth(), double(size.height) / area.GetHeight());
    const ISmartPtr<Drawing::Bitmap> picture = Drawing::Bitmap::Create(size);
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(picture);
    target->GetState().is_text_aliased = masked.GetState().is_text_aliased;
    if (content.by_luminosity) target->Clear(content.backdrop);
    draw(*target, content.matrix * to_picture);

    for (std::int32_t y = 0; y < size.height; ++y) {
        Drawing::Pixel* pixels = picture->GetPixels(y);
        for (std::int32_t x = 0; x < size.width; ++x) {
            const std::uint32_t value = content.by_luminosity ? GetLuminosity(pixels[x]) : pixels[x] >> 24;
            pixels[x] = Drawing::Pixel(content.transfer[value]) << 24;
        }
    }
    const bool is_exact = size.width == area.GetWidth() && size.height == area.GetHeight();
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(picture, Drawing::Extend::None, Drawing::Extend::None,
                                     is_exact ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear);
    brush->SetTransform(to_picture.GetInverse() * masked.GetScale().GetInverse());
    return brush;
}

} // namespace QV::Graphics
