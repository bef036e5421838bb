#include "pdf/core/signatures/Signature.h"

#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "platform/App.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

CSignature::CSignature(IDictionary* signature, IDictionary* field) : CDocObjectT(signature), field_(field)
{
    result_.status = signature->GetRaw("Contents") ? SignatureStatus::Unverified : SignatureStatus::New;
}

ISmartPtr<ISignature> CSignature::FromObject(IDictionary* signature, IDictionary* field)
{
    return GetWrapper<ISignature, CSignature>(signature, field);
}

void CSignature::CheckNew()
{
    if (result_.status != SignatureStatus::New) ThrowError(Error::InvalidUse);
}

std::u16string CSignature::GetText(std::string_view key) const
{
    const IString* text = GetObject().GetString(key);
    return text ? text->GetText() : std::u16string();
}

void CSignature::SetText(std::string_view key, std::u16string_view text)
{
    CheckNew();
    if (text.empty())
        GetObject().Remove(key);
    else
        GetObject().Set(key, GetFactory().MakeTextString(text));
}

SignatureFormat CSignature::GetSubFilterKind() const
{
    const std::string_view name = GetObject().GetNameValue("SubFilter");
    if (name == "adbe.pkcs7.detached") return SignatureFormat::Detached;
    if (name.starts_with("adbe.pkcs7")) return SignatureFormat::EnclosedDigest;
    if (name.starts_with("adbe.x509")) return SignatureFormat::Raw;
    if (name.starts_with("ETSI.CAdES.detached")) return SignatureFormat::CAdES;
    if (name.starts_with("ETSI.RFC3161")) return SignatureFormat::DocumentTimeStamp;
    return SignatureFormat::None;
}

std::u16string CSignature::GetFilter() const
{
    return DecodeName(GetObject().GetNameValue("Filter"));
}

ISmartPtr<ISignatureReference> CSignature::GetReference(std::u16string_view method, EntryAction action)
{
    if (method.empty()) ThrowError(Error::InvalidParam);
    const std::string name = EncodeName(method);
    const bool makes = action == EntryAction::Ensure || action == EntryAction::Renew;
    CObjectStorage& storage = GetFactory();
    IArray* references = GetObject().GetArray("Reference");
    if (!references && !makes) return nullptr;
    if (!references) GetObject().Set("Reference", references = storage.MakeArray());
    IDictionary* found = nullptr;
    for (std::uint32_t i = references->GetCount(); !found && i-- > 0;) {
        IDictionary* reference = references->GetDictionary(i);
        if (!reference || reference->GetNameValue("TransformMethod") != name) continue;
        found = reference;
        if (action == EntryAction::Renew || action == EntryAction::Remove) references->Remove(i);
    }
    if (action == EntryAction::Renew || (makes && !found)) {
        found = storage.MakeDictionary();
        found->Set("Type", storage.MakeName("SigRef"));
        found->Set("TransformMethod", storage.MakeName(name));
        found->Set("Data", storage.MakeReference(&GetService().GetDocProps().GetCatalog()));
        references->Add(storage.MakeReference(found));
    }
    return GetWrapper<ISignatureReference, CSignatureReference>(found);
}

void CSignature::RemoveReferences()
{
    GetObject().Remove("Reference");
}

// Whatever asks for a result asks for the status first, which verifies.

SignatureStatus CSignature::GetStatus()
{
    if (result_.status == SignatureStatus::Unverified) Verify();
    return result_.status;
}

Encoders::DigestAlgorithm CSignature::GetHashAlgorithm()
{
    GetStatus();
    return result_.digest;
}

ISmartPtr<ICryptoCert> CSignature::GetCertificate()
{
    GetStatus();
    return result_.signer;
}

std::u16string CSignature::GetSignerName()
{
    const ISmartPtr<ICryptoCert> signer = GetCertificate();
    return signer ? signer->GetSubjectName() : std::u16string();
}

TimeStampState CSignature::GetTimeStampStatus()
{
    GetStatus();
    return result_.stamp;
}

ISmartPtr<ICryptoCert> CSignature::GetTimeStampCertificate()
{
    GetStatus();
    return result_.stamp_authority;
}

std::optional<qv_datetime> CSignature::GetSigningTime()
{
    const TimeStampState stamp = GetTimeStampStatus();
    if (stamp == TimeStampState::Unknown) return std::nullopt;
    qv_datetime time = result_.stamp_time;
    if (stamp == TimeStampState::Valid) {
        OS::AddMinutes(time, CApp::Instance().GetSettings().GetTimeZoneOffset());
        return time;
    }
    const IString* stated = GetObject().GetString("M");
    if (!stated) return std::nullopt;
    ParsePDFDate(time, stated->GetBytes());
    return time;
}

std::u16string CSignatureReference::GetTransformMethod() const
{
    return DecodeName(GetObject().GetNameValue("TransformMethod"));
}

std::u16string CSignatureReference::GetDigestMethod() const
{
    const std::string_view method = GetObject().GetNameValue("DigestMethod");
    return method.empty() ? u"MD5" : DecodeName(method);
}

void CSignatureReference::SetDigestMethod(std::u16string_view method)
{
    if (method.empty())
        GetObject().Remove("DigestMethod");
    else
        GetObject().Set("DigestMethod", GetFactory().MakeName(EncodeName(method)));
}

} // namespace QV::PDF
