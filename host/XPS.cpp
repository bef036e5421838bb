#include "XPS.h"

#include "Errors.h"
#include "Formats.h"
#include "base/Unicode.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

ISmartPtr<XPS::IPackageEx> OpenXPS(const std::string& file)
{
    const CFileLook look(file);
    if (look.IsAddress() || !look.BeginsWith("PK")) return nullptr;
    ISmartPtr<XPS::IPackageEx> package = EntryPoint()->GetFactory().CreateXPSPackage();
    try {
        package->LoadFile(DecodePath(file));
        package->GetDocumentSequence();
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        const std::string ending = look.GetNameEnding();
        if (ending == "xps" || ending == "oxps")
            throw CFileError{file, "this is no XPS package, or too much of it is damaged"};
        return nullptr;
    }
    return package;
}

ISmartPtr<XPS::IPageEx> GetPage(XPS::IPackageEx& package, std::uint32_t index)
{
    const ISmartPtr<XPS::IDocumentEx> document = package.GetDocumentOfPage(index);
    return document->GetPage(index);
}

PDFDocumentPtr OpenXPSAsPDF(const CArguments&, const std::string& file)
{
    const ISmartPtr<XPS::IPackageEx> package = OpenXPS(file);
    if (!package) throw CFileError{file, "this is no XPS package, or too much of it is damaged"};
    return ConvertToPDF(*package);
}

} // namespace Host
