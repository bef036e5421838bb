#include "ViewEdits.h"

#include "viewer/ToolKinds.h"

#include <algorithm>

namespace Host {

using namespace QV;
using namespace QV::Viewer;

CViewEdits::CViewEdits(IViewer& viewer, CViewBar& bar)
    : viewer_(viewer),
      ending_([this, &bar] {
          bar.Try([&] { EndStep(); });
          return false;
      }),
      showing_([this, &bar] {
          bar.Try([&] { Show(); });
          return false;
      })
{}

void CViewEdits::BeginStep()
{
    if (step_ || viewer_.GetToolKind() == ToolKind::PageContent) return;
    step_ = viewer_.GetUndoStack().BeginPDFTransaction();
    ending_.Start();
}

void CViewEdits::EndStep()
{
    if (!is_step_held_) step_ = nullptr;
}

void CViewEdits::ReleaseStep()
{
    is_step_held_ = false;
    ending_.Start();
}

void CViewEdits::DropStep()
{
    ReleaseStep();
    Undo(false);
}

bool CViewEdits::Undo(bool again)
{
    EndStep();
    IUndoStack& steps = viewer_.GetUndoStack();
    const bool is_done = again ? steps.Redo() : steps.Undo();
    if (HasOtherPages()) ShowLater(true);
    return is_done;
}

/// What is undone is an edit like others, and nobody says which.
bool CViewEdits::HasOtherPages() const
{
    const ISmartPtr<IDocumentProvider> pages = viewer_.GetDocument();
    const std::uint32_t count = pages->GetPageCount();
    bool is_same = count == viewer_.GetPageCount();
    for (std::uint32_t page = 0; is_same && page < count; ++page)
        is_same = pages->GetPageSize(page) == viewer_.GetCanvas().GetPageSize(std::int32_t(page));
    return !is_same;
}

void CViewEdits::ShowLater(bool has_other_pages)
{
    has_other_pages_ = has_other_pages_ || has_other_pages;
    showing_.Start();
}

void CViewEdits::Show()
{
    // Other pages, or pages of another size, have to be placed anew. Else their pictures are enough.
    if (std::exchange(has_other_pages_, false))
        viewer_.Relayout(std::max(viewer_.GetCanvas().GetCurrentPage(), 0), true);
    else
        viewer_.Refresh(true, true);
}

void CViewEdits::Stop()
{
    ending_.Stop();
    showing_.Stop();
}

} // namespace Host
