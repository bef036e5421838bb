#include "base/Unicode.h"
#include "platform/Log.h"
#include "platform/files/File.h"
#include "system/Module.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace QV::OS {

std::string ToSystemPath(std::u16string_view name)
{
    std::string path = EncodePath(name);
    if (path.empty() || path.find('\0') != std::string::npos) ThrowError(Error::InvalidParam);
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

std::u16string FromSystemPath(std::string_view path)
{
    return DecodePath(path);
}

namespace {

std::string GetEnvironment(const char* name)
{
    const char* value = std::getenv(name);
    return value && *value == '/' ? value : "";
}

} // namespace

std::vector<std::string> GetAppDataFolders()
{
    std::string own = GetEnvironment("XDG_CONFIG_HOME");
    if (own.empty()) own = GetEnvironment("HOME") + "/.config";
    return {own + "/", "/etc/xdg/"};
}

std::u16string GetModuleFolder()
{
    return FromSystemPath(GetLibraryFolder());
}

namespace {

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

ISmartPtr<IFile> OpenFileInMemory()
{
    const int descriptor = memfd_create("velantro", MFD_CLOEXEC);
    if (descriptor < 0) ThrowError(GetErrorCodeOf(errno));
    return MakeRef<CFile>(std::make_shared<CHandle>(descriptor));
}

/// What comes from a pipe can be read only once and from front to back, so it's collected first.
ISmartPtr<IFile> CollectPipe(int descriptor)
{
    CFileSystem& files = CFileSystem::Instance();
    const ISmartPtr<IFile> file = files.GetTempFilesEnabled()
                                      ? files.OpenFile({}, OpenMode::Temporary, ReadAccess | WriteAccess)
                                      : OpenFileInMemory();
    std::vector<char> buffer(1 << 16);
    while (const ssize_t got = read(descriptor, buffer.data(), buffer.size())) {
        if (got > 0)
            file->Write(buffer.data(), std::uint32_t(got));
        else if (errno != EINTR)
            ThrowError(GetErrorCodeOf(errno));
    }
    file->Rewind();
    return file;
}

bool IsPipe(int descriptor)
{
    struct stat status;
    return fstat(descriptor, &status) == 0 && (S_ISFIFO(status.st_mode) || S_ISSOCK(status.st_mode));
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
    // An empty file that is emptied would go to the disk at once when it is closed, as if it replaced an old one.
    if (!empties || (fstat(descriptor, &status) == 0 && status.st_size == 0)) return 0;
    return ftruncate(descriptor, 0) != 0 ? errno : 0;
}

[[noreturn]] void RefuseToOpen(const std::string& path, int error)
{
    Log::WriteLine(2, "File (", path, ") can't be opened.");
    ThrowError(GetErrorCodeOf(error));
}

ISmartPtr<IFile> OpenPath(const std::string& path, OpenMode mode, std::uint32_t access)
{
    const int descriptor = OpenDescriptor(path, mode, access);
    if (descriptor < 0) RefuseToOpen(path, errno);
    auto handle = std::make_shared<CHandle>(descriptor);
    if (const int error = PrepareDescriptor(descriptor, mode, access)) RefuseToOpen(path, error);
    Log::WriteLine(5, "File (", path, ") opened.");
    if (!(access & WriteAccess) && IsPipe(descriptor)) return CollectPipe(descriptor);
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
    const std::string path = ToSystemPath(name);
    if (mode == OpenMode::CreateAppData) {
        const std::string folder = GetAppDataFolders().front();
        mkdir(folder.c_str(), 0700);
        return OpenPath(folder + path, mode, access);
    }
    if (mode == OpenMode::ExistingAppData) {
        for (const std::string& folder : GetAppDataFolders())
            if (::access((folder + path).c_str(), F_OK) == 0) return OpenPath(folder + path, mode, access);
        ThrowError(Error::PathNotFound);
    }
    return OpenPath(path, mode, access);
}

void CFileSystem::CopyFile(std::u16string_view source, std::u16string_view target, bool overwrite)
{
    const ISmartPtr<IFile> from = OpenFile(source, OpenMode::Existing);
    if (!overwrite && access(ToSystemPath(target).c_str(), F_OK) == 0) ThrowError(Error::AccessDenied);
    SaveToFile(target, [&](const StreamPtr& to) { CopyStreamData(*from, *to); });
}

bool CFileSystem::DeleteFile(std::u16string_view name)
{
    return unlink(ToSystemPath(name).c_str()) == 0;
}

std::u16string CFileSystem::GetTempFolder()
{
    return FromSystemPath(PrepareTempFolder());
}

} // namespace QV::OS

namespace QV {

StreamPtr CreateTempFileStream()
{
    try {
        return OS::CFileSystem::Instance().OpenFile({}, OS::OpenMode::Temporary, OS::ReadAccess | OS::WriteAccess);
    } catch (const CException&) {
        Log::WriteLine(3, "Can't create temp file");
        return nullptr;
    }
}

} // namespace QV
