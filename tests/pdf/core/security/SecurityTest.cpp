#include "pdf/core/Dom.h"

#include "TestTools.h"
#include "codecs/cryptography/CertificateBuilder.h"
#include "codecs/cryptography/CryptoCert.h"
#include "pdf/PDFFiles.h"
#include "pdf/core/objects/RawProps.h"
#include "platform/files/FileSystem.h"

using namespace QV;
using namespace QV::PDF;

namespace {

const std::string PageText = "BT /F1 24 Tf 72 720 Td (What the page says) Tj ET";
const std::string Packet = "<?xpacket?>Metadata that may stay readable";

/// One page with a title, metadata and an attachment, in the clear.
std::string MakeSample()
{
    const std::string objects[] = {
        "<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R/Names<</EmbeddedFiles<</Names[(a.txt)6 0 R]>>>>>>",
        "<</Type/Pages/Count 1/Kids[3 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1<</Type/Font/Subtype/Type1"
        "/BaseFont/Helvetica>>>>>>>>",
        Tools::MakeStreamObject("", PageText),
        Tools::MakeStreamObject("/Type/Metadata/Subtype/XML", Packet),
        "<</Type/Filespec/F(a.txt)/EF<</F 7 0 R>>>>",
        Tools::MakeStreamObject("/Type/EmbeddedFile", "What is attached"),
        "<</Title(The title)>>",
    };
    std::string file = "%PDF-1.7\n", table = "xref\n0 9\n0000000000 65535 f \n";
    for (std::size_t i = 0; i < std::size(objects); ++i) {
        char row[32];
        std::snprintf(row, sizeof row, "%010zu 00000 n \n", file.size());
        table += row;
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    const std::size_t start = file.size();
    return file + table +
           "trailer<</Size 9/Root 1 0 R/Info 8 0 R/ID[(0123456789abcdef)(0123456789abcdef)]>>startxref\n" +
           std::to_string(start) + "\n%%EOF\n";
}

std::string ReadStream(IStreamObject* stream)
{
    return stream ? Tools::ReadAll(*stream->GetDecodedData()) : "none";
}

IPasswordSecurity& GetPasswords(CDom& dom)
{
    return dynamic_cast<IPasswordSecurity&>(dom.GetSecurity().GetStandardSecurity());
}

void ExpectSample(CDom& dom)
{
    IDictionary* catalog = dom.GetCatalog();
    ASSERT_TRUE(catalog);
    IDictionary* page = catalog->GetDictionary("Pages")->GetArray("Kids")->GetDictionary(0);
    EXPECT_EQ(ReadStream(page->GetStream("Contents")).substr(0, PageText.size()), PageText);
    EXPECT_EQ(dom.GetTrailer()->GetDictionary("Info")->GetString("Title")->GetText(), u"The title");
    EXPECT_EQ(ReadStream(catalog->GetStream("Metadata")), Packet);
    IDictionary* files = catalog->GetDictionary("Names")->GetDictionary("EmbeddedFiles");
    EXPECT_EQ(ReadStream(files->GetArray("Names")->GetDictionary(1)->GetDictionary("EF")->GetStream("F")),
              "What is attached");
}

StreamPtr OpenSample(const std::string& name)
{
    return OS::CFileSystem::Instance().OpenFile(OS::FromSystemPath(SHARED_CORPUS "/pdf/" + name),
                                                OS::OpenMode::Existing);
}

} // namespace

TEST(Security, ReadsEveryStrengthWithEitherPassword)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", MakeSample());
    struct {
        const char* options;
        CryptoAlgorithm algorithm;
        std::uint32_t bits;
    } const cases[] = {
        {"40 --", CryptoAlgorithm::RC4, 40},
        {"128 --use-aes=n --", CryptoAlgorithm::RC4, 128},
        {"128 --force-V4 --use-aes=n --cleartext-metadata --", CryptoAlgorithm::RC4, 128},
        {"128 --use-aes=y --", CryptoAlgorithm::AES, 128},
        {"128 --use-aes=y --cleartext-metadata --", CryptoAlgorithm::AES, 128},
        {"256 --force-R5 --", CryptoAlgorithm::AES, 256},
        {"256 --", CryptoAlgorithm::AES, 256},
        {"256 --cleartext-metadata -- --object-streams=generate", CryptoAlgorithm::AES, 256},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.options);
        ASSERT_TRUE(folder.Run(std::string("qpdf --allow-weak-crypto --encrypt user owner ") + test.options +
                               " plain.pdf protected.pdf"))
            << folder.output;
        for (const bool owner : {false, true}) {
            CDom dom;
            dom.Load(Tools::MakeStream(folder.Read("protected.pdf")));
            IPasswordSecurity& passwords = GetPasswords(dom);
            EXPECT_EQ(Tools::CodeOf([&] { dom.GetCatalog(); }), Error::DocSecurity);
            const auto verifier = passwords.CreatePasswordVerifier();
            EXPECT_FALSE(passwords.SetUserPassword(u"owner"));
            EXPECT_FALSE(passwords.SetOwnerPassword(u"user"));
            EXPECT_FALSE(verifier->VerifyPassword(u"owner", PasswordKind::User));
            EXPECT_TRUE(verifier->VerifyPassword(owner ? u"owner" : u"user", PasswordKind(owner)));
            EXPECT_TRUE(owner ? passwords.SetOwnerPassword(u"owner") : passwords.SetUserPassword(u"user"));
            EXPECT_EQ(passwords.HasFullAccess(), owner);
            EXPECT_EQ(passwords.GetAlgorithm(), test.algorithm);
            EXPECT_EQ(passwords.GetKeyLength(), test.bits);
            ExpectSample(dom);
        }
    }
}

