// Pages on drawing contexts.
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/annotations/AnnotsEx.h"
#include "platform/Log.h"

namespace QV::PDF {

/// For the log.
static const void* AsHexadecimal(std::uint32_t bits)
{
    return reinterpret_cast<const void*>(std::uintptr_t(bits));
}

bool CPage::Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
                 std::uint32_t annotation_mask)
{
    Log::WriteLine(4, "Draw page ", AsHexadecimal(flags), AsHexadecimal(annotation_mask));
    const ISmartPtr<Content::CContentStream> content = GetContentStream();
    const bool has_annotations = annotation_mask && GetAnnots().GetCount();
    const bool is_blank = content->GetOperators().empty() && !has_annotations;
    if (is_blank && content->IsValid()) return false;
    const qv_rect box = GetBoxRect();
    // Nothing stands for a page that can't be read, so that callers who want to know of failures hear of it.
    return context.StartRendering(is_blank ? nullptr : Graphics::CreatePDFRenderer(context, *this, annotation_mask),
                                  matrix, &box, flags);
}

} // namespace QV::PDF
