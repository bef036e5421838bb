// How a camera or a scanner was held.
#pragma once

#include <cstdint>
#include <string_view>

namespace QV::Imaging {

/// From the data that cameras add to their files, which are built like a TIFF: 1 to 8 as in `PictureHeader`.
std::uint32_t ReadOrientation(std::string_view camera_data);

} // namespace QV::Imaging