// Objects get new numbers, but what is still in the old file was enciphered under the old ones.
TEST(Security, SavingInFullAndBack)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", MakeSample());
    ASSERT_TRUE(folder.Run(
        "qpdf --allow-weak-crypto --encrypt a a 128 --use-aes=y -- --object-streams=generate plain.pdf p.pdf"));
    CDom dom;
    dom.Load(Tools::MakeStream(folder.Read("p.pdf")));
    EXPECT_TRUE(GetPasswords(dom).SetUserPassword(u"a"));
    EXPECT_TRUE(GetPasswords(dom).SetOwnerPassword(u"a"));
    // A new page in front moves all numbers.
    IDictionary* pages = dom.GetDocProps().GetCatalog().GetDictionary("Pages");
    IDictionary* page = dom.GetObjectStorage().MakeDictionary();
    page->Set("Type", dom.GetObjectStorage().MakeName("Page"));
    page->Set("Parent", dom.GetObjectStorage().MakeReference(pages));
    pages->GetArray("Kids")->Insert(dom.GetObjectStorage().MakeReference(page), 0);
    for (int round = 0; round < 2; ++round) {
        const StreamPtr output = CreateMemoryStream();
        dom.Save(output, true);
        pages->GetArray("Kids")->Remove(0);
        ExpectSample(dom);
        pages->GetArray("Kids")->Insert(dom.GetObjectStorage().MakeReference(page), 0);
        CDom again;
        again.Load(output);
        EXPECT_TRUE(GetPasswords(again).SetUserPassword(u"a"));
        again.GetDocProps().GetCatalog().GetDictionary("Pages")->GetArray("Kids")->Remove(0);
        ExpectSample(again);
    }
}

