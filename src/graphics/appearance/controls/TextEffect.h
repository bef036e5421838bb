// What letters carry from their layout to whoever draws them, beside their font.
#pragma once

#include "base/RefObject.h"
#include "platform/graphics/ColorValue.h"

namespace QV::Controls {

class CTextEffect final : public CRefCounter<IRefObject> {
public:
    CTextEffect(const CColorValue& letters_color, double letters_rise) : color(letters_color), rise(letters_rise) {}

    const CColorValue color;
    /// Above the baseline.
    const double rise;
};

} // namespace QV::Controls
