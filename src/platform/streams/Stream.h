// The one kind of byte stream of the system: files, memory, temporary data, and windows on other streams.
#pragma once

#include "base/RefObject.h"

#include <cstdint>
#include <string>

namespace QV {

/// Distances are never negative; the origin says which way they count.
enum class SeekOrigin : std::uint32_t { Start = 1, Forward = 2, Backward = 3, End = 4 };

class ISequentialStream : public IRefObject {
public:
    virtual std::uint64_t GetSize() = 0;
    virtual void Rewind() = 0;
    /// Fills the whole count unless the end comes first; answers the number of bytes read. A host's own stream may
    /// answer fewer: it is wrapped where it enters, see `TakeHostStream`.
    virtual std::uint32_t Read(void* buffer, std::uint32_t count) = 0;
    /// Writes everything or throws.
    virtual std::uint32_t Write(const void* data, std::uint32_t count) = 0;
};

/// Reads until the count is filled or the end has come, for those who can't be sure of a stream.
inline std::uint32_t ReadFully(ISequentialStream& stream, void* buffer, std::uint32_t count)
{
    std::uint32_t done = 0;
    while (done < count) {
        const std::uint32_t length = stream.Read(static_cast<std::uint8_t*>(buffer) + done, count - done);
        if (length == 0) break;
        done += length;
    }
    return done;
}

/// A stream with a position, which always lies between 0 and the size. One thread at a time.
class IStream : public ISequentialStream {
public:
    virtual std::uint64_t GetPosition() = 0;
    /// Stops at the start and at the end. Code 0x4007 for an unknown origin.
    virtual void Seek(std::uint64_t distance, SeekOrigin origin = SeekOrigin::Start) = 0;
    /// Bytes added by growth have no defined value.
    virtual void SetSize(std::uint64_t size) = 0;
    /// Copies from here on, at most what is there. Moves the position of a file, but not that of a memory stream: seek
    /// before each copy.
    virtual void CopyTo(IStream& target, std::uint64_t count) = 0;
    /// The stream's own bytes from `position` to its end, or null when it has none in memory. They stay there until the
    /// next change of the stream.
    virtual std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) = 0;
    /// A number that changes whenever a pointer from `GetDirectBuffer` may have become invalid, and when bytes may have
    /// changed that were read from a stream without one. It lives as long as the stream; null for streams that never
    /// change.
    virtual const std::uint64_t* GetMemoryVersion() { return nullptr; }
    /// What `CreateStreamView` gives; null for streams whose bytes must be copied for that.
    virtual ISmartPtr<IStream> CreateView() { return nullptr; }
    /// Reads from a place and leaves the position where it was: windows read so.
    virtual std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count)
    {
        const std::uint64_t former = GetPosition();
        Seek(position);
        // A seek stops at the end.
        const std::uint32_t done = GetPosition() == position ? ReadFully(*this, buffer, count) : 0;
        Seek(former);
        return done;
    }
};

/// A stream that moves its data to a temporary file when they outgrow its memory limit.
class ISmartStream : public IStream {
public:
    virtual std::uint32_t GetMemoryLimit() = 0;
    virtual void SetMemoryLimit(std::uint32_t limit) = 0;
    /// Brings all data back into memory. A window on another stream becomes one on a copy of its part.
    virtual void MoveToMemory() = 0;
    virtual void Skip(std::int32_t distance) = 0;
};

using StreamPtr = ISmartPtr<IStream>;

/// The temporary stream of the whole system: in memory, and in a file when it grows beyond 805,306,367 bytes or the
/// limit set.
ISmartPtr<ISmartStream> CreateMemoryStream();
/// A memory stream with these bytes, at position 0.
ISmartPtr<ISmartStream> CreateMemoryStream(const void* data, std::size_t size);
/// Over the given stream; over a new temporary file when there is none, or in memory when no file can be made.
ISmartPtr<ISmartStream> CreateSmartStream(const StreamPtr& stream);
/// A read-only window. It may promise more than its source holds; reading then ends where the source does.
ISmartPtr<ISmartStream> CreateStreamSection(const StreamPtr& source, std::uint64_t start, std::uint64_t length);
/// Every entrance for streams of hosts passes them through this: reads of what comes out fill their count. Null stays
/// null.
StreamPtr TakeHostStream(const StreamPtr& stream);
/// The same bytes for another thread, with a position of their own. Reading, saving or closing the stream doesn't
/// disturb them: a file is shared, what lies in memory is copied.
StreamPtr CreateStreamView(IStream& stream);
/// A file that vanishes when it is closed; null (and a line in the log) when none can be made.
StreamPtr CreateTempFileStream();

/// Where a seek ends: never before the start or behind the size. For those who implement streams.
std::uint64_t ResolveSeek(std::uint64_t position, std::uint64_t size, std::uint64_t distance, SeekOrigin origin);

/// Gives the target the content and the position of the source. An empty source changes nothing.
void CopyStreamData(IStream& source, IStream& target);
/// Copies from the source's position to the target's, and moves both; at most what is there.
void CopyStreamRange(IStream& source, IStream& target, std::uint64_t count);
/// At most so many bytes from a place on. The position stays where it was.
std::string ReadStreamPart(IStream& source, std::uint64_t start, std::uint64_t length);
/// All bytes from the start on, at most so many. Leaves the position behind them.
std::string ReadWholeStream(IStream& source, std::uint64_t limit = ~std::uint64_t(0));

} // namespace QV
