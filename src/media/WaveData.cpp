/*
 * Reads RIFF wave files into a description with a stream of samples, and writes such a description
 * back as a file. `ReadWaveFile` walks over the chunks until it has both the format and the data;
 * `CFormat` interprets the format's bytes and decides whether they can be used. Linear, A-law and
 * mu-law samples stay a section of the source, while ADPCM blocks and floats are turned into
 * linear samples in memory. All numbers pass through `Get` and `Put`, which make the byte order
 * independent of the machine.
 */
#include "media/WaveData.h"

#include "base/Exception.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

namespace QV::Media {

namespace {

// Reads a little-endian number, highest byte first: the bytes 44 AC give 0xAC, then 0xAC44, which
// is 44100. Signed types come out right as well: FF FF is -1 as `int16_t`. The caller makes sure
// that the bytes are there.
template<class T>
T Get(std::string_view bytes, std::size_t position)
{
    std::uint64_t value = 0;
    for (std::size_t index = sizeof(T); index-- > 0;) value = value << 8 | std::uint8_t(bytes[position + index]);
    return T(value);
}

// The counterpart of `Get`: lowest byte first, so -2 as `int16_t` becomes FE FF.
template<class T>
void Put(std::string& bytes, T value)
{
    for (std::size_t index = 0; index < sizeof(T); ++index) bytes += char(std::uint64_t(value) >> 8 * index & 0xFF);
}

/// The "fmt " chunk.
class CFormat {
public:
    static constexpr std::size_t Size = 16;

    // Needs at least `Size` bytes, which `ReadWaveFile` checks before.
    explicit CFormat(std::string chunk) : chunk_(std::move(chunk))
    {
        constexpr std::uint16_t extensible = 0xFFFE;
        // The real format, with what all of these have in common behind it.
        constexpr std::string_view tail("\x00\x00\x00\x00\x10\x00\x80\x00\x00\xAA\x00\x38\x9B\x71", 14);
        tag_ = Get<std::uint16_t>(chunk_, 0);
        if (tag_ != extensible) return;
        // An extensible format has 22 more bytes. The last 16 hold the real tag in 2 bytes and
        // then the 14 to compare; if they differ, the tag becomes 0 for an unknown format.
        const std::string_view real = GetExtension().size() == 22 ? GetExtension().substr(6) : std::string_view();
        tag_ = !real.empty() && real.substr(2) == tail ? Get<std::uint16_t>(real, 0) : 0;
    }

    WaveFormat GetFormat() const { return WaveFormat(tag_); }
    std::uint32_t GetChannels() const { return Get<std::uint16_t>(chunk_, 2); }
    std::uint32_t GetSampleRate() const { return Get<std::uint32_t>(chunk_, 4); }
    std::uint32_t GetBlockSize() const { return Get<std::uint16_t>(chunk_, 12); }
    std::uint32_t GetBits() const { return Get<std::uint16_t>(chunk_, 14); }

    // Of compressed samples.

    std::uint32_t GetFramesPerBlock() const { return Get<std::uint16_t>(GetExtension(), 0); }
    std::uint32_t GetCoefficientCount() const { return Get<std::uint16_t>(GetExtension(), 2); }
    std::int32_t GetCoefficient(std::uint32_t pair, std::uint32_t index) const
    {
        // Each pair takes 4 bytes behind the two counts: index 1 of pair 1 stands at 4 + 4 + 2 =
        // 10.
        return Get<std::int16_t>(GetExtension(), 4 + 4 * pair + 2 * index);
    }
    /// Two frames stand in the block's header.
    std::uint32_t GetFramesOf(std::uint32_t block_size) const
    {
        // The header has 7 bytes for each channel, and every byte after it holds two codes. A mono
        // block of 256 bytes has 2 + 249 * 2 = 500 frames, a stereo block of 1024 has 2 + 1010 * 2
        // / 2 = 1012.
        const std::uint32_t header = 7 * GetChannels();
        return block_size < header ? 0 : 2 + (block_size - header) * 2 / GetChannels();
    }

    // The decoder relies on what is checked here: at least one channel, or `GetFramesOf` would
    // divide by 0; at least one coefficient pair, and all of them inside the extension (7 pairs
    // need 4 + 28 = 32 bytes); and no more frames per block than its bytes can hold, which also
    // rules out a block size of 0.
    bool IsSupported() const
    {
        if (!GetChannels() || !GetBits() || GetBits() >= 64) return false;
        switch (GetFormat()) {
        // Others would have to be taken apart bit by bit.
        case WaveFormat::Linear: return GetBits() % 8 == 0;
        case WaveFormat::ALaw:
        case WaveFormat::MuLaw: return true;
        case WaveFormat::Float: return GetBits() == 32;
        case WaveFormat::ADPCM: break;
        default: return false;
        }
        return GetExtension().size() > 4 && GetCoefficientCount() &&
               GetExtension().size() >= 4 + 4 * std::size_t(GetCoefficientCount()) && GetFramesPerBlock() &&
               GetFramesPerBlock() <= GetFramesOf(GetBlockSize());
    }

private:
    std::string_view GetExtension() const
    {
        // The extension's length stands right behind the fixed part. A length that goes past the
        // chunk is cut to what is there, so callers must look at the size before they read.
        if (chunk_.size() < Size + 2) return {};
        return std::string_view(chunk_).substr(Size + 2, Get<std::uint16_t>(chunk_, Size));
    }

