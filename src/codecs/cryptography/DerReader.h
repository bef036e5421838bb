// Reading the few DER structures that OpenSSL does not take apart for us.
#pragma once

#include <openssl/asn1.h>

#include <climits>
#include <string_view>

namespace QV::Encoders {

/// The elements of a DER sequence, one after the other.
class CDerReader {
public:
    explicit CDerReader(std::string_view data) : left_(data) {}

    struct SElement {
        int tag = -1;
        std::string_view content;
        std::string_view whole;
    };
    bool IsAtEnd() const { return left_.empty(); }
    /// Tag -1 at the end and for what is damaged.
    SElement Next()
    {
        const auto* data = reinterpret_cast<const unsigned char*>(left_.data());
        long length = 0;
        int tag = 0, tag_class = 0;
        if (left_.empty() || left_.size() > LONG_MAX) return {};
        const int result = ASN1_get_object(&data, &length, &tag, &tag_class, long(left_.size()));
        if (result & 0x81) return {};
        const std::size_t header = std::size_t(reinterpret_cast<const char*>(data) - left_.data());
        const SElement element{tag, left_.substr(header, std::size_t(length)),
                               left_.substr(0, header + std::size_t(length))};
        left_.remove_prefix(element.whole.size());
        return element;
    }

private:
    std::string_view left_;
};

} // namespace QV::Encoders
