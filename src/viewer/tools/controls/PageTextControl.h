// Text of a page that is edited where it stands, and dragged to another place.
#pragma once

#include "content/Objects.h"
#include "viewer/tools/controls/ControlBase.h"
#include "viewer/tools/controls/TextEditor.h"
#include "viewer/tracking/Tracker.h"

namespace QV::Controls {

/// The text object itself is edited, so there is nothing to commit. It may be dragged while the editor's owner flag is
/// set.
class CPageTextControl final : public CControlBase<IControlRCText> {
public:
    /// Frame and handle look as the tracker says, which must outlive the control.
    CPageTextControl(const ISmartPtr<Content::IObjectTrunk>& text, const Viewer::CTracker& tracker);

    ControlKind GetControlKind() const override { return ControlKind::PageText; }
    ISmartPtr<IRefObject> GetSource() const override { return nullptr; }
    bool KeepsAppearance() const override { return false; }
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override;

    Content::IObjectTrunk& GetRichObject() const override { return *text_; }
    CTextEditor& GetTextEditor() override { return editor_; }
    ITextLayout* GetTextLayout() const override { return editor_.GetLayout(); }
    qv_matrix GetDeviceMatrix() const override;
    qv_point GetMoveOffset() const override { return drag_ ? drag_->offset : qv_point(); }
    Graphics::ShapeStyle GetFrameFill() const override;
    Graphics::ShapeStyle GetFrameLine() const override { return Viewer::ToShapeStyle(tracker_.GetFrameLook()); }
    void DrawMoveHandle(Graphics::IDrawingContextEx& context, const qv_point& corner, double angle) override;

    /// In the space of the content: the text stays inside while it is dragged.
    void SetBoundsRect(const qv_rect& rect) { limits_ = rect; }

private:
    struct Drag {
        qv_point start;
        /// In pixels.
        qv_point offset;
    };

    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override;
    /// Where the text is in the content.
    qv_rect GetTextBounds() const;
    void MoveTo(const qv_point& point);
    bool Drop();

    const ISmartPtr<Content::IObjectTrunk> text_;
    const Viewer::CTracker& tracker_;
    CTextEditor editor_;
    qv_rect limits_;
    /// In the view.
    qv_rect frame_, handle_;
    std::optional<Drag> drag_;
    bool is_selecting_ = false;
};

} // namespace QV::Controls
