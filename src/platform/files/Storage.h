// Folders and entries inside one file: the resource packs are such storages, and what the library keeps for the user.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV {

enum class StorageItem : std::uint32_t { Folder = 7, Entry = 8 };

/// Paths have "/" between their names; a "/" more does no harm. Names may hold any character but that. Code 3 for a
/// folder that isn't there, 0x4000 for an entry in its place; `WriteEntry`, `CreateFolder` and `RemoveEntry` make the
/// folders that are missing.
class IStorage : public IRefObject {
public:
    /// A stream of its own, or null when there is no such entry.
    virtual StreamPtr OpenEntry(std::u16string_view path) = 0;
    /// Replaces whatever has that name.
    virtual void WriteEntry(std::u16string_view path, const StreamPtr& data) = 0;
    /// Replaces a folder of that name, and all that is in it.
    virtual void CreateFolder(std::u16string_view path) = 0;
    virtual void RemoveEntry(std::u16string_view path) = 0;
    /// In the order of their bytes in UTF-8.
    virtual std::vector<std::u16string> ListFolder(std::u16string_view path) = 0;
    /// Code 3 when there is nothing of that name.
    virtual StorageItem GetEntryType(std::u16string_view path) = 0;
    /// Writes the whole storage. Changes are in memory only until then.
    virtual void SaveStorage(const StreamPtr& output) = 0;
};

} // namespace QV
