#define GL_GLEXT_PROTOTYPES
#define EGL_NO_X11

#include "system/Surface3DModule.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/glcorearb.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

namespace QV::OS {

namespace {

template<class Reply>
using ReplyPtr = std::unique_ptr<Reply, decltype(&std::free)>;

/// What is drawn: pixels of our own, since those of a window change their size whenever they like.
class CDrawnPixels {
public:
    CDrawnPixels() = default;
    CDrawnPixels(const CDrawnPixels&) = delete;
    CDrawnPixels& operator=(const CDrawnPixels&) = delete;

    explicit operator bool() const { return framebuffer_ != 0; }
    void Release()
    {
        glDeleteFramebuffers(1, &framebuffer_);
        glDeleteRenderbuffers(2, buffers_);
        framebuffer_ = buffers_[0] = buffers_[1] = 0;
    }
    bool Create(std::uint32_t width, std::uint32_t height)
    {
        Release();
        GLint largest = 0;
        glGetIntegerv(GL_MAX_RENDERBUFFER_SIZE, &largest);
        if (!width || !height || std::max(width, height) > std::uint32_t(largest)) return false;
        width_ = GLint(width), height_ = GLint(height);
        glGenFramebuffers(1, &framebuffer_);
        glGenRenderbuffers(2, buffers_);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
        const std::pair<GLenum, GLenum> parts[] = {{GL_COLOR_ATTACHMENT0, GL_RGBA8},
                                                   {GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH24_STENCIL8}};
        for (std::size_t part = 0; part < 2; ++part) {
            glBindRenderbuffer(GL_RENDERBUFFER, buffers_[part]);
            glRenderbufferStorage(GL_RENDERBUFFER, parts[part].second, width_, height_);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, parts[part].first, GL_RENDERBUFFER, buffers_[part]);
        }
        if (glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE) return true;
        Release();
        return false;
    }
    /// Hosts may have drawn on pixels of their own meanwhile.
    void Bind() const { glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_); }
    /// Into the window's own, stretched to its size.
    void CopyTo(GLint width, GLint height) const
    {
        Bind();
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
        // A context that began without a window draws nowhere in it.
        glDrawBuffer(GL_BACK);
        glBlitFramebuffer(0, 0, width_, height_, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_LINEAR);
        Bind();
    }

private:
    GLuint framebuffer_ = 0;
    GLuint buffers_[2]{};
    GLint width_ = 0, height_ = 0;
};

class CSurface3D final : public ISurface3D {
public:
    CSurface3D() = default;
    CSurface3D(const CSurface3D&) = delete;
    CSurface3D& operator=(const CSurface3D&) = delete;
    ~CSurface3D() override
    {
        if (display_ != EGL_NO_DISPLAY) {
            eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
            eglTerminate(display_);
        }
        xcb_disconnect(connection_);
    }

