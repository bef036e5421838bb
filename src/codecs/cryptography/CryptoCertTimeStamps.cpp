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

std::string CCryptoCert::TimeStampDigest(std::string_view digest, const STimeStampServer& server, qv_datetime& time)
{
    const std::string token = RequestToken(CPKCS7::CreateDigestTimeStampRequest(digest, server.digest), server);
    CPKCS7 message;
    if (!message.Load(token)) return FailTimeStamp();
    const STimeStamp stamp = message.VerifyTimeStampToken(digest, server.digest);
    if (stamp.status != TimeStampStatus::Valid) return FailTimeStamp();
    time = GetDateTime(stamp.time);
    return token;
}

std::string CCryptoCert::TimeStampSignature(std::string_view signature, const STimeStampServer& server,
                                            qv_datetime& time)
{
    CPKCS7 message;
    if (!message.Load(signature)) return FailTimeStamp();
    if (!message.AddTimeStampToken(RequestToken(message.CreateSignatureTimeStampRequest(server.digest), server)))
        return FailTimeStamp();
    const STimeStamp stamp = message.VerifyEmbeddedTimeStamp();
    if (stamp.status != TimeStampStatus::Valid) return FailTimeStamp();
    time = GetDateTime(stamp.time);
    return message.ToDER();
}

} // namespace QV
