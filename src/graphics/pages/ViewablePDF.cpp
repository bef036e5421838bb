#include "graphics/pages/ViewablePDF.h"

#include "graphics/printing/PrintProvider.h"
#include "pdf/content/links/LinkHotSpot.h"
#include "pdf/content/pages/PageLabel.h"
#include "pdf/content/pages/Pages.h"
#include "platform/documents/TextSearch.h"

namespace QV::PDF {

ISmartPtr<Viewer::IDocumentProvider> CDoc::CreateViewable()
{
    return MakeRef<CViewablePDF>(*this);
}

ISmartPtr<ISearchProvider> CDoc::CreateSearchProvider()
{
    if (GetPages()->GetCount() == 0) ThrowError(Error::InvalidUse);
    return MakeRef<CSearchProvider>(CreateViewable());
}

ISmartPtr<IPrintProvider> CDoc::CreatePrintProvider(const SPrintTarget& target)
{
    return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
}

CViewablePDF::~CViewablePDF()
{
    if (Viewer::IUndoOwner* viewer = GetViewer()) document_->RemoveViewer(*viewer);
}

ISmartPtr<IPageEx> CViewablePDF::GetPage(std::uint32_t page)
{
    return document_->GetPages()->GetPage(page);
}

std::uint32_t CViewablePDF::GetPageCount()
{
    return document_->GetPages()->GetCount();
}

qv_size CViewablePDF::GetPageSize(std::uint32_t page)
{
    return GetPage(page)->GetDisplaySize();
}

std::u16string CViewablePDF::GetPageLabel(std::uint32_t page)
{
    if (page >= GetPageCount()) ThrowError(Error::OutOfRange);
    return PDF::GetPageLabel(document_->GetCollections().GetCatalog(), page);
}

qv_matrix CViewablePDF::GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                      double units_per_inch)
{
    return GetPage(page)->GetDisplayMatrix(zoom, rotation, x, y, units_per_inch);
}

bool CViewablePDF::DrawPage(std::uint32_t, Graphics::IDrawingContextEx&, const qv_matrix&, std::uint32_t)
{
    ThrowError(Error::InvalidUse);
}

bool CViewablePDF::DrawPageEx(std::uint32_t index, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                              std::uint32_t flags, std::uint32_t annotation_mask)
{
    return GetPage(index)->Draw(context, &matrix, flags, annotation_mask);
}

std::u16string CViewablePDF::GetPageText(std::uint32_t page, std::uint32_t flags)
{
    return GetPage(page)->GetText(flags);
}

ISmartPtr<CTextRegion> CViewablePDF::GetTextRegion(std::uint32_t page, std::uint32_t flags)
{
    return GetPage(page)->GetTextRegion(flags);
}

qv_quad_list CViewablePDF::GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                          std::uint32_t flags)
{
    return GetPage(page)->GetTextGeometry(flags, first, last);
}

bool CViewablePDF::ReplaceText(std::uint32_t page, std::uint32_t start, std::uint32_t end, std::u16string_view text,
                               std::uint32_t flags, std::uint32_t options)
{
    return GetPage(page)->ReplaceText(start, end, text, flags, options & Viewer::ReplaceOption::AllowOtherFont);
}

ISmartPtr<QV::Content::IRichContentEx> CViewablePDF::GetPageContent(std::uint32_t page, qv_rect& box,
                                                                    std::uint32_t options)
{
    const auto source = GetPage(page);
    box = source->GetBoxRect();
    return source->CreateRichContent(options);
}

ISmartPtr<Viewer::IHotSpot> CViewablePDF::GetHotSpots(const qv_point& point, std::uint32_t page,
                                                      Viewer::IHotSpot* previous)
{
    return FindLink(document_->GetDOMService().GetDocProps(), *GetPage(page), point, previous, document_);
}

ISmartPtr<IBaseDocument> CViewablePDF::AttachViewer(Viewer::IUndoOwner* viewer)
{
    Viewer::IUndoOwner* old_viewer = GetViewer();
    const ISmartPtr<IBaseDocument> source = CBaseDocumentProvider::AttachViewer(viewer);
    if (old_viewer) document_->RemoveViewer(*old_viewer);
    if (viewer) document_->AddViewer(*viewer);
    return source;
}

void CViewablePDF::ReleasePage(std::uint32_t page)
{
    constexpr std::uint32_t everything = 0x0F;
    const ISmartPtr<IPageEx> kept = GetPage(page);
    if (auto* wrapper = QueryInterface<IDocObject>(kept.Get())) wrapper->Compact(everything);
}

} // namespace QV::PDF
