// Dates, numbers and typed letters come out the same on every machine, for the programs that tests start, too.
#include <cstdlib>

namespace {

const bool are_settled = [] {
    for (const char* name : {"LC_ALL", "LANG"}) ::setenv(name, "C.UTF-8", 1);
    return ::setenv("TZ", "UTC", 1) == 0;
}();

} // namespace
