#include "pdf/content/annotations/AnnotPages.h"

#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"

#include <unordered_map>

namespace QV::PDF {

namespace {

/// Where annotations were found. Files need not say it, and an answer is checked before it is given.
class CAnnotPages final : public CBaseMemObject {
public:
    IDictionary* Find(IDictionary& annotation)
    {
        const auto known = places_.find(&annotation);
        if (known != places_.end() && IsAt(annotation, known->second)) return known->second.page;
        if (IDictionary* page = annotation.GetDictionary("P"))
            if (Search(annotation, *page)) return page;
        const std::uint64_t change = annotation.GetFactory().GetLifeMark().GetChangeNumber();
        if (!has_read_ || change_ != change) ReadPages(annotation.GetOwner());
        has_read_ = true;
        change_ = change;
        const auto found = places_.find(&annotation);
        return found != places_.end() && IsAt(annotation, found->second) ? found->second.page : nullptr;
    }

private:
    struct SPlace {
        IDictionary* page;
        std::uint32_t index;
    };

    static bool IsAt(const IDictionary& annotation, const SPlace& place)
    {
        const IArray* list = place.page->GetArray("Annots");
        return list && place.index < list->GetCount() && list->Get(place.index) == &annotation;
    }

    bool Search(IDictionary& annotation, IDictionary& page)
    {
        const IArray* list = page.GetArray("Annots");
        // New ones stand at the end. Whoever goes through all of them from the start needs no further search.
        for (std::uint32_t index = list ? list->GetCount() : 0; index-- > 0;) {
            const IDictionary* other = list->GetDictionary(index);
            if (other) places_[other] = {&page, index};
            if (other == &annotation) return true;
        }
        return false;
    }

    void ReadPages(IDOMService& service)
    {
        places_.clear();
        for (IDictionary* page : service.GetDocProps().GetPageList()) {
            const IArray* list = page->GetArray("Annots");
            for (std::uint32_t index = 0; list && index < list->GetCount(); ++index)
                if (const IDictionary* annotation = list->GetDictionary(index))
                    places_.try_emplace(annotation, SPlace{page, index});
        }
    }

    std::unordered_map<const IDictionary*, SPlace> places_;
    bool has_read_ = false;
    std::uint64_t change_ = 0;
};

} // namespace

IDictionary* FindAnnotationPage(IDictionary& annotation)
{
    return annotation.GetOwner().GetCache<CAnnotPages>().Find(annotation);
}

qv_rect GetAnnotationPageBox(IDictionary& annotation)
{
    const ISmartPtr<IPageEx> page = CPage::FromObject(FindAnnotationPage(annotation));
    return page ? page->GetBoxRect() : qv_rect();
}

} // namespace QV::PDF
