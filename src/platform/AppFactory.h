// Where hosts make their objects.
#pragma once

#include "platform/ColorValue.h"
#include "platform/MatrixService.h"
#include "platform/Region.h"
#include "platform/Stream.h"

#include <string_view>
#include <vector>

namespace QV {

class ICryptoCert;
class ICryptoKey;
namespace PDF {
class IDocumentEx;
}

/// Objects arrive with one reference, which the caller's pointer holds. They belong to one thread at a time.
class IAppFactory {
public:
    virtual StreamPtr CreateMemoryStream() = 0;
    virtual StreamPtr OpenFileForReading(std::u16string_view path) = 0;
    /// Creates the file, or empties it.
    virtual StreamPtr CreateFileForWriting(std::u16string_view path) = 0;
    /// Empty; load a file or add pages.
    virtual ISmartPtr<PDF::IDocumentEx> CreatePDFDocument() = 0;
    /// An empty one.
    virtual Graphics::RegionPtr CreateRegion() = 0;

    // Of these there is one each. They live as long as the application object.
    virtual Graphics::IColor& GetColorService() = 0;
    virtual Graphics::IMatrix& GetMatrixService() = 0;

    // For both see `codecs/Certificates.h`.

    virtual ISmartPtr<ICryptoCert> CreateCryptoCert() = 0;
    virtual ISmartPtr<ICryptoKey> CreateCryptoKey() = 0;
    /// Those of the user's own store, to let him pick one.
    virtual std::vector<ISmartPtr<ICryptoCert>> ListUserCertificates() = 0;

protected:
    ~IAppFactory() = default;
};

} // namespace QV
