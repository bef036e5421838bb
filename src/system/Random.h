// Random bytes that nobody can foresee: keys, salts, vectors and identifiers are made of them.
#pragma once

#include <cstddef>
#include <string>

namespace QV::OS {

/// Code 0x400C when the machine has no randomness to give.
std::string RandomBytes(std::size_t count);

} // namespace QV::OS
