/*
 * Enciphers and deciphers strings and streams with AES and RC4. For AES, `SetKey` prepares the
 * OpenSSL context and `ProcessBlocks` does the work in place on whole blocks, carrying the
 * chaining vector from call to call, so that a stream can pass through in pieces. The methods
 * around it deal with what surrounds the blocks: the vector in front, the padding behind and
 * incomplete ends. RC4 keeps its running state in the object in the same way, but needs neither
 * vector nor padding.
 */
#include "codecs/cryptography/Ciphers.h"

#include "system/Random.h"

#include <openssl/evp.h>

#include <climits>

namespace QV::Encoders {

namespace {

constexpr std::size_t BlockSize = 16;
// A whole number of blocks that stays in the processor's cache.
constexpr std::size_t LargestPiece = 65536;

// Most streams are small, and a document has thousands of them: for these one piece is more than enough.
std::size_t GetPieceSize(IStream& input)
{
    // Always a multiple of the block and, below the limit, more than what is left: 100 bytes give
    // 112, 96 give 112, too. So a small stream ends within its first piece, with room for the
    // padding.
    const std::uint64_t left = input.GetSize() - input.GetPosition();
    return std::size_t(std::min<std::uint64_t>(left / BlockSize * BlockSize + BlockSize, LargestPiece));
}

const EVP_CIPHER* FetchCipher(std::size_t key_length, CipherMode mode)
{
    // Fetched once and kept for the life of the process. If one fails, the exception leaves the
    // table unset, and the next call tries again.
    const auto fetch = [](const char* name) {
        const EVP_CIPHER* cipher = EVP_CIPHER_fetch(nullptr, name, nullptr);
        if (!cipher) ThrowError(Error::CryptoEngine);
        return cipher;
    };
    static const EVP_CIPHER* const ciphers[3][2] = {
        {fetch("AES-128-CBC"), fetch("AES-128-ECB")},
        {fetch("AES-192-CBC"), fetch("AES-192-ECB")},
        {fetch("AES-256-CBC"), fetch("AES-256-ECB")},
    };
    if (key_length != 16 && key_length != 24 && key_length != 32) ThrowError(Error::InvalidParam);
    // Key lengths 16, 24 and 32 give rows 0, 1 and 2; ECB is the second column.
    return ciphers[key_length / 8 - 2][mode == CipherMode::ECB];
}

// Streams may answer less than asked for before their end.
std::size_t ReadPiece(IStream& input, char* buffer, std::size_t count)
{
    // A result below `count` therefore means that the stream has ended, which `EncipherStream`
    // takes as its sign to pad.
    std::size_t total = 0;
    while (total < count) {
        const std::uint32_t read = input.Read(buffer + total, std::uint32_t(count - total));
        if (read == 0) break;
        total += read;
    }
    return total;
}

// The last byte tells how many bytes to drop, 1 to 16. With any other value, such as 0 or 32,
// nothing is dropped and the data stay whole.
std::size_t GetPaddingLength(char last_byte)
{
    const auto length = std::uint8_t(last_byte);
    return length >= 1 && length <= BlockSize ? length : 0;
}

/// Gives the output its final size at once, which spares it from growing, and cuts it where the data end: a window on a
/// file may promise more than there is.
class COutputRoom {
public:
    COutputRoom(IStream& input, IStream& output) : output_(output)
    {
        constexpr std::uint64_t most = std::uint64_t(1) << 30;
        const std::uint64_t left = input.GetSize() - input.GetPosition();
        // Two blocks more, for vector and padding: 100 bytes reserve 132, of which CBC fills 16 +
        // 112 = 128. `Cut` takes off the rest. No more than 1 GiB is reserved in advance, whatever
        // the input claims.
        output.SetSize(left ? std::min(left + 2 * BlockSize, most) : 0);
        output.Rewind();
    }
    // Must come after the last write, as the position marks the end of the data.
    void Cut() { output_.SetSize(output_.GetPosition()); }

private:
    IStream& output_;
};

} // namespace

CEncoderAES::CEncoderAES(CipherDirection direction, CipherMode mode)
    : direction_(direction),
      mode_(mode),
      context_(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free)
{
    if (!context_) throw std::bad_alloc();
}

CEncoderAES::~CEncoderAES() = default;

void CEncoderAES::SetIV(std::string_view vector)
{
    if (vector.size() != BlockSize) ThrowError(Error::Library);
    if (mode_ != CipherMode::CBC) ThrowError(Error::InvalidParam);
    std::copy(vector.begin(), vector.end(), vector_.begin());
}

// The vector is left out here; `ProcessBlocks` supplies it.
void CEncoderAES::SetKey(std::string_view key)
{
    const EVP_CIPHER* cipher = FetchCipher(key.size(), mode_);
    const auto* bytes = reinterpret_cast<const unsigned char*>(key.data());
    if (!EVP_CipherInit_ex2(context_.get(), cipher, bytes, nullptr, direction_ == CipherDirection::Encipher, nullptr))
        ThrowError(Error::CryptoEngine);
    // Padding is added and removed by this class. With OpenSSL's own, deciphering would hold back
    // the last block, and the output would no longer match the input in length.
    EVP_CIPHER_CTX_set_padding(context_.get(), 0);
}

// `length` must be a multiple of 16. In CBC mode `vector_` has to be set before the first call and
// is moved on by each one.
void CEncoderAES::ProcessBlocks(char* data, std::size_t length)
{
    if (length == 0) return;
    EVP_CIPHER_CTX* context = context_.get();
    auto* bytes = reinterpret_cast<unsigned char*>(data);
    Block last_input;
    // Saved now, because the work in place overwrites it.
    std::copy_n(data + length - BlockSize, BlockSize, last_input.begin());
    if (mode_ == CipherMode::CBC) {
        const auto* vector = reinterpret_cast<const unsigned char*>(vector_.data());
        // Null cipher and key and the -1 keep what `SetKey` chose; just the vector is replaced.
        if (!EVP_CipherInit_ex2(context, nullptr, nullptr, vector, -1, nullptr)) ThrowError(Error::CryptoEngine);
    }
    for (std::size_t done = 0; done < length;) {
        // OpenSSL counts in `int`, so longer data go in steps of the largest multiple of 16 that
        // fits.
        const int count = int(std::min<std::size_t>(length - done, INT_MAX / BlockSize * BlockSize));
        int written = 0;
        if (!EVP_CipherUpdate(context, bytes + done, &written, bytes + done, count)) ThrowError(Error::CryptoEngine);
        done += std::size_t(count);
    }
    // The next vector is the last enciphered block, which is the input when deciphering and the
    // output when enciphering.
    if (direction_ == CipherDirection::Decipher)
        vector_ = last_input;
    else
        std::copy_n(data + length - BlockSize, BlockSize, vector_.begin());
}

void CEncoderAES::ProcessBuffer(std::string& data, std::string_view key)
{
    if (key.empty() || data.empty()) return;
    SetKey(key);
    const std::size_t whole = data.size() / BlockSize * BlockSize;
    const bool completes = direction_ == CipherDirection::Encipher && whole != data.size();
    // Enciphering fills the last block with zero bytes, 20 becoming 32; deciphering drops an
    // incomplete one, 20 becoming 16. No padding length is recorded, so the filling stays after
    // deciphering.
    data.resize(completes ? whole + BlockSize : whole);
    ProcessBlocks(data.data(), data.size());
}

void CEncoderAES::ProcessStringWithIV(std::string& data, std::string_view key, std::string_view vector)
{
    // Throws, where the other methods quietly return on an empty key.
    if (key.empty()) ThrowError(Error::InvalidParam);
    SetIV(vector);
    ProcessBuffer(data, key);
}

void CEncoderAES::ProcessString(std::string& data, std::string_view key)
{
    if (mode_ == CipherMode::ECB) return ProcessBuffer(data, key);
    if (key.empty() || data.empty()) return;
    SetKey(key);
    if (direction_ == CipherDirection::Encipher) {
        // From 1 to 16, never 0: data that end on a block get a whole block more, so that
        // deciphering finds a length to read. 20 bytes get 12, 32 get 16.
        const std::size_t padding = BlockSize - data.size() % BlockSize;
        const std::string vector = OS::RandomBytes(BlockSize);
        SetIV(vector);
        data.append(padding, char(padding));
        data.insert(0, vector);
        // The vector in front stays readable, as deciphering starts from it.
        ProcessBlocks(data.data() + BlockSize, data.size() - BlockSize);
        return;
    }
    const std::size_t length = data.size() / BlockSize * BlockSize;
    // Without a vector and at least one block there is nothing to decipher, and the result is
    // empty.
    if (length < 2 * BlockSize) return data.clear();
    SetIV(std::string_view(data).substr(0, BlockSize));
    ProcessBlocks(data.data() + BlockSize, length - BlockSize);
    // Still counted with the vector, which goes last: 48 bytes with a padding of 12 become 36,
    // then 20.
    data.resize(length - GetPaddingLength(data[length - 1]));
    data.erase(0, BlockSize);
}

void CEncoderAES::ProcessStream(IStream& input, IStream& output, std::string_view key)
{
    if (key.empty()) return;
    SetKey(key);
    COutputRoom room(input, output);
    // An empty input gives an empty output, without vector or padding.
    if (input.GetPosition() < input.GetSize()) {
        if (direction_ == CipherDirection::Encipher)
            EncipherStream(input, output);
        else
            DecipherStream(input, output);
    }
    room.Cut();
}

void CEncoderAES::EncipherStream(IStream& input, IStream& output)
{
    if (mode_ == CipherMode::CBC) {
        const std::string vector = OS::RandomBytes(BlockSize);
        SetIV(vector);
        output.Write(vector.data(), BlockSize);
    }
    const std::size_t piece_size = GetPieceSize(input);
    std::string piece(piece_size, '\0');
    for (;;) {
        // Here `piece` still has its full size, because a shorter one ends the loop.
        piece.resize(ReadPiece(input, piece.data(), piece_size));
        // An input of exactly 65536 bytes fills one piece, then reads nothing and writes a last
        // block of padding alone.
        if (piece.size() < piece_size) {
            const std::size_t padding = BlockSize - piece.size() % BlockSize;
            piece.append(padding, char(padding));
            ProcessBlocks(piece.data(), piece.size());
            output.Write(piece.data(), std::uint32_t(piece.size()));
            return;
        }
        ProcessBlocks(piece.data(), piece_size);
        output.Write(piece.data(), std::uint32_t(piece_size));
    }
}

// The last block is held back until it is known to be the last: only there stands padding.
void CEncoderAES::DecipherStream(IStream& input, IStream& output)
{
    if (mode_ == CipherMode::CBC) {
        Block vector;
        if (ReadPiece(input, vector.data(), BlockSize) < BlockSize) return;
        vector_ = vector;
    }
    const std::size_t piece_size = GetPieceSize(input);
    // The extra block in front has room for the one held back.
    std::string piece(BlockSize + piece_size, '\0');
    std::size_t held = 0;
    for (;;) {
        // Rounding down loses just an incomplete block at the very end, since `ReadPiece` fills
        // the piece until then.
        const std::size_t read = ReadPiece(input, piece.data() + held, piece_size) / BlockSize * BlockSize;
        if (read == 0) break;
        ProcessBlocks(piece.data() + held, read);
        // Writes the held block and all new ones but the last: 48 bytes read give 32 at first, and
        // 48 in later rounds.
        output.Write(piece.data(), std::uint32_t(held + read - BlockSize));
        std::copy_n(piece.data() + held + read - BlockSize, BlockSize, piece.data());
        held = BlockSize;
    }
    if (held) output.Write(piece.data(), std::uint32_t(BlockSize - GetPaddingLength(piece[BlockSize - 1])));
}

// The key must not be empty, as its size is a divisor; the callers see to that. Starts the key
// stream anew.
void CEncoderRC4::SetKey(std::string_view key)
{
    for (unsigned i = 0; i < 256; ++i) permutation_[i] = std::uint8_t(i);
    std::uint8_t j = 0;
    for (unsigned i = 0; i < 256; ++i) {
        j = std::uint8_t(j + permutation_[i] + std::uint8_t(key[i % key.size()]));
        std::swap(permutation_[i], permutation_[j]);
    }
    i_ = j_ = 0;
}

// The same step enciphers and deciphers. The state is written back at the end, so the next piece
// goes on where this one stopped; the 8-bit indexes wrap at 256 by themselves.
void CEncoderRC4::Process(char* data, std::size_t length)
{
    std::uint8_t* const permutation = permutation_.data();
    std::uint8_t i = i_, j = j_;
    for (std::size_t n = 0; n < length; ++n) {
        const std::uint8_t a = permutation[++i];
        const std::uint8_t b = permutation[j = std::uint8_t(j + a)];
        permutation[i] = b;
        permutation[j] = a;
        data[n] = char(std::uint8_t(data[n]) ^ permutation[std::uint8_t(a + b)]);
    }
    i_ = i;
    j_ = j;
}

void CEncoderRC4::ProcessBuffer(std::string& data, std::string_view key)
{
    if (key.empty() || data.empty()) return;
    SetKey(key);
    Process(data.data(), data.size());
}

void CEncoderRC4::ProcessStream(IStream& input, IStream& output, std::string_view key)
{
    if (key.empty()) return;
    SetKey(key);
    COutputRoom room(input, output);
    std::string piece(GetPieceSize(input), '\0');
    // Pieces of any length will do, so short reads need no collecting; 0 ends the loop.
    while (const std::uint32_t read = input.Read(piece.data(), std::uint32_t(piece.size()))) {
        Process(piece.data(), read);
        output.Write(piece.data(), read);
    }
    room.Cut();
}

} // namespace QV::Encoders
