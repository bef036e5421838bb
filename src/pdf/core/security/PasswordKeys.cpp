#include "pdf/core/security/PasswordKeys.h"

#include "base/Unicode.h"
#include "codecs/cryptography/Ciphers.h"
#include "codecs/cryptography/Hashes.h"
#include "pdf/core/text/TextString.h"
#include "system/Random.h"

#include <algorithm>

namespace QV::PDF {

using namespace Encoders;

namespace {

constexpr char PaddingBytes[] = "\x28\xBF\x4E\x5E\x4E\x75\x8A\x41\x64\x00\x4E\x56\xFF\xFA\x01\x08"
                                "\x2E\x2E\x00\xB6\xD0\x68\x3E\x80\x2F\x0C\xA9\xFE\x64\x53\x69\x7A";
constexpr std::string_view Padding(PaddingBytes, 32);
constexpr char ZeroVector[16] = {};
constexpr std::size_t WholeDigest = 16;

std::string PadPassword(std::string_view password)
{
    std::string padded(password.substr(0, 32));
    padded += Padding.substr(0, 32 - padded.size());
    return padded;
}

std::string GetLittleEndian(std::uint32_t value)
{
    return {char(value), char(value >> 8), char(value >> 16), char(value >> 24)};
}

// RC4 with a run of keys, each the given one with all bytes changed by a pass number.
void ProcessPasses(std::string& data, const std::string& key, int first, int last)
{
    CEncoderRC4 cipher;
    const int step = first <= last ? 1 : -1;
    for (int pass = first; pass != last + step; pass += step) {
        std::string pass_key = key;
        for (char& byte : pass_key) byte = char(byte ^ pass);
        cipher.ProcessString(data, pass_key);
    }
}

/// When the rounds of revision 6 end. Older files of this system were written one round number off.
enum class RoundRule : int { Standard = 31, Older = 32 };

/// The hash of revisions 5 and 6 ("Algorithm 2.B").
class CHardenedHash {
public:
    CHardenedHash(std::uint32_t revision, RoundRule rule) : revision_(revision), rule_(rule) {}

    std::string Compute(std::string_view password, std::string_view salt, std::string_view user_data)
    {
        sha256_.UpdateString(password);
        sha256_.UpdateString(salt);
        sha256_.UpdateString(user_data);
        std::string key = sha256_.Final();
        if (revision_ == 6) HashRounds(key, password, user_data);
        return key.substr(0, 32);
    }

private:
    void HashRounds(std::string& key, std::string_view password, std::string_view user_data)
    {
        std::string block;
        for (int round = 0;; ++round) {
            block.clear();
            for (int i = 0; i < 64; ++i) block.append(password).append(key).append(user_data);
            cipher_.ProcessStringWithIV(block, std::string_view(key).substr(0, 16),
                                        std::string_view(key).substr(16, 16));
            unsigned sum = 0;
            for (int i = 0; i < 16; ++i) sum += std::uint8_t(block[i]);
            IHasher& hasher = sum % 3 == 0 ? sha256_ : sum % 3 == 1 ? sha384_ : sha512_;
            hasher.UpdateString(block);
            key = hasher.Final();
            if (round >= 63 && std::uint8_t(block.back()) <= round - int(rule_)) return;
        }
    }

