// From what a user can follow to the view of its target.
#include "pdf/annots/marks/Marks.h"
#include "pdf/navigation/actions/ActionKinds.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/actions/NamedDests.h"
#include "pdf/navigation/actions/Outline.h"
#include "platform/Log.h"
#include "platform/text/RefString.h"
#include "viewer/controllers/PDFController.h"

namespace QV::Viewer {

using namespace PDF;

namespace {

using DestPtr = ISmartPtr<IDest>;

// Without a name there is nothing to look up, and the answer is null.
DestPtr FindNamed(IDocumentEx& document, const std::optional<std::u16string>& name)
{
    return name ? document.GetNamedDests()->GetDest(*name) : nullptr;
}

/// Items, links and actions have a place of their own, or one with a name.
template<class Source>
DestPtr FindPlace(IDocumentEx& document, Source& source)
{
    const DestPtr own = source.GetDest();
    return own ? own : FindNamed(document, source.GetDestName());
}

/// Anything else than going to a place in this document is the host's to do.
DestPtr FindPlaceOfActions(IDocumentEx& document, const ISmartPtr<IPDFActions>& actions)
{
    // The first action decides. If it isn't a GoTo, the answer is null, even if a GoTo follows.
    if (!actions || actions->GetCount() == 0) return nullptr;
    const ISmartPtr<IPDFAction> first = actions->GetAction(0);
    if (!first || first->GetActionType() != ActionType::GoTo) return nullptr;
    auto* go_to = QueryInterface<IActionGoTo>(first.Get());
    return go_to ? FindPlace(document, *go_to) : nullptr;
}

// A page number in the destination wins and is taken as it stands; otherwise the page object is
// looked up in this document. A missing page, or one that isn't in the list, throws, which the
// `try` in `GoToDest` is there for.
std::int32_t FindPage(IPages& pages, const IDest& destination)
{
    if (const std::int32_t number = destination.GetPageNumber(); number >= 0) return number;
    const ISmartPtr<IPageEx> page = destination.GetPage();
    const std::int32_t index = page ? pages.GetPageIndex(*page) : -1;
    if (index < 0) ThrowError(Error::InvalidFormat);
    return index;
}

} // namespace

void CPDFController::Navigate(IRefObject& object)
{
    if (auto* page = QueryInterface<IPageEx>(&object)) {
        const std::int32_t index = document_->GetPages()->GetPageIndex(*page);
        // A page that isn't in this document has a negative index and is passed over without an
        // error.
        if (index >= 0) canvas_.GoToPagePoint(index, {});
        return;
    }
    if (const DestPtr destination = FindDest(object)) GoToDest(*destination);
}

DestPtr CPDFController::FindDest(IRefObject& object) const
{
    // From the most direct to the least: a destination, a name, then outline items and links,
    // whose own place goes before their actions.
    if (auto* destination = QueryInterface<IDest>(&object)) return DestPtr(destination);
    if (const auto* name = QueryInterface<IStr>(&object)) return FindNamed(*document_, name->GetText());
    if (auto* item = QueryInterface<PDF::IOutlineItem>(&object)) {
        const DestPtr place = FindPlace(*document_, *item);
        return place ? place : FindPlaceOfActions(*document_, item->GetActions());
    }
    if (auto* link = QueryInterface<ILink>(&object)) {
        const DestPtr place = FindPlace(*document_, *link);
        return place ? place : FindPlaceOfActions(*document_, link->GetActions(ActionTrigger::MouseUp));
    }
    // Annotations other than links are allowed but lead nowhere. Other objects are a caller's
    // mistake, and this throws outside the `try` of `GoToDest`, so the caller sees it.
    if (!QueryInterface<IAnnot>(&object)) ThrowError(Error::InvalidUse);
    return nullptr;
}

void CPDFController::GoToDest(IDest& destination)
{
    try {
        const ISmartPtr<IPagesEx> pages = document_->GetPages();
        const std::int32_t index = FindPage(*pages, destination);
        const ISmartPtr<IPageEx> page = pages->GetPage(std::uint32_t(index));
        const SDestParams params = destination.GetParams();
        // Starts as the whole visible box of the page; the cases below narrow it down. The fit
        // types for a whole page need nothing else.
        ViewTarget target{.page = index, .rect = page->GetBoxRect()};
        // The upper edge of the page, where the place has none.
        const qv_point corner(params.left.value_or(target.rect.x), params.top.value_or(target.rect.GetMaxY()));
        switch (destination.GetFitType()) {
        case DestFit::XYZ:
            // A point, not an area. With a top of 700 but no left, the corner is the left edge of
            // the box at height 700, and `keeps_x` tells the canvas that x wasn't given.
            target.rect = {corner, 0, 0};
            target.zoom = destination.GetZoom();
            target.keeps_x = !params.left;
            target.keeps_y = !params.top;
            break;
        case DestFit::Page:
        case DestFit::Content: target.zoom_mode = ZoomMode::FitPage; break;
        case DestFit::PageWidth:
        case DestFit::ContentWidth:
            target.zoom_mode = ZoomMode::FitWidth;
            // Full width and no height: just the upper edge counts for where the view stands.
            target.rect = {target.rect.x, corner.y, target.rect.width, 0};
            target.keeps_y = !params.top;
            break;
        case DestFit::PageHeight:
        case DestFit::ContentHeight:
            target.zoom_mode = ZoomMode::FitHeight;
            target.rect = {corner.x, target.rect.y, 0, target.rect.height};
            target.keeps_x = !params.left;
            break;
        case DestFit::Rectangle: {
            // Missing sides come from the page box. With left 100 and top 500 in a box from (0, 0)
            // to (612, 792), the rectangle goes from (100, 0) to (612, 500).
            const qv_point low(corner.x, params.bottom.value_or(target.rect.y));
            target.rect = qv_rect(low, qv_point(params.right.value_or(target.rect.GetMaxX()), corner.y));
            target.fits_rect = true;
            break;
        }
        case DestFit::Unknown: break;
        }
        // Up to here the rectangle is in page units with y up. The canvas gets it on the page as
        // shown at zoom 1, so this has to come after the cases.
        target.rect.Transform(page->GetDisplayMatrix(1, 0, 0, 0, PointsPerInch));
        canvas_.GoToView(target);
    } catch (const CException& error) {
        Log::WriteLine(3, "Broken navigation object. Destination is not present. ", error.what());
    }
}

} // namespace QV::Viewer
