#include "codecs/cryptography/DerReader.h"
#include "codecs/cryptography/OpenSSLDigests.h"
#include "codecs/cryptography/PKCS7.h"
#include "system/OpenSSL.h"

namespace QV::Encoders {

using namespace OS;

namespace {

using RequestPtr = std::unique_ptr<TS_REQ, SFreeWith<TS_REQ_free>>;
using ImprintPtr = std::unique_ptr<TS_MSG_IMPRINT, SFreeWith<TS_MSG_IMPRINT_free>>;
using TokenInfoPtr = std::unique_ptr<TS_TST_INFO, SFreeWith<TS_TST_INFO_free>>;

// Authorities refuse MD5, but the caller's settings know it.
DigestAlgorithm GetRequestDigest(DigestAlgorithm algorithm)
{
    return algorithm == DigestAlgorithm::None ? DigestAlgorithm::SHA1 : algorithm;
}

} // namespace

std::string CPKCS7::CreateDigestTimeStampRequest(std::string_view digest, DigestAlgorithm algorithm)
{
    const CErrorScope errors;
    const RequestPtr request(TS_REQ_new());
    const ImprintPtr imprint(TS_MSG_IMPRINT_new());
    const AlgorithmPtr name(X509_ALGOR_new());
    auto* bytes = reinterpret_cast<unsigned char*>(const_cast<char*>(digest.data()));
    const bool success =
        request && imprint && name &&
        X509_ALGOR_set0(name.get(), OBJ_nid2obj(GetDigestNID(GetRequestDigest(algorithm))), V_ASN1_NULL, nullptr) &&
        TS_MSG_IMPRINT_set_algo(imprint.get(), name.get()) &&
        TS_MSG_IMPRINT_set_msg(imprint.get(), bytes, int(digest.size())) && TS_REQ_set_version(request.get(), 1) &&
        TS_REQ_set_msg_imprint(request.get(), imprint.get()) && TS_REQ_set_cert_req(request.get(), 1);
    return success ? OS::ToDER(request.get(), i2d_TS_REQ) : std::string();
}

std::string CPKCS7::CreateSignatureTimeStampRequest(DigestAlgorithm algorithm) const
{
    const std::string signature = GetSignatureValue();
    if (signature.empty()) return {};
    const auto hasher = CreateHasher(GetRequestDigest(algorithm));
    hasher->UpdateString(signature);
    return CreateDigestTimeStampRequest(hasher->Final(), algorithm);
}

// A sequence of status and token. Whoever grants nothing sends the status alone.
std::string CPKCS7::ExtractTimeStampToken(std::string_view answer)
{
    const CErrorScope errors;
    const auto response = CDerReader(answer).Next();
    if (response.tag != V_ASN1_SEQUENCE) return {};
    CDerReader elements(response.content);
    elements.Next();
    return std::string(elements.Next().whole);
}

bool CPKCS7::AddTimeStampToken(std::string_view token)
{
    const CErrorScope errors;
    CMS_SignerInfo* signer = FindSigner();
    if (!signer || token.empty()) return false;
    const int old = CMS_unsigned_get_attr_by_NID(signer, NID_id_smime_aa_timeStampToken, -1);
    if (old >= 0) X509_ATTRIBUTE_free(CMS_unsigned_delete_attr(signer, old));
    return CMS_unsigned_add1_attr_by_NID(signer, NID_id_smime_aa_timeStampToken, V_ASN1_SEQUENCE, token.data(),
                                         int(token.size())) == 1;
}

STimeStamp CPKCS7::VerifyEmbeddedTimeStamp() const
{
    const ASN1_TYPE* value = FindAttribute(NID_id_smime_aa_timeStampToken, false);
    if (!value) value = FindAttribute(NID_pkcs9_countersignature, false);
    if (!value) return {};
    CPKCS7 token;
    if (value->type != V_ASN1_SEQUENCE || !token.Load(GetBytes(value->value.sequence)))
        return {TimeStampState::Invalid, 0, {}};
    return token.CheckToken([this](int nid) {
        const auto hasher = CreateHasherByNID(nid);
        if (!hasher) return std::string();
        hasher->UpdateString(GetSignatureValue());
        return hasher->Final();
    });
}

STimeStamp CPKCS7::VerifyTimeStampToken(ISequentialStream& content) const
{
    return CheckToken([&content](int nid) {
        const auto hasher = CreateHasherByNID(nid);
        return hasher ? DigestStream(*hasher, content) : std::string();
    });
}

STimeStamp CPKCS7::VerifyTimeStampToken(std::string_view digest, DigestAlgorithm algorithm) const
{
    const int expected = GetDigestNID(GetRequestDigest(algorithm));
    return CheckToken([&](int nid) { return nid == expected ? std::string(digest) : std::string(); });
}

// The one check of tokens: signed as a whole by the authority that they name, and made for what `get_digest` digests.
// The signing time is optional; the token's own time is not.
STimeStamp CPKCS7::CheckToken(const DigestSource& get_digest) const
{
    const CErrorScope errors;
    STimeStamp result{TimeStampState::Invalid, 0, GetSignerCertificate()};
    if (!FindSigner() || OBJ_obj2nid(CMS_get0_eContentType(message_.get())) != NID_id_smime_ct_TSTInfo) return result;
    const std::string content = GetEnclosedContent();
    const TokenInfoPtr info(FromDER(content, d2i_TS_TST_INFO));
    if (!info) return result;
    const ASN1_GENERALIZEDTIME* time = TS_TST_INFO_get_time(info.get());
    const std::optional<std::int64_t> signing_time = GetSigningTime();
    if (signing_time)
        result.time = *signing_time;
    else if (time && ASN1_TIME_check(time))
        result.time = GetSeconds(time);

    TS_MSG_IMPRINT* imprint = TS_TST_INFO_get_msg_imprint(info.get());
    const ASN1_OBJECT* algorithm = nullptr;
    X509_ALGOR_get0(&algorithm, nullptr, nullptr, TS_MSG_IMPRINT_get_algo(imprint));
    const std::string digest = get_digest(OBJ_obj2nid(algorithm));
    if (!digest.empty() && digest == GetBytes(TS_MSG_IMPRINT_get_msg(imprint)) && VerifySignature({}) &&
        CheckSigningCertificate() == true)
        result.status = TimeStampState::Valid;
    return result;
}

} // namespace QV::Encoders
