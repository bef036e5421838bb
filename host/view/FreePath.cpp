#include "FreePath.h"

#include "../Formats.h"

#include <filesystem>

namespace Host {

static std::filesystem::path GetLocalName(const std::string& file)
{
    if (!CFileLook(file).IsAddress()) return file;
    std::string address = file.substr(0, file.find_first_of("?#"));
    while (address.ends_with('/')) address.pop_back();
    return address.substr(address.rfind('/') + 1);
}

std::string FindFreePath(const std::string& file, const std::string& ending)
{
    const std::string start = GetLocalName(file).replace_extension();
    std::string path = start + ending;
    // A link that leads nowhere is somebody's, too.
    const auto is_taken = [&] { return std::filesystem::exists(std::filesystem::symlink_status(path)); };
    for (int number = 1; is_taken(); ++number) path = start + "-" + std::to_string(number) + ending;
    return path;
}

} // namespace Host
