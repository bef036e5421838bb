/*
 * Holds the target that everything is drawn on and runs one renderer at a time, block by block.
 * Starting a rendering drops the former one and draws the first block at once; the caller asks for
 * the others for as long as true comes back. Each block is put between opening and closing, unless
 * the context is open already, because closing is what presents the drawing. The target comes from
 * outside or is a bitmap made here, and only the latter can be read back as image data.
 */
#include "graphics/contexts/DrawingContext.h"

#include "base/Numbers.h"
#include "codecs/images/ImageFiles.h"
#include "graphics/contexts/BitmapContext.h"

namespace QV::Graphics {

// The opacity takes the place of the colour's own alpha, which is lost in the conversion to RGB.
Drawing::Color ToDrawingColor(const CColorValue& color, double opacity)
{
    const CColorValue rgb = color.ToRGB();
    return {rgb.GetFloats()[0], rgb.GetFloats()[1], rgb.GetFloats()[2], float(opacity)};
}

Drawing::Target& IDrawingContextEx::GetTarget() const
{
    if (!target_) ThrowError(Error::InvalidUse);
    return *target_;
}

void IDrawingContextEx::SetTarget(const Drawing::TargetPtr& target)
{
    // Checked before the old target is dropped, so a refused call changes nothing.
    if (!target) ThrowError(Error::InvalidParam);
    DropTarget();
    target_ = target;
}

void IDrawingContextEx::DropTarget()
{
    target_ = nullptr;
    // The bitmap belongs to the target and goes with it. Otherwise image data would show pixels
    // that are no longer drawn on.
    own_bitmap_ = nullptr;
}

bool IDrawingContextEx::CreateBitmapTarget(const qv_size& size, const CColorValue& color)
{
    ReleaseResources(true, true);
    // Rounded to the nearest pixel: 99.5 becomes 100, while 0.4 becomes 0 and is refused. The
    // former target is gone by then in either case.
    const Drawing::PixelSize pixels{ClampTo<std::int32_t>(std::floor(size.width + 0.5)),
                                    ClampTo<std::int32_t>(std::floor(size.height + 0.5))};
    if (pixels.width < 1 || pixels.height < 1) return false;
    const ISmartPtr<Drawing::Bitmap> bitmap = Drawing::Bitmap::Create(pixels);
    SetTarget(Drawing::Target::CreateForBitmap(bitmap));
    // Set only after SetTarget, which clears it.
    own_bitmap_ = bitmap;
    EraseBackground(color, color.ToRGBA().GetFloats()[3], true);
    return true;
}

ISmartPtr<IBitmapDataEx> IDrawingContextEx::CreateBitmapData(bool blue_first) const
{
    return own_bitmap_ ? CreateBitmapFromPBGRA(*own_bitmap_, is_opaque_, blue_first) : nullptr;
}

bool IDrawingContextEx::Open()
{
    // True only for the call that really opened the context. Whoever gets false must leave the
    // closing to others.
    if (!target_ || is_open_) return false;
    is_open_ = true;
    return true;
}

void IDrawingContextEx::Close()
{
    if (!is_open_) return;
    is_open_ = false;
    Present();
}

double IDrawingContextEx::GetDpi() const
{
    // A scale of 1 stands for 96 dpi, so 1.5 gives 144.
    return GetTarget().GetScale().a * 96;
}

void IDrawingContextEx::Transform(qv_matrix& matrix, TransformMode mode)
{
    Drawing::Target& target = GetTarget();
    switch (mode) {
    case TransformMode::Get: matrix = target.GetTransform(); break;
    case TransformMode::Set: target.SetTransform(matrix); break;
    case TransformMode::Multiply: target.SetTransform(matrix * target.GetTransform()); break;
    }
}

ISmartPtr<CBitmapContext> IDrawingContextEx::CreateCompatibleContext(std::uint32_t width, std::uint32_t height) const
{
    const qv_matrix scale = GetTarget().GetScale();
    const ISmartPtr<CBitmapContext> context =
        CBitmapContext::Create(width, height, {scale.a * 96, scale.d * 96}, false);
    context->SetOptions(options_);
    return context;
}

void IDrawingContextEx::EraseBackground(const CColorValue& color, double opacity, bool replace)
{
    Drawing::Target& target = GetTarget();
    is_opaque_ = opacity > 0.995;
    // An opaque colour hides what was there, so clearing gives the same as blending. Only a
    // translucent one that doesn't replace has to be filled over the old pixels.
    if (replace || opacity > 0.995) return target.Clear(ToDrawingColor(color, opacity));
    const Drawing::PixelSize size = target.GetPixelSize();
    qv_rect all(0, 0, size.width, size.height);
    // From pixels to units: 300 pixels at a scale of 1.5 are 200 units.
    all.Transform(target.GetScale().GetInverse());
    target.FillGeometry(*Drawing::Geometry::CreateRectangle(all),
                        *Drawing::Brush::CreateSolid(ToDrawingColor(color, opacity)));
}

void IDrawingContextEx::SetClip(const qv_rect* rect)
{
    if (rect)
        GetTarget().PushClip(*Drawing::Geometry::CreateRectangle(*rect));
    else
        GetTarget().PopClip();
}

void IDrawingContextEx::DrawInk(IInkImageEx& image, const qv_matrix& matrix)
{
    Draw(CreateInkRenderer(*this, image), matrix);
}

void IDrawingContextEx::ReleaseResources(bool stop, bool release)
{
    // Stopping comes before releasing, since closing presents what was drawn and the target must
    // still be there.
    if (stop) {
        renderer_ = nullptr;
        Close();
    }
    if (release) DropTarget();
}

bool IDrawingContextEx::StartRendering(RendererPtr renderer, const qv_matrix* matrix, const qv_rect* area,
                                       std::uint32_t flags)
{
    // The old renderer goes before the new one starts, and the new one is stored only once it has
    // started. If that throws, none is left to continue.
    renderer_ = nullptr;
    render_flags_ = flags;
    if (renderer) renderer->StartRendering(matrix, area, flags);
    renderer_ = std::move(renderer);
    return ContinueRendering(false);
}

bool IDrawingContextEx::ContinueRendering(bool abort)
{
    if (abort) {
        renderer_ = nullptr;
        return false;
    }
    const bool fails = render_flags_ & RenderFlag::FailOnError;
    if (!renderer_) {
        if (fails) ThrowError(Error::BreakProcessing);
        return false;
    }
    // Each block shows at once. Whoever opened the context closes it; the flag is a member because a renderer may run
    // another one here.
    if (!is_open_) is_opened_by_rendering_ = Open();
    const auto close = [&] {
        if (std::exchange(is_opened_by_rendering_, false)) Close();
    };
    try {
        const bool has_more = renderer_->RenderNextBlock();
        // The block may have run another rendering on this context and so cleared the renderer,
        // hence the test for null. Thrown within the try block, so the clean-up below serves this
        // error too.
        if (fails && (!renderer_ || renderer_->GetResultCode())) ThrowError(Error::BreakProcessing);
        if (!has_more) renderer_ = nullptr;
        close();
        return has_more;
    } catch (...) {
        // A renderer that failed isn't continued. The context is closed before the error goes on,
        // so it doesn't stay open.
        renderer_ = nullptr;
        close();
        throw;
    }
}

} // namespace QV::Graphics
