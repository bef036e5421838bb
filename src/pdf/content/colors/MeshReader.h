// Shadings that are meshes: triangles and curved patches with a colour at each corner.
#pragma once

#include "base/Geometry.h"
#include "pdf/content/colors/ColorSpace.h"

namespace QV::PDF {

struct MeshVertex {
    qv_point place;
    /// Components of a colour, or what the shading's function makes one of.
    std::array<float, MostComponents> numbers{};
};

/// A surface over 4 × 4 points; the colours belong to (0, 0), (0, 3), (3, 3) and (3, 0).
struct MeshPatch {
    qv_point points[4][4];
    std::array<float, MostComponents> corners[4]{};
};

class IMeshReceiver {
public:
    virtual void AddTriangle(const MeshVertex& a, const MeshVertex& b, const MeshVertex& c) = 0;
    virtual void AddPatch(const MeshPatch& patch) = 0;

protected:
    ~IMeshReceiver() = default;
};

/// Reads a shading of type 4 to 7, in the order of painting. Each vertex has so many numbers. Data that break off give
/// what they have.
void ReadMesh(IStreamObject& shading, std::uint32_t numbers, IMeshReceiver& receiver);

} // namespace QV::PDF
