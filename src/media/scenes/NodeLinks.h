// How nodes hold on to each other. Children are counted, parents are not.
#pragma once

#include "base/Guards.h"
#include "media/scenes/SceneNodes.h"

namespace QV::U3D {

class CNodeLinks {
public:
    CNodeLinks(const CNodeLinks&) = delete;
    CNodeLinks& operator=(const CNodeLinks&) = delete;

    // Of the node, which `CRefCounter` implements.
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;
    virtual IGroupNode& GetNode() = 0;

    /// As `IGroupNode::AddParent`. The budget pays for looking at all that stands above, and for parting again.
    std::optional<std::uint32_t> Add(CNodeLinks& parent, CStepBudget& budget);
    void Remove(std::uint32_t parent);

    std::uint32_t GetParentCount() const { return std::uint32_t(parents_.size()); }
    CNodeLinks& GetParent(std::uint32_t index) const { return *At(parents_, index).node; }
    std::uint32_t GetChildCount() const { return std::uint32_t(children_.size()); }
    CNodeLinks& GetChild(std::uint32_t index) const { return *At(children_, index); }
    const Matrix4x4& GetTransform(std::uint32_t index) const { return At(parents_, index).transform; }
    void SetTransform(std::uint32_t index, const Matrix4x4& matrix)
    {
        At(parents_, index);
        parents_[index].transform = matrix;
    }

protected:
    CNodeLinks() = default;
    virtual ~CNodeLinks();

private:
    struct SParent {
        CNodeLinks* node;
        Matrix4x4 transform;
    };
    using Children = std::vector<ISmartPtr<CNodeLinks>>;

    template<class T>
    static const T& At(const std::vector<T>& items, std::uint32_t index)
    {
        if (index >= items.size()) ThrowError(Error::OutOfRange);
        return items[index];
    }
    bool IsAbove(const CNodeLinks& node, CStepBudget& budget) const;
    Children TakeChildren();

    std::vector<SParent> parents_;
    Children children_;
};

} // namespace QV::U3D
