// The kinds of colour spaces, by number.
#pragma once

#include <cstdint>

namespace QV::PDF {

enum class ColorSpaceFamily : std::uint32_t {
    Unknown = 0,
    DeviceRGB = 1,
    DeviceGray = 2,
    DeviceCMYK = 3,
    CalRGB = 4,
    CalGray = 5,
    CalCMYK = 6,
    Lab = 7,
    ICCBased = 8,
    Indexed = 9,
    Separation = 10,
    DeviceN = 11,
    Pattern = 12
};

} // namespace QV::PDF
