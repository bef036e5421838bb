// Forms on drawing contexts and as pictures.
#include "graphics/Limits.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::PDF {

using namespace Graphics;

// False means that there was nothing to draw: content that is valid but has no operators. Content
// that isn't valid still goes to the renderer.
bool CXOForm::Draw(IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags)
{
    const ISmartPtr<Content::CContentStream> content = GetContentStream();
    if (content->IsValid() && content->GetOperators().empty()) return false;
    const qv_rect box = GetBBox();
    return context.StartRendering(CreatePDFRenderer(context, GetStream(), GetService()), matrix, &box, flags);
}

ISmartPtr<IBitmapData> CXOForm::RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                               std::uint32_t flags)
{
    const qv_matrix view = matrix ? *matrix : GetDisplayMatrix(1, 0, 0, 0, 72);
    qv_rect bounds = GetBBox();
    bounds.Transform(view);
    // With the cut to whole numbers below, the half rounds to the nearest pixel: 99.6 becomes
    // 100.1 and then 100, while 0.4 becomes 0.9 and is refused.
    const double width = bounds.width + 0.5, height = bounds.height + 0.5;
    // The comparisons are negated so that NaN, which fails each of them, is refused too. The limit
    // comes before the casts and the bitmap.
    if (!(width >= 1) || !(height >= 1) || width * height > Graphics::Limits::PagePixels)
        ThrowError(Error::InvalidParam);
    const auto context = CBitmapContext::Create(std::uint32_t(width), std::uint32_t(height), {96, 96}, false);
    context->SetBlockExponent(0);
    context->Open();
    const CColorValue color =
        CColorValue::FromBytes(ColorKind::RGB8, {background.red, background.green, background.blue});
    context->EraseBackground(color, background.alpha / 255.0, true);
    // The result isn't needed: a form without operators leaves the plain background.
    Draw(*context, &view, flags);
    context->Close();
    return context->CreateBitmapData(false);
}

} // namespace QV::PDF
