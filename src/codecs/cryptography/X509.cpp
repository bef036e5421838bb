/*
 * Wraps an OpenSSL certificate to answer questions about names, validity and issuer, and makes and
 * checks RSA signatures over digests. Questions reach the certificate through Get, which fails on
 * an empty object. VerifySignature and SignDigest mirror each other: one recovers and takes apart
 * the DigestInfo block that the other builds and signs, and both get their key context from the
 * same helper.
 */
#include "codecs/cryptography/X509.h"

#include "codecs/cryptography/OpenSSLDigests.h"
#include "system/OpenSSL.h"

#include <openssl/rsa.h>
#include <openssl/x509v3.h>

#include <ctime>

namespace QV::Encoders {

using namespace OS;

namespace {

using DigestInfoPtr = std::unique_ptr<X509_SIG, SFreeWith<X509_SIG_free>>;

// Takes the first field that still has text after the cut: "Sales/Europe" gives "Sales", while
// "/Europe" gives nothing and the next field is tried.
std::string GetDisplayName(const X509_NAME* name)
{
    for (const int field : {NID_commonName, NID_organizationalUnitName, NID_organizationName, NID_pkcs9_emailAddress}) {
        const int index = X509_NAME_get_index_by_NID(name, field, -1);
        if (index < 0) continue;
        unsigned char* text = nullptr;
        const int length = ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, index)));
        if (length < 0) continue;
        std::string value(reinterpret_cast<char*>(text), std::size_t(length));
        OPENSSL_free(text);
        // Without a "/" find returns npos, and the minimum keeps the whole value.
        value.resize(std::min(value.size(), value.find('/')));
        if (!value.empty()) return value;
    }
    return {};
}

// Reads the DER header, which moves the data pointer on to the content: 04 02 AB CD gives AB CD.
// Bit 0x80 of the result reports a broken header or a length beyond the input.
std::string UnwrapOctetString(std::string_view wrapped)
{
    const auto* data = reinterpret_cast<const unsigned char*>(wrapped.data());
    long length = 0;
    int tag = 0, tag_class = 0;
    const int result = ASN1_get_object(&data, &length, &tag, &tag_class, long(wrapped.size()));
    Require(!(result & 0x80) && length > 0);
    return {reinterpret_cast<const char*>(data), std::size_t(length)};
}

// `begin` chooses the operation, recovering or signing. It has to run before the padding is set,
// since OpenSSL takes that setting only for a context with an operation.
KeyContextPtr MakeRsaContext(EVP_PKEY* key, int (*begin)(EVP_PKEY_CTX*))
{
    Require(key && EVP_PKEY_is_a(key, "RSA"));
    KeyContextPtr context(EVP_PKEY_CTX_new(key, nullptr));
    Require(context && begin(context.get()) > 0);
    Require(EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) > 0);
    return context;
}

} // namespace

CX509::CX509(x509_st* certificate) : certificate_(certificate)
{
    // Takes a reference of its own, which the destructor gives back; the caller keeps theirs.
    if (certificate_) X509_up_ref(certificate_);
}

CX509::~CX509()
{
    X509_free(certificate_);
}

bool CX509::LoadDER(std::string_view der)
{
    const CErrorScope errors;
    // The old certificate goes first, so a failed load leaves the object empty rather than with
    // its former content.
    X509_free(certificate_);
    certificate_ = FromDER(der, d2i_X509);
    return certificate_ != nullptr;
}

x509_st* CX509::Get() const
{
    Require(certificate_ != nullptr);
    return certificate_;
}

std::string CX509::GetDER() const
{
    return ToDER(Get(), i2d_X509);
}
std::string CX509::GetSubjectName() const
{
    return GetDisplayName(X509_get_subject_name(Get()));
}
std::string CX509::GetIssuerName() const
{
    return GetDisplayName(X509_get_issuer_name(Get()));
}
std::int64_t CX509::GetValidFrom() const
{
    return GetSeconds(X509_get0_notBefore(Get()));
}
std::int64_t CX509::GetValidTo() const
{
    return GetSeconds(X509_get0_notAfter(Get()));
}

bool CX509::IsValidNow() const
{
    const std::int64_t now = std::time(nullptr);
    // Both ends count as valid.
    return GetValidFrom() <= now && now <= GetValidTo();
}

bool CX509::IsSameCertificate(const CX509& other) const
{
    return X509_cmp(Get(), other.Get()) == 0;
}

bool CX509::IsIssuedBy(const CX509& issuer) const
{
    const CErrorScope errors;
    // The first call compares what the certificates say about each other, the second checks the
    // signature with the issuer's key. X509_verify may also answer with a negative error, hence
    // the comparison with 1.
    return X509_check_issued(issuer.Get(), Get()) == X509_V_OK &&
           X509_verify(Get(), X509_get0_pubkey(issuer.Get())) == 1;
}

