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
    const std::uint32_t number = index + 1;
    const ISmartPtr<XPS::IDocumentEx> document = package.GetDocumentOfPage(index);
    ISmartPtr<XPS::IPageEx> page = document->GetPage(index);
    try {
        // Reads its markup, which is needed anyway.
        page->GetContentBox();
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        throw CFileError{ToUtf8(package.GetPathText()), "page " + std::to_string(number) + " is damaged"};
    }
    return page;
}

PDFDocumentPtr OpenXPSAsPDF(const CArguments&, const std::string& file)
{
    const ISmartPtr<XPS::IPackageEx> package = OpenXPS(file);
    if (!package) throw CFileError{file, "this is no XPS package, or too much of it is damaged"};
    return ConvertToPDF(*package);
}

} // namespace Host
