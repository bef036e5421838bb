/*
 * Builds the one log of the process on first use and sends lines to a file or to standard error.
 * `WriteLine` asks `Instance` for the log, joins its parts with the `Append` overloads and passes
 * the text to `Write`, which takes the lock and lets `Emit` put it out. The configuration is read
 * once, in the constructor, and decides whether the log is silent for good. A flag for each thread
 * keeps the log from calling itself while it is built or writes. `Assert` stands apart from this
 * and asks the user by a message box.
 */
#include "platform/Log.h"

#include "base/Ascii.h"
#include "base/DateTime.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/MessageBox.h"
#include "platform/Version.h"
#include "system/LibraryMessages.h"

#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace QV::Log {

namespace {

/// Set while this thread writes to the log or builds it.
thread_local bool is_at_work = false;

// Holds the flag for one scope, so that it is also cleared when an exception leaves that scope. It
// doesn't count: the end of an inner scope would clear the flag for an outer one, so scopes must
// not be nested.
class CAtWork {
public:
    CAtWork() { is_at_work = true; }
    ~CAtWork() { is_at_work = false; }
    CAtWork(const CAtWork&) = delete;
    CAtWork& operator=(const CAtWork&) = delete;
};

/// Without exceptions, since nearly every start of a program finds no configuration.
std::string ReadSmallFile(const std::string& path)
{
    // A single read of at most 4096 bytes; what a longer file has beyond that is ignored. A file
    // that can't be opened or read gives an empty text, because the -1 of a failed `read` is
    // raised to 0.
    std::string text(4096, '\0');
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const ssize_t size = descriptor < 0 ? 0 : read(descriptor, text.data(), text.size());
    if (descriptor >= 0) close(descriptor);
    text.resize(std::size_t(std::max<ssize_t>(size, 0)));
    return text;
}

/// A setting of the user goes before one of the machine, and these before the file that an installation brings.
std::u16string GetLogConfig()
{
    // The outer loop runs over the names, so the first name is tried in each folder before the
    // second one is tried at all. The first text that isn't empty wins, and an empty file counts
    // as none. Nothing is put between folder and name, so a folder must bring its own slash.
    const std::vector<std::string> folders = OS::GetAppDataFolders();
    for (const char* name : {"PDFVelantroSDK12/LogConfig", "PDFVelantroSDK12.LogConfig"})
        for (const std::string& folder : folders)
            if (const std::string text = ReadSmallFile(folder + name); !text.empty()) return DecodeName(text);
    return {};
}

std::string FormatNow()
{
    qv_datetime now = OS::GetSystemTime();
    OS::AddMinutes(now, OS::GetTimeZoneBias());
    return FormatPadded(now.day, 2) + "." + FormatPadded(now.month, 2) + "." + FormatPadded(now.year, 4) + " " +
           FormatPadded(now.hour, 2) + ":" + FormatPadded(now.minute, 2);
}

// Widens byte by byte, which is right for ASCII only; other text has to go through `DecodeName`.
void AppendAscii(std::u16string& line, const std::string& text)
{
    line.append(text.begin(), text.end());
    line += u' ';
}

} // namespace

void Append(std::u16string& line, std::u16string_view text)
{
    line += text;
}

void Append(std::u16string& line, std::string_view text)
{
    line += DecodeName(text);
}

void Append(std::u16string& line, double value)
{
    // A NaN fails the comparison and so takes the exponent form, as numbers from 1e8 on do.
    AppendAscii(line, std::fabs(value) < 1e8 ? FormatFixed(value, 3) : FormatExponent(value, 3));
}

void Append(std::u16string& line, std::int64_t value)
{
    AppendAscii(line, std::to_string(value));
}

void Append(std::u16string& line, std::uint64_t value)
{
    AppendAscii(line, std::to_string(value));
}

void Append(std::u16string& line, const void* pointer)
{
    // A 64-bit address has at most 16 hexadecimal digits, so the buffer can't be too short and the
    // error code of `to_chars` needs no look.
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, reinterpret_cast<std::uintptr_t>(pointer), 16).ptr;
    AppendAscii(line, "0x" + std::string(text, end));
}

CLog* CLog::Instance()
{
    // Must come before the static below: entering its initialisation again on the same thread,
    // from inside the constructor, would be undefined. Other threads wait there until the log is
    // complete.
    if (is_at_work) return nullptr;
    // Never deleted, so that lines can still be written while other static objects are destroyed.
    static CLog* log = [] {
        CAtWork at_work;
        return new CLog;
    }();
    return log;
}

