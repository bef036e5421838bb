// Light, and what screens take for it.
#pragma once

#include <cmath>

namespace QV {

/// The curve of sRGB; both run from 0 to 1.
template<class Number>
Number ToScreenValue(Number light)
{
    return light <= Number(0.0031308) ? Number(12.92) * light
                                      : Number(1.055) * std::pow(light, 1 / Number(2.4)) - Number(0.055);
}

} // namespace QV
