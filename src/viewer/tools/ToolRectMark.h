// The tool that marks rectangles on a page.
#pragma once

#include "viewer/tools/FrameToolState.h"

#include "platform/graphics/BitmapData.h"

namespace QV::Viewer {

// Rectangles live here and not in the document. The tracker of the base class holds the one being
// dragged, and rects_ takes it over on release.
class CToolRectMark final : public CFrameToolState<IToolRectMark> {
public:
    CToolRectMark(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CFrameToolState(ToolKind::RectMark, canvas, config, controller)
    {}

    void SetController(IViewerDocController* controller) override;
    // Unlike Reset and Clear, this tells the host that the rectangles are gone.
    void OnReset() override;
    void SetPageIndex(std::int32_t page) override;
    /// The page stays.
    void Reset() override;

    bool GetCreationEnabled() const override { return creates_rects_; }
    // Without it, a press beside the rectangles just clears the selection.
    void SetCreationEnabled(bool on) override { creates_rects_ = on; }
    void SetMarkBitmap(Graphics::IBitmapData* picture) override;
    std::uint32_t GetRectCount() const override { return std::uint32_t(rects_.size()); }
    qv_rect GetRect(std::uint32_t index) const override;
    std::int32_t GetSelected() const override { return selected_; }
    void SetSelected(std::int32_t index) override;
    // Neither selects the new rectangle nor announces it.
    void AddRect(const qv_rect& rect) override;
    void RemoveRect(std::uint32_t index) override;
    void Clear() override { Reset(); }

private:
    // Also what FindRect gives for a miss, so its result can go straight to SetSelected.
    static constexpr std::int32_t None = -1;

    bool IsReady() const override { return true; }
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;

    std::int32_t FindRect(const qv_point& point) const;
    void TellDrag(const qv_rect& rect, bool creates);
    void DrawPicture(Graphics::IDrawingContextEx& context, const qv_rect& rect) const;

    // In page units, in drawing order. Later ones cover earlier ones.
    std::vector<qv_rect> rects_;
    // An index into rects_, or None. Whatever removes entries has to adjust it.
    std::int32_t selected_ = None;
    bool creates_rects_ = false;
    /// The host has named a page, and is about to add its rectangles.
    bool is_page_set_ = false;
    ISmartPtr<Graphics::IBitmapDataEx> picture_;
    // On the page.
    qv_point press_;
    // Kept inside the page during a drag. Its distance from press_ decides whether the drag
    // counts.
    qv_point current_;
};

} // namespace QV::Viewer
