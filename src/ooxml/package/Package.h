// Word-processing documents, workbooks and presentations, as hosts open them.
#pragma once

#include "ooxml/package/PackageInfo.h"
#include "platform/documents/SimpleDocument.h"

namespace QV {
class ICombineProgress;
}

namespace QV::OOXML {

enum class PackageType : std::uint32_t {
    /// Nothing is open yet.
    None = 0,
    /// A package that is no document to be laid out: templates and files with macros count among them.
    Generic = 1,
    /// Protected: see `IPackage::Decrypt`.
    Encrypted = 2,
    WordProcessing = 3,
    Spreadsheet = 4,
    Presentation = 5
};

class IPackage : public IRefObject {
public:
    virtual PackageType GetPackageType() const = 0;
    /// Null while nothing is open, and before a protected package is decrypted. Those of the three kinds are also an
    /// `IWordProcessing`, `IExcelWorkbook` or `IPPointPresentation`.
    virtual ISmartPtr<IPackageInfo> GetPackageInfo() = 0;
    /// Once; after a failure again. The stream stays in use. Codes: 0x4005 for what is no such file, 0x4007 for none,
    /// 0x4008 for an open package.
    virtual void Open(const StreamPtr& stream) = 0;
    /// Opens what is protected; false for a wrong password, after which another one may be tried. Code 0x4008 for other
    /// packages.
    virtual bool Decrypt(std::u16string_view password) = 0;
    /// The document on its pages, laid out anew each time; null for `Generic`. `progress` may be null; when it stops
    /// the work, the document has the pages made so far. Code 0x4008 while there is no package information.
    virtual ISmartPtr<ISimpleDocument> CreateDocument(ICombineProgress* progress) = 0;
};

} // namespace QV::OOXML
