// What went wrong, in words for the user.
#pragma once

#include "base/Exception.h"

#include <string>
#include <vector>

namespace Host {

/// For a code of the library's exceptions.
const char* Describe(std::uint32_t code);

/// Something about another file than the one that the command is for.
struct CFileError {
    std::string file;
    std::string problem;
};

/// Inside of a catch block: tells the user what went wrong with the command for `file`.
void TellError(const std::string& file);

/// For what a command can't give while all else is there: it goes on, but the user hears of it at the end, and the
/// program's code tells, too.
void TellMissing(const std::string& file, const std::string& problem);
/// The same where it isn't known whether anything is missing: the program's code says nothing of it.
void TellDoubt(const std::string& file, const std::string& problem);
/// Whether either was told of the file that `path` leads to.
bool MayLackParts(const std::string& path);
/// What was told since the last time, each thing once, and of each file no more than people read.
std::vector<CFileError> TakeMissing();
/// Shows all of it, and answers whether anything is known to be missing.
bool ShowMissing();

/// What `action` fails with is told of `file`.
template<class Action>
void ForFile(const std::string& file, Action action)
{
    try {
        action();
    } catch (const QV::CException& error) {
        throw CFileError{file, Describe(error.GetCode())};
    }
}

} // namespace Host
