// The tool for text boxes of the page, which may have a line to what they speak of.
#pragma once

#include "viewer/tools/AnnotToolState.h"
#include "viewer/tools/controls/FreeTextControl.h"

namespace QV::Viewer {

class CToolFreeText final : public CAnnotToolState<IToolFreeText>, private Controls::IFreeTextEvents {
public:
    CToolFreeText(CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller);

    bool OnKey(std::uint32_t key, std::uint32_t flags) override;
    void SetFocused(bool focused) override;
    void Commit() override;
    void Reset() override;
    std::uint32_t GetCursor(std::int32_t x, std::int32_t y) override;

    bool GetAutoCreate() const override { return creates_boxes_; }
    void SetAutoCreate(bool on) override { creates_boxes_ = on; }
    ITrackerStyle& GetTracker() override { return tracker_; }
    ISmartPtr<PDF::IAnnot> GetAnnotation() const override { return annotation_; }
    void SetAnnotation(PDF::IAnnot* annotation) override;
    IRichTextEditor* GetTextEditor() override { return control_ ? &control_->GetTextEditor() : nullptr; }
    std::u16string GetText() const override { return text_; }
    qv_point GetPressPoint() const override { return press_; }

private:
    using ControlPtr = ISmartPtr<Controls::CFreeTextControl>;
    enum class Handle { None, Knee, Tip };
    /// The line from the tip over the knee to the box, on the page as the file has it.
    struct Callout {
        qv_point tip, knee, end;
    };

    bool OnTextChanged() override;

    bool OnPress(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnMove(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    bool OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void DrawTool(Graphics::IDrawingContextEx& context) override;
    void OnPageChange() override { CloseEditor(); }

    // The text
    void OpenEditor(const ISmartPtr<PDF::IFreeText>& annotation);
    void CloseEditor();
    void PlaceControl();
    void SetControlFocus(bool focused);
    bool SendToControl(std::int32_t x, std::int32_t y, std::uint32_t message);

    // The box
    bool PressAnnot(std::int32_t x, std::int32_t y, std::uint32_t message);
    bool BeginBox(std::int32_t x, std::int32_t y, std::uint32_t message);
    void EndBox();
    void LayOutBox(const qv_rect& drawn);
    void EndDrag(Handle handle);
    double GetBorder() const { return annotation_->GetBorderWidth(); }

    // The callout
    bool HasCallout() const;
    Handle FindHandle(const qv_point& point) const;
    Callout GetCallout(Handle dragged) const;
    Callout MakeCallout(const qv_rect& drawn) const;
    void WriteCallout(const Callout& callout, const qv_rect& box);
    void DrawCallout(Graphics::IDrawingContextEx& context);

    CTracker tracker_;
    ISmartPtr<PDF::IFreeText> annotation_;
    ControlPtr control_;
    /// What was typed, while it is being written.
    std::u16string text_;
    bool creates_boxes_ = true;
    /// The one that the open box shows.
    std::uint64_t document_change_ = 0;

    /// What is dragged, and what the pointer is over.
    Handle handle_ = Handle::None;
    Handle hot_handle_ = Handle::None;
    /// Where it was dragged to, on the page as the file has it.
    qv_point dragged_;
    /// Where the handles were drawn last, in the view.
    qv_rect tip_rect_, knee_rect_;

    // On the page as shown.
    qv_point press_;
    qv_point current_;
};

} // namespace QV::Viewer
