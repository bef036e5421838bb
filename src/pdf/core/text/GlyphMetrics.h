// How far each code of a PDF font moves the text position.
#pragma once

#include "base/Geometry.h"

#include <cstdint>

namespace QV::PDF {

/// In text space, for a font size of 1. Codes are those of `IFontEncoding`. Belongs to its font object.
class IGlyphMetrics {
public:
    virtual ~IGlyphMetrics() = default;

    virtual bool IsVertical() const = 0;
    /// The advance: to the right, or for vertical writing up, hence usually negative.
    virtual double GetWidth(std::uint32_t code) const = 0;
    /// Of the widths above 0.
    virtual double GetAverageWidth() const = 0;
    /// For vertical writing: from the horizontal origin of a glyph to its vertical one.
    virtual qv_point GetVerticalMetrics(std::uint32_t code) const = 0;
    /// The part of a line below the baseline, by the height of the line; 0 or negative.
    virtual double GetDescentRatio() const = 0;
};

} // namespace QV::PDF
