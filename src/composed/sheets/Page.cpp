/*
 * Keeps the places of a sheet and draws it. A place shows a page of its own document or else of
 * the layout's source, which it reaches through its link to the layout. Printing and rendering to
 * a bitmap both go through Draw, which hands a CLayoutRenderer to the context.
 */
#include "composed/sheets/Page.h"

#include "composed/sheets/DecoElement.h"
#include "composed/sheets/LayoutDocument.h"
#include "composed/sheets/LayoutRenderer.h"
#include "graphics/Limits.h"
#include "graphics/PDFRenderOptions.h"
#include "graphics/contexts/BitmapContext.h"

namespace QV::Layout {

CLayoutLink::CLayoutLink(CLayoutDocument& document) : document_(document), mark_(&document.GetLifeMark()) {}

CPlaceholder::CPlaceholder(const CLayoutLink& layout, const ISmartPtr<IBaseDocument>& document,
                           const ISmartPtr<Viewer::IDocumentProvider>& viewable, std::uint32_t page)
    : layout_(layout),
      document_(document),
      viewable_(viewable)
{
    // A page that the viewable doesn't have leaves NoPage: of ten pages, 9 is taken and 10 isn't.
    if (viewable && page < viewable->GetPageCount()) page_ = page;
}

ISmartPtr<Viewer::IDocumentProvider> CPlaceholder::GetShownViewable() const
{
    // The layout is asked only where the place has no viewable, so a place with its own still
    // answers after the layout is gone.
    return viewable_ ? viewable_ : layout_.Get().GetSourceViewable();
}

std::uint32_t CPlaceholder::GetPageIndex() const
{
    const ISmartPtr<Viewer::IDocumentProvider> viewable = GetShownViewable();
    // Checked at each call, as the source can change. A stored 7 gives NoPage with five pages, and
    // 7 again once a source has eight.
    return viewable && page_ < viewable->GetPageCount() ? page_ : NoPage;
}

void CPlaceholder::SetPageIndex(std::uint32_t index)
{
    const ISmartPtr<Viewer::IDocumentProvider>& source = layout_.Get().GetSourceViewable();
    if (!source || index >= source->GetPageCount()) ThrowError(Error::OutOfRange);
    // After this the place shows the source again. The check comes first, so a refused index
    // leaves the old document in place.
    viewable_ = nullptr;
    document_ = nullptr;
    page_ = index;
}

void CPlaceholder::SetRect(const qv_rect& rect)
{
    // Refuses NaN as well as anything below 1.
    if (!(rect.width >= 1) || !(rect.height >= 1)) ThrowError(Error::InvalidParam);
    rect_ = rect;
}

const ISmartPtr<CPlaceholder>& CPage::GetPlace(std::uint32_t index) const
{
    if (index >= placeholders_.size()) ThrowError(Error::OutOfRange);
    return placeholders_[index];
}

const ISmartPtr<CPlaceholder>& CPage::AddPlace()
{
    return placeholders_.emplace_back(MakeRef<CPlaceholder>(layout_));
}

ISmartPtr<IPlaceholderEx> CPage::AddPlaceholder()
{
    return AddPlace();
}

ISmartPtr<IPlaceholderEx> CPage::AddPlaceholderRef(const ISmartPtr<IBaseDocument>& document,
                                                   const ISmartPtr<Viewer::IDocumentProvider>& viewable,
                                                   std::uint32_t page)
{
    CLayoutDocument& layout = layout_.Get();
    // Both checks come before the place is made, so a refusal leaves the sheet as it was.
    layout.CheckShown(document);
    if (viewable) layout.CheckShown(viewable->GetSourceDocument());
    return placeholders_.emplace_back(MakeRef<CPlaceholder>(layout_, document, viewable, page));
}

void CPage::MovePlaceholder(std::uint32_t from, std::uint32_t to)
{
    MoveItem(placeholders_, from, to);
}

void CPage::RemovePlaceholder(std::uint32_t index)
{
    // Called for its range check alone, since erasing past the end would be undefined.
    GetPlace(index);
    placeholders_.erase(placeholders_.begin() + index);
}

qv_matrix CPage::GetPageMatrix(double zoom, std::int32_t rotation, double x, double y, double units_per_inch) const
{
    // Sheet sizes count 72 to the inch. With 96 units per inch and a zoom of 1.5 the scale is 96 /
    // 72 * 1.5 = 2.
    return PlaceTurned(size_, units_per_inch / 72 * zoom, rotation, x, y);
}

bool CPage::Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
                 std::uint32_t annotation_mask)
{
    const qv_rect area(0, 0, size_);
    return context.StartRendering(std::make_unique<CLayoutRenderer>(context, *this, annotation_mask), matrix, &area,
                                  flags);
}

bool CPage::DrawForPrint(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
                         std::uint32_t annotation_mask)
{
    return Draw(context, matrix, flags | Graphics::PDFRenderFlag::Printing, annotation_mask);
}

ISmartPtr<Graphics::IBitmapData> CPage::RenderToBitmap(const CColorValue& background, const qv_matrix* matrix,
                                                       std::uint32_t flags, std::uint32_t annotation_mask)
{
    qv_rect shown(0, 0, size_);
    if (matrix) shown.Transform(*matrix);
    // With both sides at least 1, the limit on the area also bounds each side, so the casts below
    // can't overflow. NaN sides fail here too.
    if (!(shown.width >= 1) || !(shown.height >= 1) || shown.GetArea() > Graphics::Limits::PagePixels)
        ThrowError(Error::InvalidParam);
    // Fractions are cut off: a width of 612.7 gives 612 pixels.
    const auto context =
        Graphics::CBitmapContext::Create(std::uint32_t(shown.width), std::uint32_t(shown.height), {96, 96}, false);
    const CColorValue paper = Graphics::GetPageBackground(background);
    context->EraseBackground(paper, paper.GetFloats()[3], true);
    // Draw returns true while blocks remain, so the loop runs until the sheet is finished.
    bool goes_on = Draw(*context, matrix, flags, annotation_mask);
    while (goes_on) goes_on = context->ContinueRendering(false);
    return context->CreateBitmapData(false);
}

} // namespace QV::Layout
