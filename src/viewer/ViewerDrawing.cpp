/*
 * Paints the view in short steps: when Draw answers true, more remains and it has to be called
 * again. In the buffered way the pages are finished in back_buffer_, the document's layer goes
 * above a copy of them in layer_buffer_, and the changed part of one of the two is copied to the
 * target. The direct way paints pages and layer on the target itself. Overlays come last in both,
 * once nothing remains, and the box they touched is kept so that the next copy can cover it.
 * DropPainting makes the pages and the layer start anew, while RenderPageImage works apart from
 * these buffers.
 */
#include "base/Numbers.h"
#include "graphics/contexts/WindowContext.h"
#include "platform/Log.h"
#include "viewer/OptionsGuard.h"
#include "viewer/Viewer.h"
#include "viewer/canvas/PagePainter.h"

namespace QV::Viewer {

namespace {

using Graphics::CBitmapContext;
using Graphics::IDrawingContextEx;

qv_rect ToRect(const Drawing::PixelRect& box)
{
    return {double(box.left), double(box.top), double(box.GetWidth()), double(box.GetHeight())};
}

Drawing::PixelRect ToPixels(const qv_rect& rect)
{
    // Rounds outwards, so that pixels touched in part are included: 10.4 to 15.6 becomes 10 to 16.
    return {ClampTo<std::int32_t>(std::floor(rect.x)), ClampTo<std::int32_t>(std::floor(rect.y)),
            ClampTo<std::int32_t>(std::ceil(rect.GetMaxX())), ClampTo<std::int32_t>(std::ceil(rect.GetMaxY()))};
}

/// A document that was loaded anew, or has lost pages, has no layer until its host shows it again. The window may have
/// to be painted before that.
template<class Call>
auto TryLayer(Call call) -> decltype(call())
{
    try {
        return call();
    } catch (const std::exception& error) {
        // The empty result reads as layer number 0 or as nothing left to draw, so the pages still
        // appear.
        Log::WriteLine(2, "Dynamic drawing failed ", error.what());
        return {};
    }
}

} // namespace

bool CViewer::NeedsBackBuffer() const
{
    const IViewerConfigPDF& pdf = config_.GetConfigPDF();
    return config_.GetUseBackBuffer() || (tool_ && tool_->NeedsBackBuffer()) || pdf.GetControllerMode() != 0 ||
           pdf.GetWidgetFlag();
}

void CViewer::DropPainting()
{
    is_outdated_ = true;
    // PaintLayer takes 0 for a layer that lies on other pages, and begins again.
    layer_number_ = 0;
    // A PaintPages that is still running notices the change by this.
    painter_ = nullptr;
    // A rendering that is drawing just now ends by itself.
    if (back_buffer_ && !is_painting_) back_buffer_->ReleaseResources(true, false);
}

bool CViewer::Draw(Graphics::IDrawingContext* target, bool restart, const qv_rect* update)
{
    if (width_ == 0 || height_ == 0) return false;
    const ISmartPtr<CViewer> hold(this);
    // Without a target the view goes into a picture of its own, which GetViewImage reads.
    if (!target && !own_context_) {
        own_context_ = CBitmapContext::Create(width_, height_, {96, 96}, false);
        own_context_->EraseBackground(config_.GetBackgroundColor(), 1, true);
    }
    const ISmartPtr<IDrawingContextEx> context(target ? QueryInterface<IDrawingContextEx>(target) : own_context_.Get());
    if (!context || !context->HasTarget()) return false;

    context->SetOptions(config_.GetRenderOptions());
    context->SetViewSize({double(width_), double(height_)});
    const OpenGuard open(*context);
    bool has_more = false;
    if (!target || NeedsBackBuffer()) {
        // The layer waits until the pages are finished. The copy is made either way, so that
        // progress can be seen.
        has_more = PaintBackBuffer(*context) || PaintLayer();
        CopyBackBuffer(*context, update);
    } else {
        back_buffer_ = nullptr;
        // Here the blocks painted so far stand on the target alone, so a restart has to paint them
        // again. The buffered way doesn't read this parameter.
        if (restart) painter_ = nullptr;
        has_more = PaintPages(*context);
        if (const DocControllerPtr controller = controller_; !has_more && controller) {
            OptionsGuard options(*context);
            // The answer of the layer is not used and has_more stays false, so no further call
            // would finish it.
            options.DrawInOneGo();
            TryLayer([&] { return controller->DrawLayer(*context, true); });
        }
    }
    // Blocks still to come would paint over them.
    if (!has_more) DrawOverlays(*context);
    return has_more;
}

bool CViewer::PaintPages(IDrawingContextEx& context)
{
    struct Painting {
        // The former value comes back, not false, so a nested call leaves the flag of the outer
        // one alone. DropPainting reads it to spare a buffer that is in use.
        explicit Painting(bool& flag) : is_painting(flag), was_painting(std::exchange(flag, true)) {}
        ~Painting() { is_painting = was_painting; }
        bool& is_painting;
        const bool was_painting;
    } const painting(is_painting_);

    // Keeps the painter alive when DropPainting clears the member during the drawing.
    std::shared_ptr<CPagePainter> painter = painter_;
    const bool begins = !painter;
    if (begins) {
        const qv_rect area(0, 0, width_, height_);
        painter_ = painter = std::make_shared<CPagePainter>(canvas_, config_, controller_, area);
    }
    const bool has_more = begins ? painter->Begin(context) : painter->DrawNextBlocks(context);
    // Somebody has changed the view meanwhile: the next call begins anew.
    if (painter_ != painter) return true;
    if (!has_more) painter_ = nullptr;
    return has_more;
}

bool CViewer::PaintBackBuffer(IDrawingContextEx& context)
{
    if (!back_buffer_) {
        back_buffer_ = context.CreateCompatibleContext(width_, height_);
        // A new buffer has no pages yet, whatever the flags said about the one before.
        DropPainting();
    }
    if (!is_outdated_) return false;
    const ISmartPtr<CBitmapContext> back = back_buffer_;
    back->SetOptions(config_.GetRenderOptions());
    // The buffer stays outdated, so the next call goes on with the same painter.
    if (PaintPages(*back)) return true;
    // This becomes part of the kept picture: it is drawn when the pages are done, not with each
    // Draw.
    if (const ToolPtr tool = tool_) tool->DrawBackLayer(*back);
    back->GetBitmap()->SetOpaque(true);
    is_outdated_ = false;
    return false;
}

/// The finished pages with the document's own layer above them. True while more of it remains.
bool CViewer::PaintLayer()
{
    const DocControllerPtr controller = controller_;
    const std::uint64_t number = controller ? TryLayer([&] { return controller->GetLayerNumber(); }) : 0;
    // Without a layer buffer, CopyBackBuffer takes the plain pages.
    if (number == 0 || !back_buffer_) {
        layer_buffer_ = nullptr;
        return false;
    }
    const bool begins = !layer_buffer_ || layer_number_ != number;
    if (!begins && layer_ == Layer::Finished) return false;
    if (!layer_buffer_) layer_buffer_ = back_buffer_->CreateCompatibleContext(width_, height_);
    const ISmartPtr<CBitmapContext> buffer = layer_buffer_;
    if (begins) {
        buffer->SetOptions(config_.GetRenderOptions());
        buffer->SetViewSize({double(width_), double(height_)});
        back_buffer_->DrawContext(*buffer, 0, 0, nullptr);
        // Over the same pages the new layer takes the place of the old one at once: nothing flickers.
        const bool has_same_pages = layer_number_ != 0 && layer_ != Layer::Begun;
        // Layer 6 after a finished 5 is Replaced, and 5 stays visible until 6 is done. After
        // DropPainting the number is 0, so the layer is Begun and shows as it grows. The same goes
        // for a layer that follows one still Begun.
        layer_ = has_same_pages ? Layer::Replaced : Layer::Begun;
        layer_number_ = number;
    }
    const bool has_more = controller->DrawLayer(*buffer, begins);
    if (!has_more) layer_ = Layer::Finished;
    return has_more;
}

/// Only what the target has lost, what is new, and what was covered.
void CViewer::CopyBackBuffer(IDrawingContextEx& context, const qv_rect* update)
{
    // While the pages are outdated, the layer buffer still holds the former ones.
    const bool shows_layer = layer_buffer_ && !is_outdated_;
    const ISmartPtr<CBitmapContext> source = shows_layer ? layer_buffer_ : back_buffer_;
    if (!source) return;
    Drawing::Target& target = context.GetTarget();
    const bool is_other_target = last_target_ != &target;
    const bool is_other_source = last_source_ != source.Get();
    const bool keeps_picture = update && !is_other_target && !is_other_source;
    // Leaves before the boxes below are taken, so the copy of the finished layer still finds them.
    if (keeps_picture && shows_layer && layer_ == Layer::Replaced && update->IsEmpty()) return;
    last_target_ = &target;
    last_source_ = source.Get();
    const Drawing::PixelRect all{0, 0, std::int32_t(width_), std::int32_t(height_)};
    // With nothing lost, new pixels in (0, 0) to (100, 50) and overlays in (90, 40) to (120, 60)
    // give (0, 0) to (120, 60).
    Drawing::PixelRect changed = keeps_picture ? ToPixels(*update) : all;
    changed = changed.United(source->GetTarget().TakeTouchedBox()).United(std::exchange(overlay_box_, {}));
    if (changed.Intersected(all).IsEmpty()) return;
    const Drawing::ClipGuard clip(target, *Drawing::Geometry::CreateRectangle(ToRect(changed.Intersected(all))));
    source->DrawContext(context, 0, 0, nullptr);
}

void CViewer::DrawOverlays(IDrawingContextEx& context)
{
    Drawing::Target& target = context.GetTarget();
    // Taken first, so that the box taken at the end holds the overlays alone.
    const Drawing::PixelRect pages = target.TakeTouchedBox();
    try {
        const Drawing::StateGuard state(target);
        const Drawing::ClipGuard clip(target,
                                      *Drawing::Geometry::CreateRectangle({0, 0, double(width_), double(height_)}));
        // From bottom to top: the highlight, the overlay of the document, the tool.
        DrawHighlight(context, canvas_, config_);
        if (const DocControllerPtr controller = controller_) controller->DrawOverlay(context);
        if (const ToolPtr tool = tool_) tool->Draw(context);
    } catch (const std::exception& error) {
        Log::WriteLine(2, "Dynamic drawing failed ", error.what());
    }
    // Also reached after a failure, since what was drawn before it has to be covered by the next
    // copy.
    overlay_box_ = target.TakeTouchedBox();
    // The window has to show both.
    if (auto* window = QueryInterface<Graphics::CWindowContext>(&context))
        window->AddChange(pages.United(overlay_box_));
}

ISmartPtr<Graphics::IBitmapDataEx> CViewer::GetViewImage()
{
    // Null until Draw has been called without a target.
    return own_context_ ? own_context_->CreateBitmapData(false) : nullptr;
}

ISmartPtr<Graphics::IBitmapDataEx> CViewer::RenderPageImage(std::int32_t page, std::uint32_t width,
                                                            std::uint32_t height)
{
    const ISmartPtr<CViewer> hold(this);
    const ISmartPtr<IDocumentProvider> document = document_;
    const DocControllerPtr controller = controller_;
    if (!document || !controller) return nullptr;
    // A page or size out of range is an error of the caller, while a missing document just gives
    // no image.
    if (page < 0 || std::uint32_t(page) >= document->GetPageCount()) ThrowError(Error::OutOfRange);
    if (width == 0 || height == 0) ThrowError(Error::InvalidParam);

    const std::uint32_t index = std::uint32_t(page);
    const std::uint32_t rotation = canvas_.GetRotation();
    qv_size size = document->GetPageSize(index);
    if (rotation % 180 != 0) std::swap(size.width, size.height);
    // Written this way round, the test also stops sizes that are not a number.
    if (!(size.width > 0 && size.height > 0)) return nullptr;
    constexpr std::uint32_t largest = Drawing::Bitmap::LargestSide;
    // The smaller scale keeps the proportions: a page of 600 by 800, wanted as 300 by 300, gets
    // min(0.5, 0.375) and becomes 225 by 300.
    const double scale = std::min(std::min(width, largest) / size.width, std::min(height, largest) / size.height);
    // A very narrow page still gets a side of one pixel.
    const auto round = [&](double side) { return std::max(ClampTo<std::uint32_t>(side * scale + 0.5), 1u); };
    const auto context = CBitmapContext::Create(round(size.width), round(size.height), {96, 96}, false);

    const double units = document->GetUnitsPerInch();
    // The two matrices differ in scale and rotation alone, so the inverse of the first times the
    // second hands just that difference to the controller.
    const qv_matrix page_matrix = document->GetPageMatrix(index, 1, 0, 0, 0, units);
    const qv_matrix image_matrix = document->GetPageMatrix(index, scale, std::int32_t(rotation), 0, 0, units);
    const OpenGuard open(*context);
    context->EraseBackground(config_.GetPageColor(), 1, true);
    controller->DrawPageImage(*context, page, page_matrix.GetInverse() * image_matrix, true);
    return context->CreateBitmapData(false);
}

} // namespace QV::Viewer
