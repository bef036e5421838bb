#include "system/DialogModule.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

namespace {

using QV::OS::SDialog;

class CDialogWindow {
public:
    CDialogWindow(Display* display, const SDialog& dialog) : display_(display), dialog_(dialog)
    {
        const int screen = DefaultScreen(display_);
        const int left = (DisplayWidth(display_, screen) - dialog_.width) / 2;
        const int top = (DisplayHeight(display_, screen) - dialog_.height) / 2;
        window_ = XCreateSimpleWindow(display_, RootWindow(display_, screen), left, top, unsigned(dialog_.width),
                                      unsigned(dialog_.height), 0, 0, WhitePixel(display_, screen));
        image_ = XCreateImage(display_, DefaultVisual(display_, screen), unsigned(DefaultDepth(display_, screen)),
                              ZPixmap, 0, reinterpret_cast<char*>(const_cast<std::uint32_t*>(dialog_.pixels)),
                              unsigned(dialog_.width), unsigned(dialog_.height), 32, dialog_.stride);
        Describe();
        XSelectInput(display_, window_, ExposureMask | ButtonReleaseMask | KeyPressMask);
        XMapRaised(display_, window_);
    }
    ~CDialogWindow()
    {
        if (image_) {
            // The pixels are the caller's.
            image_->data = nullptr;
            XDestroyImage(image_);
        }
        XDestroyWindow(display_, window_);
    }
    CDialogWindow(const CDialogWindow&) = delete;
    CDialogWindow& operator=(const CDialogWindow&) = delete;

    int WaitForAnswer()
    {
        for (XEvent event;;) {
            XNextEvent(display_, &event);
            int answer = -1;
            if (event.type == Expose)
                Paint();
            else if (event.type == ButtonRelease)
                answer = FindButton(event.xbutton.x, event.xbutton.y);
            else if (event.type == KeyPress)
                answer = FindButton(XLookupKeysym(&event.xkey, 0));
            else if (event.type == ClientMessage && Atom(event.xclient.data.l[0]) == close_)
                answer = dialog_.cancel_button;
            if (answer < 0) continue;
            if (!dialog_.press || !dialog_.press(answer)) return answer;
            Paint();
        }
    }

private:
    /// What window managers want to know.
    void Describe()
    {
        const auto atom = [&](const char* name) { return XInternAtom(display_, name, False); };
        const auto* caption = reinterpret_cast<const unsigned char*>(dialog_.caption.data());
        for (const Atom name : {atom("_NET_WM_NAME"), XA_WM_NAME})
            XChangeProperty(display_, window_, name, atom("UTF8_STRING"), 8, PropModeReplace, caption,
                            int(dialog_.caption.size()));
        const Atom kind = atom("_NET_WM_WINDOW_TYPE_DIALOG");
        XChangeProperty(display_, window_, atom("_NET_WM_WINDOW_TYPE"), XA_ATOM, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(&kind), 1);
        XSizeHints size{};
        size.flags = PMinSize | PMaxSize | PPosition;
        size.min_width = size.max_width = dialog_.width;
        size.min_height = size.max_height = dialog_.height;
        XSetWMNormalHints(display_, window_, &size);
        if (dialog_.owner) XSetTransientForHint(display_, window_, Window(dialog_.owner));
        close_ = atom("WM_DELETE_WINDOW");
        XSetWMProtocols(display_, window_, &close_, 1);
    }
    void Paint()
    {
        const GC context = DefaultGC(display_, DefaultScreen(display_));
        if (image_)
            XPutImage(display_, window_, context, image_, 0, 0, 0, 0, unsigned(dialog_.width),
                      unsigned(dialog_.height));
    }
    int FindButton(int x, int y) const
    {
        for (std::size_t index = 0; index < dialog_.buttons.size(); ++index) {
            const SDialog::SButton& button = dialog_.buttons[index];
            if (x >= button.left && x < button.left + button.width && y >= button.top && y < button.top + button.height)
                return int(index);
        }
        return -1;
    }
    int FindButton(KeySym key) const
    {
        if (key == XK_Return || key == XK_KP_Enter || key == XK_space) return dialog_.default_button;
        return key == XK_Escape ? dialog_.cancel_button : -1;
    }

    Display* display_;
    const SDialog& dialog_;
    Window window_ = 0;
    XImage* image_ = nullptr;
    Atom close_ = 0;
};

int Show(const SDialog& dialog)
{
    Display* display = XOpenDisplay(nullptr);
    if (!display) return -1;
    // Our pixels fit the screens of today; others can't show them.
    const bool fits = DefaultDepth(display, DefaultScreen(display)) >= 24;
    const int answer = fits ? CDialogWindow(display, dialog).WaitForAnswer() : -1;
    XCloseDisplay(display);
    return answer;
}

} // namespace

extern "C" __attribute__((visibility("default"))) const QV::OS::SDialogModule* GetModuleTable()
{
    static const QV::OS::SDialogModule table{QV::OS::SDialogModule::Version, &Show};
    return &table;
}
