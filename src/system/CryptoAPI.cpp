#include "system/CryptoAPI.h"

#include "system/OpenSSL.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <cstdlib>

namespace QV::OS {

namespace {

ISmartPtr<CStoredCertificate> ReadRecord(const std::filesystem::path& file)
{
    const CErrorScope errors;
    const BioPtr reader(BIO_new_file(file.c_str(), "r"));
    const X509Ptr certificate(reader ? PEM_read_bio_X509(reader.get(), nullptr, GiveNoPassword, nullptr) : nullptr);
    if (!certificate) return nullptr;
    BIO_seek(reader.get(), 0);
    PrivateKey key(PEM_read_bio_PrivateKey(reader.get(), nullptr, GiveNoPassword, nullptr), EVP_PKEY_free);
    if (key && X509_check_private_key(certificate.get(), key.get()) != 1) key.reset();
    return MakeRef<CStoredCertificate>(ToDER(certificate.get(), i2d_X509), std::move(key));
}

} // namespace

std::vector<ISmartPtr<CStoredCertificate>> CCryptoAPI::ListCertificates() const
{
    std::vector<std::filesystem::path> files;
    std::error_code error;
    for (std::filesystem::directory_iterator file(folder_, error), end; !error && file != end; file.increment(error))
        if (file->path().extension() == ".pem") files.push_back(file->path());
    std::sort(files.begin(), files.end());
    std::vector<ISmartPtr<CStoredCertificate>> records;
    for (const auto& file : files)
        if (auto record = ReadRecord(file)) records.push_back(std::move(record));
    return records;
}

ISmartPtr<CStoredCertificate> CCryptoAPI::FindIssuerCertificate(const CStoredCertificate& certificate) const
{
    const X509Ptr subject(FromDER(certificate.GetDER(), d2i_X509));
    if (!subject || X509_NAME_cmp(X509_get_issuer_name(subject.get()), X509_get_subject_name(subject.get())) == 0)
        return nullptr;
    for (const auto& record : ListCertificates()) {
        const X509Ptr issuer(FromDER(record->GetDER(), d2i_X509));
        if (issuer && X509_NAME_cmp(X509_get_issuer_name(subject.get()), X509_get_subject_name(issuer.get())) == 0)
            return record;
    }
    return nullptr;
}

CCryptoAPI& GetCryptoAPI()
{
    static auto* const store = [] {
        const char* const data = std::getenv("XDG_DATA_HOME");
        const char* const home = std::getenv("HOME");
        const std::filesystem::path folder =
            data && *data ? std::filesystem::path(data) : std::filesystem::path(home ? home : "/") / ".local/share";
        return new CCryptoAPI(folder / "velantro" / "certificates");
    }();
    return *store;
}

} // namespace QV::OS
