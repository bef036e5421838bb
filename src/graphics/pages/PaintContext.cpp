#include "graphics/pages/PaintContext.h"

#include "graphics/pages/PageRenderer.h"

namespace QV::Graphics {

using namespace PDF;
using PDF::Content::CContentWalker;

thread_local std::uint32_t CPaintContext::waiting_painters_ = 0;

CPaintContext::CPaintContext(Drawing::Target& target, IDOMService& service, const qv_matrix& matrix,
                             const PDFRenderOptions& options)
    : target_(target),
      service_(service),
      options_(options),
      matrix_(matrix)
{
    SLayerUse& use = options_.layer_use;
    if (use.event != SLayerUse::Event::None) return;
    // The preview of a print shows what the paper will.
    const bool is_for_paper = options_.flags & (PDFRenderFlag::Printing | PDFRenderFlag::PrintableOnly);
    use.event = is_for_paper ? SLayerUse::Event::Print : SLayerUse::Event::View;
    use.zoom = matrix.GetMaxScale() * 72 / (options.resolution > 0 ? options.resolution : 96);
}

bool CPaintContext::CanGoDeeper()
{
    if (waiting_painters_ < Limits::NestedRenderers) return true;
    result_code_ |= RenderFailure::TooMuch;
    return false;
}

bool CPaintContext::CanEnter(const IDictionary& content)
{
    if (!CanGoDeeper()) return false;
    if (!CContentWalker::IsEntered(content)) return true;
    result_code_ |= RenderFailure::TooMuch;
    return false;
}

void CPaintContext::DrawInside(Drawing::Target& target, const std::function<void()>& draw)
{
    // Tiles that go right onto the page cost no more than their operators.
    if (&target != &target_) {
        const Drawing::PixelRect area = target.GetClipBox();
        const std::uint64_t pixels = std::uint64_t(area.GetWidth()) * std::uint64_t(area.GetHeight());
        // Real pages have few inside each other, and there each level multiplies the work.
        if (!CContentWalker::TakeRunningSteps((pixels << 2 * waiting_painters_) / Limits::PixelsOfStep)) return;
    }
    const CDepthGuard guard(waiting_painters_, Limits::NestedRenderers + 1);
    draw();
}

PDFRenderOptions CPaintContext::GetInnerOptions(std::uint32_t more_flags) const
{
    // What changes how a page looks as a whole has no place in masks and patterns.
    PDFRenderOptions options = options_;
    options.flags = (options.flags & (PDFRenderFlag::HideBlended | PDFRenderFlag::NoSnapping)) | more_flags;
    options.skips_background = false;
    return options;
}

void CPaintContext::TakeResult(const CPaintContext& inner)
{
    result_code_ |= inner.result_code_;
    if (&inner.target_ != &target_) return;
    missed_areas_.insert(missed_areas_.end(), inner.missed_areas_.begin(), inner.missed_areas_.end());
}

void CPaintContext::CoverMissedAreas(const DrawContent& draw)
{
    if (missed_areas_.empty()) return;
    Drawing::GeometryBuilder covered;
    for (const qv_rect& area : missed_areas_) covered.AddRectangle(area);
    const Drawing::GeometryPtr shape = covered.Finish();
    const qv_matrix scale = target_.GetScale();
    const Drawing::PixelRect pixels = GetPixels(shape->GetBounds(), scale).Intersected(target_.GetClipBox());
    const Drawing::BrushPtr picture =
        MakePictureBrush(target_, pixels, matrix_ * scale, [&](Drawing::Target& bitmap, const qv_matrix& matrix) {
            bitmap.Clear({1, 1, 1, 1});
            draw(bitmap, matrix);
        });
    target_.SetTransform({});
    target_.FillGeometry(*shape, *picture);
    missed_areas_.clear();
}

void CPaintContext::DrawNested(Drawing::Target& target, const qv_matrix& matrix, const GraphicsState& initial,
                               const std::function<void(CPageRenderer&)>& begin, std::uint32_t more_flags)
{
    DrawInside(target, [&] {
        CContentPainter painter(target, service_, matrix, GetInnerOptions(more_flags));
        CPageRenderer renderer(painter, initial);
        begin(renderer);
        renderer.RenderNextBlock();
        painter.AddFailure(renderer.GetResultCode());
        TakeResult(painter);
    });
}

} // namespace QV::Graphics
