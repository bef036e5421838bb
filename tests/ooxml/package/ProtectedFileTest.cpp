#include "ooxml/package/ProtectedFile.h"

#include "base/Unicode.h"
#include "codecs/cryptography/Ciphers.h"
#include "codecs/cryptography/Hashes.h"
#include "ooxml/OfficeFile.h"
#include "platform/streams/Base64.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

using namespace QV;
using namespace QV::CFB;
using namespace QV::Encoders;
using namespace std::string_literals;

namespace {

constexpr std::uint32_t EndOfChain = 0xFFFFFFFE, NoEntry = 0xFFFFFFFF;

std::string ToBytes(std::uint64_t value, std::size_t size)
{
    std::string bytes;
    for (; size; --size, value >>= 8) bytes += char(value);
    return bytes;
}

std::string PadTo(std::string bytes, std::size_t unit, char filling = '\0')
{
    bytes.resize((bytes.size() + unit - 1) / unit * unit, filling);
    return bytes;
}

std::string MakeEntry(const std::string& name, char type, std::uint32_t right, std::uint32_t child, std::uint32_t start,
                      std::uint64_t size)
{
    std::string entry;
    for (const char letter : name) entry += letter + "\0"s;
    entry.resize(64);
    return entry + ToBytes(name.size() * 2 + 2, 2) + type + '\1' + ToBytes(NoEntry, 4) + ToBytes(right, 4) +
           ToBytes(child, 4) + std::string(36, '\0') + ToBytes(start, 4) + ToBytes(size, 8);
}

/// A small stream and a large one, in sectors of 512 bytes: 0 table, 1 directory, 2 small table, then small data.
std::string MakeCompoundFile(const std::string& small, const std::string& large)
{
    const std::string mini = PadTo(small, 512);
    const auto mini_count = std::uint32_t(mini.size() / 512), large_count = std::uint32_t((large.size() + 511) / 512);
    std::string fat = ToBytes(0xFFFFFFFD, 4) + ToBytes(EndOfChain, 4) + ToBytes(EndOfChain, 4);
    const auto add_chain = [](std::string& table, std::uint32_t first, std::uint32_t count) {
        for (std::uint32_t index = 1; index < count; ++index) table += ToBytes(first + index, 4);
        table += ToBytes(EndOfChain, 4);
    };
    add_chain(fat, 3, mini_count);
    add_chain(fat, 3 + mini_count, large_count);
    std::string mini_fat;
    add_chain(mini_fat, 0, std::uint32_t((small.size() + 63) / 64));
    const std::string directory = MakeEntry("Root Entry", 5, NoEntry, 1, 3, mini.size()) +
                                  MakeEntry("EncryptionInfo", 2, 2, NoEntry, 0, small.size()) +
                                  MakeEntry("EncryptedPackage", 2, NoEntry, NoEntry, 3 + mini_count, large.size()) +
                                  std::string(128, '\0');
    const std::string header = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1" + std::string(16, '\0') +
                               "\x3E\0\3\0\xFE\xFF\x09\0\6\0"s + std::string(10, '\0') + ToBytes(1, 4) + ToBytes(1, 4) +
                               ToBytes(0, 4) + ToBytes(4096, 4) + ToBytes(2, 4) + ToBytes(1, 4) +
                               ToBytes(EndOfChain, 4) + ToBytes(0, 4) + ToBytes(0, 4);
    return PadTo(header, 512, '\xFF') + PadTo(fat, 512, '\xFF') + directory + PadTo(mini_fat, 512, '\xFF') + mini +
           PadTo(large, 512);
}

std::string Hash(std::string_view data)
{
    CEncoderSHA hasher(1);
    hasher.UpdateString(data);
    return hasher.Final();
}

std::string Encipher(std::string data, std::string key, const std::string& vector)
{
    key.resize(16, '\x36');
    CEncoderAES cipher(CipherDirection::Encipher, CipherMode::CBC);
    cipher.SetIV(vector);
    cipher.ProcessBuffer(data, key);
    return data;
}

/// As programs of 2010 protect them, but with a few turns only. The password is "ab".
std::string Protect(const std::string& package)
{
    const std::string salt = "0123456789abcdef", key = "the key to it all", input = "verifier of this";
    std::string hash = Hash(salt + "a\0b\0"s);
    for (int turn = 0; turn < 3; ++turn) hash = Hash(ToBytes(turn, 4) + hash);
    const auto encode = [&](const std::string& value, const std::string& block_key) {
        return EncodeBase64(Encipher(value, Hash(hash + block_key), salt));
    };
    const std::string common =
        "saltSize=\"16\" blockSize=\"16\" keyBits=\"128\" hashSize=\"20\" cipherAlgorithm=\"AES\" "
        "cipherChaining=\"ChainingModeCBC\" hashAlgorithm=\"SHA1\" saltValue=\"" +
        EncodeBase64(salt) + "\"";
    const std::string info =
        "\4\0\4\0\x40\0\0\0"s +
        "<encryption xmlns=\"http://schemas.microsoft.com/office/2006/encryption\" "
        "xmlns:p=\"http://schemas.microsoft.com/office/2006/keyEncryptor/password\"><keyData " +
        common +
        "/>"
        "<keyEncryptors><keyEncryptor uri=\"http://schemas.microsoft.com/office/2006/keyEncryptor/password\">"
        "<p:encryptedKey spinCount=\"3\" " +
        common + " encryptedVerifierHashInput=\"" + encode(input, "\xFE\xA7\xD2\x76\x3B\x4B\x9E\x79") +
        "\" encryptedVerifierHashValue=\"" + encode(PadTo(Hash(input), 16), "\xD7\xAA\x0F\x6D\x30\x61\x34\x4E") +
        "\" encryptedKeyValue=\"" + encode(key.substr(0, 16), "\x14\x6E\x0B\xE7\xAB\xAC\xD0\xD6") +
        "\"/></keyEncryptor></keyEncryptors></encryption>";
    std::string data = ToBytes(package.size(), 8);
    for (std::size_t first = 0; first < package.size(); first += 4096)
        data += Encipher(package.substr(first, 4096), key.substr(0, 16),
                         Hash(salt + ToBytes(first / 4096, 4)).substr(0, 16));
    return MakeCompoundFile(info, data);
}

} // namespace

