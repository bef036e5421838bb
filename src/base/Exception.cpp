/*
 * Sorts the exception in flight into a numeric code by rethrowing it into typed catch clauses.
 */
#include "base/Exception.h"

#include <new>
#include <stdexcept>

namespace QV {

std::uint32_t GetCurrentErrorCode() noexcept
{
    try {
        // Without a current exception this calls std::terminate.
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
