#include "system/Random.h"

#include "base/Ascii.h"
#include "base/Exception.h"

#include <openssl/rand.h>

#include <cerrno>
#include <climits>
#include <sys/random.h>

namespace QV::OS {

std::string RandomBytes(std::size_t count)
{
    std::string bytes(count ? count : 16, '\0');
    if (count > INT_MAX) ThrowError(Error::InvalidParam);
    if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), int(bytes.size())) != 1)
        ThrowError(Error::CryptoEngine);
    return bytes;
}

std::string UniqueBytes(std::size_t count)
{
    std::string bytes(count, '\0');
    for (std::size_t done = 0; done < count;) {
        const ssize_t got = getrandom(bytes.data() + done, count - done, 0);
        if (got < 0 && errno != EINTR) ThrowError(Error::System);
        if (got > 0) done += std::size_t(got);
    }
    return bytes;
}

std::string NewGuidText()
{
    std::string bytes = UniqueBytes(16);
    // These bits say that the identifier is random.
    bytes[6] = char((bytes[6] & 0x0F) | 0x40);
    bytes[8] = char((bytes[8] & 0x3F) | 0x80);
    std::string text;
    for (std::size_t index = 0; index < bytes.size(); ++index) {
        if (index == 4 || index == 6 || index == 8 || index == 10) text += '-';
        Ascii::AppendHex(text, std::uint8_t(bytes[index]), 2, Ascii::SmallDigits);
    }
    return text;
}

} // namespace QV::OS
