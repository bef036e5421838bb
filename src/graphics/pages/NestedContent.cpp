// Content that is drawn while other content waits for it: a mask, or a pattern's cell.
#include "graphics/pages/PageRenderer.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;
using PDF::Content::CContentWalker;

thread_local std::uint32_t CContentPainter::waiting_painters_ = 0;

bool CContentPainter::CanEnter(const IDictionary& content)
{
    if (waiting_painters_ < Limits::NestedRenderers) return !CContentWalker::IsEntered(content);
    result_code_ |= RenderFailure::TooMuch;
    return false;
}

void CContentPainter::DrawNested(Drawing::Target& target, const qv_matrix& matrix, const GraphicsState& initial,
                                 const std::function<void(CPageRenderer&)>& begin, std::uint32_t more_flags)
{
    // Tiles that go right onto the page cost no more than their operators.
    if (&target != &target_) {
        const Drawing::PixelRect area = target.GetClipBox();
        const std::uint64_t pixels = std::uint64_t(area.GetWidth()) * std::uint64_t(area.GetHeight());
        // Real pages have few inside each other, and there each level multiplies the work.
        if (!CContentWalker::TakeRunningSteps((pixels << 2 * waiting_painters_) / Limits::PixelsOfStep)) return;
    }
    const CDepthGuard guard(waiting_painters_, Limits::NestedRenderers + 1);
    // What changes how a page looks as a whole has no place in masks and patterns.
    PDFRenderOptions options = options_;
    options.flags = (options.flags & (PDFRenderFlag::HideBlended | PDFRenderFlag::NoSnapping)) | more_flags;
    CPageRenderer renderer(target, service_, matrix, initial, options);
    begin(renderer);
    renderer.RenderNextBlock();
    result_code_ |= renderer.GetResultCode();
}

void CContentPainter::PaintFormAsPicture(GraphicsState& state, IStreamObject& form, const qv_rect& area)
{
    const qv_matrix own = ArrayToMatrix(form.GetArray("Matrix"));
    if (!own.IsInvertible() || !CanEnter(form)) return;
    GraphicsState initial = state;
    initial.matrix = {};
    initial.fill_alpha = initial.stroke_alpha = 1;
    initial.blend_mode = -1;
    initial.soft_mask = nullptr;
    const qv_matrix around = own.GetInverse() * GetMatrix(state) * target_.GetScale();
    const Drawing::BrushPtr picture = MakePictureBrush(
        target_, GetPixels(area, target_.GetScale()).Intersected(target_.GetClipBox()), around,
        [&](Drawing::Target& target, const qv_matrix& matrix) {
            DrawNested(target, matrix, initial, [&](CPageRenderer& renderer) { renderer.StartForm(form); });
        });
    target_.SetTransform({});
    const Drawing::GeometryPtr shape = Drawing::Geometry::CreateRectangle(area);
    const CObjectLayer layer(*this, state, *shape, {});
    picture->SetOpacity(GetFillAlpha(state));
    target_.FillGeometry(*shape, *picture);
}

} // namespace QV::Graphics
