// What libraries keep until the process ends is no leak of ours. The address sanitizer asks for this list.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions();

extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\n"
           "leak:libglib-2.0\n"
           "leak:libpulse\n"
           "leak:libsane\n"
           "leak:libxcb-imdkit\n";
}

#ifdef __SANITIZE_ADDRESS__
/// Drivers of scanners are unloaded before leaks are looked for, and would have no name any more.
extern "C" __attribute__((visibility("default"))) int dlclose(void*)
{
    return 0;
}
#endif
