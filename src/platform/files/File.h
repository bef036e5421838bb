// The file stream, for the file service and the saving guard alone; others see `IFile` of
// `platform/files/FileSystem.h`.
#pragma once

#include "platform/Kinds.h"
#include "platform/files/FileSystem.h"

#include <memory>
#include <unistd.h>

namespace QV::OS {

/// The code for an `errno` value, never 0.
std::uint32_t GetErrorCodeOf(int error_number);

/// An open descriptor that several streams share, on several threads too.
class CHandle {
public:
    explicit CHandle(int descriptor) : descriptor_(descriptor) {}
    ~CHandle() { close(descriptor_); }
    CHandle(const CHandle&) = delete;
    CHandle& operator=(const CHandle&) = delete;
    int Get() const { return descriptor_; }

private:
    int descriptor_;
};

class CFile final : public CRefCounter<IFile> {
public:
    explicit CFile(std::shared_ptr<CHandle> handle) : handle_(std::move(handle)) {}

    std::uint32_t GetKind() const override { return KindStream; }
    std::uint64_t GetSize() override;
    void Rewind() override { position_ = 0; }
    std::uint32_t Read(void* buffer, std::uint32_t count) override;
    std::uint32_t Write(const void* data, std::uint32_t count) override;
    std::uint64_t GetPosition() override { return position_; }
    void Seek(std::uint64_t distance, SeekOrigin origin) override;
    void SetSize(std::uint64_t size) override;
    void CopyTo(IStream& target, std::uint64_t count) override { CopyStreamRange(*this, target, count); }
    std::uint8_t* GetDirectBuffer(std::uint32_t& length, std::uint64_t) override
    {
        length = 0;
        return nullptr;
    }
    std::uint32_t GetLastError() const override { return last_error_; }
    const std::uint64_t* GetMemoryVersion() override { return &version_; }
    StreamPtr CreateView() override { return MakeRef<CFile>(handle_); }
    std::uint32_t ReadAt(std::uint64_t position, void* buffer, std::uint32_t count) override;

private:
    [[noreturn]] void Fail(std::uint32_t code)
    {
        last_error_ = code;
        ThrowError(code);
    }

    std::shared_ptr<CHandle> handle_;
    std::uint64_t position_ = 0;
    std::uint64_t version_ = 1;
    std::uint32_t last_error_ = 0;
};

} // namespace QV::OS
