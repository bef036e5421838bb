// The files that come with an object: the data behind a chart, the source of a picture, a whole invoice.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// Small, and made anew wherever it is needed: everything stands in the document. A file is a file specification
/// dictionary.
///
/// Code 0x4003 for an index that isn't there.
class CAssociatedFiles {
public:
    explicit CAssociatedFiles(IDictionary& owner) : owner_(&owner) {}

    std::uint32_t GetFileCount() const;
    IDictionary& GetFile(std::uint32_t index) const;
    /// `relationship` says what the file is to the object: "Source", "Data", "Alternative" and so on. Code 0x4008 for a
    /// file that is there already.
    void AddFile(IDictionary& file, std::string_view relationship);
    void RemoveFile(std::uint32_t index);

private:
    IArray* GetFiles() const { return owner_->GetArray("AF"); }

    CObjectHandle<IDictionary> owner_;
};

} // namespace QV::PDF
