#include "platform/streams/BufferedStreamWriter.h"

#include "platform/Log.h"

#include <algorithm>

namespace QV {

static constexpr std::size_t BufferSize = 32768;

CBufferedStreamWriter::CBufferedStreamWriter(IStream& stream)
    : stream_(&stream),
      size_(BufferSize),
      buffer_(new std::uint8_t[BufferSize])
{}

CBufferedStreamWriter::~CBufferedStreamWriter()
{
    try {
        Flush();
    } catch (const std::exception& error) {
        Log::WriteLine(1, "Buffered bytes are lost: ", error.what());
    }
}

IStream& CBufferedStreamWriter::Flush()
{
    // What failed once is not tried again.
    const std::size_t count = std::exchange(used_, 0);
    if (count) stream_->Write(buffer_.get(), std::uint32_t(count));
    return *stream_;
}

void CBufferedStreamWriter::WriteLarge(const void* data, std::size_t count)
{
    Flush();
    if (count <= size_) return Write(data, count);
    const std::uint8_t* bytes = static_cast<const std::uint8_t*>(data);
    constexpr std::size_t most = 1 << 30;
    for (std::size_t part; count; bytes += part, count -= part) {
        part = std::min(count, most);
        stream_->Write(bytes, std::uint32_t(part));
    }
}

} // namespace QV
