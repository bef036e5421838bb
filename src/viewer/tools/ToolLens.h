// The tool that magnifies.
#pragma once

#include "viewer/tools/FrameToolState.h"
#include "viewer/tools/PagePicture.h"

namespace QV::Viewer {

class CToolLens final : public CFrameToolState<IToolLens> {
public:
    CToolLens(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CFrameToolState(ToolKind::Lens, canvas, config, controller)
    {
        tracker_.SetEditFlags(TrackerEdit::Resize);
        tracker_.SetKeepAspect(true);
    }

    void SetPageIndex(std::int32_t page) override;
    double GetMagnification() const override { return magnification_; }
    void SetMagnification(double factor) override;
    void SetLensSize(std::int32_t width, std::int32_t height) override;
    void CenterLens(const qv_point* point) override;
    qv_rect GetLensRect() const override { return rect_; }
    ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap() override;
    void RenderTo(Graphics::IDrawingContext* context) override;

private:
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;

    /// Takes the current page when there is none yet.
    bool HasPage();
    void Place(const qv_point& center);
    /// Units of the page for a pixel without magnification.
    double GetPixel() const { return controller_->GetUnitsPerInch() / config_.GetResolution(); }
    /// Of the picture, as it lies on the page.
    qv_size GetPageLensSize() const;
    PagePart GetPart();

    double magnification_ = 2;
    qv_size size_{200, 200};
    /// On the page, and the view's rotation for which it was placed.
    qv_rect rect_;
    std::uint32_t rotation_ = 0;
};

} // namespace QV::Viewer
