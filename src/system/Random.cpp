#include "system/Random.h"

#include "base/Exception.h"

#include <openssl/rand.h>

#include <climits>

namespace QV::OS {

std::string RandomBytes(std::size_t count)
{
    std::string bytes(count, '\0');
    if (count > INT_MAX) ThrowError(Error::InvalidParam);
    if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), int(count)) != 1) ThrowError(Error::CryptoEngine);
    return bytes;
}

} // namespace QV::OS
