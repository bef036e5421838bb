// The table of contents of a document.
#pragma once

#include "xps/Navigation.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

class CDocStructure;

/// Files list all entries one behind the other, each with its level; here they are a tree. All changes go into the list
/// at once.
class COutlineItem final : public CRefCounter<IOutlineItem> {
public:
    COutlineItem(CDocStructure& structure, XML::Node& element, COutlineItem* parent)
        : structure_(&structure),
          element_(&element),
          parent_(parent)
    {}

    std::u16string GetDescription() const override;
    void SetDescription(std::u16string_view text) override;
    bool IsLocalTarget() const override;
    ISmartPtr<IDocumentEx> GetTargetDocument() override { return Resolve().document; }
    std::int32_t ResolveTargetPage() override { return Resolve().page; }
    std::u16string GetTargetName() const override;
    std::u16string GetExternalTarget() const override;
    void SetTargetName(std::u16string_view name, IDocumentEx& document) override;
    void SetTarget(std::u16string_view uri) override;
    IOutlineItem* GetParentItem() const override { return parent_; }
    ISmartPtr<IOutlineItem> GetFirstChild() override;
    ISmartPtr<IOutlineItem> GetNextChild(const IOutlineItem& child) override;
    ISmartPtr<IOutlineItem> InsertChild(std::u16string_view description, const IOutlineItem* before) override;
    void RemoveChild(IOutlineItem& child) override;
    void MoveTo(IOutlineItem& parent, const IOutlineItem* before) override;

    Viewer::HotSpotType GetHotSpotType() const override
    {
        return IsLocalTarget() ? Viewer::HotSpotType::Local : Viewer::HotSpotType::External;
    }
    IRefObject* GetOwner() const override { return const_cast<COutlineItem*>(this); }
    ISmartPtr<IRefObject> GetSource() const override { return Resolve().document; }
    std::int32_t GetDestination(qv_point& point) const override;

    /// Makes the items for all elements of the list.
    void ReadChildren();
    /// As it is written; empty for none.
    std::u16string GetTarget() const { return std::u16string(structure_ ? GetUri() : std::u16string_view()); }
    const std::vector<ISmartPtr<COutlineItem>>& GetChildren() const { return children_; }
    SLinkTarget Resolve() const;
    /// It was removed, or its document is gone; with all below it.
    void Detach();

private:
    std::u16string_view GetUri() const { return element_->GetAttributeValue(u"OutlineTarget"); }
    void RequireEntry() const;
    std::size_t FindChild(const IOutlineItem* child) const;
    std::int32_t GetLevel() const;
    /// Of a new child in that place.
    std::int32_t GetChildLevel(std::size_t place) const;
    /// The last element of the item and all below it; null for a root without children.
    XML::Node* GetLastElement() const;
    /// After which elements of a child in that place come.
    XML::Node* GetElementBefore(std::size_t place) const;
    std::vector<XML::Node*> ListElements() const;

    CDocStructure* structure_;
    XML::Node* element_;
    /// Null for the root.
    COutlineItem* parent_;
    std::vector<ISmartPtr<COutlineItem>> children_;
};

class CDocStructure final : public IDocStructureEx {
public:
    CDocStructure(CDocument& document, const ISmartPtr<OPC::XmlPart>& part) : document_(document), part_(part) {}
    ~CDocStructure();
    CDocStructure(const CDocStructure&) = delete;
    CDocStructure& operator=(const CDocStructure&) = delete;

    ISmartPtr<IOutlineItem> GetOutline(std::u16string_view language) override;
    std::u16string GetLanguage() const override;
    ISmartPtr<IOutlineItem> FindItemForPage(std::uint32_t page) override;

    CDocument& GetDocument() const { return document_; }
    /// Null until it was asked for.
    const ISmartPtr<COutlineItem>& GetOwnOutline() const { return outline_; }
    const ISmartPtr<OPC::XmlPart>& GetPart() const { return part_; }
    std::string_view GetFolder() const { return XPS::GetFolder(part_->GetName()); }
    /// The element that holds all entries; null when there is none.
    XML::Node* GetOutlineElement() const;
    void ConvertFlavour(Format format);

private:
    CDocument& document_;
    ISmartPtr<OPC::XmlPart> part_;
    ISmartPtr<COutlineItem> outline_;

    struct SPageItem {
        std::int32_t page;
        ISmartPtr<COutlineItem> item;
    };
    /// In reading order, for a state of structure and document.
    std::vector<SPageItem> page_items_;
    std::pair<std::uint64_t, std::uint64_t> page_items_state_{};
};

} // namespace QV::XPS
