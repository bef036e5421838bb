#include "codecs/cryptography/OpenSSLDigests.h"

#include "base/Exception.h"

namespace QV::Encoders {

int GetDigestNID(DigestAlgorithm algorithm)
{
    switch (algorithm) {
    case DigestAlgorithm::MD5: return NID_md5;
    case DigestAlgorithm::SHA1: return NID_sha1;
    case DigestAlgorithm::SHA256: return NID_sha256;
    case DigestAlgorithm::SHA384: return NID_sha384;
    case DigestAlgorithm::SHA512: return NID_sha512;
    default: ThrowError(Error::InvalidParam);
    }
}

DigestAlgorithm FindDigest(int nid)
{
    switch (nid) {
    case NID_md5: return DigestAlgorithm::MD5;
    case NID_sha1:
    case NID_sha1WithRSA:
    case NID_sha1WithRSAEncryption: return DigestAlgorithm::SHA1;
    case NID_sha256: return DigestAlgorithm::SHA256;
    case NID_sha384: return DigestAlgorithm::SHA384;
    case NID_sha512: return DigestAlgorithm::SHA512;
    default: return DigestAlgorithm::None;
    }
}

std::unique_ptr<IHasher> CreateHasherByNID(int nid)
{
    if (nid == NID_sha224) return std::make_unique<CEncoderSHA>(224);
    const DigestAlgorithm algorithm = FindDigest(nid);
    return algorithm == DigestAlgorithm::None ? nullptr : CreateHasher(algorithm);
}

} // namespace QV::Encoders
