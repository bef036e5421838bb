#pragma once

#include "codecs/Filter.h"
#include "system/imaging/Jpeg.h"

namespace QV::Filters {

/// What "ColorTransform" means; below 0 it is missing, and the picture itself decides.
Imaging::JpegColors ChooseJpegColors(std::int32_t color_transform);

/// JPEG pictures as plain samples, 8 bits each. Inks come as they are stored, which some programs do inverted.
///
/// Decoding delivers exactly "Height" rows of "Width" pixels, 1 each when not set. Encoding starts the output anew;
/// missing rows repeat the last one.
class CDCTFilter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
    void Encode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters

namespace QV::Encoders {

/// Nothing when the stream holds no JPEG picture in grey, RGB or CMYK.
std::optional<Imaging::JpegHeader> ReadJpegHeader(const StreamPtr& stream);

} // namespace QV::Encoders
