// Names for what the view saves of its own accord.
#pragma once

#include <string>

namespace Host {

/// Beside the file and called like it, with another ending: "letter.pdf", or "letter-1.pdf" where that is taken. What
/// comes from the web gets its place in the current folder.
std::string FindFreePath(const std::string& file, const std::string& ending);

} // namespace Host
