// A text box that is edited on its page before it becomes part of it.
#pragma once

#include "viewer/tools/controls/ControlBase.h"
#include "viewer/tools/controls/TextEditor.h"

namespace QV::Controls {

/// Edits go straight into the text of the box, so there is nothing to commit.
class CRichTextBoxControl final : public CControlBase<IControlRichTextBox> {
public:
    /// The document of the page counts as changed with each edit; null for none.
    explicit CRichTextBoxControl(const ISmartPtr<XHTML::ITextBox>& box, const ISmartPtr<IRefObject>& page = nullptr);

    ControlKind GetControlKind() const override { return ControlKind::RichTextBox; }
    ISmartPtr<IRefObject> GetSource() const override { return nullptr; }
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override;
    bool HitTest(std::int32_t x, std::int32_t y) const override { return editor_.IsPointInText(qv_point(x, y)); }

    XHTML::ITextBox& GetTextBox() const override { return *box_; }
    double GetBorderWidth() const override { return GetBorder() * GetMatrix().GetMaxScale(); }
    qv_rect GetPartRect(RichTextBoxPart part) const override { return parts_[std::size_t(part)]; }
    CTextEditor& GetTextEditor() override { return editor_; }
    ITextLayout* GetTextLayout() const override { return editor_.GetLayout(); }

    /// On the page; counts from the next placement on.
    void SetBoxRect(const qv_rect& rect) { rect_ = rect; }

private:
    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override { return GetPartRect(RichTextBoxPart::Box); }
    /// 0 without one.
    double GetBorder() const;

    const ISmartPtr<XHTML::ITextBox> box_;
    const ISmartPtr<IRefObject> page_;
    CTextEditor editor_;
    qv_rect rect_;
    std::array<qv_rect, 3> parts_{};
    bool is_dragging_ = false;
    bool is_pressed_ = false;
};

} // namespace QV::Controls
