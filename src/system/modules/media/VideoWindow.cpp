/*
 * Shows film pictures in an X11 window inside one of the host's, or in a second window over the
 * whole screen. The host's calls place these windows, while pictures come from the pipeline's
 * threads; one mutex guards both ways, and both lead to Draw. This fits the buffers to the
 * window's size, scales the last picture into shared memory and makes it the window's background.
 * So the server can repaint uncovered parts by itself, and no events need handling.
 */
#include "VideoWindow.h"

#include "../window/Connection.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string>

namespace QV::Films {

using Windows::Reply;

bool CVideoWindow::Connect()
{
    // A broken connection is closed and made again. XCB gives an object even when it fails, so
    // null alone would tell nothing.
    if (server_ && !xcb_connection_has_error(server_)) return true;
    Close();
    int screen = 0;
    server_ = xcb_connect(nullptr, &screen);
    screen_ = xcb_connection_has_error(server_) ? nullptr : Windows::CSharedPicture::FindScreen(server_, screen);
    if (screen_) return true;
    Close();
    return false;
}

/// The server takes the windows along.
void CVideoWindow::Close()
{
    // Goes first, as it was made with the connection that ends below.
    picture_.reset();
    if (server_) xcb_disconnect(server_);
    server_ = nullptr;
    // These numbers mean nothing to a later connection. At 0 the next Place makes new windows.
    window_ = full_screen_ = 0;
    background_ = context_ = 0;
}

void CVideoWindow::Place(const OS::SVideoPlace& place, bool full_screen)
{
    const std::lock_guard lock(mutex_);
    const OS::SVideoPlace old = std::exchange(place_, place);
    if (!place.parent) return Close();
    if (!Connect()) return;
    const bool is_new = place.parent != old.parent || !window_;
    const GstVideoRectangle old_film = film_;
    const xcb_rectangle_t box = GetSeenPart();
    // Relative to the window: a film at 10 in a window at 10 starts at 0. One that begins at -500
    // in a window cut off at 0 keeps its -500.
    film_ = {place.left - box.x, place.top - box.y, std::max(place.width, 1), std::max(place.height, 1)};
    const bool is_other_part = std::memcmp(&film_, &old_film, sizeof film_) != 0;
    // The converter has the old part of the film built in.
    if (is_other_part) converter_ = nullptr;
    if (is_new) {
        if (window_) xcb_destroy_window(server_, window_);
        window_ = Create(xcb_window_t(place.parent), box);
        xcb_map_window(server_, window_);
    } else {
        const std::uint32_t values[] = {std::uint32_t(box.x), std::uint32_t(box.y), box.width, box.height};
        constexpr std::uint16_t changes =
            XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT;
        xcb_configure_window(server_, window_, changes, values);
    }
    const bool is_other_window = full_screen != (full_screen_ != 0);
    if (is_other_window && full_screen) CoverScreen();
    if (is_other_window && !full_screen) xcb_destroy_window(server_, std::exchange(full_screen_, 0));
    // A mere move needs no drawing, because the background goes along with the window.
    if (is_new || is_other_part || is_other_window) Draw();
    xcb_flush(server_);
}

/// Who zooms in makes films larger than any screen. Of these the window takes only what its parent shows.
xcb_rectangle_t CVideoWindow::GetSeenPart() const
{
    // X11 has 16 bits for coordinates.
    constexpr std::int32_t last = 32767;
    std::int32_t left = std::clamp(place_.left, -last, last), top = std::clamp(place_.top, -last, last);
    std::int32_t width = place_.width, height = place_.height;
    if (width > screen_->width_in_pixels || height > screen_->height_in_pixels) {
        const auto question = xcb_get_geometry(server_, xcb_window_t(place_.parent));
        const Reply<xcb_get_geometry_reply_t> parent(xcb_get_geometry_reply(server_, question, nullptr));
        // In 64 bits, as the sum may not fit into 32.
        const std::int64_t right = std::int64_t(place_.left) + width, bottom = std::int64_t(place_.top) + height;
        left = std::max(left, 0), top = std::max(top, 0);
        // A film 4000 wide at -500 ends at 3500. In a parent 1200 wide the window starts at 0 and
        // is 1200 wide.
        width = parent ? std::int32_t(std::min<std::int64_t>(right, parent->width) - left) : 0;
        height = parent ? std::int32_t(std::min<std::int64_t>(bottom, parent->height) - top) : 0;
        // Nothing is to be seen, but X11 refuses empty windows: one pixel outside the parent
        // stands in.
        if (width <= 0 || height <= 0) return {-1, -1, 1, 1};
    }
    return {std::int16_t(left), std::int16_t(top), std::uint16_t(std::clamp(width, 1, last)),
            std::uint16_t(std::clamp(height, 1, last))};
}

xcb_window_t CVideoWindow::Create(xcb_window_t parent, const xcb_rectangle_t& place)
{
    const xcb_window_t window = xcb_generate_id(server_);
    // In the order of the mask's bits, which the protocol demands.
    const std::uint32_t values[] = {screen_->black_pixel, 0, screen_->default_colormap};
    xcb_create_window(server_, screen_->root_depth, window, parent, place.x, place.y, place.width, place.height, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, screen_->root_visual,
                      XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_COLORMAP, values);
    return window;
}

void CVideoWindow::CoverScreen()
{
    full_screen_ = Create(screen_->root, {0, 0, screen_->width_in_pixels, screen_->height_in_pixels});
    const auto get_atom = [&](const char* name) {
        const auto question =
            xcb_intern_atom(server_, false, std::uint16_t(std::char_traits<char>::length(name)), name);
        const Reply<xcb_intern_atom_reply_t> answer(xcb_intern_atom_reply(server_, question, nullptr));
        return answer ? answer->atom : xcb_atom_t(XCB_ATOM_NONE);
    };
    const auto set = [&](xcb_atom_t name, xcb_atom_t type, std::span<const std::uint32_t> values) {
        xcb_change_property(server_, XCB_PROP_MODE_REPLACE, full_screen_, name, type, 32, std::uint32_t(values.size()),
                            values.data());
    };
    const std::uint32_t state[] = {get_atom("_NET_WM_STATE_FULLSCREEN")};
    set(get_atom("_NET_WM_STATE"), XCB_ATOM_ATOM, state);
    // The host goes on getting the keys: "input" is false, and the window comes up as if nobody had asked for it.
    constexpr std::uint32_t has_input = 1;
    const std::uint32_t hints[9] = {has_input, false};
    set(XCB_ATOM_WM_HINTS, XCB_ATOM_WM_HINTS, hints);
    const std::uint32_t never[] = {0};
    set(get_atom("_NET_WM_USER_TIME"), XCB_ATOM_CARDINAL, never);
    // Comes after the properties, since window managers read them when a window appears.
    xcb_map_window(server_, full_screen_);
}

void CVideoWindow::Show(Data<GstSample> picture)
{
    if (!picture) return;
    const std::lock_guard lock(mutex_);
    // Kept after drawing, so that Place can draw it again while the film is paused.
    sample_ = std::move(picture);
    Draw();
}

void CVideoWindow::Draw()
{
    // A reference, so that setting it to 0 below clears the member itself.
    xcb_window_t& window = full_screen_ ? full_screen_ : window_;
    if (!window || !sample_) return;
    // Window managers have the last word on the size of a screen.
    const Reply<xcb_get_geometry_reply_t> size(
        xcb_get_geometry_reply(server_, xcb_get_geometry(server_, window), nullptr));
    // The window is gone, perhaps along with its parent. The next Place makes a new one.
    if (!size) window = 0;
    if (!size || !Resize(size->width, size->height) || !Convert()) return;
    picture_->Put(background_, context_, 0, 0, size->width, size->height);
    xcb_change_window_attributes(server_, window, XCB_CW_BACK_PIXMAP, &background_);
    // A width and height of 0 mean all of the window, which is filled with the new background.
    xcb_clear_area(server_, false, window, 0, 0, 0, 0);
    // Until this answer the server may still be reading the picture.
    Reply<void>(xcb_get_input_focus_reply(server_, xcb_get_input_focus(server_), nullptr));
    while (xcb_generic_event_t* event = xcb_poll_for_event(server_)) Reply<void>{event};
}

bool CVideoWindow::Resize(std::uint16_t width, std::uint16_t height)
{
    if (!picture_) picture_.emplace(server_, *screen_);
    if (picture_->GetWidth() == width && picture_->GetHeight() == height) return true;
    // It was made for the old size.
    converter_ = nullptr;
    if (background_) {
        xcb_free_gc(server_, context_);
        xcb_free_pixmap(server_, background_);
        // Cleared at once: if the next step fails, a later call must not free it again.
        background_ = 0;
    }
    if (!picture_->Resize(width, height)) return false;
    background_ = xcb_generate_id(server_);
    context_ = xcb_generate_id(server_);
    xcb_create_pixmap(server_, screen_->root_depth, background_, screen_->root, width, height);
    xcb_create_gc(server_, context_, background_, 0, nullptr);
    gst_video_info_set_format(&target_, GST_VIDEO_FORMAT_BGRx, width, height);
    return true;
}

/// In the middle of its place, as large as it can be.
static GstVideoRectangle KeepProportions(const GstVideoInfo& film, const GstVideoRectangle& place)
{
    // Pixels needn't be square: 720 x 576 with pixels of 16:15 has a shape of 4:3. In a place of
    // 1000 x 500 that gives 667 x 500, with 166 free on the left. The limit of 1e9 keeps extreme
    // shapes within an int.
    const double shape = double(film.width) * film.par_n / (double(film.height) * film.par_d);
    const int width = std::clamp(int(std::min(place.h * shape + 0.5, 1e9)), 1, place.w);
    const int height = std::clamp(int(std::min(place.w / shape + 0.5, 1e9)), 1, place.h);
    return {place.x + (place.w - width) / 2, place.y + (place.h - height) / 2, width, height};
}

namespace {

/// Of one direction: what the window shows of a film, and the part of the film that this is.
struct SPart {
    // For a film 4000 long at -500, a window of 1200 and a source of 1920 pixels: start is 0,
    // length 1200, source_start 500 * 1920 / 4000 = 240 and source_length 576. The limits leave at
    // least one pixel on both sides, even for a film outside the window.
    SPart(int film_start, int film_length, int window_length, int source)
        : start(std::clamp(film_start, 0, window_length - 1)),
          length(std::clamp(film_start + film_length, start + 1, window_length) - start),
          source_start(std::clamp(Scale(start - film_start, film_length, source), 0, source - 1)),
          source_length(std::clamp(Scale(length, film_length, source), 1, source - source_start))
    {}
    static int Scale(int distance, int from, int to) { return int(std::int64_t(distance) * to / from); }

