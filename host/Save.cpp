#include "Commands.h"

#include "pdf/core/DocProperties.h"
#include "pdf/core/Security.h"
#include "pdf/core/Signatures.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

/// One password opens the file and lets change it.
static void Encrypt(PDF::IDocumentEx& document, const std::u16string& password)
{
    PDF::IDocProperties& properties = document.GetProperties();
    // Files of older versions would get the weaker protection of their time.
    if (properties.GetVersion() < u"1.7") properties.SetVersion(u"1.7");
    if (properties.GetVersion() < u"2.0") properties.SetExtension(u"ADBE", u"1.7", 8);
    PDF::IDocSecurity& security = properties.GetSecurity();
    security.SetSecurity(PDF::SecurityKind::Password);
    auto& protection = dynamic_cast<PDF::IPasswordSecurity&>(security.GetStandardSecurity());
    protection.SetAlgorithm(PDF::CryptoAlgorithm::AES);
    protection.SetKeyLength(256);
    protection.SetUserPassword(password);
    protection.SetOwnerPassword(password);
}

/// The certificate and its key come in one file, as other programs export them.
static void Sign(PDF::IDocumentEx& document, const CArguments& arguments)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    const ISmartPtr<ICryptoCert> certificate = factory.CreateCryptoCert();
    const std::string path = arguments.Get("--sign");
    StreamPtr file;
    ForFile(path, [&] { file = factory.OpenFileForReading(ToWide(path)); });
    try {
        certificate->LoadPKCS12(*file, ToWide(arguments.Get("--sign-password")));
    } catch (const CException&) {
        throw CFileError{path, Error::AuthFailed};
    }
    document.GetProperties().AddSignature()->SetSigner(certificate, nullptr, PDF::SignatureFormat::Detached,
                                                       Encoders::DigestAlgorithm::SHA256, false, {});
}

void SaveDocument(const CArguments& arguments)
{
    const std::u16string target = ToWide(arguments.Require("-o"));
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    if (arguments.Has("--sign")) Sign(*document, arguments);
    if (arguments.Has("--encrypt")) Encrypt(*document, ToWide(arguments.Get("--encrypt")));
    document->GetProperties().GetSaveOptions().linearize = arguments.Has("--linearize");
    ForFile(arguments.Get("-o"), [&] {
        arguments.Has("--update") ? document->SaveIncrementalToFile(target) : document->SaveToFile(target);
    });
}

} // namespace Host
