#include "codecs/cryptography/KeyFiles.h"

#include "codecs/cryptography/Ciphers.h"
#include "system/OpenSSL.h"

#include <openssl/pem.h>

namespace QV::Encoders {

using namespace OS;

namespace {

using FilePtr = std::unique_ptr<PKCS12, SFreeWith<PKCS12_free>>;

std::uint32_t GetWord(std::string_view data, std::size_t position)
{
    std::uint32_t word = 0;
    for (std::size_t i = 4; i-- > 0;) word = word << 8 | std::uint8_t(data[position + i]);
    return word;
}

// Exported programs kept 40 bits of the key and set the rest to zero.
std::string DecipherPVK(const std::string& enciphered, std::string key)
{
    CEncoderRC4 cipher;
    for (const std::size_t strength : {16, 5}) {
        key.resize(strength);
        key.resize(16);
        std::string data = enciphered;
        cipher.ProcessString(data, key);
        if (data.starts_with("RSA2")) return data;
    }
    ThrowError(Error::CryptoEngine);
}

PrivateKey Share(EVP_PKEY* key)
{
    Require(key != nullptr);
    return PrivateKey(key, EVP_PKEY_free);
}

} // namespace

PrivateKey LoadPrivateKeyPEM(std::string_view text)
{
    const CErrorScope errors;
    return Share(PEM_read_bio_PrivateKey(MakeReader(text).get(), nullptr, GiveNoPassword, nullptr));
}

ISmartPtr<CX509> LoadCertificatePEM(std::string_view text)
{
    const CErrorScope errors;
    const std::unique_ptr<X509, SFreeWith<X509_free>> certificate(
        PEM_read_bio_X509(MakeReader(text).get(), nullptr, GiveNoPassword, nullptr));
    return certificate ? MakeRef<CX509>(certificate.get()) : nullptr;
}

// The file's blob is the one of the platform that it comes from, which OpenSSL reads. But its first eight bytes are in
// the clear and the rest may be enciphered, in a way that OpenSSL only undoes where the host has set it up for that.
PrivateKey LoadPrivateKeyPVK(std::string_view data, std::string_view password)
{
    const CErrorScope errors;
    data.remove_prefix(std::min(data.find(std::string_view("\x1E\xF1\xB5\xB0", 4)), data.size()));
    constexpr std::size_t header_size = 24, blob_header_size = 8;
    Require(data.size() >= header_size);
    const std::uint32_t encrypted = GetWord(data, 12), salt_size = GetWord(data, 16), blob_size = GetWord(data, 20);
    Require(blob_size > blob_header_size && std::uint64_t(salt_size) + blob_size <= data.size() - header_size);
    const std::string_view salt = data.substr(header_size, salt_size);
    const std::string_view blob = data.substr(header_size + salt_size, blob_size);
    std::string key_data(blob.substr(blob_header_size));
    if (encrypted || salt_size)
        key_data = DecipherPVK(key_data, Digest<CEncoderSHA>(std::string(salt).append(password), 1u));
    const std::string whole = std::string(blob.substr(0, blob_header_size)) + key_data;
    const auto* bytes = reinterpret_cast<const unsigned char*>(whole.data());
    return Share(b2i_PrivateKey(&bytes, long(whole.size())));
}

SCertificateWithKey LoadPKCS12(std::string_view data, const std::string& utf8_password)
{
    const CErrorScope errors;
    FilePtr file([&] {
        PKCS12* empty = PKCS12_init_ex(NID_pkcs7_data, GetLegacyLibrary(), nullptr);
        const auto* bytes = reinterpret_cast<const unsigned char*>(data.data());
        return d2i_PKCS12(&empty, &bytes, long(data.size()));
    }());
    EVP_PKEY* key = nullptr;
    X509* certificate = nullptr;
    Require(file != nullptr, Error::InvalidFormat);
    const bool is_open = PKCS12_parse(file.get(), utf8_password.c_str(), &key, &certificate, nullptr);
    const KeyPtr key_owner(key);
    const X509Ptr certificate_owner(certificate);
    Require(is_open, Error::AuthFailed);
    Require(key && certificate);
    // Both belong to the legacy library still; what we keep belongs to the ordinary one.
    SCertificateWithKey identity{MakeRef<CX509>(), LoadPrivateKeyDER(ToDER(key, i2d_PrivateKey))};
    Require(identity.key && identity.certificate->LoadDER(ToDER(certificate, i2d_X509)), Error::InvalidParam);
    return identity;
}

std::string SavePKCS12(const SCertificateWithKey& identity, const std::string& utf8_password)
{
    const CErrorScope errors;
    const FilePtr file(PKCS12_create(utf8_password.c_str(), "", identity.key.get(), identity.certificate->Get(),
                                     nullptr, 0, 0, 0, 0, 0));
    Require(file != nullptr);
    return ToDER(file.get(), i2d_PKCS12);
}

} // namespace QV::Encoders