TEST(Security, ProtectedSamples)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    CDom empty_password, plain_strings, attachments_only;
    empty_password.Load(OpenSample("secHandler.pdf"));
    EXPECT_TRUE(GetPasswords(empty_password).SetUserPassword(u""));
    EXPECT_GT(empty_password.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0), 0);

    plain_strings.Load(OpenSample("bug1782186.pdf"));
    EXPECT_TRUE(GetPasswords(plain_strings).SetUserPassword(u"Hello"));
    EXPECT_EQ(GetPasswords(plain_strings).GetAlgorithm(), CryptoAlgorithm::AES);
    IDictionary* page = plain_strings.GetCatalog()->GetDictionary("Pages")->GetArray("Kids")->GetDictionary(0);
    EXPECT_NE(ReadStream(page->GetArray("Contents")->GetStream(0)).find("/OC /Layer0 BDC"), std::string::npos);

    // Their keys are filled up to the usual length.
    for (const char* name : {"issue19484_1.pdf", "issue19484_2.pdf"}) {
        CDom short_key;
        short_key.Load(OpenSample(name));
        EXPECT_TRUE(GetPasswords(short_key).SetUserPassword(u""));
        EXPECT_EQ(short_key.GetDocProps().GetPageList().size(), 1u) << name;
    }

    attachments_only.Load(OpenSample("auth-event-ef-open.pdf"));
    EXPECT_TRUE(attachments_only.GetSecurity().GetLoadedHandler()->IsKeyed());
    EXPECT_GT(attachments_only.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0), 0);
}

namespace {

struct SStrength {
    CryptoAlgorithm algorithm;
    std::uint32_t bits;
    SFileVersion version;
};
const SStrength Strengths[] = {
    {CryptoAlgorithm::RC4, 40, {"1.3", 0}},  {CryptoAlgorithm::RC4, 128, {"1.4", 0}},
    {CryptoAlgorithm::AES, 128, {"1.7", 0}}, {CryptoAlgorithm::AES, 256, {"1.7", 3}},
    {CryptoAlgorithm::AES, 256, {"1.7", 8}}, {CryptoAlgorithm::AES, 256, {"2.0", 0}},
};

void SetVersion(CDom& dom, const SFileVersion& version)
{
    dom.GetSaveOptions().version = version.version;
    if (version.extension_level == 0) return;
    IDictionary& extensions = EnsureDictionary(dom.GetDocProps().GetCatalog(), "Extensions", false);
    EnsureDictionary(extensions, "ADBE", false)
        .Set("ExtensionLevel", dom.GetObjectStorage().MakeNumber(version.extension_level));
}

/// The sample with new passwords.
void Protect(CDom& dom, const SStrength& strength, std::u16string_view user, std::u16string_view owner)
{
    SetVersion(dom, strength.version);
    dom.GetSecurity().SetSecurity(SecurityKind::Password);
    IPasswordSecurity& passwords = GetPasswords(dom);
    passwords.SetAlgorithm(strength.algorithm);
    passwords.SetKeyLength(strength.bits);
    passwords.SetUserPassword(user);
    if (!owner.empty()) passwords.SetOwnerPassword(owner);
}

std::string SaveWhole(CDom& dom)
{
    const StreamPtr output = CreateMemoryStream();
    dom.Save(output, true);
    return Tools::ReadAll(*output);
}

/// Whether qpdf opens the file without a complaint and finds the page's text in it.
bool PassesQpdf(const Tools::CTempFolder& folder, const std::string& file, const std::string& password,
                const std::string& text = "What the page says")
{
    folder.Write("ours.pdf", file);
    return folder.Run("qpdf --password='" + password + "' --decrypt --qdf ours.pdf plain.pdf") &&
           folder.Read("plain.pdf").find(text) != std::string::npos;
}

} // namespace

