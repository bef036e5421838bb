// New certificates with new keys.
#pragma once

#include "codecs/cryptography/KeyFiles.h"

namespace QV::Encoders {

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

struct SCertificateRequest {
    /// UTF-8, such as "CN=Ada Lovelace,O=Engines". Parts without "=" and with fields that nobody knows are left out.
    std::string subject;
    /// Seconds since 1970, universal time.
    std::int64_t valid_from = 0;
    std::int64_t valid_to = 0;
    std::uint32_t key_usage = 0;
    bool is_authority = false;
};

/// Signed by the issuer, or by itself without one. Takes a moment: it makes an RSA key of 2048 bits. Code 0x400C on
/// failure.
SCertificateWithKey CreateCertificate(const SCertificateRequest& request, const SCertificateWithKey* issuer = nullptr);

} // namespace QV::Encoders
