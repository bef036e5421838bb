// The files that are attached to a document.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IFileRef;
class IPDFAContext;

/// Each file has a key, which is its name in most documents. In a portfolio the number of its folder stands in front,
/// as in "<3>plan.pdf"; the root has number 0.
class IEmbeddedFilesEx : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// The key. Code 0x4003 for an index that isn't there.
    virtual std::u16string GetFileName(std::uint32_t index) const = 0;
    /// Code 0x4007 for a key that isn't there.
    virtual ISmartPtr<IFileRef> GetFile(std::u16string_view key) const = 0;
    /// Without data yet. Code 0x4007 for an empty name, and for one that is there.
    virtual ISmartPtr<IFileRef> CreateFile(std::u16string_view name) = 0;
    virtual void RemoveFile(std::u16string_view key) = 0;

    // For portfolios. A file that finds its name taken where it goes gets a number: "plan (2).pdf".

    /// With folder numbers in all keys, or in none.
    virtual void SetPortfolioMode(bool is_portfolio) = 0;
    /// Nothing for a file that isn't attached here.
    virtual std::optional<std::u16string> FindFileKey(const IFileRef& file) const = 0;
    /// The file of a folder behind `previous`, or the first one; null at the end.
    virtual ISmartPtr<IFileRef> NextFile(std::int32_t folder, const IFileRef* previous) const = 0;
    /// Code 0x4008 for a file that isn't attached here.
    virtual void MoveFile(std::int32_t folder, const IFileRef& file) = 0;
    virtual void RemoveFolderFiles(std::int32_t folder) = 0;
    virtual void MoveFolderFiles(std::int32_t from, std::int32_t to) = 0;

    /// Their part of a conversion of the whole document.
    virtual void RepairForPDFA(IPDFAContext& context) = 0;
};

/// The two parts of a key. The name is a part of the text given.
struct SFileKey {
    /// Nothing for a key without a number, which belongs to the root.
    std::optional<std::int32_t> folder;
    std::u16string_view name;
};
SFileKey ParseFileKey(std::u16string_view key);
std::u16string MakeFileKey(std::int32_t folder, std::u16string_view name);

} // namespace QV::PDF
