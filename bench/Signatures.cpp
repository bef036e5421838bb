// A large signed file verifies at the speed of its hash.
#include "codecs/cryptography/CertificateBuilder.h"
#include "codecs/cryptography/PKCS7.h"

#include <benchmark/benchmark.h>

#include <ctime>

using namespace QV;
using namespace QV::Encoders;

static StreamPtr MakeContent()
{
    // 256 MiB, so much that the fixed cost of checking a signature vanishes beside the hash.
    const std::string content(256 << 20, 'x');
    return CreateMemoryStream(content.data(), content.size());
}

// Gives the speed of the hash alone, which the next benchmark is measured against.
static void HashContent(benchmark::State& state)
{
    const StreamPtr content = MakeContent();
    CEncoderSHA hasher(256);
    for (auto _ : state) DigestStream(hasher, *content);
    state.SetBytesProcessed(std::int64_t(state.iterations()) * std::int64_t(content->GetSize()));
}

static void VerifyContent(benchmark::State& state)
{
    const StreamPtr content = MakeContent();
    const std::int64_t now = std::time(nullptr);
    // Valid from a minute ago until an hour from now, so the certificate is current while the
    // benchmark runs.
    const SCertificateWithKey signer =
        CreateCertificate({"CN=A", now - 60, now + 3600, KeyUsage::DigitalSignature, false});
    CEncoderSHA hasher(256);
    CPKCS7 message;
    // A detached signature doesn't contain the content, so VerifyContent gets the stream and has
    // to go through all of it. Signing happens once, outside the measured time.
    message.Sign(*signer.certificate, signer.key.get(), DigestStream(hasher, *content), DigestAlgorithm::SHA256,
                 SignatureFormat::Detached);
    for (auto _ : state)
        if (!message.VerifyContent(*content)) state.SkipWithError("not valid");
    state.SetBytesProcessed(std::int64_t(state.iterations()) * std::int64_t(content->GetSize()));
}

BENCHMARK(HashContent);
BENCHMARK(VerifyContent);
