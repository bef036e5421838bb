/*
 * Selects annotations of one page by click, by frame or by call, and moves or resizes them with a
 * tracker. Changes to the selection are first marked on its entries as Added or Removed;
 * TellChange then asks the host and either carries the marks out or takes them back. The pointer
 * methods feed the tracker from press to release, and only the release touches selection or
 * annotations. Between drags, drawing builds the tracker's frame anew from the annotations. The
 * last entry is the primary one, so the order of the list matters.
 */
#include "viewer/tools/ToolAnnot.h"

#include "pdf/annots/marks/TextMarks.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/Annotation.h"
#include "pdf/core/objects/DocObject.h"
#include "platform/Log.h"
#include "viewer/controllers/AnnotFinder.h"
#include "viewer/controllers/AnnotInteraction.h"

#include <unordered_set>

namespace QV::Viewer {

using namespace PDF;

namespace {

/// Windows of notes belong to these, and answers aren't seen.
constexpr std::uint32_t LargestMask = 0x0FFF7FFF;

// A reference cast, so an annotation that is no IDocObject throws std::bad_cast.
IDictionary& GetDictionary(const IAnnot& annotation)
{
    return dynamic_cast<const IDocObject&>(annotation).GetObject();
}

/// Their pictures follow from their points, border and text, and must not be stretched.
void RedrawResized(IAnnot& annotation)
{
    using namespace AnnotationType;
    constexpr std::uint32_t drawn = Polygon | PolyLine | FreeText | Line | Square | Circle | Ink | Widget;
    if (!(annotation.GetType() & drawn)) return;
    try {
        // A failure here must not stop ApplyDrag, which still has other annotations to change and
        // the host to tell.
        annotation.UpdateAppearance();
    } catch (const CException& error) {
        Log::WriteLine(2, "An annotation keeps its old picture, code ", error.GetCode());
    }
}

} // namespace

CToolAnnot::CToolAnnot(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
    : CAnnotToolState(ToolKind::Annot, canvas, config, controller),
      tracker_(false, TrackerEdit::Move | TrackerEdit::Resize),
      mask_(LargestMask)
{
    tracker_.SetEditFlags(TrackerEdit::Move | TrackerEdit::Resize);
}

// The selection

const CToolAnnot::Selected& CToolAnnot::Find(std::uint32_t index) const
{
    if (index >= selection_.size()) ThrowError(Error::OutOfRange);
    return selection_[index];
}

CToolAnnot::Selection::iterator CToolAnnot::Find(const IAnnot& annotation)
{
    return std::find_if(selection_.begin(), selection_.end(),
                        [&](const Selected& selected) { return selected.annotation == &annotation; });
}

// While the host is being told, the entries carry marks that aren't settled yet. A call from there
// that changed the list or its rules would upset them, so it throws.
void CToolAnnot::CheckNotTelling() const
{
    if (is_telling_) ThrowError(Error::InvalidUse);
}

void CToolAnnot::MarkAll(Change change)
{
    for (Selected& selected : selection_) selected.change = change;
}

// Settles the marks. With A selected and B clicked, A is Removed and B is Added: if the host
// agrees, B stays, and if it cancels, A stays. An emptied selection is told as Finished and can't
// be refused. False means that the host has gone elsewhere, and callers must then stop.
bool CToolAnnot::TellChange(bool had_selection)
{
    const bool is_empty = std::all_of(selection_.begin(), selection_.end(),
                                      [](const Selected& selected) { return selected.change == Change::Removed; });
    is_telling_ = true;
    const ToolAnswer answer = SendActivity(is_empty        ? std::uint32_t(ToolActivity::Finished)
                                           : had_selection ? std::uint32_t(SelectionChanged)
                                                           : std::uint32_t(Begun));
    is_telling_ = false;
    const bool is_refused = answer == ToolAnswer::Cancelled && !is_empty;
    const Change dropped = is_refused ? Change::Added : Change::Removed;
    // One pass does both: it erases the removed entries, or after a refusal the added ones.
    // Clearing the marks next brings the others back to normal.
    std::erase_if(selection_, [&](const Selected& selected) { return selected.change == dropped; });
    MarkAll(Change::None);
    // The frame stands around something else from the next drawing on, and can't be caught before.
    tracker_.Reset();
    RedrawOverlay();
    return answer != ToolAnswer::Gone && (!is_refused || Finish() != ToolAnswer::Gone);
}

/// What others have deleted, or undo has taken back, is no longer selected. False when the host has gone elsewhere.
bool CToolAnnot::DropMissing()
{
    const std::uint64_t change = GetDocumentChange();
    // The order matters: the new count is stored only when the entries are really going to be
    // checked. With an empty selection or while telling, the old count stays, and a later call
    // still sees the difference.
    if (selection_.empty() || is_telling_ || std::exchange(document_change_, change) == change) return true;
    bool has_missing = false;
    for (Selected& selected : selection_) {
        if (place_.HasAnnot(*selected.annotation)) continue;
        selected.change = Change::Removed;
        has_missing = true;
    }
    return !has_missing || TellChange(true);
}

// Entries marked Removed don't count, but the index is one into the whole list. A and B with a
// removed C give 1; a single annotation gives -1.
std::int32_t CToolAnnot::GetPrimaryIndex() const
{
    std::int32_t last = -1, count = 0;
    for (std::size_t index = 0; index < selection_.size(); ++index) {
        if (selection_[index].change == Change::Removed) continue;
        last = std::int32_t(index);
        ++count;
    }
    return selects_several_ && count > 1 ? last : -1;
}

void CToolAnnot::SetMultiSelect(bool on)
{
    CheckNotTelling();
    // Without multiple selection there is at most one entry, so all but the last must go before
    // the mode changes. If the host refuses, the mode stays on.
    if (!on && selection_.size() > 1) {
        const AnnotPtr primary = selection_.back().annotation;
        MarkAll(Change::Removed);
        selection_.back().change = Change::None;
        // The host may want to keep them all.
        if (!TellChange(true) || selection_.size() > 1) return;
    }
    selects_several_ = on;
}

// Governs what can be selected from now on. What is selected already stays, even if its type is no
// longer in the mask.
void CToolAnnot::SetAnnotMask(std::uint32_t mask)
{
    CheckNotTelling();
    mask_ = mask & LargestMask;
}

void CToolAnnot::SelectAnnot(IAnnot& annotation)
{
    CheckNotTelling();
    if (is_suspended_) ThrowError(Error::InvalidUse);
    CheckAnnot(annotation);
    if (!(annotation.GetType() & mask_)) ThrowError(Error::InvalidUse);
    // The host may let go of the tool while it is told, so this keeps it alive until the method
    // ends.
    const ToolPtr hold(this);
    if (const auto selected = Find(annotation); selected != selection_.end()) {
        // Already selected: it moves to the end and becomes the primary one, without a word to the
        // host.
        std::rotate(selected, selected + 1, selection_.end());
        return RedrawOverlay();
    }
    // Read before the new entry comes in, as it decides between Begun and SelectionChanged.
    const bool had_selection = !selection_.empty();
    if (!selects_several_) MarkAll(Change::Removed);
    selection_.push_back({AnnotPtr(&annotation), Change::Added});
    TellChange(had_selection);
}

void CToolAnnot::DeselectAnnot(const IAnnot& annotation)
{
    CheckNotTelling();
    const ToolPtr hold(this);
    const auto selected = Find(annotation);
    if (selected == selection_.end()) return;
    selected->change = Change::Removed;
    TellChange(true);
}

void CToolAnnot::SetPageIndex(std::int32_t page)
{
    // A negative index is allowed and stands for no page.
    if (page >= 0 && !canvas_.HasPage(page)) ThrowError(Error::OutOfRange);
    if (page == page_ || !document_) return;
    const ToolPtr hold(this);
    // The host hears of these while they are still on the tool's page.
    MarkAll(Change::Removed);
    if (!selection_.empty() && !TellChange(true)) return;
    OpenPage(page);
    Announce(PageChanged);
}

// Empties the list without TellChange, so no refusal can keep an entry.
void CToolAnnot::Reset()
{
    selection_.clear();
    was_moved_ = false;
    tracker_.EndTracking();
    tracker_.SetCreating(false);
    tracker_.Reset();
    CAnnotToolState::Reset();
}

qv_rect CToolAnnot::GetSelectionRect() const
{
    if (selection_.empty()) return {};
    qv_rect rect = tracker_.GetObjectRect();
    // Between drags the frame follows with the next drawing, and hosts ask before.
    if (!tracker_.IsTracking()) {
        rect = {};
        for (const Selected& selected : selection_)
            if (selected.change != Change::Removed)
                rect.UnionNonEmpty(GetAnnotRect(CAnnotInfo(GetDictionary(*selected.annotation))));
    }
    rect.Transform(place_.display);
    return rect;
}

qv_matrix CToolAnnot::GetTransform() const
{
    // Outside a move or resize there is nothing to apply, and the result is the identity.
    return activity_ == Move || activity_ == Resize ? tracker_.GetMatrix() * place_.display : qv_matrix();
}

// What lies where

qv_rect CToolAnnot::GetAnnotRect(const CAnnotInfo& info) const
{
    return Viewer::GetAnnotRect(info, GetUserMatrix(), place_.box, config_.GetResolution());
}

bool CToolAnnot::IsAt(IDictionary& annotation, const qv_point& point) const
{
    const CAnnotInfo info(annotation);
    // A marking that runs over a line break has a rectangle around both lines. The second test
    // keeps the unmarked parts of it from being hit.
    return GetAnnotRect(info).ContainsPoint(point) &&
           (!(info.GetType() & AnnotationType::TextMarkup) || IsInMarkedText(annotation, point));
}

bool CToolAnnot::IsWithin(IDictionary& annotation, const qv_rect& frame) const
{
    const CAnnotInfo info(annotation);
    if (!GetAnnotRect(info).Intersects(frame)) return false;
    const std::optional<qv_quad_list> text =
        info.GetType() & AnnotationType::TextMarkup ? GetQuadPoints(annotation) : std::nullopt;
    // Marked text without usable quads is judged by its rectangle alone.
    return !text || text->empty() || Graphics::CRegion(*text).IntersectsRect(frame);
}

std::vector<IDictionary*> CToolAnnot::GetAnnots() const
{
    std::vector<IDictionary*> found;
    const IArray* annotations = place_.page ? place_.page->GetDictionary().GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation) continue;
        const CAnnotInfo info(*annotation);
        // What the mask leaves out or the screen doesn't show can be neither clicked nor framed.
        if (info.GetType() & mask_ && info.IsViewable(true) && info.IsLayerVisible(OnScreen))
            found.push_back(annotation);
    }
    return found;
}

