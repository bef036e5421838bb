// Brushes that show pictures or other markup in tiles.
#pragma once

#include "xps/pages/ContentRenderer.h"

namespace QV::XPS {

/// Whole pixels for a clip along the axes. Elements often have several ones about the same place, and each smooth edge
/// would make what lies there paler, up to nothing where letters are pictures.
qv_rect GetClipBox(const Drawing::Target& target, const qv_rect& rect);

/// One brush that is to be used on a target. `matrix` leads from the element to the target's units, `scope` is the one
/// of the element.
class CTilePainter {
public:
    CTilePainter(SPageDrawing& page, const CResourceStack& scope, const SBrush& brush, const qv_matrix& matrix)
        : page_(page),
          scope_(scope),
          brush_(brush),
          matrix_(brush.matrix * matrix)
    {}

    /// Fills a shape that is given in the element's units.
    void Fill(Drawing::Target& target, const Drawing::Geometry& area, double opacity);
    /// In the target's units, for the pixels that these bounds in the element's units may touch. Null for nothing.
    Drawing::BrushPtr MakeBrush(Drawing::Target& target, const qv_rect& bounds);

private:
    /// One tile is all that the area can show.
    bool IsSingle(const Drawing::Geometry& area) const;
    void FillOnce(Drawing::Target& target, const Drawing::Geometry& area, double opacity);
    Drawing::BrushPtr MakeRepeated(Drawing::Target& target);
    /// The content of one tile. `matrix` leads from the brush, where the viewport lies, to the target's units.
    void DrawTile(Drawing::Target& target, const qv_matrix& matrix, double opacity);
    /// `strip`: the rectangle that it fills, in the element's units. Others may go on beside it.
    void DrawPicture(Drawing::Target& target, const qv_matrix& matrix, double opacity, const qv_rect* strip = nullptr);
    void DrawVisual(Drawing::Target& target, const qv_matrix& matrix, double opacity);
    bool TakePixels(double count);

    SPageDrawing& page_;
    const CResourceStack& scope_;
    const SBrush& brush_;
    /// From the brush to the units of the target that it is used on.
    qv_matrix matrix_;
};

} // namespace QV::XPS
