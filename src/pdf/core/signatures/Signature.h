// The wrapper of a signature dictionary.
#pragma once

#include "codecs/cryptography/CryptoCert.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/signatures/PendingSignature.h"
#include "pdf/core/signatures/SignatureVerifier.h"

namespace QV::PDF {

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
    SignatureFormat GetSubFilterKind() const override { return GetSignatureFormat(GetSigned()); }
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
    bool CoversWholeFile() override { return GetResult().covers_whole_file; }
    StreamPtr GetSignedFile() override;
    bool IsVerified() const override;

    // For the library

    /// Takes the results that the signature has in this file, until the next save.
    void VerifyIn(const StreamPtr& file);

    // IPendingSignature

    IDictionary& GetSignatureDictionary() override { return GetObject(); }
    void Prepare() override;
    std::uint32_t GetContentsSize() override;
    std::string Sign(IStream& file, std::uint64_t start, std::uint64_t end) override;
    void EndSave(bool written) override;

private:
    /// What a host has asked for.
    struct SSetup {
        SignatureFormat format = SignatureFormat::None;
        Encoders::DigestAlgorithm digest = Encoders::DigestAlgorithm::None;
        ISmartPtr<CCryptoCert> signer;
        std::string filter;
        STimeStampServer server;
    };

    std::u16string GetText(std::string_view key) const;
    void SetText(std::string_view key, std::u16string_view text);
    void CheckNew();

    CSignatureVerifier& GetVerifier() const;
    IDictionary& GetSigned() const;
    const SSignatureResult& GetResult();
    void ForgetOlderSaves() const;

    void PrepareWidget();
    std::string MakeSignature(CSignedRanges& ranges);
    std::string AddTimeStamp(std::string signature);

    CObjectHandle<IDictionary> field_;
    SSetup setup_;
    /// Until a save has written it.
    bool is_new_;

    // Of the document's file as the save with this number has left it.
    mutable std::uint32_t save_number_ = 0;
    mutable std::unique_ptr<CSignatureVerifier> verifier_;
    mutable std::optional<SSignatureResult> result_;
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
