// What a host reads and sets of a PDF document as a whole.
#pragma once

#include "pdf/core/SaveOptions.h"

namespace QV::PDF {

class IDocSecurity;

/// Belongs to its document and is gone when that is loaded anew.
class IDocProperties {
public:
    /// Changed since it was loaded or saved.
    virtual bool IsModified() const = 0;
    /// The file as loaded or last saved shows its first page before the rest has arrived.
    virtual bool IsLinearized() const = 0;
    /// A file keeps what it was before each update; 0 is the oldest revision.
    virtual std::uint32_t GetRevisionCount() const = 0;
    virtual std::uint32_t GetSelectedRevision() const = 0;
    virtual CCommonDocProps& GetSaveOptions() = 0;
    /// How the document is protected, and how its next save will be. See `Security.h`.
    virtual IDocSecurity& GetSecurity() = 0;

protected:
    ~IDocProperties() = default;
};

} // namespace QV::PDF
