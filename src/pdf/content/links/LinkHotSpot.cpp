#include "pdf/content/links/LinkHotSpot.h"

#include "base/Unicode.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

namespace {

constexpr double ScreenResolution = 72;

/// Remembers its link, from which the search for the next one goes on.
class CLinkHotSpot {
public:
    explicit CLinkHotSpot(IDictionary& link) : link_(&link) {}
    virtual ~CLinkHotSpot() = default;
    const IDictionary& GetLink() const { return *link_; }

protected:
    CObjectHandle<IDictionary> link_;
};

class CHotSpotExtLink final : public CRefCounter<Viewer::IHotSpotExtLink>, public CLinkHotSpot {
public:
    CHotSpotExtLink(IDictionary& link, std::u16string target) : CLinkHotSpot(link), target_(std::move(target)) {}
    Viewer::HotSpotType GetHotSpotType() const override { return Viewer::HotSpotType::External; }
    IRefObject* GetOwner() const override { return link_->GetDocObject(); }
    std::u16string GetTarget() const override { return target_; }

private:
    std::u16string target_;
};

class CHotSpotLocalLink final : public CRefCounter<Viewer::IHotSpotLocalLink>, public CLinkHotSpot {
public:
    CHotSpotLocalLink(IDictionary& link, const ISmartPtr<IRefObject>& document, std::int32_t page,
                      const qv_point& point)
        : CLinkHotSpot(link),
          document_(document),
          page_(page),
          point_(point)
    {}
    Viewer::HotSpotType GetHotSpotType() const override { return Viewer::HotSpotType::Local; }
    IRefObject* GetOwner() const override { return link_->GetDocObject(); }
    ISmartPtr<IRefObject> GetSource() const override { return document_; }
    std::int32_t GetDestination(qv_point& point) const override
    {
        point = point_;
        return page_;
    }

private:
    ISmartPtr<IRefObject> document_;
    std::int32_t page_;
    qv_point point_;
};

/// Annotations are drawn from first to last, so the last one lies on top.
IDictionary* FindLinkAt(IDictionary& page, const qv_point& point, const IDictionary* previous)
{
    IArray* annotations = page.GetArray("Annots");
    bool is_below = !previous;
    for (std::uint32_t index = annotations ? annotations->GetCount() : 0; index-- > 0;) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation) continue;
        const bool is_hit = is_below && GetAnnotTypeBit(*annotation) == AnnotationType::Link &&
                            ArrayToRect(annotation->GetArray("Rect")).ContainsPoint(point);
        if (is_hit) return annotation;
        if (annotation == previous) is_below = true;
    }
    return nullptr;
}

/// Where the destination lies on its page as that is shown.
qv_point GetTargetPoint(CDocProps& properties, const SDestination& destination)
{
    qv_rect target(destination.left.value_or(0), destination.top.value_or(0), 0, 0);
    if (destination.fit == "FitR") {
        target.y = destination.bottom.value_or(0);
        target.width = destination.right.value_or(target.x) - target.x;
        target.height = destination.top.value_or(target.y) - target.y;
    }
    const ISmartPtr<IPageEx> page = properties.GetPages()->GetPage(std::uint32_t(destination.page));
    page->GetDisplayMatrix(1, 0, 0, 0, ScreenResolution).TransformRect(target);
    return target.GetTopLeft();
}

} // namespace

ISmartPtr<Viewer::IHotSpot> FindLink(CDocProps& properties, IPageEx& page, qv_point point,
                                     const Viewer::IHotSpot* previous, const ISmartPtr<IRefObject>& document)
{
    page.GetDisplayMatrix(1, 0, 0, 0, ScreenResolution).GetInverse().TransformPoint(point);
    const auto* above = dynamic_cast<const CLinkHotSpot*>(previous);
    IDictionary* link = FindLinkAt(page.GetDictionary(), point, above ? &above->GetLink() : nullptr);
    if (!link) return nullptr;

    IDictionary* action = link->GetDictionary("A");
    const std::string_view kind = action ? action->GetNameValue("S") : std::string_view();
    IObject* target = link->Get("Dest");
    if (!target && kind == "GoTo") target = action->Get("D");
    if (const std::optional<SDestination> destination = FindDestination(properties, target)) {
        if (destination->page < 0) return nullptr;
        return MakeRef<CHotSpotLocalLink>(*link, document, destination->page, GetTargetPoint(properties, *destination));
    }
    const IString* address = kind == "URI" ? action->GetString("URI") : nullptr;
    if (!address) return nullptr;
    return MakeRef<CHotSpotExtLink>(*link, DecodeName(address->GetBytes()));
}

} // namespace QV::PDF
