// Letters that fonts join.
#pragma once

#include <string>
#include <string_view>

namespace QV {

/// U+FB00 to U+FB06 as the letters that people type and search for.
std::u16string SplitLigatures(std::u16string_view text);

} // namespace QV
