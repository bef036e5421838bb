// Random bytes that nobody can foresee: keys, salts, vectors and identifiers are made of them.
#pragma once

#include <cstddef>
#include <string>

namespace QV::OS {

/// 16 bytes for a count of 0. Code 0x400C when the machine has no randomness to give.
std::string RandomBytes(std::size_t count);
/// For identifiers, which must differ but are no secret: from the system alone, so that no save has to load OpenSSL.
std::string UniqueBytes(std::size_t count);
/// A new identifier such as "f81d4fae-7dec-41d0-a765-00a0c91e6bf6".
std::string NewGuidText();

} // namespace QV::OS
