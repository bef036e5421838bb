// What cameras and scanners tell of their pictures beside them.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

namespace QV::Imaging {

/// From the data that cameras add to their files, which are built like a TIFF: 1 to 8 as in `PictureHeader`.
std::uint32_t ReadOrientation(std::string_view camera_data);
/// Dots per inch each way; nothing when the data don't say.
std::optional<std::pair<double, double>> ReadResolution(std::string_view camera_data);

} // namespace QV::Imaging
