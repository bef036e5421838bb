/*
 * Answers a viewer's questions about a page from whatever pages the provider holds at the time of
 * the call. Size and matrix are worked out from the page frame alone, while drawing, text and
 * content ask the provider for the page's real content. Each method fetches the provider again, so
 * no state is kept here between calls.
 */
#include "content/documents/DocViewable.h"

#include "content/objects/PageText.h"
#include "graphics/contexts/DrawingContext.h"

namespace QV {

using Content::CRichContent;

qv_rect CRCDocViewable::GetShownBox(std::uint32_t page) const
{
    CRichContent& content = GetPages().GetPageFrame(page);
    qv_rect box = content.GetBox();
    box.Transform(content.GetViewMatrix());
    return box;
}

qv_matrix CRCDocViewable::GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                        double units_per_inch)
{
    const double scale = units_per_inch / GetUnitsPerInch() * zoom;
    const qv_matrix turned = GetPages().GetPageFrame(page).GetViewMatrix() * qv_matrix::Scaling(scale, scale) *
                             qv_matrix::Rotation(rotation);
    // A turned box can reach into negative coordinates, so the box goes through the same matrix
    // and its corner is then moved to x, y. With a plain view, zoom 2 and 144 units per inch, the
    // scale is 144 / 72 * 2 = 4, and a page 612 wide becomes 2448 wide.
    qv_rect shown = GetPages().GetPageFrame(page).GetBox();
    shown.Transform(turned);
    return turned * qv_matrix::Translation(x - shown.x, y - shown.y);
}

bool CRCDocViewable::DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                              std::uint32_t flags)
{
    const ISmartPtr<CRichContent> content = GetPages().GetPageContent(page);
    const qv_rect box = content->GetBox();
    return context.StartRendering(Graphics::CreateRichContentRenderer(context, *content), &matrix, &box, flags);
}

std::u16string CRCDocViewable::GetPageText(std::uint32_t page, std::uint32_t flags)
{
    return Content::ReadPageText(*GetPages().GetPageContent(page), flags).text;
}

ISmartPtr<CTextRegion> CRCDocViewable::GetTextRegion(std::uint32_t page, std::uint32_t flags)
{
    Content::SPageText text = Content::ReadPageText(*GetPages().GetPageContent(page), flags);
    // A page without text gives null, not an empty region, so callers have to check.
    return text.text.empty() ? nullptr : MakeRef<CTextRegion>(std::move(text.text), std::move(text.quads));
}

ISmartPtr<Content::IRichContentEx> CRCDocViewable::GetPageContent(std::uint32_t page, qv_rect& box, std::uint32_t)
{
    const ISmartPtr<CRichContent> content = GetPages().GetPageContent(page);
    // The box is in the content's own space, without the view matrix that `GetPageSize` applies.
    box = content->GetBox();
    return content;
}

ISmartPtr<Viewer::IHotSpot> CRCDocViewable::GetHotSpots(const qv_point& point, std::uint32_t page, Viewer::IHotSpot*)
{
    // `GetPageLinks` throws for a page that isn't there; a point beyond the last page just hits
    // nothing.
    if (page >= GetPageCount()) return nullptr;
    // The last one lies on top.
    const CRCDocProvider::Links& links = GetPages().GetPageLinks(page);
    const auto found = std::find_if(links.rbegin(), links.rend(),
                                    [&](const auto& link) { return Viewer::GetLinkArea(*link).ContainsPoint(point); });
    return found == links.rend() ? nullptr : *found;
}

} // namespace QV
