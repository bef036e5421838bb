// The nodes of a 3D scene: what stands where.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::U3D {

enum class NodeType : std::uint32_t { Group = 0, Model = 1, Light = 2, View = 3 };

/// A matrix by columns, as files have it: the last four numbers move.
using Matrix4x4 = std::array<float, 16>;
constexpr Matrix4x4 IdentityMatrix = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

/// Stands below its parents, once for each, and keeps its children alive. Code 0x4003 for parents and children that
/// aren't there.
class IGroupNode : public IRefObject {
public:
    virtual NodeType GetNodeType() const = 0;
    virtual std::u16string GetName() const = 0;

    virtual std::uint32_t GetParentCount() const = 0;
    virtual ISmartPtr<IGroupNode> GetParent(std::uint32_t index) const = 0;
    /// Its place among the parents; nothing, and no change, when it is this node or stands below it.
    virtual std::optional<std::uint32_t> AddParent(IGroupNode& parent) = 0;
    virtual void RemoveParent(std::uint32_t index) = 0;
    /// Where this node stands in the parent of that index.
    virtual Matrix4x4 GetTransform(std::uint32_t index) const = 0;
    virtual void SetTransform(std::uint32_t index, const Matrix4x4& matrix) = 0;

    virtual std::uint32_t GetChildCount() const = 0;
    virtual ISmartPtr<IGroupNode> GetChild(std::uint32_t index) const = 0;

protected:
    ~IGroupNode() = default;
};

class IModelNode : public IGroupNode {
public:
    /// In the palette of models.
    virtual std::u16string GetResourceName() const = 0;
    virtual void SetResourceName(std::u16string_view name) = 0;
    /// 1: the front is visible, 2: the back, 3: both.
    virtual std::uint32_t GetVisibility() const = 0;
    virtual void SetVisibility(std::uint32_t sides) = 0;

protected:
    ~IModelNode() = default;
};

class ILightNode : public IGroupNode {
public:
    /// In the palette of lights.
    virtual std::u16string GetResourceName() const = 0;
    virtual void SetResourceName(std::u16string_view name) = 0;

protected:
    ~ILightNode() = default;
};

struct SViewProjection {
    enum Attributes : std::uint32_t {
        /// The view port is given in parts of the screen, not in pixels.
        IsRelative = 1,
        IsOrthographic = 2,
        /// With either of these there are one or two vanishing points, not three.
        HasDirection = 0xC
    };

    std::uint32_t attributes = 6;
    float near_clip = 1;
    float far_clip = 1000;
    qv_rect view_port{0, 0, 1, 1};
    /// In degrees.
    float field_of_view = 30;
    float ortho_height = 200;
};

/// A picture behind a view or before it.
struct SViewLayer {
    std::u16string texture;
    float blend = 1;
    float rotation = 0;
    qv_point location;
    qv_point registration;
    qv_pointf scale{1, 1};
};

class IViewNode : public IGroupNode {
public:
    /// In the palette of views.
    virtual std::u16string GetResourceName() const = 0;
    virtual void SetResourceName(std::u16string_view name) = 0;
    virtual SViewProjection GetViewProjection() const = 0;
    /// What can't be keeps its former value: distances, heights and view ports that aren't above 0, and fields of view
    /// outside of 0 to 180.
    virtual void SetViewProjection(const SViewProjection& projection) = 0;
    virtual std::vector<SViewLayer> GetBackdrops() const = 0;
    virtual void SetBackdrops(std::vector<SViewLayer> layers) = 0;
    virtual std::vector<SViewLayer> GetOverlays() const = 0;
    virtual void SetOverlays(std::vector<SViewLayer> layers) = 0;

protected:
    ~IViewNode() = default;
};

} // namespace QV::U3D
