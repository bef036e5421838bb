// The two ways in which office documents are protected by a password.
#pragma once

#include "ooxml/package/Secret.h"
#include "platform/streams/Stream.h"

#include <memory>
#include <optional>

namespace QV::CFB {

/// How the data of one document are enciphered.
class IEncryptionInfo {
public:
    virtual ~IEncryptionInfo() = default;

    /// The key to the data; nothing for a wrong password, which is given in UTF-16 with the low bytes first.
    virtual std::optional<CSecret> FindKey(const CSecret& password) const = 0;
    /// In place. Segments have 4,096 bytes, the last one fewer.
    virtual void DecryptSegment(std::string& segment, const CSecret& key, std::uint32_t number) const = 0;
};

/// From the stream that describes it; null for what isn't supported.
std::unique_ptr<IEncryptionInfo> ReadEncryptionInfo(IStream& stream);

// Each from what stands behind the version.

std::unique_ptr<IEncryptionInfo> ReadStandardEncryption(std::string_view data);
std::unique_ptr<IEncryptionInfo> ReadAgileEncryption(std::string_view data);

} // namespace QV::CFB
