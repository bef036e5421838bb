// The tool that erases what was drawn by hand.
#pragma once

#include "pdf/annots/shapes/Shapes.h"
#include "viewer/tools/AnnotToolState.h"

#include <memory>

namespace QV::Viewer {

/// It draws the ink itself, as far as that is left, and writes it when the button is let go.
class CToolEraser final : public CAnnotToolState<IToolEraser> {
public:
    CToolEraser(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CAnnotToolState(ToolKind::Eraser, canvas, config, controller),
          tracker_(false, TrackerEdit::Move | TrackerEdit::Resize)
    {}

    void Reset() override;

    ITrackerStyle& GetTracker() override { return tracker_; }
    bool GetFramesShown() const override { return shows_frames_; }
    void SetFramesShown(bool on) override { shows_frames_ = on; }
    double GetWidth() const override { return width_; }
    void SetWidth(double width) override { width_ = width; }
    std::uint32_t GetInkCount() const override { return std::uint32_t(inks_.size()); }
    ISmartPtr<PDF::IAnnot> GetInk(std::uint32_t index) const override;
    void AddInk(PDF::IAnnot& ink) override;
    qv_point GetPagePoint() const override { return current_; }

private:
    struct Ink {
        ISmartPtr<PDF::IInkEx> annotation;
        ISmartPtr<PDF::IDynamicInk> strokes;
        std::unique_ptr<DrawnByToolGuard> guard;
    };

    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    void OnPageChange() override { DropInks(); }

    void DropInks();
    /// Others may have changed or deleted it, or taken something back.
    void ReadChangedInks();
    bool Erase(const qv_point& from, const qv_point& to);
    void DrawInk(Graphics::IDrawingContextEx& context, const Ink& ink) const;

    CTracker tracker_;
    bool shows_frames_ = false;
    double width_ = 10;
    std::vector<Ink> inks_;
    /// Of the document, when the strokes were read.
    std::uint64_t document_change_ = 0;
    bool has_erased_ = false;
    /// On the page as shown.
    qv_point current_;
};

} // namespace QV::Viewer
