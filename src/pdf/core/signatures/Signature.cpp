#include "pdf/core/signatures/Signature.h"

#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/TextObject.h"
#include "platform/App.h"

namespace QV::PDF {

CSignature::CSignature(IDictionary* signature, IDictionary* field)
    : CDocObjectT(signature),
      field_(field),
      is_new_(!signature->GetRaw("Contents"))
{}

ISmartPtr<ISignature> CSignature::FromObject(IDictionary* signature, IDictionary* field)
{
    return GetWrapper<ISignature, CSignature>(signature, field);
}

void CSignature::CheckNew()
{
    if (!is_new_) ThrowError(Error::InvalidUse);
}

void CSignature::ForgetOlderSaves() const
{
    if (save_number_ == GetService().GetSaveNumber()) return;
    save_number_ = GetService().GetSaveNumber();
    verifier_.reset();
    result_.reset();
}

CSignatureVerifier& CSignature::GetVerifier() const
{
    ForgetOlderSaves();
    if (!verifier_) verifier_ = std::make_unique<CSignatureVerifier>(GetObject(), GetService().GetSourceStream());
    return *verifier_;
}

/// What is asked of a signature is read from here: the newest state of the file may say something else.
IDictionary& CSignature::GetSigned() const
{
    IDictionary* found = is_new_ ? nullptr : GetVerifier().GetSigned();
    return found ? *found : GetObject();
}

const SSignatureResult& CSignature::GetResult()
{
    ForgetOlderSaves();
    if (!result_) result_ = is_new_ ? SSignatureResult() : GetVerifier().Verify();
    return *result_;
}

bool CSignature::IsVerified() const
{
    ForgetOlderSaves();
    return is_new_ || result_;
}

void CSignature::VerifyIn(const StreamPtr& file)
{
    if (is_new_) return;
    ForgetOlderSaves();
    result_ = CSignatureVerifier(GetObject(), file).Verify();
}

StreamPtr CSignature::GetSignedFile()
{
    return is_new_ ? nullptr : GetVerifier().GetSignedFile();
}

std::u16string CSignature::GetText(std::string_view key) const
{
    const IString* text = GetSigned().GetString(key);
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

std::u16string CSignature::GetFilter() const
{
    return DecodeName(GetSigned().GetNameValue("Filter"));
}

ISmartPtr<ISignatureReference> CSignature::GetReference(std::u16string_view method, EntryAction action)
{
    if (method.empty()) ThrowError(Error::InvalidParam);
    const std::string name = EncodeName(method);
    const bool makes = action == EntryAction::Ensure || action == EntryAction::Renew;
    CObjectStorage& storage = GetFactory();
    IDictionary& signature = action == EntryAction::Find ? GetSigned() : GetObject();
    IArray* references = signature.GetArray("Reference");
    if (!references && !makes) return nullptr;
    if (!references) signature.Set("Reference", references = storage.MakeArray());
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

SignatureStatus CSignature::GetStatus()
{
    return is_new_ ? SignatureStatus::New : GetResult().status;
}

Encoders::DigestAlgorithm CSignature::GetHashAlgorithm()
{
    return is_new_ ? setup_.digest : GetResult().digest;
}

ISmartPtr<ICryptoCert> CSignature::GetCertificate()
{
    return is_new_ ? setup_.signer : GetResult().signer;
}

std::u16string CSignature::GetSignerName()
{
    const ISmartPtr<ICryptoCert> signer = GetCertificate();
    return signer ? signer->GetSubjectName() : std::u16string();
}

TimeStampState CSignature::GetTimeStampStatus()
{
    return GetResult().stamp;
}

ISmartPtr<ICryptoCert> CSignature::GetTimeStampCertificate()
{
    return GetResult().stamp_authority;
}

std::optional<qv_datetime> CSignature::GetSigningTime()
{
    const SSignatureResult& result = GetResult();
    if (result.stamp == TimeStampState::Unknown) return std::nullopt;
    qv_datetime time = result.stamp_time;
    if (result.stamp == TimeStampState::Valid) {
        OS::AddMinutes(time, CApp::Instance().GetSettings().GetTimeZoneOffset());
        return time;
    }
    const IString* stated = GetSigned().GetString("M");
    return stated ? std::optional(ReadDate(stated).value_or(qv_datetime())) : std::nullopt;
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
