// Pages as renderings of a drawing context, and as pictures.
#include "base/Numbers.h"
#include "codecs/images/ImageFiles.h"
#include "graphics/Limits.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/contexts/BlockBudget.h"
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/text/TextOptions.h"
#include "platform/graphics/Region.h"
#include "xps/pages/ContentRenderer.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

namespace {

class CXPSRendering final : public Graphics::IRenderer {
public:
    CXPSRendering(Graphics::IDrawingContextEx& context, CPage& page)
        : page_(&page),
          markup_(page.GetXmlPart()),
          context_target_(&context.GetTarget()),
          target_(Graphics::CreateRenderTarget(context)),
          block_options_(context.GetOptions()),
          drawing_(page.GetResources(), Graphics::MakePDFRenderOptions(context, 0))
    {}

    void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) override
    {
        const qv_matrix base = matrix ? *matrix : context_target_->GetTransform();
        target_->SetTransform(base);
        if (area) area_.emplace(*target_, *Drawing::Geometry::CreateRectangle(*area));
        drawing_.options.flags = flags;
        if (flags & (Graphics::PDFRenderFlag::SkipFillsBehindText | Graphics::PDFRenderFlag::OutlineSkippedFills))
            FindText(base);
        document_ = markup_->GetXmlDocument();
        const SMarkup root{document_->GetRoot(), page_->GetFolder()};
        renderer_.emplace(drawing_, *target_, CResourceStack(page_->GetResources()), root, false, base);
    }
    bool RenderNextBlock() override
    {
        // The resources died with the package, if it was closed since the last block.
        page_->GetOwnDocument();
        return renderer_ && Graphics::CBlockBudget(block_options_).Draw(*renderer_);
    }
    std::uint32_t GetResultCode() const override { return 0; }

private:
    void FindText(const qv_matrix& matrix)
    {
        const ISmartPtr<CTextRegion> text = page_->GetTextRegion(PDF::Content::TextOption::VisibleOnly);
        for (qv_quad quad : Graphics::MergeQuads({.flip = true, .gap = 0.8}, text->GetQuads()))
            drawing_.text_boxes.push_back(quad.Transform(matrix).GetBounds());
    }

    ISmartPtr<CPage> page_;
    /// Between two blocks the page may be unloaded, or get other markup.
    ISmartPtr<OPC::XmlPart> markup_;
    XML::DocumentPtr document_;
    Drawing::TargetPtr context_target_, target_;
    Graphics::RenderOptions block_options_;
    SPageDrawing drawing_;
    std::optional<Drawing::ClipGuard> area_;
    std::optional<CContentRenderer> renderer_;
};

} // namespace

Graphics::RendererPtr CPage::CreateRendering(Graphics::IDrawingContextEx& context)
{
    if (Graphics::RendererPtr objects = CreateObjectsRendering(context)) return objects;
    return std::make_unique<CXPSRendering>(context, *this);
}

bool CPage::Draw(Graphics::IDrawingContextEx& context, const qv_matrix& matrix, std::uint32_t flags)
{
    const qv_rect area = GetArea();
    return context.StartRendering(CreateRendering(context), &matrix, &area, flags);
}

ISmartPtr<Graphics::IBitmapDataEx> CPage::CreateBitmap(const CColorValue& background, const qv_matrix* matrix,
                                                       std::uint32_t flags)
{
    const qv_matrix place = matrix ? *matrix : qv_matrix();
    qv_rect bounds = GetArea();
    bounds.Transform(place);
    const double width = std::floor(bounds.width + 0.5), height = std::floor(bounds.height + 0.5);
    if (!(width >= 1 && height >= 1 && width * height <= Graphics::Limits::PagePixels)) ThrowError(Error::InvalidParam);
    const ISmartPtr<Drawing::Bitmap> drawn = Drawing::Bitmap::Create({std::int32_t(width), std::int32_t(height)});
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(drawn);
    const CColorValue color = Graphics::GetPageBackground(background);
    const float alpha = color.GetFloats()[3];
    target->Clear({color.GetFloats()[0], color.GetFloats()[1], color.GetFloats()[2], alpha});
    const auto context = MakeRef<Graphics::IDrawingContextEx>(target);
    Draw(*context, place, flags);
    return Graphics::CreateBitmapFromPBGRA(*drawn, alpha >= 1, false);
}

} // namespace QV::XPS
