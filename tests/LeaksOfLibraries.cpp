// What libraries keep until the process ends is no leak of ours. The address sanitizer asks for what stands here.
#include <dlfcn.h>

extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions();
extern "C" __attribute__((visibility("default"))) int __lsan_is_turned_off();

extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\n"
           "leak:libglib-2.0\n"
           "leak:libpulse\n"
           "leak:libxcb-imdkit\n";
}

/// Drivers of scanners and graphics cards are unloaded by then, so that what they keep has no name any more; and
/// threads of films, which end at any time, bring the search itself down.
extern "C" int __lsan_is_turned_off()
{
    for (const char* library : {"libsane.so.1", "libEGL.so.1", "libgstreamer-1.0.so.0"})
        if (::dlopen(library, RTLD_LAZY | RTLD_NOLOAD)) return 1;
    return 0;
}
