// What the program tells while it works.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace Host {

/// `printf` to standard output. Throws a `CFileError` when what takes the output is full.
[[gnu::format(printf, 1, 2)]] void Print(const char* format, ...);
/// A text from a document in one line: nothing in it moves the cursor or looks like a line of ours.
std::string ToLine(std::u16string_view text);
/// At the end: what was printed has arrived, or a `CFileError` is thrown.
void FinishOutput();

/// Work that takes longer than a second shows one line on the terminal, which vanishes at the end or when something is
/// printed there. There is none when the program's messages go elsewhere.
class CProgressLine {
public:
    CProgressLine();
    ~CProgressLine();
    CProgressLine(const CProgressLine&) = delete;
    CProgressLine& operator=(const CProgressLine&) = delete;

    /// The work has come to one of several pages.
    static void TellPage(std::uint32_t number, std::uint32_t count);
};

} // namespace Host
