#include "graphics/appearance/AnnotRenderer.h"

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
        Draw(is_colored, {}, nullptr, [&](CPageRenderer& renderer) {
            renderer.StartAnnotation(annotation, page_->GetBoxRect(), page_->GetRotate());
        });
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
        Draw(is_colored, state, &rect, [&](CPageRenderer& renderer) { renderer.StartForm(form.GetStream()); });
    }

private:
    template<class Start>
    void Draw(bool is_colored, const PDF::Content::GraphicsState& state, const qv_rect* text_box, Start start)
    {
        const Drawing::TargetPtr target = CreateRenderTarget(*context_);
        target->SetTransform(matrix_);
        std::optional<Drawing::ClipGuard> area;
        if (area_) area.emplace(*target, *Drawing::Geometry::CreateRectangle(*area_));
        PDFRenderOptions options = MakePDFRenderOptions(*context_, flags_);
        options.skips_background = is_colored;
        CPageRenderer renderer(*target, page_->GetDictionary().GetOwner(), matrix_, state, options);
        if (text_box) renderer.SetTextBox(*text_box);
        start(renderer);
        renderer.RenderNextBlock();
    }

    ISmartPtr<IDrawingContextEx> context_;
    ISmartPtr<PDF::IPageEx> page_;
    qv_matrix matrix_;
    std::optional<qv_rect> area_;
    std::uint32_t flags_ = 0;
};

} // namespace

std::unique_ptr<IPDFAnnotRenderer> CreateAnnotRenderer(IDrawingContextEx& context, PDF::IPageEx& page)
{
    return std::make_unique<CAnnotRenderer>(context, page);
}

} // namespace QV::Graphics
