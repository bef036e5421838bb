// Digests: MD5, SHA-1 and the SHA-2 family.
#pragma once

#include "platform/streams/Stream.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

struct evp_md_ctx_st;
struct evp_md_st;

namespace QV::Encoders {

/// A digest over bytes that come in any number of pieces. Keep the object for many digests: making one costs more than
/// a short digest does.
class IHasher {
public:
    virtual ~IHasher() = default;
    /// Forgets what was hashed so far.
    virtual void Reset() = 0;
    virtual void UpdateData(const void* data, std::size_t length) = 0;
    void UpdateString(std::string_view data) { UpdateData(data.data(), data.size()); }
    /// The digest; the object is ready for the next one.
    virtual std::string Final() = 0;
};

/// What both classes of hashers share.
class CHasher : public IHasher {
public:
    void Reset() override;
    void UpdateData(const void* data, std::size_t length) override;
    std::string Final() override;

protected:
    explicit CHasher(const evp_md_st* method);

private:
    struct FreeContext {
        void operator()(evp_md_ctx_st* context) const;
    };
    const evp_md_st* method_;
    std::unique_ptr<evp_md_ctx_st, FreeContext> context_;
};

class CEncoderMD5 final : public CHasher {
public:
    CEncoderMD5();
};

class CEncoderSHA final : public CHasher {
public:
    /// 1 for SHA-1, else the size of a SHA-2 digest in bits: 224, 256, 384 or 512. Code 0x4007 for others.
    explicit CEncoderSHA(unsigned variant);
};

/// The numbers by which signatures and time stamps name their digest.
enum class DigestAlgorithm : std::uint32_t { None = 0, MD5 = 1, SHA1 = 2, SHA256 = 3, SHA384 = 4, SHA512 = 5 };

/// Code 0x4007 for none.
std::unique_ptr<IHasher> CreateHasher(DigestAlgorithm algorithm);

/// The digest of a whole stream, in memory that does not grow with it.
std::string DigestStream(IHasher& hasher, ISequentialStream& stream);

/// The digest of one piece.
template<class Hasher, class... Arguments>
std::string Digest(std::string_view data, Arguments... arguments)
{
    Hasher hasher(arguments...);
    hasher.UpdateString(data);
    return hasher.Final();
}

} // namespace QV::Encoders