TEST(Security, ALostProtectionIsNone)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", MakeSample());
    ASSERT_TRUE(folder.Run("qpdf --encrypt user owner 256 -- plain.pdf locked.pdf")) << folder.output;
    const std::string locked = folder.Read("locked.pdf");
    const std::size_t reference = locked.find("/Encrypt ") + 9;
    const std::string number = locked.substr(reference, locked.find(' ', reference) - reference);
    const std::size_t header = locked.find("\n" + number + " 0 obj") + 1;
    ASSERT_NE(header, 0u);
    const auto overwrite = [&](std::size_t place, const std::string& text) {
        return std::string(locked).replace(place, text.size(), text);
    };
    const std::size_t body = locked.find("<<", header), end = locked.find("endobj", header);
    const std::string files[] = {
        overwrite(header, number + " 0 oxj"),
        overwrite(body, "null" + std::string(end - body - 5, ' ')),
        overwrite(body, "[]" + std::string(end - body - 3, ' ')),
    };
    for (const std::string& file : files) {
        CDom dom;
        EXPECT_EQ(Tools::CodeOf([&] { dom.Load(Tools::MakeStream(file)); }), Error::DocSecurity);
    }
    // It is still there, and only the reference to it is spoilt.
    CDom dom;
    dom.Load(Tools::MakeStream(overwrite(reference, "[ ]  ")));
    EXPECT_TRUE(GetPasswords(dom).SetUserPassword(u"user"));
}

TEST(Security, OldSettingsDontPretendToDecide)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", MakeSample());
    ASSERT_TRUE(folder.Run("qpdf --encrypt user owner 256 -- plain.pdf locked.pdf")) << folder.output;
    CDom dom;
    dom.Load(Tools::MakeStream(folder.Read("locked.pdf")));
    IPasswordSecurity& loaded = GetPasswords(dom);
    ASSERT_TRUE(loaded.SetOwnerPassword(u"owner") && loaded.SetUserPassword(u"user"));
    loaded.SetPermissions(Permission::Print);
    dom.Save(CreateMemoryStream(), true);
    EXPECT_EQ(GetPasswords(dom).GetPermissions(), Permission::Print);
    EXPECT_EQ(Tools::CodeOf([&] { loaded.SetPermissions(Permission::All); }), Error::InvalidUse);
    GetPasswords(dom).SetPermissions(Permission::Copy);
    const StreamPtr second = CreateMemoryStream();
    dom.Save(second, true);
    CDom again;
    again.Load(second);
    EXPECT_EQ(GetPasswords(again).GetPermissions(), Permission::Copy);
}

TEST(Security, WhatWeProtectOpensElsewhere)
{
    const Tools::CTempFolder folder;
    for (const SStrength& strength : Strengths) {
        SCOPED_TRACE(strength.version.version + " " + std::to_string(strength.bits));
        CDom dom;
        dom.Load(Tools::MakeStream(MakeSample()));
        Protect(dom, strength, u"pässwört", u"owner, whose password is longer than it may be");
        const std::string file = SaveWhole(dom);
        EXPECT_EQ(file.find("What is attached"), file.npos);
        EXPECT_EQ(file.find("The title"), file.npos);
        const std::string latin = strength.bits == 256 ? "pässwört" : "p\xE4ssw\xF6rt";
        EXPECT_TRUE(PassesQpdf(folder, file, latin)) << folder.output;
        EXPECT_TRUE(PassesQpdf(folder, file, "owner, whose password is longer than it may be")) << folder.output;
        ExpectSample(dom);

        CDom again;
        again.Load(Tools::MakeStream(file));
        EXPECT_TRUE(GetPasswords(again).SetUserPassword(u"pässwört"));
        EXPECT_EQ(GetPasswords(again).GetKeyLength(), strength.bits);
        ExpectSample(again);
        // The loaded protection stays when both passwords are known.
        EXPECT_EQ(Tools::CodeOf([&] { SaveWhole(again); }), Error::DocSecurity);
        EXPECT_TRUE(GetPasswords(again).SetOwnerPassword(u"owner, whose password is longer than it may be"));
        EXPECT_TRUE(PassesQpdf(folder, SaveWhole(again), latin)) << folder.output;
        again.GetSecurity().SetSecurity(SecurityKind::None);
        EXPECT_TRUE(PassesQpdf(folder, SaveWhole(again), "")) << folder.output;
    }
}

