// What libraries keep until the process ends is no leak of ours. The address sanitizer asks for this list.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions();

extern "C" const char* __lsan_default_suppressions()
{
    // Scanners' drivers are unloaded by then, and have no name any more; our own code copies no texts this way.
    return "leak:__interceptor_strdup\n"
           "leak:libfontconfig\n"
           "leak:libglib-2.0\n"
           "leak:libpulse\n"
           "leak:libsane\n"
           "leak:libxcb-imdkit\n";
}
