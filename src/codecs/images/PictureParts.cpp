/*
 * Finds the stretch of a picture that shows in a target and the size of the blocks to decode it
 * in. The visible rectangle is led back into the picture's pixels, and steps are chosen for the
 * whole picture. If the cache would not keep that, the part shrinks to the tiles that the
 * rectangle meets, with steps doubled until the blocks fit into a bitmap.
 */
#include "codecs/images/PictureParts.h"

#include "codecs/images/BlockMeans.h"
#include "codecs/images/PictureCache.h"
#include "system/drawing/Limits.h"

#include <cmath>

namespace QV::Graphics {

namespace {

/// Blocks by which parts of large pictures grow each way. Whole bytes of packed pixels, too.
constexpr std::uint32_t Tile = 512;

struct Stretch {
    std::uint32_t start, length;
};

/// The tiles that a stretch from `low` to `high` meets.
Stretch CoverWithTiles(double low, double high, std::uint32_t size, std::uint32_t step)
{
    // Neighbours that smooth edges look at.
    const double frame = 2.0 * step, tile = double(Tile) * step;
    // With a step of 1, 1000 to 1500 widens to 998 to 1502 and then to the tiles from 512 to 1536.
    // A slightly moved view gets the same numbers, and so the same part.
    const double start = std::floor(std::clamp(low - frame, 0.0, double(size)) / tile) * tile;
    // The last tile may reach beyond the picture, so its end is cut there.
    const double end = std::min(std::ceil(std::clamp(high + frame, 0.0, double(size)) / tile) * tile, double(size));
    return {std::uint32_t(start), std::uint32_t(std::max(end - start, 0.0))};
}

} // namespace

Drawing::PixelSize PicturePart::GetSize() const
{
    // Rounded up, since the last block may be incomplete: 1000 pixels in steps of 3 make 334
    // blocks, the last with one pixel.
    return {std::int32_t((width + step_x - 1) / step_x), std::int32_t((height + step_y - 1) / step_y)};
}

std::uint64_t PicturePart::GetNumber() const
{
    std::uint64_t number = 0;
    for (const std::uint32_t value : {x, y, width, height, step_x, step_y}) {
        number = (number ^ value) * 0x9E3779B97F4A7C15;
        // Brings the upper bits down, so that the next multiplication spreads them too.
        number ^= number >> 32;
    }
    return number;
}

PicturePart ChoosePicturePart(std::uint32_t width, std::uint32_t height, const qv_matrix& place,
                              const Drawing::PixelRect& visible)
{
    constexpr std::uint32_t largest = Drawing::Bitmap::LargestSide;
    PicturePart part;
    qv_rect seen(visible.left, visible.top, visible.GetWidth(), visible.GetHeight());
    if (width == 0 || height == 0 || visible.IsEmpty() || !place.IsInvertible()) return part;
    seen.Transform(place.GetInverse());
    // Written as negations so that NaN, which fails every comparison, also ends in an empty part.
    if (!(seen.x < width) || !(seen.y < height) || !(seen.GetMaxX() > 0) || !(seen.GetMaxY() > 0)) return part;
    const qv_point scale = place.GetScaleFactors();
    part = {0,
            0,
            width,
            height,
            CBlockMeans::ChooseStep(width, width * scale.x, largest),
            CBlockMeans::ChooseStep(height, height * scale.y, largest)};
    // Four bytes for each block.
    if (CPictureCache::Instance().WouldKeep(part.CountBlocks() * 4)) return part;
    const PicturePart whole = part;
    // Parts are little finer than what shows, but what shows may be as large as a bitmap itself.
    for (std::uint32_t factor = 1;; factor *= 2) {
        part.step_x = std::min(whole.step_x * factor, CBlockMeans::LongestStep);
        part.step_y = std::min(whole.step_y * factor, CBlockMeans::LongestStep);
        const Stretch columns = CoverWithTiles(seen.x, seen.GetMaxX(), width, part.step_x);
        const Stretch rows = CoverWithTiles(seen.y, seen.GetMaxY(), height, part.step_y);
        part = {columns.start, rows.start, columns.length, rows.length, part.step_x, part.step_y};
        // Steps stop growing at `LongestStep`, so the second condition ends the loop even if the
        // blocks never fit.
        if (part.CountBlocks() <= std::uint64_t(Drawing::Limits::BitmapPixels) || factor > CBlockMeans::LongestStep)
            return part;
    }
}

} // namespace QV::Graphics
