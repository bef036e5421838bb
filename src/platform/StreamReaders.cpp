/*
 * Reads streams in chunks, straight from their memory where they offer it and through a buffer
 * otherwise. `CStreamAccess` goes once from the start to the end and can write a changed chunk
 * back before the next one is read. `CStreamIterator` moves both ways: its position is the start
 * of the chunk plus an offset, and going beyond the chunk loads another one.
 */
#include "platform/StreamReaders.h"

#include "platform/Memory.h"

namespace QV {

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
        // Memory is handed out once: the length drops to 0 here, so the next call returns null.
        length = std::exchange(direct_length_, 0);
        return length ? direct_ : nullptr;
    }
    length = last_length_ = buffer_.empty() ? 0 : stream_->Read(buffer_.data(), std::uint32_t(buffer_.size()));
    return length ? buffer_.data() : nullptr;
}

void CStreamAccess::WriteBack()
{
    // Changes to direct memory are in the stream already. A buffered chunk needs the step back,
    // since reading it left the position behind it.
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
    LoadChunkAt(position);
}

std::uint64_t CStreamIterator::GetStreamSize()
{
    return stream_ ? stream_->GetSize() : 0;
}

void CStreamIterator::LoadChunkAt(std::uint64_t position)
{
    offset_ = chunk_size_ = 0;
    chunk_start_ = position;
    memory_version_ = stream_ ? stream_->GetMemoryVersion() : nullptr;
    if (!stream_) return;
    if (memory_version_) loaded_version_ = *memory_version_;
    chunk_ = stream_->GetDirectBuffer(chunk_size_, position);
    if (chunk_ && chunk_size_) return;
    if (buffer_.empty()) buffer_.resize(OS::GetBlockSize());
    stream_->Seek(position);
    // A seek that ends elsewhere gives an empty chunk rather than bytes from the wrong place.
    chunk_size_ = stream_->GetPosition() == position ? stream_->Read(buffer_.data(), std::uint32_t(buffer_.size())) : 0;
    chunk_ = buffer_.data();
}

// Gives 0 at the end, just as for a zero byte; whoever must tell them apart compares the position
// with the size.
std::uint8_t CStreamIterator::PeekBeyondChunk()
{
    const std::uint64_t position = GetPosition();
    if (position >= GetStreamSize()) return 0;
    LoadChunkAt(position);
    return chunk_size_ ? chunk_[0] : 0;
}

const std::uint8_t* CStreamIterator::GetAhead(std::uint32_t& length)
{
    PeekByte();
    length = offset_ < chunk_size_ ? chunk_size_ - offset_ : 0;
    return length ? chunk_ + offset_ : nullptr;
}

std::uint8_t CStreamIterator::Advance(std::uint32_t distance)
{
    const std::uint8_t current = PeekByte();
    // At offset 4090 in a chunk of 4096, a distance of 5 stays inside, 6 stops just behind the
    // chunk, and 7 loads a new one at the target.
    if (distance < chunk_size_ - offset_) {
        offset_ += distance;
        return current;
    }
    const std::uint64_t target = GetPosition() + distance;
    if (target > GetStreamSize()) ThrowError(Error::OutOfRange);
    // Standing just behind the chunk is enough: the byte there is loaded when somebody asks for it.
    if (distance == chunk_size_ - offset_)
        offset_ = chunk_size_;
    else
        LoadChunkAt(target);
    return current;
}

std::uint8_t CStreamIterator::Back(std::uint32_t distance)
{
    const std::uint8_t current = PeekByte();
    if (distance <= offset_) {
        offset_ -= distance;
        return current;
    }
    const std::uint64_t position = GetPosition();
    if (distance > position) ThrowError(Error::OutOfRange);
    const std::uint64_t target = position - distance;
    // The buffer reaches half of its size back, since whoever goes back usually goes on so.
    const std::uint64_t before = std::min<std::uint64_t>(target, OS::GetBlockSize() / 2);
    // From 8202 back by 100 with blocks of 4096, the target is 8102, the load starts at 6054 and
    // the offset becomes 2048. If the chunk turns out shorter than that, it is loaded again at the
    // target itself.
    LoadChunkAt(target - before);
    if (before <= chunk_size_)
        offset_ = std::uint32_t(before);
    else
        LoadChunkAt(target);
    return current;
}

void CStreamIterator::SetPosition(std::uint64_t position)
{
    // A stale chunk is loaded anew even when it covers the position. The end of the stream is
    // still a valid position below.
    if (!IsStale() && position >= chunk_start_ && position - chunk_start_ < chunk_size_) {
        offset_ = std::uint32_t(position - chunk_start_);
        return;
    }
    if (position > GetStreamSize()) ThrowError(Error::OutOfRange);
    LoadChunkAt(position);
}

} // namespace QV
