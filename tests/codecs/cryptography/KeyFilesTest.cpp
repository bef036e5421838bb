#include "codecs/cryptography/CertificateBuilder.h"

#include "TestTools.h"

#include <ctime>

using namespace QV;
using namespace QV::Encoders;

namespace {

constexpr std::int64_t Day = 86400;

SCertificateRequest MakeRequest(const std::string& subject, std::uint32_t usage, bool is_authority)
{
    const std::int64_t now = std::time(nullptr);
    return {subject, now - Day, now + Day, usage, is_authority};
}

} // namespace

TEST(Certificates, OursPassAsOrdinaryOnes)
{
    const Tools::CTempFolder folder;
    const SCertificateWithKey root =
        CreateCertificate(MakeRequest("CN=Root, O=Müller & Co,nonsense,zz=1", KeyUsage::KeyCertSign, true));
    const SCertificateWithKey person =
        CreateCertificate(MakeRequest("OU=Office/7,O=x/CN=Bank", KeyUsage::DigitalSignature, false), &root);
    folder.Write("root", root.certificate->GetDER());
    folder.Write("person", person.certificate->GetDER());
    EXPECT_TRUE(folder.Run("openssl x509 -in root -out root.pem && openssl x509 -in person -out person.pem && openssl "
                           "verify -CAfile root.pem person.pem"))
        << folder.output;
    EXPECT_EQ(root.certificate->GetSubjectName(), "Root");
    EXPECT_EQ(person.certificate->GetIssuerName(), "Root");
    EXPECT_EQ(person.certificate->GetSubjectName(), "Office");
    EXPECT_TRUE(folder.Run("openssl x509 -in root.pem -noout -subject -nameopt utf8"));
    EXPECT_NE(folder.output.find("O=Müller & Co"), std::string::npos) << folder.output;

    const auto trusts = [](const SCertificateWithKey& anchor, const SCertificateWithKey& asked) {
        return asked.certificate->VerifyChain({anchor.certificate});
    };
    EXPECT_TRUE(trusts(root, person));
    EXPECT_FALSE(trusts(person, root));
    // The same name with another key, somebody who may not issue, and one who did so too long ago.
    const SCertificateWithKey namesake =
        CreateCertificate(MakeRequest("CN=Root,O=Müller & Co", KeyUsage::KeyCertSign, true));
    EXPECT_FALSE(trusts(namesake, person));
    EXPECT_FALSE(trusts(person, CreateCertificate(MakeRequest("CN=Forged", 1, false), &person)));
    SCertificateRequest old = MakeRequest("CN=Old", KeyUsage::DigitalSignature, false);
    old.valid_to = old.valid_from + 60;
    EXPECT_FALSE(trusts(root, CreateCertificate(old, &root)));
}

TEST(Certificates, RawSignatures)
{
    const SCertificateWithKey person = CreateCertificate(MakeRequest("CN=A", KeyUsage::DigitalSignature, false));
    const std::string digest = Digest<CEncoderSHA>("text", 1u);
    const std::string signature = SignDigest(person.key.get(), digest, true);
    EXPECT_EQ(signature.substr(0, 4), std::string("\x04\x82\x01\x00", 4));
    EXPECT_TRUE(person.certificate->VerifySignature(signature + std::string(50, '\0'), digest, true)) << "filled up";
    EXPECT_TRUE(person.certificate->VerifySignature(signature.substr(4), digest, false));
    EXPECT_FALSE(person.certificate->VerifySignature(signature, Digest<CEncoderSHA>("test", 1u), true));
    EXPECT_FALSE(person.certificate->VerifySignature(signature.substr(5), digest, false));
    const Tools::CTempFolder folder;
    folder.Write("text", "text");
    folder.Write("signature", signature.substr(4));
    folder.Write("certificate", person.certificate->GetDER());
    EXPECT_TRUE(
        folder.Run("openssl x509 -in certificate -pubkey -noout > key; openssl dgst -sha1 -verify key -signature "
                   "signature text"))
        << folder.output;
}

TEST(KeyFiles, OfEveryKind)
{
    const Tools::CTempFolder folder;
    ASSERT_TRUE(folder.Run("openssl req -x509 -newkey rsa:2048 -nodes -keyout key -out cert -subj /CN=A; "
                           "openssl pkey -in key -outform DER -traditional -out der; "
                           "openssl rsa -in key -aes256 -passout pass:secret -out encrypted; "
                           "openssl rsa -in key -outform PVK -pvk-none -out plain.pvk; "
                           "P='-provider legacy -provider default'; "
                           "openssl rsa $P -in key -outform PVK -pvk-strong -passout pass:secret -out strong.pvk; "
                           "openssl rsa $P -in key -outform PVK -pvk-weak -passout pass:secret -out weak.pvk; "
                           "openssl pkcs12 -export -inkey key -in cert -passout pass:pässwört -out new.p12; "
                           "openssl pkcs12 -export -legacy -inkey key -in cert -passout pass:pässwört -out old.p12"))
        << folder.output;
    const std::string der = folder.Read("der");
    EXPECT_EQ(OS::GetPrivateKeyDER(LoadPrivateKeyPEM(folder.Read("key"))), der);
    EXPECT_EQ(OS::GetPrivateKeyDER(LoadPrivateKeyPVK(folder.Read("plain.pvk"), "")), der);
    for (const char* name : {"strong.pvk", "weak.pvk"}) {
        EXPECT_EQ(OS::GetPrivateKeyDER(LoadPrivateKeyPVK(folder.Read(name), "secret")), der) << name;
        EXPECT_EQ(Tools::CodeOf([&] { LoadPrivateKeyPVK(folder.Read(name), "wrong"); }), Error::CryptoEngine);
        EXPECT_EQ(Tools::CodeOf([&] { LoadPrivateKeyPVK(folder.Read(name).substr(0, 100), "secret"); }),
                  Error::CryptoEngine);
    }
    EXPECT_EQ(Tools::CodeOf([&] { LoadPrivateKeyPEM(folder.Read("encrypted")); }), Error::CryptoEngine);
    for (const char* name : {"new.p12", "old.p12"}) {
        const SCertificateWithKey identity = LoadPKCS12(folder.Read(name), "pässwört");
        EXPECT_EQ(OS::GetPrivateKeyDER(identity.key), der) << name;
        EXPECT_EQ(identity.certificate->GetSubjectName(), "A");
        EXPECT_EQ(Tools::CodeOf([&] { LoadPKCS12(folder.Read(name), "passwort"); }), Error::AuthFailed);
        folder.Write("ours.p12", SavePKCS12(identity, "ßecret"));
        EXPECT_TRUE(folder.Run("openssl pkcs12 -in ours.p12 -passin pass:ßecret -nodes | grep -q 'BEGIN PRIVATE KEY'"));
    }
}
