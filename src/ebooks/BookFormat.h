// The kinds of books that files of the MOBI family hold.
#pragma once

#include <cstdint>

namespace QV::PALM {

enum class BookFormat : std::uint32_t { None = 0, PalmDoc = 1, Mobi = 3, Kf8 = 4 };

} // namespace QV::PALM
