// What the module for 3D content offers: OpenGL in a window of the host's.
#pragma once

#include <cstdint>
#include <memory>

namespace QV::OS {

/// Draws on a surface of any size, which the window shows as large as it is itself. Each function makes the surface's
/// context of OpenGL the current one of the thread.
class ISurface3D {
public:
    virtual ~ISurface3D() = default;
    /// In the place of the window before. False when nothing can be drawn there.
    virtual bool BindWindow(std::uintptr_t window) = 0;
    virtual void ReleaseWindow() = 0;
    /// A colour and a depth for each pixel. False, and none is left, for a size that can't be had.
    virtual bool Resize(std::uint32_t width, std::uint32_t height) = 0;
    /// In pixels, from the lower left corner.
    virtual void SetViewport(float x, float y, float width, float height) = 0;
    /// Red, green, blue and opacity.
    virtual void Clear(const float (&color)[4]) = 0;
    virtual void Present() = 0;
    /// Buffers of this context, for the draws that follow. 0 leaves that of the indices as it is.
    virtual void BindBuffers(std::uint32_t vertices, std::uint32_t stride, std::uint32_t indices) = 0;
};

struct Surface3DModule {
    static constexpr const char* Name = "surface3d";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// Null without a screen, or without OpenGL 3.2.
    std::unique_ptr<ISurface3D> (*create)();
};

} // namespace QV::OS
