// Converting between RGB and CMYK.
#pragma once

#include "base/RefObject.h"

namespace QV {

/// One direction of conversion. Intents: 1 perceptual, 2 relative colorimetric, 3 saturation, 4 absolute colorimetric.
class IRGBHelper : public IRefObject {
public:
    /// One colour, 0 to 1 each way.
    virtual void Transform(const float* source, float* target, std::int32_t intent) = 0;
    /// Pixels of 8 bits a channel, 3 bytes for RGB and 4 for CMYK.
    virtual void TransformRow(const std::uint8_t* source, std::uint8_t* target, std::uint32_t count,
                              std::int32_t intent) = 0;
};

} // namespace QV
