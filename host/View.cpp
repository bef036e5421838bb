#include "Commands.h"

#include "Errors.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

#include <unistd.h>

namespace Host {

/// A program of its own, beside this one: the libraries that it needs take longer to start than most pages to draw.
void ViewDocument(const CArguments& arguments)
{
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "velantro-view";
    const std::string file = arguments.GetFile(), password = arguments.Get("--password");
    std::vector<const char*> words{program.c_str()};
    if (arguments.Has("--password")) words.insert(words.end(), {"--password", password.c_str()});
    words.insert(words.end(), {"--", file.c_str(), nullptr});
    ::execv(program.c_str(), const_cast<char**>(words.data()));
    throw CFileError{program, std::strerror(errno)};
}

} // namespace Host