// Later entries of the array lie above earlier ones, so the search runs backwards. It works on
// dictionaries and creates an object only for the hit.
CToolAnnot::AnnotPtr CToolAnnot::FindAnnot(const qv_point& point) const
{
    const std::vector<IDictionary*> annotations = GetAnnots();
    const auto found = std::find_if(annotations.rbegin(), annotations.rend(),
                                    [&](IDictionary* annotation) { return IsAt(*annotation, point); });
    return found == annotations.rend() ? nullptr : QueryInterface<IAnnot>(CreateAnnot(**found));
}

// The pointer

bool CToolAnnot::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    was_moved_ = false;
    const std::int32_t page = GetPageAt(x, y, press_);
    const DocControllerPtr controller(controller_);
    SetPageIndex(page);
    // SetPageIndex and DropMissing both tell the host, which may have changed page or document
    // meanwhile. The press then belongs to something that is gone.
    if (page < 0 || page_ != page || controller != controller_ || !DropMissing()) return false;
    // A press beside the frame starts a new one for selecting, but only where several can be
    // selected.
    const bool creates = selects_several_ && tracker_.HitTest(qv_point(x, y)) == TrackerHit::None;
    tracker_.SetCreating(creates);
    tracker_.EnableModifiers(!creates);
    tracker_.SetReferenceRect(place_.box);
    tracker_.SetViewMatrix(GetUserMatrix());
    const bool is_used = Take(tracker_.OnMouseEvent(x, y, message));
    is_busy_ = tracker_.IsTracking();
    return is_used;
}

