// Whether the library will be able to use what a pack holds.
#pragma once

#include <functional>
#include <string>

namespace Packs {

/// Reads an entry the way the library does, by the folder it lies in, and throws `std::runtime_error` with the reason
/// when it is of no use. `has_entry` tells what else the pack holds. Answers what to keep: character maps don't stay
/// texts.
std::string PrepareEntry(const std::string& name, const std::string& data,
                         const std::function<bool(const std::string&)>& has_entry);

} // namespace Packs
