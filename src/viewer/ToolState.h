// What all tools have in common.
#pragma once

#include "viewer/DocController.h"
#include "viewer/ViewerConfig.h"

namespace QV::Viewer {

/// What became of an event that a tool has told.
enum class ToolAnswer {
    GoOn,
    /** The host refuses it. */ Cancelled,
    /** The host has taken another tool, page or document: the message ends here. */ Gone
};

/// Fields and steps of `CToolState`.
class CToolSteps {
protected:
    CToolSteps(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : canvas_(canvas),
          config_(config),
          controller_(controller),
          kind_(kind)
    {}
    ~CToolSteps() = default;

    /// The page under a point of the view, with the place on it; -1 for none.
    std::int32_t GetPageAt(std::int32_t x, std::int32_t y, qv_point& place) const;
    /// The place on one page, also when the point lies outside of it.
    qv_point ToPage(std::int32_t page, std::int32_t x, std::int32_t y) const;
    /// From the page to the view.
    qv_matrix GetViewMatrix(std::int32_t page) const;
    /// How far around a handle a press takes it, in pixels: fingers need more.
    double GetHandleMargin(std::uint32_t message) const;
    /// To be called for each message of a drag. True when the tool must not follow the pointer there.
    bool IsOutOfReach(std::int32_t x, std::int32_t y, std::uint32_t message) const;
    void EndAutoScroll() const;
    /// Asks for another `Draw`. The pages stay as they are.
    void RedrawOverlay() const;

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
};

/// Base of every tool, over the interface that hosts see. Events go out through `SendActivity` alone: hosts answer with
/// another tool, page or document. What a step still needs after one is held by a reference of its own.
template<class State = IToolState, class Tool = ITool>
class CToolState : public CRefCounter<Tool>, public State, protected CToolSteps {
public:
    CToolState(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CToolSteps(kind, canvas, config, controller)
    {}

    bool OnMouse(std::int32_t, std::int32_t, std::uint32_t) override { return false; }
    bool OnKey(std::uint32_t, std::uint32_t) override { return false; }
    void Draw(Graphics::IDrawingContextEx&) override {}
    void DrawBackLayer(Graphics::IDrawingContextEx&) override {}
    bool NeedsBackBuffer() const override { return true; }
    void SetController(IViewerDocController* controller) override { controller_ = controller; }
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
    void Reset() override {}
    std::uint32_t GetCursor(std::int32_t, std::int32_t) override { return 0; }

protected:
    ToolAnswer SendActivity(std::uint32_t activity) { return Tell(*this, activity); }
    /// The tool has done its work; what follows is up to the host.
    ToolAnswer Finish() { return SendActivity(ToolActivity::Finished); }
};

} // namespace QV::Viewer
