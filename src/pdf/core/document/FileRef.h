// What a document says of a file: one that is attached to it, or one that lies elsewhere.
#pragma once

#include "base/DateTime.h"
#include "platform/streams/Stream.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;
class IFileFields;
class IStreamObject;

/// The name comes from whoever made the document and may be any text, "../../x" too: who writes such a file to a disk
/// passes the name through `CleanDisplayName` first.
class IFileRef : public IRefObject {
public:
    virtual std::optional<std::u16string> GetDescription() const = 0;
    /// An empty text removes it.
    virtual void SetDescription(std::u16string_view text) = 0;
    virtual std::optional<std::u16string> GetFileName() const = 0;
    /// Code 0x4007 without a name.
    virtual void SetFileName(std::u16string_view name) = 0;
    /// Nothing when no file is attached.
    virtual std::optional<std::u16string> GetMimeType() const = 0;
    /// Code 0x4008 before a file is attached.
    virtual void SetMimeType(std::u16string_view type) = 0;
    /// In bytes, as the document says; 0 when it doesn't.
    virtual std::uint64_t GetSize() const = 0;
    /// What the file is to the object that names it among its associated files: "Source", "Data", "Alternative" …
    virtual std::u16string GetRelationship() const = 0;
    /// All zero when the document doesn't say.
    virtual qv_datetime GetModDate() const = 0;
    virtual qv_datetime GetCreationDate() const = 0;
    /// Of a file on the web.
    virtual std::optional<std::u16string> GetURL() const = 0;
    virtual void SetURL(std::u16string_view address) = 0;

    /// Writes the attached file from the stream's position on; nothing when there is none. Codes: 0x4007 unless it is
    /// an `IStream`, 0x400B for a file whose password is missing.
    virtual void WriteData(const ISmartPtr<ISequentialStream>& target) const = 0;
    /// Attaches the data from the stream's start to its end, in place of what was attached. A failure changes nothing.
    virtual void Embed(const ISmartPtr<ISequentialStream>& source, bool compress) = 0;
    /// What a portfolio says of the file; null when it says nothing.
    virtual ISmartPtr<IFileFields> GetCollectionItem() const = 0;
};

/// The same object each time; null for null, and for a dictionary that is used as something else.
ISmartPtr<IFileRef> GetFileRef(IDictionary* specification);

/// The data that a specification attaches, whichever of its keys names them; else null.
IStreamObject* FindFileStream(const IDictionary& specification);

/// At most 255 characters, without those that separate folders, and without a full stop at the end. Empty stays empty.
std::u16string CleanDisplayName(std::u16string_view name);

} // namespace QV::PDF
