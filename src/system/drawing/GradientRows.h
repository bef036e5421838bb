// Colours of gradients, a row at a time, several pixels at once where the processor can.
#pragma once

#include "system/drawing/Brush.h"

#include <array>

namespace QV::Drawing {

/// The colours of a gradient.
struct GradientTable {
    static constexpr std::int32_t Steps = 1024, Before = Steps + 1, Behind = Before + 1, Clear = Behind + 1;
    /// Those from 0 to 1, beyond the ends, and of no place at all.
    std::array<Pixel, Clear + 1> colors;
    Extend extend;
};

/// Starts at the place `at`, and goes on by `step` for each pixel.
void ReadLinearRow(const GradientTable& table, double at, double step, std::int32_t count, Pixel* pixels);

/// From one circle at the origin to another one.
struct Circles {
    qv_point axis;
    double radius, growth;
    /// Places that are painted. Beyond the ends that may be none, and where circles have no radius there are none.
    double first, last;

    Circles(const qv_point& axis, double radius0, double radius1, bool has_start, bool has_end);
    /// One circle lies in the other: each point has one place.
    bool IsNested() const { return GetSpread() < -1e-9; }
    double GetSpread() const { return axis.x * axis.x + axis.y * axis.y - growth * growth; }
};

/// Starts at a point, and goes on by `step` for each pixel.
void ReadRadialRow(const GradientTable& table, const Circles& circles, const qv_point& start, const qv_point& step,
                   std::int32_t count, Pixel* pixels);

} // namespace QV::Drawing
