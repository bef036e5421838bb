// The certificate and key objects of the library, and what it does with them: signing, time stamps, envelopes.
#pragma once

#include "codecs/cryptography/Certificates.h"
#include "codecs/cryptography/KeyFiles.h"

#include <vector>

namespace QV {

namespace OS {
class CStoredCertificate;
}

/// A moment as the parts of this folder count it (seconds since 1970, universal time) as a date.
qv_datetime GetDateTime(std::int64_t seconds);

class CCryptoKey final : public CRefCounter<ICryptoKey> {
public:
    CCryptoKey() = default;
    CCryptoKey(OS::PrivateKey key, bool is_from_store) : key_(std::move(key)), is_from_store_(is_from_store) {}

    std::uint32_t GetKind() const override;
    void LoadPEM(IStream& stream) override;
    void LoadPVK(IStream& stream, std::u16string_view password) override;

    /// Code 0x4008 when empty.
    const OS::PrivateKey& Get() const;
    /// DER form. Code 0x4008 for a key from the user's store, which stays there.
    std::string GetKeyBytes() const;
    bool IsFromStore() const { return is_from_store_; }

private:
    OS::PrivateKey key_;
    bool is_from_store_ = false;
};

struct STimeStampServer {
    std::u16string url;
    std::u16string user;
    std::u16string password;
    bool is_secure = false;
    Encoders::DigestAlgorithm digest = Encoders::DigestAlgorithm::SHA256;
};

class CCryptoCert final : public CRefCounter<ICryptoCert> {
public:
    CCryptoCert();
    ~CCryptoCert() override;
    /// Not parsed yet: what is no certificate shows with the first question (code 0x4008). Code 0x4008 for no bytes.
    static ISmartPtr<CCryptoCert> CreateFromDER(std::string_view der);

    std::uint32_t GetKind() const override;
    std::u16string GetSubjectName() const override;
    std::u16string GetIssuerName() const override;
    qv_datetime GetValidFrom() const override;
    qv_datetime GetValidTo() const override;
    void Create(std::u16string_view subject, const qv_datetime& from, const qv_datetime& to, std::uint32_t key_usage,
                bool is_authority, const ISmartPtr<ICryptoCert>& issuer) override;
    void Load(IStream& stream) override;
    void LoadPKCS7(IStream& stream) override;
    void LoadPKCS12(IStream& stream, std::u16string_view password) override;
    void SavePKCS12(IStream& stream, std::u16string_view password) const override;
    ISmartPtr<ICryptoCert> GetIssuerCertificate() const override;
    ISmartPtr<ICryptoKey> GetPrivateKey() const override;
    void AttachCertContext(const ISmartPtr<OS::IStoredCertificate>& certificate) override;
    ISmartPtr<OS::IStoredCertificate> GetCertContext() const override;

    bool IsEmpty() const { return der_.empty(); }
    bool IsFromStore() const { return stored_ != nullptr; }
    const std::string& GetDER() const;
    /// Code 0x4008 when it does not parse.
    ISmartPtr<Encoders::CX509> GetX509() const;
    bool IsValidNow() const { return GetX509()->IsValidNow(); }
    // Certificates of the user's store ignore both: they have their own.
    void SetIssuerCertificate(const ISmartPtr<ICryptoCert>& issuer);
    void SetPrivateKey(const ISmartPtr<ICryptoKey>& key);

    // Signing, for certificates of either kind alike. These answer nothing when the signing fails, and have code 0x4007
    // for missing arguments and 0x4008 for a certificate without a key.

    /// Whether a key is this certificate's; false for none.
    bool IsKeyOf(const ISmartPtr<ICryptoKey>& key) const;
    /// As bare signatures need it.
    bool HasPlainRSAKey() const;
    std::string SignPKCS7(std::string_view data, SignatureFormat format, Encoders::DigestAlgorithm digest) const;
    std::string SignX509(std::string_view sha1_digest) const;
    /// The room that a raw signature takes.
    std::uint32_t GetSignatureSize() const;

    // Time stamps. Failures are logged, and the result is empty.

    /// A token for a digest.
    static std::string TimeStampDigest(std::string_view digest, const STimeStampServer& server);
    /// The signature with a token in it.
    static std::string TimeStampSignature(std::string_view signature, const STimeStampServer& server);

    // Envelopes. Empty on failure.

    static std::string EncryptEnvelope(const std::vector<ISmartPtr<ICryptoCert>>& recipients, std::string_view content);
    static std::string DecryptEnvelope(const ICryptoKey& key, std::string_view envelope);

private:
    void CheckEmpty() const;

    std::string der_;
    ISmartPtr<OS::CStoredCertificate> stored_;
    ISmartPtr<ICryptoKey> key_;
    ISmartPtr<ICryptoCert> issuer_;
};

} // namespace QV