// Old revisions leave the encoding of passwords to programs. Whoever has one opens the saved file as before.
TEST(Security, PasswordsInTheEncodingsOfOtherPrograms)
{
    const Tools::CTempFolder folder;
    folder.Write("plain.pdf", MakeSample());
    const std::string run = "qpdf --suppress-password-recovery --password-mode=bytes ";
    const std::pair<const char16_t*, std::string> cases[] = {
        {u"5 €", "5 \x80"}, {u"5 €", "5 \xA0"}, {u"5 €", "5 €"}, {u"Пароль", "Пароль"}};
    for (const auto& [password, bytes] : cases) {
        SCOPED_TRACE(bytes);
        ASSERT_TRUE(folder.Run(run + "--allow-weak-crypto --encrypt '" + bytes + "' '" + bytes +
                               "' 128 -- plain.pdf locked.pdf"))
            << folder.output;
        CDom dom;
        dom.Load(Tools::MakeStream(folder.Read("locked.pdf")));
        EXPECT_FALSE(GetPasswords(dom).SetUserPassword(u"5 ?"));
        ASSERT_TRUE(GetPasswords(dom).SetUserPassword(password));
        ASSERT_TRUE(GetPasswords(dom).SetOwnerPassword(password));
        folder.Write("saved.pdf", SaveWhole(dom));
        EXPECT_TRUE(folder.Run(run + "--check --password='" + bytes + "' saved.pdf")) << folder.output;
    }
}

TEST(Security, UpdatesFitTheFileTheyAreAppendedTo)
{
    const Tools::CTempFolder folder;
    const auto change_title = [](CDom& dom, std::string_view title) {
        dom.GetTrailer()->GetDictionary("Info")->Set("Title", dom.GetObjectStorage().MakeString(title));
    };
    const auto update = [](CDom& dom) {
        const StreamPtr output = CreateMemoryStream();
        dom.SaveIncremental(output);
        return Tools::ReadAll(*output);
    };
    for (const SStrength& strength : Strengths) {
        SCOPED_TRACE(strength.version.version + " " + std::to_string(strength.bits));
        CDom made;
        made.Load(Tools::MakeStream(MakeSample()));
        Protect(made, strength, u"user", u"owner");
        const std::string file = SaveWhole(made);
        // From the document that has just been saved, and from one that was opened with the user's password alone.
        CDom opened;
        opened.Load(Tools::MakeStream(file));
        EXPECT_TRUE(GetPasswords(opened).SetUserPassword(u"user"));
        for (CDom* dom : {&made, &opened}) {
            change_title(*dom, "A later title");
            const std::string updated = update(*dom);
            EXPECT_EQ(updated.substr(0, file.size()), file);
            EXPECT_EQ(updated.find("A later title"), updated.npos);
            EXPECT_TRUE(PassesQpdf(folder, updated, "user", "A later title")) << folder.output;
            EXPECT_NE(folder.Read("plain.pdf").find("What the page says"), std::string::npos);
        }
        // A save that can't be completed changes nothing.
        EXPECT_EQ(Tools::CodeOf([&] { SaveWhole(opened); }), Error::DocSecurity);
        EXPECT_TRUE(PassesQpdf(folder, update(opened), "user", "A later title")) << folder.output;
        EXPECT_EQ(Tools::CodeOf([&] { GetPasswords(opened).SetPermissions(Permission::Print); }), Error::DocSecurity);
        GetPasswords(made).SetPermissions(Permission::Print);
        EXPECT_EQ(Tools::CodeOf([&] { update(made); }), Error::InvalidUse);
        opened.GetSecurity().SetSecurity(SecurityKind::None);
        EXPECT_EQ(Tools::CodeOf([&] { update(opened); }), Error::InvalidUse);
    }
}

