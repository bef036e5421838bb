// Files as streams, and the one way in which the system replaces a file.
#pragma once

#include "platform/streams/Stream.h"

#include <functional>
#include <string>
#include <vector>

namespace QV::OS {

enum class OpenMode : std::uint32_t {
    Existing = 1,
    /// Created, or emptied.
    Create = 2,
    /// Created when missing; the position is at the end.
    Append = 3,
    /// A new file without a name that others could open; gone when closed. The name given is ignored.
    Temporary = 4,
    /// These two lie in the application-data folder: written to the user's, read from the user's or the machine's.
    CreateAppData = 5,
    ExistingAppData = 6
};

constexpr std::uint32_t ReadAccess = 1;
constexpr std::uint32_t WriteAccess = 2;

class IFile : public IStream {
public:
    /// The code of the last failed operation, 0 after one that went well.
    virtual std::uint32_t GetLastError() const = 0;
};

/// The process-wide file service. Names are UTF-16, with "/" or "\" between folders. A file that is open for writing
/// can't be opened by others who ask here, one open for reading can't be written. What a pipe delivers is read to its
/// end and then stands there as any file does.
class CFileSystem {
public:
    static CFileSystem& Instance();

    /// Codes 3, 5, 14, 112 or 0x4001 as the system says; 0x4007 for an empty name; 0x4008 for a temporary file while
    /// these are switched off.
    ISmartPtr<IFile> OpenFile(std::u16string_view name, OpenMode mode, std::uint32_t access = ReadAccess);
    /// Code 5 when the target is there and must not be overwritten.
    void CopyFile(std::u16string_view source, std::u16string_view target, bool overwrite);
    /// False when it could not be deleted.
    bool DeleteFile(std::u16string_view name);

    bool GetTempFilesEnabled() const { return temp_files_enabled_; }
    void SetTempFilesEnabled(bool enabled) { temp_files_enabled_ = enabled; }
    /// The user's own folder for temporary files, with a "/" at its end. Nobody else can read it.
    std::u16string GetTempFolder();

private:
    bool temp_files_enabled_ = true;
};

enum class Flush {
    Always,
    /// New files reach the disk when the system finds the time. That is faster where many of them are made.
    OldFiles
};

/// Replaces a file as a whole or not at all: `write` fills (and checks) a temporary file beside the target, which is
/// then flushed to the disk and renamed. Follows a symbolic link and keeps owner and mode of the file that it replaces.
/// Whatever fails, the old file stays as it was and the error is thrown on.
///
/// Answers the stream that was written: who saves a document goes on reading from it, and nobody can open the file for
/// writing meanwhile.
StreamPtr SaveToFile(std::u16string_view name, const std::function<void(const StreamPtr&)>& write,
                     Flush flush = Flush::Always);

/// Where application data lie: the user's folder, then the machine's. Each ends in "/".
std::vector<std::string> GetAppDataFolders();

/// Where the library's resource packs lie, with a "/" at its end.
std::u16string GetModuleFolder();

/// UTF-16 file names as the system's functions take them, with "/" between folders, and back: `EncodePath`. Code 0x4007
/// for an empty name.
std::string ToSystemPath(std::u16string_view name);
std::u16string FromSystemPath(std::string_view path);

} // namespace QV::OS
