// Bounds on what contents may ask for.
#pragma once

#include <cstdint>

namespace QV::Content::Limits {

/// Objects inside of forms that one search looks at. Thirty forms that each show the next one twice hold a billion.
constexpr std::uint32_t SearchedInForms = 1'000'000;

} // namespace QV::Content::Limits
