#include "system/OpenSSL.h"

#include <openssl/provider.h>

namespace QV::OS {

// A context of our own, so that nothing becomes weaker for the host. A machine without the old ciphers still reads the
// rest.
OSSL_LIB_CTX* GetLegacyLibrary()
{
    static OSSL_LIB_CTX* const library = [] {
        OSSL_LIB_CTX* context = OSSL_LIB_CTX_new();
        Require(context && OSSL_PROVIDER_load(context, "default"));
        const CErrorScope errors;
        OSSL_PROVIDER_load(context, "legacy");
        return context;
    }();
    return library;
}

} // namespace QV::OS
