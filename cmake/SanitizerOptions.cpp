// Part of every program that is built with sanitizers.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options();

/// The search for leaks guesses where libraries keep their thread's data, from what stands before it in memory. It
/// crashes when that data happens to lie at the start of a page, which differs from machine to machine. It finds the same
/// leaks without guessing.
///
/// Freed memory isn't used again for the next 32 MB. The usual 256 take an eighth of the time for fresh memory.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0:quarantine_size_mb=32"; }
