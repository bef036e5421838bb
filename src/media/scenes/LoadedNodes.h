// The four kinds of nodes, as a loader makes them.
#pragma once

#include "media/Limits.h"
#include "media/scenes/NodeLinks.h"

namespace QV::U3D {

// Joins a node's public interface with the links that keep parents, children and transforms. Calls
// about the family go to CNodeLinks, and whatever comes back as links is turned into a node again
// by GetNode.
template<class I, NodeType Type>
class CNode : public CRefCounter<I, CNodeLinks> {
public:
    explicit CNode(std::u16string_view name) : name_(name) {}

    IGroupNode& GetNode() override { return *this; }

    NodeType GetNodeType() const override { return Type; }
    std::u16string GetName() const override { return name_; }
    std::uint32_t GetParentCount() const override { return CNodeLinks::GetParentCount(); }
    ISmartPtr<IGroupNode> GetParent(std::uint32_t index) const override
    {
        return ISmartPtr(&CNodeLinks::GetParent(index).GetNode());
    }
    std::optional<std::uint32_t> AddParent(IGroupNode& parent) override
    {
        // Links can be made only between nodes that have CNodeLinks inside. Another implementation
        // of the interface is refused before anything changes.
        CNodeLinks* links = QueryInterface<CNodeLinks>(&parent);
        if (!links) ThrowError(Error::InvalidParam);
        // Each call starts with a full budget, so earlier calls don't use up the steps of this
        // one.
        CStepBudget budget(Media::Limits::SceneSteps);
        return CNodeLinks::Add(*links, budget);
    }
    void RemoveParent(std::uint32_t index) override { CNodeLinks::Remove(index); }
    Matrix4x4 GetTransform(std::uint32_t index) const override { return CNodeLinks::GetTransform(index); }
    void SetTransform(std::uint32_t index, const Matrix4x4& matrix) override
    {
        CNodeLinks::SetTransform(index, matrix);
    }
    std::uint32_t GetChildCount() const override { return CNodeLinks::GetChildCount(); }
    ISmartPtr<IGroupNode> GetChild(std::uint32_t index) const override
    {
        return ISmartPtr(&CNodeLinks::GetChild(index).GetNode());
    }

private:
    std::u16string name_;
};

using CGroupNode = CNode<IGroupNode, NodeType::Group>;

// Keeps the name of a resource and not the resource itself, so the name isn't checked here and
// whoever needs the object has to look it up.
template<class I, NodeType Type>
class CResourceNode : public CNode<I, Type> {
public:
    using CNode<I, Type>::CNode;

    std::u16string GetResourceName() const override { return resource_; }
    void SetResourceName(std::u16string_view name) override { resource_ = name; }

private:
    std::u16string resource_;
};

using CLightNode = CResourceNode<ILightNode, NodeType::Light>;

class CModelNode final : public CResourceNode<IModelNode, NodeType::Model> {
public:
    using CResourceNode::CResourceNode;

    std::uint32_t GetVisibility() const override { return visibility_; }
    void SetVisibility(std::uint32_t sides) override { visibility_ = sides; }

private:
    std::uint32_t visibility_ = 1;
};

class CViewNode final : public CResourceNode<IViewNode, NodeType::View> {
public:
    using CResourceNode::CResourceNode;

    SViewProjection GetViewProjection() const override { return projection_; }
    // Takes over what is usable and keeps the former value for the rest. A near clip of 0 with a
    // far clip of 1000 changes just the far one. Attributes are taken as they come.
    void SetViewProjection(const SViewProjection& projection) override
    {
        // NaN fails this comparison, and those for the field of view, so it can't get into the
        // projection.
        const auto set_positive = [](float& value, float wanted) {
            if (wanted > 0) value = wanted;
        };
        projection_.attributes = projection.attributes;
        set_positive(projection_.near_clip, projection.near_clip);
        set_positive(projection_.far_clip, projection.far_clip);
        set_positive(projection_.ortho_height, projection.ortho_height);
        if (projection.field_of_view >= 0 && projection.field_of_view <= 180)
            projection_.field_of_view = projection.field_of_view;
        // Both sides must be positive, or the whole former view port stays: 800 by 0 changes
        // nothing, not even its position.
        if (projection.view_port.width > 0 && projection.view_port.height > 0)
            projection_.view_port = projection.view_port;
    }
    std::vector<SViewLayer> GetBackdrops() const override { return backdrops_; }
    // Replaces the whole list. The getter hands out a copy, so to change one layer, get the list,
    // edit it and set it again; overlays work alike.
    void SetBackdrops(std::vector<SViewLayer> layers) override { backdrops_ = std::move(layers); }
    std::vector<SViewLayer> GetOverlays() const override { return overlays_; }
    void SetOverlays(std::vector<SViewLayer> layers) override { overlays_ = std::move(layers); }

private:
    SViewProjection projection_;
    std::vector<SViewLayer> backdrops_, overlays_;
};

} // namespace QV::U3D