TEST(ProtectedOfficeFile, OpensWithItsPassword)
{
    Tools::COfficeFile file = Tools::MakeWordFile(Tools::MakeParagraph("secret"));
    std::string noise(10000, '\0');
    std::ranges::generate(noise, std::mt19937(1));
    file.AddPart("noise.bin", noise);
    const auto package = EntryPoint()->GetFactory().CreateOOXMLPackage();
    package->Open(Tools::MakeStream(Protect(Tools::ReadAll(*file.Save()))));
    EXPECT_EQ(package->GetPackageType(), OOXML::PackageType::Encrypted);
    EXPECT_FALSE(package->GetPackageInfo());
    EXPECT_THROW(package->CreateDocument(nullptr), CException);
    EXPECT_THROW(package->Decrypt({}), CException);
    EXPECT_FALSE(package->Decrypt(u""));
    EXPECT_FALSE(package->Decrypt(u"AB"));
    ASSERT_TRUE(package->Decrypt(u"ab"));
    EXPECT_EQ(package->CreateDocument(nullptr)->GetText(0, 0), u"secret");
}

TEST(ProtectedOfficeFile, ThoseOfOtherProgramsOpen)
{
    if (!std::filesystem::exists(SHARED_CORPUS)) GTEST_SKIP();
    const std::tuple<std::string, std::u16string_view, OOXML::PackageType> files[] = {
        {"/xlsx/testEXCEL_protected_passtika_2.xlsx", u"tika", OOXML::PackageType::Spreadsheet},
        // The older way.
        {"/pptx/testPPT_protected_passtika.pptx", u"tika", OOXML::PackageType::Presentation},
        {"/xlsx/60320-protected.xlsx", u"Test001!!", OOXML::PackageType::Spreadsheet},
    };
    for (const auto& [name, password, type] : files) {
        const auto package = EntryPoint()->GetFactory().CreateOOXMLPackage();
        package->Open(EntryPoint()->GetFactory().OpenFileForReading(DecodePath(SHARED_CORPUS + name)));
        EXPECT_FALSE(package->Decrypt(u"tikA"));
        EXPECT_TRUE(package->Decrypt(password));
        EXPECT_EQ(package->GetPackageType(), type) << name;
    }
}

TEST(ProtectedOfficeFile, PathsLeadToEntries)
{
    CCompoundFile file(Tools::MakeStream(MakeCompoundFile("small", std::string(5000, 'x'))));
    EXPECT_EQ(Tools::ReadAll(*file.OpenStream(*file.FindEntry(u"/encryptionINFO"))), "small");
    EXPECT_EQ(file.OpenStream(*file.FindEntry(u"Root Entry\\EncryptedPackage\\"))->GetSize(), 5000u);
    EXPECT_EQ(file.FindEntry(u"\\"), 0u);
    for (const std::u16string_view path : {u"\\Other", u"\\EncryptionInfo\\x", u"EncryptionInfo"})
        EXPECT_FALSE(file.FindEntry(path));
    EXPECT_THROW(file.FindEntry(u"\\\\EncryptionInfo"), CException);
    EXPECT_THROW(file.OpenStream(9), CException);
}

TEST(ProtectedOfficeFile, DamageEndsWithAnError)
{
    const std::string good = Protect(std::string(9000, 'x'));
    std::mt19937 random(7);
    int failures = 0;
    for (int turn = 0; turn < 3000; ++turn) {
        std::string bad = good;
        // Header, tables and directory.
        const std::size_t place = random() % 2048;
        const std::string number = ToBytes(random() % 3 ? random() % 40 : random(), 1 + random() % 4);
        bad.replace(place, number.size(), number);
        try {
            const auto file = MakeRef<COOXMLProtectedFile>(Tools::MakeStream(bad));
            file->Decrypt(u"ab");
        } catch (const CException& error) {
            EXPECT_EQ(error.GetCode(), Error::InvalidFormat);
            ++failures;
        }
    }
    EXPECT_GT(failures, 100);
}
