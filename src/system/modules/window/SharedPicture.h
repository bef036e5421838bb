// A picture that the window system reads from our memory.
#pragma once

#include <xcb/shm.h>
#include <xcb/xcb.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace QV::Windows {

/// Pixels of four bytes for a window of the screen's own kind. Servers on other machines, which have none of our
/// memory, are sent the pixels.
class CSharedPicture {
public:
    CSharedPicture(xcb_connection_t* server, const xcb_screen_t& screen);
    ~CSharedPicture();
    CSharedPicture(const CSharedPicture&) = delete;
    CSharedPicture& operator=(const CSharedPicture&) = delete;

    /// The screen of this number, or else the last one. Null when it can't show such pictures.
    static xcb_screen_t* FindScreen(xcb_connection_t* server, int number);

    /// Empties it. False when there is no memory for it.
    bool Resize(std::int32_t width, std::int32_t height);
    std::int32_t GetWidth() const { return width_; }
    std::int32_t GetHeight() const { return height_; }
    /// Row by row, without gaps.
    std::uint8_t* GetPixels() { return pixels_; }
    /// From a picture of the same size. The rectangle lies inside, here and below.
    void Copy(const std::uint8_t* pixels, std::uint32_t stride, std::int32_t left, std::int32_t top, std::int32_t right,
              std::int32_t bottom);
    /// Into a window or a pixmap.
    void Put(xcb_drawable_t target, xcb_gcontext_t context, std::int32_t left, std::int32_t top, std::int32_t right,
             std::int32_t bottom) const;

private:
    /// How a screen has its pixels, when they aren't like ours: some have 16 bits, some 10 bits a colour.
    struct Pixels {
        std::uint32_t bytes = 4;
        /// What blue, green and red add to a pixel.
        std::array<std::array<std::uint32_t, 256>, 3> colors{};
    };
    static std::optional<Pixels> GetOtherPixels(const xcb_screen_t& screen, std::uint32_t bits);

    bool Share(std::size_t size);
    void PutOtherPixels(xcb_drawable_t target, xcb_gcontext_t context, std::int32_t left, std::int32_t top,
                        std::int32_t right, std::int32_t bottom) const;
    void Release();
    std::size_t GetStride() const { return std::size_t(width_) * 4; }

    xcb_connection_t* server_;
    const std::uint8_t depth_;
    const std::optional<Pixels> other_pixels_;
    const bool shares_;
    xcb_shm_seg_t segment_ = 0;
    std::uint8_t* pixels_ = nullptr;
    std::vector<std::uint8_t> own_pixels_;
    std::int32_t width_ = 0;
    std::int32_t height_ = 0;
};

} // namespace QV::Windows
