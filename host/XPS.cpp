/*
 * Opens XPS packages and gives out their pages one at a time, so that a damaged page costs only
 * itself. OpenXPS decides whether a file is such a package and registers it with CSourceWatch, and
 * UsePage turns a format error on one page into a message. OpenXPSAsPDF uses both before it
 * converts the package.
 */
#include "XPS.h"

#include "Errors.h"
#include "Formats.h"
#include "SourceWatch.h"
#include "base/Unicode.h"
#include "codecs/packages/OpcPackage.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

ISmartPtr<XPS::IPackageEx> OpenXPS(const std::string& file)
{
    const CFileLook look(file);
    // A package is a ZIP file, and those begin with these two letters. Other files are turned away
    // before anything is loaded.
    if (look.IsAddress() || !look.BeginsWith("PK")) return nullptr;
    ISmartPtr<XPS::IPackageEx> package = EntryPoint()->GetFactory().CreateXPSPackage();
    try {
        package->LoadFile(DecodePath(file));
        package->GetDocumentSequence();
    } catch (const CException& error) {
        // Other formats are ZIP files, too, so these two errors may just mean another kind of
        // file. Only the name decides: "a.xps" gets the message, while "a.epub" gives null and the
        // caller can try something else.
        if (error.GetCode() != Error::InvalidFormat && error.GetCode() != Error::InvalidParam) throw;
        const std::string ending = look.GetNameEnding();
        if (ending == "xps" || ending == "oxps")
            throw CFileError{file, "this is no XPS package, or too much of it is damaged"};
        return nullptr;
    }
    CSourceWatch::Begin(package, file);
    return package;
}

void UsePage(XPS::IPackageEx& package, std::uint32_t index, const std::function<void(XPS::IPageEx& page)>& use)
{
    const std::uint32_t number = index + 1;
    const ISmartPtr<XPS::IDocumentEx> document = package.GetDocumentOfPage(index);
    const OPC::Package& parts = package.GetOPCPackage();
    // Taken before the page is read. If the count is higher when an error arrives, a text was
    // refused meanwhile, and the page is called too large instead of damaged.
    const std::uint64_t refusals = parts.CountRefusedTexts();
    try {
        const ISmartPtr<XPS::IPageEx> page = document->GetPage(index);
        // Reads its markup, which is needed anyway.
        page->GetContentBox();
        use(*page);
    } catch (const CException& error) {
        // Errors of other kinds, those thrown by `use` included, end the command.
        if (error.GetCode() != Error::InvalidFormat) throw;
        TellMissing(ToUtf8(package.GetPathText()),
                    "page " + std::to_string(number) +
                        (parts.CountRefusedTexts() > refusals ? " is too large" : " is damaged"));
    }
}

PDFDocumentPtr OpenXPSAsPDF(const CArguments&, const std::string& file)
{
    const ISmartPtr<XPS::IPackageEx> package = OpenXPS(file);
    if (!package) throw CFileError{file, "this is no XPS package, or too much of it is damaged"};
    // Those that are damaged stay blank.
    for (std::uint32_t index = 0; index < package->GetPageCount(); ++index)
        UsePage(*package, index, [](XPS::IPageEx&) {});
    return ConvertToPDF(*package, file);
}

} // namespace Host
