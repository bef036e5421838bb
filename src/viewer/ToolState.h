// What all tools have in common.
#pragma once

#include "base/Guards.h"
#include "viewer/DocController.h"
#include "viewer/ViewerConfig.h"
#include "viewer/tracking/Tracker.h"

namespace QV::PDF {
class IDocumentEx;
}

namespace QV::Controls {
enum class InputResult : std::uint32_t;
}

namespace QV::Viewer {

/// How far the pointer goes before a click becomes a drag, since hands tremble: in pixels, and in units of the page.
constexpr int DragThreshold = 5;
constexpr double DragThresholdOnPage = 1;

/// What became of an event that a tool has told.
enum class ToolAnswer {
    GoOn,
    /** The host refuses it. */ Cancelled,
    /** The host has taken another tool, page or document: the message ends here. */ Gone
};

/// Fields and steps of `CToolState`.
class CToolSteps {
protected:
    struct ViewPoint {
        std::int32_t x = 0;
        std::int32_t y = 0;
    };

    CToolSteps(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : canvas_(canvas),
          config_(config),
          controller_(controller),
          kind_(kind)
    {}
    ~CToolSteps() = default;

    /// What the tool needs is there. Until then it ignores the pointer and draws nothing.
    virtual bool IsReady() const { return controller_; }
    // One for each kind of pointer message; they answer whether it was used. Wheels come as moves, since the pages move
    // below the pointer, and the end of a drag as a release where the pointer was last.
    virtual bool OnPress(std::int32_t, std::int32_t, std::uint32_t) { return false; }
    virtual bool OnMove(std::int32_t, std::int32_t, std::uint32_t) { return false; }
    virtual bool OnRelease(std::int32_t, std::int32_t, std::uint32_t) { return false; }
    virtual bool OnDoubleClick(std::int32_t, std::int32_t, std::uint32_t) { return false; }
    bool Dispatch(std::int32_t x, std::int32_t y, std::uint32_t message);

    /// The page under a point of the view, with the place on it; -1 for none.
    std::int32_t GetPageAt(std::int32_t x, std::int32_t y, qv_point& place) const;
    /// The place on one page, also when the point lies outside of it.
    qv_point ToPage(std::int32_t page, std::int32_t x, std::int32_t y) const;
    /// From the page to the view.
    qv_matrix GetViewMatrix(std::int32_t page) const;
    /// For who clicks where a text is to begin, instead of drawing its box: upright in the view, and within `area`.
    /// `to_view` leads from there to the view.
    qv_rect GetUsualTextBox(const qv_matrix& to_view, const qv_rect& area) const;
    /// How far around a handle a press takes it, in pixels: fingers need more.
    double GetHandleMargin(std::uint32_t message) const;
    /// To be called for each message of a drag. True when the tool must not follow the pointer there.
    bool IsOutOfReach(std::int32_t x, std::int32_t y, std::uint32_t message) const;
    void EndAutoScroll() const;
    /// Asks for another `Draw`. The pages stay as they are. Hosts answer this, too, so that it waits for the end of a
    /// step.
    void RedrawOverlay() const { Redraw(EventCode::Overlay); }
    void RedrawPages() const { Redraw(EventCode::Repaint); }
    /// A message, a drawing or another controller, while it is dealt with.
    class Step {
    public:
        explicit Step(CToolSteps& tool) : tool_(tool) { ++tool_.depth_; }
        ~Step() { --tool_.depth_; }
        Step(const Step&) = delete;
        Step& operator=(const Step&) = delete;

    private:
        CToolSteps& tool_;
    };
    /// To be called after each.
    void FinishStep() const;
    /// What a tracker or a control answers; true when it has used the message.
    bool Take(TrackerResult result) const;
    bool Take(Controls::InputResult result) const;
    /// Null for documents of other kinds.
    PDF::IDocumentEx* GetPDFDocument() const;
    /// Another one after each change of the document. 0 for kinds that can't be changed.
    std::uint64_t GetDocumentChange() const;
    /// The document counts as changed: the tool holds something that would be lost with it.
    void MarkDocument() const;

    void Redraw(std::uint32_t event) const;
    /// Nothing is going on any more.
    void ResetSteps();
    ToolAnswer Tell(ITool& tool, std::uint32_t activity);

    CCanvas& canvas_;
    CViewerConfig& config_;
    /// Null without a document.
    IViewerDocController* controller_;
    /// Null for a tool that no viewer has.
    CViewer* viewer_ = nullptr;
    IAutoScroller* scroller_ = nullptr;
    const std::uint32_t kind_;
    std::uint32_t activity_ = ToolActivity::Selected;
    std::int32_t page_ = -1;
    bool is_suspended_ = false;
    bool has_control_lock_ = false;
    bool has_shift_lock_ = false;
    bool scrolls_ = false;
    /// Something is being dragged.
    bool is_busy_ = false;
    ViewPoint pointer_;
    /// Counted, so that who tells an event knows whether the host has answered with one.
    std::uint32_t resets_ = 0;
    std::uint32_t controller_changes_ = 0;
    std::uint32_t depth_ = 0;
    /// Events that the host is hearing. What it takes then isn't offered again when it answers with another tool.
    std::uint32_t telling_ = 0;
    /// `EventCode::Overlay` or `Repaint`, which includes it; 0 for none.
    mutable std::uint32_t pending_redraw_ = 0;
};

/// Base of every tool, over the interface that hosts see. Events go out through `SendActivity` alone: hosts answer with
/// another tool, page or document. What a step still needs after one is held by a reference of its own.
template<class State = IToolState, class Tool = ITool>
class CToolState : public CRefCounter<Tool>, public State, protected CToolSteps {
public:
    CToolState(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CToolSteps(kind, canvas, config, controller)
    {}

    bool OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message) override
    {
        if (is_suspended_ || !IsReady()) return false;
        const ToolPtr hold(this);
        const bool is_used = Dispatch(x, y, message);
        FinishStep();
        return is_used;
    }
    bool OnKey(std::uint32_t, std::uint32_t) override { return false; }
    void Draw(Graphics::IDrawingContextEx& context) override
    {
        if (is_suspended_ || !IsReady()) return;
        const ToolPtr hold(this);
        {
            const Step step(*this);
            DrawTool(context);
        }
        FinishStep();
    }
    void DrawBackLayer(Graphics::IDrawingContextEx&) override {}
    bool NeedsBackBuffer() const override { return true; }
    void SetController(IViewerDocController* controller) override
    {
        // The host may answer the reset with another document, whose controller comes first then.
        const std::uint32_t change = ++controller_changes_;
        {
            const Step step(*this);
            // Nobody else keeps what was typed or drawn.
            this->Commit();
            if (change == controller_changes_) this->Reset();
            if (change == controller_changes_) controller_ = controller;
        }
        FinishStep();
    }
    void SetFocused(bool) override {}
    void OnReset() override {}
    void OnPageCacheCleared() override {}
    void SetSuspended(bool suspended) override { is_suspended_ = suspended; }
    void SetContext(IAutoScroller& scroller, CViewer& viewer) override
    {
        scroller_ = &scroller;
        viewer_ = &viewer;
    }
    IToolState& GetToolState() override { return *this; }
    void Commit() override {}

