// The tool that drags a shape over a page.
#pragma once

#include "viewer/ToolKinds.h"
#include "viewer/ToolState.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

// Shape, line width and marker size are fixed before a drag, through setters that throw in other
// states. The end points can be read but not set, since they come from the pointer alone.
class CToolTracker final : public CToolState<IToolTracker> {
public:
    CToolTracker(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CToolState(ToolKind::Tracker, canvas, config, controller)
    {}

    // The page comes from the press, so setting it is refused.
    void SetPageIndex(std::int32_t) override { ThrowError(Error::InvalidUse); }
    void Reset() override;

    TrackerShape GetShape() const override { return shape_; }
    void SetShape(TrackerShape shape) override { Change(shape_, shape); }
    double GetLineWidth() const override { return line_width_; }
    void SetLineWidth(double width) override { Change(line_width_, width); }
    double GetMarkerSize() const override { return marker_size_; }
    void SetMarkerSize(double size) override { Change(marker_size_, size); }
    CColorValue GetColor() const override { return color_; }
    // Goes past the check in Change, so the color may be set in any state and shows at the next
    // drawing.
    void SetColor(const CColorValue& color) override { color_ = color; }
    qv_point GetStartPoint() const override { return start_; }
    qv_point GetEndPoint() const override { return end_; }

private:
    // Stands for "no point". Clamping keeps the end of a drag at 0 or above, so it can't be
    // mistaken for one.
    static constexpr qv_point Nowhere{-1, -1};

    // Throws before it writes, so a refused call leaves the old value in place.
    template<class T>
    void Change(T& member, const T& value)
    {
        if (activity_ != ToolActivity::Selected) ThrowError(Error::InvalidUse);
        member = value;
    }
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    void DrawShape(Graphics::IDrawingContextEx& context) const;
    void DrawMarker(Graphics::IDrawingContextEx& context) const;
    // Built anew for each drawing call, so it needs no update when a setter runs.
    Graphics::ShapeStyle GetStyle() const { return {.color = color_, .strokes = true, .width = line_width_}; }

    TrackerShape shape_ = TrackerShape::Rectangle;
    CColorValue color_{ColorKind::RGB8};
    double line_width_ = 1;
    double marker_size_ = 20;
    // In page coordinates, like end_; Nowhere unless a drag is under way.
    qv_point start_ = Nowhere;
    qv_point end_ = Nowhere;
    // Kept from the last move, so that OnMove can redraw once more when the pointer leaves the
    // page and the marker has to go.
    bool is_over_page_ = false;
};

} // namespace QV::Viewer
