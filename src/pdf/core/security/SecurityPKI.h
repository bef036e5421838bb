// Protection for the holders of certificates.
#pragma once

#include "codecs/cryptography/Certificates.h"
#include "pdf/core/security/StandardSecurity.h"

#include <vector>

namespace QV::PDF {

/// Everybody who gets the same permissions shares one envelope with the seed of the key.
class CSecurityPKI final : public CStandardSecurityT<IPKISecurity> {
public:
    CSecurityPKI();

    /// Code 0x400B for a dictionary without recipients.
    void Load(IDictionary& encryption);

    void AddRecipient(const ISmartPtr<ICryptoCert>& certificate, std::uint32_t permissions) override;
    bool OpenWithCertificate(const ISmartPtr<ICryptoCert>& certificate, const ISmartPtr<ICryptoKey>& key) override;

    IDictionary* PrepareEncryption(IDictionary& trailer, SFileVersion& version, bool may_adjust) override;
    void EndSave(bool written) override;

private:
    using Groups = std::map<std::uint32_t, std::vector<ISmartPtr<ICryptoCert>>>;

    void ReadRecipients(IDictionary& encryption);
    std::string ComputeKey(std::string_view seed) const;

    std::vector<std::string> envelopes_;
    Groups groups_;
    Groups groups_before_save_;
};

} // namespace QV::PDF
