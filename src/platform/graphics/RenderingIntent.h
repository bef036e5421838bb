// What to keep of colours that a device can't show.
#pragma once

#include <cstdint>

namespace QV::Encoders {

/// As PDF numbers them.
enum class RenderingIntent : std::uint8_t {
    Perceptual = 1,
    RelativeColorimetric = 2,
    Saturation = 3,
    AbsoluteColorimetric = 4
};

} // namespace QV::Encoders
