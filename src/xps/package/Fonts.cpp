#include "xps/package/Fonts.h"

#include "base/Unicode.h"
#include "fonts/programs/FontFile.h"
#include "platform/streams/MemoryStream.h"
#include "xps/Values.h"
#include "xps/package/Vocabulary.h"

#include <array>

namespace QV::XPS {

namespace {

constexpr std::size_t KeySize = 16, HiddenSize = 2 * KeySize;

/// The name of an obfuscated font is a GUID, and the key to its first bytes.
std::array<std::uint8_t, KeySize> ReadKey(std::string_view name)
{
    name.remove_prefix(std::min(name.find_last_of("/\\") + 1, name.size()));
    name = name.substr(0, name.rfind('.'));
    std::array<std::uint8_t, KeySize> key;
    if (ParseHexBytes(FromUtf8(name), key) < KeySize) ThrowError(Error::InvalidFormat);
    return key;
}

StreamPtr Unhide(const OPC::Part& part)
{
    const std::array<std::uint8_t, KeySize> key = ReadKey(part.GetName());
    const StreamPtr hidden = part.ReadData();
    if (!hidden || hidden->GetSize() <= HiddenSize) ThrowError(Error::InvalidFormat);
    const StreamPtr plain = CMemoryStream::Create();
    std::array<std::uint8_t, HiddenSize> start;
    hidden->Read(start.data(), HiddenSize);
    for (std::size_t index = 0; index < HiddenSize; ++index) start[index] ^= key[KeySize - 1 - index % KeySize];
    plain->Write(start.data(), HiddenSize);
    CopyStreamRange(*hidden, *plain, hidden->GetSize() - HiddenSize);
    plain->Rewind();
    return plain;
}

} // namespace

StreamPtr CXPSFont::GetFontStream()
{
    if (!stream_) stream_ = part_->GetContentType() == ContentType::ObfuscatedFont ? Unhide(*part_) : part_->ReadData();
    return stream_;
}

const ISmartPtr<IFontFile>& CXPSFont::GetProgram()
{
    if (!program_) program_ = CFontFile::Create(GetFontStream(), {face_, {}});
    if (!program_) ThrowError(Error::InvalidFormat);
    return program_;
}

} // namespace QV::XPS
