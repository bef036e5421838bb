// Certificates and private keys as a host sees them.
#pragma once

#include "base/DateTime.h"
#include "platform/streams/Stream.h"
#include "system/StoredCertificate.h"

#include <string_view>

namespace QV {

namespace Encoders {

/// What a certificate's key may be used for.
namespace KeyUsage {
constexpr std::uint32_t DigitalSignature = 1;
constexpr std::uint32_t NonRepudiation = 2;
constexpr std::uint32_t KeyEncipherment = 4;
constexpr std::uint32_t DataEncipherment = 8;
constexpr std::uint32_t KeyAgreement = 16;
constexpr std::uint32_t KeyCertSign = 32;
constexpr std::uint32_t CRLSign = 64;
constexpr std::uint32_t EncipherOnly = 128;
constexpr std::uint32_t DecipherOnly = 256;
} // namespace KeyUsage

} // namespace Encoders

enum class TimeStampState : std::uint32_t { Unknown = 0, None = 1, Invalid = 2, Valid = 3 };

/// How a signature stands in a document.
enum class SignatureFormat : std::uint32_t {
    None = 0,
    /// "adbe.x509.rsa_sha1": a bare signature over a SHA-1 digest, in an octet string.
    Raw = 1,
    /// "adbe.pkcs7.sha1": a message that holds the document's SHA-1 digest.
    EnclosedDigest = 2,
    /// "adbe.pkcs7.detached": a message about the document, which stays outside.
    Detached = 3,
    /// "ETSI.CAdES.detached": the same, and the message must name its signer's certificate.
    CAdES = 4,
    /// "ETSI.RFC3161": no signer, only an authority that knows the time.
    DocumentTimeStamp = 5,
};

/// Empty until a key is loaded, once (else code 0x4008).
class ICryptoKey : public IRefObject {
public:
    /// Code 0x400C for an encrypted key: open it with another program first.
    virtual void LoadPEM(IStream& stream) = 0;
    virtual void LoadPVK(IStream& stream, std::u16string_view password) = 0;
};

/// Empty until it is created, loaded or attached, once. Code 0x4008 when an empty one is asked for anything, and a full
/// one is filled again.
class ICryptoCert : public IRefObject {
public:
    /// What people call the holder: his common name, or else his unit, organisation or address.
    virtual std::u16string GetSubjectName() const = 0;
    virtual std::u16string GetIssuerName() const = 0;
    /// Universal time.
    virtual qv_datetime GetValidFrom() const = 0;
    virtual qv_datetime GetValidTo() const = 0;

    /// A new certificate with a new key, signed by the issuer or by itself. The subject looks like "CN=Ada
    /// Lovelace,O=Engines"; for the usage see `Encoders::KeyUsage`.
    virtual void Create(std::u16string_view subject, const qv_datetime& from, const qv_datetime& to,
                        std::uint32_t key_usage, bool is_authority, const ISmartPtr<ICryptoCert>& issuer) = 0;
    /// The DER form of a certificate, or a PEM text with one.
    virtual void Load(IStream& stream) = 0;
    /// The first certificate of a bundle.
    virtual void LoadPKCS7(IStream& stream) = 0;
    /// A certificate with its key. Codes: 0x4002 for a wrong password, 0x4005 for no such file, 0x400C for a file that
    /// lacks one of both.
    virtual void LoadPKCS12(IStream& stream, std::u16string_view password) = 0;
    virtual void SavePKCS12(IStream& stream, std::u16string_view password) const = 0;

    /// Null when nobody knows him.
    virtual ISmartPtr<ICryptoCert> GetIssuerCertificate() const = 0;
    /// Null when there is none.
    virtual ISmartPtr<ICryptoKey> GetPrivateKey() const = 0;

    /// A certificate from the user's store, with its key; see `IAppFactory::ListUserCertificates`. Code 0x4007 for one
    /// of the host's own making, 0x4008 for null. Certificates from elsewhere have no such record: 0x4008, too.
    virtual void AttachCertContext(const ISmartPtr<OS::IStoredCertificate>& certificate) = 0;
    virtual ISmartPtr<OS::IStoredCertificate> GetCertContext() const = 0;
};

} // namespace QV
