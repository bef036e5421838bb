#include "SharedPicture.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

namespace QV::Windows {

CSharedPicture::CSharedPicture(xcb_connection_t* server, std::uint8_t depth, bool shares)
    : server_(server),
      depth_(depth),
      shares_(shares)
{}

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

void CSharedPicture::Put(xcb_window_t window, xcb_gcontext_t context, std::int32_t left, std::int32_t top,
                         std::int32_t right, std::int32_t bottom) const
{
    const auto width = std::uint16_t(right - left);
    if (segment_) {
        xcb_shm_put_image(server_, window, context, std::uint16_t(width_), std::uint16_t(height_), std::uint16_t(left),
                          std::uint16_t(top), width, std::uint16_t(bottom - top), std::int16_t(left), std::int16_t(top),
                          depth_, XCB_IMAGE_FORMAT_Z_PIXMAP, false, segment_, 0);
        return;
    }
    // Whole rows, as many as a request may hold.
    const std::size_t largest = std::size_t(xcb_get_maximum_request_length(server_)) * 4 - 64;
    const auto rows = std::int32_t(std::max<std::size_t>(largest / GetStride(), 1));
    for (std::int32_t y = top; y < bottom; y += rows) {
        const std::int32_t count = std::min(rows, bottom - y);
        xcb_put_image(server_, XCB_IMAGE_FORMAT_Z_PIXMAP, window, context, std::uint16_t(width_), std::uint16_t(count),
                      0, std::int16_t(y), 0, depth_, std::uint32_t(std::size_t(count) * GetStride()),
                      pixels_ + std::size_t(y) * GetStride());
    }
}

} // namespace QV::Windows
