// What the tools with one frame on a page have in common. They work on pages of any document.
#pragma once

#include "viewer/ToolKinds.h"
#include "viewer/ToolState.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

/// Frames count on the page as it is shown at zoom 1.
template<class State>
class CFrameToolState : public CToolState<State> {
public:
    CFrameToolState(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller,
                    std::uint32_t edits = TrackerEdit::Move | TrackerEdit::Resize)
        : CToolState<State>(kind, canvas, config, controller),
          tracker_(true, edits)
    {
        tracker_.SetEditFlags(edits);
    }

    std::uint32_t GetCursor(std::int32_t x, std::int32_t y) override { return tracker_.GetCursor(qv_point(x, y)); }
    ITrackerStyle& GetTracker() override { return tracker_; }
    void Reset() override
    {
        tracker_.EndTracking();
        tracker_.SetCreating(false);
        tracker_.Reset();
        CToolState<State>::Reset();
    }

protected:
    qv_rect GetPageArea() const
    {
        return this->canvas_.HasPage(this->page_) ? qv_rect({0, 0}, this->canvas_.GetPageSize(this->page_)) : qv_rect();
    }
    void CheckPage(std::int32_t page) const
    {
        if (!this->canvas_.HasPage(page)) ThrowError(Error::OutOfRange);
    }
    void PlaceTracker()
    {
        tracker_.SetReferenceRect(GetPageArea());
        tracker_.SetViewMatrix(this->GetViewMatrix(this->page_));
    }
    /// Begins to draw a new frame, or drags the one that is there.
    bool BeginDrag(std::int32_t x, std::int32_t y, std::uint32_t message, bool creates)
    {
        PlaceTracker();
        tracker_.SetCreating(creates);
        const bool is_used = this->Take(tracker_.OnMouseEvent(x, y, message));
        this->is_busy_ = tracker_.IsTracking();
        return is_used;
    }
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override
    {
        if (!tracker_.IsTracking()) return false;
        if (this->IsOutOfReach(x, y, message)) return true;
        // The page may have moved below the pointer.
        PlaceTracker();
        return this->Take(tracker_.OnMouseEvent(x, y, message));
    }
    /// Between drags the frame stands around this.
    void DrawFrame(Graphics::IDrawingContextEx& context, const qv_rect& rect)
    {
        if (!tracker_.IsTracking()) {
            tracker_.Reset();
            tracker_.SetRect(rect);
        }
        PlaceTracker();
        tracker_.Draw(context);
    }

    CTracker tracker_;
};

} // namespace QV::Viewer
