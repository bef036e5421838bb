// Short numbers for long data.
#pragma once

#include <string>
#include <string_view>

namespace QV {

/// Tells data apart within a process as surely as a hash for signatures, at a twentieth of its cost. Nothing to be
/// kept: other versions may have another one.
std::string GetDigest(std::string_view data);

} // namespace QV
