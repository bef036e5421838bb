#include "codecs/cryptography/Ciphers.h"
#include "codecs/cryptography/Hashes.h"
#include "ooxml/Markup.h"
#include "ooxml/package/EncryptionInfo.h"

#include <algorithm>

namespace QV::CFB {

using namespace Encoders;

namespace {

constexpr std::u16string_view EncryptionNamespace = u"http://schemas.microsoft.com/office/2006/encryption";
constexpr std::u16string_view PasswordNamespace = u"http://schemas.microsoft.com/office/2006/keyEncryptor/password";

// What the key to each of three values is made with.
constexpr std::string_view VerifierInputKey = "\xFE\xA7\xD2\x76\x3B\x4B\x9E\x79";
constexpr std::string_view VerifierValueKey = "\xD7\xAA\x0F\x6D\x30\x61\x34\x4E";
constexpr std::string_view KeyValueKey = "\x14\x6E\x0B\xE7\xAB\xAC\xD0\xD6";

constexpr char Filling = 0x36;

/// Null for one that isn't known.
std::unique_ptr<IHasher> CreateHasherByName(std::u16string_view name)
{
    // Programs of 2010 write it without a hyphen.
    if (name == u"SHA-1" || name == u"SHA1") return std::make_unique<CEncoderSHA>(1);
    if (name == u"SHA256") return std::make_unique<CEncoderSHA>(256);
    if (name == u"SHA384") return std::make_unique<CEncoderSHA>(384);
    if (name == u"SHA512") return std::make_unique<CEncoderSHA>(512);
    if (name == u"MD5") return std::make_unique<CEncoderMD5>();
    return nullptr;
}

/// What the descriptor says of the data, and again of the key to them.
struct SKeyData {
    /// False for what isn't supported.
    bool Read(const XML::Node& element, std::u16string_view uri)
    {
        const auto get_number = [&](std::u16string_view name) {
            return XML::GetAttributeIntNS(&element, name, uri).value_or(0);
        };
        const auto get_text = [&](std::u16string_view name) {
            const XML::Attribute* attribute = XML::FindAttribute(&element, name, uri);
            return attribute ? attribute->GetValue() : std::u16string_view();
        };
        const std::int32_t salt_size = get_number(u"saltSize"), key_bits = get_number(u"keyBits"),
                           hash_size = get_number(u"hashSize");
        block_size = std::size_t(std::max(get_number(u"blockSize"), 0));
        key_size = std::size_t(std::max(key_bits, 0)) / 8;
        salt = XML::GetAttributeBinaryNS(&element, u"saltValue", uri).value_or("");
        hasher = CreateHasherByName(get_text(u"hashAlgorithm"));
        if (!hasher || salt.empty() || salt_size != std::int32_t(salt.size()) || salt_size > 65536) return false;
        if (hash_size < 1 || hash_size > 65536 || key_bits < 8 || key_bits % 8) return false;

        if (get_text(u"cipherAlgorithm") == u"AES") {
            cipher = std::make_unique<CEncoderAES>(CipherDirection::Decipher, CipherMode::CBC);
            return get_text(u"cipherChaining") == u"ChainingModeCBC" && block_size == 16 &&
                   (key_size == 16 || key_size == 24 || key_size == 32);
        }
        cipher = std::make_unique<CEncoderRC4>();
        constexpr std::size_t longest_key = 256;
        return get_text(u"cipherAlgorithm") == u"RC4" && key_size <= longest_key && block_size >= 2 &&
               block_size <= 4096 && block_size % 2 == 0;
    }

    /// In place.
    void Decipher(std::string& data, const CSecret& key, std::string vector) const
    {
        vector.resize(block_size, Filling);
        cipher->SetIV(vector);
        cipher->ProcessBuffer(data, key.GetBytes());
    }

    std::size_t block_size = 0, key_size = 0;
    std::string salt;
    std::unique_ptr<ICrypter> cipher;
    std::unique_ptr<IHasher> hasher;
};

struct SPasswordEncryptor : SKeyData {
    bool Read(const XML::Node& element)
    {
        constexpr std::int32_t most_turns = 10000000;
        const auto get_bytes = [&](std::u16string_view name, std::string& bytes) {
            const auto value = XML::GetAttributeBinaryNS(&element, name, PasswordNamespace);
            bytes = value.value_or("");
            return value.has_value();
        };
        const auto count = XML::GetAttributeIntNS(&element, u"spinCount", PasswordNamespace);
        if (!SKeyData::Read(element, PasswordNamespace) || !count || *count < 0 || *count > most_turns) return false;
        turns = std::uint32_t(*count);
        return get_bytes(u"encryptedVerifierHashInput", verifier_input) &&
               get_bytes(u"encryptedVerifierHashValue", verifier_value) && get_bytes(u"encryptedKeyValue", key_value);
    }

