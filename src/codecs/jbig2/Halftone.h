// Greys as JBIG2 writes them: a grid of patterns.
#pragma once

#include "codecs/jbig2/Regions.h"

namespace QV::Jbig2 {

std::vector<BitmapPtr> ReadPatternDictionary(std::span<const std::uint8_t> data, CStepBudget& pixels);

/// `data` begin behind the description of the region.
CBitmap ReadHalftone(std::uint32_t width, std::uint32_t height, std::span<const std::uint8_t> data,
                     const std::vector<BitmapPtr>& patterns, CStepBudget& pixels);

} // namespace QV::Jbig2
