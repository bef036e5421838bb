// Colours that are known beforehand.
#pragma once

#include "platform/graphics/ColorValue.h"

namespace QV {

/// Constants are of this class: as `CColorValue` they would have to be made at each start of the library, whether
/// somebody needs them or not.
struct FixedColor {
    ColorKind kind;
    /// Of kinds with bytes 0 to 255, else 0 to 1.
    float components[4];

    operator CColorValue() const noexcept
    {
        if (kind >= ColorKind::Gray) return {kind, {components[0], components[1], components[2], components[3]}};
        return CColorValue::FromBytes(kind, {std::uint8_t(components[0]), std::uint8_t(components[1]),
                                             std::uint8_t(components[2]), std::uint8_t(components[3])});
    }
};

} // namespace QV
