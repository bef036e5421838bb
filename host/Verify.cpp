/*
 * Prints a block of lines for each signature of a file and fails at the end if one of them isn't
 * valid. VerifySignatures walks through the signatures of an XPS package or of a PDF document, and
 * overloads of ShowSignature and IsValid take care of the difference. Whether a signature is valid
 * and whether its certificate is trusted are separate answers: the second is only printed and
 * doesn't change the outcome.
 */
#include "Commands.h"

#include "Errors.h"
#include "XPS.h"
#include "codecs/cryptography/TrustedIdentities.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/core/signatures/Signatures.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

namespace {

// Valid alone is split further: the signature may hold while bytes that it doesn't cover stand in
// the file. A status without a case of its own reads as not valid.
const char* Describe(PDF::ISignature& signature)
{
    switch (signature.GetStatus()) {
    case PDF::SignatureStatus::Valid:
        return signature.CoversWholeFile() ? "valid" : "valid, and the file has grown since";
    case PDF::SignatureStatus::ValidExtended: return "valid for an earlier state of the file, which was changed since";
    case PDF::SignatureStatus::Certified: return "valid, certifies the document";
    case PDF::SignatureStatus::CertifiedExtended: return "valid, certifies an earlier state of the file";
    default: return "NOT VALID";
    }
}

bool IsValid(PDF::ISignature& signature)
{
    // This rests on the order of the enumeration: whatever stands at ValidExtended or above it
    // counts as valid. A status that is added or moved there changes the outcome of the command.
    return signature.GetStatus() >= PDF::SignatureStatus::ValidExtended;
}

void Show(const char* label, const std::u16string& text)
{
    // A field that the signature leaves empty gets no line at all, not a bare label.
    if (!text.empty()) Print("  %-9s %s\n", label, ToLine(text).c_str());
}

ITrustedIdentities& GetTrustedIdentities()
{
    return EntryPoint()->GetSettings().GetTrustedIdentities();
}

/// Anybody can make a certificate with any name in it.
const char* DescribeTrust(const ISmartPtr<ICryptoCert>& certificate)
{
    return GetTrustedIdentities().IsTrusted(certificate) ? "you trust the certificate, or who has issued it"
                                                         : "nobody vouches for the certificate";
}

// Adds the certificate in this file to the user's identities. Each step that can fail has its own
// message, so that an unreadable file, a file with other contents and a refused certificate can be
// told apart.
void Trust(const std::string& path)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    const ISmartPtr<ICryptoCert> certificate = factory.CreateCryptoCert();
    ForFile(path, [&] { certificate->Load(*factory.OpenFileForReading(DecodePath(path))); });
    try {
        // The name isn't used. Asking for it shows whether a certificate was really loaded, as
        // this throws otherwise.
        certificate->GetSubjectName();
    } catch (const CException&) {
        throw CFileError{path, "this is no certificate"};
    }
    // Giving the same certificate again is no error, and Add isn't called for it.
    if (GetTrustedIdentities().IsTrusted(certificate)) return;
    try {
        GetTrustedIdentities().Add(certificate);
    } catch (const CException&) {
        throw CFileError{path, "the certificate isn't valid today"};
    }
}

void ShowSigner(const std::u16string& name, const ISmartPtr<ICryptoCert>& certificate)
{
    Show("Signer:", name);
    // Without a certificate there is neither an issuer nor anything to look up, so only the name
    // is shown.
    if (!certificate) return;
    Show("Issuer:", certificate->GetIssuerName());
    Print("  %-9s %s\n", "Trust:", DescribeTrust(certificate));
}

void ShowTime(const qv_datetime& time, const char* source)
{
    Print("  %-9s %04u-%02u-%02u %02u:%02u, %s\n", "Time:", time.year, time.month, time.day, time.hour, time.minute,
          source);
}

void ShowSignature(PDF::ISignature& signature)
{
    Print("  %-9s %s\n", "Result:", Describe(signature));
    ShowSigner(signature.GetSignerName(), signature.GetCertificate());
    if (const std::optional<qv_datetime> time = signature.GetSigningTime()) {
        // The time counts as coming from an authority only when its stamp was checked and found
        // valid. In every other case it is the signer's own word.
        const bool is_stamped = signature.GetTimeStampStatus() == TimeStampState::Valid;
        ShowTime(*time, is_stamped ? "from a time-stamp authority" : "as the signer says");
    }
    Show("Reason:", signature.GetReason());
    Show("Place:", signature.GetLocation());
}

bool IsValid(XPS::ISignature& signature)
{
    return signature.GetStatus() == XPS::SignatureStatus::Valid;
}

void ShowSignature(XPS::ISignature& signature)
{
    Print("  %-9s %s\n", "Result:", IsValid(signature) ? "valid" : "NOT VALID");
    ShowSigner(signature.GetSignerName(), signature.GetCertificate());
    qv_datetime time;
    if (signature.GetSignatureTime(time)) ShowTime(time, "as the signer says");
}

} // namespace

void VerifySignatures(const CArguments& arguments)
{
    // This has to come before the signatures are shown, since DescribeTrust asks the same list
    // that Trust adds to.
    if (arguments.Has("--trust")) Trust(arguments.Get("--trust"));
    bool all_valid = true;
    std::uint32_t number = 0;
    // A generic lambda, so that one body serves both kinds of signature; the overloads are chosen
    // by the type of the argument.
    const auto show = [&](auto& signature) {
        Print("Signature %u\n", ++number);
        ShowSignature(signature);
        all_valid = all_valid && IsValid(signature);
    };
    if (const ISmartPtr<XPS::IPackageEx> package = OpenXPS(arguments.GetFile())) {
        XPS::ISignatures& signatures = package->GetSignatures();
        for (auto signature = signatures.GetFirstSignature(); signature;
             signature = signatures.GetNextSignature(*signature))
            show(*signature);
    } else {
        const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
        for (const ISmartPtr<PDF::ISignature>& signature : document->GetProperties().GetSignatures()) show(*signature);
    }
    if (number == 0) Print("No signatures.\n");
    // Thrown only after all signatures were printed. A file without any leaves all_valid true and
    // so doesn't fail.
    if (!all_valid) throw std::runtime_error("not all signatures are valid");
}

} // namespace Host
