#include "codecs/cryptography/TrustedIdentities.h"

#include "TestTools.h"
#include "codecs/cryptography/CertificateBuilder.h"
#include "codecs/cryptography/PKCS7.h"
#include "system/CryptoAPI.h"

#include <ctime>

using namespace QV;

namespace {

ISmartPtr<CCryptoCert> MakeCertificate(std::u16string_view subject, const ISmartPtr<ICryptoCert>& issuer = nullptr,
                                       std::int64_t first_day = -1, std::int64_t last_day = 1)
{
    auto certificate = MakeRef<CCryptoCert>();
    const std::int64_t now = std::time(nullptr), day = 86400;
    const std::uint32_t usage = Encoders::KeyUsage::KeyCertSign | Encoders::KeyUsage::DigitalSignature;
    certificate->Create(subject, GetDateTime(now + first_day * day), GetDateTime(now + last_day * day), usage, !issuer,
                        issuer);
    return certificate;
}

} // namespace

TEST(CryptoCert, LivesInFiles)
{
    const auto made = MakeCertificate(u"CN=Jürgen");
    EXPECT_EQ(made->GetSubjectName(), u"Jürgen");
    const StreamPtr file = CreateMemoryStream();
    made->SavePKCS12(*file, u"pässwört");
    CCryptoCert loaded;
    EXPECT_EQ(Tools::CodeOf([&] { loaded.LoadPKCS12(*file, u"password"); }), Error::AuthFailed);
    EXPECT_EQ(Tools::CodeOf([&] { loaded.LoadPKCS12(*CreateMemoryStream(), u""); }), Error::InvalidFormat);
    EXPECT_EQ(Tools::CodeOf([&] { loaded.GetIssuerCertificate(); }), Error::InvalidUse) << "still empty";
    loaded.LoadPKCS12(*file, u"pässwört");
    EXPECT_EQ(loaded.GetDER(), made->GetDER());
    EXPECT_TRUE(loaded.IsKeyOf(loaded.GetPrivateKey()));
    EXPECT_EQ(loaded.GetValidTo(), made->GetValidTo());
    EXPECT_EQ(Tools::CodeOf([&] { loaded.Load(*file); }), Error::InvalidUse) << "full already";

    CCryptoCert pem;
    pem.Load(*Tools::MakeStream("-----BEGIN CERTIFICATE-----"));
    EXPECT_EQ(Tools::CodeOf([&] { pem.GetSubjectName(); }), Error::InvalidUse);
}

TEST(CryptoCert, FromTheUsersStore)
{
    const Tools::CTempFolder folder;
    ASSERT_TRUE(
        folder.Run("openssl req -x509 -newkey rsa:2048 -nodes -keyout k -out ca -subj /CN=CA; openssl req -newkey "
                   "rsa:2048 -nodes -keyout key -out csr -subj /CN=Me; openssl x509 -req -in csr -CA ca -CAkey k "
                   "-CAcreateserial -out cert; mkdir store; cat cert key > store/me.pem; cp ca store/z.pem; echo x > "
                   "store/a.pem"));
    const OS::CCryptoAPI store(folder / "store");
    const auto records = store.ListCertificates();
    ASSERT_EQ(records.size(), 2u);
    EXPECT_EQ(store.FindIssuerCertificate(*records[0])->GetDER(), records[1]->GetDER());
    EXPECT_FALSE(store.FindIssuerCertificate(*records[1]));
    EXPECT_TRUE(OS::CCryptoAPI(folder / "nothing").ListCertificates().empty());

    const auto mine = MakeRef<CCryptoCert>(), authority = MakeRef<CCryptoCert>();
    mine->AttachCertContext(records[0]);
    authority->AttachCertContext(records[1]);
    EXPECT_EQ(mine->GetSubjectName(), u"Me");
    EXPECT_FALSE(authority->GetPrivateKey());
    EXPECT_EQ(Tools::CodeOf([&] { QueryInterface<CCryptoKey>(mine->GetPrivateKey())->GetKeyBytes(); }),
              Error::InvalidUse);
    const std::string digest(32, 'd');
    Encoders::CPKCS7 message;
    EXPECT_TRUE(message.Load(mine->SignPKCS7(digest, SignatureFormat::CAdES, Encoders::DigestAlgorithm::SHA256)));
    EXPECT_TRUE(message.VerifySignature(digest));
    const std::string envelope = CCryptoCert::EncryptEnvelope({mine}, "secret");
    EXPECT_EQ(CCryptoCert::DecryptEnvelope(*mine->GetPrivateKey(), envelope), "secret");
}

TEST(CryptoCert, KeysThatCannotSignGiveNothing)
{
    const Tools::CTempFolder folder;
    ASSERT_TRUE(folder.Run("openssl req -x509 -newkey rsa:2048 -nodes -keyout k -out ca -subj /CN=CA; openssl genpkey "
                           "-algorithm X25519 -out key; openssl pkey -in key -pubout -out public; openssl x509 -new "
                           "-force_pubkey public -subj /CN=Me -CA ca -CAkey k -out cert; mkdir store; cat cert key > "
                           "store/me.pem"))
        << folder.output;
    CCryptoCert certificate;
    certificate.AttachCertContext(OS::CCryptoAPI(folder / "store").ListCertificates().at(0));
    ASSERT_TRUE(certificate.GetPrivateKey());
    const std::string digest(20, 'd');
    EXPECT_EQ(certificate.SignPKCS7(digest, SignatureFormat::Detached, Encoders::DigestAlgorithm::SHA256), "");
    EXPECT_EQ(certificate.SignX509(digest), "");
}

TEST(TrustedIdentities, TrustWhatIsListedAndWhomItHasIssued)
{
    CTrustedIdentities trusted;
    const auto authority = MakeCertificate(u"CN=Authority"), person = MakeCertificate(u"CN=Person", authority);
    EXPECT_FALSE(trusted.IsTrusted(person));
    trusted.Add(authority);
    EXPECT_TRUE(trusted.IsTrusted(authority));
    EXPECT_TRUE(trusted.IsTrusted(person));
    EXPECT_EQ(Tools::CodeOf([&] { trusted.Add(CCryptoCert::CreateFromDER(authority->GetDER())); }),
              Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { trusted.Add(MakeCertificate(u"CN=Old", nullptr, -3, -1)); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { trusted.Remove(person); }), Error::InvalidUse);
    const auto slash = MakeCertificate(u"CN=a\\b");
    trusted.Add(slash);
    const StreamPtr file = CreateMemoryStream();
    trusted.Save(file);
    trusted.Load(file);
    ASSERT_EQ(trusted.GetCount(), 4u);
    EXPECT_EQ(trusted.GetItem(2)->GetSubjectName(), u"Authority");
    EXPECT_EQ(trusted.GetItem(3)->GetSubjectName(), u"a\\b");
    trusted.Remove(authority);
    trusted.Remove(slash);
    EXPECT_FALSE(trusted.IsTrusted(person)) << "both copies are gone";
    EXPECT_EQ(trusted.GetCount(), 0u);
}
