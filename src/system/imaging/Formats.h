// The readers behind `Decoder`, one for each kind of file. They are asked only for files that begin as theirs do.
#pragma once

#include "system/imaging/Decoder.h"

#include <string_view>

namespace QV::Imaging {

std::unique_ptr<Source> OpenBmp(IByteSource& file);
std::unique_ptr<Source> OpenPng(IByteSource& file);
std::unique_ptr<Source> OpenJpeg(IByteSource& file);
std::unique_ptr<Source> OpenJpeg2000(IByteSource& file);
std::unique_ptr<Source> OpenJpegXr(IByteSource& file);
std::unique_ptr<Decoder> OpenGif(IByteSource& file);
std::unique_ptr<Decoder> OpenTiff(IByteSource& file);

/// Memory for a picture that has to be read as a whole; code 0x4005 for more than a codec may have.
std::vector<std::uint8_t> AllocatePicture(std::uint32_t width, std::uint32_t height, Graphics::PixelFormat format);

} // namespace QV::Imaging
