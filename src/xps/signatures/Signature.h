// One signature of a package.
#pragma once

#include "codecs/cryptography/CryptoCert.h"
#include "xps/ResourcesEx.h"
#include "xps/SignaturesEx.h"
#include "xps/signatures/SignatureMarkup.h"

namespace QV::XPS {

class CPackage;

// Callers may hold a signature longer than its package exists. It therefore keeps its part by
// reference count but the package by a plain pointer, which Detach clears.
class CSignature final : public CRefCounter<ISignature> {
public:
    CSignature(CPackage& package, const ISmartPtr<OPC::XmlPart>& part, bool is_new);

    std::uint32_t GetKind() const override { return KindXPSSignature; }
    std::u16string GetId() const override;
    // Not const: it may write pages, verify, and replace the certificate.
    SignatureStatus GetStatus() override;
    std::u16string GetSignerName() override;
    ISmartPtr<ICryptoCert> GetCertificate() override;
    std::uint32_t GetSignatureMethod() const override;
    std::uint32_t GetDigestMethod() const override;
    std::u16string GetSignatureTimeFormat() const override;
    bool GetSignatureTime(qv_datetime& time) const override;
    void Prepare(std::uint32_t signature_method, std::uint32_t digest_method, std::uint32_t flags,
                 std::u16string_view time_pattern) override;
    void Sign(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key) override;

    const ISmartPtr<OPC::XmlPart>& GetPart() const { return part_; }
    /// Those that no other signature has.
    void RemoveCertificates();
    /// Removed, or its package is gone: code 0x4008 from now on.
    void Detach() { package_ = nullptr; }

private:
    // Throws after Detach; whatever needs the package has to go through here instead of using the
    // pointer.
    CPackage& GetOwner() const;
    // The part's own document, unlike the exact copy that CSignatureMarkup parses. It must have a
    // root.
    XML::Node& GetRoot() const { return *part_->GetXmlDocument()->GetRoot(); }
    // May throw for markup it can't read; GetStatus turns that into an invalid status.
    bool Verify();
    void LoadCertificate(const CSignatureMarkup& markup);

    // Signing.
    struct SMethods {
        std::uint32_t signature = 0;
        std::uint32_t digest = 0;
        std::uint32_t flags = 0;
        std::u16string time_pattern;
    };
    void WriteFrame();
    void ListParts();
    void WriteValues(const ISmartPtr<CCryptoKey>& key);
    void AddCertificates(const ISmartPtr<ICryptoCert>& signer);

    // Not owned; null once detached.
    CPackage* package_;
    ISmartPtr<OPC::XmlPart> part_;
    // Unknown makes the next GetStatus verify, whatever the change number is.
    SignatureStatus status_;
    /// The package's when it was verified: it may change.
    std::uint64_t change_number_ = 0;
    // Null until loaded, and also when no certificate fits the signature.
    ISmartPtr<CCryptoCert> certificate_;
    SMethods methods_;
};

} // namespace QV::XPS
