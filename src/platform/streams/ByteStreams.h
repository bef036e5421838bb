// Our streams as the system layers see them.
#pragma once

#include "platform/streams/Stream.h"
#include "system/ByteStream.h"

namespace QV {

class CStreamSource final : public IByteSource {
public:
    explicit CStreamSource(StreamPtr stream) : stream_(std::move(stream)) {}

    std::uint64_t GetSize() override { return stream_->GetSize(); }
    std::size_t ReadAt(std::uint64_t position, void* buffer, std::size_t count) override
    {
        if (stream_->GetPosition() != position) stream_->Seek(position);
        // A seek stops at the end.
        if (stream_->GetPosition() != position) return 0;
        constexpr std::size_t most = 1 << 30;
        return stream_->Read(buffer, std::uint32_t(count < most ? count : most));
    }

private:
    StreamPtr stream_;
};

/// Writes at the stream's position; the stream must outlive it.
class CStreamSink final : public IByteSink {
public:
    explicit CStreamSink(IStream& stream) : stream_(stream) {}

    void Write(const void* data, std::size_t count) override
    {
        const char* bytes = static_cast<const char*>(data);
        constexpr std::size_t most = 1 << 30;
        for (; count > most; bytes += most, count -= most) stream_.Write(bytes, std::uint32_t(most));
        stream_.Write(bytes, std::uint32_t(count));
    }

private:
    IStream& stream_;
};

} // namespace QV
