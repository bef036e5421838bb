#include "ReadApart.h"

#include "system/imaging/Limits.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace QV::Imaging {

namespace {

/// Stands before the pixels.
struct alignas(64) SharedHeader {
    std::uint32_t width, height;
    Graphics::PixelFormat format;
    double resolution_x, resolution_y;
    /// Set last.
    bool is_complete;
};

std::uint64_t GetPixelBytes(std::uint32_t width, std::uint32_t height, Graphics::PixelFormat format)
{
    return Graphics::GetStride(width, format) * height;
}

/// Memory that lives as long as a process has it open.
class SharedMemory {
public:
    SharedMemory() : file_(memfd_create("picture", MFD_CLOEXEC)) {}
    ~SharedMemory()
    {
        if (data_ != MAP_FAILED) munmap(data_, size_);
        if (file_ >= 0) close(file_);
    }
    SharedMemory(const SharedMemory&) = delete;
    SharedMemory& operator=(const SharedMemory&) = delete;

    /// Null when there is not so much.
    SharedHeader* Create(std::uint64_t size) { return ftruncate(file_, off_t(size)) == 0 ? Map(size) : nullptr; }
    /// What the other process has made; null when that is nothing whole.
    SharedHeader* Open()
    {
        struct stat state {};
        if (fstat(file_, &state) != 0 || state.st_size <= off_t(sizeof(SharedHeader))) return nullptr;
        SharedHeader* header = Map(std::uint64_t(state.st_size));
        if (!header || !header->is_complete) return nullptr;
        const std::uint64_t pixels = GetPixelBytes(header->width, header->height, header->format);
        return pixels == size_ - sizeof(SharedHeader) ? header : nullptr;
    }

private:
    SharedHeader* Map(std::uint64_t size)
    {
        size_ = std::size_t(size);
        data_ = mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
        return data_ == MAP_FAILED ? nullptr : static_cast<SharedHeader*>(data_);
    }

    int file_;
    void* data_ = MAP_FAILED;
    std::size_t size_ = 0;
};

/// No report of a crash, no message on the host's terminal, and an end to endless loops.
void BecomeQuiet()
{
    for (const int signal : {SIGABRT, SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGXCPU}) std::signal(signal, SIG_DFL);
    constexpr rlimit no_core{0, 0}, seconds{60, 60};
    setrlimit(RLIMIT_CORE, &no_core);
    setrlimit(RLIMIT_CPU, &seconds);
    const int nowhere = open("/dev/null", O_WRONLY);
    dup2(nowhere, STDOUT_FILENO);
    dup2(nowhere, STDERR_FILENO);
}

[[noreturn]] void ReadHere(const std::function<bool(const AllocatePixels&)>& read, SharedMemory& memory) noexcept
{
    BecomeQuiet();
    SharedHeader* shared = nullptr;
    const bool is_read = read([&](const PictureHeader& header) {
        const std::uint64_t size = GetPixelBytes(header.width, header.height, header.format);
        if (size <= Limits::CodecMemory) shared = memory.Create(sizeof(SharedHeader) + size);
        if (!shared) _exit(1);
        *shared = {header.width, header.height, header.format, header.resolution_x, header.resolution_y, false};
        return reinterpret_cast<std::uint8_t*>(shared + 1);
    });
    if (shared) shared->is_complete = is_read;
    _exit(0);
}

} // namespace

bool ReadApart(const std::function<bool(const AllocatePixels& allocate)>& read, const AllocatePixels& allocate)
{
    SharedMemory memory;
    const pid_t process = fork();
    if (process == 0) ReadHere(read, memory);
    if (process < 0) return false;
    // A host that looks after all processes itself may have taken the answer: what counts stands in the memory.
    while (waitpid(process, nullptr, 0) < 0 && errno == EINTR) {
    }
    const SharedHeader* shared = memory.Open();
    if (!shared) return false;
    PictureHeader header;
    header.width = shared->width;
    header.height = shared->height;
    header.format = shared->format;
    header.resolution_x = shared->resolution_x;
    header.resolution_y = shared->resolution_y;
    const auto* pixels = reinterpret_cast<const std::uint8_t*>(shared + 1);
    std::copy_n(pixels, std::size_t(GetPixelBytes(header.width, header.height, header.format)), allocate(header));
    return true;
}

} // namespace QV::Imaging
