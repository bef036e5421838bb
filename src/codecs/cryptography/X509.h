// One parsed certificate.
#pragma once

#include "base/RefObject.h"
#include "codecs/cryptography/Hashes.h"

#include <vector>

struct x509_st;
struct evp_pkey_st;

namespace QV::Encoders {

/// Empty until a certificate is loaded; questions to an empty one have code 0x400C.
class CX509 final : public CRefCounter<IRefObject> {
public:
    CX509() = default;
    /// Shares a certificate that somebody else has parsed.
    explicit CX509(x509_st* certificate);
    ~CX509() override;

    /// False, and empty, when the bytes are no certificate.
    bool LoadDER(std::string_view der);
    std::string GetDER() const;
    x509_st* Get() const;

    /// What people call the subject or issuer: the first of common name, organisational unit, organisation and e-mail
    /// address that the name has, in UTF-8 and up to a "/". Empty when it has none of them.
    std::string GetSubjectName() const;
    std::string GetIssuerName() const;
    /// Seconds since 1970, universal time.
    std::int64_t GetValidFrom() const;
    std::int64_t GetValidTo() const;
    bool IsValidNow() const;

    bool IsSameCertificate(const CX509& other) const;
    /// By name and key; nobody asks whether either is still valid.
    bool IsIssuedBy(const CX509& issuer) const;
    /// Whether one of the others issued this certificate and may do so, with both valid now. That one is trusted as it
    /// is: nobody asks who issued it.
    bool VerifyChain(const std::vector<ISmartPtr<CX509>>& trusted) const;
    /// Checks a raw RSA signature over a digest. `octet_string`: the signature is wrapped in one. Which digest the
    /// signature names is not compared.
    bool VerifySignature(std::string_view signature, std::string_view digest, bool octet_string) const;

private:
    x509_st* certificate_ = nullptr;
};

/// A raw RSA signature over a digest, wrapped in an octet string if asked. Code 0x400C when the key can't do that.
std::string SignDigest(evp_pkey_st* key, std::string_view digest, bool octet_string,
                       DigestAlgorithm algorithm = DigestAlgorithm::SHA1);

} // namespace QV::Encoders
