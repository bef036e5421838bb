// The tool that chooses what is to be left of a page.
#pragma once

#include "viewer/tools/FrameToolState.h"

namespace QV::Viewer {

class CToolCropper final : public CFrameToolState<IToolCropper> {
public:
    CToolCropper(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CFrameToolState(ToolKind::Cropper, canvas, config, controller, TrackerEdit::Edges | TrackerEdit::HideHandles)
    {
        tracker_.SetEditFlags(TrackerEdit::Edges | TrackerEdit::Move);
    }

    void SetPageIndex(std::int32_t page) override;
    void Reset() override;
    qv_rect GetCropRect() const override { return rect_; }
    void SetCropRect(const qv_rect& rect) override;

private:
    bool IsReady() const override { return true; }
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    /// False when the host has gone elsewhere.
    bool ChoosePage(std::int32_t page);

    /// On the page; empty for none.
    qv_rect rect_;
    ViewPoint press_;
};

} // namespace QV::Viewer
