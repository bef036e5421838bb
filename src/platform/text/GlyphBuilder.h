// The receiver of glyph outlines.
#pragma once

#include "base/RefObject.h"

namespace QV {

/// Takes a glyph's outline piece by piece. Font programs draw in em units with the y axis up.
///
/// A contour is closed by `ClosePath`, by the next `MoveTo` and by `EndGlyph`: most font formats know open contours
/// only and mean closed ones. A glyph without an outline may come as `BeginGlyph` and `EndGlyph` alone, or not at all.
class IGlyphBuilder : public IRefObject {
public:
    virtual void BeginGlyph(std::uint16_t glyph) = 0;
    virtual void MoveTo(double x, double y) = 0;
    virtual void LineTo(double x, double y) = 0;
    virtual void QuadTo(double control_x, double control_y, double x, double y) = 0;
    virtual void CubicTo(double x1, double y1, double x2, double y2, double x, double y) = 0;
    virtual void ClosePath() = 0;
    virtual void EndGlyph() = 0;

protected:
    ~IGlyphBuilder() = default;
};

} // namespace QV
