// What libraries keep until the process ends is no leak of ours. The address sanitizer asks for what stands here.
#include <string_view>

#include <link.h>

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
    // Asking `dlopen` would start these libraries a second time, since their ends have been called.
    const auto is_one_of_them = [](dl_phdr_info* library, std::size_t, void*) -> int {
        const std::string_view path = library->dlpi_name;
        for (const char* name : {"/libsane.so.", "/libEGL.so.", "/libgstreamer-1.0.so."})
            if (path.find(name) != path.npos) return 1;
        return 0;
    };
    return ::dl_iterate_phdr(is_one_of_them, nullptr);
}
