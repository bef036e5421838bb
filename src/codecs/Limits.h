// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Limits {

/// Pixels in a row of a fax page. One bit of data can stand for a whole row.
constexpr std::uint32_t FaxColumns = 1 << 24;
/// Bytes of one picture inside JBIG2 data.
constexpr std::size_t Jbig2Memory = 96 << 20;
/// Symbols, patterns and the like that one segment may see.
constexpr std::uint32_t Jbig2Symbols = 1 << 18;
/// Pixels that one JBIG2 page may be decoded from, all its parts together: so many for each of its own, and some more.
/// A page whose size nobody has stated counts as one of 64 million.
constexpr std::uint64_t Jbig2PixelFactor = 4;
constexpr std::uint64_t Jbig2SparePixels = 1 << 24;
constexpr std::uint64_t Jbig2PagePixels = 1 << 26;
/// Bytes of the pixels that all frames of a picture behind the first one unpack to, and how many more each byte of the
/// file allows. Empty pages of faxes have some hundred.
constexpr std::uint64_t FrameBytes = 250'000'000, FrameBytesOfByte = 200;
/// Issuers that a signature may name beside its signer.
constexpr std::size_t NamedCertificates = 32;
/// Texts in an archive may together be so large, and so many times its size besides. Letters to a thousand people,
/// alike but for their names, come to 110 times.
constexpr std::uint64_t PackedText = 16 << 20;
constexpr std::uint64_t TextExpansion = 150;

} // namespace QV::Limits
