#include "Commands.h"

#include "pdf/core/document/DocProperties.h"
#include "pdf/core/signatures/Signatures.h"

namespace Host {

using namespace QV;

namespace {

const char* Describe(PDF::SignatureStatus status)
{
    switch (status) {
    case PDF::SignatureStatus::Valid: return "valid";
    case PDF::SignatureStatus::ValidExtended: return "valid for an earlier state of the file, which was changed since";
    case PDF::SignatureStatus::Certified: return "valid, certifies the document";
    case PDF::SignatureStatus::CertifiedExtended: return "valid, certifies an earlier state of the file";
    default: return "NOT VALID";
    }
}

void Show(const char* label, const std::u16string& text)
{
    if (!text.empty()) Print("  %-9s %s\n", label, ToLine(text).c_str());
}

void ShowSignature(PDF::ISignature& signature)
{
    Print("  %-9s %s\n", "Result:", Describe(signature.GetStatus()));
    Show("Signer:", signature.GetSignerName());
    if (const ISmartPtr<ICryptoCert> certificate = signature.GetCertificate())
        Show("Issuer:", certificate->GetIssuerName());
    if (const std::optional<qv_datetime> time = signature.GetSigningTime()) {
        const bool is_stamped = signature.GetTimeStampStatus() == PDF::TimeStampState::Valid;
        Print("  %-9s %04u-%02u-%02u %02u:%02u, %s\n", "Time:", time->year, time->month, time->day, time->hour,
              time->minute, is_stamped ? "from a time-stamp authority" : "as the signer says");
    }
    Show("Reason:", signature.GetReason());
    Show("Place:", signature.GetLocation());
}

} // namespace

void VerifySignatures(const CArguments& arguments)
{
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    bool all_valid = true;
    std::uint32_t number = 0;
    for (const ISmartPtr<PDF::ISignature>& signature : document->GetProperties().GetSignatures()) {
        Print("Signature %u\n", ++number);
        ShowSignature(*signature);
        all_valid = all_valid && signature->GetStatus() != PDF::SignatureStatus::Invalid;
    }
    if (number == 0) Print("No signatures.\n");
    if (!all_valid) throw std::runtime_error("not all signatures are valid");
}

} // namespace Host
