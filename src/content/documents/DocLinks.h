// Links and tables of contents of converted documents.
#pragma once

#include "platform/documents/HotSpot.h"
#include "platform/documents/OutlineItem.h"

#include <vector>

namespace QV {

/// Where a name of the source has come to stand.
struct SBookmark {
    std::uint32_t page = 0;
    qv_point point;
};

/// An area of a page that leads somewhere. Outline items have links without an area.
class CRCLink {
public:
    const qv_rect& GetRect() const { return rect_; }

protected:
    explicit CRCLink(const qv_rect& rect) : rect_(rect) {}
    ~CRCLink() = default;

private:
    qv_rect rect_;
};

class CRCExtLink final : public CRefCounter<Viewer::IHotSpotExtLink>, public CRCLink {
public:
    CRCExtLink(const qv_rect& rect, std::u16string_view target) : CRCLink(rect), target_(target) {}

    Viewer::HotSpotType GetHotSpotType() const override { return Viewer::HotSpotType::External; }
    IRefObject* GetOwner() const override { return nullptr; }
    std::u16string GetTarget() const override { return target_; }

private:
    std::u16string target_;
};

class CRCLocalLink final : public CRefCounter<Viewer::IHotSpotLocalLink>, public CRCLink {
public:
    CRCLocalLink(const qv_rect& rect, std::u16string_view name, const SBookmark& place)
        : CRCLink(rect),
          name_(name),
          place_(place)
    {}

    Viewer::HotSpotType GetHotSpotType() const override { return Viewer::HotSpotType::Local; }
    IRefObject* GetOwner() const override { return nullptr; }
    ISmartPtr<IRefObject> GetSource() const override { return nullptr; }
    std::int32_t GetDestination(qv_point& point) const override
    {
        point = place_.point;
        return std::int32_t(place_.page);
    }

    /// Of the bookmark that it leads to.
    const std::u16string& GetName() const { return name_; }
    const SBookmark& GetPlace() const { return place_; }
    void SetPage(std::uint32_t page) { place_.page = page; }

private:
    std::u16string name_;
    SBookmark place_;
};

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
    CRCLocalLink* GetLocalLink() const;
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
