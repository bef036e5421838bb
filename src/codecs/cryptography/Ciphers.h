// The ciphers of protected documents: AES and RC4.
#pragma once

#include "platform/streams/Stream.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>

struct evp_cipher_ctx_st;

namespace QV::Encoders {

/// Enciphers or deciphers, as its constructor says. Each call sets the key afresh; with an empty key or without data it
/// does nothing. Keep the object for many calls.
class ICrypter {
public:
    virtual ~ICrypter() = default;
    virtual void SetIV(std::string_view vector) = 0;
    /// The bare cipher, in place.
    virtual void ProcessBuffer(std::string& data, std::string_view key) = 0;
    /// In place, in the form that documents store.
    virtual void ProcessString(std::string& data, std::string_view key) = 0;
    /// The stored form again, from the input's position to its end. The output starts anew and ends behind the last
    /// byte written.
    virtual void ProcessStream(IStream& input, IStream& output, std::string_view key) = 0;
};

enum class CipherDirection { Decipher, Encipher };
enum class CipherMode { CBC = 1, ECB = 2 };

/// AES with keys of 16, 24 or 32 bytes; others have code 0x4007.
///
/// The stored form in CBC mode is a random vector, then the data with 1 to 16 bytes of padding. Deciphering it forgives
/// what damaged files hold: a broken last block is left out, and a last byte that can't be padding stays.
class CEncoderAES final : public ICrypter {
public:
    CEncoderAES(CipherDirection direction, CipherMode mode);
    ~CEncoderAES() override;

    /// CBC only (else code 0x4007), 16 bytes (else 0x4000). The first vector is zero.
    void SetIV(std::string_view vector) override;
    /// No padding: an incomplete last block is enciphered as if zeros followed, and left out when deciphering. In CBC
    /// mode the next call goes on with the chain of this one.
    void ProcessBuffer(std::string& data, std::string_view key) override;
    void ProcessString(std::string& data, std::string_view key) override;
    void ProcessStream(IStream& input, IStream& output, std::string_view key) override;
    /// As `ProcessBuffer`, with a vector of its own.
    void ProcessStringWithIV(std::string& data, std::string_view key, std::string_view vector);

private:
    using Block = std::array<char, 16>;

    void SetKey(std::string_view key);
    void ProcessBlocks(char* data, std::size_t length);
    void EncipherStream(IStream& input, IStream& output);
    void DecipherStream(IStream& input, IStream& output);

    CipherDirection direction_;
    CipherMode mode_;
    Block vector_{};
    std::unique_ptr<evp_cipher_ctx_st, void (*)(evp_cipher_ctx_st*)> context_;
};

/// RC4 keeps the length of the data and works the same in both directions.
class CEncoderRC4 final : public ICrypter {
public:
    void SetIV(std::string_view) override {}
    void ProcessBuffer(std::string& data, std::string_view key) override;
    void ProcessString(std::string& data, std::string_view key) override { ProcessBuffer(data, key); }
    void ProcessStream(IStream& input, IStream& output, std::string_view key) override;

private:
    void SetKey(std::string_view key);
    void Process(char* data, std::size_t length);

    std::array<std::uint8_t, 256> permutation_;
    std::uint8_t i_ = 0;
    std::uint8_t j_ = 0;
};

} // namespace QV::Encoders
