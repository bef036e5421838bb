/*
 * Clamps seek targets to a stream's bounds and copies bytes between streams. A copy of a whole
 * stream rewinds both sides and hands over to the range copy, which starts at the current
 * positions, takes what it can straight from the source's memory and moves the rest through a
 * buffer.
 */
#include "platform/Memory.h"
#include "platform/Stream.h"

namespace QV {

std::uint64_t ResolveSeek(std::uint64_t position, std::uint64_t size, std::uint64_t distance, SeekOrigin origin)
{
    // A file may have become shorter behind its position.
    position = std::min(position, size);
    switch (origin) {
    case SeekOrigin::Start: return std::min(distance, size);
    // Comparing with the room that is left, instead of adding first, keeps a huge distance from
    // wrapping around: from 90 of 100, a distance of 50 stops at 100.
    case SeekOrigin::Forward: return position + std::min(distance, size - position);
    case SeekOrigin::Backward: return position - std::min(distance, position);
    case SeekOrigin::End: return distance < size ? size - distance : 0;
    }
    ThrowError(Error::InvalidParam);
}

void CopyStreamData(IStream& source, IStream& target)
{
    const std::uint64_t size = source.GetSize();
    // An empty source leaves the target as it is, its position included.
    if (size == 0) return;
    const std::uint64_t position = source.GetPosition();
    source.Rewind();
    target.Rewind();
    CopyStreamRange(source, target, size);
    source.Seek(position);
    target.Seek(position);
}

/// Without the copy through a buffer where the source lies in memory.
static std::uint64_t CopyDirectly(IStream& source, IStream& target, std::uint64_t count)
{
    std::uint64_t done = 0;
    while (done < count) {
        std::uint32_t length;
        // The source isn't moved in this loop, so `done` is added here and the caller seeks past
        // these bytes afterwards.
        const std::uint8_t* bytes = source.GetDirectBuffer(length, source.GetPosition() + done);
        if (!bytes || length == 0) break;
        length = std::uint32_t(std::min<std::uint64_t>(length, count - done));
        target.Write(bytes, length);
        done += length;
    }
    return done;
}

void CopyStreamRange(IStream& source, IStream& target, std::uint64_t count)
{
    if (&source != &target) {
        const std::uint64_t done = CopyDirectly(source, target, count);
        if (done) source.Seek(done, SeekOrigin::Forward);
        count -= done;
    }
    // The inner minimum keeps the difference at 0 when the position lies behind the end.
    const std::uint64_t available = source.GetSize() - std::min(source.GetSize(), source.GetPosition());
    count = std::min(count, available);
    if (count == 0) return;
    std::vector<std::uint8_t> buffer(std::min<std::uint64_t>(count, std::max(65536u, OS::GetBlockSize())));
    while (count) {
        const std::uint32_t wanted = std::uint32_t(std::min<std::uint64_t>(count, buffer.size()));
        const std::uint32_t length = source.Read(buffer.data(), wanted);
        if (length == 0) break;
        target.Write(buffer.data(), length);
        count -= length;
    }
}

} // namespace QV
