/*
 * Makes an X.509 certificate together with a new RSA key. The fields are set one after another on
 * an OpenSSL object, and the order matters: the subject comes before the issuer's name, which may
 * be a copy of it, the public key before the extension that hashes it, and the signature last,
 * because it covers all the rest. Subject parts and extensions that can't be made are passed over,
 * while the other steps must succeed.
 */
#include "codecs/cryptography/CertificateBuilder.h"

#include "system/OpenSSL.h"

#include <openssl/rsa.h>
#include <openssl/x509v3.h>

namespace QV::Encoders {

using namespace OS;

namespace {

// Keeps empty parts: "a,,b" gives three, and an empty text gives one. After the last separator
// `end` is `npos`, and `substr` cuts the overlong count to what is there.
std::vector<std::string> Split(const std::string& text, char separator)
{
    std::vector<std::string> parts;
    for (std::size_t start = 0, end = 0; end != text.npos; start = end + 1) {
        end = text.find(separator, start);
        parts.push_back(text.substr(start, end - start));
    }
    return parts;
}

// People write a blank behind the comma; no field begins with one.
void SetSubject(X509* certificate, const std::string& subject)
{
    const CErrorScope errors;
    // Belongs to the certificate: entries go straight into it, and it must not be freed.
    X509_NAME* name = X509_get_subject_name(certificate);
    for (const std::string& part : Split(subject, ',')) {
        const std::vector<std::string> tokens = Split(part, '=');
        if (tokens.size() < 2) continue;
        // A field of nothing but blanks gives `npos`; limited to the size it yields an empty name,
        // where `substr` would throw.
        const std::string field = tokens[0].substr(std::min(tokens[0].find_first_not_of(' '), tokens[0].size()));
        X509_NAME_add_entry_by_txt(name, field.c_str(), MBSTRING_UTF8,
                                   reinterpret_cast<const unsigned char*>(tokens[1].data()), int(tokens[1].size()), -1,
                                   0);
    }
}

std::string GetKeyUsageText(std::uint32_t key_usage)
{
    // The order is that of the bits in `KeyUsage`: 5, bits 0 and 2, gives
    // "critical,digitalSignature,keyEncipherment".
    constexpr const char* names[] = {"digitalSignature", "nonRepudiation", "keyEncipherment",
                                     "dataEncipherment", "keyAgreement",   "keyCertSign",
                                     "cRLSign",          "encipherOnly",   "decipherOnly"};
    std::string text = "critical";
    for (std::size_t bit = 0; bit < std::size(names); ++bit)
        if (key_usage >> bit & 1) text.append(",").append(names[bit]);
    return text;
}

// An extension that can't be made from its text is left out.
void AddExtension(X509* certificate, int nid, const std::string& text)
{
    const CErrorScope errors;
    X509V3_CTX context;
    // The certificate stands in as its own issuer here. The key identifier "hash" is computed from
    // the subject's public key, found through this context.
    X509V3_set_ctx(&context, certificate, certificate, nullptr, nullptr, 0);
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, &context, nid, text.c_str());
    // `X509_add_ext` stores a copy, so the extension is freed in either case; freeing null does
    // nothing.
    if (extension) X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
}

void SetSerialNumber(X509* certificate)
{
    const std::unique_ptr<BIGNUM, SFreeWith<BN_free>> number(BN_new());
    // 128 random bits with the highest one set: never zero, and no record of earlier numbers is
    // needed.
    Require(number && BN_rand(number.get(), 128, BN_RAND_TOP_ONE, BN_RAND_BOTTOM_ANY));
    Require(BN_to_ASN1_INTEGER(number.get(), X509_get_serialNumber(certificate)) != nullptr);
}

} // namespace

SCertificateWithKey CreateCertificate(const SCertificateRequest& request, const SCertificateWithKey* issuer)
{
    const PrivateKey key(EVP_RSA_gen(2048), EVP_PKEY_free);
    const X509Ptr certificate(X509_new());
    Require(key && certificate && X509_set_version(certificate.get(), X509_VERSION_3));
    SetSerialNumber(certificate.get());
    Require(X509_set_pubkey(certificate.get(), key.get()));
    Require(ASN1_TIME_set(X509_getm_notBefore(certificate.get()), request.valid_from) &&
            ASN1_TIME_set(X509_getm_notAfter(certificate.get()), request.valid_to));
    SetSubject(certificate.get(), request.subject);
    const X509* issuing = issuer ? issuer->certificate->Get() : certificate.get();
    Require(X509_set_issuer_name(certificate.get(), X509_get_subject_name(issuing)));
    AddExtension(certificate.get(), NID_basic_constraints,
                 request.is_authority ? "critical,CA:TRUE" : "critical,CA:FALSE");
    AddExtension(certificate.get(), NID_key_usage, GetKeyUsageText(request.key_usage));
    AddExtension(certificate.get(), NID_subject_key_identifier, "hash");
    // Returns the length of the signature, hence the comparison. Nothing in the certificate may
    // change after this.
    Require(X509_sign(certificate.get(), issuer ? issuer->key.get() : key.get(), EVP_sha256()) > 0);
    return {MakeRef<CX509>(certificate.get()), key};
}

} // namespace QV::Encoders
