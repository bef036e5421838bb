// New certificates with new keys.
#pragma once

#include "codecs/cryptography/Certificates.h"
#include "codecs/cryptography/KeyFiles.h"

namespace QV::Encoders {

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
