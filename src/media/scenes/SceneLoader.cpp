/*
 * Walks the blocks of a file twice to build the graph. The first walk makes an empty object for
 * each declaration, puts it into its palette and notes in `declared_` where its block lies and
 * which method reads it; `places_` finds that note again by key. Blocks that continue an earlier
 * one are attached to its note, and modifier chains are walked like the file itself. Then `Load`
 * calls the noted methods one by one, when each declared name already has its object.
 */
#include "media/scenes/SceneLoader.h"

namespace QV::U3D {

namespace {

enum BlockType : std::uint32_t {
    FileHeader = 0x00443355,
    ModifierChain = 0xFFFFFF14,
    GroupNode = 0xFFFFFF21,
    ModelNode = 0xFFFFFF22,
    LightNode = 0xFFFFFF23,
    ViewNode = 0xFFFFFF24,
    LineSetDeclaration = 0xFFFFFF37,
    LineSetContinuation = 0xFFFFFF3F,
    ShadingModifier = 0xFFFFFF45,
    LightResource = 0xFFFFFF51,
    ViewResource = 0xFFFFFF52,
    LitTextureShader = 0xFFFFFF53,
    MaterialResource = 0xFFFFFF54,
    TextureDeclaration = 0xFFFFFF55,
    TextureContinuation = 0xFFFFFF5C
};

// Up to the next multiple of 4: 5 gives 8, and 8 stays. In 64 bits, a size close to the 32-bit
// limit doesn't wrap to a small one.
std::uint64_t Align(std::uint64_t size)
{
    return (size + 3) & ~std::uint64_t(3);
}

} // namespace

ISmartPtr<ISceneGraph> CSceneLoader::Load()
{
    std::uint64_t position = file_->GetPosition();
    const std::uint64_t end = file_->GetSize();
    // At the end of the stream there is no header to ask for, and the graph stays empty.
    if (position < end) {
        const std::optional<SBlock> header = ReadBlock(position, end);
        if (!header) ThrowError(Error::InvalidParam);
        ReadHeader(*header);
        ReadBlocks(position, end);
    }
    // The methods called here add to palettes but not to `declared_`, which must not grow while it
    // is walked.
    for (const SDeclared& declared : declared_) (this->*declared.read)(declared);
    return graph_;
}

std::optional<SBlock> CSceneLoader::ReadBlock(std::uint64_t& position, std::uint64_t end)
{
    constexpr std::uint32_t header_size = 12;
    // `position` must not be behind `end`, or the difference wraps.
    if (end - position < header_size) return {};
    CBlockReader header(file_, {0, position, header_size});
    // Declarators are evaluated from left to right, so the three reads keep the order of the file.
    const std::uint32_t type = header.ReadU32(), size = header.ReadU32(), metadata_size = header.ReadU32();
    const std::uint64_t whole = header_size + Align(size) + Align(metadata_size);
    // Nothing comes back for type 0 or a block that reaches over the end, and `position` stays.
    // `ReadBlocks` stops there without an error and keeps what it has.
    if (type == 0 || whole > end - position) return {};
    const SBlock block{type, position + header_size, size};
    // Over data, metadata and the padding of both: 5 bytes of data without metadata make 12 + 8 =
    // 20.
    position += whole;
    return block;
}

void CSceneLoader::ReadHeader(const SBlock& block)
{
    enum : std::uint32_t { IsNotPacked = 4, HasUnits = 8 };
    constexpr std::uint32_t size = 24, size_with_units = 32, utf8 = 106;
    if (block.type != FileHeader || block.size < size) ThrowError(Error::InvalidParam);
    CBlockReader data(file_, block);
    data.Advance(4);
    const std::uint32_t profile = data.ReadU32();
    data.Advance(12);
    if (data.ReadU32() != utf8) ThrowError(Error::InvalidParam);
    const bool has_units = profile & HasUnits;
    // The fields up to the encoding fill 24 bytes, and the units add 8. Without units the size
    // must match exactly; with them the block may be longer.
    if (has_units ? block.size < size_with_units : block.size != size) ThrowError(Error::InvalidParam);
    is_packed_ = !(profile & IsNotPacked);
    if (has_units) units_ = data.ReadF64();
}

void CSceneLoader::ReadBlocks(std::uint64_t position, std::uint64_t end)
{
    while (const std::optional<SBlock> block = ReadBlock(position, end))
        if (block->size) Declare(*block);
}

void CSceneLoader::ReadModifierChain(const SBlock& block)
{
    enum : std::uint32_t { HasSphere = 1, HasBox = 2 };
    // Chains can hold chains, and each level is a call of its own; the guard bounds them.
    const CDepthGuard guard(nesting_, Media::Limits::SceneNesting);
    CBlockReader data(file_, block);
    data.ReadString();
    data.ReadU32();
    const std::uint32_t attributes = data.ReadU32();
    if (attributes & HasSphere) data.ReadFloats<4>();
    if (attributes & HasBox) data.ReadFloats<6>();
    // The padding counts from the start of the block, not of the file: after 15 bytes it goes on
    // at 16.
    data.SetPosition(block.start + Align(data.GetPosition() - block.start));
    // How many follow.
    data.ReadU32();
    // The sizes of the blocks lead through the chain, not the number just read.
    ReadBlocks(data.GetPosition(), block.GetEnd());
}

void CSceneLoader::Declare(const SBlock& block)
{
    switch (block.type) {
    case ModifierChain: return ReadModifierChain(block);
    case GroupNode: return Declare<CGroupNode>(PaletteKind::Node, block);
    case ModelNode: return Declare<CModelNode>(PaletteKind::Node, block);
    case LightNode: return Declare<CLightNode>(PaletteKind::Node, block);
    case ViewNode: return Declare<CViewNode>(PaletteKind::Node, block);
    case LineSetDeclaration: return Declare<CLineSetResource>(PaletteKind::Model, block);
    case ShadingModifier: return DeclareModifier(block);
    case LightResource: return Declare<CLightResource>(PaletteKind::Light, block);
    case ViewResource: return Declare<CViewResource>(PaletteKind::View, block);
    case LitTextureShader: return Declare<CLitTextureShader>(PaletteKind::Shader, block);
    case MaterialResource: return Declare<CMaterialResource>(PaletteKind::Material, block);
    case TextureDeclaration: return Declare<CTextureResource>(PaletteKind::Texture, block);
    case LineSetContinuation: return Continue(PaletteKind::Model, block);
    case TextureContinuation: return Continue(PaletteKind::Texture, block);
    }
}

template<class T>
void CSceneLoader::Declare(PaletteKind kind, const SBlock& block)
{
    std::u16string name = CBlockReader(file_, block).ReadString();
    const auto object = MakeRef<T>(name);
    // A later block of the same name puts its object in place of the earlier one, just as `Store`
    // does with the note.
    graph_->GetPalette(kind)->SetEntry(AddName(kind, name), object);
    Store({kind, std::move(name), 0}, {block, {}, object, &CSceneLoader::ReadObject<T>});
}

void CSceneLoader::DeclareModifier(const SBlock& block)
{
    CBlockReader data(file_, block);
    std::u16string name = data.ReadString();
    // The index tells the modifiers of one name apart. There is no object: the modifier only adds
    // names to a palette when it is read.
    Store({PaletteKind::Node, std::move(name), data.ReadU32()}, {block, {}, {}, &CSceneLoader::ReadShadingModifier});
}

void CSceneLoader::Store(SKey key, SDeclared declared)
{
    // A known key keeps its place in the order, but the whole note is replaced, and with it the
    // continuations gathered so far.
    const auto [place, is_new] = places_.try_emplace(std::move(key), declared_.size());
    if (is_new)
        declared_.push_back(std::move(declared));
    else
        declared_[place->second] = std::move(declared);
}

void CSceneLoader::Continue(PaletteKind kind, const SBlock& block)
{
    CBlockReader data(file_, block);
    std::u16string name = data.ReadString();
    // Textures are filed under 0 without a look at the block. Lines bring their index, which must
    // be 0 as well, since `Declare` files them so.
    const std::uint32_t index = kind == PaletteKind::Texture ? 0 : data.ReadU32();
    const auto place = places_.find({kind, std::move(name), index});
    // A continuation before its declaration ends here, too.
    if (place == places_.end()) ThrowError(Error::OutOfRange);
    declared_[place->second].continuations.push_back(block);
}

template<class T>
void CSceneLoader::ReadObject(const SDeclared& declared)
{
    CBlockReader data(file_, declared.block);
    data.ReadString();
    // The cast holds because the `Declare` that noted this method made the object with the same
    // `T`.
    T& object = static_cast<T&>(*declared.object);
    if constexpr (std::is_same_v<T, CLineSetResource>)
        Read(data, object, declared.continuations);
    else
        Read(data, object);
}

} // namespace QV::U3D
