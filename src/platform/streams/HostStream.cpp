// Streams of hosts, as the library needs them.
#include "platform/Kinds.h"
#include "platform/streams/Stream.h"

namespace QV {

namespace {

// Passes calls on to a host's stream and adds two things that readers rely on: reads that fill
// their count, and a version number even if the host keeps none.
class CHostStream final : public CRefCounter<IStream> {
public:
    explicit CHostStream(const StreamPtr& stream) : stream_(stream) {}

    std::uint32_t GetKind() const override { return KindStream; }
    std::uint64_t GetSize() override { return stream_->GetSize(); }
    void Rewind() override { stream_->Rewind(); }
    // If the host answers 60 bytes for 100, `ReadFully` asks for the other 40; an answer of 0 ends
    // the loop.
    std::uint32_t Read(void* buffer, std::uint32_t count) override { return ReadFully(*stream_, buffer, count); }
    std::uint32_t Write(const void* data, std::uint32_t count) override
    {
        ++version_;
        return stream_->Write(data, count);
    }
    std::uint64_t GetPosition() override { return stream_->GetPosition(); }
    void Seek(std::uint64_t distance, SeekOrigin origin) override { stream_->Seek(distance, origin); }
    void SetSize(std::uint64_t size) override
    {
        ++version_;
        stream_->SetSize(size);
    }
    // Goes through this object's `Read` rather than the host's `CopyTo`, so short answers are made
    // up for here too.
    void CopyTo(IStream& target, std::uint64_t count) override { CopyStreamRange(*this, target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        return stream_->GetDirectBuffer(length, position);
    }
    const std::uint64_t* GetMemoryVersion() override
    {
        const std::uint64_t* own = stream_->GetMemoryVersion();
        // Counted up before a write or resize is passed on, so one that throws halfway counts as a
        // change.
        return own ? own : &version_;
    }
    StreamPtr CreateView() override { return stream_->CreateView(); }

private:
    StreamPtr stream_;
    std::uint64_t version_ = 1;
};

} // namespace

StreamPtr TakeHostStream(const StreamPtr& stream)
{
    // A stream that is wrapped already comes back itself, not in a second wrapper.
    const bool is_taken = !stream || dynamic_cast<CHostStream*>(stream.Get());
    return is_taken ? stream : MakeRef<CHostStream>(stream);
}

} // namespace QV
