// The temporary stream, which spills to a file when it grows, and the read-only window on another stream.
#include "platform/MemoryStream.h"

namespace QV {

namespace {

// In bytes, just below 768 MiB.
constexpr std::uint32_t DefaultMemoryLimit = 0x2FFFFFFF;

// Passes calls on to an inner stream that can be swapped underneath: `Spill` moves the data from
// memory to a temporary file, `MoveToMemory` brings them back. `in_memory_` is set only for a
// memory stream made here, so a stream handed in from outside never spills.
class CSmartStream final : public CRefCounter<ISmartStream> {
public:
    CSmartStream() : inner_(CMemoryStream::Create()), in_memory_(true) {}
    explicit CSmartStream(const StreamPtr& inner) : inner_(inner) {}

    std::uint32_t GetKind() const override { return 3; }
    std::uint64_t GetSize() override { return inner_->GetSize(); }
    void Rewind() override { inner_->Rewind(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override { return inner_->Read(buffer, count); }
    std::uint32_t Write(const void* data, std::uint32_t count) override
    {
        // Checked before writing, so that the whole piece lands in the file. With a limit of 1000,
        // writing 20 bytes at 990 spills. The position counts, not the size: overwriting early
        // bytes doesn't set it off.
        if (in_memory_ && inner_->GetPosition() + count > memory_limit_) Spill();
        // Raised on each write, also where the memory stays in place. The counter belongs to this
        // object and not to `inner_`, so its address stays valid when the inner stream is swapped.
        ++version_;
        return inner_->Write(data, count);
    }
    std::uint64_t GetPosition() override { return inner_->GetPosition(); }
    void Seek(std::uint64_t distance, SeekOrigin origin) override { inner_->Seek(distance, origin); }
    void SetSize(std::uint64_t size) override
    {
        if (in_memory_ && size > memory_limit_) Spill();
        ++version_;
        inner_->SetSize(size);
    }
    void CopyTo(IStream& target, std::uint64_t count) override { inner_->CopyTo(target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        // The memory belongs to the inner stream, so the pointer must not be used after a swap.
        return inner_->GetDirectBuffer(length, position);
    }
    const std::uint64_t* GetMemoryVersion() override { return &version_; }

    std::uint32_t GetMemoryLimit() override { return memory_limit_; }
    void SetMemoryLimit(std::uint32_t limit) override
    {
        // Set before the check, because `Spill` puts the default in its place if there is no file.
        // Raising the limit doesn't bring spilled data back.
        memory_limit_ = limit;
        if (in_memory_ && inner_->GetSize() > limit) Spill();
    }
    void MoveToMemory() override
    {
        // For a stream handed in from outside this makes a copy: later writes go to the copy and
        // no longer to that stream. The limit isn't checked here, so the next write that passes it
        // spills again.
        if (in_memory_) return;
        const StreamPtr memory = CMemoryStream::Create();
        CopyStreamData(*inner_, *memory);
        inner_ = memory;
        in_memory_ = true;
        ++version_;
    }
    void Skip(std::int32_t distance) override { SkipIn(*this, distance); }

    static void SkipIn(IStream& stream, std::int32_t distance)
    {
        // Widened before the sign is turned, as -2147483648 has no positive counterpart in 32
        // bits. Zero becomes a step back by nothing.
        if (distance > 0)
            stream.Seek(std::uint64_t(distance), SeekOrigin::Forward);
        else
            stream.Seek(std::uint64_t(-std::int64_t(distance)), SeekOrigin::Backward);
    }

private:
    void Spill()
    {
        const StreamPtr file = CreateTempFileStream();
        // Without a file the data stay in memory, and the default limit keeps smaller writes from
        // trying again each time.
        if (!file) {
            memory_limit_ = DefaultMemoryLimit;
            return;
        }
        // The inner stream is replaced only after the copy, so an error while copying leaves the
        // old one in use.
        CopyStreamData(*inner_, *file);
        inner_ = file;
        in_memory_ = false;
        ++version_;
    }

    StreamPtr inner_;
    bool in_memory_ = false;
    std::uint32_t memory_limit_ = DefaultMemoryLimit;
    std::uint64_t version_ = 1;
};

// Shows `length_` bytes of another stream from `start_` on, as a stream with a position of its
// own. The source is shared, not copied, and its position moves with each read, so nobody may
// count on it staying put. The length is taken as given: `GetSize` reports it even if the source
// is shorter.
class CStreamSection final : public CRefCounter<ISmartStream> {
public:
    CStreamSection(const StreamPtr& source, std::uint64_t start, std::uint64_t length)
        : source_(source),
          start_(start),
          length_(length)
    {}

    std::uint32_t GetKind() const override { return 3; }
    std::uint64_t GetSize() override { return length_; }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    std::uint32_t Write(const void*, std::uint32_t) override { ThrowError(Error::Library); }
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override
    {
        position_ = ResolveSeek(position_, length_, distance, origin);
    }
    void SetSize(std::uint64_t) override { ThrowError(Error::Library); }
    void CopyTo(IStream& target, std::uint64_t count) override { CopyStreamRange(*this, target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override;
    // The bytes lie in the source, so its counter is the one that tells when they move.
    const std::uint64_t* GetMemoryVersion() override { return source_->GetMemoryVersion(); }

    std::uint32_t GetMemoryLimit() override { return DefaultMemoryLimit; }
    void SetMemoryLimit(std::uint32_t) override {}
    void MoveToMemory() override;
    void Skip(std::int32_t distance) override { CSmartStream::SkipIn(*this, distance); }

private:
    StreamPtr source_;
    std::uint64_t start_;
    std::uint64_t length_;
    std::uint64_t position_ = 0;
};

std::uint32_t CStreamSection::Read(void* buffer, std::uint32_t count)
{
    const std::uint64_t wanted = start_ + position_;
    // A sum smaller than `start_` has wrapped past 64 bits, and the window would then read from
    // the front of the source.
    if (wanted < start_ || position_ >= length_) return 0;
    // Other users of the source may have moved it since the last read, so its position is compared
    // each time.
    if (source_->GetPosition() != wanted) source_->Seek(wanted);
    // A source that ends before the window begins stops at its end: there is nothing to read then.
    if (source_->GetPosition() != wanted) return 0;
    // Never past the window: at 90 of 100, a request for 50 asks the source for 10. Only what
    // really came moves the position.
    const std::uint32_t done =
        source_->Read(buffer, std::uint32_t(std::min<std::uint64_t>(count, length_ - position_)));
    position_ += done;
    return done;
}

std::uint8_t* CStreamSection::GetDirectBuffer(std::uint32_t& length, std::uint64_t position)
{
    // Set first, so that the early return also reports an empty buffer.
    length = 0;
    if (position >= length_ || start_ + position < start_) return nullptr;
    std::uint8_t* bytes = source_->GetDirectBuffer(length, start_ + position);
    // The source counts up to its own end. For a window of 50 bytes at 100 in a source of 1000,
    // position 20 can yield 880 there, cut to 30 here.
    length = std::uint32_t(std::min<std::uint64_t>(length, length_ - position));
    return bytes;
}

void CStreamSection::MoveToMemory()
{
    const StreamPtr memory = CMemoryStream::Create();
    // Saved because the copy reads through this very section and moves `position_`. Source and
    // start may change only afterwards, as `Read` needs the old ones until then.
    const std::uint64_t position = position_;
    CopyStreamData(*this, *memory);
    source_ = memory;
    start_ = 0;
    // What was really copied, which is less than before if the source ended early.
    length_ = memory->GetSize();
    position_ = std::min(position, length_);
}

} // namespace

ISmartPtr<ISmartStream> CreateMemoryStream()
{
    return MakeRef<CSmartStream>();
}

ISmartPtr<ISmartStream> CreateMemoryStream(const void* data, std::size_t size)
{
    ISmartPtr<ISmartStream> stream = CreateMemoryStream();
    // Before the cast below, which would cut a larger size to 32 bits.
    if (size > 0x7FFFFFFF) ThrowError(Error::OutOfMemory);
    // Skipped for size 0, so that `data` may be null then; the memory stream refuses a null
    // pointer even for no bytes.
    if (size) stream->Write(data, std::uint32_t(size));
    stream->Rewind();
    return stream;
}

ISmartPtr<ISmartStream> CreateSmartStream(const StreamPtr& stream)
{
    // A given stream is wrapped and stays where it is. Without one the data go to a temporary file
    // from the start, or to memory if there is no such file; only this last kind heeds the memory
    // limit.
    if (stream) return MakeRef<CSmartStream>(stream);
    const StreamPtr file = CreateTempFileStream();
    return file ? MakeRef<CSmartStream>(file) : MakeRef<CSmartStream>();
}

ISmartPtr<ISmartStream> CreateStreamSection(const StreamPtr& source, std::uint64_t start, std::uint64_t length)
{
    if (!source) ThrowError(Error::InvalidParam);
    return MakeRef<CStreamSection>(source, start, length);
}

} // namespace QV
