// Where lines may end in texts of Latin, Greek and Cyrillic letters: most texts, for which the module for text needn't
// be opened.
#pragma once

#include "system/text/Analysis.h"

#include <span>

namespace QV::Text {

/// The same as the module says, at a fraction of its cost. False, and `boundaries` left half done, when other
/// characters occur. One boundary for each unit, all of them empty before.
bool FindEuropeanBoundaries(std::u16string_view text, std::span<Boundary> boundaries);

} // namespace QV::Text
