// Libraries that are opened at the first call of one of their functions; see tools/MakeDelayLoad.
#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>

/// Never fails: packages that install this library install what it needs, and a caller could do nothing about it.
extern "C" __attribute__((used)) void* FindDelayedFunction(const char* library, const char* name)
{
    void* handle = dlopen(library, RTLD_LAZY | RTLD_LOCAL | RTLD_NODELETE);
    void* function = handle ? dlsym(handle, name) : nullptr;
    if (function) return function;
    std::fprintf(stderr, "libvelantro: %s\n", dlerror());
    std::abort();
}
