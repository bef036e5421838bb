// The tool that draws by hand.
#pragma once

#include "pdf/annots/shapes/Shapes.h"
#include "viewer/tools/AnnotToolState.h"
#include "viewer/tools/PenPressure.h"

namespace QV::Viewer {

class CToolInk final : public CAnnotToolState<IToolInk> {
public:
    CToolInk(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CAnnotToolState(ToolKind::Ink, canvas, config, controller)
    {}

    void Reset() override;

    ITrackerStyle& GetTrackerStyle() override { return frame_; }
    bool GetFrameShown() const override { return shows_frame_; }
    void SetFrameShown(bool on) override { shows_frame_ = on; }
    double GetPressure() const override { return pressure_.GetAverage(); }
    std::uint32_t GetPressureWidth() const override { return pressure_width_; }
    void SetPressureWidth(std::uint32_t width) override { pressure_width_ = std::min(width, 100u); }
    ISmartPtr<PDF::IAnnot> GetAnnot() const override { return annotation_; }
    void SetAnnot(PDF::IAnnot& annotation) override;
    qv_point GetPagePoint() const override { return current_; }

private:
    class FrameStyle final : public CTrackerStyle {
    public:
        FrameStyle() : CTrackerStyle(TrackerEdit::Move | TrackerEdit::Resize) {}
    };

    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    void OnPageChange() override { annotation_ = nullptr; }

    void AddStroke();

    FrameStyle frame_;
    bool shows_frame_ = false;
    ISmartPtr<PDF::IInkEx> annotation_;
    CPenPressure pressure_;
    std::uint32_t pressure_width_ = 0;

    // Of the stroke that is being drawn, on the page as shown.
    std::vector<qv_point> points_;
    CColorValue color_;
    double width_ = 0;
    qv_point current_;
};

} // namespace QV::Viewer
