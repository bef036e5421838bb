// For what must come.
#pragma once

#include <chrono>

namespace Tools {

/// A test that fails may take this long, and busy machines take their time.
constexpr std::chrono::seconds Patience{100};

} // namespace Tools
