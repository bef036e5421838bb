#include "Commands.h"

#include "pdf/core/DocProperties.h"
#include "pdf/core/Security.h"

namespace Host {

using namespace QV;

/// One password opens the file and lets change it.
static void Encrypt(PDF::IDocumentEx& document, const std::u16string& password)
{
    PDF::IDocSecurity& security = document.GetProperties().GetSecurity();
    security.SetSecurity(PDF::SecurityKind::Password);
    auto& protection = dynamic_cast<PDF::IPasswordSecurity&>(security.GetStandardSecurity());
    protection.SetAlgorithm(PDF::CryptoAlgorithm::AES);
    protection.SetKeyLength(256);
    protection.SetUserPassword(password);
    protection.SetOwnerPassword(password);
}

void SaveDocument(const CArguments& arguments)
{
    const std::u16string target = ToWide(arguments.Require("-o"));
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    if (arguments.Has("--update")) {
        document->SaveIncrementalToFile(target);
        return;
    }
    if (arguments.Has("--encrypt")) Encrypt(*document, ToWide(arguments.Get("--encrypt")));
    document->GetProperties().GetSaveOptions().linearize = arguments.Has("--linearize");
    document->SaveToFile(target);
}

} // namespace Host
