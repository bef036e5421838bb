// A storage inside a PDF file.
#pragma once

#include "pdf/core/Dom.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/files/Storage.h"

namespace QV::PDF {

/// The file is an ordinary PDF document whose catalog names the root folder. With a password it is protected, and opens
/// with the same one only.
class CStorage final : public CRefCounter<IStorage> {
public:
    /// An empty storage without a stream; a PDF file without a storage counts as empty, too. Code 0x400B for a wrong
    /// password, 0x4008 for a file that is protected in another way.
    static ISmartPtr<CStorage> Open(const StreamPtr& stream, std::u16string_view password = {});
    explicit CStorage(std::u16string_view password = {});

    StreamPtr OpenEntry(std::u16string_view path) override { return OpenEntry(path, true); }
    /// Without `is_own` what isn't compressed comes as it lies in the file: only for reading, and by one reader alone.
    StreamPtr OpenEntry(std::u16string_view path, bool is_own);
    void WriteEntry(std::u16string_view path, const StreamPtr& data) override
    {
        WriteEntry(path, data, Compression::Flate);
    }
    /// What isn't compressed is read where it lies in the file.
    void WriteEntry(std::u16string_view path, const StreamPtr& data, Compression compression);
    void CreateFolder(std::u16string_view path) override;
    void RemoveEntry(std::u16string_view path) override;
    std::vector<std::u16string> ListFolder(std::u16string_view path) override;
    StorageItem GetEntryType(std::u16string_view path) override;
    void SaveStorage(const StreamPtr& output) override;

private:
    struct Place {
        IDictionary* folder;
        std::string name;
    };

    void Load(const StreamPtr& stream);
    IDictionary& GetRoot();
    IDictionary& EnterFolder(IDictionary& folder, std::string_view name, bool create);
    Place Find(std::u16string_view path, bool create);
    void Store(const Place& place, IDictionary& item);
    void AddPageTree();

    CDom dom_;
    std::u16string password_;
};

} // namespace QV::PDF
