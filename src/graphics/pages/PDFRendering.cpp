/*
 * Renders a page or a form in blocks, so that the caller gets control back between them.
 * StartRendering fixes the matrix, the clip and the flags; RenderNextBlock is then called until it
 * returns false. For a page the first blocks may go into reading its content ahead, and drawing
 * begins once that is done. All drawing goes to a target of the rendering's own, made from the
 * context's.
 */
#include "graphics/pages/PDFRendering.h"

#include "graphics/contexts/BlockBudget.h"
#include "graphics/pages/PageRenderer.h"
#include "platform/Log.h"

namespace QV::Graphics {

PDFRenderOptions MakePDFRenderOptions(const IDrawingContextEx& context, std::uint32_t flags)
{
    const RenderOptions& options = context.GetOptions();
    return {flags, options.resolution, ToDrawingColor(options.outline_color), options.resample_filter == 1};
}

Drawing::TargetPtr CreateRenderTarget(const IDrawingContextEx& context)
{
    const Drawing::TargetPtr target = context.GetTarget().CreateSibling();
    target->GetState().is_text_aliased = context.GetTextAntialiasMode() == 0;
    return target;
}

namespace {

/// Reading takes a fraction of the time of drawing. True while more remains.
bool ReadAhead(const CBlockBudget& block, PDF::IPageEx& page)
{
    constexpr std::uint32_t operators_at_once = 4096;
    // Without a time limit one portion is read per block, eight times as many operators as a block
    // draws.
    if (!block.HasTime()) return page.ReadContentAhead(8 * block.GetOperators());
    // The clock is looked at after each portion that leaves more to read. Content that ends within
    // the time gives false, and drawing can start in the same block.
    while (page.ReadContentAhead(operators_at_once))
        if (block.IsOver()) return true;
    return false;
}

/// A page with annotations, or a form.
struct Subject {
    // When it is null, the form is the subject and must be set.
    ISmartPtr<PDF::IPageEx> page;
    std::uint32_t annotation_mask = 0;
    PDF::IStreamObject* form = nullptr;

    void Begin(CPageRenderer& renderer) const
    {
        if (page)
            renderer.StartPage(*page, annotation_mask);
        else
            renderer.StartContent(*form, form->GetDictionary("Resources"));
    }
};

class CPDFRendering final : public IRenderer {
public:
    // The flags are 0 only until StartRendering brings the real ones.
    CPDFRendering(IDrawingContextEx& context, PDF::IDOMService& service, Subject subject)
        : kept_(service.Keep()),
          context_target_(&context.GetTarget()),
          target_(CreateRenderTarget(context)),
          service_(service),
          block_options_(context.GetOptions()),
          options_(MakePDFRenderOptions(context, 0)),
          subject_(std::move(subject))
    {}

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override
    {
        // Without a matrix the context's transform at this moment counts, not the one at creation.
        const qv_matrix base = matrix ? *matrix : context_target_->GetTransform();
        target_->SetTransform(base);
        // The area is in the units of the transform just set, so the order of these two matters.
        // The clip stays on the target as long as the guard lives.
        if (area) area_.emplace(*target_, *Drawing::Geometry::CreateRectangle(*area));
        options_.flags = flags;
        renderer_.emplace(*target_, service_, base, PDF::Content::GraphicsState(), options_);
    }
    bool RenderNextBlock() override
    {
        // Before StartRendering there is nothing to draw and nothing more to come.
        if (!renderer_) return false;
        const CBlockBudget block(block_options_);
        if (!has_begun_) {
            // True ends this block without drawing; the next one goes on reading, as has_begun_ is
            // still false.
            if (subject_.page && ReadAhead(block, *subject_.page)) return true;
            has_begun_ = true;
            subject_.Begin(*renderer_);
        }
        const bool has_more = block.Draw(*renderer_);
        LogFailures();
        return has_more;
    }
    std::uint32_t GetResultCode() const override { return renderer_ ? renderer_->GetResultCode() : 0; }

private:
    /// Once each.
    void LogFailures()
    {
        static constexpr std::pair<std::uint32_t, const char*> messages[] = {
            {RenderFailure::Image, "PDFRender image draw fail"},
            {RenderFailure::Text, "PDFRender draw text fail"},
            {RenderFailure::TooMuch, "PDFRender page is cut off"},
            {RenderFailure::Content, "PDFRender page can't be read"}};
        // Only bits that weren't logged yet: with Image logged before and Image and Text set now,
        // just Text is written.
        const std::uint32_t news = GetResultCode() & ~logged_failures_;
        for (const auto& [failure, message] : messages)
            if (news & failure) Log::WriteLine(1, message);
        logged_failures_ |= news;
    }

    // Declared first and so destroyed last: the service is kept until the renderer that refers to
    // it is gone.
    std::shared_ptr<PDF::IDOMService> kept_;
    Drawing::TargetPtr context_target_, target_;
    PDF::IDOMService& service_;
    RenderOptions block_options_;
    PDFRenderOptions options_;
    Subject subject_;
    // Stands after target_, on which it clips, so that it is released while the target still
    // exists. The same holds for the renderer below.
    std::optional<Drawing::ClipGuard> area_;
    std::optional<CPageRenderer> renderer_;
    bool has_begun_ = false;
    std::uint32_t logged_failures_ = 0;
};

} // namespace

RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IPageEx& page, std::uint32_t annotation_mask)
{
    return std::make_unique<CPDFRendering>(context, page.GetDictionary().GetOwner(),
                                           Subject{ISmartPtr<PDF::IPageEx>(&page), annotation_mask});
}

// The form is held by a plain pointer and is first used when RenderNextBlock begins, so it must
// live on after this call.
RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IStreamObject& form, PDF::IDOMService& service)
{
    return std::make_unique<CPDFRendering>(context, service, Subject{nullptr, 0, &form});
}

} // namespace QV::Graphics
