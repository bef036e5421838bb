/*
 * Checks a password against the standard encryption of Office documents and deciphers their
 * segments with AES. ReadStandardEncryption accepts only headers whose fields agree with each
 * other, and hands the key length and the verifier block to the class. There DeriveKey makes a key
 * from salt and password, and FindKey returns it only if it deciphers the stored verifier to
 * something that matches the stored hash.
 */
#include "codecs/cryptography/Ciphers.h"
#include "codecs/cryptography/Hashes.h"
#include "codecs/packages/ZipFormat.h"
#include "ooxml/package/EncryptionInfo.h"

#include <array>

namespace QV::CFB {

using namespace Encoders;

namespace {

/// AES without a chain, and keys by SHA-1.
class CStandardEncryptionInfo final : public IEncryptionInfo {
public:
    // The block holds a size of 4 bytes, the salt of 16, the verifier of 16, another size of 4 and
    // the hash of 32, which makes 72. The caller must have tested that length.
    CStandardEncryptionInfo(std::size_t key_length, std::string_view verifier)
        : key_length_(key_length),
          salt_(verifier.substr(4, 16)),
          verifier_(verifier.substr(20, 16)),
          verifier_hash_(verifier.substr(40, 32))
    {}

    std::optional<CSecret> FindKey(const CSecret& password) const override
    {
        CSecret key = DeriveKey(password);
        // Deciphering works in place, so copies are used and the members stay enciphered for the
        // next password.
        CSecret verifier(verifier_), expected(verifier_hash_);
        CEncoderAES cipher(CipherDirection::Decipher, CipherMode::ECB);
        cipher.ProcessBuffer(verifier.GetBytes(), key.GetBytes());
        cipher.ProcessBuffer(expected.GetBytes(), key.GetBytes());
        CEncoderSHA hasher(1);
        hasher.UpdateString(verifier.GetBytes());
        const CSecret hash(hasher.Final());
        // A SHA-1 hash has 20 bytes but is stored as 32, the next multiple of the AES block. The
        // 12 bytes of filling aren't compared.
        if (!expected.GetBytes().starts_with(hash.GetBytes())) return std::nullopt;
        return key;
    }

    // Without a chain every block stands alone, so the number of the segment isn't needed. The
    // segment must be a multiple of 16 bytes long.
    void DecryptSegment(std::string& segment, const CSecret& key, std::uint32_t) const override
    {
        CEncoderAES(CipherDirection::Decipher, CipherMode::ECB).ProcessBuffer(segment, key.GetBytes());
    }

private:
    // Hashes salt and password, then the result 50000 times with a counter, then stretches it to
    // the length of the key. One hasher serves for all of it, which relies on Final leaving it
    // ready for a new message.
    CSecret DeriveKey(const CSecret& password) const
    {
        constexpr std::uint32_t turns = 50000;
        CEncoderSHA hasher(1);
        hasher.UpdateString(salt_);
        hasher.UpdateString(password.GetBytes());
        CSecret hash(hasher.Final());
        // The order of number and hash matters: the counter goes before the hash in the long loop,
        // but the closing zero goes after it. The assignment swaps, so the temporary takes the old
        // hash and wipes it.
        const auto turn = [&](std::uint32_t number, bool comes_first) {
            // Little-endian, as all machines are that this runs on.
            if (comes_first) hasher.UpdateData(&number, sizeof number);
            hasher.UpdateString(hash.GetBytes());
            if (!comes_first) hasher.UpdateData(&number, sizeof number);
            hash = CSecret(hasher.Final());
        };
        for (std::uint32_t number = 0; number < turns; ++number) turn(number, true);
        turn(0, false);

        CSecret key;
        // Growing would leave a copy behind.
        key.GetBytes().reserve(2 * hash.GetBytes().size());
        // The hash is mixed into the first 20 bytes of each 64-byte block, and the rest keeps the
        // filling. The two results make 40 bytes, of which Fit keeps the first 16, 24 or 32; the
        // longer two need bytes from the second.
        for (const char filling : {'\x36', '\x5C'}) {
            CSecret block(std::string(64, filling));
            for (std::size_t index = 0; index < hash.GetBytes().size(); ++index)
                block.GetBytes()[index] ^= hash.GetBytes()[index];
            hasher.UpdateString(block.GetBytes());
            key.GetBytes() += CSecret(hasher.Final()).GetBytes();
        }
        key.Fit(key_length_, '\0');
        return key;
    }

    std::size_t key_length_;
    std::string salt_, verifier_, verifier_hash_;
};

} // namespace

std::unique_ptr<IEncryptionInfo> ReadStandardEncryption(std::string_view data)
{
    constexpr std::uint32_t crypto_api = 4, doc_props = 8, aes = 0x20;
    constexpr std::size_t fixed_header = 40, verifier_size = 72;
    // Ensures that all fields up to offset 40 can be read, and that the size less 8 stays positive
    // further down.
    if (data.size() < fixed_header) return nullptr;
    const ZIP::CRecord header(data);
    const std::uint32_t flags = header.Get32(0), header_size = header.Get32(4), algorithm = header.Get32(16),
                        key_bits = header.Get32(24);
    // The algorithm and the key length must agree: 0x660E goes with 128 bits, 0x660F with 192 and
    // 0x6610 with 256. The flags stand in the file twice and have to be equal.
    const bool is_known = (flags & (crypto_api | doc_props | aes)) == (crypto_api | aes) && header.Get32(8) == flags &&
                          header.Get32(12) == 0 && algorithm >= 0x660E && algorithm <= 0x6610 &&
                          header.Get32(20) == 0x8004 && key_bits == 128 + (algorithm - 0x660E) * 64 &&
                          header.Get32(28) == 0x18 && header.Get32(36) == 0;
    // The header starts at 8 and must cover the 32 bytes just read, yet end within the data, or
    // substr would throw.
    if (!is_known || header_size < 32 || header_size > data.size() - 8) return nullptr;
    const std::string_view verifier = data.substr(8 + header_size);
    if (verifier.size() < verifier_size || ZIP::CRecord(verifier).Get32(0) != 16 ||
        ZIP::CRecord(verifier).Get32(36) != 20)
        return nullptr;
    return std::make_unique<CStandardEncryptionInfo>(key_bits / 8, verifier);
}

} // namespace QV::CFB
