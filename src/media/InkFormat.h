// Files of pen strokes, as tablets and office programs exchange them.
#pragma once

#include "media/InkImage.h"

namespace QV::ISF {

/// Reads from the stream's position to its end into a picture without strokes, else code 0x4008. Codes for damaged
/// data: 0x4005, and 0x4003 when they end too early.
void DecodeInk(const StreamPtr& source, CInkImage& image);
/// Coordinates and widths lose their fractions, and strokes without points are left out.
void EncodeInk(const CInkImage& image, ISequentialStream& target);

} // namespace QV::ISF
