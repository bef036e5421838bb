// Sounds inside of documents, as hosts hold them.
#pragma once

#include "platform/streams/Stream.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

/// The sound of an annotation or action, which gets one when something is set.
class ISoundStream : public IRefObject {
public:
    /// Of one channel in a second; 0 when it isn't said.
    virtual std::uint32_t GetSampleRate() const = 0;
    virtual void SetSampleRate(std::uint32_t rate) = 0;
    virtual std::uint32_t GetChannels() const = 0;
    virtual void SetChannels(std::uint32_t channels) = 0;
    virtual std::uint32_t GetBitsPerSample() const = 0;
    virtual void SetBitsPerSample(std::uint32_t bits) = 0;
    /// "Raw" without a sign, "Signed", "muLaw", "ALaw", or any other name. Code 0x4007 for an empty one, here and
    /// below.
    virtual std::u16string GetEncoding() const = 0;
    virtual void SetEncoding(std::u16string_view name) = 0;
    /// Of samples that are packed once more; nothing for the usual ones.
    virtual std::optional<std::u16string> GetCompression() const = 0;
    virtual void SetCompression(std::u16string_view name) = 0;
    /// Writes the samples from the target's position on, the highest byte of each first.
    virtual void GetSamples(const StreamPtr& target) const = 0;
    /// All of the source. What was said of the old samples is forgotten: set it behind this. A failure changes nothing.
    virtual void SetSamples(const StreamPtr& source) = 0;

protected:
    ~ISoundStream() = default;
};

} // namespace QV::PDF
