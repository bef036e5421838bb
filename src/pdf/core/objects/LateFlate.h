// Stream data that are packed only when somebody asks for them so.
#pragma once

#include "platform/Kinds.h"
#include "platform/streams/Stream.h"

namespace QV::PDF {

/// Reads as what Flate makes of some data. Packing them takes longer than all else about a small font or page, and
/// those who convert a document to show it never save it.
class CLateFlate final : public CRefCounter<IStream> {
public:
    /// Copies the data. Null when too much waits for being packed already: plain data take several times the memory.
    static StreamPtr Create(const StreamPtr& plain);
    explicit CLateFlate(const StreamPtr& plain);
    ~CLateFlate() override;

    /// Null once they are packed.
    const StreamPtr& GetPlainData() const { return plain_; }

    std::uint32_t GetKind() const override { return KindStream; }
    std::uint64_t GetSize() override { return Pack().GetSize(); }
    void Rewind() override { Seek(0, SeekOrigin::Start); }
    std::uint32_t Read(void* buffer, std::uint32_t count) override { return Pack().Read(buffer, count); }
    std::uint32_t Write(const void* data, std::uint32_t count) override { return Pack().Write(data, count); }
    std::uint64_t GetPosition() override { return packed_ ? packed_->GetPosition() : 0; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override
    {
        if (packed_ || distance || origin != SeekOrigin::Start) Pack().Seek(distance, origin);
    }
    void SetSize(std::uint64_t size) override { Pack().SetSize(size); }
    void CopyTo(IStream& target, std::uint64_t count) override { Pack().CopyTo(target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override
    {
        return Pack().GetDirectBuffer(length, position);
    }
    const std::uint64_t* GetMemoryVersion() override { return Pack().GetMemoryVersion(); }
    StreamPtr CreateView() override { return Pack().CreateView(); }
    std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count) override
    {
        return Pack().ReadAt(position, buffer, count);
    }

private:
    IStream& Pack();
    void LetGo();

    StreamPtr plain_, packed_;
    std::uint64_t size_;
};

} // namespace QV::PDF
