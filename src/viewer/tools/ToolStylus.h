// The tool that writes on pages of any document.
#pragma once

#include "viewer/ToolKinds.h"
#include "viewer/ToolState.h"
#include "viewer/canvas/Canvas.h"
#include "viewer/tools/PenPressure.h"

namespace QV::Viewer {

// Has one picture on one page at a time. Strokes and erasing change image_ directly, so the host
// that gets it from GetInkImage sees each change at once, and may change it as well.
class CToolStylus final : public CToolState<IToolStylus> {
public:
    CToolStylus(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CToolState(ToolKind::Stylus, canvas, config, controller),
          tracker_(true, 0)
    {}

    /// Puts a new picture on the page, unless there is one.
    void SetPageIndex(std::int32_t page) override;
    void Reset() override;
    // Tells the host of Completed if there is ink worth keeping. The picture itself stays in place
    // until Reset.
    void Commit() override;

    ISmartPtr<Graphics::IInkImageEx> GetInkImage() const override { return image_; }
    ITrackerStyle& GetTracker() override { return tracker_; }
    qv_rect GetInkBounds() const override;
    void SetInkBounds(const qv_rect& bounds) override;
    std::uint32_t GetPressureWidth() const override { return pressure_width_; }
    // With 0 the pressure has no influence on the width.
    void SetPressureWidth(std::uint32_t width) override { pressure_width_ = width; }
    bool GetEraseMode() const override { return erases_; }
    void SetEraseMode(bool on) override;
    double GetEraserSize() const override { return eraser_size_; }
    // In units of the page: 5 becomes 10, and 2000 becomes 1000.
    void SetEraserSize(double size) override { eraser_size_ = std::clamp(size, 10.0, 1000.0); }
    // On the page. It also follows a pointer that only hovers, once the tool has a page.
    qv_point GetPointerPosition() const override { return current_; }

private:
    bool IsReady() const override { return true; }
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;

    /// How many of the picture's units are one of the page.
    double GetInkScale() const;
    qv_point ToInk(const qv_point& point) const
    {
        // Right only after SetPageIndex has measured the scale; until then it is 1 and points come
        // back unchanged.
        return point.Transformed(qv_matrix::Scaling(ink_scale_, ink_scale_));
    }
    void AddPoint(const qv_point& point, std::uint32_t message);
    bool HasContent() const;
    void TellFinished();

    // Draws the frame around the ink. The tool handles the pointer itself and passes it no events.
    CTracker tracker_;
    ISmartPtr<Graphics::IInkImageEx> image_;
    // Measured once, when image_ is created, and used for both directions between page and
    // picture.
    double ink_scale_ = 1;
    /// Of the present drag; null while it erases.
    ISmartPtr<Graphics::IInkLineSegmentEx> stroke_;
    // Starts anew with each press, so that its average covers one stroke.
    CPenPressure pressure_;
    std::uint32_t pressure_width_ = 0;
    bool erases_ = false;
    double eraser_size_ = 30;
    /// On the page.
    qv_point current_;
};

} // namespace QV::Viewer