    bool Open()
    {
        const auto get_display =
            reinterpret_cast<PFNEGLGETPLATFORMDISPLAYPROC>(eglGetProcAddress("eglGetPlatformDisplay"));
        if (xcb_connection_has_error(connection_) || !get_display) return false;
        display_ = get_display(EGL_PLATFORM_XCB_EXT, connection_, nullptr);
        if (!eglInitialize(display_, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API)) return false;
        // Which pixels a window has is only known when it comes.
        constexpr EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 2, EGL_NONE};
        context_ = eglCreateContext(display_, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, version);
        if (context_ == EGL_NO_CONTEXT || !MakeCurrent() || !HasExtension("GL_ARB_vertex_attrib_binding")) return false;
        GLuint inputs = 0;
        glGenVertexArrays(1, &inputs);
        glBindVertexArray(inputs);
        return true;
    }

    bool BindWindow(std::uintptr_t window) override
    {
        ReleaseWindow();
        window_ = xcb_window_t(window);
        const EGLConfig config = FindConfig();
        if (!config) return false;
        surface_ = eglCreatePlatformWindowSurface(display_, config, &window_, nullptr);
        if (surface_ == EGL_NO_SURFACE) return false;
        if (!MakeCurrent()) {
            ReleaseWindow();
            return false;
        }
        eglSwapInterval(display_, 0);
        return true;
    }

    void ReleaseWindow() override
    {
        // The window may be gone already; without it the context can always be had.
        const EGLSurface surface = std::exchange(surface_, EGL_NO_SURFACE);
        if (MakeCurrent()) pixels_.Release();
        if (surface != EGL_NO_SURFACE) eglDestroySurface(display_, surface);
    }

    bool Resize(std::uint32_t width, std::uint32_t height) override
    {
        return MakeCurrent() && pixels_.Create(width, height);
    }

    void SetViewport(float x, float y, float width, float height) override
    {
        if (!MakeCurrent()) return;
        glViewport(GLint(x), GLint(y), GLsizei(width), GLsizei(height));
        glDepthRange(0, 1);
    }

    void Clear(const float (&color)[4]) override
    {
        if (!MakeCurrent() || !pixels_) return;
        pixels_.Bind();
        // All of it, whatever the last drawing was kept from.
        glDisable(GL_SCISSOR_TEST);
        glColorMask(true, true, true, true);
        glDepthMask(true);
        glStencilMask(~0u);
        glClearBufferfv(GL_COLOR, 0, color);
        glClearBufferfi(GL_DEPTH_STENCIL, 0, 1, 0);
    }

    void Present() override
    {
        if (!MakeCurrent() || !pixels_) return;
        const ReplyPtr<xcb_get_geometry_reply_t> size(
            xcb_get_geometry_reply(connection_, xcb_get_geometry(connection_, window_), nullptr), &std::free);
        if (!size) return;
        glDisable(GL_SCISSOR_TEST);
        pixels_.CopyTo(size->width, size->height);
        eglSwapBuffers(display_, surface_);
        xcb_flush(connection_);
    }

    void BindBuffers(std::uint32_t vertices, std::uint32_t stride, std::uint32_t indices) override
    {
        if (!MakeCurrent()) return;
        glBindVertexBuffer(0, vertices, 0, GLsizei(stride));
        if (indices) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    }

private:
    bool MakeCurrent() { return eglMakeCurrent(display_, surface_, surface_, context_); }

    static bool HasExtension(std::string_view name)
    {
        GLint count = 0;
        glGetIntegerv(GL_NUM_EXTENSIONS, &count);
        for (GLint index = 0; index < count; ++index)
            if (reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, GLuint(index))) == name) return true;
        return false;
    }

    /// With the pixels of the window; null for no window. Not every driver has one for windows with alpha, though they
    /// take any that has alpha, too.
    EGLConfig FindConfig() const
    {
        const ReplyPtr<xcb_get_window_attributes_reply_t> attributes(
            xcb_get_window_attributes_reply(connection_, xcb_get_window_attributes(connection_, window_), nullptr),
            &std::free);
        if (!attributes) return nullptr;
        constexpr EGLint wishes[] = {EGL_SURFACE_TYPE, EGL_WINDOW_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_NONE};
        EGLConfig configs[256];
        EGLint count = 0;
        eglChooseConfig(display_, wishes, configs, 256, &count);
        EGLConfig with_alpha = nullptr;
        for (EGLint index = 0; index < count; ++index) {
            EGLint visual = 0, alpha = 0;
            eglGetConfigAttrib(display_, configs[index], EGL_NATIVE_VISUAL_ID, &visual);
            if (xcb_visualid_t(visual) == attributes->visual) return configs[index];
            eglGetConfigAttrib(display_, configs[index], EGL_ALPHA_SIZE, &alpha);
            if (alpha == 8 && !with_alpha) with_alpha = configs[index];
        }
        return with_alpha;
    }

    xcb_connection_t* connection_ = xcb_connect(nullptr, nullptr);
    EGLDisplay display_ = EGL_NO_DISPLAY;
    EGLContext context_ = EGL_NO_CONTEXT;
    EGLSurface surface_ = EGL_NO_SURFACE;
    xcb_window_t window_ = 0;
    CDrawnPixels pixels_;
};

std::unique_ptr<ISurface3D> Create()
{
    auto surface = std::make_unique<CSurface3D>();
    if (!surface->Open()) return nullptr;
    return surface;
}

} // namespace

} // namespace QV::OS

extern "C" __attribute__((visibility("default"))) const QV::OS::Surface3DModule* GetModuleTable()
{
    static constexpr QV::OS::Surface3DModule table{QV::OS::Surface3DModule::Version, &QV::OS::Create};
    return &table;
}
