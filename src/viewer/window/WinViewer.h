// The window of a viewer.
#pragma once

#include "graphics/appearance/controls/TextEditor.h"
#include "graphics/contexts/WindowContext.h"
#include "platform/Log.h"
#include "viewer/Viewer.h"
#include "viewer/window/Caret.h"
#include "viewer/window/ScrollBar.h"
#include "viewer/window/TouchSupport.h"
#include "viewer/window/WindowClipboard.h"

namespace QV::Viewer {

/// Holds itself while its window lives. The window keeps a picture of what it shows: the pages, the scroll bars beside
/// them, and the caret on top.
class CWinViewer final : public CRefCounter<IWinViewer>,
                         public OS::IWindowListener,
                         private IViewerEvents,
                         private ITextEditorHost,
                         private ITouchCallback,
                         private IScrollBarOwner,
                         private ICaretOwner {
public:
    /// Null when there is no such parent, or no screen.
    static ISmartPtr<CWinViewer> Create(const qv_rect& place, std::uintptr_t parent, std::uint32_t style);
    explicit CWinViewer(std::uint32_t style);
    ~CWinViewer() override;

    // IWinViewer

    ISmartPtr<IViewer> GetViewer() const override { return viewer_; }
    std::uintptr_t GetHandle() const override { return window_ ? window_->GetHandle() : 0; }
    ISystemClipboard& GetClipboard() override { return clipboard_; }
    bool GetKeyboardNavigation() const override { return has_keyboard_navigation_; }
    void SetKeyboardNavigation(bool on) override { has_keyboard_navigation_ = on; }
    bool GetScrollMessages() const override { return has_scroll_messages_; }
    void SetScrollMessages(bool on) override { has_scroll_messages_ = on; }
    bool GetWheelNavigation() const override { return has_wheel_navigation_; }
    void SetWheelNavigation(bool on) override { has_wheel_navigation_ = on; }
    bool GetDragPanning() const override { return has_drag_panning_; }
    void SetDragPanning(bool on) override { has_drag_panning_ = on; }
    bool GetGestureZoom() const override { return has_gesture_zoom_; }
    void SetGestureZoom(bool on) override { has_gesture_zoom_ = on; }
    bool GetGesturePan() const override { return has_gesture_pan_; }
    void SetGesturePan(bool on) override { has_gesture_pan_ = on; }
    bool GetGestureRotate() const override { return has_gesture_rotate_; }
    void SetGestureRotate(bool on) override { has_gesture_rotate_ = on; }
    void SetEventSink(IViewerEvents* sink) override { sink_ = sink; }

private:
    /// What fails in a call from the window ends there, as in a timer.
    template<class Action>
    static void Run(Action action)
    {
        try {
            action();
        } catch (const std::exception& error) {
            Log::WriteLine(2, "Viewer window fails ", error.what());
        }
    }

    // The window. Nothing may be thrown into it.
    void OnResize(std::int32_t width, std::int32_t height) override;
    bool OnPaint() override;
    void OnPointer(const OS::PointerInput& input) override;
    bool OnKey(const OS::KeyInput& input) override;
    void OnText(std::u16string_view text) override;
    void OnFocus(bool has_focus) override;
    void OnEnteredByTab(bool backwards) override;
    void OnGesture(const OS::Gesture& gesture) override;
    void OnDestroyed() override;

    // The viewer, and the text that is edited in it.
    void OnEvent(ViewerEvent& event) override;
    void OnCaretChanged(bool by_input) override;

    bool MapPoint(std::int32_t&, std::int32_t&) override { return false; }
    bool OnZoom(double factor, std::int32_t x, std::int32_t y) override;
    bool OnPan(std::int32_t dx, std::int32_t dy) override;
    bool OnRotate(double angle, std::int32_t x, std::int32_t y) override;

    void OnScroll(bool vertical, ScrollCode code, std::int32_t position) override;
    void OnScrollBarChanged() override;
    void OnBlink() override;

    // Painting
    struct Bars {
        bool horizontal = false;
        bool vertical = false;
        bool operator==(const Bars&) const = default;
    };
    Bars GetBars() const { return {horizontal_bar_.IsShown(), vertical_bar_.IsShown()}; }
    /// What the pages get.
    Drawing::PixelRect GetBoxBeside(const Bars& bars) const;
    Drawing::PixelRect GetViewBox() const
    {
        return {0, 0, std::int32_t(viewer_->GetViewWidth()), std::int32_t(viewer_->GetViewHeight())};
    }
    void Repaint();
    void PaintPages();
    void PaintRest();
    void ShowChanges();
    void PlaceCaret();

    // Scroll bars
    Bars GetNeededBars() const;
    void PlaceBars();
    void SetBars(const Bars& bars);
    void UpdateRanges();

    // Input
    void SendPointer(const OS::PointerInput& input);
    void OnWheel(const OS::PointerInput& input);
    void ScrollByWheel(bool is_horizontal, std::int32_t steps);
    bool UseKey(const OS::KeyInput& input);
    void AnnounceText();
    bool NavigateByKey(std::uint32_t key, std::uint32_t flags);
    void TurnPage(bool back);
    std::int32_t GetScrollTarget(bool vertical, ScrollCode code, std::int32_t position) const;
    /// Nothing is left to be scrolled that way.
    bool IsAtEnd(bool vertical, ScrollCode code, std::int32_t position) const;
    bool GoToNextLine(bool vertical, bool back);
    bool GoToLineOf(std::int32_t page, bool vertical, bool at_end);
    bool LeaveLine(ScrollCode code);
    void ScrollBy(std::int32_t dx, std::int32_t dy);

    const std::uint32_t style_;
    const ISmartPtr<CViewer> viewer_;
    CCanvas& canvas_;
    const ISmartPtr<CTouchSupport> touch_ = MakeRef<CTouchSupport>();
    CWindowClipboard clipboard_;
    /// Null once it is gone.
    OS::IWindow* window_ = nullptr;
    IViewerEvents* sink_ = nullptr;
    IRichTextEditor* editor_ = nullptr;
    /// The host knows of the press that brings the next letters. Umlauts and Russian letters have no key, and those of
    /// input methods come by themselves: it hears of them as key 0.
    bool has_told_press_ = false;

    bool has_keyboard_navigation_ = true;
    bool has_scroll_messages_ = true;
    bool has_wheel_navigation_ = true;
    bool has_drag_panning_ = false;
    bool has_gesture_zoom_ = false;
    bool has_gesture_pan_ = false;
    bool has_gesture_rotate_ = false;

    ISmartPtr<Graphics::CWindowContext> context_ = MakeRef<Graphics::CWindowContext>();
    ISmartPtr<Drawing::Bitmap> picture_;
    /// What the window doesn't show yet.
    Drawing::PixelRect changed_;
    /// Nothing was drawn into the picture.
    bool is_new_picture_ = true;
    bool is_outdated_ = true;
    /// There are pages yet to be finished.
    bool has_more_ = false;
    bool is_drawing_ = false;

    CScrollBar horizontal_bar_{*this, false};
    CScrollBar vertical_bar_{*this, true};
    bool may_need_other_bars_ = true;
    CCaret caret_{*this};

    // What is left of a notch.
    std::int32_t wheel_ = 0;
    std::int32_t horizontal_wheel_ = 0;
    bool is_left_pressed_ = false;
    std::int32_t last_x_ = 0;
    std::int32_t last_y_ = 0;
    bool has_host_cursor_ = false;
    bool has_turned_ = false;
};

} // namespace QV::Viewer
