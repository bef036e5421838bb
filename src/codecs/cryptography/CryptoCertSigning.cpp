// What certificates are for: signatures and envelopes.
#include "codecs/cryptography/CryptoCert.h"
#include "codecs/cryptography/PKCS7.h"
#include "platform/Log.h"
#include "system/OpenSSL.h"

namespace QV {

using namespace Encoders;

namespace {

OS::PrivateKey GetSigningKey(const CCryptoCert& certificate)
{
    // Null for a certificate without a key and for a key of another class. The signing methods
    // call this outside `TrySigning`, so a missing key reaches the caller as an exception, not as
    // an empty signature.
    const auto key = QueryInterface<CCryptoKey>(certificate.GetPrivateKey());
    if (!key) ThrowError(Error::InvalidUse);
    return key->Get();
}

/// Nothing when the signing fails; the log says why.
template<class Action>
std::string TrySigning(Action sign)
{
    const OS::CErrorScope errors;
    // Remembers the newest entry of OpenSSL's queue, so that an older error is not logged as the
    // reason for this failure.
    const unsigned long old_error = ERR_peek_last_error();
    std::string signature;
    try {
        signature = sign();
    } catch (const CException& error) {
        // Only engine failures become an empty result; wrong arguments or wrong use still throw.
        if (error.GetCode() != Error::CryptoEngine) throw;
    }
    if (!signature.empty()) return signature;
    char reason[256] = "unsuitable key or digest";
    if (const unsigned long last = ERR_peek_last_error(); last != old_error)
        ERR_error_string_n(last, reason, sizeof reason);
    Log::WriteLine(2, "Signing failed: ", reason);
    return {};
}

} // namespace

bool CCryptoCert::IsKeyOf(const ISmartPtr<ICryptoKey>& key) const
{
    const OS::CErrorScope errors;
    // A missing or foreign key answers false before the certificate is parsed. An empty
    // `CCryptoKey` throws in `Get`.
    const auto own = QueryInterface<CCryptoKey>(key);
    return own && X509_check_private_key(GetX509()->Get(), own->Get().get()) == 1;
}

bool CCryptoCert::HasPlainRSAKey() const
{
    // The local reference must stay: `X509_get0_pubkey` lends a key that belongs to the parsed
    // certificate, and `GetX509` makes a new one with each call.
    const ISmartPtr<CX509> certificate = GetX509();
    const EVP_PKEY* key = X509_get0_pubkey(certificate->Get());
    // False for RSA-PSS keys, which OpenSSL counts as a type of their own.
    return key && EVP_PKEY_is_a(key, "RSA");
}

std::string CCryptoCert::SignPKCS7(std::string_view data, SignatureFormat format, DigestAlgorithm digest) const
{
    if (data.empty()) ThrowError(Error::InvalidParam);
    Log::WriteLine(5, IsFromStore() ? "Sign PKCS7-MS" : "Sign PKCS7-SSL");
    const ISmartPtr<CX509> certificate = GetX509();
    const OS::PrivateKey key = GetSigningKey(*this);
    return TrySigning([&] {
        CPKCS7 message;
        message.Sign(*certificate, key.get(), data, digest, format);
        return message.ToDER();
    });
}

std::string CCryptoCert::SignX509(std::string_view sha1_digest) const
{
    if (sha1_digest.empty()) ThrowError(Error::InvalidParam);
    Log::WriteLine(5, IsFromStore() ? "Sign X509-MS" : "Sign X509-SSL");
    const OS::PrivateKey key = GetSigningKey(*this);
    return TrySigning([&] { return SignDigest(key.get(), sha1_digest, true); });
}

// From the key alone: a trial signature would ask for a card's PIN. The octet string around it takes up to six bytes.
std::uint32_t CCryptoCert::GetSignatureSize() const
{
    // An upper limit, not the exact length: a 2048-bit RSA key gives 256 + 6 = 262, while ECDSA
    // signatures vary in length below their maximum.
    return std::uint32_t(EVP_PKEY_get_size(GetSigningKey(*this).get())) + 6;
}

std::string CCryptoCert::EncryptEnvelope(const std::vector<ISmartPtr<ICryptoCert>>& recipients,
                                         std::string_view content)
{
    if (recipients.empty()) ThrowError(Error::InvalidUse);
    std::vector<ISmartPtr<CX509>> certificates;
    for (const ISmartPtr<ICryptoCert>& recipient : recipients) {
        const auto certificate = QueryInterface<CCryptoCert>(recipient);
        // One unusable recipient stops the whole call, so no envelope is made that silently leaves
        // somebody out.
        if (!certificate) ThrowError(Error::InvalidUse);
        certificates.push_back(certificate->GetX509());
    }
    return CPKCS7::Encrypt(content, certificates);
}

std::string CCryptoCert::DecryptEnvelope(const ICryptoKey& key, std::string_view envelope)
{
    const auto* own = dynamic_cast<const CCryptoKey*>(&key);
    CPKCS7 message;
    // A foreign key or an unreadable envelope gives an empty result, but an empty `CCryptoKey`
    // throws in the next line.
    if (!own || !message.Load(envelope)) return {};
    return message.Decrypt(own->Get().get());
}

} // namespace QV
