#include "InputMethod.h"

#include "Window.h"
#include "base/Unicode.h"

#include <xcb-imdkit/encoding.h>

namespace QV::Windows {

static CInputMethod& Get(void* data)
{
    return *static_cast<CInputMethod*>(data);
}

std::unique_ptr<CInputMethod> CInputMethod::Create(CConnection& connection, int screen)
{
    const char* modifiers = std::getenv("XMODIFIERS");
    const std::string_view chosen = modifiers ? modifiers : "";
    const std::size_t name = chosen.find("@im=");
    if (name == std::string_view::npos || chosen.substr(name).starts_with("@im=none")) return nullptr;
    xcb_compound_text_init();
    xcb_xim_t* method = xcb_xim_create(connection.GetServer(), screen, nullptr);
    if (!method) return nullptr;
    std::unique_ptr<CInputMethod> input(new CInputMethod(connection, method));
    input->Open();
    return input;
}

CInputMethod::~CInputMethod()
{
    xcb_xim_close(method_);
    xcb_xim_destroy(method_);
}

void CInputMethod::Open()
{
    static const xcb_xim_im_callback callbacks = [] {
        xcb_xim_im_callback calls{};
        calls.forward_event = [](xcb_xim_t*, xcb_xic_t, xcb_key_press_event_t* event, void* data) {
            Get(data).connection_.OnReturnedKey(*event);
        };
        calls.commit_string = [](xcb_xim_t*, xcb_xic_t, std::uint32_t, char* text, std::uint32_t length, std::uint32_t*,
                                 std::size_t, void* data) { Get(data).OnCommit(text, length); };
        calls.disconnected = [](xcb_xim_t*, void* data) {
            Get(data).is_open_ = Get(data).is_creating_ = false;
            Get(data).context_ = 0;
        };
        return calls;
    }();
    xcb_xim_set_im_callback(method_, &callbacks, this);
    xcb_xim_set_use_utf8_string(method_, true);
    xcb_xim_set_use_compound_text(method_, true);
    const auto on_open = [](xcb_xim_t*, void* data) {
        Get(data).is_open_ = true;
        Get(data).CreateContext();
    };
    // Also when that program starts later.
    xcb_xim_open(method_, on_open, true, this);
}

void CInputMethod::CreateContext()
{
    if (!is_open_ || is_creating_ || !window_ || context_window_ == window_) return;
    if (context_) xcb_xim_destroy_ic(method_, std::exchange(context_, 0), nullptr, nullptr);
    is_creating_ = true;
    context_window_ = window_;
    std::uint32_t style = XCB_IM_PreeditPosition | XCB_IM_StatusNothing;
    xcb_xim_nested_list place = xcb_xim_create_nested_list(method_, XCB_XIM_XNSpotLocation, &place_, nullptr);
    const auto on_create = [](xcb_xim_t*, xcb_xic_t context, void* data) {
        CInputMethod& method = Get(data);
        method.is_creating_ = false;
        method.context_ = context;
        // The caret may be elsewhere by now.
        method.CreateContext();
        method.Place();
    };
    xcb_xim_create_ic(method_, on_create, this, XCB_XIM_XNInputStyle, &style, XCB_XIM_XNClientWindow, &window_,
                      XCB_XIM_XNFocusWindow, &window_, XCB_XIM_XNPreeditAttributes, &place, nullptr);
    std::free(place.data);
}

void CInputMethod::Place()
{
    if (!context_) return;
    if (!window_ || window_ != context_window_) {
        xcb_xim_unset_ic_focus(method_, context_);
        return;
    }
    xcb_xim_set_ic_focus(method_, context_);
    xcb_xim_nested_list place = xcb_xim_create_nested_list(method_, XCB_XIM_XNSpotLocation, &place_, nullptr);
    xcb_xim_set_ic_values(method_, context_, nullptr, nullptr, XCB_XIM_XNPreeditAttributes, &place, nullptr);
    std::free(place.data);
}

void CInputMethod::SetCaret(xcb_window_t window, std::int32_t x, std::int32_t y)
{
    const xcb_point_t place{std::int16_t(x), std::int16_t(y)};
    if (window == window_ && place.x == place_.x && place.y == place_.y) return;
    window_ = window;
    place_ = place;
    CreateContext();
    Place();
}

bool CInputMethod::TakeKey(const xcb_key_press_event_t& event)
{
    if (!context_ || event.event != window_ || context_window_ != window_) return false;
    xcb_key_press_event_t copy = event;
    return xcb_xim_forward_event(method_, context_, &copy);
}

void CInputMethod::OnCommit(const char* text, std::uint32_t length)
{
    if (xcb_xim_get_encoding(method_) == XCB_XIM_UTF8_STRING)
        return connection_.OnComposedText(window_, FromUtf8({text, length}));
    std::size_t size = 0;
    const Reply<char> converted(xcb_compound_text_to_utf8(text, length, &size));
    if (converted) connection_.OnComposedText(window_, FromUtf8({converted.get(), size}));
}

} // namespace QV::Windows
