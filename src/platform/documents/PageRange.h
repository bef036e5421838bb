// Pages as people type them.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace QV::Print {

/// The page indexes that a text such as "1-3;5" names, in its order; pages that aren't there are left out. Empty for a
/// text with any error in it, and for one that names more than a million.
std::vector<std::uint32_t> ParsePageRange(std::u16string_view text, std::uint32_t page_count);

} // namespace QV::Print
