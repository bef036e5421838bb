/*
 * Shows one document of a package through the interface that viewers use, and builds search and
 * print providers on top of that view. Calls take a page number counted from 0, get the page from
 * the document and leave the work to it. Drawing adds the page's notes where they are wanted, and
 * hot spots are made from links on demand. The view keeps nothing between calls but its references
 * to package and document.
 */
#include "xps/ViewableXPS.h"

#include "base/Unicode.h"
#include "graphics/PDFRenderOptions.h"
#include "graphics/printing/PrintProvider.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "platform/documents/LinkHotSpot.h"
#include "platform/documents/TextSearch.h"
#include "xps/Navigation.h"
#include "xps/Package.h"
#include "xps/notes/Annots.h"
#include "xps/notes/NotesRendering.h"

namespace QV::XPS {

CViewableXPS::CViewableXPS(const ISmartPtr<CDocument>& document)
    : package_(&document->GetPackage()),
      document_(document)
{
    // An empty document is refused here, so CreateViewable throws for it, and with it the search
    // and print factories.
    if (document->GetPageCount() == 0) ThrowError(Error::InvalidUse);
}

qv_size CViewableXPS::GetPageSize(std::uint32_t page)
{
    return document_->GetOwnPage(page)->GetSize();
}

std::u16string CViewableXPS::GetPageLabel(std::uint32_t page)
{
    // The result is dropped, as the label comes from the number alone: page 0 is "1".
    document_->GetOwnPage(page);
    return FromUtf8(std::to_string(page + 1));
}

qv_matrix CViewableXPS::GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                      double units_per_inch)
{
    return document_->GetOwnPage(page)->GetDisplayMatrix(zoom, rotation, x, y, units_per_inch);
}

bool CViewableXPS::DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                              std::uint32_t flags, std::uint32_t annotation_mask)
{
    const ISmartPtr<CPage>& drawn = document_->GetOwnPage(page);
    std::vector<ISmartPtr<IAnnot>> notes;
    // When printing, or with an empty mask, the list stays empty and the page is drawn without
    // notes.
    if (annotation_mask && !(flags & Graphics::PDFRenderFlag::Printing))
        notes = document_->GetOwner().GetNotes().ListOnPage(*drawn);
    // Types are bits: a mask of 5 keeps notes of type 1 and 4 and drops those of type 2.
    std::erase_if(notes, [&](const ISmartPtr<IAnnot>& note) { return !(note->GetType() & annotation_mask); });
    if (notes.empty()) return drawn->Draw(context, matrix, flags);
    const qv_rect area = drawn->GetArea();
    return context.StartRendering(CreateNotesRendering(context, *drawn, std::move(notes)), &matrix, &area, flags);
}

std::u16string CViewableXPS::GetPageText(std::uint32_t page, std::uint32_t flags)
{
    return document_->GetOwnPage(page)->GetText(flags);
}

ISmartPtr<CTextRegion> CViewableXPS::GetTextRegion(std::uint32_t page, std::uint32_t flags)
{
    return document_->GetOwnPage(page)->GetTextRegion(flags);
}

qv_quad_list CViewableXPS::GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                          std::uint32_t flags)
{
    if (first > last) ThrowError(Error::InvalidParam);
    const ISmartPtr<CTextRegion> text = GetTextRegion(page, flags);
    // Both ends are cut to the text, so a huge `last` means "to the end": with 10 characters, 5 to
    // 4294967295 becomes 5 to 10. As first <= last was checked, the order survives the cut.
    return text->GetQuads(std::min(first, text->GetLength()), std::min(last, text->GetLength()));
}

ISmartPtr<Content::IRichContentEx> CViewableXPS::GetPageContent(std::uint32_t page, qv_rect& box, std::uint32_t)
{
    const ISmartPtr<CPage>& shown = document_->GetOwnPage(page);
    box = shown->GetArea();
    return shown->GetRichContent();
}

/// Null for a dead link, which must not hide one below it.
static ISmartPtr<Viewer::IHotSpot> MakeHotSpot(ILinkEx& link)
{
    // An external address wins; the destination within the document is asked for only without one.
    if (!link.GetExternalUri().empty())
        return MakeRef<Viewer::CHotSpotExtLink>(link.GetExternalUri(), link.GetRect(), &link);
    qv_point place;
    const std::int32_t target = link.GetDestination(place);
    if (target < 0) return nullptr;
    // The link goes along as owner of the spot. GetHotSpots gets it back from there to continue
    // behind it.
    const auto spot = MakeRef<Viewer::CHotSpotLocalLink>(SBookmark{std::uint32_t(target), place}, link.GetTargetName(),
                                                         link.GetRect(), &link);
    spot->SetSource(link.GetSource());
    return spot;
}

ISmartPtr<Viewer::IHotSpot> CViewableXPS::GetHotSpots(const qv_point& point, std::uint32_t page,
                                                      Viewer::IHotSpot* previous)
{
    // A previous spot that has no link as its owner counts like none, and the search starts anew.
    const auto* found_last = previous ? dynamic_cast<const ILinkEx*>(previous->GetOwner()) : nullptr;
    ILinksEx& links = document_->GetOwnPage(page)->GetLinks();
    // Each round continues behind the link just tried, so dead ones are passed over until a link
    // gives a spot or none is left.
    for (auto link = links.FindLinkAt(point, found_last); link; link = links.FindLinkAt(point, link.Get()))
        if (ISmartPtr<Viewer::IHotSpot> spot = MakeHotSpot(*link)) return spot;
    return nullptr;
}

void CViewableXPS::ReleasePage(std::uint32_t page)
{
    document_->GetOwnPage(page)->Unload();
}

// Documents

ISmartPtr<Viewer::IDocumentProvider> CDocument::CreateViewable()
{
    // The view keeps this reference, and so the document stays alive as long as the view.
    return MakeRef<CViewableXPS>(ISmartPtr<CDocument>(this));
}

ISmartPtr<ISearchProvider> CDocument::CreateSearchProvider()
{
    return MakeRef<CSearchProvider>(CreateViewable());
}

ISmartPtr<IPrintProvider> CDocument::CreatePrintProvider(const SPrintTarget& target)
{
    return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
}

} // namespace QV::XPS
