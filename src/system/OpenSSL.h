// Small tools around OpenSSL for the few files that call it. No other header includes this one.
#pragma once

#include "base/Exception.h"
#include "base/FreeWith.h"

#include <openssl/bio.h>
#include <openssl/cms.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pkcs12.h>
#include <openssl/ts.h>
#include <openssl/x509.h>

#include <climits>
#include <ctime>
#include <memory>
#include <string>
#include <string_view>

namespace QV::OS {

/// Frees a list, but not the certificates in it.
inline void FreeList(STACK_OF(X509) * certificates)
{
    sk_X509_free(certificates);
}
inline void FreeCertificates(STACK_OF(X509) * certificates)
{
    sk_X509_pop_free(certificates, X509_free);
}

using AlgorithmPtr = std::unique_ptr<X509_ALGOR, SFreeWith<X509_ALGOR_free>>;
using BioPtr = std::unique_ptr<BIO, SFreeWith<BIO_free_all>>;
using X509Ptr = std::unique_ptr<X509, SFreeWith<X509_free>>;
using X509ListPtr = std::unique_ptr<STACK_OF(X509), SFreeWith<FreeCertificates>>;
using KeyPtr = std::unique_ptr<EVP_PKEY, SFreeWith<EVP_PKEY_free>>;
using KeyContextPtr = std::unique_ptr<EVP_PKEY_CTX, SFreeWith<EVP_PKEY_CTX_free>>;
using MessagePtr = std::unique_ptr<CMS_ContentInfo, SFreeWith<CMS_ContentInfo_free>>;

/// Leaves no errors of ours in the thread's queue, which the host may use too.
class CErrorScope {
public:
    CErrorScope() { ERR_set_mark(); }
    ~CErrorScope() { ERR_pop_to_mark(); }
    CErrorScope(const CErrorScope&) = delete;
    CErrorScope& operator=(const CErrorScope&) = delete;
};

/// Knows the ciphers that older programs used and OpenSSL no longer offers by itself. For reading only.
OSSL_LIB_CTX* GetLegacyLibrary();

/// For keys with a password of their own, which nobody can be asked for. Without a function of ours OpenSSL would ask
/// on the terminal, and the host would hang.
inline int GiveNoPassword(char*, int, int, void*)
{
    return -1;
}

/// Tests what OpenSSL answers to the steps of one job.
inline void Require(bool success, std::uint32_t code = Error::CryptoEngine)
{
    if (!success) ThrowError(code);
}

/// The DER form of any structure; empty when there is none.
template<class T, class Encoder>
std::string ToDER(T* structure, Encoder encode)
{
    const int size = structure ? encode(structure, nullptr) : 0;
    if (size <= 0) return {};
    std::string der(std::size_t(size), '\0');
    auto* out = reinterpret_cast<unsigned char*>(der.data());
    return encode(structure, &out) == size ? der : std::string();
}

/// Reads a structure from its DER form; null when it is none. What follows it is ignored.
template<class Decoder>
auto FromDER(std::string_view der, Decoder decode)
{
    const auto* in = reinterpret_cast<const unsigned char*>(der.data());
    return der.size() > LONG_MAX ? nullptr : decode(nullptr, &in, long(der.size()));
}

inline BioPtr MakeReader(std::string_view data)
{
    BioPtr reader(data.size() > INT_MAX ? nullptr : BIO_new_mem_buf(data.data(), int(data.size())));
    Require(reader != nullptr);
    return reader;
}

inline std::string GetBytes(const ASN1_STRING* text)
{
    if (!text) return {};
    return {reinterpret_cast<const char*>(ASN1_STRING_get0_data(text)), std::size_t(ASN1_STRING_length(text))};
}

/// Since 1970, universal time. Code 0x400C when it is no time.
inline std::int64_t GetSeconds(const ASN1_TIME* time)
{
    std::tm calendar{};
    Require(ASN1_TIME_to_tm(time, &calendar));
    return timegm(&calendar);
}

inline std::string GetWritten(BIO* memory)
{
    char* data = nullptr;
    const long length = BIO_get_mem_data(memory, &data);
    return length > 0 ? std::string(data, std::size_t(length)) : std::string();
}

} // namespace QV::OS
