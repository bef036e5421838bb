/*
 * Keeps a drawing context's pixels in a bitmap, which can be drawn into another context or handed
 * out as image data. A bitmap of colours gets a target at once. One with alpha only has none, so
 * asking for its target throws, and drawing or exporting it gives nothing.
 */
#include "graphics/contexts/BitmapContext.h"

#include "codecs/images/ImageFiles.h"
#include "platform/App.h"

namespace QV::Graphics {

CBitmapContext::CBitmapContext(const ISmartPtr<Drawing::Bitmap>& bitmap) : bitmap_(bitmap)
{
    if (!bitmap->IsAlphaOnly()) SetTarget(Drawing::Target::CreateForBitmap(bitmap));
}

ISmartPtr<CBitmapContext> CBitmapContext::Create(std::uint32_t width, std::uint32_t height, const qv_point& dpi,
                                                 bool alpha_only)
{
    // Checked before the casts below, which could turn a huge unsigned size into a negative one.
    constexpr std::uint32_t largest = Drawing::Bitmap::LargestSide;
    if (width > largest || height > largest) ThrowError(Error::InvalidParam);
    const auto context = MakeRef<CBitmapContext>(
        Drawing::Bitmap::Create({std::int32_t(width), std::int32_t(height)}, alpha_only, dpi.x, dpi.y));
    const IAppSettings& settings = CApp::Instance().GetSettings();
    RenderOptions options;
    options.text_antialias_mode = 2;
    options.resample_filter = settings.GetOptionValue2();
    const std::uint32_t color = settings.GetOptionRef();
    // Red lies in the second lowest byte: 0x11223300 gives red 0x33, green 0x22 and blue 0x11. The
    // lowest byte isn't used.
    options.outline_color = CColorValue::FromBytes(
        ColorKind::RGB8, {std::uint8_t(color >> 8), std::uint8_t(color >> 16), std::uint8_t(color >> 24)});
    context->SetOptions(options);
    context->SetFontOption(settings.GetOptionValue1());
    return context;
}

CColorValue GetPageBackground(const CColorValue& color)
{
    return color.GetKind() == ColorKind::None ? CColorValue(ColorKind::RGBA, {1, 1, 1, 1}) : color.ToRGBA();
}

void CBitmapContext::DrawContext(IDrawingContextEx& context, double x, double y, const qv_matrix* matrix) const
{
    if (bitmap_->IsAlphaOnly()) return;
    const bool opened = context.Open();
    Drawing::Target& target = context.GetTarget();
    // The whole state is copied, as both transform and smoothing change below, and is put back
    // before the context closes.
    const Drawing::Target::State state = target.GetState();
    const qv_matrix place = (matrix ? *matrix : qv_matrix()) * qv_matrix::Translation(x, y);
    target.SetTransform(place * state.transform);
    // Without smooth edges, so that what is drawn in parts shows no seams.
    target.GetState().is_aliased = true;
    const Drawing::PixelSize size = bitmap_->GetSize();
    target.DrawBitmap(bitmap_, {0, 0, double(size.width), double(size.height)}, 1,
                      matrix ? Drawing::Sampling::Linear : Drawing::Sampling::Nearest);
    target.GetState() = state;
    // Closed only if it was opened here, so a caller's own drawing goes on.
    if (opened) context.Close();
}

ISmartPtr<IBitmapDataEx> CBitmapContext::CreateBitmapData(bool blue_first) const
{
    return bitmap_->IsAlphaOnly() ? nullptr : CreateBitmapFromPBGRA(*bitmap_, IsOpaque(), blue_first);
}

} // namespace QV::Graphics
