// The window that shows a film, and nothing else: pointer and keys are its parent's.
#pragma once

#include "../window/SharedPicture.h"
#include "Pipeline.h"
#include "system/MediaModule.h"

#include <gst/video/video.h>
#include <xcb/xcb.h>

#include <mutex>
#include <optional>

namespace QV::Films {

/// Each picture becomes the background of the window, so the server repaints it whatever the host is doing. It has a
/// connection of its own, and nobody minds when the window is gone with its parent.
class CVideoWindow {
public:
    CVideoWindow() = default;
    ~CVideoWindow() { Close(); }
    CVideoWindow(const CVideoWindow&) = delete;
    CVideoWindow& operator=(const CVideoWindow&) = delete;

    /// Without a parent it closes.
    void Place(const OS::SVideoPlace& place, bool full_screen);
    /// On any thread; here and above the picture is scaled, in its own proportions.
    void Show(Data<GstSample> picture);

private:
    struct SConverterDelete {
        void operator()(GstVideoConverter* converter) const { gst_video_converter_free(converter); }
    };

    bool Connect();
    void Close();
    xcb_window_t Create(xcb_window_t parent, const xcb_rectangle_t& place);
    void CoverScreen();
    xcb_rectangle_t GetSeenPart() const;
    void Draw();
    bool Resize(std::uint16_t width, std::uint16_t height);
    bool Convert();
    GstVideoConverter* CreateConverter() const;

    std::mutex mutex_;
    xcb_connection_t* server_ = nullptr;
    const xcb_screen_t* screen_ = nullptr;
    OS::SVideoPlace place_;
    /// The same as the window sees it, which may be smaller.
    GstVideoRectangle film_{};
    xcb_window_t window_ = 0;
    /// 0 unless it covers the screen.
    xcb_window_t full_screen_ = 0;

    Data<GstSample> sample_;
    std::optional<Windows::CSharedPicture> picture_;
    xcb_pixmap_t background_ = 0;
    xcb_gcontext_t context_ = 0;
    std::unique_ptr<GstVideoConverter, SConverterDelete> converter_;
    GstVideoInfo source_{};
    GstVideoInfo target_{};
};

} // namespace QV::Films
