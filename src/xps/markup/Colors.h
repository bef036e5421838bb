// Colours as markup writes them.
#pragma once

#include "platform/graphics/ColorValue.h"
#include "xps/markup/Dictionaries.h"

#include <optional>

namespace QV::XPS {

struct SColor {
    /// Straight sRGB in kind RGB, or the components of the profile.
    CColorValue value;
    float alpha = 1;
    /// Null for colours of the screen.
    ISmartPtr<CColorTransformer> profile;

    /// Kind RGB; black when the profile can't say.
    CColorValue ToRGB() const;
};

/// "#AARRGGBB", "sc#a,r,g,b" or "ContextColor profile a,c1,…"; nothing for all else. `place` is the element that has
/// the text. Code 0x4005 for "#" with characters that are no digits.
std::optional<SColor> ParseColor(CResources& resources, SMarkup place, std::u16string_view text);

} // namespace QV::XPS
