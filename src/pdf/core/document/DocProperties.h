// What a host reads and sets of a PDF document as a whole.
#pragma once

#include "base/DateTime.h"
#include "base/RefObject.h"
#include "pdf/core/writing/SaveOptions.h"

#include <optional>
#include <string_view>
#include <vector>

namespace QV::PDF {

class IFormData;
class IAssociatedFiles;
class IDest;
class IDocParts;
class IDocReqs;
class IDocScripts;
class IDocSecurity;
class IFormFields;
class ILogicalStructure;
class IPDFAction;
class IPDFActions;
class IRawProps;
class ISignature;
class IViewerOptions;

/// Belongs to its document and is gone when that is loaded anew. While a protected document is locked, only its state,
/// its identifiers and its protection can be asked for; the rest is code 0x400B.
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
    /// A new one for the next save: in the first signature field that waits for one, else in a new field that shows
    /// nowhere. Give it a signer next.
    virtual ISmartPtr<ISignature> AddSignature() = 0;

    /// "1.0" to "1.7" or "2.0".
    virtual std::u16string GetVersion() = 0;
    /// Code 0x4007 for others. A version that its PDF/A level does not allow takes that level from the document.
    virtual void SetVersion(std::u16string_view version) = 0;
    // What tells the file from all others, in hexadecimal digits: the first stays through all updates, saves renew the
    // second. Empty when missing. Code 0x4007 for anything but whole bytes.
    virtual std::u16string GetFirstID() = 0;
    virtual void SetFirstID(std::u16string_view digits) = 0;
    virtual std::u16string GetSecondID() = 0;
    virtual void SetSecondID(std::u16string_view digits) = 0;
    // What a developer, named by a prefix such as "ADBE", has added to the version that it is based on.
    virtual std::u16string GetExtensionBaseVersion(std::u16string_view prefix) = 0;
    virtual std::int32_t GetExtensionLevel(std::u16string_view prefix) = 0;
    /// No base version removes the entry.
    virtual void SetExtension(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level) = 0;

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
    /// The same and more, for other programs: an XML text. Nothing when there is none.
    virtual std::optional<std::u16string> GetMetadata() = 0;
    virtual void SetMetadata(std::optional<std::u16string_view> packet) = 0;

    // How it opens and what it needs.

    virtual IViewerOptions& GetViewerOptions() = 0;
    /// Where links with relative addresses start from; empty when the document does not say.
    virtual std::u16string GetBaseURI() = 0;
    /// An empty one removes the entry.
    virtual void SetBaseURI(std::u16string_view address) = 0;
    /// 0: no form in XML. 1: one beside the pages. 2: one in place of the pages, which only ask for another program.
    virtual std::uint32_t GetXFAState() = 0;
    /// What an application keeps here for itself. Null when there is nothing and `create` is not set.
    virtual ISmartPtr<IRawProps> GetPieceInfo(std::u16string_view application, bool create) = 0;
    /// What its author attests of content that may mislead. Null when there is nothing and `create` is not set.
    virtual ISmartPtr<IRawProps> GetLegal(bool create) = 0;

    // Signatures that grant rights for the document, by name: "DocMDP" for a certification, "UR3" for usage rights.

    virtual ISmartPtr<ISignature> GetPermission(std::u16string_view name) = 0;
    /// Null removes the entry. Code 0x4007 for a signature that belongs to no document.
    virtual void SetPermission(std::u16string_view name, const ISmartPtr<ISignature>& signature) = 0;
    /// A new one, in place of any that was there.
    virtual ISmartPtr<ISignature> CreatePermission(std::u16string_view name) = 0;

    /// The files that belong to the document as a whole, an invoice for instance.
    virtual ISmartPtr<IAssociatedFiles> GetAssociatedFiles() = 0;

    /// Where the document opens; null when it has an action for that, or nothing.
    virtual ISmartPtr<IDest> GetOpenActionDest() = 0;
    /// What happens when it opens; null when it has a place for that, or nothing.
    virtual ISmartPtr<IPDFAction> GetOpenAction() = 0;
    /// A new one in place of whatever was there; see `pdf/navigation/actions/Actions.h` for the types. 0 removes it.
    virtual ISmartPtr<IPDFAction> SetOpenAction(std::uint32_t type) = 0;
    /// `trigger` is one bit, 1 to 32; code 0x4007 for others.
    virtual ISmartPtr<IPDFActions> GetDocumentActions(std::uint32_t trigger) = 0;

    // Their interfaces stand in `pdf/navigation/` and `pdf/forms/`.

    virtual ISmartPtr<ILogicalStructure> GetLogicalStructure() = 0;
    virtual ISmartPtr<IDocReqs> GetRequirements() = 0;
    virtual ISmartPtr<IDocScripts> GetDocScripts() = 0;
    virtual ISmartPtr<IFormFields> GetForm() = 0;
    virtual ISmartPtr<IFormData> GetFormData() = 0;
    /// Null when there are none and `create` is not set.
    virtual ISmartPtr<IDocParts> GetDocParts(bool create) = 0;

protected:
    ~IDocProperties() = default;
};

} // namespace QV::PDF