    // The constructor computes each from those before it, so this order must stay.
    int start, length, source_start, source_length;
};

} // namespace

GstVideoConverter* CVideoWindow::CreateConverter() const
{
    const GstVideoRectangle window{0, 0, target_.width, target_.height};
    const GstVideoRectangle film = KeepProportions(source_, full_screen_ ? window : film_);
    const SPart x(film.x, film.w, window.w, source_.width), y(film.y, film.h, window.h, source_.height);
    GstStructure* options = gst_structure_new(
        "options", GST_VIDEO_CONVERTER_OPT_SRC_X, G_TYPE_INT, x.source_start, GST_VIDEO_CONVERTER_OPT_SRC_Y, G_TYPE_INT,
        y.source_start, GST_VIDEO_CONVERTER_OPT_SRC_WIDTH, G_TYPE_INT, x.source_length,
        GST_VIDEO_CONVERTER_OPT_SRC_HEIGHT, G_TYPE_INT, y.source_length, GST_VIDEO_CONVERTER_OPT_DEST_X, G_TYPE_INT,
        x.start, GST_VIDEO_CONVERTER_OPT_DEST_Y, G_TYPE_INT, y.start, GST_VIDEO_CONVERTER_OPT_DEST_WIDTH, G_TYPE_INT,
        x.length, GST_VIDEO_CONVERTER_OPT_DEST_HEIGHT, G_TYPE_INT, y.length, GST_VIDEO_CONVERTER_OPT_RESAMPLER_METHOD,
        GST_TYPE_VIDEO_RESAMPLER_METHOD, GST_VIDEO_RESAMPLER_METHOD_LINEAR, nullptr);
    // The converter takes over the options.
    return gst_video_converter_new(&source_, &target_, options);
}

bool CVideoWindow::Convert()
{
    GstVideoInfo source;
    if (!gst_video_info_from_caps(&source, gst_sample_get_caps(sample_.get()))) return false;
    // Place and Resize drop the converter when their part changes; here a new format of the film
    // does the same.
    if (!converter_ || !gst_video_info_is_equal(&source, &source_)) {
        source_ = source;
        // Converters ask for that.
        target_.fps_n = source.fps_n;
        target_.fps_d = source.fps_d;
        converter_.reset(CreateConverter());
        if (!converter_) return false;
    }
    GstVideoFrame from, to;
    if (!gst_video_frame_map(&from, &source, gst_sample_get_buffer(sample_.get()), GST_MAP_READ)) return false;
    // Wraps the shared picture's own memory, so the converter writes straight into it. Without a
    // function to free it, the memory stays when the buffer goes.
    const Data<GstBuffer> pixels(gst_buffer_new_wrapped_full(GstMemoryFlags(0), picture_->GetPixels(), target_.size, 0,
                                                             target_.size, nullptr, nullptr));
    const bool is_mapped = gst_video_frame_map(&to, &target_, pixels.get(), GST_MAP_WRITE);
    if (is_mapped) {
        gst_video_converter_frame(converter_.get(), &from, &to);
        gst_video_frame_unmap(&to);
    }
    // Needed even if the target could not be mapped.
    gst_video_frame_unmap(&from);
    return is_mapped;
}

} // namespace QV::Films