bool CToolAnnot::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!is_busy_) return false;
    if (IsOutOfReach(x, y, message)) return true;
    const qv_point way = (ToPage(page_, x, y) - press_).Abs();
    // Once set it stays set until the next press, so a drag that returns to its start is still a
    // drag and not a click.
    was_moved_ |= way.x > DragThresholdOnPage || way.y > DragThresholdOnPage;
    tracker_.SetViewMatrix(GetUserMatrix());
    return Take(tracker_.OnMouseEvent(x, y, message));
}

bool CToolAnnot::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_busy_ = false;
    if (page_ < 0) return false;
    const bool adds = message & Pointer::Control;
    // These are asked before the tracker gets the release, as that may end the tracking they tell
    // of.
    const bool moves = tracker_.IsMoving();
    const bool was_tracking = tracker_.IsTracking();
    const bool creates = tracker_.IsCreating();
    tracker_.OnMouseEvent(x, y, message);
    // A press that didn't get past the threshold, or that the tracker didn't take up, is a click.
    if (!was_moved_ || !was_tracking)
        Click(place_.ToUser(ToPage(page_, x, y)), adds);
    else if (creates)
        SelectFramed(adds);
    else
        ApplyDrag(moves);
    tracker_.SetCreating(false);
    RedrawOverlay();
    return false;
}

