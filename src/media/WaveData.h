// Sounds as .wav files hold them.
#pragma once

#include "platform/streams/Stream.h"

#include <optional>

namespace QV::Media {

enum class WaveFormat : std::uint16_t { Linear = 1, ADPCM = 2, Float = 3, ALaw = 6, MuLaw = 7 };

/// The lowest byte of a sample comes first. Linear samples of one byte are unsigned, longer ones signed.
struct SWaveData {
    WaveFormat format = WaveFormat::Linear;
    std::uint16_t channels = 1;
    /// Of one channel in a second.
    std::uint32_t sample_rate = 0;
    std::uint16_t bits_per_sample = 8;
    StreamPtr samples;
};

/// Compressed samples and those with a point come out as linear ones of 16 and 32 bits. Nothing for what is no such
/// file, and for formats that can't be read. The samples may be a window on the source.
std::optional<SWaveData> ReadWaveFile(const StreamPtr& source);
/// From the target's position on. Code 0x4007 for more than such a file can hold.
void WriteWaveFile(const SWaveData& sound, IStream& target);

} // namespace QV::Media
