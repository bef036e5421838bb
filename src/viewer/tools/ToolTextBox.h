// The tool that places a box with formatted text.
#pragma once

#include "viewer/tools/FrameToolState.h"
#include "viewer/tools/controls/RichTextBoxControl.h"

namespace QV::Viewer {

// The frame and the text are separate: rect_ can exist before there is a text, and it stays when
// the text is closed. The switches also outlast a text and apply to the next one.
class CToolTextBox final : public CFrameToolState<IToolTextBox> {
public:
    CToolTextBox(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
        : CFrameToolState(ToolKind::TextBox, canvas, config, controller)
    {}

    bool OnKey(std::uint32_t key, std::uint32_t flags) override;
    void SetFocused(bool focused) override;
    void SetPageIndex(std::int32_t page) override;
    void Reset() override;
    void Commit() override;

    bool GetCreationEnabled() const override { return creates_boxes_; }
    // Switched off, it still lets the present box be moved and resized.
    void SetCreationEnabled(bool on) override { creates_boxes_ = on; }
    bool GetEditable() const override { return is_editable_; }
    void SetEditable(bool on) override;
    bool GetWordWrap() const override { return wraps_; }
    void SetWordWrap(bool on) override;
    ISmartPtr<XHTML::ITextBox> GetTextBox() const override { return box_; }
    void SetTextBox(XHTML::ITextBox* box) override;
    // Null without a text. The editor is part of the control, so the pointer must not be used
    // after SetTextBox or Reset has closed it.
    IRichTextEditor* GetEditor() override { return control_ ? &control_->GetTextEditor() : nullptr; }
    qv_rect GetRect() const override { return rect_; }
    // In units of the page; an open control is moved at once.
    void SetRect(const qv_rect& rect) override;
    void Refresh() override;

private:
    using ControlPtr = ISmartPtr<Controls::CRichTextBoxControl>;

    bool IsReady() const override { return true; }
    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;

    void CloseEditor();
    // Does nothing without a control; SetTextBox calls it for each new one, so switches set
    // earlier are not lost.
    void ApplyRules();
    bool SendToControl(std::int32_t x, std::int32_t y, std::uint32_t message);

    // Set together with control_ by SetTextBox and dropped together by CloseEditor.
    ISmartPtr<XHTML::ITextBox> box_;
    ControlPtr control_;
    /// On the page.
    qv_rect rect_;
    // Looked at only when a press begins, so a change during a drag affects the next one.
    bool creates_boxes_ = true;
    bool is_editable_ = true;
    bool wraps_ = true;
    /// The present press went into the text.
    bool is_in_text_ = false;
};

} // namespace QV::Viewer
