#include "pdf/core/security/CryptoFilter.h"

#include <algorithm>

namespace QV::PDF {

using namespace Encoders;

namespace {

std::unique_ptr<ICrypter> MakeCipher(CryptoAlgorithm algorithm, bool for_writing)
{
    if (algorithm == CryptoAlgorithm::RC4) return std::make_unique<CEncoderRC4>();
    if (algorithm != CryptoAlgorithm::AES) ThrowError(Error::DocSecurity);
    return std::make_unique<CEncoderAES>(for_writing ? CipherDirection::Encipher : CipherDirection::Decipher,
                                         CipherMode::CBC);
}

} // namespace

CCryptoFilter::CCryptoFilter(CryptoAlgorithm algorithm, bool for_writing)
    : algorithm_(algorithm),
      cipher_(MakeCipher(algorithm, for_writing))
{}

// "Algorithm 1": every object has its own key, but with AES-256 the file's key serves all.
std::string CCryptoFilter::MakeObjectKey(std::uint32_t number, std::uint32_t generation)
{
    if (key_.empty()) ThrowError(Error::DocSecurity);
    const bool aes = algorithm_ == CryptoAlgorithm::AES;
    if (aes && key_.size() == 32) return key_;
    const char object[] = {
        char(number), char(number >> 8), char(number >> 16), char(generation), char(generation >> 8), 's', 'A', 'l',
        'T'};
    hasher_.UpdateString(key_);
    hasher_.UpdateData(object, aes ? 9 : 5);
    return hasher_.Final().substr(0, std::min<std::size_t>(key_.size() + 5, 16));
}

bool CCryptoFilter::ProcessString(std::string& text, std::uint32_t number, std::uint32_t generation)
{
    if (IsIdentity()) return false;
    cipher_->ProcessString(text, MakeObjectKey(number, generation));
    return true;
}

bool CCryptoFilter::ProcessStream(IStream& input, IStream& output, std::uint32_t number, std::uint32_t generation)
{
    input.Rewind();
    if (IsIdentity()) {
        input.CopyTo(output, input.GetSize());
        return false;
    }
    cipher_->ProcessStream(input, output, MakeObjectKey(number, generation));
    return true;
}

} // namespace QV::PDF
