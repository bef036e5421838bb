// Reading pictures where a crash hurts nobody.
#pragma once

#include "system/imaging/Decoder.h"

#include <functional>

namespace QV::Imaging {

using AllocatePixels = std::function<std::uint8_t*(const PictureHeader& header)>;

/// The library for JPEG XR ends the process, or writes where it must not, when a file is damaged. So `read` runs in a
/// copy of this process, which hands the picture over in shared memory. False when it found none, or did not come to
/// its end.
bool ReadApart(const std::function<bool(const AllocatePixels& allocate)>& read, const AllocatePixels& allocate);

} // namespace QV::Imaging
