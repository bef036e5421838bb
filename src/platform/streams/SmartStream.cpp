// The temporary stream, which spills to a file when it grows, and the read-only window on another stream.
#include "platform/Kinds.h"
#include "platform/streams/MemoryStream.h"

namespace QV {

namespace {

// Less than the 2,147,483,647 bytes a `CMemoryStream` can hold, so with this limit the spill comes
// before memory refuses to grow.
constexpr std::uint32_t DefaultMemoryLimit = 0x2FFFFFFF;

/// What both kinds of smart streams share.
class CSmartBase : public CRefCounter<ISmartStream> {
public:
    std::uint32_t GetKind() const override { return KindStream; }
    void Rewind() override { Seek(0, SeekOrigin::Start); }
    void Skip(std::int32_t distance) override
    {
        // The distance is widened before its sign is turned, as -2,147,483,648 has no positive
        // counterpart in 32 bits. A distance of 0 takes the second way and goes back by nothing.
        if (distance > 0)
            Seek(std::uint64_t(distance), SeekOrigin::Forward);
        else
            Seek(std::uint64_t(-std::int64_t(distance)), SeekOrigin::Backward);
    }

protected:
    explicit CSmartBase(const StreamPtr& inner) : inner_(inner) {}

    StreamPtr inner_;
};

// Passes calls on to `inner_` and exchanges that stream when the data move between memory and
// file. The position lives in `inner_` too; `CopyStreamData` carries it over, so reading and
// writing go on at the same place.
class CSmartStream final : public CSmartBase {
public:
    CSmartStream() : CSmartBase(CMemoryStream::Create()), in_memory_(true) {}
    // A given stream counts as not in memory, whatever its kind: the limit has no effect on it
    // until `MoveToMemory` has put a copy in its place.
    explicit CSmartStream(const StreamPtr& inner) : CSmartBase(inner) {}

    std::uint64_t GetSize() override { return inner_->GetSize(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override { return inner_->Read(buffer, count); }
    // Where the write would end decides: with a limit of 1,000 and the position at 990, 10 bytes
    // stay in memory, while 20 make it spill first. `former` holds the old memory until the
    // return, when `inner_->Write` has read the data.
    std::uint32_t Write(const void* data, std::uint32_t count) override
    {
        // The data may lie in the memory that a spill leaves.
        const StreamPtr former = in_memory_ && inner_->GetPosition() + count > memory_limit_ ? Spill() : nullptr;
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
        return inner_->GetDirectBuffer(length, position);
    }
    const std::uint64_t* GetMemoryVersion() override { return &version_; }
    StreamPtr CreateView() override { return inner_->CreateView(); }
    std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count) override
    {
        return inner_->ReadAt(position, buffer, count);
    }

    std::uint32_t GetMemoryLimit() override { return memory_limit_; }
    // A lower limit works at once, but a higher one doesn't bring spilled data back. If no file
    // can be made, `Spill` puts the default in place of the value just set.
    void SetMemoryLimit(std::uint32_t limit) override
    {
        memory_limit_ = limit;
        if (in_memory_ && inner_->GetSize() > limit) Spill();
    }
    void MoveToMemory() override
    {
        if (in_memory_) return;
        const StreamPtr memory = CMemoryStream::Create();
        // The copy is complete before the exchange: if it throws, say because the data exceed what
        // a memory stream holds, `inner_` is still the old stream. The limit isn't checked here,
        // so a later write that ends beyond it spills again.
        CopyStreamData(*inner_, *memory);
        Replace(memory);
    }

private:
    /// Goes on in a temporary file and answers the memory left behind; null when there is no file to be had.
    StreamPtr Spill()
    {
        const StreamPtr file = CreateTempFileStream();
        if (!file) {
            // The data stay in memory. Going back to the default spares a stream with a small
            // limit from asking for a file again at each write beyond it.
            memory_limit_ = DefaultMemoryLimit;
            return nullptr;
        }
        CopyStreamData(*inner_, *file);
        return Replace(file);
    }
    StreamPtr Replace(const StreamPtr& inner)
    {
        ++version_;
        // This only flips, so the caller must know the side: `Spill` is called while in memory,
        // and `MoveToMemory` gets here when not.
        in_memory_ = !in_memory_;
        return std::exchange(inner_, inner);
    }

    /// Its own, since what lies below it changes.
    std::uint64_t version_ = 1;
    bool in_memory_ = false;
    std::uint32_t memory_limit_ = DefaultMemoryLimit;
};

// Positions count from `start_`, and the window keeps its own. Reads use the source's `ReadAt`,
// which leaves the source's position where it was, so several windows can take turns on one
// source.
class CStreamSection final : public CSmartBase {
public:
    CStreamSection(const StreamPtr& source, std::uint64_t start, std::uint64_t length)
        : CSmartBase(source),
          start_(start),
          length_(length)
    {}

