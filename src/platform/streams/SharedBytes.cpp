/*
 * Serves a fixed range of bytes through read-only streams without copying it. Each stream holds a
 * share of the owner, which keeps the range alive, and has a position of its own, so views don't
 * disturb each other. `ShareStream` turns a stream into the owner of the bytes it has in memory.
 */
#include "platform/streams/SharedBytes.h"

#include "platform/Kinds.h"

namespace QV {

namespace {

class CSharedStream final : public CRefCounter<IStream> {
public:
    CSharedStream(std::shared_ptr<const void> owner, std::span<const std::uint8_t> bytes)
        : owner_(std::move(owner)),
          bytes_(bytes)
    {}

    std::uint32_t GetKind() const override { return KindStream; }
    std::uint64_t GetSize() override { return bytes_.size(); }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override
    {
        // The difference can't wrap: this minimum and `ResolveSeek` keep the position within the
        // size.
        count = std::uint32_t(std::min<std::uint64_t>(count, GetSize() - position_));
        if (count != 0) std::memcpy(buffer, bytes_.data() + position_, count);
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
        position = std::min(position, GetSize());
        // Lengths have 32 bits: of 5,000,000,000 bytes a call at 0 reports 4,294,967,295, and one
        // from there the other 705,032,705.
        length = std::uint32_t(std::min<std::uint64_t>(GetSize() - position, UINT32_MAX));
        // Nobody writes through it: streams have one way to their bytes for readers and writers.
        return const_cast<std::uint8_t*>(bytes_.data()) + position;
    }
    StreamPtr CreateView() override { return MakeRef<CSharedStream>(owner_, bytes_); }

private:
    std::shared_ptr<const void> owner_;
    std::span<const std::uint8_t> bytes_;
    std::uint64_t position_ = 0;
};

} // namespace

StreamPtr CreateSharedStream(std::shared_ptr<const void> owner, std::span<const std::uint8_t> bytes)
{
    return MakeRef<CSharedStream>(std::move(owner), bytes);
}

StreamPtr ShareStream(const StreamPtr& stream)
{
    std::uint32_t length = 0;
    const std::uint8_t* bytes = stream->GetDirectBuffer(length, 0);
    // The buffer must cover the stream from 0 to its full size. An empty stream that answers null
    // comes back unchanged as well.
    if (!bytes || length != stream->GetSize()) return stream;
    return CreateSharedStream(std::make_shared<StreamPtr>(stream), {bytes, length});
}

} // namespace QV
