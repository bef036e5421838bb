#include "platform/FileSystem.h"

#include "platform/Unicode.h"

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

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

std::string ToSystemPath(std::u16string_view name)
{
    std::string path = ToUtf8(name);
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

std::u16string FromSystemPath(std::string_view path)
{
    return FromUtf8(path);
}

namespace {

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

    std::uint32_t GetKind() const override { return 3; }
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
    StreamPtr CreateView() const override { return MakeRef<CFile>(handle_); }

private:
    [[noreturn]] void Fail(std::uint32_t code)
    {
        last_error_ = code;
        ThrowError(code);
    }

    std::shared_ptr<CHandle> handle_;
    std::uint64_t position_ = 0;
    std::uint32_t last_error_ = 0;
};

std::uint64_t CFile::GetSize()
{
    struct stat status;
    if (fstat(handle_->Get(), &status) != 0) Fail(GetErrorCodeOf(errno));
    return std::uint64_t(status.st_size);
}

std::uint32_t CFile::Read(void* buffer, std::uint32_t count)
{
    if (count == 0) return 0;
    if (!buffer) ThrowError(Error::InvalidParam);
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(handle_->Get(), static_cast<char*>(buffer) + done, count - done, off_t(position_ + done));
        if (got == 0) break;
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) Fail(GetErrorCodeOf(errno));
        done += std::uint32_t(got);
    }
    position_ += done;
    last_error_ = 0;
    return done;
}

std::uint32_t CFile::Write(const void* data, std::uint32_t count)
{
    if (!data) ThrowError(Error::InvalidParam);
    std::uint32_t done = 0;
    while (done < count) {
        const ssize_t put =
            pwrite(handle_->Get(), static_cast<const char*>(data) + done, count - done, off_t(position_ + done));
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
    if (ftruncate(handle_->Get(), off_t(size)) != 0) Fail(GetErrorCodeOf(errno));
    position_ = std::min(position_, size);
}

std::string GetEnvironment(const char* name)
{
    const char* value = std::getenv(name);
    return value && *value == '/' ? value : "";
}

std::string GetUserDataFolder()
{
    std::string folder = GetEnvironment("XDG_CONFIG_HOME");
    if (folder.empty()) folder = GetEnvironment("HOME") + "/.config";
    return folder + "/";
}

/// Refuses a folder that somebody else has put there: decrypted documents are written into it.
std::string PrepareTempFolder()
{
    std::string folder = GetEnvironment("TMPDIR");
    if (folder.empty()) folder = "/tmp";
    folder += "/qvdir-" + std::to_string(geteuid());
    if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST) ThrowError(GetErrorCodeOf(errno));
    struct stat status;
    if (lstat(folder.c_str(), &status) != 0) ThrowError(GetErrorCodeOf(errno));
    if (!S_ISDIR(status.st_mode) || status.st_uid != geteuid()) ThrowError(Error::AccessDenied);
    if ((status.st_mode & 077) && chmod(folder.c_str(), 0700) != 0) ThrowError(GetErrorCodeOf(errno));
    return folder + "/";
}

int OpenDescriptor(const std::string& path, OpenMode mode, std::uint32_t access)
{
    const bool creates = mode == OpenMode::Create || mode == OpenMode::Append || mode == OpenMode::CreateAppData;
    int flags = O_CLOEXEC | (creates ? O_CREAT : 0);
    flags |= !(access & WriteAccess) ? O_RDONLY : access & ReadAccess ? O_RDWR : O_WRONLY;
    int descriptor;
    do descriptor = open(path.c_str(), flags, 0666);
    while (descriptor < 0 && errno == EINTR);
    return descriptor;
}

