// The user's own certificates, which all programs of the desktop may sign with.
#pragma once

#include "system/PrivateKey.h"
#include "system/StoredCertificate.h"

#include <filesystem>
#include <vector>

namespace QV::OS {

/// A certificate of the user's store, with its private key where there is one.
class CStoredCertificate final : public CRefCounter<IStoredCertificate> {
public:
    CStoredCertificate(std::string der, PrivateKey key) : der_(std::move(der)), key_(std::move(key)) {}
    const std::string& GetDER() const override { return der_; }
    const PrivateKey& GetPrivateKey() const { return key_; }

private:
    std::string der_;
    PrivateKey key_;
};

/// The store is a folder with a PEM file for each certificate, which also holds its key if there is one. The folder
/// should have mode 0700 and its files 0600. Without the folder the store is empty; files that can't be read are passed
/// over.
class CCryptoAPI {
public:
    explicit CCryptoAPI(std::filesystem::path folder) : folder_(std::move(folder)) {}

    /// In the order of their file names.
    std::vector<ISmartPtr<CStoredCertificate>> ListCertificates() const;
    /// Who issued this certificate, if he is in the store; null for whoever signed himself. Neither signature nor
    /// validity are checked.
    ISmartPtr<CStoredCertificate> FindIssuerCertificate(const CStoredCertificate& certificate) const;

private:
    std::filesystem::path folder_;
};

/// The store in the user's data folder: "velantro/certificates" below XDG_DATA_HOME or ~/.local/share.
CCryptoAPI& GetCryptoAPI();

} // namespace QV::OS
