// How far picture files may drive the codecs.
#pragma once

#include <cstdint>

namespace QV::Imaging::Limits {

/// Bytes that a codec may keep while it reads one picture.
constexpr std::uint64_t CodecMemory = std::uint64_t(1) << 30;
/// Passes over one JPEG picture; real ones have a dozen.
constexpr std::uint32_t JpegScans = 500;

/// Of a TIFF picture that the library converts, and of a BMP picture made of runs: no way of packing such pictures is
/// better.
constexpr std::uint64_t PixelsPerByte = 2000;

/// One piece of a PNG file besides its pixels.
constexpr std::uint32_t PngChunk = 64 << 20;

/// Samples of one JPEG 2000 picture, four bytes each while it is decoded.
constexpr std::uint64_t Jpeg2000Samples = std::uint64_t(1) << 28;

} // namespace QV::Imaging::Limits
