// What settings and factory of the application have to do with certificates.
#include "codecs/cryptography/TrustedIdentities.h"
#include "platform/App.h"
#include "system/CryptoAPI.h"

namespace QV {

// Gives back one reference; null is allowed.
void CApp::FreeCertificateContext(OS::IStoredCertificate* context)
{
    if (context) context->Release();
}

ITrustedIdentities& CAppSettings::GetTrustedIdentities()
{
    // Made on the first call and never deleted, so the reference stays good even while other
    // static objects are being destroyed.
    static auto* const identities = new CTrustedIdentities;
    return *identities;
}

ISmartPtr<ICryptoCert> CAppFactory::CreateCryptoCert()
{
    return MakeRef<CCryptoCert>();
}

ISmartPtr<ICryptoKey> CAppFactory::CreateCryptoKey()
{
    return MakeRef<CCryptoKey>();
}

std::vector<ISmartPtr<ICryptoCert>> CAppFactory::ListUserCertificates()
{
    std::vector<ISmartPtr<ICryptoCert>> certificates;
    for (const auto& stored : OS::GetCryptoAPI().ListCertificates()) {
        // A fresh object for each stored certificate, since one can be filled just once.
        certificates.push_back(CreateCryptoCert());
        certificates.back()->AttachCertContext(stored);
    }
    return certificates;
}

} // namespace QV