    std::uint64_t GetSize() override { return length_; }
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
    const std::uint64_t* GetMemoryVersion() override { return inner_->GetMemoryVersion(); }
    StreamPtr CreateView() override;
    std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count) override;

    std::uint32_t GetMemoryLimit() override { return DefaultMemoryLimit; }
    // Until it is moved to memory the window holds no data of its own, and it doesn't spill, so a
    // limit is ignored.
    void SetMemoryLimit(std::uint32_t) override {}
    void MoveToMemory() override;

private:
    std::uint64_t start_;
    std::uint64_t length_;
    std::uint64_t position_ = 0;
    /// The source of a window that has moved to memory: iterators may still watch its number.
    StreamPtr watched_;
};

std::uint32_t CStreamSection::Read(void* buffer, std::uint32_t count)
{
    const std::uint32_t done = ReadAt(position_, buffer, count);
    position_ += done;
    return done;
}

std::uint32_t CStreamSection::ReadAt(std::uint64_t position, void* buffer, std::uint32_t count)
{
    const std::uint64_t wanted = start_ + position;
    // A sum smaller than `start_` has wrapped past 64 bits. In a window of 50 bytes from 100 on, a
    // read of 30 at position 40 becomes one of 10 at 140.
    if (wanted < start_ || position >= length_) return 0;
    return inner_->ReadAt(wanted, buffer, std::uint32_t(std::min<std::uint64_t>(count, length_ - position)));
}

std::uint8_t* CStreamSection::GetDirectBuffer(std::uint32_t& length, std::uint64_t position)
{
    length = 0;
    if (position >= length_ || start_ + position < start_) return nullptr;
    std::uint8_t* bytes = inner_->GetDirectBuffer(length, start_ + position);
    // The source counts up to its own end, which may lie behind that of the window.
    length = std::uint32_t(std::min<std::uint64_t>(length, length_ - position));
    return bytes;
}

StreamPtr CStreamSection::CreateView()
{
    // Of a source that can't be shared only this part is copied.
    const StreamPtr source = inner_->CreateView();
    // Null makes `CreateStreamView` copy through this window, and so just its part.
    return source ? MakeRef<CStreamSection>(source, start_, length_) : nullptr;
}

void CStreamSection::MoveToMemory()
{
    const StreamPtr memory = CMemoryStream::Create();
    // Reads through the window itself, so `inner_` and `start_` may change only afterwards.
    CopyStreamData(*this, *memory);
    watched_ = std::exchange(inner_, memory);
    start_ = 0;
    // What was really there replaces what was promised: a window of 100 bytes with 60 behind its
    // start shrinks to 60, and a position of 80 moves to 60 with it.
    length_ = memory->GetSize();
    position_ = std::min(position_, length_);
}

} // namespace

ISmartPtr<ISmartStream> CreateMemoryStream()
{
    return MakeRef<CSmartStream>();
}

ISmartPtr<ISmartStream> CreateMemoryStream(const void* data, std::size_t size)
{
    ISmartPtr<ISmartStream> stream = CreateMemoryStream();
    if (size > 0x7FFFFFFF) ThrowError(Error::OutOfMemory);
    // Setting the size first allocates the memory in one step. A size above the default limit
    // spills here, before any byte is copied.
    stream->SetSize(size);
    if (size) stream->Write(data, std::uint32_t(size));
    stream->Rewind();
    return stream;
}

ISmartPtr<ISmartStream> CreateSmartStream(const StreamPtr& stream)
{
    if (stream) return MakeRef<CSmartStream>(stream);
    const StreamPtr file = CreateTempFileStream();
    // Over a file the stream starts as not in memory, so its limit matters only after
    // `MoveToMemory`; the fallback starts in memory with the default limit.
    return file ? MakeRef<CSmartStream>(file) : MakeRef<CSmartStream>();
}

ISmartPtr<ISmartStream> CreateStreamSection(const StreamPtr& source, std::uint64_t start, std::uint64_t length)
{
    if (!source) ThrowError(Error::InvalidParam);
    return MakeRef<CStreamSection>(source, start, length);
}

} // namespace QV
