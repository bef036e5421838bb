// The links that viewable documents answer.
#pragma once

#include "platform/documents/HotSpot.h"

namespace QV::Viewer {

class CHotSpotExtLink : public CRefCounter<IHotSpotExtLink> {
public:
    /// The owner may be null; it is only handed back.
    CHotSpotExtLink(IRefObject* owner, std::u16string target) : owner_(owner), target_(std::move(target)) {}

    HotSpotType GetHotSpotType() const override { return HotSpotType::External; }
    IRefObject* GetOwner() const override { return owner_; }
    std::u16string GetTarget() const override { return target_; }

private:
    IRefObject* owner_;
    std::u16string target_;
};

/// Leads nowhere until it has a source.
class CHotSpotLocalLink : public CRefCounter<IHotSpotLocalLink> {
public:
    CHotSpotLocalLink(IRefObject* owner, const qv_point& point) : owner_(owner), point_(point) {}

    HotSpotType GetHotSpotType() const override { return HotSpotType::Local; }
    IRefObject* GetOwner() const override { return owner_; }
    ISmartPtr<IRefObject> GetSource() const override { return document_; }
    std::int32_t GetDestination(qv_point& point) const override
    {
        point = point_;
        return page_;
    }

    void SetSource(const ISmartPtr<IRefObject>& document, std::int32_t page)
    {
        document_ = document;
        page_ = page;
    }
    /// Documents that show pages of others put themselves there, with the number that the page has in them, and the
    /// point in their units.
    void SetSource(const ISmartPtr<IRefObject>& document, std::int32_t page, const qv_point& point)
    {
        SetSource(document, page);
        point_ = point;
    }

private:
    IRefObject* owner_;
    ISmartPtr<IRefObject> document_;
    std::int32_t page_ = -1;
    qv_point point_;
};

} // namespace QV::Viewer
