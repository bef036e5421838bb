// AIFF sounds, which GStreamer gets to see as WAV files.
#pragma once

#include "system/ByteStream.h"

#include <memory>
#include <string>

namespace QV::Films {

bool IsAiff(IByteSource& clip);

/// A WAV file with the same samples. GStreamer's own reader of AIFF now and then goes round for ever when it is stopped
/// while data still come.
class CAiffSound final : public IByteSource {
public:
    /// Null for packed sounds, and for all other clips. This one must outlive the sound.
    static std::unique_ptr<CAiffSound> Create(IByteSource& clip);

    std::uint64_t GetSize() override { return header_.size() + size_; }
    std::size_t ReadAt(std::uint64_t position, void* buffer, std::size_t count) override;

private:
    explicit CAiffSound(IByteSource& clip) : clip_(clip) {}
    /// False where there are none, or none that a WAV file could have.
    bool FindSamples();
    std::size_t ReadSamples(std::uint64_t position, char* buffer, std::size_t count);

    IByteSource& clip_;
    std::string header_;
    /// Where the samples lie in the clip.
    std::uint64_t start_ = 0, size_ = 0;
    std::uint32_t sample_size_ = 0;
    /// Their highest bytes come first.
    bool is_turned_ = false;
};

} // namespace QV::Films
