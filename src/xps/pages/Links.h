// The links of a page, and the names of places on it.
#pragma once

#include "xps/Navigation.h"
#include "xps/pages/Page.h"

#include <functional>

namespace QV::XPS {

/// The name behind "#"; empty for none, and for the number of a page.
std::u16string GetFragmentName(std::u16string_view uri);
/// Where a link shows its page; -1 for a dead one.
std::int32_t GetPlace(const SLinkTarget& target, qv_point& point);

class CLink final : public CRefCounter<ILinkEx> {
public:
    CLink(CPage& page, std::u16string uri, const qv_rect& rect) : page_(&page), uri_(std::move(uri)), rect_(rect) {}

    std::uint32_t GetKind() const override { return KindXPSLink; }
    const std::u16string& GetUri() const override { return uri_; }
    bool IsInternal() const override { return !uri_.empty() && uri_.find(u':') == uri_.npos; }
    const qv_rect& GetRect() const override { return rect_; }
    ISmartPtr<IDocumentEx> GetTargetDocument() override { return Resolve().document; }
    std::int32_t GetPageIndex() override { return Resolve().page; }
    std::u16string GetTargetName() const override;
    std::u16string GetExternalUri() const override { return IsInternal() ? std::u16string() : uri_; }

    Viewer::HotSpotType GetHotSpotType() const override
    {
        return IsInternal() ? Viewer::HotSpotType::Local : Viewer::HotSpotType::External;
    }
    IRefObject* GetOwner() const override { return const_cast<CLink*>(this); }
    ISmartPtr<IRefObject> GetSource() const override { return Resolve().document; }
    std::int32_t GetDestination(qv_point& point) const override { return GetPlace(Resolve(), point); }

    /// Its page was removed.
    void Detach() { page_ = nullptr; }
    void SetUri(const std::u16string& uri) { uri_ = uri; }

private:
    SLinkTarget Resolve() const;

    CPage* page_;
    std::u16string uri_;
    qv_rect rect_;
};

/// What lies on a page and leads somewhere, or can be led to.
class CLinks final : public ILinksEx {
public:
    explicit CLinks(CPage& page) : page_(page) { Read(); }
    ~CLinks();
    CLinks(const CLinks&) = delete;
    CLinks& operator=(const CLinks&) = delete;

    std::uint32_t GetCount() const override { return std::uint32_t(links_.size()); }
    ISmartPtr<ILinkEx> GetLink(std::uint32_t index) const override;
    ISmartPtr<ILinkEx> FindLinkAt(const qv_point& point, const ILinkEx* after) const override;
    void AddLinkToPage(std::uint32_t page, const qv_rect& rect) override;
    void AddLinkToTarget(std::u16string_view name, const qv_rect& rect, IDocumentEx& document) override;
    void AddLink(std::u16string_view uri, const qv_rect& rect) override;
    void RemoveLink(std::uint32_t index) override;

    /// Elements that have a name, with their upper left corners.
    const std::map<std::u16string, qv_point>& GetNamedPlaces() const { return places_; }
    void AddNamedArea(std::u16string_view name, const qv_point& point);
    void RemoveNamedArea(std::u16string_view name);
    /// The page shows them elsewhere now.
    void Reload()
    {
        Clear();
        Read();
    }
    /// The page is no more.
    void Clear();
    /// The markup has other addresses now: `change` answers the new one, empty for a link that went, nothing for one
    /// that stays.
    void ChangeAddresses(const std::function<std::optional<std::u16string>(const std::u16string& uri)>& change);

private:
    void Read();
    void AddPath(const qv_rect& rect, std::u16string_view attribute, std::u16string_view value);

    CPage& page_;
    std::vector<ISmartPtr<CLink>> links_;
    std::map<std::u16string, qv_point> places_;
};

} // namespace QV::XPS
