// Reading a stream in chunks, or byte by byte in both directions.
#pragma once

#include "platform/streams/Stream.h"

#include <memory>
#include <vector>

namespace QV {

/// Hands out a whole stream piece by piece, without copying where the stream lies in memory.
class CStreamAccess {
public:
    CStreamAccess(const StreamPtr& stream, std::uint32_t maximum_buffer);
    /// The next chunk and its length; null at the end.
    std::uint8_t* ReadChunk(std::uint32_t& length);
    /// Writes the chunk read last, as the caller changed it, back to its place.
    void WriteBack();

private:
    StreamPtr stream_;
    std::vector<std::uint8_t> buffer_;
    std::uint8_t* direct_ = nullptr;
    std::uint32_t direct_length_ = 0;
    std::uint32_t last_length_ = 0;
};

/// Walks a stream byte by byte, the parsers' way of reading. Positions are those of the stream, whose own position it
/// moves at will. Moving past either end throws 0x4003 and changes nothing.
///
/// Writing to the stream meanwhile is allowed: the iterator notices when memory has moved.
class CStreamIterator {
public:
    /// Starts at the stream's current position.
    explicit CStreamIterator(const StreamPtr& stream);
    CStreamIterator(const StreamPtr& stream, std::uint64_t position);
    virtual ~CStreamIterator() = default;
    CStreamIterator(const CStreamIterator&) = delete;
    CStreamIterator& operator=(const CStreamIterator&) = delete;

    /// These answer the byte at the current position and then move.
    std::uint8_t Next()
    {
        if (IsAtEnd()) ThrowError(Error::OutOfRange);
        return chunk_[offset_++];
    }
    std::uint8_t Prev() { return Back(1); }
    std::uint8_t Advance(std::uint32_t distance);
    std::uint8_t Back(std::uint32_t distance);
    /// The current byte, 0 at the end.
    std::uint8_t PeekByte() { return IsAtEnd() ? 0 : chunk_[offset_]; }
    /// No byte is left, even if the stream promises more.
    bool IsAtEnd()
    {
        if (offset_ < chunk_size_ && !IsStale()) return false;
        return (has_ended_ && !IsStale()) || !LoadChunkAt(GetPosition());
    }

    std::uint64_t GetPosition() const { return chunk_start_ + offset_; }
    void SetPosition(std::uint64_t position);
    /// The stream counts as ended there from now on; `NoEnd` stands for its real end.
    void SetEnd(std::uint64_t position);
    static constexpr std::uint64_t NoEnd = ~std::uint64_t(0);
    std::uint64_t GetEnd() const { return end_; }
    std::uint64_t GetStreamSize() const { return stream_ ? stream_->GetSize() : 0; }
    /// Goes on in another stream, at the given position.
    void Rebind(const StreamPtr& stream, std::uint64_t position);
    const StreamPtr& GetStream() const { return stream_; }

protected:
    /// The bytes from the current position to the end of what is in memory, for scanning without a call a byte; follow
    /// with `Advance` or `Skip`. Empty only at the end of the stream.
    const std::uint8_t* GetAhead(std::uint32_t& length)
    {
        length = IsAtEnd() ? 0 : chunk_size_ - offset_;
        return length ? chunk_ + offset_ : nullptr;
    }
    /// Over bytes that `GetAhead` has just shown.
    void Skip(std::uint32_t count) { offset_ += count; }

private:
    static constexpr std::uint64_t NeverChanges = 0;

    bool IsStale() const { return *memory_version_ != loaded_version_; }
    /// Makes `position` the current one and loads what is there; false when there is nothing.
    bool LoadChunkAt(std::uint64_t position, std::uint32_t bytes_before = 0);
    bool TakeChunk(const std::uint8_t* bytes, std::uint64_t start, std::uint32_t length, std::uint64_t position);
    bool UseMemory(std::uint64_t start, std::uint64_t position);
    void JumpTo(std::uint64_t position);

    StreamPtr stream_;
    const std::uint8_t* chunk_ = nullptr;
    std::uint32_t offset_ = 0;
    std::uint32_t chunk_size_ = 0;
    std::uint64_t chunk_start_ = 0;
    std::uint64_t end_ = NoEnd;
    const std::uint64_t* memory_version_ = &NeverChanges;
    std::uint64_t loaded_version_ = NeverChanges;
    /// Nothing is at the current position while the memory stays as it is: parsers ask for it again and again.
    bool has_ended_ = false;
    std::unique_ptr<std::uint8_t[]> buffer_;
    std::uint32_t buffer_size_ = 0;
};

} // namespace QV
