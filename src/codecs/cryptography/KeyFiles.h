// Files that hold a private key, alone or with its certificate.
#pragma once

#include "codecs/cryptography/X509.h"
#include "system/PrivateKey.h"

namespace QV::Encoders {

/// The first private key in a PEM text. Encrypted ones have code 0x400C, as everything that is no key; nobody is asked
/// for a password.
OS::PrivateKey LoadPrivateKeyPEM(std::string_view text);
/// The first certificate in a PEM text; null when there is none.
ISmartPtr<CX509> LoadCertificatePEM(std::string_view text);
/// The key of a PVK file. Code 0x400C for a wrong password too.
OS::PrivateKey LoadPrivateKeyPVK(std::string_view data, std::string_view password);

struct SCertificateWithKey {
    ISmartPtr<CX509> certificate;
    OS::PrivateKey key;
};

/// Codes: 0x4002 for a wrong password, 0x4005 for what is no such file, 0x400C for one that lacks certificate or key.
SCertificateWithKey LoadPKCS12(std::string_view data, const std::string& utf8_password);
std::string SavePKCS12(const SCertificateWithKey& identity, const std::string& utf8_password);

} // namespace QV::Encoders
