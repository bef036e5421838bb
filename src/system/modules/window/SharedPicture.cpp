/*
 * Keeps a picture of four bytes a pixel and draws rectangles of it into windows or pixmaps. Resize
 * decides where the pixels live: in memory shared with the server if that works, or else in a
 * vector of our own. Copy writes into them, and Put takes one of three ways: a shared memory
 * request, plain requests with whole rows, or PutOtherPixels, which converts row by row for
 * screens with another pixel layout. The constructor settles whether conversion is needed, and
 * sharing isn't tried when it is.
 */
#include "SharedPicture.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <new>

namespace QV::Windows {

static bool HasSharedMemory(xcb_connection_t* server)
{
    const auto* extension = xcb_get_extension_data(server, &xcb_shm_id);
    return extension && extension->present;
}

/// Of a pixel in a picture of this depth; 0 when there are none.
static std::uint32_t GetBits(xcb_connection_t* server, std::uint8_t depth)
{
    auto formats = xcb_setup_pixmap_formats_iterator(xcb_get_setup(server));
    for (; formats.rem > 0; xcb_format_next(&formats))
        if (formats.data->depth == depth) return formats.data->bits_per_pixel;
    return 0;
}

static const xcb_visualtype_t* FindVisual(const xcb_screen_t& screen)
{
    for (auto depths = xcb_screen_allowed_depths_iterator(&screen); depths.rem > 0; xcb_depth_next(&depths)) {
        for (auto visuals = xcb_depth_visuals_iterator(depths.data); visuals.rem > 0; xcb_visualtype_next(&visuals))
            if (visuals.data->visual_id == screen.root_visual) return visuals.data;
    }
    return nullptr;
}

// Empty when the screen has blue in the lowest byte, then green, then red, so that Put can send
// the pixels unchanged. Otherwise there is a table for each colour, already scaled and shifted,
// and a pixel is just three lookups joined with OR.
std::optional<CSharedPicture::Pixels> CSharedPicture::GetOtherPixels(const xcb_screen_t& screen, std::uint32_t bits)
{
    const xcb_visualtype_t* visual = FindVisual(screen);
    if (!visual || (visual->blue_mask == 0xFF && visual->green_mask == 0xFF00 && visual->red_mask == 0xFF0000))
        return std::nullopt;
    Pixels pixels{.bytes = bits / 8};
    const std::uint32_t masks[] = {visual->blue_mask, visual->green_mask, visual->red_mask};
    for (std::size_t color = 0; color < pixels.colors.size(); ++color) {
        // For an empty mask this is 32. Then largest is 0 and the shift below becomes 0, as
        // shifting 32 bits by 32 is undefined, so the colour adds nothing.
        const int shift = std::countr_zero(masks[color]);
        const std::uint64_t largest = shift < 32 ? masks[color] >> shift : 0;
        // Scales 0..255 to 0..largest, rounded to the nearest. For a green mask of 0x7E0 the shift
        // is 5 and largest is 63: 128 becomes (8064 + 127) / 255 = 32, which is stored as 0x400.
        for (std::uint64_t value = 0; value < 256; ++value)
            pixels.colors[color][value] = std::uint32_t((value * largest + 127) / 255 << shift % 32);
    }
    return pixels;
}

// The order of the members matters: shares_ reads other_pixels_, which must be declared, and so
// initialised, before it.
CSharedPicture::CSharedPicture(xcb_connection_t* server, const xcb_screen_t& screen)
    : server_(server),
      depth_(screen.root_depth),
      other_pixels_(GetOtherPixels(screen, GetBits(server, screen.root_depth))),
      shares_(!other_pixels_ && HasSharedMemory(server))
{}

xcb_screen_t* CSharedPicture::FindScreen(xcb_connection_t* server, int number)
{
    auto screens = xcb_setup_roots_iterator(xcb_get_setup(server));
    for (; screens.rem > 1 && number > 0; --number) xcb_screen_next(&screens);
    const xcb_visualtype_t* visual = screens.data ? FindVisual(*screens.data) : nullptr;
    if (!visual || visual->_class != XCB_VISUAL_CLASS_TRUE_COLOR) return nullptr;
    const std::uint32_t bits = GetBits(server, screens.data->root_depth);
    // PutOtherPixels copies bits / 8 bytes out of a 32-bit value, so 2 and 4 are sizes it can
    // handle.
    return bits == 16 || bits == 32 ? screens.data : nullptr;
}

CSharedPicture::~CSharedPicture()
{
    Release();
}

void CSharedPicture::Release()
{
    // A segment means that pixels_ was mapped by Share and has to be unmapped. Without one it
    // points into own_pixels_, which frees itself.
    if (segment_) {
        xcb_shm_detach(server_, segment_);
        ::shmdt(pixels_);
    }
    segment_ = 0;
    pixels_ = nullptr;
    own_pixels_ = {};
    width_ = height_ = 0;
}

// On failure nothing stays mapped and segment_ is 0 again, so Resize can go on with memory of its
// own.
bool CSharedPicture::Share(std::size_t size)
{
    const int id = ::shmget(IPC_PRIVATE, size, IPC_CREAT | 0600);
    if (id < 0) return false;
    void* memory = ::shmat(id, nullptr, 0);
    xcb_generic_error_t* error = nullptr;
    const bool is_mapped = memory != reinterpret_cast<void*>(-1);
    if (is_mapped) {
        segment_ = xcb_generate_id(server_);
        // The checked request waits for the answer. A server that can't reach this memory reports
        // an error here, and one that can has attached before the segment is marked for removal
        // below. The server gets read-only access.
        error = xcb_request_check(server_, xcb_shm_attach_checked(server_, segment_, std::uint32_t(id), true));
    }
    // It goes with the last who uses it, even after a crash.
    ::shmctl(id, IPC_RMID, nullptr);
    if (is_mapped && !error) {
        pixels_ = static_cast<std::uint8_t*>(memory);
        return true;
    }
    std::free(error);
    if (is_mapped) ::shmdt(memory);
    segment_ = 0;
    return false;
}

bool CSharedPicture::Resize(std::int32_t width, std::int32_t height)
{
    Release();
    if (width <= 0 || height <= 0) return false;
    const std::size_t size = std::size_t(width) * std::size_t(height) * 4;
    if (!shares_ || !Share(size)) {
        try {
            // Release has emptied the vector, so every byte is new and zero, as in a fresh
            // segment.
            own_pixels_.resize(size);
        } catch (const std::bad_alloc&) {
            return false;
        }
        pixels_ = own_pixels_.data();
    }
    width_ = width;
    height_ = height;
    return true;
}

void CSharedPicture::Copy(const std::uint8_t* pixels, std::uint32_t stride, std::int32_t left, std::int32_t top,
                          std::int32_t right, std::int32_t bottom)
{
    for (std::int32_t y = top; y < bottom; ++y) {
        const std::size_t start = std::size_t(left) * 4;
        // The rectangle is at the same place in both pictures; just the length of a row may
        // differ.
        std::memcpy(pixels_ + std::size_t(y) * GetStride() + start, pixels + std::size_t(y) * stride + start,
                    std::size_t(right - left) * 4);
    }
}

void CSharedPicture::Put(xcb_drawable_t target, xcb_gcontext_t context, std::int32_t left, std::int32_t top,
                         std::int32_t right, std::int32_t bottom) const
{
    if (other_pixels_) return PutOtherPixels(target, context, left, top, right, bottom);
    const auto width = std::uint16_t(right - left);
    if (segment_) {
        // The server is told the size of the whole picture and finds the rectangle in it by
        // itself, so nothing has to be packed.
        xcb_shm_put_image(server_, target, context, std::uint16_t(width_), std::uint16_t(height_), std::uint16_t(left),
                          std::uint16_t(top), width, std::uint16_t(bottom - top), std::int16_t(left), std::int16_t(top),
                          depth_, XCB_IMAGE_FORMAT_Z_PIXMAP, false, segment_, 0);
        return;
    }
    // Whole rows, as many as a request may hold.
    const std::size_t largest = std::size_t(xcb_get_maximum_request_length(server_)) * 4 - 64;
    // The limit is counted in units of four bytes, and 64 bytes are left for the request's header.
    // With 65535 units and a width of 1000 that is 262076 / 4000 = 65 rows. At least one row keeps
    // the loop going.
    const auto rows = std::int32_t(std::max<std::size_t>(largest / GetStride(), 1));
    for (std::int32_t y = top; y < bottom; y += rows) {
        const std::int32_t count = std::min(rows, bottom - y);
        // Left and right aren't used here: complete rows lie in memory without gaps and can be
        // sent from where they are.
        xcb_put_image(server_, XCB_IMAGE_FORMAT_Z_PIXMAP, target, context, std::uint16_t(width_), std::uint16_t(count),
                      0, std::int16_t(y), 0, depth_, std::uint32_t(std::size_t(count) * GetStride()),
                      pixels_ + std::size_t(y) * GetStride());
    }
}

void CSharedPicture::PutOtherPixels(xcb_drawable_t target, xcb_gcontext_t context, std::int32_t left, std::int32_t top,
                                    std::int32_t right, std::int32_t bottom) const
{
    const auto& [blue, green, red] = other_pixels_->colors;
    const std::uint32_t bytes = other_pixels_->bytes;
    // Rows begin at multiples of four bytes.
    const std::size_t stride = (std::size_t(right - left) * bytes + 3) / 4 * 4;
    // Three pixels of two bytes take 6 bytes, and the row is padded to 8. The buffer can serve for
    // the next row because xcb has copied or written the data when the call returns.
    std::vector<std::uint8_t> row(stride);
    for (std::int32_t y = top; y < bottom; ++y) {
        const std::uint8_t* source = pixels_ + std::size_t(y) * GetStride() + std::size_t(left) * 4;
        std::uint8_t* out = row.data();
        for (std::int32_t x = left; x < right; ++x, source += 4, out += bytes) {
            const std::uint32_t pixel = blue[source[0]] | green[source[1]] | red[source[2]];
            std::memcpy(out, &pixel, bytes);
        }
        xcb_put_image(server_, XCB_IMAGE_FORMAT_Z_PIXMAP, target, context, std::uint16_t(right - left), 1,
                      std::int16_t(left), std::int16_t(y), 0, depth_, std::uint32_t(stride), row.data());
    }
}

} // namespace QV::Windows
