#include "graphics/pages/PDFRendering.h"

#include "graphics/pages/PageRenderer.h"

#include <chrono>
#include <optional>

namespace QV::Graphics {

namespace {

/// How much one block may draw.
class BlockBudget {
public:
    explicit BlockBudget(const RenderOptions& options)
        : operators_(options.block_exponent == 0 ? UINT64_MAX
                                                 : std::uint64_t(1) << std::clamp(options.block_exponent, 12, 18)),
          time_(options.block_milliseconds)
    {}

    /// `draw` (operators) answers whether anything is left; so does this.
    template<class Draw>
    bool Run(Draw&& draw) const
    {
        if (operators_ == UINT64_MAX && time_.count() == 0) return draw(0);
        const auto start = std::chrono::steady_clock::now();
        for (std::uint64_t done = 0; done < operators_; done += Portion) {
            if (!draw(Portion)) return false;
            if (time_.count() && std::chrono::steady_clock::now() - start >= time_) break;
        }
        return true;
    }

private:
    /// Operators between two looks at the clock.
    static constexpr std::uint32_t Portion = 256;

    std::uint64_t operators_;
    std::chrono::milliseconds time_;
};

class CPDFRendering final : public IRenderer {
public:
    using Begin = std::function<void(CPageRenderer&)>;

    CPDFRendering(IDrawingContextEx& context, PDF::IDOMService& service, Begin begin)
        : kept_(service.Keep()),
          context_target_(&context.GetTarget()),
          target_(context_target_->CreateSibling()),
          service_(service),
          budget_(context.GetOptions()),
          options_{0, context.GetOptions().resolution, ToDrawingColor(context.GetOptions().outline_color),
                   context.GetOptions().resample_filter == 1},
          begin_(std::move(begin))
    {
        target_->GetState().is_text_aliased = context.GetTextAntialiasMode() == 0;
    }

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override
    {
        const qv_matrix base = matrix ? *matrix : context_target_->GetTransform();
        target_->SetTransform(base);
        if (area) area_.emplace(*target_, *Drawing::Geometry::CreateRectangle(*area));
        options_.flags = flags;
        renderer_.emplace(*target_, service_, base, PDF::Content::GraphicsState(), options_);
        begin_(*renderer_);
    }
    bool RenderNextBlock() override
    {
        return renderer_ && budget_.Run([&](std::uint32_t operators) { return renderer_->RenderNextBlock(operators); });
    }
    std::uint32_t GetResultCode() const override { return renderer_ ? renderer_->GetResultCode() : 0; }

private:
    std::shared_ptr<PDF::IDOMService> kept_;
    Drawing::TargetPtr context_target_, target_;
    PDF::IDOMService& service_;
    BlockBudget budget_;
    PDFRenderOptions options_;
    Begin begin_;
    std::optional<Drawing::ClipGuard> area_;
    std::optional<CPageRenderer> renderer_;
};

} // namespace

RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IPageEx& page, std::uint32_t annotation_mask)
{
    return std::make_unique<CPDFRendering>(
        context, page.GetDictionary().GetOwner(),
        [kept = ISmartPtr<PDF::IPageEx>(&page), annotation_mask](CPageRenderer& renderer) {
            renderer.StartPage(*kept, annotation_mask);
        });
}

RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IStreamObject& form, PDF::IDOMService& service)
{
    return std::make_unique<CPDFRendering>(context, service, [&form](CPageRenderer& renderer) {
        renderer.StartContent(form, form.GetDictionary("Resources"));
    });
}

} // namespace QV::Graphics
