// The wrapper of a signature dictionary.
#pragma once

#include "codecs/cryptography/CryptoCert.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/signatures/PendingSignature.h"
#include "pdf/core/signatures/Signatures.h"

namespace QV::PDF {

class CSignedRanges;

class CSignature final : public CDocObjectT<ISignature, IPendingSignature> {
public:
    /// `field` is the form field that the signature belongs to, or null. Make signatures through `FromObject`.
    CSignature(IDictionary* signature, IDictionary* field);
    static ISmartPtr<ISignature> FromObject(IDictionary* signature, IDictionary* field = nullptr);

    // ISignature

    SignatureStatus GetStatus() override;
    std::u16string GetReason() const override { return GetText("Reason"); }
    void SetReason(std::u16string_view text) override { SetText("Reason", text); }
    std::u16string GetLocation() const override { return GetText("Location"); }
    void SetLocation(std::u16string_view text) override { SetText("Location", text); }
    std::u16string GetContactInfo() const override { return GetText("ContactInfo"); }
    void SetContactInfo(std::u16string_view text) override { SetText("ContactInfo", text); }
    SignatureFormat GetSubFilterKind() const override;
    Encoders::DigestAlgorithm GetHashAlgorithm() override;
    std::u16string GetFilter() const override;
    ISmartPtr<ISignatureReference> GetReference(std::u16string_view method, EntryAction action) override;
    void RemoveReferences() override;
    ISmartPtr<IRawProps> GetBuildProperties(EntryAction action) override;
    std::u16string GetSignerName() override;
    ISmartPtr<ICryptoCert> GetCertificate() override;
    TimeStampState GetTimeStampStatus() override;
    ISmartPtr<ICryptoCert> GetTimeStampCertificate() override;
    std::optional<qv_datetime> GetSigningTime() override;
    void SetSigner(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key, SignatureFormat format,
                   Encoders::DigestAlgorithm digest, bool separate_revision, std::u16string_view filter) override;
    void SetTimeStampServer(std::u16string_view url, std::u16string_view user, std::u16string_view password,
                            bool is_secure, Encoders::DigestAlgorithm digest) override;

    // IPendingSignature

    IDictionary& GetSignatureDictionary() override { return GetObject(); }
    void Prepare() override;
    std::uint32_t GetContentsSize() override;
    std::string Sign(IStream& file, std::uint64_t start, std::uint64_t end) override;
    void EndSave(bool written) override;

private:
    /// What verifying finds out, and signing produces.
    struct SResult {
        SignatureStatus status = SignatureStatus::Unverified;
        TimeStampState stamp = TimeStampState::Unknown;
        Encoders::DigestAlgorithm digest = Encoders::DigestAlgorithm::None;
        ISmartPtr<CCryptoCert> signer;
        ISmartPtr<CCryptoCert> stamp_authority;
        /// Universal.
        qv_datetime stamp_time;
    };
    /// What a host has asked for.
    struct SSetup {
        SignatureFormat format = SignatureFormat::None;
        std::string filter;
        STimeStampServer server;
    };

    std::u16string GetText(std::string_view key) const;
    void SetText(std::string_view key, std::u16string_view text);
    void CheckNew();

    void Verify();
    ISmartPtr<CSignedRanges> ReadRanges() const;
    void VerifyRaw(CSignedRanges& ranges);
    void VerifyMessage(CSignedRanges& ranges, SignatureFormat format);
    void VerifyDocumentTimeStamp(CSignedRanges& ranges);
    SignatureStatus GetValidStatus(const CSignedRanges& ranges, bool may_certify) const;
    ISmartPtr<CCryptoCert> ReadCertificate(std::uint32_t index) const;

    void PrepareWidget();
    std::string MakeSignature(CSignedRanges& ranges);
    std::string AddTimeStamp(std::string signature);

    CObjectHandle<IDictionary> field_;
    SSetup setup_;
    SResult result_;
    std::optional<SResult> result_before_save_;
};

class CSignatureReference final : public CDocObjectT<ISignatureReference> {
public:
    explicit CSignatureReference(IDictionary* reference) : CDocObjectT(reference) {}

    std::u16string GetTransformMethod() const override;
    std::u16string GetDigestMethod() const override;
    void SetDigestMethod(std::u16string_view method) override;
    ISmartPtr<IRawProps> GetTransformParams(EntryAction action) override;
};

} // namespace QV::PDF
