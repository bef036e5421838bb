/*
 * Computes digests through OpenSSL's EVP interface. The methods are looked up once and shared by
 * all hashers, while each hasher owns a context that is started on creation and again after each
 * digest. `CreateHasher` picks the class for an algorithm number, and `DigestStream` feeds one
 * from a stream.
 */
#include "codecs/cryptography/Hashes.h"

#include "base/Exception.h"

#include <openssl/evp.h>

namespace QV::Encoders {

namespace {

// Looking a method up by name takes longer than hashing a key, so it happens once. The library context of the host is
// not touched, and the method stays until the process ends.
const EVP_MD* Fetch(const char* name)
{
    const EVP_MD* method = EVP_MD_fetch(nullptr, name, nullptr);
    if (!method) ThrowError(Error::CryptoEngine);
    return method;
}

const EVP_MD* FetchSHA(unsigned variant)
{
    // The first call looks up all five, whatever the variant, and concurrent first calls wait for
    // it. If one lookup throws, the next call tries that one again.
    static const EVP_MD* const sha1 = Fetch("SHA1");
    static const EVP_MD* const sha224 = Fetch("SHA224");
    static const EVP_MD* const sha256 = Fetch("SHA256");
    static const EVP_MD* const sha384 = Fetch("SHA384");
    static const EVP_MD* const sha512 = Fetch("SHA512");
    switch (variant) {
    case 1: return sha1;
    case 224: return sha224;
    case 256: return sha256;
    case 384: return sha384;
    case 512: return sha512;
    default: ThrowError(Error::InvalidParam);
    }
}

const EVP_MD* FetchMD5()
{
    // Apart from the SHA methods, so a library without MD5 can still give those.
    static const EVP_MD* const md5 = Fetch("MD5");
    return md5;
}

} // namespace

CHasher::CHasher(const evp_md_st* method) : method_(method), context_(EVP_MD_CTX_new())
{
    if (!context_) throw std::bad_alloc();
    // If this throws, `context_` is already a complete member and frees itself.
    Reset();
}

void CHasher::FreeContext::operator()(evp_md_ctx_st* context) const
{
    EVP_MD_CTX_free(context);
}

void CHasher::Reset()
{
    if (!EVP_DigestInit_ex2(context_.get(), method_, nullptr)) ThrowError(Error::CryptoEngine);
}

void CHasher::UpdateData(const void* data, std::size_t length)
{
    // An empty piece may come with a null pointer, so it never reaches OpenSSL.
    if (length && !EVP_DigestUpdate(context_.get(), data, length)) ThrowError(Error::CryptoEngine);
}

std::string CHasher::Final()
{
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    if (!EVP_DigestFinal_ex(context_.get(), digest, &length)) ThrowError(Error::CryptoEngine);
    // A finished context takes no more data until it is started again.
    Reset();
    // The length is passed because a digest may contain zero bytes; SHA-1 fills 20 of the buffer's
    // 64.
    return {reinterpret_cast<const char*>(digest), length};
}

CEncoderMD5::CEncoderMD5() : CHasher(FetchMD5()) {}
CEncoderSHA::CEncoderSHA(unsigned variant) : CHasher(FetchSHA(variant)) {}

std::unique_ptr<IHasher> CreateHasher(DigestAlgorithm algorithm)
{
    switch (algorithm) {
    case DigestAlgorithm::MD5: return std::make_unique<CEncoderMD5>();
    case DigestAlgorithm::SHA1: return std::make_unique<CEncoderSHA>(1);
    case DigestAlgorithm::SHA256: return std::make_unique<CEncoderSHA>(256);
    case DigestAlgorithm::SHA384: return std::make_unique<CEncoderSHA>(384);
    case DigestAlgorithm::SHA512: return std::make_unique<CEncoderSHA>(512);
    // `None` and unknown numbers end here.
    default: ThrowError(Error::InvalidParam);
    }
}

std::string DigestStream(IHasher& hasher, ISequentialStream& stream)
{
    std::string piece(65536, '\0');
    // The stream's position does not matter, but the hasher's state does: bytes it got before this
    // call count as well.
    stream.Rewind();
    // Ends at the first read of zero bytes. A stream of 150000 bytes comes, with full reads, as
    // 65536, 65536 and 18928.
    while (const std::uint32_t read = stream.Read(piece.data(), std::uint32_t(piece.size())))
        hasher.UpdateData(piece.data(), read);
    return hasher.Final();
}

} // namespace QV::Encoders
