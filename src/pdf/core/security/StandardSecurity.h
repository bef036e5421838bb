// What password and public-key protection have in common: settings, and the crypt filters that files name.
#pragma once

#include "pdf/core/security/SecurityHandler.h"

#include <array>
#include <map>
#include <optional>

namespace QV::PDF {

/// Crypt filters by name, and the names that serve each kind of data.
class CCryptFilterTable {
public:
    /// Has the filter "Identity", which serves all.
    CCryptFilterTable();

    CCryptoFilter* Find(std::string_view name) const;
    CCryptoFilter* Find(CryptoDataKind kind) const;
    void Add(const std::string& name, CryptoAlgorithm algorithm, bool for_writing);
    void Assign(CryptoDataKind kind, const std::string& name) { names_[std::size_t(kind) - 1] = name; }
    void AssignAll(const std::string& name) { names_.fill(name); }
    void SetKey(std::string_view key);
    /// Empty without one.
    std::string GetKey() const;
    /// The same filters with the same keys, for writing.
    CCryptFilterTable CloneForWriting() const;

private:
    std::map<std::string, std::unique_ptr<CCryptoFilter>, std::less<>> filters_;
    std::array<std::string, 4> names_;
};

/// The word that files hold: the reserved bits are set, and full access is nobody's business.
constexpr std::uint32_t GetStoredPermissions(std::uint32_t permissions)
{
    return (permissions & ~3u) | 0xFFFFF0C0;
}

/// A handler is either loaded (it reads, and the file fixes its settings) or made for writing (its settings may change
/// until a save).
template<class Interface>
class CStandardSecurityT : public IStandardSecurityHandler, public Interface {
public:
    bool HasFullAccess() const override { return settings_.permissions & Permission::FullAccess; }
    CryptoAlgorithm GetAlgorithm() const override { return settings_.algorithm; }
    void SetAlgorithm(CryptoAlgorithm algorithm) override;
    std::uint32_t GetKeyLength() const override { return settings_.key_length; }
    void SetKeyLength(std::uint32_t bits) override;
    std::uint32_t GetPermissions() const override { return settings_.permissions & Permission::All; }
    void SetPermissions(std::uint32_t permissions) override;

    ICryptoFilter* FindCryptFilter(std::string_view name) override { return filters_.Find(name); }
    ICryptoFilter* GetCryptFilter(CryptoDataKind kind) override { return filters_.Find(kind); }
    bool IsKeyed() const override;
    void EndSave(bool written) override;
    std::unique_ptr<IStandardSecurityHandler> CreateUpdateHandler() override;
    void Retire() override { is_retired_ = true; }
    void TakeKey(const IStandardSecurityHandler& opened) override;
    bool IsChanged(std::string_view) const override { return settings_.changed; }

protected:
    struct SSettings {
        CryptoAlgorithm algorithm = CryptoAlgorithm::RC4;
        /// In bits.
        std::uint32_t key_length = 128;
        std::uint32_t permissions = Permission::All | Permission::FullAccess;
        bool encrypts_metadata = true;
        /// They came with the document: a save raises the version rather than lower them.
        bool from_file = false;
        /// They differ from those in the file.
        bool changed = false;
    };

    /// `is_public_key` decides the name of the filter and what its "Length" counts.
    explicit CStandardSecurityT(bool is_public_key);

    bool IsLoaded() const { return encryption_ != nullptr; }
    void ReadEncryptDict(IDictionary& encryption);
    /// The new dictionary with everything but what only one of the two kinds has.
    IDictionary& PrepareEncryptDict(IDictionary& trailer, SFileVersion& version, bool may_adjust);
    void SetKeyOnFilters(std::string_view key);
    void MarkChanged() { settings_.changed = true; }

    IDictionary* encryption_ = nullptr;
    const bool is_public_key_;
    const std::string filter_name_;
    SSettings settings_;

private:
    void ReadCryptFilters(IDictionary& encryption);
    void FitToVersion(SFileVersion& version, bool may_adjust);
    void RaiseVersion(SFileVersion& version) const;
    /// The "V" and "R" of the settings.
    int GetFormatVersion() const;
    int GetRevision(const SFileVersion& version) const;
    void AddCryptFilter(IDictionary& encryption) const;

    CCryptFilterTable filters_;
    bool keyed_ = false;
    bool is_retired_ = false;
    std::optional<SSettings> settings_before_save_;
};

} // namespace QV::PDF
