/*
 * Wraps a stream and keeps a position of its own, which may run past the end of the wrapped one.
 * Each read or write first seeks the wrapped stream to that position, since whoever got it from
 * `GetComStream` can move it in between. A write behind the end first fills the space up to the
 * position with zeros. Copying goes through `Read`, because no direct buffer is given out.
 */
#include "platform/streams/ComStream.h"

#include "base/Guards.h"

namespace QV {

namespace {

class CComStream final : public CRefCounter<IComStream> {
public:
    explicit CComStream(const StreamPtr& stream) : stream_(stream) {}

    std::uint64_t GetSize() override { return stream_->GetSize(); }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override
    {
        // The wrapped stream's seek stops at its size, so a position behind the end must not reach
        // it.
        if (position_ >= GetSize()) return 0;
        stream_->Seek(position_);
        const std::uint32_t done = ReadFully(*stream_, buffer, count);
        position_ += done;
        return done;
    }
    std::uint32_t Write(const void* data, std::uint32_t count) override
    {
        // An empty write returns before the gap is filled, so it leaves the size alone even with
        // the position behind the end.
        if (count == 0) return 0;
        FillGap();
        ++version_;
        stream_->Seek(position_);
        const std::uint32_t done = stream_->Write(data, count);
        position_ += done;
        return done;
    }
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override
    {
        // Only steps back have an end to stop at.
        if (origin == SeekOrigin::Start)
            position_ = distance;
        else if (origin == SeekOrigin::Forward)
            position_ = AddSizes(position_, distance);
        else if (origin == SeekOrigin::Backward)
            position_ -= std::min(distance, position_);
        else
            position_ = ResolveSeek(0, GetSize(), distance, origin);
    }
    void SetSize(std::uint64_t size) override
    {
        ++version_;
        stream_->SetSize(size);
    }
    void CopyTo(IStream& target, std::uint64_t count) override
    {
        // Behind the end the inner minimum makes the rest 0, where a plain subtraction would wrap
        // to a huge number.
        if (count > GetSize() - std::min(GetSize(), position_)) ThrowError(Error::InvalidParam);
        CopyStreamRange(*this, target, count);
    }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t) override
    {
        length = 0;
        return nullptr;
    }
    const std::uint64_t* GetMemoryVersion() override { return &version_; }
    StreamPtr GetComStream() override { return stream_; }

private:
    void FillGap()
    {
        if (GetSize() >= position_) return;
        const std::vector<char> zeros(65536);
        // With size 100 and position 100,100 this takes two passes, of 65,536 and 34,464 zeros.
        for (std::uint64_t size = GetSize(); size < position_; size = GetSize()) {
            stream_->Seek(size);
            stream_->Write(zeros.data(), std::uint32_t(std::min<std::uint64_t>(zeros.size(), position_ - size)));
        }
    }

    StreamPtr stream_;
    std::uint64_t position_ = 0;
    std::uint64_t version_ = 1;
};

} // namespace

ISmartPtr<IComStream> CreateComStream(const StreamPtr& stream)
{
    if (!stream) ThrowError(Error::InvalidParam);
    return MakeRef<CComStream>(stream);
}

} // namespace QV