/// Locks first and empties afterwards, so that a file that somebody reads keeps its content. Answers an `errno` value.
int PrepareDescriptor(int descriptor, OpenMode mode, std::uint32_t access)
{
    struct stat status;
    if (fstat(descriptor, &status) != 0) return errno;
    if (S_ISDIR(status.st_mode)) return EISDIR;
    if (!S_ISREG(status.st_mode)) return 0;
    if (flock(descriptor, (access & WriteAccess ? LOCK_EX : LOCK_SH) | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        return EWOULDBLOCK;
    const bool empties = mode == OpenMode::Create || mode == OpenMode::CreateAppData;
    return empties && ftruncate(descriptor, 0) != 0 ? errno : 0;
}

ISmartPtr<IFile> OpenPath(const std::string& path, OpenMode mode, std::uint32_t access)
{
    const int descriptor = OpenDescriptor(path, mode, access);
    if (descriptor < 0) ThrowError(GetErrorCodeOf(errno));
    auto handle = std::make_shared<CHandle>(descriptor);
    if (const int error = PrepareDescriptor(descriptor, mode, access)) ThrowError(GetErrorCodeOf(error));
    ISmartPtr<IFile> file = MakeRef<CFile>(std::move(handle));
    if (mode == OpenMode::Append) file->Seek(0, SeekOrigin::End);
    return file;
}

ISmartPtr<IFile> OpenTemporary()
{
    std::string path = PrepareTempFolder() + "qvfileXXXXXX.tmp";
    const int descriptor = mkostemps(path.data(), 4, O_CLOEXEC);
    if (descriptor < 0) ThrowError(GetErrorCodeOf(errno));
    auto handle = std::make_shared<CHandle>(descriptor);
    unlink(path.c_str());
    return MakeRef<CFile>(std::move(handle));
}

} // namespace

CFileSystem& CFileSystem::Instance()
{
    static CFileSystem& service = *new CFileSystem;
    return service;
}

ISmartPtr<IFile> CFileSystem::OpenFile(std::u16string_view name, OpenMode mode, std::uint32_t access)
{
    if (mode < OpenMode::Existing || mode > OpenMode::ExistingAppData) ThrowError(Error::InvalidParam);
    if (mode == OpenMode::Temporary) {
        if (!temp_files_enabled_) ThrowError(Error::InvalidUse);
        return OpenTemporary();
    }
    if (name.empty()) ThrowError(Error::InvalidParam);
    const std::string path = ToSystemPath(name);
    if (mode == OpenMode::CreateAppData) {
        mkdir(GetUserDataFolder().c_str(), 0700);
        return OpenPath(GetUserDataFolder() + path, mode, access);
    }
    if (mode == OpenMode::ExistingAppData) {
        const std::string own = GetUserDataFolder() + path;
        return OpenPath(::access(own.c_str(), F_OK) == 0 ? own : "/etc/xdg/" + path, mode, access);
    }
    return OpenPath(path, mode, access);
}

bool CFileSystem::CopyFile(std::u16string_view source, std::u16string_view target, bool overwrite)
{
    if (source.empty() || target.empty()) ThrowError(Error::InvalidParam);
    const ISmartPtr<IFile> from = OpenFile(source, OpenMode::Existing);
    if (!overwrite && access(ToSystemPath(target).c_str(), F_OK) == 0) ThrowError(Error::AccessDenied);
    SaveToFile(target, [&](const StreamPtr& to) { CopyStreamData(*from, *to); });
    return true;
}

bool CFileSystem::DeleteFile(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    return unlink(ToSystemPath(name).c_str()) == 0;
}

std::u16string CFileSystem::GetTempFolder()
{
    return FromSystemPath(PrepareTempFolder());
}

namespace {

/// The temporary file of a save; deleted unless the rename has taken place.
class CPendingFile {
public:
    explicit CPendingFile(std::string target) : target_(std::move(target)), path_(target_ + ".qvXXXXXX")
    {
        const int descriptor = mkostemps(path_.data(), 0, O_CLOEXEC);
        if (descriptor < 0) ThrowError(GetErrorCodeOf(errno));
        handle_ = std::make_shared<CHandle>(descriptor);
    }
    ~CPendingFile()
    {
        if (!path_.empty()) unlink(path_.c_str());
    }
    const std::shared_ptr<CHandle>& GetHandle() const { return handle_; }
    void Commit()
    {
        struct stat old;
        const mode_t mask = umask(0);
        umask(mask);
        fchmod(handle_->Get(), stat(target_.c_str(), &old) == 0 ? old.st_mode & 07777 : 0666 & ~mask);
        if (fsync(handle_->Get()) != 0) ThrowError(GetErrorCodeOf(errno));
        if (rename(path_.c_str(), target_.c_str()) != 0) ThrowError(GetErrorCodeOf(errno));
        path_.clear();
    }

private:
    std::string target_;
    std::string path_;
    std::shared_ptr<CHandle> handle_;
};

std::string FollowLinks(const std::string& path)
{
    char* real = realpath(path.c_str(), nullptr);
    if (!real) return path;
    std::string result = real;
    free(real);
    return result;
}

} // namespace

StreamPtr SaveToFile(std::u16string_view name, const std::function<void(const StreamPtr&)>& write)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    const std::string target = FollowLinks(ToSystemPath(name));
    struct stat old;
    if (stat(target.c_str(), &old) == 0) {
        if (S_ISDIR(old.st_mode)) ThrowError(Error::AccessDenied);
        // Devices and pipes can't be replaced: write into them.
        if (!S_ISREG(old.st_mode)) {
            const StreamPtr device = OpenPath(target, OpenMode::Existing, WriteAccess);
            write(device);
            return device;
        }
        if (access(target.c_str(), W_OK) != 0) ThrowError(GetErrorCodeOf(errno));
    }
    CPendingFile pending(target);
    const StreamPtr stream = MakeRef<CFile>(pending.GetHandle());
    write(stream);
    pending.Commit();
    return stream;
}

} // namespace QV::OS

namespace QV {

StreamPtr CreateTempFileStream()
{
    try {
        return OS::CFileSystem::Instance().OpenFile({}, OS::OpenMode::Temporary, OS::ReadAccess | OS::WriteAccess);
    } catch (const CException&) {
        return nullptr;
    }
}

} // namespace QV
