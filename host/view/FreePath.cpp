/*
 * Finds a name for a new file beside a given one, or in another folder if that one takes no files.
 * The result is only free at the moment of asking: nothing is created under it.
 */
#include "FreePath.h"

#include "../Formats.h"

#include <filesystem>
#include <glib.h>
#include <unistd.h>

namespace Host {

namespace fs = std::filesystem;

static fs::path GetLocalName(const std::string& file)
{
    if (!CFileLook(file).IsAddress()) return file;
    // What follows the path is cut off first, as it may contain slashes, too:
    // "/books/letter.html?from=/a" gives "letter.html".
    std::string address = file.substr(0, file.find_first_of("?#"));
    while (address.ends_with('/')) address.pop_back();
    return address.substr(address.rfind('/') + 1);
}

/// Shares may refuse what their permissions allow, so that only trying tells.
static bool TakesFiles(const fs::path& folder)
{
    std::string name = folder / ".velantro-XXXXXX";
    const int file = ::mkstemp(name.data());
    if (file < 0) return false;
    ::close(file);
    ::unlink(name.c_str());
    return true;
}

std::string DescribeClosedFolder(const std::string& file)
{
    const fs::path folder = fs::absolute(GetLocalName(file)).parent_path();
    if (TakesFiles(folder)) return {};
    // The root folder has no last name, so it is shown whole.
    return (folder.has_filename() ? folder.filename() : folder).string() + " can't be written to";
}

static fs::path ChooseFolder(const fs::path& own)
{
    // An empty folder means the current one. It is returned empty, which keeps the path relative.
    if (TakesFiles(own.empty() ? "." : own)) return own;
    const char* documents = g_get_user_special_dir(G_USER_DIRECTORY_DOCUMENTS);
    return documents && TakesFiles(documents) ? documents : g_get_home_dir();
}

std::string FindFreePath(const std::string& file, const std::string& ending)
{
    const fs::path name = GetLocalName(file).replace_extension();
    const std::string start = ChooseFolder(name.parent_path()) / name.filename();
    std::string path = start + ending;
    // A link that leads nowhere is somebody's, too.
    const auto is_taken = [&] { return fs::exists(fs::symlink_status(path)); };
    // Numbers are tried in turn: "letter.pdf", "letter-1.pdf", "letter-2.pdf".
    for (int number = 1; is_taken(); ++number) path = start + "-" + std::to_string(number) + ending;
    return path;
}

} // namespace Host
