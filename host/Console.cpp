#include "Console.h"

#include "Errors.h"
#include "base/Unicode.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <thread>
#include <unistd.h>

namespace Host {

namespace {

/// Loading, drawing and saving don't report how far they are, so the line is kept up to date from beside them.
class CLineWriter {
public:
    void Start()
    {
        thread_ = std::thread([this] { Run(); });
    }
    void Stop()
    {
        if (!thread_.joinable()) return;
        {
            const std::lock_guard lock(mutex_);
            stops_ = true;
        }
        wake_.notify_one();
        thread_.join();
    }
    void SetPage(std::uint32_t number, std::uint32_t count) { page_ = std::uint64_t(number) << 32 | count; }

private:
    void Run()
    {
        std::unique_lock lock(mutex_);
        unsigned seconds = 0;
        while (!wake_.wait_for(lock, std::chrono::seconds(1), [this] { return stops_; })) Show(++seconds);
        if (seconds) std::fprintf(stderr, "\r%*s\r", width, "");
    }
    void Show(unsigned seconds) const
    {
        char text[width + 1];
        const std::uint64_t page = page_;
        if (page)
            std::snprintf(text, sizeof text, "page %u of %u, %u s", unsigned(page >> 32), unsigned(page), seconds);
        else
            std::snprintf(text, sizeof text, "working, %u s", seconds);
        std::fprintf(stderr, "\r%-*s", width, text);
    }

    static constexpr int width = 45;
    std::atomic<std::uint64_t> page_ = 0;
    std::mutex mutex_;
    std::condition_variable wake_;
    bool stops_ = false;
    std::thread thread_;
};

CLineWriter line_writer;

[[noreturn]] void RefuseOutput()
{
    throw CFileError{"standard output", errno == ENOSPC ? Describe(QV::Error::OutOfSpace) : "can't be written"};
}

} // namespace

void Print(const char* format, ...)
{
    static const bool is_terminal = isatty(STDOUT_FILENO);
    if (is_terminal) line_writer.Stop();
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vprintf(format, arguments);
    va_end(arguments);
    if (length < 0) RefuseOutput();
}

std::string ToLine(std::u16string_view text)
{
    const auto is_control = [](char16_t unit) { return unit < u' ' || (unit >= 0x7F && unit < 0xA0); };
    std::u16string line(text);
    std::replace_if(line.begin(), line.end(), is_control, u' ');
    return QV::ToUtf8(line);
}

void FinishOutput()
{
    if (std::fflush(stdout) != 0) RefuseOutput();
}

CProgressLine::CProgressLine()
{
    if (isatty(STDERR_FILENO)) line_writer.Start();
}

CProgressLine::~CProgressLine()
{
    line_writer.Stop();
}

void CProgressLine::TellPage(std::uint32_t number, std::uint32_t count)
{
    line_writer.SetPage(number, count);
}

} // namespace Host
