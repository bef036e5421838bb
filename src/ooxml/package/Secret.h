// Passwords and keys, which leave nothing behind in memory.
#pragma once

#include <cstring>
#include <string>
#include <string_view>
#include <utility>

namespace QV::CFB {

class CSecret {
public:
    CSecret() = default;
    explicit CSecret(std::string bytes) : bytes_(std::move(bytes)) {}
    CSecret(CSecret&& other) noexcept : bytes_(other.bytes_) { other.Wipe(); }
    CSecret& operator=(CSecret&& other) noexcept
    {
        std::swap(bytes_, other.bytes_);
        return *this;
    }
    ~CSecret() { Wipe(); }

    std::string& GetBytes() { return bytes_; }
    const std::string& GetBytes() const { return bytes_; }
    /// Longer ones are cut, shorter ones go on with that byte.
    void Fit(std::size_t length, char filling)
    {
        CSecret fitted(std::string(length, filling));
        bytes_.copy(fitted.bytes_.data(), length);
        std::swap(bytes_, fitted.bytes_);
    }

private:
    void Wipe() noexcept { ::explicit_bzero(bytes_.data(), bytes_.size()); }

    std::string bytes_;
};

} // namespace QV::CFB
