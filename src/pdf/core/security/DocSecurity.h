// The one place that knows how a document is protected, and how its next save will be.
#pragma once

#include "pdf/core/security/SecurityHandler.h"

#include <optional>

namespace QV::PDF {

class IDOMService;

/// Part of the document service and as old as it.
///
/// Reading goes through `GetLoadedHandler`, which stays while objects wait to be read, whatever is saved meanwhile.
/// Writing has two ways: a full save takes `GetHandlerForSave`; whatever is appended to a file takes
/// `GetHandlerForUpdate`, since the newest "Encrypt" rules the whole file. Both answer null for files in the clear.
/// Each save holds a `CSecuritySaveGuard`.
class CDocSecurity final : public IDocSecurity {
public:
    explicit CDocSecurity(IDOMService& service);
    ~CDocSecurity();

    SecurityKind GetSecurityKind() const override;
    SecurityKind GetLoadedSecurityKind() const override { return loaded_kind_; }
    IStandardSecurity& GetStandardSecurity() override;
    std::u16string GetFilter() const override;
    std::u16string GetSubFilter() const override;
    void SetSecurity(SecurityKind kind) override;
    void SetCustomHandler(ICryptoHandler* handler) override;

    // Loading.

    /// Reads "Encrypt". No password is tried here.
    void Load(IDictionary& trailer);
    /// Forgets all handlers, before another revision's trailer is loaded.
    void Reset();
    IStandardSecurityHandler* GetLoadedHandler() const { return loaded_handler_.get(); }
    /// For all strings that are read: code 0x400B until the document is opened. Null for a document in the clear.
    ICryptoFilter* GetStringFilter() const;

    /// Opens an earlier state of the file that `newer` was loaded from or saved to, without asking anybody.
    void OpenLike(const CDocSecurity& newer);

    // Saving.

    /// For a full save, with the trailer's new "ID" in place: makes or removes its "Encrypt". The version may rise.
    void PrepareSave(IDictionary& trailer, SFileVersion& version, bool may_adjust);
    /// `from_loaded` derives the protection from the loaded document when none was chosen: code 0x400B when that takes
    /// passwords or keys that nobody gave. A protected document never answers null.
    IStandardSecurityHandler* GetHandlerForSave(bool from_loaded);
    /// For what is appended to the document's file. Code 0x4008 when protection or file identifier were changed since
    /// it was read or written: that takes a full save.
    IStandardSecurityHandler* GetHandlerForUpdate();

private:
    friend class CSecuritySaveGuard;
    class CStringFilter;
    using HandlerPtr = std::shared_ptr<IStandardSecurityHandler>;

    void DeriveSaveHandler();

    IDOMService& service_;
    IDictionary* trailer_ = nullptr;
    IDictionary* encryption_ = nullptr;
    SecurityKind loaded_kind_ = SecurityKind::None;
    /// Of the next save; none: as it was loaded.
    std::optional<SecurityKind> save_kind_;
    HandlerPtr loaded_handler_;
    HandlerPtr save_handler_;
    std::unique_ptr<ICryptoFilter> string_filter_;

    /// The protection of the document's file, which is neither what was loaded nor what the next save will write.
    struct SSource {
        SecurityKind kind = SecurityKind::None;
        HandlerPtr handler;
        HandlerPtr update_handler;
    };
    SSource source_;
};

/// Held during a save. What the save changes in the protection is put back when it fails, or when it was only a copy.
class CSecuritySaveGuard {
public:
    explicit CSecuritySaveGuard(CDocSecurity& security);
    ~CSecuritySaveGuard();
    CSecuritySaveGuard(const CSecuritySaveGuard&) = delete;
    CSecuritySaveGuard& operator=(const CSecuritySaveGuard&) = delete;

    /// The full save has written the file: updates of the same save continue it.
    void FollowOutput();
    /// The save is complete, and its output is the document's file now.
    void Commit() { committed_ = true; }

private:
    CDocSecurity& security_;
    std::optional<SecurityKind> save_kind_;
    CDocSecurity::HandlerPtr save_handler_;
    CDocSecurity::SSource source_;
    bool committed_ = false;
};

} // namespace QV::PDF
