/*
 * Asks the dynamic linker which file this code was loaded from, and loads modules from the folder
 * found that way.
 */
#include "system/Module.h"

#include <cstdlib>
#include <memory>

#include <dlfcn.h>
#include <unistd.h>

namespace QV::OS {

std::string GetLibraryFolder()
{
    static const char inside_library = 0;
    Dl_info library{};
    if (!dladdr(&inside_library, &library) || !library.dli_fname) return {};
    // A program that is linked with us directly gives its name as the user typed it.
    const std::unique_ptr<char, void (*)(void*)> path(realpath(library.dli_fname, nullptr), std::free);
    const std::string file = path ? path.get() : library.dli_fname;
    // "/usr/lib/a.so" gives "/usr/lib/"; without a slash, npos + 1 wraps to 0 and `beside` is
    // empty.
    const std::string beside = file.substr(0, file.rfind('/') + 1), own = beside + "velantro12/";
    return !beside.empty() && access(own.c_str(), F_OK) == 0 ? own : beside;
}

const void* OpenModuleTable(const char* name, std::uint32_t version)
{
    const std::string path = GetLibraryFolder() + "libvelantro-" + name + ".so";
    // RTLD_NOW makes an unresolved function fail here instead of at its first call.
    void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (!module) return nullptr;
    const auto get_table = reinterpret_cast<const std::uint32_t* (*)()>(dlsym(module, "GetModuleTable"));
    const std::uint32_t* table = get_table ? get_table() : nullptr;
    // Only the leading number is read before the caller casts to the full struct.
    return table && *table == version ? table : nullptr;
}

} // namespace QV::OS
