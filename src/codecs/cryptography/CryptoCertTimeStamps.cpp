/*
 * Gets time stamps from a server and hands them out only after verifying them. A digest yields the
 * bare token; a signature comes back as a whole message with the token inside. Both ways build a
 * request, send it through `RequestToken` and check the answer, and a failed check ends in
 * `FailTimeStamp`.
 */
#include "base/Unicode.h"
#include "codecs/cryptography/CryptoCert.h"
#include "codecs/cryptography/PKCS7.h"
#include "platform/Log.h"
#include "platform/web/Http.h"

namespace QV {

using namespace Encoders;

namespace {

/// Asks the server and takes the token out of its answer; empty, and a line in the log, when that fails.
std::string RequestToken(const std::string& request, const STimeStampServer& server)
{
    Log::WriteLine(5, "Timestamp ", OS::HideCredentials(ToUtf8(server.url)));
    // No request could be built, so the server is not asked.
    if (request.empty()) return {};
    const auto answer = OS::RequestTimeStamp(request, server.url, {server.user, server.password}, server.is_secure);
    return answer ? CPKCS7::ExtractTimeStampToken(*answer) : std::string();
}

std::string FailTimeStamp()
{
    Log::WriteLine(2, "Timestamp failed!");
    return {};
}

} // namespace

std::string CCryptoCert::TimeStampDigest(std::string_view digest, const STimeStampServer& server)
{
    const std::string token = RequestToken(CPKCS7::CreateDigestTimeStampRequest(digest, server.digest), server);
    CPKCS7 message;
    if (!message.Load(token)) return FailTimeStamp();
    // Checked against the same digest and algorithm that were sent, so a token for other data is
    // refused.
    const bool is_valid = message.VerifyTimeStampToken(digest, server.digest).status == TimeStampState::Valid;
    return is_valid ? token : FailTimeStamp();
}

std::string CCryptoCert::TimeStampSignature(std::string_view signature, const STimeStampServer& server)
{
    CPKCS7 message;
    if (!message.Load(signature)) return FailTimeStamp();
    // Request and token belong to the same loaded message, which is changed here and written out
    // only once verified.
    if (!message.AddTimeStampToken(RequestToken(message.CreateSignatureTimeStampRequest(server.digest), server)))
        return FailTimeStamp();
    const bool is_valid = message.VerifyEmbeddedTimeStamp().status == TimeStampState::Valid;
    return is_valid ? message.ToDER() : FailTimeStamp();
}

} // namespace QV
