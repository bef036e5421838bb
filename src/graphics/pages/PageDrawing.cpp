// Pages on drawing contexts.
#include "graphics/pages/PDFRendering.h"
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
    const qv_rect box = GetBoxRect();
    return context.StartRendering(Graphics::CreatePDFRenderer(context, *this, annotation_mask), matrix, &box, flags);
}

} // namespace QV::PDF
