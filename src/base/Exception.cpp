#include "base/Exception.h"

#include <atomic>
#include <new>
#include <stdexcept>

namespace QV {

static std::atomic<ErrorObserver> error_observer{nullptr};

void SetErrorObserver(ErrorObserver observer) noexcept
{
    error_observer = observer;
}

void ThrowError(std::uint32_t code)
{
    if (ErrorObserver observer = error_observer) observer(code);
    throw CException(code);
}

std::uint32_t GetCurrentErrorCode() noexcept
{
    try {
        throw;
    } catch (const CException& error) {
        return error.GetCode();
    } catch (const std::bad_alloc&) {
        return Error::OutOfMemory;
    } catch (const std::length_error&) {
        return Error::OutOfMemory;
    } catch (...) {
        return Error::Library;
    }
}

} // namespace QV
