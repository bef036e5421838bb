// What reader and writer of ink files share: the numbers of their items, and what strokes have in common.
#pragma once

#include "base/Matrix.h"

#include <compare>
#include <cstdint>
#include <span>

namespace QV::ISF {

enum class Tag : std::uint32_t {
    InkSpace = 0,
    AttributesTable = 2,
    AttributesBlock = 3,
    DescriptorTable = 4,
    DescriptorBlock = 5,
    AttributesIndex = 9,
    Stroke = 10,
    DescriptorIndex = 13,
    TransformTable = 15,
    GeneralTransform = 16,
    UniformScale = 17,
    Scale = 18,
    Rotation = 19,
    Translation = 20,
    ScaleAndTranslation = 21,
    TransformIndex = 23,
    MetricIndex = 26,
    PersistentFormat = 28,
    DoubleTransformTable = 31
};

namespace Property {
constexpr std::uint32_t Color = 68, Width = 69, Height = 70, PenTip = 71, Flags = 72, Alpha = 80;
/// Fractions of the number before it.
constexpr std::uint32_t Mantissa = 27;
} // namespace Property

struct SAttributes {
    /// The pen tip is a rectangle.
    static constexpr std::uint32_t RectangularTip = 0x10000000;

    /// Red is the highest of three bytes.
    std::uint32_t color = 0;
    std::uint8_t alpha = 255;
    std::uint32_t flags = 0;
    double width = 1, height = 1;
    auto operator<=>(const SAttributes&) const = default;
};

/// The matrix that one of the transform tags stands for with these numbers.
inline qv_matrix MakeTransform(Tag tag, const double* numbers)
{
    switch (tag) {
    case Tag::UniformScale: return qv_matrix::Scaling(numbers[0], numbers[0]);
    case Tag::Scale: return qv_matrix::Scaling(numbers[0], numbers[1]);
    case Tag::Rotation: return qv_matrix::Rotation(numbers[0] / 100);
    case Tag::Translation: return qv_matrix::Translation(numbers[0], numbers[1]);
    case Tag::ScaleAndTranslation: return {numbers[0], 0, 0, numbers[1], numbers[2], numbers[3]};
    default: return qv_matrix(numbers);
    }
}
inline std::size_t GetTransformSize(Tag tag)
{
    switch (tag) {
    case Tag::UniformScale:
    case Tag::Rotation: return 1;
    case Tag::Scale:
    case Tag::Translation: return 2;
    case Tag::ScaleAndTranslation: return 4;
    default: return 6;
    }
}

} // namespace QV::ISF
