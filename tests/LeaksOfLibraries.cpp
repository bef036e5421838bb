// What libraries keep until the process ends is no leak of ours. The address sanitizer asks for this list.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions();

extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libglib-2.0\nleak:libpulse\nleak:libsane\nleak:libxcb-imdkit\n";
}
