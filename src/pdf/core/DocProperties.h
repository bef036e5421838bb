// What a host reads and sets of a PDF document as a whole.
#pragma once

#include "base/DateTime.h"
#include "base/RefObject.h"
#include "pdf/core/SaveOptions.h"

#include <optional>
#include <string_view>
#include <vector>

namespace QV::PDF {

class IDocSecurity;
class ISignature;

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
    /// Those of the document's signature fields, in the order of the fields. See `Signatures.h`.
    virtual std::vector<ISmartPtr<ISignature>> GetSignatures() = 0;

    // What the file says of itself: "Title", "Author", "Subject", "Keywords", "Creator", "Producer" and any other key.

    virtual std::uint32_t GetInfoCount() = 0;
    /// Code 0x4007 beyond the last one.
    virtual std::u16string GetInfoKey(std::uint32_t index) = 0;
    virtual std::optional<std::u16string> GetInfoText(std::u16string_view key) = 0;
    /// Nothing removes the entry. Code 0x4008 for "Producer", which the library writes itself.
    virtual void SetInfoText(std::u16string_view key, std::optional<std::u16string_view> value) = 0;
    /// Local time; all zero when the file does not say.
    virtual qv_datetime GetCreationDate() = 0;
    virtual qv_datetime GetModDate() = 0;

protected:
    ~IDocProperties() = default;
};

} // namespace QV::PDF
