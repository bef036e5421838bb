#include "codecs/cryptography/Ciphers.h"

#include "codecs/cryptography/Hashes.h"

using namespace QV;
using namespace QV::Encoders;

namespace {

std::string FromHex(std::string_view text)
{
    std::string bytes;
    for (std::size_t i = 0; i + 1 < text.size(); i += 2)
        bytes += char(std::stoi(std::string(text.substr(i, 2)), nullptr, 16));
    return bytes;
}

// The length of one period is prime, so that no block equals another.
std::string MakeText(std::size_t length)
{
    std::string text(length, '\0');
    for (std::size_t i = 0; i < length; ++i) text[i] = char(i % 251);
    return text;
}

std::string ReadAll(IStream& stream)
{
    std::string data(stream.GetSize(), '\0');
    stream.Rewind();
    data.resize(stream.Read(data.data(), std::uint32_t(data.size())));
    return data;
}

std::string ThroughStream(ICrypter& cipher, const std::string& data, std::string_view key)
{
    const auto input = CreateMemoryStream(data.data(), data.size());
    const auto output = CreateMemoryStream("left over from before", 21);
    cipher.ProcessStream(*input, *output, key);
    return ReadAll(*output);
}

} // namespace

TEST(Hashes, PublishedDigestsAndReuse)
{
    struct {
        unsigned variant;
        const char* digest;
    } const cases[] = {
        {1, "a9993e364706816aba3e25717850c26c9cd0d89d"},
        {224, "23097d223405d8228642a477bda255b32aadbce4bda0b3f7e36c9da7"},
        {256, "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
        {384, "cb00753f45a35e8bb5a03d699ac65007272c32ab0eded1631a8b605a43ff5bed8086072ba1e7cc2358baeca134c825a7"},
        {512, "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a"
              "2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f"},
    };
    for (const auto& test : cases) {
        CEncoderSHA hasher(test.variant);
        hasher.UpdateString("a");
        hasher.UpdateString("bc");
        EXPECT_EQ(hasher.Final(), FromHex(test.digest));
        EXPECT_EQ(hasher.Final(), Digest<CEncoderSHA>("", test.variant));
    }
    EXPECT_EQ(Digest<CEncoderMD5>("abc"), FromHex("900150983cd24fb0d6963f7d28e17f72"));
    EXPECT_THROW(CEncoderSHA(2), CException);
}

TEST(Ciphers, PublishedVectors)
{
    // SP 800-38A, F.2.1 and F.1.5; RC4 with the key "Key".
    std::string data = FromHex("6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51");
    const std::string plain = data;
    CEncoderAES cbc(CipherDirection::Encipher, CipherMode::CBC);
    cbc.ProcessStringWithIV(data, FromHex("2b7e151628aed2a6abf7158809cf4f3c"),
                            FromHex("000102030405060708090a0b0c0d0e0f"));
    EXPECT_EQ(data, FromHex("7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2"));
    data = plain.substr(0, 16);
    const std::string key = FromHex("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4");
    CEncoderAES(CipherDirection::Encipher, CipherMode::ECB).ProcessBuffer(data, key);
    EXPECT_EQ(data, FromHex("f3eed1bdb5d2a03c064b5a7e3db181f8"));
    data = "Plaintext";
    CEncoderRC4().ProcessString(data, "Key");
    EXPECT_EQ(data, FromHex("bbf316e8d940af0ad3"));
}

TEST(Ciphers, PiecesContinueOneChain)
{
    const std::string key(16, 'k'), text = MakeText(32);
    std::string whole = text, first = text.substr(0, 16), second = text.substr(16);
    CEncoderAES(CipherDirection::Encipher, CipherMode::CBC).ProcessBuffer(whole, key);
    CEncoderAES cipher(CipherDirection::Encipher, CipherMode::CBC);
    cipher.ProcessBuffer(first, key);
    cipher.ProcessBuffer(second, key);
    EXPECT_EQ(first + second, whole);
}

TEST(Ciphers, StoredFormComesBack)
{
    for (const std::size_t key_length : {16, 24, 32}) {
        const std::string key(key_length, 'k');
        for (const std::size_t length : {1, 15, 16, 17, 65535, 65536, 65537, 131072, 200000}) {
            const std::string text = MakeText(length);
            std::string stored = text;
            CEncoderAES cipher(CipherDirection::Encipher, CipherMode::CBC);
            CEncoderAES decipher(CipherDirection::Decipher, CipherMode::CBC);
            cipher.ProcessString(stored, key);
            EXPECT_EQ(stored.size(), length / 16 * 16 + 32);
            EXPECT_EQ(ThroughStream(decipher, stored, key), text);
            std::string back = ThroughStream(cipher, text, key);
            EXPECT_NE(back, stored) << "the same vector twice";
            decipher.ProcessString(back, key);
            EXPECT_EQ(back, text);
        }
    }
    const std::string text = MakeText(70000);
    CEncoderRC4 rc4;
    EXPECT_EQ(ThroughStream(rc4, ThroughStream(rc4, text, "key"), "key"), text);
}

TEST(Ciphers, DamagedDataGiveWhatIsWhole)
{
    const std::string key(16, 'k');
    CEncoderAES cipher(CipherDirection::Encipher, CipherMode::CBC);
    CEncoderAES decipher(CipherDirection::Decipher, CipherMode::CBC);
    const auto both_ways = [&](const std::string& stored) {
        std::string text = stored;
        decipher.ProcessString(text, key);
        EXPECT_EQ(ThroughStream(decipher, stored, key), text);
        return text;
    };
    // A vector and a whole block of padding: other programs store empty streams this way.
    std::string stored(32, '\0'), padding(16, '\x10');
    cipher.ProcessStringWithIV(padding, key, std::string(16, '\0'));
    stored.replace(16, 16, padding);
    EXPECT_EQ(both_ways(stored), "");
    EXPECT_EQ(both_ways(stored.substr(0, 31)), "");
    // The last byte is no padding, then the last block is cut.
    std::string text = MakeText(48);
    cipher.ProcessStringWithIV(text, key, std::string(16, '\0'));
    EXPECT_EQ(both_ways(std::string(16, '\0') + text), MakeText(48));
    EXPECT_EQ(both_ways(std::string(16, '\0') + text.substr(0, 40)), MakeText(32));
    EXPECT_THROW(decipher.ProcessString(text, "short"), CException);
}
