#include "system/Module.h"

#include <dlfcn.h>

namespace QV::OS {

const void* OpenModuleTable(const char* name, std::uint32_t version)
{
    static const char inside_library = 0;
    Dl_info library{};
    if (!dladdr(&inside_library, &library) || !library.dli_fname) return nullptr;
    const std::string own_path = library.dli_fname;
    const std::string path = own_path.substr(0, own_path.rfind('/') + 1) + "libvelantro-" + name + ".so";
    void* module = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (!module) return nullptr;
    const auto get_table = reinterpret_cast<const std::uint32_t* (*)()>(dlsym(module, "GetModuleTable"));
    const std::uint32_t* table = get_table ? get_table() : nullptr;
    return table && *table == version ? table : nullptr;
}

} // namespace QV::OS
