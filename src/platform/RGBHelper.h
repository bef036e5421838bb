// Converting between RGB and CMYK.
#pragma once

#include "base/RefObject.h"

namespace QV {

class CColorValue;

/// One direction of conversion. Intents: 1 perceptual, 2 relative colorimetric, 3 saturation, 4 absolute colorimetric.
class IRGBHelper : public IRefObject {
public:
    virtual void Transform(const CColorValue& source, CColorValue& target, std::int32_t intent) = 0;
    /// Pixels of 8 bits a channel, 3 bytes for RGB and 4 for CMYK.
    virtual void TransformRow(const std::uint8_t* source, std::uint8_t* target, std::uint32_t count,
                              std::int32_t intent) = 0;
};

} // namespace QV
