// Editable content as a rendering of a drawing context.
#include "graphics/appearance/objects/ObjectRenderer.h"
#include "graphics/contexts/BlockBudget.h"
#include "graphics/pages/PDFRendering.h"

namespace QV::Graphics {

namespace {

class CRichContentRendering final : public IRenderer {
public:
    CRichContentRendering(IDrawingContextEx& context, const ISmartPtr<Content::CRichContent>& content)
        : context_target_(&context.GetTarget()),
          target_(CreateRenderTarget(context)),
          block_options_(context.GetOptions()),
          options_(MakePDFRenderOptions(context, 0)),
          content_(content)
    {}

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override
    {
        const qv_matrix base = (matrix ? *matrix : qv_matrix()) * context_target_->GetTransform();
        target_->SetTransform(base);
        if (area) area_.emplace(*target_, *Drawing::Geometry::CreateRectangle(*area));
        options_.flags = flags;
        renderer_.emplace(*target_, content_, base, options_);
    }
    bool RenderNextBlock() override
    {
        if (!renderer_) return false;
        const CBlockBudget block(block_options_);
        if (!std::exchange(has_begun_, true)) renderer_->StartPage();
        return block.Draw(*renderer_);
    }
    std::uint32_t GetResultCode() const override { return renderer_ ? renderer_->GetResultCode() : 0; }

private:
    Drawing::TargetPtr context_target_, target_;
    RenderOptions block_options_;
    PDFRenderOptions options_;
    ISmartPtr<Content::CRichContent> content_;
    std::optional<Drawing::ClipGuard> area_;
    std::optional<CObjectRenderer> renderer_;
    bool has_begun_ = false;
};

} // namespace

RendererPtr CreateRichContentRenderer(IDrawingContextEx& context, Content::IRichContentEx& content)
{
    return std::make_unique<CRichContentRendering>(
        context, ISmartPtr<Content::CRichContent>(QueryInterface<Content::CRichContent>(&content)));
}

} // namespace QV::Graphics
