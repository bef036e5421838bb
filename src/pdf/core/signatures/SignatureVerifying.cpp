// Whether a signature covers what the reader sees, and was made by whom it names.
#include "codecs/cryptography/PKCS7.h"
#include "pdf/core/security/DocSecurity.h"
#include "pdf/core/signatures/Signature.h"
#include "pdf/core/signatures/SignedRanges.h"
#include "platform/Log.h"

namespace QV::PDF {

using namespace Encoders;

void CSignature::Verify()
{
    Log::WriteLine(5, "Verify signature");
    result_.status = SignatureStatus::Invalid;
    try {
        // The ranges are the real test: a genuine signature over anything else would pass all that follows.
        const ISmartPtr<CSignedRanges> ranges = ReadRanges();
        if (!ranges) return;
        switch (const SignatureFormat format = GetSubFilterKind()) {
        case SignatureFormat::None: break;
        case SignatureFormat::Raw: VerifyRaw(*ranges); break;
        case SignatureFormat::DocumentTimeStamp: VerifyDocumentTimeStamp(*ranges); break;
        default: VerifyMessage(*ranges, format);
        }
    } catch (const CException&) {
        Log::WriteLine(2, "Signature verification failed");
    }
}

// The value always comes from the gap. In a file in the clear it must be the one that the dictionary has, or the gap
// would be that of another signature; in a protected one the parser has deciphered what was never enciphered.
ISmartPtr<CSignedRanges> CSignature::ReadRanges() const
{
    IArray* list = GetObject().GetArray("ByteRange");
    std::vector<std::int64_t> numbers;
    for (std::uint32_t i = 0; list && i < list->GetCount(); ++i) {
        const INumeric* number = list->GetNumeric(i);
        numbers.push_back(number ? number->GetInteger64() : 0);
    }
    ISmartPtr<CSignedRanges> ranges = ReadSignedRanges(GetService().GetSourceStream(), numbers);
    if (!ranges || GetService().GetSecurity().GetLoadedSecurityKind() != SecurityKind::None) return ranges;
    const IString* contents = GetObject().GetString("Contents");
    return contents && contents->GetBytes() == ranges->GetContents() ? ranges : nullptr;
}

SignatureStatus CSignature::GetValidStatus(const CSignedRanges& ranges, bool may_certify) const
{
    IArray* references = may_certify ? GetObject().GetArray("Reference") : nullptr;
    bool certifies = false;
    for (std::uint32_t i = 0; references && i < references->GetCount(); ++i) {
        const IDictionary* reference = references->GetDictionary(i);
        certifies = certifies || (reference && reference->GetNameValue("TransformMethod") == "DocMDP");
    }
    if (certifies) return ranges.ReachesEnd() ? SignatureStatus::Certified : SignatureStatus::CertifiedExtended;
    return ranges.ReachesEnd() ? SignatureStatus::Valid : SignatureStatus::ValidExtended;
}

// "Cert" is one certificate, or a chain that begins with the signer's.
ISmartPtr<CCryptoCert> CSignature::ReadCertificate(std::uint32_t index) const
{
    const IString* certificate = index == 0 ? GetObject().GetString("Cert") : nullptr;
    IArray* chain = GetObject().GetArray("Cert");
    if (chain && index < chain->GetCount()) certificate = chain->GetString(index);
    return certificate && !certificate->GetBytes().empty() ? CCryptoCert::CreateFromDER(certificate->GetBytes())
                                                           : nullptr;
}

void CSignature::VerifyRaw(CSignedRanges& ranges)
{
    result_.digest = DigestAlgorithm::SHA1;
    const ISmartPtr<CCryptoCert> signer = ReadCertificate(0);
    CEncoderSHA hasher(1);
    if (!signer || !signer->GetX509()->VerifySignature(ranges.GetContents(), DigestStream(hasher, ranges), true))
        return;
    result_.status = GetValidStatus(ranges, false);
    result_.stamp = TimeStampState::None;
    result_.signer = signer;
    signer->SetIssuerCertificate(ReadCertificate(1));
}

void CSignature::VerifyMessage(CSignedRanges& ranges, SignatureFormat format)
{
    CPKCS7 message;
    if (!message.Load(ranges.GetContents())) return;
    const std::string signer = message.GetSignerCertificate();
    if (!signer.empty()) result_.signer = CCryptoCert::CreateFromDER(signer);
    result_.digest = message.GetDigestAlgorithm();
    bool is_valid;
    if (format == SignatureFormat::EnclosedDigest) {
        // This format encloses a SHA-1 digest, whatever the signer himself uses.
        CEncoderSHA hasher(1);
        is_valid = DigestStream(hasher, ranges) == message.GetEnclosedContent() && message.VerifySignature({});
    } else {
        is_valid =
            message.VerifyContent(ranges) && (format != SignatureFormat::CAdES || message.CheckSigningCertificate());
    }
    if (!is_valid) return;
    result_.status = GetValidStatus(ranges, true);
    const STimeStamp stamp = message.VerifyEmbeddedTimeStamp();
    result_.stamp = TimeStampState(stamp.status);
    result_.stamp_time = GetDateTime(stamp.time);
    if (!stamp.certificate.empty()) result_.stamp_authority = CCryptoCert::CreateFromDER(stamp.certificate);
}

// Later updates, with more signatures for instance, are what such a stamp is made for: they don't count.
void CSignature::VerifyDocumentTimeStamp(CSignedRanges& ranges)
{
    CPKCS7 token;
    if (!token.Load(ranges.GetContents())) return;
    result_.digest = token.GetDigestAlgorithm();
    const STimeStamp stamp = token.VerifyTimeStampToken(ranges);
    result_.stamp = TimeStampState(stamp.status);
    if (stamp.status != TimeStampStatus::Valid) return;
    result_.status = SignatureStatus::Valid;
    result_.stamp_time = GetDateTime(stamp.time);
    if (!stamp.certificate.empty())
        result_.signer = result_.stamp_authority = CCryptoCert::CreateFromDER(stamp.certificate);
}

} // namespace QV::PDF
