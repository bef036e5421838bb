// Black-and-white pictures inside JBIG2 data; black is 1.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace QV::Jbig2 {

enum class Combine : std::uint8_t { Or = 0, And = 1, Xor = 2, Xnor = 3, Replace = 4 };

class CBitmap {
public:
    /// White. Code 0x4005 for sizes beyond the limit.
    CBitmap(std::uint32_t width, std::uint32_t height, bool black = false);

    std::uint32_t GetWidth() const { return width_; }
    std::uint32_t GetHeight() const { return height_; }
    std::uint32_t GetStride() const { return stride_; }
    std::uint8_t* GetRow(std::uint32_t y) { return bits_.data() + std::size_t(y) * stride_; }
    const std::uint8_t* GetRow(std::uint32_t y) const { return bits_.data() + std::size_t(y) * stride_; }

    /// White outside.
    bool GetPixel(std::int64_t x, std::int64_t y) const
    {
        if (x < 0 || y < 0 || x >= width_ || y >= height_) return false;
        return GetRow(std::uint32_t(y))[x / 8] >> (7 - x % 8) & 1;
    }
    /// One byte a pixel, from `x` on; white outside.
    void UnpackRow(std::int64_t x, std::int64_t y, std::uint32_t count, std::uint8_t* pixels) const;
    void PackRow(std::uint32_t y, const std::uint8_t* pixels);

    /// Draws another picture here; what reaches over the edge is cut off.
    void Draw(const CBitmap& source, std::int64_t x, std::int64_t y, Combine operation);
    CBitmap Cut(std::int64_t x, std::int64_t y, std::uint32_t width, std::uint32_t height) const;
    void Grow(std::uint32_t height, bool black);

private:
    std::uint32_t width_;
    std::uint32_t height_;
    std::uint32_t stride_;
    std::vector<std::uint8_t> bits_;
};

using BitmapPtr = std::shared_ptr<const CBitmap>;

} // namespace QV::Jbig2
