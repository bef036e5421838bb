// Draws 3D content into a host's window.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <span>

namespace QV::Media3D {

enum class MeshKind : std::uint32_t { Triangles = 0, Lines = 1, Points = 2 };

/// Buffers that the host has made with OpenGL, by their numbers; 0 for none.
struct SMeshSubset {
    std::uint32_t vertices = 0;
    /// Bytes from one vertex to the next.
    std::uint32_t stride = 0;
    /// Of 16 bits each.
    std::uint32_t indices = 0;
};

/// A surface in a window, and the context of OpenGL that draws on it: each call leaves that the current one of the
/// thread, and hosts make their buffers and draw in between. Without a surface only binding works, all else is code
/// 0x4008.
class IDevice : public IRefObject {
public:
    /// `window` is the number of the host's window. The surface has no size yet. None for a window that isn't there.
    virtual void CreateSurface(std::uintptr_t window) = 0;
    virtual void ReleaseSurface() = 0;
    /// Pixels with colour and depth, in whole numbers; the window shows them as large as it is. `place` has the lower
    /// left corner of the viewport, counted from the top: {0, height, width, height} for all of it. A size that can't
    /// be had leaves nothing to draw on.
    virtual void Resize(const qv_rect& place) = 0;
    /// Opaque black without a colour. All depths become 1.
    virtual void Clear(const std::optional<CColorValue>& color) = 0;
    virtual void Present() = 0;
    /// Vertices for the first input, and their indices; the last subset that has vertices counts. Answers what draws
    /// them, such as GL_TRIANGLES; nothing for other kinds.
    virtual std::optional<std::uint32_t> BindMesh(MeshKind kind, std::span<const SMeshSubset> subsets) = 0;

protected:
    ~IDevice() = default;
};

/// Null, and a line in the log, where there is no OpenGL.
ISmartPtr<IDevice> CreateDevice();

} // namespace QV::Media3D
