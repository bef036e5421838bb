// What the nodes of a 3D scene are made of. Pictures of textures and the triangles of meshes aren't read.
#pragma once

#include "media/scenes/SceneNodes.h"
#include "platform/graphics/ColorValue.h"

namespace QV::U3D {

class IResource : public IRefObject {
public:
    virtual std::u16string GetName() const = 0;

protected:
    ~IResource() = default;
};

/// The number is what `GetKind` says.
template<class T, std::uint32_t Number>
class IResourceWith : public IResource {
public:
    using Properties = T;
    static constexpr std::uint32_t Kind = Number;

    virtual const T& GetProperties() const = 0;
    virtual void SetProperties(const T& properties) = 0;

protected:
    ~IResourceWith() = default;
};

struct SLight {
    std::uint32_t type = 0;
    std::uint32_t attributes = 1;
    CColorValue color{ColorKind::RGBA, {.75f, .75f, .75f, 1}};
    /// By distance: constant, linear, quadratic.
    std::array<float, 3> attenuation{1, 0, 0};
    float spot_angle = 0;
    float intensity = 1;
};
class ILightResource : public IResourceWith<SLight, 1> {};

/// What is drawn into a view, each pass over the one before.
struct SRenderPass {
    std::u16string root_node;
    std::uint32_t attributes = 0;
    std::uint32_t fog_mode = 1;
    CColorValue fog_color{ColorKind::RGBA, {0, 0, 0, 1}};
    float fog_near = 0;
    float fog_far = 1000;
};
class IViewResource : public IResourceWith<std::vector<SRenderPass>, 2> {};

struct SMaterial {
    std::uint32_t attributes = 0x3F;
    CColorValue ambient{ColorKind::RGB, {.75f, .75f, .75f}};
    CColorValue diffuse{ColorKind::RGB};
    CColorValue specular{ColorKind::RGB};
    CColorValue emissive{ColorKind::RGB};
    float reflectivity = 0;
    float opacity = 1;
};
class IMaterialResource : public IResourceWith<SMaterial, 3> {};

class ITextureResource : public IResource {
public:
    static constexpr std::uint32_t Kind = 4;
};

struct STextureLayer {
    std::u16string texture;
    float intensity = 1;
    std::uint8_t blend_function = 0;
    std::uint8_t blend_source = 0;
    float blend_constant = .5f;
    std::uint8_t mode = 0;
    Matrix4x4 transform = IdentityMatrix;
    Matrix4x4 wrap_transform = IdentityMatrix;
    std::uint8_t repeat = 3;
};
/// How a surface takes light and pictures.
struct SLitTexture {
    static constexpr std::uint32_t MostLayers = 8;

    std::uint32_t attributes = 1;
    /// 0 to 1.
    float alpha_test_reference = 0;
    std::uint32_t alpha_test_function = 0x617;
    std::uint32_t blend_function = 0x606;
    std::uint32_t render_pass_flags = 0;
    std::u16string material;
    /// A bit for each layer that is used.
    std::uint32_t channels = 0;
    std::uint32_t alpha_channels = 0;
    /// By channel, up to the last one that is used.
    std::vector<STextureLayer> layers;
};
class ILitTextureShader : public IResourceWith<SLitTexture, 0> {};

struct SLineShading {
    enum Attributes : std::uint32_t { HasNormals = 2, HasDiffuseColors = 4, HasSpecularColors = 8 };

    std::uint32_t attributes = 0;
    /// How many numbers a texture coordinate of each layer has.
    std::vector<std::uint32_t> texture_dimensions;
    std::uint32_t source_id = 0;
};
/// Lines in space. A list has an entry for each line, or none at all; what it says of lines whose shading doesn't have
/// it means nothing.
struct SLineSet {
    /// What is at the first and at the second end.
    using Ends = std::array<std::uint32_t, 2>;
    using Vector = std::array<float, 3>;
    /// Red, green, blue and alpha, or the numbers of a texture coordinate.
    using Quadruple = std::array<float, 4>;

    std::vector<Ends> line_positions, line_normals, line_diffuse_colors, line_specular_colors;
    std::array<std::vector<Ends>, SLitTexture::MostLayers> line_texture_coordinates;
    std::vector<std::uint32_t> line_shadings;

    std::vector<Vector> positions, normals;
    std::vector<Quadruple> diffuse_colors, specular_colors, texture_coordinates;
    std::vector<SLineShading> shadings;
};
class ILineSetResource : public IResourceWith<SLineSet, 1> {};

} // namespace QV::U3D
