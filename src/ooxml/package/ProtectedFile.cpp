/*
 * Opens an encrypted Office document and turns it back into a plain package. The constructor reads
 * how the file is enciphered, and the version at the start of that stream picks the reader. Both
 * VerifyPassword and Decrypt derive the key from the password anew through FindKey, as no key is
 * kept between calls.
 */
#include "ooxml/package/ProtectedFile.h"

#include "codecs/packages/ZipArchive.h"

#include <algorithm>

namespace QV::CFB {

// The stream starts with two 16-bit little-endian numbers: 04 00 02 00 is version 4.2 and goes to
// the standard reader, 04 00 04 00 to the agile one. Both get the data without these four bytes.
// Null means too short or not supported.
std::unique_ptr<IEncryptionInfo> ReadEncryptionInfo(IStream& stream)
{
    const std::string data = ReadWholeStream(stream);
    if (data.size() < 4) return nullptr;
    // Each char is made unsigned first, or a byte from 0x80 up could be widened as a negative
    // number and spoil the other byte.
    const auto get_number = [&](std::size_t offset) {
        return std::uint8_t(data[offset]) | std::uint32_t(std::uint8_t(data[offset + 1])) << 8;
    };
    const std::uint32_t major = get_number(0), minor = get_number(2);
    const std::string_view rest = std::string_view(data).substr(4);
    if (minor == 2 && major >= 2 && major <= 4) return ReadStandardEncryption(rest);
    if (minor == 4 && major == 4) return ReadAgileEncryption(rest);
    return nullptr;
}

static StreamPtr OpenNeededStream(CCompoundFile& file, std::u16string_view path)
{
    const auto entry = file.FindEntry(path);
    const StreamPtr stream = entry ? file.OpenStream(*entry) : nullptr;
    if (!stream) ThrowError(Error::InvalidFormat);
    return stream;
}

COOXMLProtectedFile::COOXMLProtectedFile(const StreamPtr& file) : file_(file)
{
    encryption_ = ReadEncryptionInfo(*OpenNeededStream(file_, u"\\EncryptionInfo"));
    if (!encryption_) ThrowError(Error::InvalidFormat);
}

// The password is hashed as UTF-16 in little-endian order, so 'A' becomes 41 00. The buffer has
// its full size from the start and is wiped with its CSecret.
std::optional<CSecret> COOXMLProtectedFile::FindKey(std::u16string_view password) const
{
    CSecret bytes(std::string(password.size() * 2, '\0'));
    for (std::size_t index = 0; index < password.size(); ++index) {
        bytes.GetBytes()[index * 2] = char(password[index]);
        bytes.GetBytes()[index * 2 + 1] = char(password[index] >> 8);
    }
    return encryption_->FindKey(bytes);
}

bool COOXMLProtectedFile::VerifyPassword(std::u16string_view password, PasswordKind)
{
    return FindKey(password).has_value();
}

StreamPtr COOXMLProtectedFile::Decrypt(std::u16string_view password)
{
    constexpr std::uint32_t segment_size = 4096, cipher_block = 16;
    const std::optional<CSecret> key = FindKey(password);
    if (!key) return nullptr;
    const StreamPtr source = OpenNeededStream(file_, u"\\EncryptedPackage");
    std::uint64_t left = 0;
    const bool has_size = source->Read(&left, sizeof left) == sizeof left;
    // The size is tested only once all eight bytes were read, so the subtraction can't fall below
    // zero.
    if (!has_size || left > source->GetSize() - sizeof left) ThrowError(Error::InvalidFormat);

    const StreamPtr target = ZIP::CreateTempStream();
    std::string segment;
    for (std::uint32_t number = 0; left > 0; ++number) {
        segment.resize(segment_size);
        segment.resize(source->Read(segment.data(), segment_size));
        // The cipher takes whole blocks of 16 bytes, so a short last segment is filled up with
        // zeros: 100 bytes become 112.
        segment.resize((segment.size() + cipher_block - 1) / cipher_block * cipher_block);
        encryption_->DecryptSegment(segment, *key, number);
        // Cuts off what only fills the last block. For a package of 5000 bytes the first turn
        // writes 4096 and the second 904, even if 912 were deciphered.
        const auto length = std::uint32_t(std::min<std::uint64_t>(segment.size(), left));
        target->Write(segment.data(), length);
        left -= length;
    }
    target->Rewind();
    return target;
}

} // namespace QV::CFB
