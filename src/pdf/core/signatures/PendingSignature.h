// What the writer and the save driver know of a signature that waits for the next save.
#pragma once

#include "platform/streams/Stream.h"

#include <string>

namespace QV::PDF {

class IDictionary;

/// The document properties keep the list. In this order: `Prepare` before anything is written, `GetContentsSize` when
/// the signature's dictionary is written, `Sign` when the file is complete but for the signature's value.
class IPendingSignature : public IRefObject {
public:
    virtual IDictionary& GetSignatureDictionary() = 0;
    virtual void Prepare() = 0;
    /// Bytes to keep free for the value; twice as many digits.
    virtual std::uint32_t GetContentsSize() = 0;
    /// Answers the value for "Contents", which stands between the two positions (of its "<" and behind its ">"). Empty
    /// when signing failed: the save succeeds all the same, and the host reads the status.
    virtual std::string Sign(IStream& file, std::uint64_t start, std::uint64_t end) = 0;
    /// Called once at the end of the save. False puts everything back that `Prepare` and `Sign` changed, so that the
    /// next save signs again.
    virtual void EndSave(bool written) = 0;
};

} // namespace QV::PDF
