// Office documents behind a password: a compound file with the enciphered package in it.
#pragma once

#include "codecs/cryptography/PasswordVerifier.h"
#include "ooxml/package/CompoundFile.h"
#include "ooxml/package/EncryptionInfo.h"

namespace QV::CFB {

class COOXMLProtectedFile final : public CRefCounter<IPasswordVerifier> {
public:
    /// Code 0x4005 for another file, and for a protection that isn't supported.
    explicit COOXMLProtectedFile(const StreamPtr& file);

    /// The kind makes no difference.
    bool VerifyPassword(std::u16string_view password, PasswordKind kind) override;
    /// The package in the clear, in private temporary memory; null for a wrong password. Code 0x4005 for damage.
    StreamPtr Decrypt(std::u16string_view password);

private:
    std::optional<CSecret> FindKey(std::u16string_view password) const;

    CCompoundFile file_;
    std::unique_ptr<IEncryptionInfo> encryption_;
};

} // namespace QV::CFB
