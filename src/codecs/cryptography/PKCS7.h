// Signed and enveloped messages, and the time stamps that they carry.
#pragma once

#include "codecs/cryptography/Certificates.h"
#include "codecs/cryptography/X509.h"
#include "platform/streams/Stream.h"

#include <functional>
#include <optional>

struct CMS_ContentInfo_st;
struct CMS_SignerInfo_st;
struct asn1_type_st;

namespace QV::Encoders {

struct STimeStamp {
    TimeStampState status = TimeStampState::None;
    /// Seconds since 1970, universal time.
    std::int64_t time = 0;
    /// DER form of the authority's certificate; empty when the token has none.
    std::string certificate;
};

/// One message. Questions about "the signer" mean the first one. What is asked of a message of another type, or of
/// none, fails like a message without the thing asked for.
///
/// Verifying answers whether the message was signed over the data by the holder of the certificate that it brings
/// along. Who that is, and whether to trust him, is another question. MD5 and SHA-224 count as unsigned.
class CPKCS7 {
public:
    CPKCS7();
    ~CPKCS7();
    CPKCS7(CPKCS7&&) noexcept;
    CPKCS7& operator=(CPKCS7&&) noexcept;

    /// False, and empty, when the bytes are no message. Bytes behind it are ignored, as signatures are padded with
    /// zeros.
    bool Load(std::string_view der);
    std::string ToDER() const;

    /// With `EnclosedDigest` the message holds the data; with `Detached` and `CAdES` they are the digest of a content
    /// that stays outside. Code 0x4007 for other formats. False, and empty, when the key does not belong to the
    /// certificate, for RSA keys that are for PSS alone, for MD5, and for what can't be a digest; code 0x400C for keys
    /// that can't sign. OpenSSL's errors stay in its queue, for the caller to tell.
    bool Sign(const CX509& certificate, evp_pkey_st* key, std::string_view data, DigestAlgorithm algorithm,
              SignatureFormat format);

    /// Takes what signers call data in any of its forms: the content, its digest, or nothing for the content that the
    /// message holds. Only for data that can't have been chosen by whoever wrote the message.
    bool VerifySignature(std::string_view data) const;
    /// The content itself, from its start, and nothing else: a message that holds a content of its own is refused.
    bool VerifyContent(ISequentialStream& content) const;
    /// Whether the signed attributes name the certificate that the message brings along; nothing when they name none.
    /// Then anybody could have put another certificate for the same key in its place, with any name in it.
    std::optional<bool> CheckSigningCertificate() const;

    /// Code 0x400C for other digests, or without a signer.
    DigestAlgorithm GetDigestAlgorithm() const;
    /// DER forms; empty when missing.
    std::string GetSignerCertificate() const;
    std::string GetFirstCertificate() const;
    /// For messages that come without it. Takes none but the one that the signed attributes name, and answers whether
    /// this was it.
    bool AddSignerCertificate(std::string_view der);
    /// The time that the signer's clock showed; nothing when he does not say.
    std::optional<std::int64_t> GetSigningTime() const;
    std::string GetEnclosedContent() const;

    /// Opens an envelope. Empty when it is not for this key; in rare cases bytes without meaning come out then, so test
    /// what you get.
    std::string Decrypt(evp_pkey_st* key) const;
    /// An envelope for the holders of these certificates; empty on failure.
    static std::string Encrypt(std::string_view content, const std::vector<ISmartPtr<CX509>>& recipients);

    // Time stamps. Requests are empty on failure.

    static std::string CreateDigestTimeStampRequest(std::string_view digest, DigestAlgorithm algorithm);
    std::string CreateSignatureTimeStampRequest(DigestAlgorithm algorithm) const;
    /// The token from an authority's answer; empty when it refused.
    static std::string ExtractTimeStampToken(std::string_view answer);
    /// Replaces the signature's token.
    bool AddTimeStampToken(std::string_view token);
    /// Of a signature: whether the token that it carries was made for it.
    STimeStamp VerifyEmbeddedTimeStamp() const;
    /// Of a token: whether it was made for this content, or for this digest.
    STimeStamp VerifyTimeStampToken(ISequentialStream& content) const;
    STimeStamp VerifyTimeStampToken(std::string_view digest, DigestAlgorithm algorithm) const;

private:
    using DigestSource = std::function<std::string(int nid)>;

    CMS_SignerInfo_st* FindSigner() const;
    std::string GetSignatureValue() const;
    const asn1_type_st* FindAttribute(int nid, bool is_signed) const;
    bool VerifySigners(std::string_view data, ISequentialStream* content) const;
    STimeStamp CheckToken(const DigestSource& get_digest) const;

    std::unique_ptr<CMS_ContentInfo_st, void (*)(CMS_ContentInfo_st*)> message_;
};

} // namespace QV::Encoders
