#include "pdf/content/links/LinkHotSpot.h"

#include "base/Unicode.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/documents/LinkHotSpot.h"

namespace QV::PDF {

namespace {

constexpr double ScreenResolution = 72;

/// Remembers its link, from which the search for the next one goes on.
class CLinkOfPage {
public:
    explicit CLinkOfPage(IDictionary& link) : link_(&link) {}
    virtual ~CLinkOfPage() = default;
    const IDictionary& GetLink() const { return *link_; }

private:
    CObjectHandle<IDictionary> link_;
};

template<class HotSpot>
class CPDFHotSpot final : public HotSpot, public CLinkOfPage {
public:
    template<class Target>
    CPDFHotSpot(IDictionary& link, Target&& target) : HotSpot(std::forward<Target>(target)),
                                                      CLinkOfPage(link)
    {}
    IRefObject* GetOwner() const override { return GetLink().GetDocObject(); }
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
    if (destination.fit == DestFit::Rectangle) {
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
    const auto* above = dynamic_cast<const CLinkOfPage*>(previous);
    IDictionary* link = FindLinkAt(page.GetDictionary(), point, above ? &above->GetLink() : nullptr);
    if (!link) return nullptr;

    IDictionary* action = link->GetDictionary("A");
    const std::string_view kind = action ? action->GetNameValue("S") : std::string_view();
    IObject* target = link->Get("Dest");
    if (!target && kind == "GoTo") target = action->Get("D");
    if (const std::optional<SDestination> destination = FindDestination(properties, target)) {
        if (destination->page < 0) return nullptr;
        const SBookmark place{std::uint32_t(destination->page), GetTargetPoint(properties, *destination)};
        auto hot_spot = MakeRef<CPDFHotSpot<Viewer::CHotSpotLocalLink>>(*link, place);
        hot_spot->SetSource(document);
        return hot_spot;
    }
    const IString* address = kind == "URI" ? action->GetString("URI") : nullptr;
    if (!address) return nullptr;
    return MakeRef<CPDFHotSpot<Viewer::CHotSpotExtLink>>(*link, DecodeName(address->GetBytes()));
}

} // namespace QV::PDF
