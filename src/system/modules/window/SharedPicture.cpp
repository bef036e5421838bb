#include "SharedPicture.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

namespace QV::Windows {

static bool HasSharedMemory(xcb_connection_t* server)
{
    const auto* extension = xcb_get_extension_data(server, &xcb_shm_id);
    return extension && extension->present;
}

CSharedPicture::CSharedPicture(xcb_connection_t* server) : server_(server), shares_(HasSharedMemory(server)) {}

xcb_screen_t* CSharedPicture::FindScreen(xcb_connection_t* server, int number)
{
    auto screens = xcb_setup_roots_iterator(xcb_get_setup(server));
    for (; screens.rem > 1 && number > 0; --number) xcb_screen_next(&screens);
    const bool has_depth = screens.data && screens.data->root_depth == Depth;
    auto formats = xcb_setup_pixmap_formats_iterator(xcb_get_setup(server));
    for (; has_depth && formats.rem > 0; xcb_format_next(&formats))
        if (formats.data->depth == Depth) return formats.data->bits_per_pixel == 32 ? screens.data : nullptr;
    return nullptr;
}

CSharedPicture::~CSharedPicture()
{
    Release();
}

void CSharedPicture::Release()
{
    if (segment_) {
        xcb_shm_detach(server_, segment_);
        ::shmdt(pixels_);
    }
    segment_ = 0;
    pixels_ = nullptr;
    own_pixels_ = {};
    width_ = height_ = 0;
}

bool CSharedPicture::Share(std::size_t size)
{
    const int id = ::shmget(IPC_PRIVATE, size, IPC_CREAT | 0600);
    if (id < 0) return false;
    void* memory = ::shmat(id, nullptr, 0);
    xcb_generic_error_t* error = nullptr;
    const bool is_mapped = memory != reinterpret_cast<void*>(-1);
    if (is_mapped) {
        segment_ = xcb_generate_id(server_);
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
        std::memcpy(pixels_ + std::size_t(y) * GetStride() + start, pixels + std::size_t(y) * stride + start,
                    std::size_t(right - left) * 4);
    }
}

void CSharedPicture::Put(xcb_drawable_t target, xcb_gcontext_t context, std::int32_t left, std::int32_t top,
                         std::int32_t right, std::int32_t bottom) const
{
    const auto width = std::uint16_t(right - left);
    if (segment_) {
        xcb_shm_put_image(server_, target, context, std::uint16_t(width_), std::uint16_t(height_), std::uint16_t(left),
                          std::uint16_t(top), width, std::uint16_t(bottom - top), std::int16_t(left), std::int16_t(top),
                          Depth, XCB_IMAGE_FORMAT_Z_PIXMAP, false, segment_, 0);
        return;
    }
    // Whole rows, as many as a request may hold.
    const std::size_t largest = std::size_t(xcb_get_maximum_request_length(server_)) * 4 - 64;
    const auto rows = std::int32_t(std::max<std::size_t>(largest / GetStride(), 1));
    for (std::int32_t y = top; y < bottom; y += rows) {
        const std::int32_t count = std::min(rows, bottom - y);
        xcb_put_image(server_, XCB_IMAGE_FORMAT_Z_PIXMAP, target, context, std::uint16_t(width_), std::uint16_t(count),
                      0, std::int16_t(y), 0, Depth, std::uint32_t(std::size_t(count) * GetStride()),
                      pixels_ + std::size_t(y) * GetStride());
    }
}

} // namespace QV::Windows
