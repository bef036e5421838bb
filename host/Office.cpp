#include "Console.h"
#include "Errors.h"
#include "Formats.h"
#include "base/Unicode.h"
#include "ooxml/package/Package.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

static void TellLeftOut(OOXML::IExcelWorkbook& workbook, const std::string& file)
{
    if (workbook.LacksTexts()) TellMissing(file, "the texts of its cells are damaged and left out");
    for (std::uint32_t index = 0; index < workbook.GetWorksheetCount(); ++index)
        if (const OOXML::IExcelWorksheet& sheet = workbook.GetWorksheet(index); sheet.IsLeftOut())
            TellMissing(file, "the sheet \"" + ToLine(sheet.GetName()) + "\" is " +
                                  (sheet.IsTooLarge() ? "too large" : "damaged") + " and left out");
}

PDFDocumentPtr OpenOfficeDocument(const CArguments& arguments, const std::string& file)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    const ISmartPtr<OOXML::IPackage> package = factory.CreateOOXMLPackage();
    try {
        package->Open(factory.OpenFileForReading(DecodePath(file)));
    } catch (const CException& error) {
        // Protected files are packed as the old ones were.
        const CFileLook look(file);
        if (error.GetCode() != Error::InvalidFormat || !look.BeginsWith("\xD0\xCF\x11\xE0") ||
            look.GetNameEnding().ends_with('x'))
            throw;
        throw CFileError{file, "office files from before 2007, such as .doc and .xls, can't be opened"};
    }
    if (package->GetPackageType() == OOXML::PackageType::Encrypted) {
        if (!arguments.Has("--password")) throw CException(Error::DocSecurity);
        if (!package->Decrypt(DecodeName(arguments.Get("--password")))) throw CException(Error::AuthFailed);
    }
    const ISmartPtr<OOXML::IPackageInfo> info = package->GetPackageInfo();
    auto* workbook = dynamic_cast<OOXML::IExcelWorkbook*>(info.Get());
    if (workbook)
        for (std::uint32_t sheet = 0; sheet < workbook->GetWorksheetCount(); ++sheet) {
            // As they are printed.
            workbook->GetWorksheet(sheet).GetImportOptions().SetGridlines(false);
            workbook->GetWorksheet(sheet).GetImportOptions().SetHeadings(false);
        }
    if (package->GetPackageType() == OOXML::PackageType::Presentation)
        TellMissing(file, "its slides become blank pages: what is on them can't be drawn");
    const ISmartPtr<ISimpleDocument> document = package->CreateDocument(nullptr);
    if (!document) throw CFileError{file, "this kind of office document can't be shown"};
    if (workbook) TellLeftOut(*workbook, file);
    return ConvertToPDF(*document, file);
}

} // namespace Host
