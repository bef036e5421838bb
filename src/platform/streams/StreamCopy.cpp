/*
 * Holds the seeking and copying rules that the stream classes share. A copy first takes what the
 * source offers as direct memory and reads the rest through a buffer. Sizes count as promises:
 * loops end when a source gives nothing more, even if its size announced more. `CopyStreamData`
 * replaces the whole content and restores positions, while `CopyStreamRange` works from the
 * current ones and moves them.
 */
#include "platform/streams/Stream.h"

namespace QV {

constexpr std::uint32_t CopyBufferSize = 256 * 1024;

// Each distance is capped by the room left in its direction, so no sum or difference can wrap.
// With size 100 and position 90, 20 forward gives 100, 95 backward gives 0, and 30 from the end
// gives 70.
std::uint64_t ResolveSeek(std::uint64_t position, std::uint64_t size, std::uint64_t distance, SeekOrigin origin)
{
    // A file may have become shorter behind its position.
    position = std::min(position, size);
    switch (origin) {
    case SeekOrigin::Start: return std::min(distance, size);
    case SeekOrigin::Forward: return position + std::min(distance, size - position);
    case SeekOrigin::Backward: return position - std::min(distance, position);
    case SeekOrigin::End: return distance < size ? size - distance : 0;
    }
    // Reached by numbers outside the enumeration, which hosts can pass by a cast.
    ThrowError(Error::InvalidParam);
}

StreamPtr CreateStreamView(IStream& stream)
{
    if (StreamPtr view = stream.CreateView()) return view;
    const StreamPtr copy = CreateMemoryStream();
    CopyStreamData(stream, *copy);
    // `CopyStreamData` leaves the copy at the source's position, but a view starts at 0.
    copy->Rewind();
    return copy;
}

void CopyStreamData(IStream& source, IStream& target)
{
    if (source.GetSize() == 0) return;
    const std::uint64_t position = source.GetPosition();
    source.Rewind();
    target.Rewind();
    CopyStreamRange(source, target, source.GetSize());
    // Cuts off what remains of longer old content: 60 bytes copied over 100 leave 60.
    if (target.GetPosition() < target.GetSize()) target.SetSize(target.GetPosition());
    source.Seek(position);
    target.Seek(position);
}

/// Copies what the source has in memory, without a buffer between.
static std::uint64_t CopyFromMemory(IStream& source, IStream& target, std::uint64_t count)
{
    const std::uint64_t start = source.GetPosition();
    std::uint64_t done = 0;
    while (done < count) {
        std::uint32_t length = 0;
        // Asked anew for each piece, since a write to the target may move the source's memory, and
        // one length can't exceed 32 bits.
        const std::uint8_t* bytes = source.GetDirectBuffer(length, start + done);
        if (!bytes || length == 0) break;
        length = std::uint32_t(std::min<std::uint64_t>(length, count - done));
        target.Write(bytes, length);
        done += length;
    }
    return done;
}

void CopyStreamRange(IStream& source, IStream& target, std::uint64_t count)
{
    if (&source == &target) return;
    const std::uint64_t start = source.GetPosition();
    count = std::min(count, source.GetSize() - std::min(source.GetSize(), start));
    const std::uint64_t target_start = target.GetPosition();
    std::uint64_t done = CopyFromMemory(source, target, count);
    // Direct access didn't move the source, so its position is brought up to the bytes already
    // copied.
    source.Seek(start + done);
    if (done == count) return;
    const std::uint64_t buffer_size = std::min<std::uint64_t>(count - done, CopyBufferSize);
    const auto buffer = std::make_unique_for_overwrite<std::uint8_t[]>(buffer_size);
    while (done < count) {
        const std::uint64_t wanted = std::min<std::uint64_t>(count - done, buffer_size);
        const std::uint32_t length = source.Read(buffer.get(), std::uint32_t(wanted));
        if (length == 0) break;
        // A source that stands on the target shares its position.
        if (target.GetPosition() != target_start + done) target.Seek(target_start + done);
        target.Write(buffer.get(), length);
        done += length;
    }
}

std::string ReadStreamPart(IStream& source, std::uint64_t start, std::uint64_t length)
{
    // A stream may promise more than it has.
    constexpr std::uint64_t step = 1 << 24;
    const std::uint64_t end = source.GetSize(), size = std::min(end - std::min(start, end), length);
    std::string bytes;
    while (bytes.size() < size) {
        const std::size_t used = bytes.size();
        const std::uint32_t wanted = std::uint32_t(std::min(size - used, step));
        // Memory grows by at most 16,777,216 bytes at a time, so a source that promises far more
        // than it has doesn't cause one huge allocation.
        bytes.resize(used + wanted);
        const std::uint32_t read = source.ReadAt(start + used, bytes.data() + used, wanted);
        // Drops the part that wasn't filled; a short read means the source has ended.
        bytes.resize(used + read);
        if (read < wanted) break;
    }
    return bytes;
}

std::string ReadWholeStream(IStream& source, std::uint64_t limit)
{
    std::string bytes = ReadStreamPart(source, 0, limit);
    // `ReadStreamPart` left the position alone, so it is moved here.
    source.Seek(bytes.size());
    return bytes;
}

} // namespace QV
