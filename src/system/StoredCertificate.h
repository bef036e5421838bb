// A certificate of the user's own, as hosts hold it.
#pragma once

#include "base/RefObject.h"

#include <string>

namespace QV::OS {

/// One of those that all programs of the desktop may sign with. Only the library makes them.
class IStoredCertificate : public IRefObject {
public:
    /// The certificate itself, without its key.
    virtual const std::string& GetDER() const = 0;

protected:
    ~IStoredCertificate() = default;
};

} // namespace QV::OS
