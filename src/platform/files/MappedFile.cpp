#include "platform/files/MappedFile.h"

#include "platform/streams/SharedBytes.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace QV {

StreamPtr OpenMappedFile(const std::string& path)
{
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return nullptr;
    struct stat status {};
    void* data = MAP_FAILED;
    std::size_t size = 0;
    if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0) {
        size = std::size_t(status.st_size);
        data = mmap(nullptr, size, PROT_READ, MAP_SHARED, descriptor, 0);
    }
    close(descriptor);
    if (data == MAP_FAILED) return nullptr;
    std::shared_ptr<const void> mapping(data, [size](void* bytes) { munmap(bytes, size); });
    return CreateSharedStream(std::move(mapping), {static_cast<const std::uint8_t*>(data), size});
}

} // namespace QV
