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
    const auto key = QueryInterface<CCryptoKey>(certificate.GetPrivateKey());
    if (!key) ThrowError(Error::InvalidUse);
    return key->Get();
}

} // namespace

bool CCryptoCert::IsKeyOf(const ISmartPtr<ICryptoKey>& key) const
{
    const OS::CErrorScope errors;
    const auto own = QueryInterface<CCryptoKey>(key);
    return own && X509_check_private_key(GetX509()->Get(), own->Get().get()) == 1;
}

std::string CCryptoCert::SignPKCS7(std::string_view data, SignatureFormat format, DigestAlgorithm digest) const
{
    if (data.empty()) ThrowError(Error::InvalidParam);
    Log::WriteLine(5, IsFromStore() ? "Sign PKCS7-MS" : "Sign PKCS7-SSL");
    CPKCS7 message;
    if (!message.Sign(*GetX509(), GetSigningKey(*this).get(), data, digest, format)) return {};
    return message.ToDER();
}

std::string CCryptoCert::SignX509(std::string_view sha1_digest) const
{
    if (sha1_digest.empty()) ThrowError(Error::InvalidParam);
    Log::WriteLine(5, IsFromStore() ? "Sign X509-MS" : "Sign X509-SSL");
    return SignDigest(GetSigningKey(*this).get(), sha1_digest, true);
}

// From the key alone: a trial signature would ask for a card's PIN. The octet string around it takes up to six bytes.
std::uint32_t CCryptoCert::GetSignatureSize() const
{
    return std::uint32_t(EVP_PKEY_get_size(GetSigningKey(*this).get())) + 6;
}

std::string CCryptoCert::EncryptEnvelope(const std::vector<ISmartPtr<ICryptoCert>>& recipients,
                                         std::string_view content)
{
    if (recipients.empty()) ThrowError(Error::InvalidUse);
    std::vector<ISmartPtr<CX509>> certificates;
    for (const ISmartPtr<ICryptoCert>& recipient : recipients) {
        const auto certificate = QueryInterface<CCryptoCert>(recipient);
        if (!certificate) ThrowError(Error::InvalidUse);
        certificates.push_back(certificate->GetX509());
    }
    return CPKCS7::Encrypt(content, certificates);
}

std::string CCryptoCert::DecryptEnvelope(const ICryptoKey& key, std::string_view envelope)
{
    const auto* own = dynamic_cast<const CCryptoKey*>(&key);
    CPKCS7 message;
    if (!own || !message.Load(envelope)) return {};
    return message.Decrypt(own->Get().get());
}

} // namespace QV
