// The tool that takes pictures of pages.
#pragma once

#include "viewer/tools/FrameToolState.h"
#include "viewer/tools/PagePicture.h"

namespace QV::Viewer {

class CToolSnapshot final : public CFrameToolState<IToolSnapshot> {
public:
    CToolSnapshot(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CFrameToolState(ToolKind::Snapshot, canvas, config, controller)
    {}

    void SetPageIndex(std::int32_t page) override;
    qv_rect GetCropRect() const override;
    /// What is larger than the page is made smaller, what lies beside it moved.
    void SetCropRect(const qv_rect& rect) override;
    ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap() override;
    void RenderTo(Graphics::IDrawingContext* context) override;

private:
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    PagePart GetPart() const;

    /// On the page; empty for none.
    qv_rect area_;
};

} // namespace QV::Viewer