    std::uint32_t GetToolKind() const override { return kind_; }
    std::uint32_t GetActivity() const override { return activity_; }
    std::int32_t GetPageIndex() const override { return page_; }
    void SetPageIndex(std::int32_t page) override { page_ = page; }
    bool GetControlLock() const override { return has_control_lock_; }
    void SetControlLock(bool on) override { has_control_lock_ = on; }
    bool GetShiftLock() const override { return has_shift_lock_; }
    void SetShiftLock(bool on) override { has_shift_lock_ = on; }
    bool GetAutoScroll() const override { return scrolls_; }
    void SetAutoScroll(bool on) override { scrolls_ = on; }
    /// Tools let go of what is their own, then call this one.
    void Reset() override { ResetSteps(); }
    std::uint32_t GetCursor(std::int32_t, std::int32_t) override { return 0; }

protected:
    virtual void DrawTool(Graphics::IDrawingContextEx&) {}
    ToolAnswer SendActivity(std::uint32_t activity) { return Tell(*this, activity); }
    /// Finishes when the host refuses it.
    ToolAnswer Announce(std::uint32_t activity)
    {
        const ToolAnswer answer = SendActivity(activity);
        return answer == ToolAnswer::Cancelled && Finish() == ToolAnswer::Gone ? ToolAnswer::Gone : answer;
    }
    /// The tool has done its work; what follows is up to the host.
    ToolAnswer Finish() { return SendActivity(ToolActivity::Finished); }
};

} // namespace QV::Viewer
