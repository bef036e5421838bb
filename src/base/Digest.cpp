/*
 * Hashes data of any length into 16 bytes. Whole blocks of 64 bytes and then one zero-padded last
 * block go through four sums, each fed by its own 16 bytes; at the end the sums are folded
 * crosswise into two numbers, whose raw bytes are the result.
 */
#include "base/Digest.h"

#include <array>
#include <cstdint>
#include <cstring>

namespace QV {

namespace {

/// Odd numbers without a pattern.
constexpr std::uint64_t Constants[] = {0x9E3779B97F4A7C15, 0xBF58476D1CE4E5B9, 0x94D049BB133111EB, 0xD6E8FEB86659FD93};

std::uint64_t Read(const char* data)
{
    std::uint64_t value;
    // Copied, because the text may start at any address; the number follows the machine's byte
    // order.
    std::memcpy(&value, data, sizeof value);
    return value;
}

/// Each bit of both numbers changes about half of the bits.
std::uint64_t Mix(std::uint64_t one, std::uint64_t other)
{
    const unsigned __int128 product = static_cast<unsigned __int128>(one) * other;
    return std::uint64_t(product) ^ std::uint64_t(product >> 64);
}

} // namespace

std::string GetDigest(std::string_view data)
{
    // Four sums that don't wait for each other.
    constexpr std::size_t block = 64;
    // The length seeds the first sum, so that data ending in zero bytes differs from shorter data
    // that the padding makes alike.
    std::array<std::uint64_t, 4> sums = {data.size(), Constants[1], Constants[2], Constants[3]};
    const auto add = [&sums](const char* bytes) {
        for (std::size_t lane = 0; lane < sums.size(); ++lane)
            sums[lane] = Mix(sums[lane] ^ Read(bytes + 16 * lane), Constants[lane] ^ Read(bytes + 16 * lane + 8)) +
                         sums[lane] * Constants[0];
    };
    for (; data.size() >= block; data.remove_prefix(block)) add(data.data());
    // Runs even when nothing is left: 130 bytes make two whole blocks and a last one with 2 bytes.
    std::array<char, block> rest{};
    data.copy(rest.data(), data.size());
    add(rest.data());
    const std::array<std::uint64_t, 2> digest = {
        Mix(sums[0] ^ Constants[3], sums[1] ^ Constants[2]) ^ Mix(sums[2] + Constants[1], sums[3] + Constants[0]),
        Mix(sums[0] + sums[2], Constants[2]) ^ Mix(sums[1] + sums[3], Constants[1])};
    return {reinterpret_cast<const char*>(digest.data()), sizeof digest};
}

} // namespace QV
