/*
 * Renders a cut of a page into a context that the caller brings or into a new bitmap.
 * CreatePagePicture tests the size, makes a bitmap context and hands it to DrawPagePart, which
 * places the page with one matrix and lets the controller paint it. A null controller throws,
 * while too large a size only gives null.
 */
#include "viewer/tools/PagePicture.h"

#include "base/Numbers.h"
#include "graphics/Limits.h"
#include "viewer/OptionsGuard.h"

namespace QV::Viewer {

void DrawPagePart(CCanvas& canvas, const CViewerConfig& config, IViewerDocController* controller, const PagePart& part,
                  Graphics::IDrawingContext* target)
{
    auto* context = QueryInterface<Graphics::IDrawingContextEx>(target);
    if (!context) ThrowError(Error::InvalidParam);
    if (!controller) ThrowError(Error::InvalidUse);
    const DocControllerPtr hold(controller);
    // Applied from left to right. With centre (100, 50), scale 2, size 400 by 300 and no rotation,
    // page point (110, 50) becomes (10, 0), then (20, 0), then (220, 150).
    const qv_matrix matrix = qv_matrix::Translation(-part.center.x, -part.center.y) *
                             qv_matrix::Scaling(part.scale, part.scale) * qv_matrix::Rotation(canvas.GetRotation()) *
                             qv_matrix::Translation(part.size.width / 2, part.size.height / 2);
    std::optional<OpenGuard> open;
    // A context that is already open stays in the hands of its caller.
    if (!context->IsOpen()) open.emplace(*context);
    context->EraseBackground(config.GetPageColor(), 1, true);
    controller->DrawPageImage(*context, part.page, matrix, true);
}

ISmartPtr<Graphics::IBitmapDataEx> CreatePagePicture(CCanvas& canvas, const CViewerConfig& config,
                                                     IViewerDocController* controller, const PagePart& part)
{
    if (!controller) ThrowError(Error::InvalidUse);
    const double largest = Drawing::Bitmap::LargestSide;
    const auto [width, height] = part.size;
    // Tested as doubles, before ClampTo could quietly change a side.
    if (width > largest || height > largest || width * height > Graphics::Limits::PagePixels) return nullptr;
    const auto context = Graphics::CBitmapContext::Create(ClampTo<std::uint32_t>(width), ClampTo<std::uint32_t>(height),
                                                          {96, 96}, false);
    DrawPagePart(canvas, config, controller, part, context.Get());
    return context->CreateBitmapData(false);
}

} // namespace QV::Viewer
