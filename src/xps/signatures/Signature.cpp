/*
 * Reads one signature of a package and finds out whether it holds. Questions about methods and
 * time parse the part anew into a CSignatureMarkup, whose nodes live only as long as it does.
 * GetStatus writes pending changes to the parts, then has Verify look for the signer's certificate
 * and compare the signed parts; the result is kept until the package's change number moves. The
 * certificate is the one whose key fits the signature, and its issuers are linked to it on the
 * way.
 */
#include "xps/signatures/Signature.h"

#include "base/Unicode.h"
#include "platform/streams/Base64.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/Limits.h"
#include "xps/package/Dates.h"
#include "xps/signatures/Verification.h"

namespace QV::XPS {

using Markup = CSignatureMarkup;

CSignature::CSignature(CPackage& package, const ISmartPtr<OPC::XmlPart>& part, bool is_new)
    : package_(&package),
      part_(part),
      status_(is_new ? SignatureStatus::New : SignatureStatus::Unknown)
{}

CPackage& CSignature::GetOwner() const
{
    if (!package_) ThrowError(Error::InvalidUse);
    return *package_;
}

std::u16string CSignature::GetId() const
{
    return std::u16string(GetRoot().GetAttributeValue(u"Id"));
}

std::uint32_t CSignature::GetSignatureMethod() const
{
    // The temporary markup lives to the end of the whole statement, so its node is still there
    // when GetMethod reads it.
    return Markup::GetMethod(Markup(*part_).GetSignedInfo(), u"SignatureMethod");
}

std::uint32_t CSignature::GetDigestMethod() const
{
    const Markup markup(*part_);
    return Markup::GetMethod(Markup::Find(markup.GetSignedInfo(), u"Reference"), u"DigestMethod");
}

std::u16string CSignature::GetSignatureTimeFormat() const
{
    const Markup markup(*part_);
    return XML::GetInnerText(Markup::Find(markup.GetSignatureTime(), u"Format", SignatureUri::PackageMarkup));
}

bool CSignature::GetSignatureTime(qv_datetime& time) const
{
    const Markup markup(*part_);
    const XML::Node* value = Markup::Find(markup.GetSignatureTime(), u"Value", SignatureUri::PackageMarkup);
    return ParseW3CDTF(XML::GetInnerText(value), time);
}

// Status

SignatureStatus CSignature::GetStatus()
{
    OPC::Package& parts = GetOwner().GetOPCPackage();
    // A new signature has nothing to verify yet; it stays out of the cache below.
    if (status_ == SignatureStatus::New) return status_;
    // Pages and parts must be written before the change number is read, or changes still in memory
    // would be missed and an old status returned.
    GetOwner().CommitPages();
    parts.FlushParts();
    const std::uint64_t change_number = parts.GetLifeMark().GetChangeNumber();
    if (status_ != SignatureStatus::Unknown && change_number == change_number_) return status_;
    // Markup or certificates that can't be read make the signature invalid, not the call fail.
    try {
        status_ = Verify() ? SignatureStatus::Valid : SignatureStatus::Invalid;
    } catch (const CException&) {
        status_ = SignatureStatus::Invalid;
    }
    // Kept after a failure too, so a broken signature isn't verified again until something
    // changes.
    change_number_ = change_number;
    return status_;
}

bool CSignature::Verify()
{
    const Markup markup(*part_);
    LoadCertificate(markup);
    // LoadCertificate has already checked the signature over SignedInfo; without a certificate
    // that fits, the parts aren't looked at.
    return certificate_ && VerifySignedParts(GetOwner(), markup);
}

// Certificates

std::u16string CSignature::GetSignerName()
{
    const ISmartPtr<ICryptoCert> certificate = GetCertificate();
    return certificate ? certificate->GetSubjectName() : std::u16string();
}

ISmartPtr<ICryptoCert> CSignature::GetCertificate()
{
    // Called for its exception: a detached signature must not hand out a certificate it still has.
    GetOwner();
    // Loaded at the first request, even if nobody has asked for the status.
    if (!certificate_ && status_ != SignatureStatus::New) LoadCertificate(Markup(*part_));
    return certificate_;
}

namespace {

struct SCertificate {
    ISmartPtr<CCryptoCert> object;
    ISmartPtr<Encoders::CX509> parsed;
};

/// All that came along: in the signature, and as parts.
std::vector<SCertificate> ListCertificates(const Markup& markup, OPC::Package& parts, std::string_view part_name)
{
    // Certificates inside the signature come before those in parts, so they are tried first as
    // signer and as issuer.
    std::vector<std::string> files;
    for (XML::Node* info : Markup::FindAll(markup.GetRoot(), u"KeyInfo"))
        for (XML::Node* data : Markup::FindAll(info, u"X509Data"))
            for (XML::Node* certificate : Markup::FindAll(data, u"X509Certificate"))
                files.push_back(DecodeBase64(ToUtf8(XML::GetInnerText(certificate))));
    if (const ISmartPtr<OPC::RelsPart> relationships = parts.GetRelsPart(part_name, false)) {
        for (const std::string& name : relationships->ListParts(CertificateRelationship)) {
            const ISmartPtr<OPC::Part> part = parts.GetPart(name);
            const StreamPtr data = part ? part->ReadData() : nullptr;
            if (data) files.push_back(ReadWholeStream(*data));
        }
    }
    std::vector<SCertificate> certificates;
    for (const std::string& der : files) {
        const auto parsed = MakeRef<Encoders::CX509>();
        // Only those that could be parsed count towards the limit; whatever comes after it is
        // ignored, signer or not.
        if (certificates.size() == Limits::Certificates) break;
        if (parsed->LoadDER(der)) certificates.push_back({CCryptoCert::CreateFromDER(der), parsed});
    }
    return certificates;
}

/// Each gets to know who issued it, from the signer's up.
void LinkIssuers(std::vector<SCertificate>& certificates, std::size_t signer)
{
    // A copy, since erasing moves the elements of the vector. The signer leaves the list first, so
    // one that issued itself isn't linked to itself.
    SCertificate lower = certificates[signer];
    certificates.erase(certificates.begin() + signer);
    for (bool is_found = true; is_found;) {
        const auto issuer = std::find_if(certificates.begin(), certificates.end(), [&](const SCertificate& other) {
            return lower.parsed->IsIssuedBy(*other.parsed);
        });
        is_found = issuer != certificates.end();
        if (!is_found) break;
        lower.object->SetIssuerCertificate(issuer->object);
        lower = *issuer;
        // Each certificate is used once at most, so the loop ends even where two have issued each
        // other. With signer A, issued by B, and B by C, the list shrinks from B, C to C to
        // nothing.
        certificates.erase(issuer);
    }
}

} // namespace

void CSignature::LoadCertificate(const Markup& markup)
{
    // Cleared first: if no certificate fits or reading fails, none is left from an earlier state.
    certificate_ = nullptr;
    std::vector<SCertificate> certificates = ListCertificates(markup, GetOwner().GetOPCPackage(), part_->GetName());
    // The signer is found by trying the keys, as the order of the certificates says nothing about
    // who signed.
    const auto signer = std::find_if(certificates.begin(), certificates.end(), [&](const SCertificate& certificate) {
        return markup.IsSignedBy(*certificate.parsed);
    });
    if (signer == certificates.end()) return;
    // Shares the object with the list, so the issuers linked next are seen through this pointer as
    // well.
    certificate_ = signer->object;
    LinkIssuers(certificates, std::size_t(signer - certificates.begin()));
}

} // namespace QV::XPS