TEST(Security, AProtectedFileWithoutIdentifierGetsNone)
{
    CDom made;
    made.Load(Tools::MakeStream(MakeSample()));
    made.GetTrailer()->Remove("ID");
    made.GetSaveOptions().update_id = false;
    Protect(made, Strengths[1], u"user", u"owner");
    CDom opened;
    opened.Load(Tools::MakeStream(SaveWhole(made)));
    EXPECT_TRUE(GetPasswords(opened).SetUserPassword(u"user"));
    const StreamPtr output = CreateMemoryStream();
    opened.SaveIncremental(output);
    CDom updated;
    updated.Load(output);
    EXPECT_TRUE(GetPasswords(updated).SetUserPassword(u"user"));
    ExpectSample(updated);
}

TEST(Security, CertificatesOpenWhatIsProtectedForThem)
{
    const Tools::CTempFolder folder;
    const auto make_person = [](std::u16string_view name) {
        auto certificate = MakeRef<CCryptoCert>();
        qv_datetime later = OS::GetSystemTime();
        OS::AddMinutes(later, 60);
        certificate->Create(name, OS::GetSystemTime(), later, Encoders::KeyUsage::KeyEncipherment, false, nullptr);
        return certificate;
    };
    const auto reader = make_person(u"CN=Reader"), editor = make_person(u"CN=Editor"),
               stranger = make_person(u"CN=Other");
    const auto open = [](CDom& dom, const ISmartPtr<CCryptoCert>& person) {
        auto& security = dynamic_cast<IPKISecurity&>(dom.GetSecurity().GetStandardSecurity());
        return security.OpenWithCertificate(person, nullptr);
    };
    for (const SStrength& strength : {Strengths[1], Strengths[2], Strengths[5]}) {
        SCOPED_TRACE(strength.bits);
        CDom made;
        made.Load(Tools::MakeStream(MakeSample()));
        SetVersion(made, strength.version);
        made.GetSecurity().SetSecurity(SecurityKind::PublicKey);
        auto& security = dynamic_cast<IPKISecurity&>(made.GetSecurity().GetStandardSecurity());
        security.SetAlgorithm(strength.algorithm);
        security.SetKeyLength(strength.bits);
        EXPECT_EQ(Tools::CodeOf([&] { SaveWhole(made); }), Error::DocSecurity) << "for nobody";
        security.AddRecipient(reader, Permission::Print);
        security.AddRecipient(editor, Permission::All | Permission::FullAccess);
        const std::string file = SaveWhole(made);

        CDom locked, read, edited;
        for (CDom* dom : {&locked, &read, &edited}) dom->Load(Tools::MakeStream(file));
        EXPECT_FALSE(open(locked, stranger));
        EXPECT_EQ(Tools::CodeOf([&] { locked.GetDocProps().GetCatalog(); }), Error::DocSecurity);
        EXPECT_TRUE(open(read, reader));
        EXPECT_EQ(read.GetSecurity().GetStandardSecurity().GetPermissions(), Permission::Print);
        EXPECT_FALSE(read.GetSecurity().GetStandardSecurity().HasFullAccess());
        ExpectSample(read);
        EXPECT_TRUE(open(edited, editor));
        EXPECT_TRUE(edited.GetSecurity().GetStandardSecurity().HasFullAccess());
        ExpectSample(edited);

        // An update is enciphered for the same readers.
        read.GetDocProps().SetInfoText(u"Subject", u"A later subject");
        const StreamPtr update = CreateMemoryStream();
        read.SaveIncremental(update);
        EXPECT_EQ(Tools::ReadAll(*update).find("A later subject"), std::string::npos);
        CDom updated;
        updated.Load(update);
        EXPECT_TRUE(open(updated, editor));
        ExpectSample(updated);
        EXPECT_EQ(updated.GetDocProps().GetInfoText(u"Subject"), u"A later subject");

        // What stands in the file is an ordinary envelope.
        IDictionary* encryption = read.GetTrailer()->GetDictionary("Encrypt");
        IDictionary* filters = encryption->GetDictionary("CF");
        IDictionary* owner = filters ? filters->GetDictionary("DefaultCryptFilter") : encryption;
        folder.Write("envelope", std::string(owner->GetArray("Recipients")->GetString(0)->GetBytes()));
        folder.Write("key", OS::GetPrivateKeyDER(QueryInterface<CCryptoKey>(reader->GetPrivateKey())->Get()));
        EXPECT_TRUE(folder.Run("openssl pkey -inform DER -in key -out key.pem && openssl cms -decrypt -inform DER -in "
                               "envelope -inkey key.pem -out seed"))
            << folder.output;
        EXPECT_EQ(folder.Read("seed").size(), 24u);
    }
}

