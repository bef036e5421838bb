// Many small pieces into a stream with few calls.
#pragma once

#include "platform/streams/Stream.h"

#include <cstring>
#include <memory>
#include <string_view>

namespace QV {

/// Call `Flush` when all is written: an error can't be reported from the destructor, which writes the rest as a last
/// resort only and puts failures into the log.
class CBufferedStreamWriter {
public:
    /// Writes at the stream's position.
    explicit CBufferedStreamWriter(IStream& stream);
    ~CBufferedStreamWriter();
    CBufferedStreamWriter(const CBufferedStreamWriter&) = delete;
    CBufferedStreamWriter& operator=(const CBufferedStreamWriter&) = delete;

    IStream& Flush();
    /// That of the stream and what waits here.
    std::uint64_t GetPosition() { return stream_->GetPosition() + used_; }

    void Write(const void* data, std::size_t count)
    {
        if (count > size_ - used_) return WriteLarge(data, count);
        std::memcpy(buffer_.get() + used_, data, count);
        used_ += count;
    }
    void Write(std::string_view bytes) { Write(bytes.data(), bytes.size()); }
    void WriteByte(std::uint8_t value)
    {
        if (used_ == size_) Flush();
        buffer_[used_++] = value;
    }
    /// The lowest byte first.
    void WriteUInt16(std::uint16_t value)
    {
        WriteByte(std::uint8_t(value));
        WriteByte(std::uint8_t(value >> 8));
    }
    void WriteUInt32(std::uint32_t value)
    {
        WriteUInt16(std::uint16_t(value));
        WriteUInt16(std::uint16_t(value >> 16));
    }
    void WriteText(std::u16string_view text)
    {
        for (const char16_t unit : text) WriteUInt16(unit);
    }

private:
    void WriteLarge(const void* data, std::size_t count);

    StreamPtr stream_;
    std::size_t size_;
    std::size_t used_ = 0;
    std::unique_ptr<std::uint8_t[]> buffer_;
};

} // namespace QV
