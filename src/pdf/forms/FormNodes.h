// The tree of fields as hosts walk and change it.
#pragma once

#include "pdf/forms/FieldTree.h"

namespace QV::PDF {

/// What stands directly below a group, or below the form itself: the one place that changes the tree's order. Make one
/// wherever it is needed. Codes as `IFormGroupNode` says.
class CChildNodes {
public:
    explicit CChildNodes(IDictionary& owner);

    std::uint32_t GetCount() const;
    /// Null for an entry that is no dictionary.
    IDictionary* Get(std::uint32_t index) const;
    std::int32_t Find(std::u16string_view name) const;

    void MoveUp(std::uint32_t index);
    void MoveToGroup(std::uint32_t index, std::u16string_view name);
    void Move(std::uint32_t index, IDictionary& target);
    /// With all that is in it and its widgets.
    void Remove(std::uint32_t index);
    /// Puts a new node at the end.
    void Add(IDictionary& node);
    /// An empty one at the end. The caller knows that the name is free.
    IDictionary& AddGroup(std::u16string_view name);

private:
    IDictionary& GetNamedChild(std::uint32_t index) const;
    void Take(std::uint32_t index);
    IArray* GetList() const { return owner_.GetArray(key_); }

    IDictionary& owner_;
    std::string_view key_;
};

/// With everything below it and all widgets on their pages.
void RemoveFormNode(IDictionary& node);

/// A wrapper whose object has fields and groups below it. Of its interfaces one is `IFormGroupNode`.
template<class... Interfaces>
class CFormGroupT : public CDocObjectT<Interfaces...> {
public:
    bool IsField() const override { return false; }
    std::uint32_t GetChildCount() const override { return GetChildren().GetCount(); }
    ISmartPtr<IFormNode> GetChild(std::uint32_t index) override { return CreateFormNode(GetChildren().Get(index)); }
    std::int32_t FindChild(std::u16string_view name) const override { return GetChildren().Find(name); }
    void MoveChildUp(std::uint32_t index) override { GetChildren().MoveUp(index); }
    void MoveChildToGroup(std::uint32_t index, std::u16string_view name) override
    {
        GetChildren().MoveToGroup(index, name);
    }
    void MoveChild(std::uint32_t index, IFormGroupNode& target) override
    {
        GetChildren().Move(index, GetDictionaryOf(target, this->GetObject()));
    }
    void RemoveChild(std::uint32_t index) override { GetChildren().Remove(index); }

protected:
    using CDocObjectT<Interfaces...>::CDocObjectT;
    CChildNodes GetChildren() const { return CChildNodes(this->GetObject()); }
};

class CFormGroupNode final : public CFormGroupT<IFormGroupNode> {
public:
    explicit CFormGroupNode(IDictionary* group) : CFormGroupT(group) {}

    std::optional<std::u16string> GetPartialName() const override { return PDF::GetPartialName(GetObject()); }
    std::optional<std::u16string> GetFullName() const override { return PDF::GetFullName(GetObject()); }
    ISmartPtr<IFormNode> GetParent() override;
};

/// Code 0x4007 for what can't be the name of one node.
void CheckPartialName(std::u16string_view name);

} // namespace QV::PDF
