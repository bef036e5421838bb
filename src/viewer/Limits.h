// How far this folder lets hosts and documents go.
#pragma once

#include <cstdint>

namespace QV::Viewer::Limits {

constexpr std::uint32_t ZoomSteps = 100;
constexpr double SmallestZoom = 0.005;
constexpr double LargestZoom = 100;
constexpr std::uint32_t LargestMargin = 10000;

} // namespace QV::Viewer::Limits