// Looks one step up only: with just a root in the list, a certificate issued by an intermediate of
// that root fails. An empty list gives false.
bool CX509::VerifyChain(const std::vector<ISmartPtr<CX509>>& trusted) const
{
    const CErrorScope errors;
    if (!IsValidNow()) return false;
    return std::any_of(trusted.begin(), trusted.end(), [this](const ISmartPtr<CX509>& issuer) {
        return issuer->IsValidNow() && X509_check_ca(issuer->Get()) > 0 && IsIssuedBy(*issuer);
    });
}

// The whole block is recovered and compared: whoever only looked for the digest inside would accept forged padding.
bool CX509::VerifySignature(std::string_view signature, std::string_view digest, bool octet_string) const
{
    const CErrorScope errors;
    Require(!signature.empty() && !digest.empty());
    const std::string value = octet_string ? UnwrapOctetString(signature) : std::string(signature);
    // Belongs to the certificate and is not freed here. It may be null, which MakeRsaContext
    // refuses before the size is asked for.
    EVP_PKEY* key = X509_get0_pubkey(Get());
    const KeyContextPtr context = MakeRsaContext(key, EVP_PKEY_verify_recover_init);
    std::string block(std::size_t(EVP_PKEY_get_size(key)), '\0');
    std::size_t length = block.size();
    // An RSA signature is as long as the modulus, 256 bytes for a key of 2048 bits; another length
    // is a mismatch, not an error.
    if (value.size() != length) return false;
    if (EVP_PKEY_verify_recover(context.get(), reinterpret_cast<unsigned char*>(block.data()), &length,
                                reinterpret_cast<const unsigned char*>(value.data()), value.size()) <= 0)
        return false;
    // What remains without the padding is the DigestInfo, 35 bytes for SHA-1 with a NULL
    // parameter.
    block.resize(length);
    const DigestInfoPtr info(FromDER(block, d2i_X509_SIG));
    // Encoding the parsed block again must give the same bytes, which rules out trailing data and
    // looser encodings.
    if (!info || ToDER(info.get(), i2d_X509_SIG) != block) return false;
    const X509_ALGOR* algorithm = nullptr;
    const ASN1_OCTET_STRING* stated = nullptr;
    X509_SIG_get0(info.get(), &algorithm, &stated);
    int parameter_type = 0;
    X509_ALGOR_get0(nullptr, &parameter_type, nullptr, algorithm);
    // Signers differ in whether they leave the algorithm's parameter out or write NULL; both forms
    // pass.
    return (parameter_type == V_ASN1_UNDEF || parameter_type == V_ASN1_NULL) && GetBytes(stated) == digest;
}

// Without a digest set on the context, so that the caller's bytes are taken whatever their length.
std::string SignDigest(evp_pkey_st* key, std::string_view digest, bool octet_string, DigestAlgorithm algorithm)
{
    const DigestInfoPtr info(X509_SIG_new());
    X509_ALGOR* name = nullptr;
    ASN1_OCTET_STRING* value = nullptr;
    Require(info != nullptr);
    // Both pointers lead into `info`, which goes on owning them.
    X509_SIG_getm(info.get(), &name, &value);
    Require(X509_ALGOR_set0(name, OBJ_nid2obj(GetDigestNID(algorithm)), V_ASN1_NULL, nullptr));
    Require(ASN1_OCTET_STRING_set(value, reinterpret_cast<const unsigned char*>(digest.data()), int(digest.size())));
    const std::string block = ToDER(info.get(), i2d_X509_SIG);

    const KeyContextPtr context = MakeRsaContext(key, EVP_PKEY_sign_init);
    std::string signature(std::size_t(EVP_PKEY_get_size(key)), '\0');
    // In: the room in the buffer. Out: the bytes written, to which the string is then cut.
    std::size_t length = signature.size();
    Require(EVP_PKEY_sign(context.get(), reinterpret_cast<unsigned char*>(signature.data()), &length,
                          reinterpret_cast<const unsigned char*>(block.data()), block.size()) > 0);
    signature.resize(length);
    if (!octet_string) return signature;
    // Adds the header that UnwrapOctetString takes off: 256 bytes of signature become 260.
    const std::unique_ptr<ASN1_OCTET_STRING, SFreeWith<ASN1_OCTET_STRING_free>> wrapped(ASN1_OCTET_STRING_new());
    Require(wrapped && ASN1_OCTET_STRING_set(wrapped.get(), reinterpret_cast<const unsigned char*>(signature.data()),
                                             int(signature.size())));
    return ToDER(wrapped.get(), i2d_ASN1_OCTET_STRING);
}

} // namespace QV::Encoders
