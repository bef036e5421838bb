// What edits ask of a host: steps that can be undone, and pages that are shown anew.
#pragma once

#include "IdleTask.h"
#include "ViewBar.h"
#include "platform/documents/Undo.h"
#include "viewer/Viewer.h"

namespace Host {

class CViewEdits {
public:
    /// Errors show in the bar. Both live as long.
    CViewEdits(QV::Viewer::IViewer& viewer, CViewBar& bar);

    /// What one gesture or key changes is undone together. The step lasts until the program has nothing else to do. The
    /// tool for the page's content records by itself.
    void BeginStep();
    void EndStep();
    /// For what takes longer, from a press to its release or over several clicks: the step doesn't end until it is
    /// released or dropped.
    void HoldStep() { is_step_held_ = true; }
    /// It ends as others do.
    void ReleaseStep();
    /// For one whose changes have come to nothing: nobody has to undo it.
    void DropStep();
    bool HasStep() const { return step_ != nullptr; }
    /// False when there is nothing to undo, or to do again.
    bool Undo(bool again);

    /// Many edits may come in a row, and in the middle of one the document can't be read. `has_other_pages`: they have
    /// to be placed anew.
    void ShowLater(bool has_other_pages);
    /// For a window that is being closed.
    void Stop();

private:
    bool HasOtherPages() const;
    void Show();

    QV::Viewer::IViewer& viewer_;
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> step_;
    CIdleTask ending_, showing_;
    bool is_step_held_ = false;
    bool has_other_pages_ = false;
};

} // namespace Host
