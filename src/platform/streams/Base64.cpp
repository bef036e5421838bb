#include "platform/streams/Base64.h"

#include "platform/streams/BufferedStreamWriter.h"

#include <array>

namespace QV {

namespace {

constexpr std::string_view Alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::uint8_t Skipped = 255;

constexpr std::array<std::uint8_t, 256> Values = [] {
    std::array<std::uint8_t, 256> values{};
    values.fill(Skipped);
    for (std::size_t value = 0; value < Alphabet.size(); ++value)
        values[std::uint8_t(Alphabet[value])] = std::uint8_t(value);
    return values;
}();

/// Calls `put` with each byte.
template<class Put>
void Decode(std::string_view text, Put put)
{
    std::uint32_t bits = 0;
    int count = 0;
    for (const unsigned char character : text) {
        if (!character && !count) break;
        if (Values[character] == Skipped) continue;
        bits = bits << 6 | Values[character];
        if (++count < 4) continue;
        for (const int shift : {16, 8, 0}) put(std::uint8_t(bits >> shift));
        bits = 0;
        count = 0;
    }
    bits <<= 6 * (4 - count);
    if (count >= 2) put(std::uint8_t(bits >> 16));
    if (count == 3) put(std::uint8_t(bits >> 8));
}

} // namespace

std::string EncodeBase64(std::string_view bytes)
{
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t index = 0; index < bytes.size(); index += 3) {
        const std::size_t count = std::min<std::size_t>(3, bytes.size() - index);
        std::uint32_t bits = 0;
        for (std::size_t part = 0; part < 3; ++part)
            bits = bits << 8 | (part < count ? std::uint8_t(bytes[index + part]) : 0);
        for (std::size_t digit = 0; digit < 4; ++digit)
            text += digit <= count ? Alphabet[bits >> (18 - 6 * digit) & 63] : '=';
    }
    return text;
}

std::string EncodeStreamToBase64(IStream& stream)
{
    std::uint32_t length = 0;
    if (const std::uint8_t* bytes = stream.GetDirectBuffer(length, 0))
        return EncodeBase64({reinterpret_cast<const char*>(bytes), length});
    // Whole groups of three, so that the pieces fit together.
    std::string text, piece(3 << 16, '\0');
    stream.Rewind();
    for (std::size_t used = 0;;) {
        const std::uint32_t count = stream.Read(piece.data() + used, std::uint32_t(piece.size() - used));
        used += count;
        if (count && used < piece.size()) continue;
        text += EncodeBase64({piece.data(), used});
        if (!count) return text;
        used = 0;
    }
}

void DecodeBase64(std::string_view text, IStream& target)
{
    CBufferedStreamWriter writer(target);
    Decode(text, [&](std::uint8_t byte) { writer.WriteByte(byte); });
    writer.Flush();
}

std::string DecodeBase64(std::string_view text)
{
    std::string bytes;
    Decode(text, [&](std::uint8_t byte) { bytes += char(byte); });
    return bytes;
}

StreamPtr DecodeBase64ToStream(std::string_view text)
{
    const StreamPtr stream = CreateMemoryStream();
    DecodeBase64(text, *stream);
    stream->Rewind();
    return stream;
}

} // namespace QV
