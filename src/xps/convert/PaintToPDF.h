// Brushes and pens of markup as paints of page content.
#pragma once

#include "pdf/content/drawing/PDFGraphics.h"
#include "xps/convert/PageResourceCache.h"
#include "xps/markup/Brushes.h"
#include "xps/markup/Pens.h"

namespace QV::XPS {

/// `scope` is the one of the elements that are painted. Their units are those of the surface where it stands.
class CPaintToPDF {
public:
    CPaintToPDF(PDF::CPageResourceCache& shared, const CResourceStack& scope) : shared_(shared), scope_(scope) {}

    /// Makes the brush the colour for fills or strokes within `bounds`. Answers how opaque it is; 0 when nothing of it
    /// would show, and then nothing was set.
    double SetBrush(PDF::Content::CPDFGraphics& graphics, const SBrush& brush, bool stroking, const qv_rect& bounds);
    static void SetPen(PDF::Content::CPDFGraphics& graphics, const SPen& pen);

    void Fill(PDF::Content::CPDFGraphics& graphics, const SBrush& brush, const Drawing::Geometry& area, double opacity,
              bool is_masked = false);
    /// A soft mask for the space that `matrix` leads to from the brush's element.
    PDF::IDictionary& MakeMask(const SBrush& brush, const qv_rect& bounds, const qv_matrix& matrix);

private:
    /// Null for a gradient without length.
    PDF::IObject* MakeGradient(const SBrush& brush, const qv_matrix& to_surface, const qv_rect& bounds);
    PDF::IObject* MakeTiles(const SBrush& brush, const qv_matrix& to_surface);
    /// The content of one tile, where the viewport lies.
    bool DrawTile(PDF::Content::CPDFGraphics& graphics, const SBrush& brush, double opacity, bool is_masked = false);
    PDF::IStreamObject* GetVisual(const SBrush& brush);

    PDF::CPageResourceCache& shared_;
    const CResourceStack& scope_;
};

/// Adds a path, and paints it or clips with it.
void WriteGeometry(PDF::Content::CPDFGraphics& graphics, const Drawing::Geometry& geometry, Graphics::PathEnd end,
                   const qv_matrix& matrix = {});

} // namespace QV::XPS
