// PDF pages and forms as renderings of a drawing context.
#pragma once

#include "graphics/PDFRenderOptions.h"
#include "graphics/contexts/DrawingContext.h"
#include "pdf/content/Page.h"

namespace QV::Graphics {

/// What a context asks of those who paint content.
PDFRenderOptions MakePDFRenderOptions(const IDrawingContextEx& context, std::uint32_t flags);
/// The target of a rendering, beside that of the context.
Drawing::TargetPtr CreateRenderTarget(const IDrawingContextEx& context);

/// The page's content and the annotations of the kinds in the mask. The page stays in use until the rendering is gone.
RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IPageEx& page,
                              std::uint32_t annotation_mask = PDF::IPage::AllAnnotations);
/// The content of a form, in the form's own units.
RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IStreamObject& form, PDF::IDOMService& service);

} // namespace QV::Graphics
