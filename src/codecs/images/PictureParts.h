// Which part of a picture has to be decoded to draw it, and how finely.
#pragma once

#include "base/Matrix.h"
#include "system/drawing/Bitmap.h"

namespace QV::Graphics {

/// Blocks of pixels, each of which becomes one.
struct PicturePart {
    std::uint32_t x = 0, y = 0, width = 0, height = 0;
    std::uint32_t step_x = 1, step_y = 1;

    bool IsEmpty() const { return width == 0 || height == 0; }
    /// In blocks.
    Drawing::PixelSize GetSize() const;
    std::uint64_t CountBlocks() const { return std::uint64_t(GetSize().width) * std::uint64_t(GetSize().height); }
    /// From the blocks to the picture's pixels.
    qv_matrix GetPlace() const { return qv_matrix::Scaling(step_x, step_y) * qv_matrix::Translation(x, y); }
    /// Tells parts of one picture apart.
    std::uint64_t GetNumber() const;
};

/// `place` leads from the picture's pixels to those of a target, of which `visible` show. The part is never coarser
/// than they are. Pictures that the cache keeps are taken whole, of larger ones so much that who looks around a little
/// finds the same part again.
PicturePart ChoosePicturePart(std::uint32_t width, std::uint32_t height, const qv_matrix& place,
                              const Drawing::PixelRect& visible);

} // namespace QV::Graphics
