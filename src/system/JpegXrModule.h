// What the module for JPEG XR offers to `system/imaging`.
#pragma once

#include "system/imaging/Decoder.h"
#include "system/imaging/PictureWriter.h"

#include <functional>
#include <optional>

namespace QV::Imaging {

/// Neither function throws, but for what the functions that it is given throw.
struct JpegXrModule {
    static constexpr const char* Name = "jpegxr";
    static constexpr std::uint32_t Version = 2;

    std::uint32_t version;
    /// The size first, so that the caller can refuse it; then the pixels. False for what can't be read.
    bool (*read)(std::span<const std::uint8_t> file,
                 const std::function<std::uint8_t*(const PictureHeader& header)>& allocate);
    /// 1-bit and 8-bit grey, RGB24, RGBA32 and CMYK32, all rows behind each other. Empty on failure.
    std::vector<std::uint8_t> (*write)(const PictureOptions& options, std::uint32_t quality,
                                       const std::uint8_t* pixels);
};

} // namespace QV::Imaging
