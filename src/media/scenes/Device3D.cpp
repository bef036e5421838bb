/*
 * Passes a host's calls on to a surface from the system's 3D module and remembers whether a window
 * is bound to it. The surface lives as long as the device, while windows may come and go.
 * Resizing, clearing and presenting pass one check that throws without a window; binding buffers
 * goes past it.
 */
#include "media/scenes/Device3D.h"

#include "base/Numbers.h"
#include "platform/Log.h"
#include "system/Module.h"
#include "system/Surface3DModule.h"

namespace QV::Media3D {

namespace {

class CDevice final : public CRefCounter<IDevice> {
public:
    explicit CDevice(std::unique_ptr<OS::ISurface3D> surface) : surface_(std::move(surface)) {}

    // A failed attempt clears the flag too, even if an earlier window was bound.
    void CreateSurface(std::uintptr_t window) override { has_window_ = surface_->BindWindow(window); }
    void ReleaseSurface() override
    {
        surface_->ReleaseWindow();
        has_window_ = false;
    }
    void Resize(const qv_rect& place) override
    {
        const auto width = ClampTo<std::uint32_t>(place.width), height = ClampTo<std::uint32_t>(place.height);
        // The viewport counts from the bottom, `place.y` from the top: with a height of 600, a `y`
        // of 600 gives 0 and a `y` of 500 gives 100. If resizing fails, the viewport isn't
        // touched.
        if (GetSurface().Resize(width, height))
            surface_->SetViewport(float(place.x), float(height - place.y), float(width), float(height));
    }
    void Clear(const std::optional<CColorValue>& color) override
    {
        const CColorValue value = color ? color->ToRGBA() : CColorValue(ColorKind::RGBA, {0, 0, 0, 1});
        const auto parts = value.GetFloats();
        GetSurface().Clear({parts[0], parts[1], parts[2], parts[3]});
    }
    void Present() override { GetSurface().Present(); }
    std::optional<std::uint32_t> BindMesh(MeshKind kind, std::span<const SMeshSubset> subsets) override
    {
        for (const SMeshSubset& subset : subsets)
            if (subset.vertices) surface_->BindBuffers(subset.vertices, subset.stride, subset.indices);
        // OpenGL's own numbers for its kinds of primitives, ready for the host's draw call.
        constexpr std::uint32_t points = 0, lines = 1, triangles = 4;
        switch (kind) {
        case MeshKind::Triangles: return triangles;
        case MeshKind::Lines: return lines;
        case MeshKind::Points: return points;
        }
        // Reached by a number outside the enum; the buffers are bound even then.
        return std::nullopt;
    }

private:
    OS::ISurface3D& GetSurface()
    {
        if (!has_window_) ThrowError(Error::InvalidUse);
        return *surface_;
    }

    std::unique_ptr<OS::ISurface3D> surface_;
    bool has_window_ = false;
};

} // namespace

ISmartPtr<IDevice> CreateDevice()
{
    const auto* module = OS::OpenModule<OS::Surface3DModule>();
    std::unique_ptr<OS::ISurface3D> surface = module ? module->create() : nullptr;
    if (surface) return MakeRef<CDevice>(std::move(surface));
    Log::WriteLine(1, "OpenGL is not available");
    return nullptr;
}

} // namespace QV::Media3D
