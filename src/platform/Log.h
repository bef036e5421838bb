// The process-wide log. Off unless a configuration text switches it on.
//
//     Log::WriteLine(5, "File (", name, ") opened.");
#pragma once

#include "platform/files/FileSystem.h"

#include <concepts>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

namespace QV::Log {

/// Each value is followed by a blank, so that several stay apart; texts stand as they are.
void Append(std::u16string& line, std::u16string_view text);
void Append(std::u16string& line, std::string_view text);
void Append(std::u16string& line, double value);
void Append(std::u16string& line, std::int64_t value);
void Append(std::u16string& line, std::uint64_t value);
void Append(std::u16string& line, const void* pointer);

/// The configuration "loglevel:5;logfile:engine.log" opens that file among the user's application data; without a file
/// lines go to standard error. Levels: 1 errors, 2 and 3 what a user should know, 4 to 6 traces.
class CLog {
public:
    /// Null while the log itself is at work on this thread: nothing is logged from inside the log.
    static CLog* Instance();

    bool IsEnabled(std::int32_t level) const { return level_ >= level; }
    std::int32_t GetLevel() const { return level_; }
    /// Has no effect on a log that was off when it was made.
    void SetLevel(std::int32_t level) { level_ = level; }

    /// One whole line without its end. `prefix` is "QV: ", or "QV# " for lines of the host.
    void Write(std::u16string_view prefix, std::u16string_view line) noexcept;

private:
    CLog();
    ~CLog() = delete;
    void ReadConfiguration(std::u16string_view text);
    void OpenFile(const std::string& name);
    void Emit(const std::u16string& line);

    std::int32_t level_ = 0;
    bool is_silent_ = true;
    std::mutex mutex_;
    ISmartPtr<OS::IFile> file_;
};

/// Tells the user of a broken assumption in the code. True when he wants to debug it; on "Abort" the process ends.
bool Assert(std::string_view file, std::string_view function, std::int32_t line);

/// Writes a line when its level is on. Parts are texts, numbers, booleans and pointers; 8-bit text is UTF-8 or
/// windows-1252.
template<class... Parts>
void WriteLine(std::int32_t level, const Parts&... parts) noexcept
{
    CLog* log = CLog::Instance();
    if (!log || !log->IsEnabled(level)) return;
    const auto append = [](std::u16string& line, const auto& part) {
        using Part = std::decay_t<decltype(part)>;
        if constexpr (std::convertible_to<Part, std::string_view>)
            Append(line, std::string_view(part));
        else if constexpr (std::convertible_to<Part, std::u16string_view>)
            Append(line, std::u16string_view(part));
        else if constexpr (std::same_as<Part, bool>)
            Append(line, std::u16string_view(part ? u"true" : u"false"));
        else if constexpr (std::signed_integral<Part>)
            Append(line, std::int64_t(part));
        else if constexpr (std::unsigned_integral<Part>)
            Append(line, std::uint64_t(part));
        else
            Append(line, part);
    };
    try {
        std::u16string line;
        (append(line, parts), ...);
        log->Write(u"QV: ", line);
    } catch (const std::exception&) {
        // No memory for a log line is no reason to fail.
    }
}

} // namespace QV::Log
