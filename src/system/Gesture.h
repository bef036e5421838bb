// What fingers do on a window.
#pragma once

#include <cstdint>

namespace QV::OS {

/// Hosts know the numbers.
enum class GestureKind : std::uint32_t { Zoom = 3, Pan = 4, Rotate = 5 };

/// One step of a gesture. The first one says where it starts and changes nothing.
struct Gesture {
    GestureKind kind = GestureKind::Pan;
    bool begins = false;
    /// The middle between the fingers, in pixels of the window.
    std::int32_t x = 0;
    std::int32_t y = 0;
    /// Zoom: how far the fingers are apart, in any unit. Rotate: the angle since the gesture began, in radians,
    /// clockwise.
    double argument = 0;
};

} // namespace QV::OS