    std::string chunk_;
    std::uint16_t tag_ = 0;
};

/// One block of compressed samples.
class CBlockDecoder {
public:
    explicit CBlockDecoder(const CFormat& format) : format_(format), channels_(format.GetChannels()) {}

    // Expects at least the header, 7 bytes for each channel. The header lists each value for all
    // channels before the next one: the pair numbers, the steps, the last samples and those before
    // them. It sets a channel's whole state, so blocks don't depend on each other.
    void Decode(std::string_view block, std::string& samples)
    {
        const std::size_t count = channels_.size();
        for (std::size_t index = 0; index < count; ++index) {
            SChannel& channel = channels_[index];
            std::uint32_t pair = std::uint8_t(block[index]);
            // Pair 0 exists in any supported format, so a number out of range can't read past the
            // coefficients.
            if (pair >= format_.GetCoefficientCount()) pair = 0;
            channel.first = format_.GetCoefficient(pair, 0), channel.second = format_.GetCoefficient(pair, 1);
            channel.step = Get<std::int16_t>(block, count + 2 * index);
            channel.last = Get<std::int16_t>(block, 3 * count + 2 * index);
            channel.before = Get<std::int16_t>(block, 5 * count + 2 * index);
        }
        // The older sample comes first in time, though it stands last in the header.
        for (const SChannel& channel : channels_) Put(samples, std::int16_t(channel.before));
        for (const SChannel& channel : channels_) Put(samples, std::int16_t(channel.last));
        // A full block may have bytes left over after its frames; a short one at the end has fewer
        // frames.
        const std::uint32_t frames =
            std::min(format_.GetFramesOf(std::uint32_t(block.size())), format_.GetFramesPerBlock());
        const std::size_t codes = frames < 2 ? 0 : (frames - 2) * count;
        for (std::size_t index = 0; index < codes; ++index) {
            // The upper half comes first, and the channels take turns. In stereo, code 3 is the
            // lower half of byte 14 + 1 and belongs to channel 1.
            const std::uint8_t both = std::uint8_t(block[7 * count + index / 2]);
            Put(samples, channels_[index % count].Decode(index % 2 ? both & 15 : both >> 4));
        }
    }

private:
    struct SChannel {
        std::int64_t first, second, step, last, before;

        // Predicts from the two samples before, with coefficients in 256ths, and corrects that by
        // the code as a signed number from -8 to 7, times the step. With coefficients 256 and 0,
        // last sample 100 and step 16, code 12 means -4 and gives 100 - 64 = 36.
        std::int16_t Decode(int code)
        {
            static constexpr std::int64_t growth[] = {230, 230, 230, 230, 307, 409, 512, 614,
                                                      768, 614, 512, 409, 307, 230, 230, 230};
            constexpr std::int64_t steepest = 32767 * 3;
            const std::int64_t guess = (last * first + before * second) >> 8;
            const std::int64_t sample =
                std::clamp<std::int64_t>(guess + (code >= 8 ? code - 16 : code) * step, -32768, 32767);
            // Large corrections widen the step and small ones narrow it, also in 256ths: after
            // code 12, 307 * 16 >> 8 makes 19. Code 3 would give 14, which is raised to 16, as a
            // step that shrank to 0 could never grow again.
            step = std::clamp<std::int64_t>((growth[code] * step) >> 8, 16, steepest);
            before = last;
            last = sample;
            return std::int16_t(sample);
        }
    };

