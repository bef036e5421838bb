// The pixel formats that all pictures of the system share.
#pragma once

#include <cstdint>

namespace QV::Graphics {

/// (colour model << 8) | (channels << 4) | bits per channel. Samples of 1, 2 and 4 bits are packed from the highest bit
/// of each byte; rows start on whole bytes and follow each other without further gaps.
///
/// Grey8, BGRA32 and CMYK32 also say what the entries of a palette are.
using PixelFormat = std::uint32_t;

constexpr PixelFormat PixelGrey1 = 0x111;
constexpr PixelFormat PixelGrey2 = 0x112;
constexpr PixelFormat PixelGrey4 = 0x114;
constexpr PixelFormat PixelGrey8 = 0x118;
constexpr PixelFormat PixelIndexed1 = 0x211;
constexpr PixelFormat PixelIndexed2 = 0x212;
constexpr PixelFormat PixelIndexed4 = 0x214;
constexpr PixelFormat PixelIndexed8 = 0x218;
constexpr PixelFormat PixelRGB24 = 0x438;
constexpr PixelFormat PixelBGR24 = 0x838;
/// Colours as they are, not multiplied by alpha.
constexpr PixelFormat PixelRGBA32 = 0x448;
/// What drawing takes: colours multiplied by alpha.
constexpr PixelFormat PixelBGRA32 = 0x848;
/// 255 is full ink.
constexpr PixelFormat PixelCMYK32 = 0x8048;

constexpr std::uint32_t GetChannels(PixelFormat format)
{
    return format >> 4 & 0xF;
}
constexpr std::uint32_t GetBitsPerChannel(PixelFormat format)
{
    return format & 0xF;
}
constexpr std::uint32_t GetBitsPerPixel(PixelFormat format)
{
    return GetChannels(format) * GetBitsPerChannel(format);
}
constexpr bool IsGrey(PixelFormat format)
{
    return (format >> 8 & 0xF) == 1;
}
constexpr bool IsIndexed(PixelFormat format)
{
    return (format >> 8 & 0xF) == 2;
}
/// Bytes of one row.
constexpr std::uint64_t GetStride(std::uint64_t width, PixelFormat format)
{
    return (width * GetBitsPerPixel(format) + 7) / 8;
}

/// The grey of a colour, everywhere in the system. A grey keeps its value.
constexpr std::uint8_t GetGrey(std::uint32_t red, std::uint32_t green, std::uint32_t blue)
{
    return std::uint8_t((30 * red + 59 * green + 11 * blue + 50) / 100);
}
/// A colour byte times alpha. Opaque colours stay what they are.
constexpr std::uint8_t MultiplyByAlpha(std::uint32_t color, std::uint32_t alpha)
{
    return std::uint8_t(alpha == 255 ? color : color * alpha >> 8);
}
/// The colour before that, as well as it can be told.
constexpr std::uint8_t DivideByAlpha(std::uint32_t color, std::uint32_t alpha)
{
    const std::uint32_t plain = alpha == 0 ? 0 : (color * 255 + alpha / 2) / alpha;
    return std::uint8_t(plain < 255 ? plain : 255);
}

} // namespace QV::Graphics
