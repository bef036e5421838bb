// Digests as OpenSSL numbers them. For the few files that call it.
#pragma once

#include "codecs/cryptography/Hashes.h"

#include <openssl/objects.h>

namespace QV::Encoders {

/// Code 0x4007 for none.
int GetDigestNID(DigestAlgorithm algorithm);
/// Also for the number of an RSA signature, which old messages put where the digest belongs. None for others.
DigestAlgorithm FindDigest(int nid);
/// Also knows SHA-224, which time stamps may use. Null for others.
std::unique_ptr<IHasher> CreateHasherByNID(int nid);

} // namespace QV::Encoders
