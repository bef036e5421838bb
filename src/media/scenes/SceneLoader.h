// Reads a 3D file into a graph.
#pragma once

#include "media/Limits.h"
#include "media/scenes/BlockReader.h"
#include "media/scenes/LoadedGraph.h"
#include "media/scenes/LoadedNodes.h"
#include "media/scenes/LoadedResources.h"

namespace QV::U3D {

/// Blocks refer to each other by name, in any order. So the first pass finds out what there is, and the second one
/// reads it; each field is read once.
///
/// For one file. Blocks that say nothing to us are passed over.
class CSceneLoader {
public:
    explicit CSceneLoader(StreamPtr file) : file_(std::move(file)) {}
    /// From the stream's position on. Codes as `Media3D::I3D::LoadScene` has them.
    ISmartPtr<ISceneGraph> Load();

private:
    /// What a block describes. Of several with one name, the last one counts.
    struct SDeclared {
        SBlock block;
        /// Of lines: the blocks that go on with them.
        std::vector<SBlock> continuations;
        ISmartPtr<IRefObject> object;
        void (CSceneLoader::*read)(const SDeclared&) = nullptr;
    };
    /// A node shares its name with what modifies it; it has index 0.
    struct SKey {
        PaletteKind kind;
        std::u16string name;
        std::uint32_t index;
        auto operator<=>(const SKey&) const = default;
    };

    std::optional<SBlock> ReadBlock(std::uint64_t& position, std::uint64_t end);
    void ReadHeader(const SBlock& block);
    void ReadBlocks(std::uint64_t position, std::uint64_t end);
    void ReadModifierChain(const SBlock& block);

    // The first pass

    void Declare(const SBlock& block);
    template<class T>
    void Declare(PaletteKind kind, const SBlock& block);
    void DeclareModifier(const SBlock& block);
    void Store(SKey key, SDeclared declared);
    void Continue(PaletteKind kind, const SBlock& block);

    // The second one

    template<class T>
    void ReadObject(const SDeclared& declared);
    void ReadShadingModifier(const SDeclared& declared);
    void Read(CBlockReader& data, CGroupNode& node) { ReadParents(data, node); }
    void Read(CBlockReader& data, CModelNode& node);
    void Read(CBlockReader& data, CLightNode& node);
    void Read(CBlockReader& data, CViewNode& node);
    void Read(CBlockReader& data, CLightResource& light);
    void Read(CBlockReader& data, CViewResource& view);
    void Read(CBlockReader& data, CLitTextureShader& shader);
    void Read(CBlockReader& data, CMaterialResource& material);
    void Read(CBlockReader&, CTextureResource&) {}
    void Read(CBlockReader& data, CLineSetResource& lines, const std::vector<SBlock>& continuations);
    void ReadParents(CBlockReader& data, CNodeLinks& node);
    std::vector<SViewLayer> ReadViewLayers(CBlockReader& data);
    STextureLayer ReadTextureLayer(CBlockReader& data);

    /// The next name in a block, which stands in that palette from now on.
    std::u16string ReadName(CBlockReader& data, PaletteKind kind);
    /// The same; what nobody declared gets an object as it is by default.
    template<class T>
    std::u16string ReadNameOf(CBlockReader& data, PaletteKind kind);
    /// The place of a name, new or not.
    std::uint32_t AddName(PaletteKind kind, std::u16string_view name);

    StreamPtr file_;
    ISmartPtr<CSceneGraph> graph_ = MakeRef<CSceneGraph>();
    bool is_packed_ = true;
    float units_ = 1;
    std::vector<SDeclared> declared_;
    std::map<SKey, std::size_t> places_;
    std::uint32_t nesting_ = 0;
    CStepBudget budget_{Media::Limits::SceneSteps};
};

} // namespace QV::U3D