CLog::CLog()
{
    ReadConfiguration(GetLogConfig());
    // Leaves `is_silent_` set and the observers untouched, which is why a later `SetLevel` can't
    // wake this log.
    if (level_ == 0) return;
    is_silent_ = false;
    error_observer = [](std::uint32_t code) noexcept { WriteLine(1, GetErrorName(code)); };
    library_observer = [](std::string_view library, std::string_view message) noexcept {
        WriteLine(5, library, ": ", message);
    };
    // True for a negative level: the log then stays quiet without a header, but unlike one with
    // level 0 it can be switched on later by `SetLevel`.
    if (!IsEnabled(1)) return;
    std::u16string header = u"QV: ";
    header = header + LibraryTitle + u", Version " + LibraryVersion + u"; time " + FromUtf8(FormatNow()) + u"; level ";
    Append(header, std::int64_t(level_));
    // Needs no lock, since no other thread gets the log before the constructor is done.
    Emit(header + u"\n");
}

// Reads entries of the form key:value, parted by semicolons, from left to right. Order matters:
// `loglevel` must come before `logfile`, and so must `logfilepref`, whose value is not looked at.
// With process 4711, "loglevel:5;logfilepref:1;logfile:engine.log" opens "N4711engine.log".
void CLog::ReadConfiguration(std::u16string_view text)
{
    std::string entries = ToUtf8(text);
    // Blanks go everywhere, also from within a file name.
    std::erase_if(entries, [](char character) { return character == '\r' || character == '\n' || character == ' '; });
    bool has_prefix = false;
    for (std::size_t start = 0; start < entries.size();) {
        // The last entry needs no semicolon: `find` then gives `npos`, which is cut to the size,
        // and the next `start` lies past the end and stops the loop.
        const std::size_t end = std::min(entries.find(';', start), entries.size());
        const std::string_view entry = std::string_view(entries).substr(start, end - start);
        start = end + 1;
        const std::size_t colon = entry.find(':');
        if (colon == 0 || colon == std::string_view::npos) continue;
        const std::string key = Ascii::ToLower(std::string(entry.substr(0, colon)));
        const std::string_view value = entry.substr(colon + 1);
        // A value that is no number gives level 0, which turns the log off.
        if (key == "loglevel") level_ = ParseNumber<std::int32_t>(value).value_or(0);
        if (key == "logfilepref") has_prefix = true;
        // Once a file is open, further entries are ignored; after a failed opening the next one
        // gets its chance.
        if (key == "logfile" && level_ != 0 && !file_)
            OpenFile((has_prefix ? "N" + std::to_string(getpid()) : "") + std::string(value));
    }
}

void CLog::OpenFile(const std::string& name)
{
    try {
        file_ = OS::CFileSystem::Instance().OpenFile(FromUtf8(name), OS::OpenMode::CreateAppData, OS::WriteAccess);
        // The byte order mark of UTF-16 little-endian, matching the `char16_t` units that `Emit`
        // writes as they lie in memory. If this write fails, the file is given up as well.
        file_->Write("\xFF\xFE", 2);
    } catch (const std::exception&) {
        file_ = nullptr;
    }
}

void CLog::Write(std::u16string_view prefix, std::u16string_view line) noexcept
{
    if (is_silent_ || level_ == 0) return;
    // Set before the lock is taken: if writing to the file logged something on this thread, it
    // would otherwise wait for a mutex that the thread already holds.
    CAtWork at_work;
    try {
        const std::scoped_lock lock(mutex_);
        Emit(std::u16string(prefix).append(line) + u"\n");
    } catch (const std::exception&) {
        // The program goes on without this line.
    }
}

// Expects the line with its end, and the lock held by the caller except in the constructor. When
// the file fails, the same line falls through to standard error as UTF-8, and so do the later
// ones, since `file_` stays null.
void CLog::Emit(const std::u16string& line)
{
    if (file_) {
        try {
            file_->Write(line.data(), std::uint32_t(line.size() * sizeof(char16_t)));
            return;
        } catch (const CException&) {
            // A full disk, most likely: standard error takes the rest.
            file_ = nullptr;
        }
    }
    const std::string text = ToUtf8(line);
    std::fwrite(text.data(), 1, text.size(), stderr);
}

bool Assert(std::string_view file, std::string_view function, std::int32_t line)
{
    const std::string text = "Debug Error!\n\nAssert in:\n File: " + std::string(file) +
                             "\n Function: " + std::string(function) + "\n Line: " + std::to_string(line) +
                             "\n\nBreak program ?\nPress Abort to stop Program, Retry to Debug, Ignore to skip this "
                             "assert.";
    const std::uint32_t answer = OS::ShowMessage(DecodeName(text), u"QV Engine core assert!",
                                                 OS::MessageStyle::AbortRetryIgnore | OS::MessageStyle::Stop);
    // "Ignore", which is also the answer on a host without a screen, gives false, and the caller
    // goes on.
    if (answer == OS::MessageAnswer::Abort) std::exit(1);
    return answer == OS::MessageAnswer::Retry;
}

} // namespace QV::Log
