/*
 * Both readers ask the stream for its own memory first and copy into a buffer only when there is
 * none. CStreamAccess hands out chunks from front to end; with a buffer it relies on the stream's
 * position staying put between calls. CStreamIterator keeps one chunk, its start and an offset.
 * Moves inside the chunk change only the offset, while longer ones mostly just set a position,
 * whose bytes IsAtEnd then loads through LoadChunkAt. A version number remembered with the chunk
 * shows when the stream's memory has changed and the chunk must be loaded again.
 */
#include "platform/streams/StreamReaders.h"

namespace QV {

constexpr std::uint32_t SmallestRead = 4096;
constexpr std::uint32_t LargestRead = 65536;

CStreamAccess::CStreamAccess(const StreamPtr& stream, std::uint32_t maximum_buffer) : stream_(stream)
{
    if (!stream_) ThrowError(Error::InvalidParam);
    stream_->Rewind();
    direct_ = stream_->GetDirectBuffer(direct_length_, 0);
    if (!direct_) buffer_.resize(std::min<std::uint64_t>(stream_->GetSize(), maximum_buffer));
}

std::uint8_t* CStreamAccess::ReadChunk(std::uint32_t& length)
{
    if (direct_) {
        // Direct memory goes out as one chunk; the exchange leaves 0 behind, so the second call
        // reports the end.
        length = std::exchange(direct_length_, 0);
        return length ? direct_ : nullptr;
    }
    length = last_length_ = buffer_.empty() ? 0 : stream_->Read(buffer_.data(), std::uint32_t(buffer_.size()));
    return length ? buffer_.data() : nullptr;
}

void CStreamAccess::WriteBack()
{
    // Changes to direct memory are already in place. Otherwise the write ends where the read
    // ended, and the next ReadChunk goes on from there.
    if (direct_ || last_length_ == 0) return;
    stream_->Seek(last_length_, SeekOrigin::Backward);
    stream_->Write(buffer_.data(), last_length_);
}

CStreamIterator::CStreamIterator(const StreamPtr& stream) : CStreamIterator(stream, stream ? stream->GetPosition() : 0)
{}

CStreamIterator::CStreamIterator(const StreamPtr& stream, std::uint64_t position)
{
    Rebind(stream, position);
}

void CStreamIterator::Rebind(const StreamPtr& stream, std::uint64_t position)
{
    stream_ = stream;
    // The old pointer came from the former stream and must not be read any more. An end set by
    // SetEnd stays in force.
    memory_version_ = &NeverChanges;
    loaded_version_ = NeverChanges;
    JumpTo(position);
}

/// What is there is loaded when somebody asks for it.
void CStreamIterator::JumpTo(std::uint64_t position)
{
    chunk_start_ = position;
    chunk_size_ = offset_ = 0;
    has_ended_ = false;
}

bool CStreamIterator::TakeChunk(const std::uint8_t* bytes, std::uint64_t start, std::uint32_t length,
                                std::uint64_t position)
{
    // Cuts the chunk at `end_`: with start 0, length 100 and end 40, 40 bytes remain and position
    // 40 is refused. A position before `start` wraps to a huge number and is refused, too.
    length = std::uint32_t(std::min<std::uint64_t>(length, end_ - std::min(end_, start)));
    if (!bytes || position - start >= length) return false;
    chunk_ = bytes;
    chunk_start_ = start;
    chunk_size_ = length;
    offset_ = std::uint32_t(position - start);
    return true;
}

bool CStreamIterator::UseMemory(std::uint64_t start, std::uint64_t position)
{
    std::uint32_t length = 0;
    const std::uint8_t* bytes = stream_->GetDirectBuffer(length, start);
    return TakeChunk(bytes, start, length, position);
}

void CStreamIterator::SetEnd(std::uint64_t position)
{
    if (end_ == position) return;
    end_ = position;
    // The chunk was cut at the old end, so it has to be loaded anew.
    JumpTo(GetPosition());
}

bool CStreamIterator::LoadChunkAt(std::uint64_t position, std::uint32_t bytes_before)
{
    // Who jumps about reads a little at each place, who goes on reads more each time.
    const bool goes_on = chunk_size_ && position == chunk_start_ + chunk_size_;
    // Must come before JumpTo, which clears the chunk size. Reading on takes 4096, 8192 and so on,
    // up to 65536 bytes.
    const std::uint32_t wanted = goes_on ? std::min(2 * chunk_size_, LargestRead) : SmallestRead;
    JumpTo(position);
    if (!stream_) return false;
    memory_version_ = stream_->GetMemoryVersion();
    if (!memory_version_) memory_version_ = &NeverChanges;
    loaded_version_ = *memory_version_;
    // Memory from 0 on is tried first, because such a chunk also serves moves backward.
    if (UseMemory(0, position) || UseMemory(position, position)) return true;
    const std::uint64_t size = stream_->GetSize();
    if (position >= size) {
        // Without a version number growth would go unnoticed, so such a stream is asked again each
        // time.
        has_ended_ = memory_version_ != &NeverChanges;
        return false;
    }

    const std::uint32_t before = std::uint32_t(std::min<std::uint64_t>(position, bytes_before));
    stream_->Seek(position - before);
    if (stream_->GetPosition() != position - before) return false;
    // Small streams come by thousands, each with a reader of its own.
    constexpr std::uint64_t smallest_buffer = 256;
    const std::uint32_t count =
        before + std::uint32_t(std::min<std::uint64_t>(wanted, std::max(size - position, smallest_buffer)));
    // The buffer only grows. Replacing it is possible because JumpTo has already emptied the chunk
    // that may point into it.
    if (buffer_size_ < count) {
        buffer_ = std::make_unique_for_overwrite<std::uint8_t[]>(count);
        buffer_size_ = count;
    }
    const std::uint32_t length = stream_->Read(buffer_.get(), count);
    return TakeChunk(buffer_.get(), position - before, length, position);
}

std::uint8_t CStreamIterator::Advance(std::uint32_t distance)
{
    // Peeking comes first, as it may load a chunk and change the offset used below.
    const std::uint8_t current = PeekByte();
    // Landing just behind the chunk keeps it, so that LoadChunkAt sees that reading goes on.
    if (distance <= chunk_size_ - offset_) {
        offset_ += distance;
        return current;
    }
    const std::uint64_t target = GetPosition() + distance;
    if (target > GetStreamSize()) ThrowError(Error::OutOfRange);
    JumpTo(target);
    return current;
}

// With a buffer that starts at 10000, Back(1) from there loads from 5903 on, and the next 4096
// single steps back need no reading.
std::uint8_t CStreamIterator::Back(std::uint32_t distance)
{
    const std::uint8_t current = PeekByte();
    if (distance <= offset_) {
        offset_ -= distance;
        return current;
    }
    if (distance > GetPosition()) ThrowError(Error::OutOfRange);
    // Whoever goes back usually goes on so.
    LoadChunkAt(GetPosition() - distance, SmallestRead);
    return current;
}

void CStreamIterator::SetPosition(std::uint64_t position)
{
    if (position >= chunk_start_ && position - chunk_start_ < chunk_size_ && !IsStale()) {
        offset_ = std::uint32_t(position - chunk_start_);
        return;
    }
    if (position > GetStreamSize()) ThrowError(Error::OutOfRange);
    JumpTo(position);
}

} // namespace QV
