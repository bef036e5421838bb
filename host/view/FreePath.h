// Names for what the view saves of its own accord.
#pragma once

#include <string>

namespace Host {

/// Why nothing can be saved beside the file, such as "mnt can't be written to"; empty when its folder takes new files.
std::string DescribeClosedFolder(const std::string& file);

/// Beside the file and called like it, with another ending: "letter.pdf", or "letter-1.pdf" where that is taken. What
/// comes from the web gets its place in the current folder. Where the folder takes no files, that of the user's
/// documents does, or the home folder.
std::string FindFreePath(const std::string& file, const std::string& ending);

} // namespace Host
