// Bounds on what contents may ask for.
#pragma once

#include <cstdint>

namespace QV::Content::Limits {

/// Objects inside of forms that one search looks at. Thirty forms that each show the next one twice hold a billion.
constexpr std::uint32_t SearchedInForms = 1'000'000;
/// Clips, masks and marks inside each other. Real pages have some tens.
constexpr std::size_t NestedGroups = 500;
/// Clips and marks that go on in a new group, as the content doesn't nest them properly.
constexpr std::size_t ReopenedGroups = 100'000;
/// Groups that can't be looked over any more are divided into smaller ones.
constexpr std::size_t LargeGroup = 300;
constexpr std::uint32_t PartOfLargeGroup = 100;

} // namespace QV::Content::Limits
