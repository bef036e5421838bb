/*
 * Makes the window of a viewer and keeps the picture that it shows. Events from the viewer and the
 * window mainly set flags and ask for a paint. OnPaint then settles the scroll bars, takes the
 * caret off the picture and has the pages drawn, after which PaintRest adds the bars and the
 * caret. What each step touches is gathered in `changed_`, which ShowChanges sends to the window
 * and empties. The object holds a reference to itself from Create until OnDestroyed gives it back.
 */
#include "viewer/window/WinViewer.h"

#include "base/Numbers.h"
#include "media/Player.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "system/Module.h"

namespace QV::Viewer {

ISmartPtr<CWinViewer> CWinViewer::Create(const qv_rect& place, std::uintptr_t parent, std::uint32_t style)
{
    const auto to_pixel = [](double value) { return ClampTo<std::int32_t>(std::trunc(value)); };
    OS::WindowPlace within;
    within.parent = parent;
    within.left = to_pixel(place.x);
    within.top = to_pixel(place.y);
    within.border = ((style & WindowStyle::WideBorder) ? 2 : 0) + ((style & WindowStyle::Border) ? 1 : 0);
    // Measured from the truncated far edge, so that places that share an edge also meet in pixels:
    // x 10.6 and width 20.6 end at 31.2, which gives 31 - 10 = 21. The border lies outside this
    // width, once on each side.
    within.width = to_pixel(place.GetMaxX()) - within.left - 2 * within.border;
    within.height = to_pixel(place.GetMaxY()) - within.top - 2 * within.border;

    const auto viewer = MakeRef<CWinViewer>(style);
    const auto* module = OS::OpenModule<OS::WindowModule>();
    viewer->window_ = module ? module->create(within, *viewer) : nullptr;
    if (!viewer->window_) {
        Log::WriteLine(2, "Viewer window can't be created");
        return nullptr;
    }
    // Until the window is gone.
    viewer->AddRef();
    // Borders may use up the whole place: 4 pixels with a border of 3 leave -2, and the picture is
    // then made 1 pixel wide.
    viewer->OnResize(std::max(within.width, 1), std::max(within.height, 1));
    Log::WriteLine(4, "Viewer window is created");
    return viewer;
}

CWinViewer::CWinViewer(std::uint32_t style)
    : style_(style),
      viewer_(MakeRef<CViewer>()),
      canvas_(viewer_->GetCanvas()),
      clipboard_(canvas_)
{
    viewer_->SetHostSink(this, true);
    touch_->SetCallback(this);
}

CWinViewer::~CWinViewer()
{
    // The viewer is counted on its own and may outlive this object, so it must not keep a pointer
    // to it.
    viewer_->SetHostSink(nullptr, false);
}

void CWinViewer::OnDestroyed()
{
    // The final Release gives back the reference that Create took, and may be the last but for
    // this one. Before that `window_` becomes null, so that nothing called from here reaches for
    // the window, and the sink is taken away, so that closing the document sends no events here.
    const ISmartPtr<CWinViewer> hold(this);
    window_ = nullptr;
    // Hosts may keep the viewer, and go on with it.
    viewer_->SetHostSink(nullptr, false);
    if (editor_) editor_->SetHost(nullptr);
    editor_ = nullptr;
    clipboard_.SetEditor(nullptr);
    caret_.SetPlace({}, 0);
    horizontal_bar_.Release();
    vertical_bar_.Release();
    Run([&] { viewer_->SetDocument(nullptr); });
    Release();
}

// Events

void CWinViewer::OnEvent(ViewerEvent& event)
{
    const ISmartPtr<CWinViewer> hold(this);
    switch (event.GetCode()) {
    case EventCode::TextEditor:
        editor_ = static_cast<TextEditorEvent&>(event).editor;
        if (editor_) editor_->SetHost(this);
        clipboard_.SetEditor(editor_);
        PlaceCaret();
        break;
    case EventCode::Repaint: Repaint(); break;
    // Only noted here. OnPaint places the bars before it draws, so that several such events cost
    // one layout.
    case EventCode::Layout:
    // Lines that are shown one at a time have sizes of their own.
    case EventCode::CurrentPage: may_need_other_bars_ = true; break;
    case EventCode::Scrolled: UpdateRanges(); break;
    case EventCode::MediaActivated: {
        const auto& media = static_cast<MediaEvent&>(event);
        const ISmartPtr<OS::IMediaSession> session = media.player.GetSession();
        if (session) session->SetVideoWindow(media.starts ? GetHandle() : 0);
        break;
    }
    default: break;
    }
    if (sink_) sink_->OnEvent(event);
}

// Painting

Drawing::PixelRect CWinViewer::GetBoxBeside(const Bars& bars) const
{
    if (!picture_) return {};
    const Drawing::PixelSize size = picture_->GetSize();
    // A sixth of an inch, since screens may have small pixels.
    const auto thickness = std::int32_t(std::max(viewer_->GetConfig().GetResolution() / 6, 16u));
    // At a resolution of 96 a bar is 16 pixels thick, at 192 it is 32. A picture narrower than its
    // bar still leaves the pages one pixel: a width of 10 gives 1 and not -6.
    return {0, 0, std::max(size.width - (bars.vertical ? thickness : 0), 1),
            std::max(size.height - (bars.horizontal ? thickness : 0), 1)};
}

void CWinViewer::OnResize(std::int32_t width, std::int32_t height)
{
    const ISmartPtr<CWinViewer> hold(this);
    Run([&] {
        // The old picture goes first, so that a failure to make the new one leaves none, which the
        // other methods check for. What the caret remembers and the area not shown yet belong to
        // the old one, and go with it.
        picture_ = nullptr;
        caret_.Forget();
        changed_ = {};
        picture_ = Drawing::Bitmap::Create({width, height});
        is_new_picture_ = true;
        // The same bars are fitted to the new size for now; whether others are needed is decided
        // at the next paint.
        SetBars(GetBars());
        may_need_other_bars_ = true;
    });
    Repaint();
}

void CWinViewer::Repaint()
{
    is_outdated_ = true;
    if (window_) window_->RequestPaint();
}

bool CWinViewer::OnPaint()
{
    // The host may run a loop of its own while it answers an event.
    if (is_drawing_) return false;
    const ISmartPtr<CWinViewer> hold(this);
    is_drawing_ = true;
    Run([&] {
        if (may_need_other_bars_) PlaceBars();
        if (!picture_) return Log::WriteLine(2, "OnPaint failed - no context");
        changed_ = changed_.United(caret_.TakeOff(*picture_));
        if (is_outdated_ || is_new_picture_ || has_more_) PaintPages();
    });
    // Also reached when the drawing has thrown, since Run catches that. If the flag stayed set,
    // OnPaint would return at its first line from then on.
    is_drawing_ = false;
    PaintRest();
    // True while pages are unfinished, or were outdated again during the drawing.
    return picture_ && (has_more_ || is_outdated_);
}

void CWinViewer::PaintPages()
{
    // A resize that comes in while the viewer draws replaces `picture_`; this reference keeps the
    // bitmap alive until the drawing has ended.
    const ISmartPtr<Drawing::Bitmap> picture = picture_;
    const Drawing::PixelRect box = GetViewBox();
    if (std::exchange(is_new_picture_, false)) {
        Drawing::Target::CreateForBitmap(picture)->Clear(
            Graphics::ToDrawingColor(viewer_->GetConfig().GetBackgroundColor()));
        changed_ = {0, 0, picture->GetSize().width, picture->GetSize().height};
        horizontal_bar_.Redraw();
        vertical_bar_.Redraw();
    }
    const auto note = [this](const Drawing::PixelRect& changed) { changed_ = changed_.United(changed); };
    context_->BindDC({picture, note}, {0, 0, double(box.right), double(box.bottom)});
    // Cleared before the drawing and not after it, so that a Repaint from within Draw still counts
    // for the next paint.
    const bool restart = std::exchange(is_outdated_, false);
    // If Draw throws, nothing is left to be continued, and OnPaint doesn't ask for the same
    // failure again and again.
    has_more_ = false;
    // The picture has lost nothing. Where the viewer keeps none of its own, it draws all of it anew.
    constexpr qv_rect nothing;
    has_more_ = viewer_->Draw(context_.Get(), restart, viewer_->NeedsBackBuffer() ? &nothing : nullptr);
}

/// Bars and caret.
void CWinViewer::PaintRest()
{
    if (!picture_) return;
    for (CScrollBar* bar : {&horizontal_bar_, &vertical_bar_}) changed_ = changed_.United(bar->Draw(*picture_));
    // The caret comes after the pages and bars, at the place the editor has for it now, since
    // scrolling or zooming may have moved it.
    PlaceCaret();
    changed_ = changed_.United(caret_.PutOn(*picture_, GetViewBox()));
    ShowChanges();
}

void CWinViewer::ShowChanges()
{
    const Drawing::PixelRect box = std::exchange(changed_, {});
    if (!window_ || box.IsEmpty()) return;
    window_->Show(picture_->GetRow(0), picture_->GetStride(), box.left, box.top, box.right, box.bottom);
}

// The caret

void CWinViewer::PlaceCaret()
{
    const qv_rect place = editor_ ? editor_->GetCaretRect() : qv_rect();
    caret_.SetPlace(place, editor_ ? editor_->GetCaretAngle() : 0);
    if (!window_) return;
    // An editor whose caret has an empty place leaves the window's last one as it was. Otherwise
    // the window is told the lower left corner of the caret.
    if (!editor_)
        window_->RemoveCaret();
    else if (!place.IsEmpty())
        window_->SetCaretPlace(std::int32_t(place.x), std::int32_t(place.GetMaxY()));
}

void CWinViewer::OnCaretChanged(bool by_input)
{
    if (by_input) OnBlink();
}

void CWinViewer::OnBlink()
{
    // What is about to be painted, or just now, gets its caret then.
    if (!picture_ || is_new_picture_ || is_drawing_) return;
    // Changes the caret alone, without drawing the pages: TakeOff clears it from the picture, and
    // PaintRest puts it on again as it is to look now.
    changed_ = changed_.United(caret_.TakeOff(*picture_));
    PaintRest();
}

// Scroll bars

void CWinViewer::OnScrollBarChanged()
{
    if (window_) window_->RequestPaint();
}

CWinViewer::Bars CWinViewer::GetNeededBars() const
{
    if (style_ & WindowStyle::FixedScrollBars) return {true, true};
    Bars bars;
    if (!(style_ & WindowStyle::ScrollBars)) return bars;
    // Each takes room from the other direction, and pages that are fitted shrink with the view.
    for (int round = 0; round < 2; ++round) {
        // The second round finds what the bars of the first have made too small. With 800 by 600
        // pixels, bars of 16 and a document of 795 by 900, the first round adds the vertical bar;
        // then 795 is more than 784 + 1, and the horizontal one follows. A bar once found
        // necessary stays, so the rounds can't undo each other.
        const Drawing::PixelRect box = GetBoxBeside(bars);
        const qv_size document = canvas_.GetDocumentSizeWithin(std::uint32_t(box.right), std::uint32_t(box.bottom));
        // A pixel is what rounding may add.
        bars.horizontal |= document.width > box.right + 1;
        bars.vertical |= document.height > box.bottom + 1;
    }
    return bars;
}

void CWinViewer::PlaceBars()
{
    const ZoomMode mode = canvas_.GetZoomMode(), fit = canvas_.GetPresentFit();
    // Links fit the pages only once, to a view that may have had no bars yet.
    if (fit != mode) canvas_.SetZoomMode(fit);
    const Bars needed = GetNeededBars();
    // The same bars may still leave another box, as their thickness depends on the resolution.
    if (needed != GetBars() || GetBoxBeside(needed) != GetViewBox()) SetBars(needed);
    // The former mode returns only if the canvas still has the one that was set above; a mode
    // chosen by somebody else in the meantime is kept.
    if (fit != mode && canvas_.GetZoomMode() == fit) canvas_.SetZoomMode(mode);
    // Cleared at the end, because the changes above may themselves have sent Layout and set it
    // again.
    may_need_other_bars_ = false;
    UpdateRanges();
}

void CWinViewer::SetBars(const Bars& bars)
{
    if (!picture_) return;
    const Drawing::PixelSize size = picture_->GetSize();
    const Drawing::PixelRect box = GetBoxBeside(bars);
    horizontal_bar_.SetPlace(bars.horizontal ? Drawing::PixelRect{0, box.bottom, box.right, size.height}
                                             : Drawing::PixelRect());
    vertical_bar_.SetPlace(bars.vertical ? Drawing::PixelRect{box.right, 0, size.width, box.bottom}
                                         : Drawing::PixelRect());
    // Where both bars are shown, the corner between them belongs to neither. Clearing the whole
    // picture covers it, along with whatever a bar leaves behind when it is hidden.
    is_new_picture_ = true;
    viewer_->SetViewSize(std::uint32_t(box.right), std::uint32_t(box.bottom));
}

void CWinViewer::UpdateRanges()
{
    const Drawing::PixelRect box = GetViewBox();
    horizontal_bar_.SetRange(canvas_.GetDocumentWidth(), box.right, canvas_.GetScrollX());
    vertical_bar_.SetRange(canvas_.GetDocumentHeight(), box.bottom, canvas_.GetScrollY());
}

} // namespace QV::Viewer

namespace QV {

ISmartPtr<Viewer::IWinViewer> CAppFactory::CreateViewerWindow(const qv_rect& place, std::uintptr_t parent,
                                                              std::uint32_t style)
{
    return Viewer::CWinViewer::Create(place, parent, style);
}

} // namespace QV
