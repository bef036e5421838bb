// Protection with passwords.
#pragma once

#include "pdf/core/security/PasswordKeys.h"
#include "pdf/core/security/StandardSecurity.h"

namespace QV::PDF {

class CSecurityPassword final : public CStandardSecurityT<IPasswordSecurity> {
public:
    CSecurityPassword();

    /// Reads an encryption dictionary. No password is tried. Code 0x400B for kinds that nobody has described.
    void Load(IDictionary& encryption, std::string_view identifier);
    /// For writing, with the settings and the passwords that are known.
    std::unique_ptr<CSecurityPassword> CopyForSave() const;

    bool SetOwnerPassword(std::u16string_view password) override;
    bool SetUserPassword(std::u16string_view password) override;
    bool HasOwnerPassword() const override { return owner_password_.has_value(); }
    bool HasUserPassword() const override { return user_password_.has_value(); }
    ISmartPtr<IPasswordVerifier> CreatePasswordVerifier() const override;

    IDictionary* PrepareEncryption(IDictionary& trailer, SFileVersion& version, bool may_adjust) override;
    void EndSave(bool written) override;
    bool IsChanged(std::string_view identifier) const override;

private:
    struct SPassword {
        std::u16string text;
        /// What opened a file whose revision leaves the encoding open. Saved again, it opens in the same way.
        std::optional<std::string> bytes;
    };

    bool SetPassword(std::optional<SPassword>& stored, std::u16string_view password, PasswordKind kind);
    std::string Encode(const std::optional<SPassword>& password) const;

    std::optional<SPassword> owner_password_;
    std::optional<SPassword> user_password_;
    CPasswordKeys keys_;
    std::optional<CPasswordKeys> keys_before_save_;
};

/// First element of the trailer's "ID"; empty when missing.
std::string GetFileIdentifier(IDictionary& trailer);

} // namespace QV::PDF
