// Ciphers and digests beside the bare library functions under them.
#include "codecs/cryptography/Ciphers.h"
#include "codecs/cryptography/Hashes.h"

#include <benchmark/benchmark.h>
#include <openssl/evp.h>

using namespace QV;
using namespace QV::Encoders;

namespace {

// 32 bytes make a key of 256 bits, the size that the bare AES run uses too.
const std::string Key(32, 'k');

// Times a whole ProcessStream call with the key handed over each time, so with short data the cost
// of setting up the cipher shows.
void RunCipher(benchmark::State& state, ICrypter& cipher)
{
    const std::string data(std::size_t(state.range(0)), 'x');
    const StreamPtr input = CreateMemoryStream(data.data(), data.size());
    for (auto _ : state) {
        input->Rewind();
        // A new output for each pass keeps results from piling up. Its growth is part of the
        // measured time, while the bare run has a single buffer for everything.
        const StreamPtr output = CreateMemoryStream();
        cipher.ProcessStream(*input, *output, Key);
    }
    state.SetBytesProcessed(std::int64_t(state.iterations()) * state.range(0));
}

void DecipherAES(benchmark::State& state)
{
    CEncoderAES cipher(CipherDirection::Decipher, CipherMode::CBC);
    RunCipher(state, cipher);
}
void DecipherRC4(benchmark::State& state)
{
    // No direction is given, since RC4 is the same XOR both ways.
    CEncoderRC4 cipher;
    RunCipher(state, cipher);
}
void DecipherAESBare(benchmark::State& state)
{
    std::string data(std::size_t(state.range(0)), 'x');
    auto* bytes = reinterpret_cast<unsigned char*>(data.data());
    EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
    // The start of the buffer serves as key and vector, so it needs at least 32 bytes. Their
    // values don't matter for the speed.
    EVP_DecryptInit_ex(context, EVP_aes_256_cbc(), nullptr, bytes, bytes);
    for (auto _ : state) {
        int written = 0;
        EVP_DecryptUpdate(context, bytes, &written, bytes, int(data.size()));
    }
    EVP_CIPHER_CTX_free(context);
    state.SetBytesProcessed(std::int64_t(state.iterations()) * state.range(0));
}

} // namespace

// 200 bytes show mostly the cost for each call, 16 MiB the throughput.
BENCHMARK(DecipherAES)->Arg(200)->Arg(16 << 20);
BENCHMARK(DecipherAESBare)->Arg(16 << 20);
BENCHMARK(DecipherRC4)->Arg(200)->Arg(16 << 20);
