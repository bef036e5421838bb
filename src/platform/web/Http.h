// The library's requests to web servers. All wait for the answer, at most 30 seconds without a byte, and fail without
// an exception: the log has the reason.
#pragma once

#include "platform/streams/Stream.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::OS {

/// Sent only to a server that asks for them; without them those in the address count.
struct SCredentials {
    std::u16string user;
    std::u16string password;
};

/// An address for the log: without user name and password.
std::string HideCredentials(const std::string& url);

/// The answer of a time-stamp server to a DER request, whatever its status; nothing when none came.
std::optional<std::string> RequestTimeStamp(std::string_view request, std::u16string_view url,
                                            const SCredentials& credentials, bool secure);

/// Sends form data by POST, or behind the address by GET. `headers` are lines for a POST, such as
/// "Content-Type: text/plain". Answers what the server sends back, or null.
StreamPtr SubmitData(const StreamPtr& data, bool post, std::u16string_view url, const SCredentials& credentials,
                     bool secure, std::u16string_view headers);

struct SWebResource {
    /// What to get; then where it came from.
    std::u16string url;
    /// The type wanted, empty for any; then the type that the server names.
    std::u16string content_type;
    /// Null when only the headers were asked for.
    StreamPtr body;
};
bool HttpRequest(SWebResource& resource, const SCredentials& credentials, bool headers_only, bool secure);

} // namespace QV::OS
