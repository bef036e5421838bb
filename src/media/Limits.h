// How much a file may ask for.
#pragma once

#include <cstdint>

namespace QV::Media::Limits {

/// Of one drawing by hand. An hour of writing has about a million; a file can name eight a byte.
constexpr std::uint64_t InkPoints = 2'000'000;

/// Of one 3D scene: numbers decoded, and room for them. A few hundred thousand lines need that many.
constexpr std::uint64_t SceneSteps = 16'000'000;
/// What each name in a 3D scene takes of these.
constexpr std::uint64_t StepsPerSceneName = 64;
/// Lists of modifiers in one another. Files of other programs have one level.
constexpr std::uint32_t SceneNesting = 16;

} // namespace QV::Media::Limits
