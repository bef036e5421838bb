// Everything that is enciphered or deciphered in a PDF file passes through a crypt filter.
#pragma once

#include "codecs/cryptography/Ciphers.h"
#include "codecs/cryptography/Hashes.h"

namespace QV::PDF {

/// What a filter is wanted for. Files may treat each of them differently.
enum class CryptoDataKind : std::uint32_t { Strings = 1, Streams = 2, Metadata = 3, EmbeddedFiles = 4 };

enum class CryptoAlgorithm : std::uint32_t { Identity = 0, RC4 = 1, AES = 2 };

/// Made for one direction: reading deciphers, writing enciphers. Number and generation are those under which the object
/// stands in the file that is read or written.
class ICryptoFilter {
public:
    virtual ~ICryptoFilter() = default;
    /// In place; false when the string stays as it is. Code 0x400B while no password or certificate was accepted.
    virtual bool ProcessString(std::string& text, std::uint32_t number, std::uint32_t generation) = 0;
    /// The whole input; false when it was copied unchanged. Codes as above.
    virtual bool ProcessStream(IStream& input, IStream& output, std::uint32_t number, std::uint32_t generation) = 0;
    virtual bool IsIdentity() const = 0;
};

/// The standard methods: identity, RC4, and AES with keys of 16 or 32 bytes.
class CCryptoFilter final : public ICryptoFilter {
public:
    CCryptoFilter() = default;
    CCryptoFilter(CryptoAlgorithm algorithm, bool for_writing);

    void SetKey(std::string_view key) { key_ = key; }
    const std::string& GetKey() const { return key_; }
    CryptoAlgorithm GetAlgorithm() const { return algorithm_; }

    bool ProcessString(std::string& text, std::uint32_t number, std::uint32_t generation) override;
    bool ProcessStream(IStream& input, IStream& output, std::uint32_t number, std::uint32_t generation) override;
    bool IsIdentity() const override { return algorithm_ == CryptoAlgorithm::Identity; }

private:
    std::string MakeObjectKey(std::uint32_t number, std::uint32_t generation);

    CryptoAlgorithm algorithm_ = CryptoAlgorithm::Identity;
    std::unique_ptr<Encoders::ICrypter> cipher_;
    Encoders::CEncoderMD5 hasher_;
    std::string key_;
};

} // namespace QV::PDF
