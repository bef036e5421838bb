// What the module for HTTP offers to the HTTP client.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace QV::OS {

struct SHttpExchange {
    /// "GET", "HEAD" or "POST".
    std::string method;
    /// As a user types it; blanks and umlauts are encoded. Only http and https.
    std::string url;
    /// Given to a server that asks for them, and to no other.
    std::string user;
    std::string password;
    /// Makes http https, behind redirects, too.
    bool secure = false;
    std::vector<std::string> headers;

    /// The body of a POST. It may have to be sent again: a read from offset 0 begins anew.
    std::uint64_t body_size = 0;
    std::function<std::size_t(std::uint64_t offset, char* buffer, std::size_t size)> read_body;
    /// Takes the answer's body piece by piece; false ends the exchange. None of these functions may throw.
    std::function<bool(const char* data, std::size_t size)> write_answer;
};

struct SHttpAnswer {
    std::uint32_t status = 0;
    /// Where the answer came from, after redirects and the server's own word, without fragment and credentials.
    std::string url;
    std::string content_type;
    /// Why there is no answer; empty on success.
    std::string failure;
};

struct SHttpModule {
    static constexpr const char* Name = "http";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// Follows at most ten redirects. False when no whole answer came.
    bool (*exchange)(const SHttpExchange& request, SHttpAnswer& answer);
};

} // namespace QV::OS
