/*
 * Builds small AIFF files in memory and checks that they can be read as wave files. A clip goes
 * through `CAiffSound::Create`, its bytes are fetched with `ReadAt` in pieces, and the program's
 * own wave reader then takes the result apart again. Clips that would be too large for memory are
 * invented by a source that makes up its bytes when asked, and counts how often that happens.
 */
#include "system/modules/media/AiffSound.h"

#include "TestTools.h"
#include "media/WaveData.h"
#include "platform/streams/ByteStreams.h"

#include <gtest/gtest.h>

using namespace QV;

namespace {

std::string Number(std::size_t value, int size)
{
    // The highest byte comes first: `size` has already gone down when the shift is made, so 0x400E
    // in two bytes is shifted by 8 and then by 0.
    std::string bytes;
    while (size-- > 0) bytes += char(value >> 8 * size);
    return bytes;
}

/// 44,055.9 frames a second, as old computers have them, and a comment before the samples.
std::string MakeAiff(int channels, int bits, const std::string& packing, const std::string& samples,
                     std::size_t size_of_samples)
{
    // The rate is a float of ten bytes. Its exponent 0x400E less 0x3FFF is 15, which puts the
    // point behind the first 16 bits of the fraction: 0xAC17 is 44055, and 0.E666 is about .9.
    const std::string format =
        Number(channels, 2) + Number(0, 4) + Number(bits, 2) + Number(0x400E, 2) + Number(0xAC17E66666666666, 8);
    // The zero after "abc" evens out an odd length and isn't counted in the 3. `size_of_samples`
    // has to include the 8 bytes that stand between it and the samples.
    return "FORM" + Number(0, 4) + (packing.empty() ? "AIFF" : "AIFC") + "COMM" +
           Number(format.size() + packing.size(), 4) + format + packing + "ANNO" + Number(3, 4) + "abc" + Number(0, 1) +
           "SSND" + Number(size_of_samples, 4) + Number(0, 8) + samples;
}

/// In small pieces, as a reader may ask for them.
std::string ReadPieces(IByteSource& source, std::size_t size)
{
    std::string data, piece(size, '\0');
    while (const std::size_t read = source.ReadAt(data.size(), piece.data(), size)) data += piece.substr(0, read);
    return data;
}

/// Hours of silence.
class CLongClip final : public IByteSource {
public:
    explicit CLongClip(std::string start) : start_(std::move(start)) {}
    std::uint64_t GetSize() override { return 3'000'000'000; }
    std::size_t ReadAt(std::uint64_t position, void* buffer, std::size_t count) override
    {
        ++reads;
        std::fill_n(static_cast<char*>(buffer), count, '\0');
        // `copy` throws when the position is behind the string's end, hence the test. It may copy
        // less than `count`; the zeros written before fill the rest.
        if (position < start_.size()) start_.copy(static_cast<char*>(buffer), count, position);
        return count;
    }
    int reads = 0;

private:
    std::string start_;
};

struct SSoundCase {
    int channels;
    int bits;
    std::string packing;
    std::string samples;
    std::string expected;
};

} // namespace

TEST(AiffSounds, AreTheSameSoundsAsWaveFiles)
{
    const SSoundCase cases[] = {
        {1, 16, "", "abcd", "badc"},
        {2, 12, "", "abcdefgh", "badcfehg"},
        {1, 24, "NONE", "abcdef", "cbafed"},
        {6, 32, "", "abcdefghijklmnopqrstuvwx", "dcbahgfelkjiponmtsrqxwvu"},
        {2, 16, "sowt", "abcd", "abcd"},
        // Those of one byte lose their sign.
        {1, 8, "", Number(0x80FF01, 3), Number(0x007F81, 3)},
        // -1 and 0, which are read as whole numbers.
        {1, 32, "fl32", Number(0xBF80000000000000, 8), Number(0x0000008000000000, 8)},
    };
    // A size of 0 has to give the same sound, with the samples reaching to the end of the clip.
    for (const SSoundCase& each : cases)
        // Programs that write into a pipe never learn the size.
        for (const std::size_t size : {each.samples.size() + 8, std::size_t(0)}) {
            SCOPED_TRACE(each.packing + std::to_string(each.bits) + " " + std::to_string(size));
            CStreamSource clip(Tools::MakeStream(MakeAiff(each.channels, each.bits, each.packing, each.samples, size)));
            const auto sound = Films::CAiffSound::Create(clip);
            ASSERT_TRUE(sound);
            const std::string file = ReadPieces(*sound, 1000);
            EXPECT_EQ(file.size(), sound->GetSize());
            // Pieces of 5 bytes begin and end within numbers and samples, so a read must not
            // depend on where it starts.
            EXPECT_EQ(ReadPieces(*sound, 5), file);
            const auto wave = Media::ReadWaveFile(Tools::MakeStream(file));
            ASSERT_TRUE(wave);
            EXPECT_EQ(wave->channels, each.channels);
            // The fraction is cut off, not rounded: 44055.9 would otherwise be 44056.
            EXPECT_EQ(wave->sample_rate, 44055u);
            // Samples fill whole bytes, so 12 bits become (12 + 7) / 8 * 8 = 16.
            EXPECT_EQ(wave->bits_per_sample, (each.bits + 7) / 8 * 8);
            EXPECT_EQ(Tools::ReadAll(*wave->samples), each.expected);
        }
    CStreamSource packed(Tools::MakeStream(MakeAiff(1, 16, "ima4", "abcd", 12)));
    EXPECT_FALSE(Films::CAiffSound::Create(packed));
}

TEST(AiffSounds, MayBeLargerThanWaveFilesCanSay)
{
    CLongClip clip(MakeAiff(2, 24, "", "", 2'900'000'000));
    const auto sound = Films::CAiffSound::Create(clip);
    ASSERT_TRUE(sound);
    EXPECT_GT(sound->GetSize(), 2'899'999'999u);
    std::string header(68, ' ');
    sound->ReadAt(0, header.data(), header.size());
    // The size in the header is 0 here, so the length can only be learned from `GetSize`.
    EXPECT_EQ(header.substr(60), "data" + Number(0, 4));
}

TEST(AiffSounds, AreNotLookedForWithoutEnd)
{
    // Behind these 12 bytes come only zeros, which read as empty chunks of 8 bytes. Walking
    // through 3,000,000,000 bytes of them would take some 375 million steps, so the search has to
    // give up early.
    CLongClip clip("FORM" + Number(0, 4) + "AIFF");
    EXPECT_FALSE(Films::CAiffSound::Create(clip));
    EXPECT_LT(clip.reads, 2'000'000);
}
