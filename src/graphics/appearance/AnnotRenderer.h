// Draws the looks of a page's annotations one by one, for viewers that show some of them live above the page.
#pragma once

#include "base/Matrix.h"

#include <cstdint>
#include <memory>

namespace QV::PDF {
class IDictionary;
class IPageEx;
class IXOFormEx;
} // namespace QV::PDF

namespace QV::Graphics {

class IDrawingContextEx;

/// Made for a drawing context. Nothing stays on its target between two calls.
class IPDFAnnotRenderer {
public:
    virtual ~IPDFAnnotRenderer() = default;
    /// Needed first. The matrix leads from the page's user space to the view; nothing shows outside `area`, which
    /// counts before the matrix. `flags`: see `PDFRenderFlag`.
    virtual void BeginPage(const qv_matrix& matrix, const qv_rect* area, std::uint32_t flags) = 0;
    /// With `is_colored` its own background is left out, since the viewer has filled the field already.
    virtual void DrawAnnotation(PDF::IDictionary& annotation, bool is_colored) = 0;
    /// The same, as much at once as the context's options say; true while more remains for the next call to draw.
    virtual bool StartAnnotation(PDF::IDictionary& annotation, bool is_colored) = 0;
    virtual bool ContinueAnnotation() = 0;
    /// Fits a form into a rectangle of the page, turned by an angle in degrees.
    virtual void DrawForm(PDF::IXOFormEx& form, const qv_rect& rect, bool is_colored, double angle) = 0;
};

/// The page stays in use until the renderer is gone.
std::unique_ptr<IPDFAnnotRenderer> CreateAnnotRenderer(IDrawingContextEx& context, PDF::IPageEx& page);

} // namespace QV::Graphics
