// The one stream that all data of a document stand in.
#pragma once

#include "platform/streams/Stream.h"

namespace QV::PDF {

/// Stream data are windows on this object, so the file behind it can change (a save into its place, a move to memory)
/// without anybody noticing. Read-only. Code 0x4005 when somebody else has made the file shorter meanwhile.
class CSourceStream final : public CRefCounter<IStream> {
public:
    explicit CSourceStream(const StreamPtr& stream) : stream_(stream), size_(stream->GetSize()) {}

    /// The new stream must hold the same bytes at the places that are still read.
    void Repoint(const StreamPtr& stream)
    {
        stream_ = stream;
        size_ = stream->GetSize();
        ++version_;
    }
    const StreamPtr& GetTarget() const { return stream_; }

    std::uint32_t GetKind() const override { return 3; }
    std::uint64_t GetSize() override { return size_; }
    void Rewind() override { stream_->Rewind(); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override
    {
        // The stream may be a host's.
        const std::uint32_t done = ReadFully(*stream_, buffer, count);
        if (done == 0 && count != 0 && stream_->GetPosition() < size_) ThrowError(Error::InvalidFormat);
        return done;
    }
    std::uint32_t Write(const void*, std::uint32_t) override { ThrowError(Error::Library); }
    std::uint64_t GetPosition() override { return stream_->GetPosition(); }
    void Seek(std::uint64_t distance, SeekOrigin origin) override
    {
        stream_->Seek(distance, origin);
        const bool is_cut = origin == SeekOrigin::Start && stream_->GetPosition() < std::min(distance, size_);
        if (is_cut) ThrowError(Error::InvalidFormat);
    }
    void SetSize(std::uint64_t) override { ThrowError(Error::Library); }
    void CopyTo(IStream& target, std::uint64_t count) override { stream_->CopyTo(target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        return stream_->GetDirectBuffer(length, position);
    }
    const std::uint64_t* GetMemoryVersion() override { return &version_; }
    StreamPtr CreateView() override { return stream_->CreateView(); }
    std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count) override
    {
        const std::uint32_t done = stream_->ReadAt(position, buffer, count);
        if (done == 0 && count != 0 && position < size_) ThrowError(Error::InvalidFormat);
        return done;
    }

private:
    StreamPtr stream_;
    std::uint64_t size_;
    std::uint64_t version_ = 1;
};

} // namespace QV::PDF
