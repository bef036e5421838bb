#include "system/PrivateKey.h"

#include "system/OpenSSL.h"

namespace QV::OS {

PrivateKey LoadPrivateKeyDER(std::string_view der)
{
    const CErrorScope errors;
    return PrivateKey(FromDER(der, d2i_AutoPrivateKey), EVP_PKEY_free);
}

std::string GetPrivateKeyDER(const PrivateKey& key)
{
    const CErrorScope errors;
    return ToDER(key.get(), i2d_PrivateKey);
}

} // namespace QV::OS