    std::uint32_t revision_;
    RoundRule rule_;
    CEncoderSHA sha256_{256}, sha384_{384}, sha512_{512};
    CEncoderAES cipher_{CipherDirection::Encipher, CipherMode::CBC};
};

// An entry of revisions 5 and 6: 32 bytes hash, 8 bytes salt of the hash, 8 bytes salt of the key. Many files fill it
// up to 127 bytes.
constexpr std::size_t EntrySize = 48;

std::string FindStoredKey(std::uint32_t revision, std::string_view password, std::string_view entry,
                          std::string_view key_entry, std::string_view user_data)
{
    if (entry.size() < EntrySize || key_entry.size() != 32) ThrowError(Error::DocSecurity);
    for (const RoundRule rule : {RoundRule::Standard, RoundRule::Older}) {
        CHardenedHash hash(revision, rule);
        if (hash.Compute(password, entry.substr(32, 8), user_data) == entry.substr(0, 32)) {
            std::string key(key_entry);
            CEncoderAES(CipherDirection::Decipher, CipherMode::CBC)
                .ProcessStringWithIV(key, hash.Compute(password, entry.substr(40, 8), user_data),
                                     {ZeroVector, sizeof ZeroVector});
            return key;
        }
        if (revision != 6) break;
    }
    return {};
}

void StoreKey(std::uint32_t revision, std::string_view password, std::string_view file_key, std::string_view user_data,
              std::string& entry, std::string& key_entry)
{
    CHardenedHash hash(revision, RoundRule::Standard);
    const std::string salts = OS::RandomBytes(16);
    entry = hash.Compute(password, std::string_view(salts).substr(0, 8), user_data) + salts;
    key_entry = file_key;
    CEncoderAES(CipherDirection::Encipher, CipherMode::CBC)
        .ProcessStringWithIV(key_entry, hash.Compute(password, std::string_view(salts).substr(8), user_data),
                             {ZeroVector, sizeof ZeroVector});
}

constexpr std::size_t OldPasswordLength = 32;

std::optional<std::string> EncodeWindows1252(std::u16string_view password)
{
    std::string bytes;
    for (std::size_t index = 0; index < password.size();) {
        const std::optional<unsigned char> byte = ToWindows1252(NextCodePoint(password, index));
        if (!byte) return std::nullopt;
        bytes += char(*byte);
    }
    return bytes.substr(0, OldPasswordLength);
}

} // namespace

std::string CPasswordKeys::EncodePassword(std::u16string_view password, std::uint32_t revision)
{
    if (revision >= 5) return ToUtf8(password).substr(0, 127);
    const std::optional<std::string> bytes = EncodeWindows1252(password);
    if (!bytes) ThrowError(Error::InvalidParam);
    return *bytes;
}

std::vector<std::string> CPasswordKeys::GetPasswordBytes(std::u16string_view password, std::uint32_t revision)
{
    if (revision >= 5) return {EncodePassword(password, revision)};
    std::vector<std::string> all;
    const auto add = [&](const std::string& bytes) {
        if (std::ranges::find(all, bytes) == all.end()) all.push_back(bytes);
    };
    if (const std::optional<std::string> bytes = EncodeWindows1252(password)) add(*bytes);
    if (std::string bytes; EncodeSingleByte(password, bytes)) add(bytes.substr(0, OldPasswordLength));
    add(ToUtf8(password).substr(0, OldPasswordLength));
    return all;
}

// "Algorithm 2", revisions 2 to 4.
std::string CPasswordKeys::ComputeFileKey(std::string_view password) const
{
    CEncoderMD5 hasher;
    hasher.UpdateString(PadPassword(password));
    hasher.UpdateString(O);
    hasher.UpdateString(GetLittleEndian(permissions));
    hasher.UpdateString(identifier);
    if (revision >= 4 && !encrypts_metadata) hasher.UpdateString("\xFF\xFF\xFF\xFF");
    std::string key = hasher.Final().substr(0, key_length);
    for (int i = 0; revision >= 3 && i < 50; ++i) {
        hasher.UpdateString(key);
        key = hasher.Final().substr(0, key_length);
    }
    return key;
}

// "Algorithm 3", steps a to d. It passes on whole digests, but all programs cut them to the key's length.
std::string CPasswordKeys::ComputeOwnerKey(std::string_view password, std::size_t round_size) const
{
    CEncoderMD5 hasher;
    hasher.UpdateString(PadPassword(password));
    std::string key = hasher.Final();
    for (int i = 0; revision >= 3 && i < 50; ++i) {
        hasher.UpdateString(std::string_view(key).substr(0, round_size));
        key = hasher.Final();
    }
    return key.substr(0, key_length);
}

// "Algorithm 4" for revision 2, "Algorithm 5" for 3 and 4, whose last 16 bytes are arbitrary.
std::string CPasswordKeys::ComputeUserEntry(std::string_view file_key) const
{
    if (revision == 2) {
        std::string entry(Padding);
        CEncoderRC4().ProcessString(entry, file_key);
        return entry;
    }
    std::string entry = Digest<CEncoderMD5>(std::string(Padding) + identifier);
    ProcessPasses(entry, std::string(file_key), 0, 19);
    return entry.append(Padding.substr(0, 16));
}

std::string CPasswordKeys::FindKeyByUserPassword(std::string_view password) const
{
    if (revision >= 5) return FindStoredKey(revision, password, U, UE, {});
    const std::string key = ComputeFileKey(password), entry = ComputeUserEntry(key);
    const bool right =
        revision == 2 ? entry == U : U.size() >= 16 && std::equal(U.begin(), U.begin() + 16, entry.begin());
    return right ? key : std::string();
}

std::string CPasswordKeys::FindKeyByOwnerPassword(std::string_view password) const
{
    if (revision >= 5) {
        if (U.size() < EntrySize) ThrowError(Error::DocSecurity);
        return FindStoredKey(revision, password, O, OE, std::string_view(U).substr(0, EntrySize));
    }
    // Older files of this system were made with whole digests.
    for (const std::size_t round_size : {std::size_t(key_length), WholeDigest}) {
        std::string user_password = O;
        ProcessPasses(user_password, ComputeOwnerKey(password, round_size), revision == 2 ? 0 : 19, 0);
        if (std::string key = FindKeyByUserPassword(user_password); !key.empty()) return key;
        if (revision == 2 || key_length == WholeDigest) break;
    }
    return {};
}

std::string CPasswordKeys::SetPasswords(std::string_view user, std::string_view owner)
{
    if (owner.empty()) owner = user;
    if (revision >= 5) {
        const std::string key = OS::RandomBytes(32);
        StoreKey(revision, user, key, {}, U, UE);
        StoreKey(revision, owner, key, U, O, OE);
        return key;
    }
    O = PadPassword(user);
    ProcessPasses(O, ComputeOwnerKey(owner, key_length), 0, revision == 2 ? 0 : 19);
    const std::string key = ComputeFileKey(user);
    U = ComputeUserEntry(key);
    return key;
}

std::string CPasswordKeys::MakePerms(std::string_view file_key) const
{
    std::string perms = GetLittleEndian(permissions) + "\xFF\xFF\xFF\xFF" + (encrypts_metadata ? "T" : "F") + "adb";
    perms += OS::RandomBytes(4);
    CEncoderAES(CipherDirection::Encipher, CipherMode::ECB).ProcessBuffer(perms, file_key);
    return perms;
}

} // namespace QV::PDF
