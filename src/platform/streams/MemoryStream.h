// A growable block of bytes as a stream.
#pragma once

#include "base/ClearMemory.h"
#include "platform/Kinds.h"
#include "platform/streams/Stream.h"

namespace QV {

/// At most 2,147,483,647 bytes; beyond them code 14.
class CMemoryStream final : public CRefCounter<IStream> {
public:
    static ISmartPtr<CMemoryStream> Create() { return MakeRef<CMemoryStream>(); }
    /// Takes over a block, of which `size` bytes count.
    static ISmartPtr<CMemoryStream> Create(ClearMemory memory, std::uint64_t size);
    ~CMemoryStream() override;

    std::uint32_t GetKind() const override { return KindStream; }
    std::uint64_t GetSize() override { return size_; }
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    std::uint32_t Write(const void* data, std::uint32_t count) override;
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override;
    void SetSize(std::uint64_t size) override;
    void CopyTo(IStream& target, std::uint64_t count) override;
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t position) override;
    const std::uint64_t* GetMemoryVersion() override { return &version_; }
    std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count) override;

private:
    void Grow(std::uint64_t needed);
    void Reallocate(std::uint64_t capacity);
    void MoveTo(std::uint64_t capacity);

    /// Holds what `data_` points to when that is large.
    ClearMemory memory_;
    std::uint8_t* data_ = nullptr;
    std::uint64_t position_ = 0;
    std::uint64_t size_ = 0;
    std::uint64_t capacity_ = 0;
    std::uint64_t version_ = 1;
};

} // namespace QV
