/*
 * Packs rows of bytes and has zlib unpack them, which proves both that the stream is valid and
 * that nothing is lost. Each case also sets a limit on the packed size, so a poorer choice of
 * matches or codes fails even if the data come back intact.
 */
#include "system/imaging/PictureDeflater.h"

#include <bit>
#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <zlib.h>

using namespace QV;

namespace {

class CStringSink final : public IByteSink {
public:
    void Write(const void* data, std::size_t count) override { text.append(static_cast<const char*>(data), count); }
    std::string text;
};

std::string Deflate(const std::string& data, std::size_t row_size)
{
    CStringSink sink;
    Imaging::PictureDeflater deflater(sink);
    // The last row may be shorter than the others.
    for (std::size_t at = 0; at < data.size(); at += row_size)
        deflater.Write(reinterpret_cast<const std::uint8_t*>(data.data()) + at, std::min(row_size, data.size() - at));
    deflater.Finish();
    return sink.text;
}

TEST(PictureDeflater, GivesBackRowsOfAllKinds)
{
    std::mt19937 random(1);
    // All cases draw from one generator, so a case added or moved changes the random bytes of
    // those after it.
    const auto noise = [&](std::size_t) { return random(); };
    struct {
        const char* name;
        std::size_t size, row_size;
        std::function<std::size_t(std::size_t)> get_byte;
        /// Of a hundred bytes.
        double largest;
    } const cases[] = {
        {"nothing", 0, 1, noise, 0},
        {"one byte", 1, 1, noise, 2000},
        {"a pixel a row", 20000, 2, [](std::size_t at) { return at % 2 ? 0 : 2; }, 2},
        {"blank", 5'000'000, 1241, [](std::size_t at) { return at % 1241 ? 0 : 2; }, 0.3},
        {"noise", 3'000'000, 3001, noise, 101},
        {"a very wide row of noise", 300'000, 300'000, noise, 102},
        {"the same noise from afar", 400'000, 32768, [](std::size_t at) { return (at % 32768) * (at % 32768) >> 7; },
         15},
        {"coloured runs", 500'000, 3001, [](std::size_t at) { return 40 + at % 3 + at / 9000; }, 2},
        {"sparse bits", 500'000, 501, [&](std::size_t) { return random() % 20 ? 0 : 1u << random() % 8; }, 16},
        {"values by far rarer than others", 100'000, 1000,
         [&](std::size_t) { return std::size_t(std::countl_zero(std::uint32_t(random()))) * 7 + 1; }, 45},
    };
    for (const auto& [name, size, row_size, get_byte, largest] : cases) {
        std::string data(size, '\0');
        for (std::size_t at = 0; at < size; ++at) data[at] = char(get_byte(at));
        const std::string packed = Deflate(data, row_size);
        // One byte more than needed gives even the empty case a buffer, and room to reveal a
        // result that is too long by one.
        std::string result(size + 1, '\0');
        uLongf result_size = result.size();
        ASSERT_EQ(uncompress(reinterpret_cast<Bytef*>(result.data()), &result_size,
                             reinterpret_cast<const Bytef*>(packed.data()), packed.size()),
                  Z_OK)
            << name;
        result.resize(result_size);
        // Compared outside the macro, so that a failure does not print megabytes.
        EXPECT_TRUE(result == data) << name;
        // The 40 bytes allow for what a stream costs whatever its size: the blank case may take
        // 5,000,000 * 0.3 / 100 + 40 = 15,040.
        EXPECT_LE(double(packed.size()), double(size) * largest / 100 + 40) << name;
    }
}

} // namespace
