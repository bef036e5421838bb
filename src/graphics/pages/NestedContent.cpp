// Content that is drawn while other content waits for it: a mask, or a pattern's cell.
#include "graphics/pages/PageRenderer.h"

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
    if (&target != &target_) return;
    const std::vector<qv_rect>& missed = renderer.GetMissedAreas();
    missed_areas_.insert(missed_areas_.end(), missed.begin(), missed.end());
}

} // namespace QV::Graphics
