#include "viewer/controllers/AnnotFinder.h"

#include "pdf/annots/AnnotPlacement.h"
#include "pdf/annots/marks/TextMarks.h"
#include "pdf/content/annotations/AnnotInfo.h"

namespace QV::Viewer {

using namespace PDF;

qv_rect GetAnnotRect(const CAnnotInfo& annotation, const qv_matrix& view, const qv_rect& page_box,
                     std::uint32_t resolution)
{
    qv_rect rect = annotation.GetShownRect(page_box);
    AdjustRectToView(annotation.GetFlags(), view, rect, resolution);
    return rect;
}

bool IsInMarkedText(const IDictionary& annotation, const qv_point& point)
{
    const std::optional<qv_quad_list> text = GetQuadPoints(annotation);
    return !text || text->empty() || Graphics::CRegion(*text).Contains(point.x, point.y);
}

qv_matrix CAnnotFinder::GetViewMatrix(std::int32_t page) const
{
    qv_rect place;
    canvas_.GetPageRect(page, place);
    const qv_point corner = place.GetOrigin() + canvas_.GetDocumentOrigin();
    return document_.GetPages()
        ->GetPage(std::uint32_t(page))
        ->GetDisplayMatrix(canvas_.GetZoom(), std::int32_t(canvas_.GetRotation()), corner.x, corner.y,
                           config_.GetResolution());
}

bool CAnnotFinder::IsKept(std::int32_t page) const
{
    return page == page_ && mask_ == config_.GetConfigPDF().GetAnnotMaskB() && view_ == canvas_.GetChangeNumber() &&
           life_->IsAlive() && change_ == life_->GetChangeNumber();
}

void CAnnotFinder::ReadPage(std::int32_t page)
{
    places_.clear();
    const ISmartPtr<IPageEx> shown = document_.GetPages()->GetPage(std::uint32_t(page));
    const qv_matrix matrix = GetViewMatrix(page);
    const qv_rect box = shown->GetBoxRect();
    mask_ = config_.GetConfigPDF().GetAnnotMaskB();
    IArray* annotations = mask_ ? shown->GetDictionary().GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation) continue;
        const CAnnotInfo info(*annotation);
        if (!(info.GetType() & mask_) || !info.IsViewable(true) || !info.IsLayerVisible(OnScreen)) continue;
        places_.push_back({annotation, info.GetType(), GetAnnotRect(info, matrix, box, config_.GetResolution())});
    }
    page_ = page;
    view_ = canvas_.GetChangeNumber();
    to_page_ = matrix.GetInverse();
    // What was read above may have made objects.
    life_ = ISmartPtr<CLifeMark>(&shown->GetDictionary().GetFactory().GetLifeMark());
    change_ = life_->GetChangeNumber();
}

CAnnotFinder::Found CAnnotFinder::Find(std::int32_t x, std::int32_t y)
{
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    if (page < 0) return {};
    if (!IsKept(page)) ReadPage(page);
    const qv_point point = qv_point(x, y).Transformed(to_page_);
    constexpr std::uint32_t text_marks = AnnotationType::TextMarkup | AnnotationType::Redact;
    IDictionary* uppermost = nullptr;
    for (std::size_t index = places_.size(); index-- > 0;) {
        const Place& place = places_[index];
        if (!place.rect.ContainsPoint(point)) continue;
        const bool is_mark = place.type & text_marks;
        if (is_mark && !IsInMarkedText(*place.annotation, point)) continue;
        if (is_mark || place.type == AnnotationType::Link) return {place.annotation, page};
        if (!uppermost) uppermost = place.annotation;
    }
    return {uppermost, page};
}

} // namespace QV::Viewer
