// The links of documents that are shown: areas of pages that lead somewhere.
#pragma once

#include "platform/documents/HotSpot.h"

namespace QV {

/// A place that links lead to. The point is in the units of its page.
struct SBookmark {
    std::uint32_t page = 0;
    qv_point point;
};

} // namespace QV

namespace QV::Viewer {

/// What links of both kinds have. Items of outlines have links without an area.
class CLinkArea {
public:
    const qv_rect& GetRect() const { return rect_; }

protected:
    explicit CLinkArea(const qv_rect& rect) : rect_(rect) {}
    ~CLinkArea() = default;

private:
    qv_rect rect_;
};

class CHotSpotExtLink : public CRefCounter<IHotSpotExtLink>, public CLinkArea {
public:
    /// The owner is only handed back, never held.
    explicit CHotSpotExtLink(std::u16string_view target, const qv_rect& rect = {}, IRefObject* owner = nullptr)
        : CLinkArea(rect),
          target_(target),
          owner_(owner)
    {}

    HotSpotType GetHotSpotType() const override { return HotSpotType::External; }
    IRefObject* GetOwner() const override { return owner_; }
    std::u16string GetTarget() const override { return target_; }

private:
    std::u16string target_;
    IRefObject* owner_;
};

class CHotSpotLocalLink : public CRefCounter<IHotSpotLocalLink>, public CLinkArea {
public:
    /// `name`: what the place is called in its document, if anything.
    explicit CHotSpotLocalLink(const SBookmark& place, std::u16string_view name = {}, const qv_rect& rect = {},
                               IRefObject* owner = nullptr)
        : CLinkArea(rect),
          place_(place),
          name_(name),
          owner_(owner)
    {}

    HotSpotType GetHotSpotType() const override { return HotSpotType::Local; }
    IRefObject* GetOwner() const override { return owner_; }
    ISmartPtr<IRefObject> GetSource() const override { return document_; }
    std::int32_t GetDestination(qv_point& point) const override
    {
        point = place_.point;
        return std::int32_t(place_.page);
    }

    const SBookmark& GetPlace() const { return place_; }
    const std::u16string& GetName() const { return name_; }
    /// Null, as long as nobody says else: the document of the link itself.
    void SetSource(const ISmartPtr<IRefObject>& document) { document_ = document; }
    void SetPage(std::uint32_t page) { place_.page = page; }

private:
    SBookmark place_;
    std::u16string name_;
    IRefObject* owner_;
    ISmartPtr<IRefObject> document_;
};

inline qv_rect GetLinkArea(const IHotSpot& link)
{
    const auto* area = dynamic_cast<const CLinkArea*>(&link);
    return area ? area->GetRect() : qv_rect();
}

} // namespace QV::Viewer
