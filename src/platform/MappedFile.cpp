/*
 * Offers a whole file as a read-only stream over mapped memory. `OpenMappedFile` maps the file and
 * hands the mapping to a `CMappedFile`, which copies from it or gives out pointers into it. Views
 * share that mapping but have a position each, and the last stream to go unmaps it. Whatever would
 * change the file raises an error.
 */
#include "platform/MappedFile.h"

#include "base/Exception.h"
#include "platform/Kinds.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace QV {

namespace {

// Owns the mapped range. `size` must be the length given to `mmap`, and a copy would unmap the
// range twice, so streams share it by `shared_ptr`.
class CMapping {
public:
    CMapping(void* data, std::size_t size) : data_(static_cast<std::uint8_t*>(data)), size_(size) {}
    ~CMapping() { munmap(data_, size_); }
    CMapping(const CMapping&) = delete;
    CMapping& operator=(const CMapping&) = delete;

    std::uint8_t* GetData() const { return data_; }
    std::size_t GetSize() const { return size_; }

private:
    std::uint8_t* data_;
    std::size_t size_;
};

class CMappedFile final : public CRefCounter<IStream> {
public:
    explicit CMappedFile(std::shared_ptr<const CMapping> mapping) : mapping_(std::move(mapping)) {}

    std::uint32_t GetKind() const override { return KindStream; }
    std::uint64_t GetSize() override { return mapping_->GetSize(); }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override
    {
        // Cut to what is left: of 10 bytes, a read of 5 at position 8 gives 2, and 0 at the end.
        // The subtraction needs a `position_` that is never beyond the size.
        count = std::uint32_t(std::min<std::uint64_t>(count, GetSize() - position_));
        if (count != 0) std::memcpy(buffer, mapping_->GetData() + position_, count);
        position_ += count;
        return count;
    }
    std::uint32_t Write(const void*, std::uint32_t) override { ThrowError(Error::Library); }
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override
    {
        position_ = ResolveSeek(position_, GetSize(), distance, origin);
    }
    void SetSize(std::uint64_t) override { ThrowError(Error::Library); }
    void CopyTo(IStream& target, std::uint64_t count) override { CopyStreamRange(*this, target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        // At or past the end the answer is length 0 with a pointer just behind the last byte, not
        // null. A rest of 4 GiB or more is reported as `UINT32_MAX`, and the caller has to ask
        // again further on. The pages are mapped for reading only, so writing through the pointer
        // ends in a fault.
        position = std::min(position, GetSize());
        length = std::uint32_t(std::min<std::uint64_t>(GetSize() - position, UINT32_MAX));
        return mapping_->GetData() + position;
    }
    // The view starts at 0, wherever this stream stands.
    StreamPtr CreateView() override { return MakeRef<CMappedFile>(mapping_); }

private:
    std::shared_ptr<const CMapping> mapping_;
    std::uint64_t position_ = 0;
};

} // namespace

StreamPtr OpenMappedFile(const std::string& path)
{
    const int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return nullptr;
    struct stat status {};
    void* data = MAP_FAILED;
    // Pipes, devices and folders are turned away, and empty files too, as `mmap` refuses a length
    // of zero. In these cases `data` stays `MAP_FAILED` and the caller gets null.
    if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0)
        data = mmap(nullptr, std::size_t(status.st_size), PROT_READ, MAP_SHARED, descriptor, 0);
    // The mapping lives on without its descriptor.
    close(descriptor);
    if (data == MAP_FAILED) return nullptr;
    return MakeRef<CMappedFile>(std::make_shared<const CMapping>(data, std::size_t(status.st_size)));
}

} // namespace QV