// A plain click on a selected annotation only makes it primary, and one elsewhere replaces the
// selection. With Control and multiple selection, a click takes a selected annotation out or adds
// another.
void CToolAnnot::Click(const qv_point& point, bool adds)
{
    const bool had_selection = !selection_.empty();
    const auto selected = std::find_if(selection_.rbegin(), selection_.rend(), [&](const Selected& candidate) {
        return IsAt(GetDictionary(*candidate.annotation), point);
    });
    const bool toggles = selects_several_ && adds;
    if (selected != selection_.rend() && !toggles) {
        // The base of a reverse iterator is one past its element. Hitting A in A, B, C gives B, C,
        // A.
        std::rotate(selected.base() - 1, selected.base(), selection_.end());
        return;
    }
    if (selected != selection_.rend()) {
        selected->change = Change::Removed;
    } else {
        const AnnotPtr found = FindAnnot(point);
        // A click on nothing clears the selection, even with Control.
        if (!found || !toggles) MarkAll(Change::Removed);
        if (found) selection_.push_back({found, Change::Added});
    }
    // If nothing was selected and nothing was hit, there is nothing to tell.
    if (!selection_.empty()) TellChange(had_selection);
}

// With A and B selected and a frame over B and C, the result is B and C, or all three when adding.
void CToolAnnot::SelectFramed(bool adds)
{
    const bool had_selection = !selection_.empty();
    const qv_rect frame = tracker_.GetTrackedRect(false);
    // Dictionaries identify the annotations, so the page's list can be compared with the selection
    // before any object is created.
    std::unordered_set<const IDictionary*> framed;
    std::unordered_set<const IDictionary*> known;
    const std::vector<IDictionary*> annotations = GetAnnots();
    for (IDictionary* annotation : annotations)
        if (IsWithin(*annotation, frame)) framed.insert(annotation);
    for (Selected& selected : selection_) {
        const IDictionary* annotation = &GetDictionary(*selected.annotation);
        known.insert(annotation);
        if (!adds && !framed.contains(annotation)) selected.change = Change::Removed;
    }
    for (IDictionary* annotation : annotations) {
        if (!framed.contains(annotation) || known.contains(annotation)) continue;
        if (const AnnotPtr found = QueryInterface<IAnnot>(CreateAnnot(*annotation)))
            selection_.push_back({found, Change::Added});
    }
    const bool changes = std::any_of(selection_.begin(), selection_.end(),
                                     [](const Selected& selected) { return selected.change != Change::None; });
    // A frame that leaves the selection as it was isn't worth a message.
    if (changes) TellChange(had_selection);
}

void CToolAnnot::ApplyDrag(bool moves)
{
    // The host is asked before anything changes. Any answer but GoOn leaves the annotations as
    // they were.
    if (Announce(moves ? Move : Resize) != ToolAnswer::GoOn) return;
    const qv_matrix matrix = tracker_.GetMatrix();
    std::uint32_t types = 0;
    // Runs over a copy, which keeps the annotations alive and the loop valid if a change finds its
    // way back to the selection.
    for (const Selected& selected : Selection(selection_)) {
        selected.annotation->TransformRect(matrix);
        // A move leaves the shape alone, so only a resize needs a new picture.
        if (!moves) RedrawResized(*selected.annotation);
        types |= selected.annotation->GetType();
    }
    // The others are a part of the page's picture.
    if (types & ~CAnnotInteraction::GetLiveTypes()) {
        // One annotation of another type is enough: the cached picture still shows it in its old
        // place.
        if (const ISmartPtr<CPageCache> cache = canvas_.GetPageCache()) cache->Remove(page_);
        RedrawPages();
    }
    Announce(Edited);
}

void CToolAnnot::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (page_ < 0) return;
    // During a drag the tracker keeps the rectangles it started from, as adding them anew would
    // lose the drag.
    if (!tracker_.IsTracking()) {
        if (!DropMissing()) return;
        tracker_.Reset();
        for (const Selected& selected : selection_)
            tracker_.AddRect(GetAnnotRect(CAnnotInfo(GetDictionary(*selected.annotation))));
    }
    tracker_.SetReferenceRect(place_.box);
    tracker_.SetViewMatrix(GetUserMatrix());
    // A frame for selecting is drawn even while nothing is selected.
    if (tracker_.IsCreating() || !selection_.empty()) tracker_.Draw(context);
}

} // namespace QV::Viewer
