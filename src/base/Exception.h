// The one exception of the library, and the function that throws it.
#pragma once

#include <atomic>
#include <cstdint>
#include <exception>

namespace QV {

/// What a host reads of an error.
class IException {
public:
    virtual std::uint32_t GetCode() const noexcept = 0;

protected:
    ~IException() = default;
};

namespace Error {
constexpr std::uint32_t PathNotFound = 3;
constexpr std::uint32_t AccessDenied = 5;
constexpr std::uint32_t OutOfMemory = 14;
constexpr std::uint32_t OutOfSpace = 112;
constexpr std::uint32_t Library = 0x4000;
constexpr std::uint32_t System = 0x4001;
constexpr std::uint32_t AuthFailed = 0x4002;
constexpr std::uint32_t OutOfRange = 0x4003;
constexpr std::uint32_t PermDenied = 0x4004;
constexpr std::uint32_t InvalidFormat = 0x4005;
constexpr std::uint32_t NotImplemented = 0x4006;
constexpr std::uint32_t InvalidParam = 0x4007;
constexpr std::uint32_t InvalidUse = 0x4008;
constexpr std::uint32_t NonConform = 0x4009;
constexpr std::uint32_t BreakProcessing = 0x400A;
constexpr std::uint32_t DocSecurity = 0x400B;
constexpr std::uint32_t CryptoEngine = 0x400C;
constexpr std::uint32_t InternetConnect = 0x400D;
} // namespace Error

/// The name that the log shows for a code, such as "ErrorInvalidParam!"; "Error!" for a code without one.
inline const char* GetErrorName(std::uint32_t code) noexcept
{
    switch (code) {
    case Error::PathNotFound: return "ErrorPathNotFound!";
    case Error::AccessDenied: return "ErrorAccessDenied!";
    case Error::OutOfMemory: return "ErrorOutOfMemory!";
    case Error::OutOfSpace: return "ErrorOutOfSpace!";
    case Error::Library: return "ErrorLibrary!";
    case Error::System: return "ErrorSystem!";
    case Error::AuthFailed: return "ErrorAuthFailed!";
    case Error::OutOfRange: return "ErrorOutOfRange!";
    case Error::PermDenied: return "ErrorPermDenied!";
    case Error::InvalidFormat: return "ErrorInvalidFormat!";
    case Error::NotImplemented: return "ErrorNotImplemented!";
    case Error::InvalidParam: return "ErrorInvalidParam!";
    case Error::InvalidUse: return "ErrorInvalidUse!";
    case Error::NonConform: return "ErrorNonConform!";
    case Error::BreakProcessing: return "ErrorBreakProcessing!";
    case Error::DocSecurity: return "ErrorDocSecurity!";
    case Error::CryptoEngine: return "ErrorCryptoEngine!";
    case Error::InternetConnect: return "ErrorInternetConnect!";
    default: return "Error!";
    }
}

/// Thrown by value, caught by reference. Hosts catch it with this header alone.
class CException : public std::exception, public IException {
public:
    explicit CException(std::uint32_t code) noexcept : code_(code) {}
    std::uint32_t GetCode() const noexcept override { return code_; }
    const char* what() const noexcept override { return GetErrorName(code_); }

private:
    std::uint32_t code_;
};

/// Called by `ThrowError` before it throws. The log sets it once it can write; nobody else does.
using ErrorObserver = void (*)(std::uint32_t code) noexcept;
inline std::atomic<ErrorObserver> error_observer{nullptr};

/// Logs the code's name and throws `CException`. Inline, because hosts count references with our templates.
[[noreturn, gnu::cold, gnu::noinline]] inline void ThrowError(std::uint32_t code)
{
    if (const ErrorObserver observer = error_observer) observer(code);
    throw CException(code);
}

/// The code of the exception that is being handled: that of a `CException`, 14 for `std::bad_alloc` and
/// `std::length_error`, else 0x4000. Only for use inside a catch block.
std::uint32_t GetCurrentErrorCode() noexcept;

} // namespace QV
