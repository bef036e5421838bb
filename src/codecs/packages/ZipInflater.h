// Unpacks while it is read.
#pragma once

#include "platform/streams/Stream.h"

#include <memory>
#include <zlib.h>

namespace QV::ZIP {

/// Made for reading forwards; going back begins anew. Read-only: code 0x4008 for a change.
class CInflatingStream final : public CRefCounter<IStream> {
public:
    /// Raw deflated data, and the size that they are said to have.
    CInflatingStream(StreamPtr source, std::uint64_t size);
    ~CInflatingStream() override;

    std::uint64_t GetSize() override { return size_; }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    std::uint32_t Write(const void*, std::uint32_t) override { ThrowError(Error::InvalidUse); }
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override
    {
        position_ = ResolveSeek(position_, size_, distance, origin);
    }
    void SetSize(std::uint64_t) override { ThrowError(Error::InvalidUse); }
    void CopyTo(IStream& target, std::uint64_t count) override;
    std::uint8_t* GetDirectBuffer(std::uint32_t&, std::uint64_t) override { return nullptr; }

private:
    static constexpr std::uint32_t PieceSize = 4096;

    void Restart();
    std::uint32_t Unpack(void* buffer, std::uint32_t count);

    StreamPtr source_;
    std::uint64_t size_;
    std::uint64_t position_ = 0;
    /// How far it has come. It follows the position only to read there, so that a step aside and back costs nothing.
    std::uint64_t unpacked_ = 0;
    z_stream library_{};
    std::unique_ptr<std::uint8_t[]> piece_;
};

} // namespace QV::ZIP