namespace {

/// A host's own protection: every bit the other way round.
class CFlippingHost final : public ICryptoHandler {
public:
    bool HandleCryptoEvent(ICryptoEvent& event) override
    {
        events.insert(event.GetCode());
        if (event.GetCode() == refused) return false;
        const ISmartPtr<IRawProps> entries = event.GetSecurityProps();
        if (event.GetCode() == CryptoEventCode::PrepareSave) entries->SetText(u"Filter", u"Test.Flip", true);
        if (!event.GetInput()) return entries->GetText(u"Filter") == u"Test.Flip";
        std::string data = Tools::ReadAll(*event.GetInput());
        for (char& byte : data) byte = char(~byte);
        if (!data.empty()) event.GetOutput()->Write(data.data(), std::uint32_t(data.size()));
        return true;
    }

    std::set<CryptoEventCode> events;
    CryptoEventCode refused{};
};

} // namespace

TEST(Security, HostsBringTheirOwn)
{
    CFlippingHost host;
    CDom made;
    made.Load(Tools::MakeStream(MakeSample()));
    made.GetSecurity().SetCustomHandler(&host);
    for (const auto code :
         {CryptoEventCode::PrepareSave, CryptoEventCode::EncipherString, CryptoEventCode::EncipherStream}) {
        host.refused = code;
        EXPECT_EQ(Tools::CodeOf([&] { SaveWhole(made); }), Error::DocSecurity);
    }
    host.refused = {};
    const std::string file = SaveWhole(made);
    for (const std::string text : {"What the page says", "What is attached", "The title"})
        EXPECT_EQ(file.find(text), file.npos) << text;

    CDom opened;
    opened.Load(Tools::MakeStream(file));
    EXPECT_EQ(opened.GetSecurity().GetLoadedSecurityKind(), SecurityKind::Unopened);
    EXPECT_EQ(opened.GetSecurity().GetFilter(), u"Test.Flip");
    EXPECT_EQ(Tools::CodeOf([&] { opened.GetDocProps().GetCatalog(); }), Error::DocSecurity);
    host.refused = CryptoEventCode::Open;
    EXPECT_EQ(Tools::CodeOf([&] { opened.GetSecurity().SetCustomHandler(&host); }), Error::DocSecurity);
    host.refused = {};
    opened.GetSecurity().SetCustomHandler(&host);
    ExpectSample(opened);

    // An update goes through the host, but does not ask it for a new dictionary.
    host.events.clear();
    opened.GetTrailer()->GetDictionary("Info")->Set("Title", opened.GetObjectStorage().MakeString("A later title"));
    const StreamPtr update = CreateMemoryStream();
    opened.SaveIncremental(update);
    EXPECT_EQ(host.events.count(CryptoEventCode::PrepareSave), 0u);
    EXPECT_EQ(Tools::ReadAll(*update).find("A later title"), std::string::npos);
    CDom updated;
    updated.Load(update);
    updated.GetSecurity().SetCustomHandler(&host);
    EXPECT_EQ(updated.GetTrailer()->GetDictionary("Info")->GetString("Title")->GetText(), u"A later title");
}
