/*
 * Builds a small PDF in the clear, has qpdf encrypt it in eight ways and checks that either
 * password brings the same content back. MakeSample and ExpectSample belong together: what the one
 * writes into a page, title, metadata and attachment, the other looks up again, so a change to one
 * needs the same change in the other. Further tests open protected samples from the shared corpus.
 */
#include "pdf/core/Dom.h"

#include "TestTools.h"
#include "platform/FileSystem.h"

using namespace QV;
using namespace QV::PDF;

namespace {

const std::string PageText = "BT /F1 24 Tf 72 720 Td (What the page says) Tj ET";
const std::string Packet = "<?xpacket?>Metadata that may stay readable";

/// One page with a title, metadata and an attachment, in the clear.
std::string MakeSample()
{
    // Length counts the data alone; the line break before endstream isn't part of it.
    const auto stream = [](const std::string& entries, const std::string& data) {
        return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data + "\nendstream";
    };
    // The position decides the object number: element 0 becomes object 1, and so on. References
    // such as 5 0 R for the metadata break when an entry is moved or put in between.
    const std::string objects[] = {
        "<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R/Names<</EmbeddedFiles<</Names[(a.txt)6 0 R]>>>>>>",
        "<</Type/Pages/Count 1/Kids[3 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1<</Type/Font/Subtype/Type1"
        "/BaseFont/Helvetica>>>>>>>>",
        stream("", PageText),
        stream("/Type/Metadata/Subtype/XML", Packet),
        "<</Type/Filespec/F(a.txt)/EF<</F 7 0 R>>>>",
        stream("/Type/EmbeddedFile", "What is attached"),
        "<</Title(The title)>>",
    };
    // The table covers numbers 0 to 8, the free entry and eight objects. A further object needs a
    // higher count here and in Size below.
    std::string file = "%PDF-1.7\n", table = "xref\n0 9\n0000000000 65535 f \n";
    for (std::size_t i = 0; i < std::size(objects); ++i) {
        char row[32];
        // The offset is the size of the file before the object is appended, so the first row says
        // 0000000009, right behind the header. A row must be exactly 20 bytes long, which is why a
        // space stands before the line break.
        std::snprintf(row, sizeof row, "%010zu 00000 n \n", file.size());
        table += row;
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    // Taken before the table is appended, because startxref has to name the place where xref
    // begins.
    const std::size_t start = file.size();
    return file + table +
           "trailer<</Size 9/Root 1 0 R/Info 8 0 R/ID[(0123456789abcdef)(0123456789abcdef)]>>startxref\n" +
           std::to_string(start) + "\n%%EOF\n";
}

std::string ReadStream(IStreamObject* stream)
{
    // A missing stream gives a text that matches none of the expected ones, so the check fails
    // with a message instead of a crash.
    return stream ? Tools::ReadAll(*stream->GetDecodedData()) : "none";
}

IPasswordSecurity& GetPasswords(CDom& dom)
{
    // The cast to a reference throws std::bad_cast if the handler doesn't work with passwords, so
    // callers needn't check for null.
    return dynamic_cast<IPasswordSecurity&>(dom.GetSecurity().GetStandardSecurity());
}

void ExpectSample(CDom& dom)
{
    IDictionary* catalog = dom.GetCatalog();
    // This leaves the helper alone, not the test that called it; the lines below would otherwise
    // follow a null pointer.
    ASSERT_TRUE(catalog);
    IDictionary* page = catalog->GetDictionary("Pages")->GetArray("Kids")->GetDictionary(0);
    // Compares just the beginning, so bytes after the text, such as an added line break, do no
    // harm.
    EXPECT_EQ(ReadStream(page->GetStream("Contents")).substr(0, PageText.size()), PageText);
    EXPECT_EQ(dom.GetTrailer()->GetDictionary("Info")->GetString("Title")->GetText(), u"The title");
    EXPECT_EQ(ReadStream(catalog->GetStream("Metadata")), Packet);
    IDictionary* files = catalog->GetDictionary("Names")->GetDictionary("EmbeddedFiles");
    // A name tree lists keys and values in turn: index 0 is the key (a.txt), index 1 its file
    // specification.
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
    // The leading number is the key length for qpdf, and the double dash ends its encryption
    // options; what follows it, as in the last case, concerns the whole output. The other two
    // fields are what the handler must report after loading.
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
        // Has to stop the test: after a failed run, protected.pdf could still be the one from the
        // case before.
        ASSERT_TRUE(folder.Run(std::string("qpdf --allow-weak-crypto --encrypt user owner ") + test.options +
                               " plain.pdf protected.pdf"))
            << folder.output;
        // A new document for each password, since the first one is unlocked by the end of the
        // round.
        for (const bool owner : {false, true}) {
            CDom dom;
            dom.Load(Tools::MakeStream(folder.Read("protected.pdf")));
            IPasswordSecurity& passwords = GetPasswords(dom);
            // Before a password is set, even the catalog is refused. The same call succeeds in
            // ExpectSample below.
            EXPECT_EQ(Tools::CodeOf([&] { dom.GetCatalog(); }), Error::DocSecurity);
            const auto verifier = passwords.CreatePasswordVerifier();
            EXPECT_FALSE(passwords.SetUserPassword(u"owner"));
            EXPECT_FALSE(passwords.SetOwnerPassword(u"user"));
            EXPECT_FALSE(verifier->VerifyPassword(u"owner", PasswordKind::User));
            // The cast relies on the user kind being 0 and the owner kind being 1.
            EXPECT_TRUE(verifier->VerifyPassword(owner ? u"owner" : u"user", PasswordKind(owner)));
            EXPECT_TRUE(owner ? passwords.SetOwnerPassword(u"owner") : passwords.SetUserPassword(u"user"));
            // The user password opens the document as well, but full access comes with the owner
            // password alone.
            EXPECT_EQ(passwords.HasFullAccess(), owner);
            EXPECT_EQ(passwords.GetAlgorithm(), test.algorithm);
            EXPECT_EQ(passwords.GetKeyLength(), test.bits);
            ExpectSample(dom);
        }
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
    // The operators can be found as text only if the stream was deciphered with the right key.
    EXPECT_NE(ReadStream(page->GetArray("Contents")->GetStream(0)).find("/OC /Layer0 BDC"), std::string::npos);

    attachments_only.Load(OpenSample("auth-event-ef-open.pdf"));
    // No password is given here: the handler has its key right after loading, and the pages can be
    // read at once.
    EXPECT_TRUE(attachments_only.GetSecurity().GetLoadedHandler()->IsKeyed());
    EXPECT_GT(attachments_only.GetCatalog()->GetDictionary("Pages")->GetNumber("Count", 0), 0);
}
