// The files that come with an object: the data behind a chart, the source of a picture, a whole invoice.
#pragma once

#include "pdf/core/document/FileRef.h"

namespace QV::PDF {

/// Always as the document has them. Code 0x4003 for an index that isn't there.
class IAssociatedFiles : public IRefObject {
public:
    virtual std::uint32_t GetFileCount() const = 0;
    /// Null for what is no file.
    virtual ISmartPtr<IFileRef> GetFile(std::uint32_t index) const = 0;
    /// `relationship` says what the file is to the object: "Source", "Data", "Alternative" and so on. Codes: 0x4007 for
    /// a file of another document, 0x4008 for one that is there already.
    virtual void AddFile(const IFileRef& file, std::u16string_view relationship) = 0;
    virtual void RemoveFile(std::uint32_t index) = 0;
};

ISmartPtr<IAssociatedFiles> CreateAssociatedFiles(IDictionary& owner);

} // namespace QV::PDF
