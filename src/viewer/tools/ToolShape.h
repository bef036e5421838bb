// The tool for lines, rectangles, ellipses, polygons and polylines.
#pragma once

#include "pdf/annots/shapes/Shapes.h"
#include "viewer/tools/AnnotToolState.h"

#include <memory>

namespace QV::Viewer {

/// Rectangles and ellipses are drawn and edited by the tracker, all others by their points and edges.
class CToolShape final : public CAnnotToolState<IToolShape> {
public:
    CToolShape(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller);

    void Reset() override;
    void Commit() override;
    std::uint32_t GetCursor(std::int32_t x, std::int32_t y) override { return tracker_.GetCursor(qv_point(x, y)); }

    ITrackerStyle& GetTracker() override { return tracker_; }
    ISmartPtr<PDF::IAnnot> GetAnnot() const override { return annotation_; }
    void SetAnnot(PDF::IAnnot* annotation) override;
    bool CommitShape() override;
    qv_point GetPagePoint() const override { return current_; }

private:
    using Points = std::vector<qv_point>;
    static constexpr std::int32_t None = -1;

    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnDoubleClick(std::int32_t, std::int32_t, std::uint32_t) override { return CommitShape(); }
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    void OnPageChange() override { DropAnnot(); }

    bool Is(std::uint32_t types) const;
    bool IsBox() const;
    void DropAnnot();
    Points ReadPoints() const;
    qv_rect GetBox() const;

    bool FindHit(const qv_point& point);
    bool BeginShape(std::int32_t x, std::int32_t y);
    void EndStep();
    void AddPoint();
    /// With Control, lines run in steps of 45 degrees.
    qv_point Constrain(const qv_point& point, std::uint32_t message) const;
    /// As they are while something is dragged.
    Points GetDraggedPoints() const;

    bool Write();
    bool WriteBox();
    bool WritePoints();

    void DrawPoints(Graphics::IDrawingContextEx& context);
    void DrawBox(Graphics::IDrawingContextEx& context);

    CTracker tracker_;
    ISmartPtr<PDF::IAnnot> annotation_;
    /// While a new shape is drawn.
    std::unique_ptr<DrawnByToolGuard> guard_;
    bool is_creating_ = false;

    /// In the units of the annotation.
    Points points_;
    /// Where they were drawn last, in the view.
    std::vector<qv_rect> handles_;
    /// What was pressed. Edge n leads from point n to the next one.
    std::int32_t vertex_ = None;
    std::int32_t edge_ = None;
    bool is_hit_ = false;

    // On the page as shown.
    qv_point press_;
    qv_point current_;
};

} // namespace QV::Viewer
