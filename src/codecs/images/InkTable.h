// From printing inks to the screen by the table of their profile.
#pragma once

#include "platform/graphics/RenderingIntent.h"

#include <bit>
#include <cstdint>
#include <memory>
#include <vector>

namespace QV::Encoders {

/// Converts inks of 8 bits as exactly as single colours are converted, within one step of the result, and much faster.
class CInkTable {
public:
    /// From one profile of Little CMS to that of the screen. Null for a profile that holds something else than one
    /// table from four inks to Lab.
    static std::unique_ptr<CInkTable> Create(void* profile, void* screen, RenderingIntent intent);

    /// Writes red, green and blue.
    void Convert(const std::uint8_t* inks, std::uint8_t* rgb, std::uint32_t pixels) const;

private:
    using Four = float __attribute__((vector_size(16)));
    using Ints = std::int32_t __attribute__((vector_size(16)));
    /// Where a byte of one ink lies in the table: behind which node, which share of the way to the next one, and how
    /// far that is. Both as one number, so that the larger share makes the larger one.
    struct Place {
        std::uint64_t step;
        std::uint32_t node;
    };
    static float GetShare(std::uint64_t step) { return std::bit_cast<float>(std::uint32_t(step >> 32)); }

    Four Interpolate(const std::uint8_t* inks) const;

    Place places_[4][256];
    /// Lab as the table has it, in steps.
    std::vector<Four> nodes_;
    static constexpr std::size_t LabSteps = 1024;
    /// The cube root of the light's Y by L, and how far those of X and Z lie above and below by a and b: at each step,
    /// and how it rises up to the next one.
    struct Root {
        float start, rise;
        float Get(float share) const { return start + rise * share; }
    };
    Root roots_[3][LabSteps + 1];
    /// From X, Y and Z, each as a share of white, to red, green and blue.
    Four columns_[3], offset_;
};

} // namespace QV::Encoders
