// The document properties: the wrapper of the trailer, through which everything is reached that belongs to a document
// as a whole.
#pragma once

#include "pdf/core/DocCollections.h"
#include "pdf/core/DocObject.h"
#include "pdf/core/DocProperties.h"
#include "pdf/core/PendingSignature.h"

namespace QV::PDF {

enum class SaveKind : std::uint8_t { Full, Update };

/// All operations are declared here; each is defined in the folder that does its work. Reach it through
/// `IDOMService::GetDocProps`.
class CDocProps final : public CDocObjectT<IRefObject>, public IDocProperties, public IDocCollections {
public:
    CDocProps(IDictionary* trailer, CCommonDocProps& options) : CDocObjectT(trailer), options_(options) {}

    std::uint32_t GetKind() const override { return 0x1000; }

    // IDocProperties

    bool IsModified() const override { return options_.is_modified; }
    bool IsLinearized() const override { return options_.is_linearized; }
    std::uint32_t GetRevisionCount() const override { return options_.revision_count; }
    std::uint32_t GetSelectedRevision() const override { return options_.selected_revision; }
    CCommonDocProps& GetSaveOptions() override { return options_; }
    IDocSecurity& GetSecurity() override;
    std::vector<ISmartPtr<ISignature>> GetSignatures() override;
    std::uint32_t GetInfoCount() override;
    std::u16string GetInfoKey(std::uint32_t index) override;
    std::optional<std::u16string> GetInfoText(std::u16string_view key) override;
    void SetInfoText(std::u16string_view key, std::optional<std::u16string_view> value) override;
    qv_datetime GetCreationDate() override { return GetInfoDate("CreationDate"); }
    qv_datetime GetModDate() override { return GetInfoDate("ModDate"); }

    // IDocCollections

    IDictionary& GetCatalog() override;
    ISmartPtr<IPagesEx> GetPages() override;

    // For the library

    /// Looks at the page tree only as far as it must.
    bool HasPages();
    /// The page dictionaries in order.
    std::vector<IDictionary*> GetPageList();
    /// The trailer's "Info", made when missing.
    IDictionary& GetInfo();
    /// Brings trailer and catalog up to date before a save. An update keeps the first file identifier.
    void PrepareSave(SaveKind kind);

    /// Signatures that the next save writes, one after the other: the first with the file, each further one in an
    /// update. A null in front means that the file itself is not signed.
    void AddPendingSignature(const ISmartPtr<IPendingSignature>& signature, bool separate_revision = false);
    const std::vector<ISmartPtr<IPendingSignature>>& GetPendingSignatures() const { return pending_signatures_; }
    void RemovePendingSignatures() { pending_signatures_.clear(); }

private:
    void RenewIdentifier(SaveKind kind);
    void CheckUnlocked() const;
    IDictionary* FindInfo();
    qv_datetime GetInfoDate(std::string_view key);
    void PrepareEncryption();

    CCommonDocProps& options_;
    IDictionary* catalog_ = nullptr;
    std::vector<ISmartPtr<IPendingSignature>> pending_signatures_;
};

/// The dictionary under a key; when missing, a new one is stored there, with a "Type" if one is given.
IDictionary& EnsureDictionary(IDictionary& dictionary, std::string_view key, bool indirect, std::string_view type = {});

} // namespace QV::PDF