    // Not a copy: the format must outlive the decoder.
    const CFormat& format_;
    std::vector<SChannel> channels_;
};

StreamPtr DecodeBlocks(const CFormat& format, IStream& source)
{
    const StreamPtr target = CreateMemoryStream();
    CBlockDecoder decoder(format);
    std::string block, samples;
    source.Rewind();
    do {
        block.resize(format.GetBlockSize());
        // Cut to what was read. A short block is decoded as far as it goes and ends the loop; one
        // with less than a header, such as the empty one after a last full block, gives nothing.
        block.resize(source.Read(block.data(), std::uint32_t(block.size())));
        if (!format.GetFramesOf(std::uint32_t(block.size()))) break;
        samples.clear();
        decoder.Decode(block, samples);
        target->Write(samples.data(), std::uint32_t(samples.size()));
    } while (block.size() == format.GetBlockSize());
    return target;
}

std::int32_t ToInteger(float sample)
{
    // NaN passes through `clamp` unchanged, and converting it to an integer is undefined.
    if (std::isnan(sample)) return 0;
    // Two factors, so that -1 and 1 both reach the ends of the range exactly; louder samples are
    // cut. It is computed in `double`, since a `float` can't hold 2147483647.
    return std::int32_t(
        std::clamp(double(sample) * (sample < 0 ? 2147483648.0 : 2147483647.0), -2147483648.0, 2147483647.0));
}

StreamPtr ConvertFloats(IStream& source)
{
    const StreamPtr target = CreateMemoryStream();
    std::array<char, 1 << 16> block;
    source.Rewind();
    // Rounds down to whole samples, so 1 to 3 bytes at the end are dropped.
    while (const std::uint32_t length = source.Read(block.data(), block.size()) / 4 * 4) {
        std::string samples;
        for (std::uint32_t index = 0; index < length; index += 4)
            Put(samples, ToInteger(std::bit_cast<float>(Get<std::uint32_t>({block.data(), length}, index))));
        // Four bytes in make four bytes out, which is why the length fits and the bits per sample
        // stay as they were.
        target->Write(samples.data(), length);
    }
    return target;
}

} // namespace

std::optional<SWaveData> ReadWaveFile(const StreamPtr& source)
{
    const std::uint64_t size = source->GetSize();
    const std::string start = ReadStreamPart(*source, 0, 12);
    if (start.size() < 12 || !start.starts_with("RIFF") || !start.ends_with("WAVE")) return {};
    std::optional<CFormat> format;
    StreamPtr samples;
    // The two chunks may come in either order, and others are passed over. It stops as soon as
    // both are there, or when no further chunk header fits.
    for (std::uint64_t position = start.size(); position + 8 <= size && !(format && samples);) {
        const std::string header = ReadStreamPart(*source, position, 8);
        if (header.size() < 8) return {};
        position += 8;
        // A length beyond the end of the file is cut to what is left, so a recording that broke
        // off can still be read.
        const std::uint64_t length = std::min<std::uint64_t>(Get<std::uint32_t>(header, 4), size - position);
        if (header.starts_with("fmt ")) {
            constexpr std::uint64_t longest = 1 << 16;
            const std::string chunk = ReadStreamPart(*source, position, std::min(length, longest));
            if (chunk.size() < CFormat::Size) return {};
            format.emplace(chunk);
            if (!format->IsSupported()) return {};
        } else if (header.starts_with("data")) {
            // Nothing is copied here: the section goes on reading from `source`.
            samples = CreateStreamSection(source, position, length);
        }
        // If a chunk of 5 bytes starts at 20, the next header is at 26 when byte 25 is zero, else
        // at 25. A chunk's name doesn't begin with a zero byte.
        position += length;
        // Chunks begin at even places, which some programs forget.
        if (length % 2 && ReadStreamPart(*source, position, 1) == std::string(1, '\0')) ++position;
    }
    if (!format || !samples) return {};
    SWaveData sound{format->GetFormat(), std::uint16_t(format->GetChannels()), format->GetSampleRate(),
                    std::uint16_t(format->GetBits()), samples};
    if (sound.format == WaveFormat::ADPCM) {
        sound.samples = DecodeBlocks(*format, *samples);
        sound.bits_per_sample = 16;
    } else if (sound.format == WaveFormat::Float) {
        sound.samples = ConvertFloats(*samples);
    } else {
        return sound;
    }
    sound.format = WaveFormat::Linear;
    return sound;
}

void WriteWaveFile(const SWaveData& sound, IStream& target)
{
    const std::uint64_t size = sound.samples->GetSize();
    // What the first size field counts besides the samples: 4 bytes for "WAVE", 8 + 16 for the
    // format chunk and 8 for the head of the data. The sum has to fit into 32 bits.
    constexpr std::uint32_t header_size = 36;
    if (size > 0xFFFFFFFF - header_size) ThrowError(Error::InvalidParam);
    // Bytes for one sample of all channels: 16 bits in stereo make 4, and at 44100 frames that is
    // 176400 bytes per second.
    const std::uint32_t frame = std::uint32_t(sound.bits_per_sample) * sound.channels / 8;
    std::string header = "RIFF";
    Put(header, std::uint32_t(size + header_size));
    header += "WAVEfmt ";
    Put(header, std::uint32_t(CFormat::Size));
    Put(header, std::uint16_t(sound.format));
    Put(header, sound.channels);
    Put(header, sound.sample_rate);
    Put(header, std::uint32_t(frame * sound.sample_rate));
    Put(header, std::uint16_t(frame));
    Put(header, sound.bits_per_sample);
    header += "data";
    Put(header, std::uint32_t(size));
    target.Write(header.data(), std::uint32_t(header.size()));
    // The stream may have been read before, and the size in the header counts from its start.
    sound.samples->Rewind();
    CopyStreamRange(*sound.samples, target, size);
}

} // namespace QV::Media
