#pragma once

#include "codecs/Filter.h"
#include "system/imaging/Jpeg2000.h"

namespace QV::Filters {

/// JPEG 2000 pictures as plain samples; `GetJpxInfo` tells their number and depth, an alpha channel among them.
///
/// "Width" and "Height" say which size is wanted when decoding; without them the picture keeps its own. Encoding takes
/// samples of 8 bits: "Components" 1 is grey, 3 RGB, 4 CMYK; with "Gray" the first of each pixel makes a grey picture.
/// It starts the output anew. Code 0x4005 when the input has another size.
class CJPXFilter final : public CBaseFilter {
public:
    void Decode(const StreamPtr& input, IStream& output) override;
    void Encode(const StreamPtr& input, IStream& output) override;
};

} // namespace QV::Filters

namespace QV::Encoders {

/// From the header alone. Nothing when the stream holds no JPEG 2000 picture, or one in colours that are not known.
std::optional<Imaging::Jpeg2000Header> GetJpxInfo(const StreamPtr& stream);

} // namespace QV::Encoders
