#include "AiffSound.h"

#include "Boxes.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <iterator>
#include <optional>

namespace QV::Films {

namespace {

static_assert(std::endian::native == std::endian::little, "WAV files have the lowest byte first");

struct SWaveHeader {
    char riff[4] = {'R', 'I', 'F', 'F'};
    /// 0 when it isn't known yet, as for the data.
    std::uint32_t file_size = 0;
    char wave_fmt[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    std::uint32_t format_size = 40;
    /// The format that tells which loudspeakers the channels are for.
    std::uint16_t extensible = 0xFFFE;
    std::uint16_t channels = 0;
    std::uint32_t rate = 0;
    std::uint32_t bytes_per_second = 0;
    std::uint16_t frame_size = 0;
    std::uint16_t bits = 0;
    std::uint16_t extension_size = 22;
    std::uint16_t used_bits = 0;
    std::uint32_t loudspeakers = 0;
    /// 1 for whole numbers, 3 for fractions.
    std::uint32_t kind = 0;
    std::uint8_t kind_end[12] = {0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
    char data[4] = {'d', 'a', 't', 'a'};
    std::uint32_t data_size = 0;
};
static_assert(sizeof(SWaveHeader) == 68);

/// From the content of "COMM". Files of the older kind end before that.
std::string_view GetPacking(std::string_view format)
{
    return format.size() < 22 ? "NONE" : format.substr(18, 4);
}

/// Nothing for packed sounds, and for what GStreamer can't play.
std::optional<SWaveHeader> MakeHeader(std::string_view format)
{
    // By the number of channels, as GStreamer has them for AIFF. It knows none for more.
    constexpr std::uint32_t loudspeakers[] = {0, 0, 3, 7, 0x33, 0x37, 0xCF, 0x13F, 0x63F};
    const std::string_view packing = GetPacking(format);
    const std::uint64_t channels = GetNumber(format, 0, 2);
    const bool has_fractions = packing == "fl32" || packing == "FL32" || packing == "fl64";
    std::uint64_t sample_size = (GetNumber(format, 6, 2) + 7) / 8;
    if (has_fractions)
        sample_size = packing == "fl64" ? 8 : 4;
    else if ((packing != "NONE" && packing != "sowt") || sample_size > 4)
        return std::nullopt;
    // The rate has ten bytes: an exponent, then the digits from the highest one on.
    constexpr std::uint64_t exponent_of_last_digit = 0x403E;
    const std::uint64_t behind_point = exponent_of_last_digit - GetNumber(format, 8, 2);
    const std::uint64_t rate = behind_point < 64 ? GetNumber(format, 10, 8) >> behind_point : 0;
    const std::uint64_t frame_size = channels * sample_size;
    if (frame_size == 0 || rate == 0 || rate > 0xFFFFFFFF / frame_size) return std::nullopt;
    // WAV files with more of them end the program as soon as they play.
    constexpr std::uint64_t most_channels = 63;
    if (channels > most_channels) return std::nullopt;
    SWaveHeader header;
    header.channels = std::uint16_t(channels);
    header.rate = std::uint32_t(rate);
    header.bytes_per_second = std::uint32_t(rate * frame_size);
    header.frame_size = std::uint16_t(frame_size);
    header.bits = header.used_bits = std::uint16_t(sample_size * 8);
    header.loudspeakers = channels < std::size(loudspeakers) ? loudspeakers[channels] : 0;
    header.kind = has_fractions ? 3 : 1;
    return header;
}

} // namespace

bool IsAiff(IByteSource& clip)
{
    char start[12]{};
    try {
        if (clip.ReadAt(0, start, sizeof start) != sizeof start) return false;
    } catch (...) {
        return false;
    }
    return std::memcmp(start, "FORM", 4) == 0 && std::memcmp(start + 8, "AIF", 3) == 0;
}

std::unique_ptr<CAiffSound> CAiffSound::Create(IByteSource& clip)
{
    try {
        std::unique_ptr<CAiffSound> sound(new CAiffSound(clip));
        if (IsAiff(clip) && sound->FindSamples()) return sound;
    } catch (...) {
        // GStreamer tells what is wrong with it.
    }
    return nullptr;
}

bool CAiffSound::FindSamples()
{
    std::optional<SWaveHeader> header;
    constexpr std::uint64_t first = 12, name_and_size = 8;
    std::uint64_t place = first;
    for (int count = 0; count < MostBoxes && place < clip_.GetSize(); ++count) {
        char bytes[name_and_size + 22]{};
        const std::string_view chunk(bytes, clip_.ReadAt(place, bytes, sizeof bytes));
        const std::uint64_t size = GetNumber(chunk, 4, 4);
        place += name_and_size;
        if (chunk.starts_with("COMM")) {
            const std::string_view format = chunk.substr(name_and_size, size);
            header = MakeHeader(format);
            if (!header) return false;
            sample_size_ = header->bits / 8;
            is_turned_ = GetPacking(format) != "sowt";
        }
        if (chunk.starts_with("SSND")) {
            // Where the first sample lies, and the size of blocks.
            start_ = place + 8 + GetNumber(chunk, name_and_size, 4);
            if (!header || start_ >= clip_.GetSize()) return false;
            // Programs that write into a pipe leave the size open as 0: that is more than there is, then.
            const auto said = std::uint32_t(place + size - start_);
            size_ = std::min<std::uint64_t>(said, clip_.GetSize() - start_);
            // GStreamer takes more than that for a mistake. Without a size it reads to the end.
            constexpr std::uint64_t largest = 0x7FFFFFFF;
            header->data_size = size_ <= largest ? std::uint32_t(size_) : 0;
            header_.assign(reinterpret_cast<const char*>(&*header), sizeof *header);
            return size_ != 0;
        }
        place += size + size % 2;
    }
    return false;
}

std::size_t CAiffSound::ReadAt(std::uint64_t position, void* buffer, std::size_t count)
{
    auto* bytes = static_cast<char*>(buffer);
    const std::size_t done = position < header_.size() ? header_.copy(bytes, count, position) : 0;
    return done == count ? done : done + ReadSamples(position + done - header_.size(), bytes + done, count - done);
}

std::size_t CAiffSound::ReadSamples(std::uint64_t position, char* buffer, std::size_t count)
{
    count = std::min<std::uint64_t>(count, size_ - std::min(size_, position));
    // They can only be turned as a whole.
    const std::size_t lead = position % sample_size_;
    std::string samples((lead + count + sample_size_ - 1) / sample_size_ * sample_size_, '\0');
    const std::size_t read = clip_.ReadAt(start_ + position - lead, samples.data(), samples.size());
    for (auto sample = samples.begin(); is_turned_ && sample != samples.end(); sample += sample_size_)
        std::reverse(sample, sample + sample_size_);
    // WAV files count small ones from 0 on.
    if (sample_size_ == 1)
        for (char& sample : samples) sample ^= char(0x80);
    count = std::min(count, read - std::min(read, lead));
    samples.copy(buffer, count, lead);
    return count;
}

} // namespace QV::Films
