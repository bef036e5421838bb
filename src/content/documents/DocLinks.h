// Tables of contents of converted documents.
#pragma once

#include "platform/documents/LinkHotSpot.h"
#include "platform/documents/OutlineItem.h"

#include <vector>

namespace QV {

/// Owns its children.
class CRCOutline final : public CRefCounter<IOutlineItem> {
public:
    explicit CRCOutline(std::u16string_view title) : title_(title) {}
    ~CRCOutline() override;

    bool IsLocal() const override { return GetLocalLink() != nullptr; }
    std::uint32_t GetPageIndex() const override { return GetPlace().page; }
    qv_point GetPoint() const override { return GetPlace().point; }
    std::u16string GetTarget() const override;
    std::u16string GetTitle() const override { return title_; }
    ISmartPtr<IOutlineItem> GetFirstChild() const override;
    ISmartPtr<IOutlineItem> GetNextChild(const IOutlineItem& child) const override;

    // For those who make it

    CRCOutline& AddChild(std::u16string_view title);
    void SetLocalLink(const SBookmark& place, std::u16string_view name);
    void SetExternalLink(std::u16string_view target);
    void RemoveLink() { link_ = nullptr; }
    const ISmartPtr<Viewer::IHotSpot>& GetLink() const { return link_; }
    /// Null for an item without, and for one that leads elsewhere.
    Viewer::CHotSpotLocalLink* GetLocalLink() const;
    const std::vector<ISmartPtr<CRCOutline>>& GetChildren() const { return children_; }
    /// Items that lead nowhere, and have no others below them, go. Children come before this item itself.
    void RemoveEmptyItems();

private:
    const SBookmark& GetPlace() const;

    std::u16string title_;
    ISmartPtr<Viewer::IHotSpot> link_;
    std::vector<ISmartPtr<CRCOutline>> children_;
    /// Where the child was that somebody asked for last, so that going through them takes one pass.
    mutable std::size_t last_found_ = 0;
};

/// The items below a root, each before its children.
std::vector<CRCOutline*> ListItems(const CRCOutline& root);

} // namespace QV
