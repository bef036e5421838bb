#include "codecs/packages/ZipInflater.h"

#include <algorithm>
#include <vector>

namespace QV::ZIP {

CInflatingStream::CInflatingStream(StreamPtr source, std::uint64_t size)
    : source_(std::move(source)),
      size_(size),
      piece_(new std::uint8_t[PieceSize])
{
    if (inflateInit2(&library_, -MAX_WBITS) != Z_OK) ThrowError(Error::Library);
    source_->Rewind();
}

CInflatingStream::~CInflatingStream()
{
    inflateEnd(&library_);
}

void CInflatingStream::Restart()
{
    inflateReset(&library_);
    library_.avail_in = 0;
    source_->Rewind();
    unpacked_ = 0;
}

std::uint32_t CInflatingStream::Read(void* buffer, std::uint32_t count)
{
    if (position_ < unpacked_) Restart();
    std::uint8_t skipped[PieceSize];
    while (unpacked_ < position_)
        if (!Unpack(skipped, std::uint32_t(std::min<std::uint64_t>(PieceSize, position_ - unpacked_)))) return 0;
    const std::uint32_t done = Unpack(buffer, count);
    position_ += done;
    return done;
}

std::uint32_t CInflatingStream::Unpack(void* buffer, std::uint32_t count)
{
    count = std::uint32_t(std::min<std::uint64_t>(count, size_ - unpacked_));
    library_.next_out = static_cast<Bytef*>(buffer);
    library_.avail_out = count;
    for (int result = Z_OK; library_.avail_out && result == Z_OK;) {
        if (!library_.avail_in) {
            library_.next_in = piece_.get();
            library_.avail_in = source_->Read(piece_.get(), PieceSize);
        }
        // Called at the end of the data too: the library may still hold the last bytes.
        result = inflate(&library_, Z_NO_FLUSH);
    }
    const std::uint32_t done = count - library_.avail_out;
    unpacked_ += done;
    return done;
}

void CInflatingStream::CopyTo(IStream& target, std::uint64_t count)
{
    std::vector<std::uint8_t> buffer(65536);
    while (count) {
        const std::uint32_t done = Read(buffer.data(), std::uint32_t(std::min<std::uint64_t>(buffer.size(), count)));
        if (!done) return;
        target.Write(buffer.data(), done);
        count -= done;
    }
}

} // namespace QV::ZIP
