#include "composed/sheets/LayoutRenderer.h"

#include "composed/sheets/DecoElement.h"
#include "graphics/pages/ContentPainter.h"
#include "graphics/pages/PDFRendering.h"
#include "platform/Log.h"

namespace QV::Layout {

CLayoutRenderer::CLayoutRenderer(Graphics::IDrawingContextEx& context, CPage& sheet, std::uint32_t annotation_mask)
    : sheet_(&sheet),
      document_(&sheet.GetLayout()),
      sheet_index_(document_->GetPageIndex(&sheet)),
      annotation_mask_(annotation_mask),
      context_target_(&context.GetTarget()),
      target_(Graphics::CreateRenderTarget(context)),
      options_(context.GetOptions()),
      draws_all_(options_.block_exponent == 0 && options_.block_milliseconds == 0)
{
    // What lies on the sheet is drawn in one go.
    options_.block_exponent = 0;
    options_.block_milliseconds = 0;
}

void CLayoutRenderer::StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags)
{
    target_->SetTransform((matrix ? *matrix : qv_matrix()) * context_target_->GetTransform());
    if (area) area_.emplace(*target_, *Drawing::Geometry::CreateRectangle(*area));
    flags_ = flags;
}

bool CLayoutRenderer::RenderNextBlock()
{
    if (next_ == 0) DrawDecoration(sheet_->GetDecoBack(), {.sheet = sheet_index_}, {});
    while (next_ < sheet_->GetPlaceholderCount()) {
        DrawPlaceholder(next_++);
        if (!draws_all_ && next_ < sheet_->GetPlaceholderCount()) return true;
    }
    DrawDecoration(sheet_->GetDecoOver(), {.sheet = sheet_index_}, {});
    return false;
}

/// The rest of the sheet is wanted all the same, unless the caller wants everything or nothing.
template<class Draw>
void CLayoutRenderer::Try(const char* what, std::uint32_t index, Draw draw)
{
    try {
        draw();
    } catch (const CException& error) {
        if (error.GetCode() == Error::BreakProcessing) throw;
        Log::WriteLine(1, " Draw ", what, " ", index, " fail");
        result_ |= Graphics::RenderFailure::Content;
    }
}

void CLayoutRenderer::DrawPlaceholder(std::uint32_t index)
{
    const ISmartPtr<CPlaceholder> placeholder = sheet_->GetPlace(index);
    const std::uint32_t page = placeholder->GetPageIndex();
    if (page == NoPage) return;
    const SDecoPlace place{sheet_index_, index, sheet_->GetPlaceholderCount(), page};
    const qv_point corner = placeholder->GetRect().GetOrigin();
    DrawDecoration(placeholder->GetDecoBack(), place, corner);
    Try("PH", index, [&] { DrawSourcePage(*placeholder, page); });
    DrawDecoration(placeholder->GetDecoOver(), place, corner);
}

void CLayoutRenderer::DrawSourcePage(const CPlaceholder& placeholder, std::uint32_t page)
{
    const ISmartPtr<Viewer::IDocumentProvider> source = placeholder.GetShownViewable();
    const qv_rect rect = placeholder.GetRect();
    const qv_matrix matrix = source->GetPageMatrix(page, 1, 0, 0, 0, source->GetUnitsPerInch()) *
                             placeholder.GetMatrix() * qv_matrix::Translation(rect.x, rect.y) * target_->GetTransform();
    const Drawing::ClipGuard clip(*target_, *Drawing::Geometry::CreateRectangle(rect));
    // Some sources draw under the matrix alone, others under the transform, too.
    const auto context = MakeRef<Graphics::IDrawingContextEx>(target_->CreateSibling());
    context->GetTarget().SetTransform({});
    context->SetOptions(options_);
    bool goes_on = source->DrawPageEx(page, *context, matrix, flags_, annotation_mask_);
    while (goes_on) goes_on = context->ContinueRendering(false);
}

void CLayoutRenderer::DrawDecoration(const DecoPtr& decoration, const SDecoPlace& place, const qv_point& corner)
{
    if (!decoration) return;
    Try("decoration", place.sheet, [&] {
        document_->PrepareDecoration(*decoration, place);
        const ISmartPtr<Content::CRichContent> content = GetDecoContent(*decoration);
        const auto context = MakeRef<Graphics::IDrawingContextEx>(target_->CreateSibling());
        context->GetTarget().SetTransform(target_->GetTransform());
        context->SetOptions(options_);
        const qv_matrix matrix = content->GetBaseMatrix() * qv_matrix::Translation(corner.x, corner.y);
        const Graphics::RendererPtr renderer = Graphics::CreateRichContentRenderer(*context, *content);
        // Without a clip: lines may lie on the edge of what they bound.
        renderer->StartRendering(&matrix, nullptr, 0);
        while (renderer->RenderNextBlock()) {
        }
        result_ |= renderer->GetResultCode();
    });
}

} // namespace QV::Layout
