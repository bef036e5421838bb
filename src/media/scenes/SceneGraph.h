// What is in a 3D scene, by name.
#pragma once

#include "media/scenes/Media3D.h"

#include <string_view>

namespace QV::U3D {

/// What each palette holds stands in `SceneNodes.h` and `SceneResources.h`.
enum class PaletteKind : std::uint32_t {
    /// `IGroupNode` and those derived from it.
    Node = 0,
    /// `ILineSetResource`; nothing for meshes and points.
    Model = 1,
    Material = 2,
    Shader = 3,
    Texture = 4,
    View = 5,
    Light = 6
};

/// Names, and what bears them: null where a file uses a name and says no more of it. Code 0x4003 for an entry that
/// isn't there.
class IPalette {
public:
    static constexpr std::uint32_t NotFound = 0xFFFFFFFF;

    virtual std::uint32_t GetCount() const = 0;
    /// The place of the name; a new one goes to the end.
    virtual std::uint32_t Add(std::u16string_view name) = 0;
    virtual std::uint32_t Find(std::u16string_view name) const = 0;
    virtual ISmartPtr<IRefObject> GetEntry(std::uint32_t index) const = 0;
    virtual void SetEntry(std::uint32_t index, const ISmartPtr<IRefObject>& object) = 0;

protected:
    ~IPalette() = default;
};

class ISceneGraph : public IRefObject {
public:
    /// Lives as long as the graph; null for an unknown kind.
    virtual IPalette* GetPalette(PaletteKind kind) = 0;

protected:
    ~ISceneGraph() = default;
};

class IScene : public Media3D::IScene {
public:
    virtual ISmartPtr<ISceneGraph> GetSceneGraph() const = 0;

protected:
    ~IScene() = default;
};

} // namespace QV::U3D
