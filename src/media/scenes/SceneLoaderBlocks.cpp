// The second pass of the loader: the fields of each block, in the order of the file.
#include "media/scenes/LineSetReader.h"
#include "media/scenes/SceneLoader.h"

namespace QV::U3D {

namespace {

// Named one by one so that the order of the file shows; alpha isn't part of these.
CColorValue ReadRGB(CBlockReader& data)
{
    const auto [red, green, blue] = data.ReadFloats<3>();
    return {ColorKind::RGB, {red, green, blue}};
}

CColorValue ReadRGBA(CBlockReader& data)
{
    const auto [red, green, blue, alpha] = data.ReadFloats<4>();
    return {ColorKind::RGBA, {red, green, blue, alpha}};
}

qv_point ReadPoint(CBlockReader& data)
{
    const auto [x, y] = data.ReadFloats<2>();
    return {x, y};
}

} // namespace

// Names

std::uint32_t CSceneLoader::AddName(PaletteKind kind, std::u16string_view name)
{
    CPalette& palette = *graph_->GetPalette(kind);
    // The count must be read first. A palette of 3 gives a new name index 3, equal to the old
    // count, and only then is the budget charged; a known name gets 0 to 2 and costs nothing here.
    const std::uint32_t count = palette.GetCount(), index = palette.Add(name);
    if (index == count) budget_.Take(Media::Limits::StepsPerSceneName);
    return index;
}

std::u16string CSceneLoader::ReadName(CBlockReader& data, PaletteKind kind)
{
    // The entry stays null when no block declared the name.
    std::u16string name = data.ReadString();
    AddName(kind, name);
    return name;
}

template<class T>
std::u16string CSceneLoader::ReadNameOf(CBlockReader& data, PaletteKind kind)
{
    std::u16string name = data.ReadString();
    const std::uint32_t index = AddName(kind, name);
    CPalette& palette = *graph_->GetPalette(kind);
    // All declarations are in by now, so a null entry means that none will come. The object made
    // here stays in the palette, and the next use of the name finds it.
    if (!palette.GetEntry(index)) palette.SetEntry(index, MakeRef<T>(name));
    return name;
}

// Nodes

void CSceneLoader::ReadParents(CBlockReader& data, CNodeLinks& node)
{
    for (std::uint32_t left = data.ReadU32(); left; --left) {
        const std::u16string name = ReadNameOf<CGroupNode>(data, PaletteKind::Node);
        // Read before the parent is judged: even a parent that is turned down has its matrix in
        // the file, and the next name follows behind it.
        const Matrix4x4 transform = data.ReadFloats<16>();
        CPalette& nodes = *graph_->GetPalette(PaletteKind::Node);
        const auto parent = QueryInterface<CNodeLinks>(nodes.GetEntry(nodes.Find(name)));
        // A parent that is this node or stands below it gives no index. Just that link is left
        // out, and the others are still read.
        if (const std::optional<std::uint32_t> index = node.Add(*parent, budget_)) node.SetTransform(*index, transform);
    }
}

void CSceneLoader::Read(CBlockReader& data, CModelNode& node)
{
    ReadParents(data, node);
    // Not `ReadNameOf`: a name may belong to a mesh, for which no object is made, and its entry
    // has to stay null.
    node.SetResourceName(ReadName(data, PaletteKind::Model));
    // Only the two lowest bits count: 7 becomes 3.
    node.SetVisibility(data.ReadU32() & 3);
}

void CSceneLoader::Read(CBlockReader& data, CLightNode& node)
{
    ReadParents(data, node);
    node.SetResourceName(ReadNameOf<CLightResource>(data, PaletteKind::Light));
}

void CSceneLoader::Read(CBlockReader& data, CViewNode& node)
{
    ReadParents(data, node);
    node.SetResourceName(ReadNameOf<CViewResource>(data, PaletteKind::View));
    SViewProjection projection;
    projection.attributes = data.ReadU32();
    projection.near_clip = data.ReadF32();
    projection.far_clip = data.ReadF32();
    // How many floats follow depends on the attributes: three for a direction, else one. The
    // direction is read only to get past it; without that, the view port would start at the wrong
    // float. It goes before the orthographic bit when both are set.
    if (projection.attributes & SViewProjection::HasDirection)
        data.ReadFloats<3>();
    else if (projection.attributes & SViewProjection::IsOrthographic)
        projection.ortho_height = data.ReadF32();
    else
        projection.field_of_view = data.ReadF32();
    const auto [width, height, x, y] = data.ReadFloats<4>();
    // The file has the size first, the view port the corner first.
    projection.view_port = {x, y, width, height};
    node.SetViewProjection(projection);
    node.SetBackdrops(ReadViewLayers(data));
    // Must follow the backdrops: both lists look the same in the file, and only their order tells
    // them apart.
    node.SetOverlays(ReadViewLayers(data));
}

std::vector<SViewLayer> CSceneLoader::ReadViewLayers(CBlockReader& data)
{
    std::vector<SViewLayer> layers;
    for (std::uint32_t left = data.ReadU32(); left; --left) {
        // The reference is good for this round only, since the next layer may move the list.
        SViewLayer& layer = layers.emplace_back();
        // A texture that no block declares is still listed by name, with a null entry.
        layer.texture = ReadName(data, PaletteKind::Texture);
        layer.blend = data.ReadF32();
        layer.rotation = data.ReadF32();
        layer.location = ReadPoint(data);
        layer.registration = ReadPoint(data);
        const auto [x, y] = data.ReadFloats<2>();
        layer.scale = {x, y};
    }
    return layers;
}

// Resources

void CSceneLoader::Read(CBlockReader& data, CLightResource& light)
{
    SLight properties;
    properties.attributes = data.ReadU32();
    properties.type = data.ReadU8();
    properties.color = ReadRGBA(data);
    properties.attenuation = data.ReadFloats<3>();
    properties.spot_angle = data.ReadF32();
    properties.intensity = data.ReadF32();
    // Stored in one go, after the last field was read.
    light.SetProperties(properties);
}

void CSceneLoader::Read(CBlockReader& data, CViewResource& view)
{
    for (std::uint32_t left = data.ReadU32(); left; --left) {
        // Passes are added straight to the resource. Its list is empty at first, because each
        // declared object is read once.
        SRenderPass& pass = view.Change().emplace_back();
        pass.root_node = ReadNameOf<CGroupNode>(data, PaletteKind::Node);
        pass.attributes = data.ReadU32();
        pass.fog_mode = data.ReadU32();
        pass.fog_color = ReadRGBA(data);
        // Distances are in the units of the file: with units of 0.01, 500 becomes 5. Without units
        // in the header the factor is 1.
        pass.fog_near = data.ReadF32() * units_;
        pass.fog_far = data.ReadF32() * units_;
    }
}

void CSceneLoader::Read(CBlockReader& data, CMaterialResource& material)
{
    SMaterial properties;
    // Keeps the six lowest bits: 0x7F becomes 0x3F.
    properties.attributes = data.ReadU32() & 0x3F;
    properties.ambient = ReadRGB(data);
    properties.diffuse = ReadRGB(data);
    properties.specular = ReadRGB(data);
    properties.emissive = ReadRGB(data);
    properties.reflectivity = data.ReadF32();
    properties.opacity = data.ReadF32();
    material.SetProperties(properties);
}

void CSceneLoader::Read(CBlockReader& data, CLitTextureShader& shader)
{
    SLitTexture properties;
    properties.attributes = data.ReadU32();
    properties.alpha_test_reference = data.ReadF32();
    properties.alpha_test_function = data.ReadU32();
    properties.blend_function = data.ReadU32();
    properties.render_pass_flags = data.ReadU32();
    properties.channels = data.ReadU32();
    properties.alpha_channels = data.ReadU32();
    properties.material = ReadName(data, PaletteKind::Material);
    for (std::uint32_t channel = 0; channel < SLitTexture::MostLayers; ++channel) {
        // Only channels whose bit is set have a layer in the file; reading one for the others
        // would eat the next fields.
        if ((properties.channels >> channel & 1) == 0) continue;
        // Layers stand at the index of their channel, with default ones in the gaps. Channels 5,
        // bits 0 and 2, give three layers, of which the middle one is a default.
        properties.layers.resize(channel + 1);
        properties.layers[channel] = ReadTextureLayer(data);
    }
    // By way of the shader's own override, which brings the alpha reference into its range;
    // `Change` would pass it by.
    shader.SetProperties(properties);
}

STextureLayer CSceneLoader::ReadTextureLayer(CBlockReader& data)
{
    STextureLayer layer;
    layer.texture = ReadName(data, PaletteKind::Texture);
    layer.intensity = data.ReadF32();
    // The two blend fields and the later mode and repeat are single bytes between floats, so the
    // fields that follow aren't aligned to 4.
    layer.blend_function = data.ReadU8();
    layer.blend_source = data.ReadU8();
    layer.blend_constant = data.ReadF32();
    layer.mode = data.ReadU8();
    layer.transform = data.ReadFloats<16>();
    layer.wrap_transform = data.ReadFloats<16>();
    layer.repeat = data.ReadU8();
    return layer;
}

void CSceneLoader::Read(CBlockReader& data, CLineSetResource& lines, const std::vector<SBlock>& continuations)
{
    // One reader serves the declaration and all that continues it, in the order of the file. It
    // shares the loader's budget, so many small line sets cost as much as a large one for the same
    // steps.
    CLineSetReader reader(lines.Change(), is_packed_, budget_);
    reader.ReadDeclaration(data);
    for (const SBlock& block : continuations) {
        CBlockReader more(file_, block);
        // Only the name is passed. The index behind it, which `Continue` looked at with a reader
        // of its own, is left for the line set reader.
        more.ReadString();
        reader.ReadContinuation(more);
    }
}

/// Says which shaders a model has. All that stays of it are their names.
void CSceneLoader::ReadShadingModifier(const SDeclared& declared)
{
    CBlockReader data(file_, declared.block);
    data.ReadString();
    // Its place in the chain, and attributes.
    data.Advance(8);
    // Lists within a list: each has its own count of names. The names returned are dropped; what
    // counts is that the palette has a shader for each of them afterwards, a default one where
    // none was declared.
    for (std::uint32_t lists = data.ReadU32(); lists; --lists)
        for (std::uint32_t left = data.ReadU32(); left; --left)
            ReadNameOf<CLitTextureShader>(data, PaletteKind::Shader);
}

} // namespace QV::U3D
