/*
 * Stores pictures of one bit a pixel in rows padded to whole bytes, and combines them. `Draw` does
 * the work of placing one picture on another, eight pixels at a time, and `Cut` is a `Draw` onto a
 * new white picture. Coordinates are signed and 64 bits wide, so pictures may reach over any edge.
 */
#include "codecs/jbig2/Bitmap.h"

#include "base/Exception.h"
#include "codecs/Limits.h"
#include "codecs/images/Samples.h"

namespace QV::Jbig2 {

CBitmap::CBitmap(std::uint32_t width, std::uint32_t height, bool black)
    : width_(width),
      height_(height),
      stride_(std::uint32_t((std::uint64_t(width) + 7) / 8))
{
    // Multiplied in 64 bits, so that a huge size is refused rather than wrapped. A width of 10 has
    // a stride of 2.
    if (std::uint64_t(stride_) * height > Limits::Jbig2Memory) ThrowError(Error::InvalidFormat);
    bits_.resize(std::size_t(stride_) * height, black ? 0xFF : 0);
}

void CBitmap::UnpackRow(std::int64_t x, std::int64_t y, std::uint32_t count, std::uint8_t* pixels) const
{
    if (count == 0) return;
    // The part of the output that lies inside the picture: with `x` -3, a width of 4 and a count
    // of 8, outputs 3 to 6 take pixels 0 to 3 and the others become white.
    const std::int64_t first = std::clamp<std::int64_t>(-x, 0, count),
                       end = std::clamp<std::int64_t>(width_ - x, 0, count);
    if (y < 0 || y >= height_ || first >= end) {
        std::memset(pixels, 0, count);
        return;
    }
    std::memset(pixels, 0, std::size_t(first));
    Graphics::UnpackSamples(GetRow(std::uint32_t(y)), std::size_t(x + first), std::size_t(end - first), 1,
                            pixels + first);
    std::memset(pixels + end, 0, std::size_t(count - end));
}

void CBitmap::PackRow(std::uint32_t y, const std::uint8_t* pixels)
{
    // Expects `GetWidth()` bytes of 0 or 1, and sets the padding bits of the row to 0.
    Graphics::PackSamples(pixels, width_, 1, GetRow(y));
}

static std::uint8_t CombineBytes(std::uint8_t target, std::uint8_t source, std::uint8_t mask, Combine operation)
{
    std::uint8_t result = source;
    switch (operation) {
    case Combine::Or: result = target | source; break;
    case Combine::And: result = target & source; break;
    case Combine::Xor: result = target ^ source; break;
    case Combine::Xnor: result = std::uint8_t(~(target ^ source)); break;
    case Combine::Replace: break;
    }
    // Bits outside of the mask keep the target's value, whatever the operation.
    return std::uint8_t((target & ~mask) | (result & mask));
}

void CBitmap::Draw(const CBitmap& source, std::int64_t x, std::int64_t y, Combine operation)
{
    const std::int64_t left = std::max<std::int64_t>(x, 0), right = std::min<std::int64_t>(x + source.width_, width_);
    const std::int64_t top = std::max<std::int64_t>(y, 0), bottom = std::min<std::int64_t>(y + source.height_, height_);
    if (left >= right) return;
    for (std::int64_t row = top; row < bottom; ++row) {
        const std::uint8_t* from = source.GetRow(std::uint32_t(row - y));
        std::uint8_t* to = GetRow(std::uint32_t(row));
        for (std::int64_t byte = left / 8; byte <= (right - 1) / 8; ++byte) {
            // The eight pixels of the source that come under this byte, from one of its bytes or two.
            const std::int64_t first = 8 * byte - x, at = first >= 0 ? first / 8 : (first - 7) / 8;
            // With `x` 3 and target byte 0, `first` is -3, `at` -1 and `shift` 5, so the result is
            // source byte 0 moved right by 3. Division must round down here; rounding towards zero
            // would make the shift negative.
            const unsigned shift = unsigned(first - 8 * at);
            // Bytes beside the source row count as 0, since `at` may lie before it and `at + 1`
            // behind it.
            const auto get = [&](std::int64_t index) { return index >= 0 && index < source.stride_ ? from[index] : 0; };
            const unsigned pair = unsigned(get(at)) << 8 | unsigned(shift ? get(at + 1) : 0);
            std::uint8_t mask = 0xFF;
            // Trims the first and last byte to the drawn columns: `left` 3 gives 0x1F, and `right`
            // 10 gives 0xC0 in byte 1. This keeps the source's padding out as well.
            if (8 * byte < left) mask &= std::uint8_t(0xFF >> (left - 8 * byte));
            if (8 * byte + 8 > right) mask &= std::uint8_t(0xFF << (8 * byte + 8 - right));
            to[byte] = CombineBytes(to[byte], std::uint8_t(pair >> (8 - shift)), mask, operation);
        }
    }
}

CBitmap CBitmap::Cut(std::int64_t x, std::int64_t y, std::uint32_t width, std::uint32_t height) const
{
    CBitmap part(width, height);
    // What lies outside of this picture stays white, as `part` began.
    part.Draw(*this, -x, -y, Combine::Replace);
    return part;
}

void CBitmap::Grow(std::uint32_t height, bool black)
{
    if (height <= height_) return;
    if (std::uint64_t(stride_) * height > Limits::Jbig2Memory) ThrowError(Error::InvalidFormat);
    // The stride is unchanged, so the old rows keep their content and only the new ones get the
    // colour. Row pointers taken earlier may dangle afterwards.
    bits_.resize(std::size_t(stride_) * height, black ? 0xFF : 0);
    height_ = height;
}

} // namespace QV::Jbig2
