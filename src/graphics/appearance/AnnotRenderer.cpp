#include "graphics/appearance/AnnotRenderer.h"

#include "graphics/contexts/BlockBudget.h"
#include "graphics/pages/PDFRendering.h"
#include "graphics/pages/PageRenderer.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::Graphics {

namespace {

/// Draws on a new target each time: between two calls the context is the caller's.
class CAnnotRenderer final : public IPDFAnnotRenderer {
public:
    CAnnotRenderer(IDrawingContextEx& context, PDF::IPageEx& page) : context_(&context), page_(&page) {}

    void BeginPage(const qv_matrix& matrix, const qv_rect* area, std::uint32_t flags) override
    {
        matrix_ = matrix * context_->GetTarget().GetTransform();
        area_ = area ? std::optional(*area) : std::nullopt;
        flags_ = flags;
    }
    void DrawAnnotation(PDF::IDictionary& annotation, bool is_colored) override
    {
        Rendering rendering(*this, is_colored);
        rendering.StartAnnotation(annotation, *page_);
        rendering.renderer->RenderNextBlock();
    }
    bool StartAnnotation(PDF::IDictionary& annotation, bool is_colored) override
    {
        rendering_ = std::make_unique<Rendering>(*this, is_colored);
        rendering_->StartAnnotation(annotation, *page_);
        return ContinueAnnotation();
    }
    bool ContinueAnnotation() override
    {
        if (rendering_ && CBlockBudget(context_->GetOptions()).Draw(*rendering_->renderer)) return true;
        rendering_ = nullptr;
        return false;
    }
    void DrawForm(PDF::IXOFormEx& form, const qv_rect& rect, bool is_colored, double angle) override
    {
        qv_rect box = form.GetBBox();
        if (box.IsEmpty() || rect.IsEmpty()) return;
        const qv_matrix turn = qv_matrix::Rotation(angle);
        box.Transform(form.GetMatrix() * turn);
        if (box.IsEmpty()) return;
        PDF::Content::GraphicsState state;
        state.matrix = turn * qv_matrix::Translation(-box.x, -box.y) *
                       qv_matrix::Scaling(rect.width / box.width, rect.height / box.height) *
                       qv_matrix::Translation(rect.x, rect.y);
        Rendering rendering(*this, is_colored, state);
        rendering.renderer->SetTextBox(rect);
        rendering.renderer->StartForm(form.GetStream());
        rendering.renderer->RenderNextBlock();
    }

private:
    /// What is being drawn, on a target of its own.
    struct Rendering {
        Rendering(const CAnnotRenderer& owner, bool is_colored, const PDF::Content::GraphicsState& state = {})
            : target(CreateRenderTarget(*owner.context_))
        {
            target->SetTransform(owner.matrix_);
            if (owner.area_) area.emplace(*target, *Drawing::Geometry::CreateRectangle(*owner.area_));
            PDFRenderOptions options = MakePDFRenderOptions(*owner.context_, owner.flags_);
            options.skips_background = is_colored;
            renderer.emplace(*target, owner.page_->GetDictionary().GetOwner(), owner.matrix_, state, options);
        }
        void StartAnnotation(PDF::IDictionary& annotation, PDF::IPageEx& page)
        {
            renderer->StartAnnotation(annotation, page.GetBoxRect(), page.GetRotate());
        }
        Drawing::TargetPtr target;
        std::optional<Drawing::ClipGuard> area;
        std::optional<CPageRenderer> renderer;
    };

    ISmartPtr<IDrawingContextEx> context_;
    ISmartPtr<PDF::IPageEx> page_;
    qv_matrix matrix_;
    std::optional<qv_rect> area_;
    std::uint32_t flags_ = 0;
    std::unique_ptr<Rendering> rendering_;
};

} // namespace

std::unique_ptr<IPDFAnnotRenderer> CreateAnnotRenderer(IDrawingContextEx& context, PDF::IPageEx& page)
{
    return std::make_unique<CAnnotRenderer>(context, page);
}

} // namespace QV::Graphics
