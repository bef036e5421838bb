// Signatures of packages, and the places in documents where somebody is asked to sign.
#pragma once

#include "base/Geometry.h"
#include "codecs/cryptography/Certificates.h"

#include <string>

namespace QV::XPS {

enum class SignatureStatus : std::uint32_t {
    Unknown,
    /// Not signed yet.
    New,
    Invalid,
    /// What the package shows is what the holder of the certificate's key has signed. Whether he is who he says, and
    /// the certificate still counts, is the host's to judge.
    Valid
};

/// What a signature covers besides pages and what they need.
namespace SignFlag {
/// Nobody can sign the package after that.
constexpr std::uint32_t OtherSignatures = 0x01;
constexpr std::uint32_t Properties = 0x10;
constexpr std::uint32_t PrintTickets = 0x20;
constexpr std::uint32_t DiscardControl = 0x40;
} // namespace SignFlag

/// Digests are given by a number: 1 for SHA-1, 256, 384 and 512 for SHA-2; 0 for one that isn't known. Texts are empty
/// where a signature doesn't say.
class ISignature : public IRefObject {
public:
    virtual std::u16string GetId() const = 0;
    virtual SignatureStatus GetStatus() = 0;
    virtual std::u16string GetSignerName() = 0;
    /// Null when none of those that came along fits the signature.
    virtual ISmartPtr<ICryptoCert> GetCertificate() = 0;
    virtual std::uint32_t GetSignatureMethod() const = 0;
    virtual std::uint32_t GetDigestMethod() const = 0;
    virtual std::u16string GetSignatureTimeFormat() const = 0;
    /// By the signer's clock.
    virtual bool GetSignatureTime(qv_datetime& time) const = 0;

    /// Comes first for a new signature, which has code 0x4008 once it is signed. `time_pattern`: see `FormatW3CDTF`.
    /// Code 0x4007 for unknown methods and patterns.
    virtual void Prepare(std::uint32_t signature_method, std::uint32_t digest_method, std::uint32_t flags,
                         std::u16string_view time_pattern = u"YYYY-MM-DDThh:mm:ssTZD") = 0;
    /// Covers the package as it is now; save it afterwards. Without a key that of the certificate is used. Code 0x4008
    /// when there is none, 0x400C for one that isn't the certificate's. A failure leaves all as it was.
    virtual void Sign(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key = nullptr) = 0;
};

class ISignatures {
public:
    // Null at the end.
    virtual ISmartPtr<ISignature> GetFirstSignature() = 0;
    virtual ISmartPtr<ISignature> GetNextSignature(const ISignature& signature) = 0;
    virtual ISmartPtr<ISignature> FindSignature(std::u16string_view id) = 0;
    /// Without an Id it gets one of its own. Code 0x4007 for one that is taken.
    virtual ISmartPtr<ISignature> CreateSignature(std::u16string_view id = {}) = 0;
    /// With the certificates that no other one needs. Code 0x4007 for a signature that isn't here.
    virtual void RemoveSignature(ISignature& signature) = 0;

protected:
    ~ISignatures() = default;
};

/// Texts are empty where nobody has set them.
class ISignatureSpot : public IRefObject {
public:
    virtual std::u16string GetSpotId() const = 0;
    /// What the signer agrees to.
    virtual std::u16string GetIntent() const = 0;
    virtual void SetIntent(std::u16string_view text) = 0;
    virtual std::u16string GetSigningLocation() const = 0;
    virtual void SetSigningLocation(std::u16string_view text) = 0;
    virtual bool GetSignBy(qv_datetime& time) const = 0;
    virtual void SetSignBy(const qv_datetime& time) = 0;
    /// The page, or -1 for none.
    virtual std::int32_t GetSpotLocation(qv_point& point) const = 0;
    /// Code 0x4007 for a page that isn't there.
    virtual void SetSpotLocation(std::uint32_t page, const qv_point& point) = 0;
    virtual void RemoveSpotLocation() = 0;
};

class ISignatureSpots {
public:
    // Null at the end.
    virtual ISmartPtr<ISignatureSpot> GetFirstSpot() = 0;
    virtual ISmartPtr<ISignatureSpot> GetNextSpot(const ISignatureSpot& spot) = 0;
    virtual ISmartPtr<ISignatureSpot> FindSpot(std::u16string_view id) = 0;
    /// Code 0x4007 for an Id that is taken; null for an empty one.
    virtual ISmartPtr<ISignatureSpot> AddSpot(std::u16string_view id) = 0;
    virtual void RemoveSpot(std::u16string_view id) = 0;

protected:
    ~ISignatureSpots() = default;
};

} // namespace QV::XPS