    std::uint32_t turns = 0;
    std::string verifier_input, verifier_value, key_value;
};

class CAgileEncryptionInfo final : public IEncryptionInfo {
public:
    /// False for what isn't supported.
    bool Read(const XML::Node* root)
    {
        if (!XML::NodeMatches(root, u"encryption", EncryptionNamespace)) return false;
        const XML::Node* data = OOXML::FindChild(root, u"keyData", EncryptionNamespace);
        if (!data || !data_.Read(*data, EncryptionNamespace)) return false;
        for (const XML::Node& encryptor :
             OOXML::CElements(OOXML::FindChild(root, u"keyEncryptors", EncryptionNamespace))) {
            // Others are for those who have a certificate.
            const XML::Attribute* kind = XML::FindAttribute(&encryptor, u"uri", EncryptionNamespace);
            if (!kind || kind->GetValue() != PasswordNamespace) continue;
            const XML::Node* key = OOXML::FindChild(&encryptor, u"encryptedKey", PasswordNamespace);
            if (!key) return false;
            if (password_ = {}; password_.Read(*key)) return true;
        }
        return false;
    }

    std::optional<CSecret> FindKey(const CSecret& password) const override
    {
        const CSecret hash = HashPassword(password);
        const auto decipher = [&](std::string value, std::string_view block_key) {
            password_.Decipher(value, DeriveKey(hash, block_key), password_.salt);
            return CSecret(std::move(value));
        };
        const CSecret input = decipher(password_.verifier_input, VerifierInputKey);
        const CSecret expected = decipher(password_.verifier_value, VerifierValueKey);
        password_.hasher->UpdateString(input.GetBytes());
        if (!expected.GetBytes().starts_with(password_.hasher->Final())) return std::nullopt;
        CSecret key = decipher(password_.key_value, KeyValueKey);
        if (key.GetBytes().size() > data_.key_size) key.Fit(data_.key_size, Filling);
        return key;
    }

    void DecryptSegment(std::string& segment, const CSecret& key, std::uint32_t number) const override
    {
        data_.hasher->UpdateString(data_.salt);
        data_.hasher->UpdateData(&number, sizeof number);
        data_.Decipher(segment, key, data_.hasher->Final());
    }

private:
    /// The long part, done once for each password.
    CSecret HashPassword(const CSecret& password) const
    {
        IHasher& hasher = *password_.hasher;
        hasher.UpdateString(password_.salt);
        hasher.UpdateString(password.GetBytes());
        CSecret hash(hasher.Final());
        for (std::uint32_t number = 0; number < password_.turns; ++number) {
            // Little-endian, as all machines are that this runs on.
            hasher.UpdateData(&number, sizeof number);
            hasher.UpdateString(hash.GetBytes());
            hash = CSecret(hasher.Final());
        }
        return hash;
    }

    CSecret DeriveKey(const CSecret& hash, std::string_view block_key) const
    {
        password_.hasher->UpdateString(hash.GetBytes());
        password_.hasher->UpdateString(block_key);
        CSecret key(password_.hasher->Final());
        key.Fit(password_.key_size, Filling);
        return key;
    }

    SKeyData data_;
    SPasswordEncryptor password_;
};

} // namespace

std::unique_ptr<IEncryptionInfo> ReadAgileEncryption(std::string_view data)
{
    constexpr std::string_view reserved("\x40\0\0\0", 4);
    if (!data.starts_with(reserved)) return nullptr;
    data.remove_prefix(reserved.size());
    const XML::DocumentPtr descriptor = MakeRef<XML::Document>();
    try {
        descriptor->LoadFromMemory(data.data(), data.size());
    } catch (const CException&) {
        return nullptr;
    }
    auto info = std::make_unique<CAgileEncryptionInfo>();
    return info->Read(descriptor->GetRoot()) ? std::move(info) : nullptr;
}

} // namespace QV::CFB
