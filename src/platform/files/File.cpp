#include "platform/files/File.h"

#include <cerrno>
#include <sys/stat.h>

namespace QV::OS {

std::uint32_t GetErrorCodeOf(int error_number)
{
    switch (error_number) {
    case ENOENT:
    case ENOTDIR: return Error::PathNotFound;
    case EACCES:
    case EPERM:
    case EBUSY:
    case EROFS:
    case EISDIR:
    case EWOULDBLOCK: return Error::AccessDenied;
    case ENOMEM: return Error::OutOfMemory;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return Error::OutOfSpace;
    default: return Error::System;
    }
}

std::uint64_t CFile::GetSize()
{
    struct stat status;
    if (fstat(handle_->Get(), &status) != 0) Fail(GetErrorCodeOf(errno));
    return std::uint64_t(status.st_size);
}

std::uint32_t CFile::Read(void* buffer, std::uint32_t count)
{
    const std::uint32_t done = ReadAt(position_, buffer, count);
    position_ += done;
    return done;
}

std::uint32_t CFile::ReadAt(std::uint64_t position, void* buffer, std::uint32_t count)
{
    if (count == 0) return 0;
    if (!buffer) ThrowError(Error::InvalidParam);
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(handle_->Get(), static_cast<char*>(buffer) + done, count - done, off_t(position + done));
        if (got == 0) break;
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) Fail(GetErrorCodeOf(errno));
        done += std::uint32_t(got);
    }
    last_error_ = 0;
    return done;
}

std::uint32_t CFile::Write(const void* data, std::uint32_t count)
{
    if (!data) ThrowError(Error::InvalidParam);
    ++version_;
    std::uint32_t done = 0;
    while (done < count) {
        const char* rest = static_cast<const char*>(data) + done;
        ssize_t put = pwrite(handle_->Get(), rest, count - done, off_t(position_ + done));
        // Pipes and terminals have no position.
        if (put < 0 && errno == ESPIPE) put = write(handle_->Get(), rest, count - done);
        if (put < 0 && errno == EINTR) continue;
        if (put < 0) Fail(GetErrorCodeOf(errno));
        if (put == 0) Fail(Error::OutOfSpace);
        done += std::uint32_t(put);
    }
    position_ += done;
    last_error_ = 0;
    return done;
}

void CFile::Seek(std::uint64_t distance, SeekOrigin origin)
{
    position_ = ResolveSeek(position_, GetSize(), distance, origin);
}

void CFile::SetSize(std::uint64_t size)
{
    if (size > std::uint64_t(INT64_MAX)) Fail(Error::OutOfSpace);
    ++version_;
    if (ftruncate(handle_->Get(), off_t(size)) != 0) Fail(GetErrorCodeOf(errno));
    position_ = std::min(position_, size);
}

} // namespace QV::OS
