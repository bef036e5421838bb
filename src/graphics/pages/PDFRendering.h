// PDF pages and forms as renderings of a drawing context.
#pragma once

#include "graphics/contexts/DrawingContext.h"
#include "pdf/content/Page.h"

namespace QV::Graphics {

/// The page's content and the annotations of the kinds in the mask. The page stays in use until the rendering is gone.
RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IPageEx& page,
                              std::uint32_t annotation_mask = PDF::IPage::AllAnnotations);
/// The content of a form, in the form's own units.
RendererPtr CreatePDFRenderer(IDrawingContextEx& context, PDF::IStreamObject& form, PDF::IDOMService& service);

} // namespace QV::Graphics
