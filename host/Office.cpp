#include "Errors.h"
#include "Formats.h"
#include "base/Unicode.h"
#include "ooxml/package/Package.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

PDFDocumentPtr OpenOfficeDocument(const CArguments& arguments, const std::string& file)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    const ISmartPtr<OOXML::IPackage> package = factory.CreateOOXMLPackage();
    package->Open(factory.OpenFileForReading(DecodePath(file)));
    if (package->GetPackageType() == OOXML::PackageType::Encrypted) {
        if (!arguments.Has("--password")) throw CException(Error::DocSecurity);
        if (!package->Decrypt(DecodeName(arguments.Get("--password")))) throw CException(Error::AuthFailed);
    }
    const ISmartPtr<ISimpleDocument> document = package->CreateDocument(nullptr);
    if (!document) throw CFileError{file, "this kind of office document can't be shown"};
    return ConvertToPDF(*document);
}

} // namespace Host
