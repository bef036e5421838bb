// Pictures with fewer pixels, their samples in the colour space that they have.
#pragma once

#include "pdf/content/colors/ColorSpace.h"
#include "platform/streams/Stream.h"

namespace QV::PDF {

/// Rows as the data of images have them, each beginning with a new byte.
struct SSampleRows {
    StreamPtr data;
    std::uint32_t width, height, components, bits;

    std::size_t GetStride() const { return std::size_t((std::uint64_t(width) * components * bits + 7) / 8); }
};

/// `filter`: see `codecs/images/ResizeEngine.h`. Samples of 16 bits come back with 8. Code 0x4007 when the result would
/// be smaller than a pixel or larger than can be worked with.
SSampleRows ScaleSamples(const SSampleRows& rows, double factor, std::int32_t filter);
/// From 16 bits for each sample to 8.
SSampleRows HalveDepth(const SSampleRows& rows);
/// Numbers of colours have no mean: these are the colours themselves, with 8 bits in the space that the list is for.
SSampleRows LookUpColors(const SSampleRows& rows, const IndexedColors& colors);

} // namespace QV::PDF
