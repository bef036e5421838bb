// What a viewer tells its host, at the very moment when it happens.
//
// Hosts may answer with anything: another tool, zoom or document, or the end of the viewer. An event lives only while
// it is told, and so do the plain references in it.
#pragma once

#include "base/Geometry.h"
#include "platform/graphics/Region.h"
#include "viewer/ViewerInput.h"

#include <string>

namespace QV {
class IBaseDocument;
class IDocEvent;
class ILinkItem;
} // namespace QV
namespace QV::Media {
class IPlayerEx;
}
namespace QV::PDF {
class IAnnot;
}

namespace QV::Viewer {

class IDocumentProvider;
class IRichTextEditor;
class IToolState;

/// Hosts know the numbers.
namespace EventCode {
/// A document is shown, and its controller is there. `DocumentEvent`, here and for the next one.
constexpr std::uint32_t Attached = 1;
/// It is about to be given up.
constexpr std::uint32_t Detached = 2;
/// `DocActivityEvent`
constexpr std::uint32_t DocActivity = 3;
/// The view has to be drawn again.
constexpr std::uint32_t Repaint = 4;
/// `PageEvent`
constexpr std::uint32_t CurrentPage = 5;
/// `PageEvent`: a page has come into the view, or has left it.
constexpr std::uint32_t VisiblePage = 6;
/// Sizes and places of pages have changed.
constexpr std::uint32_t Layout = 7;
constexpr std::uint32_t Scrolled = 8;
/// The host has applied its changes of the configuration.
constexpr std::uint32_t Configured = 9;
constexpr std::uint32_t Highlight = 10;
/// Other thumbnails are selected.
constexpr std::uint32_t Selection = 11;
/// `PDFPageEvent` or `PDFAnnotEvent`
constexpr std::uint32_t PDF = 12;
/// `LinkEvent` of an XPS document
constexpr std::uint32_t XPSLink = 13;
/// `PopupEvent`
constexpr std::uint32_t Popup = 14;
/// `LinkEvent` of other documents
constexpr std::uint32_t Link = 15;
/// `UndoEvent`
constexpr std::uint32_t Undo = 16;

// These can be refused.

/// `SetPageEvent`: another page is about to become the current one.
constexpr std::uint32_t SetPage = 0x1002;
/// The view is about to be scrolled.
constexpr std::uint32_t Scroll = 0x1003;
/// `PointerEvent`
constexpr std::uint32_t Pointer = 0x1004;
/// `KeyEvent`
constexpr std::uint32_t Key = 0x1005;
/// `ToolEvent`
constexpr std::uint32_t Tool = 0x1006;
/// `TextEditEvent`
constexpr std::uint32_t TextEdit = 0x1007;
/// `MediaEvent`: a player is about to start or to stop. Only the start can be refused.
constexpr std::uint32_t Media = 0x1008;

/// What lies over the pages has to be drawn again. Hosts hear `Repaint` instead.
constexpr std::uint32_t Overlay = 0x8001;
/// `TextEditorEvent`
constexpr std::uint32_t TextEditor = 0x8002;
/// `NavigateEvent`, which no host hears.
constexpr std::uint32_t Navigate = 0x8003;
/// `MediaEvent`: it has started or stopped.
constexpr std::uint32_t MediaActivated = 0x8004;
/// No host hears this one and the next.
constexpr std::uint32_t HighlightEnds = 0x8005;
/// `ObjectRegionEvent`
constexpr std::uint32_t ObjectRegion = 0x8006;
} // namespace EventCode

/// Those without data are of this class itself. For others the code says which one it is.
class ViewerEvent {
public:
    explicit ViewerEvent(std::uint32_t code) : code_(code) {}
    virtual ~ViewerEvent() = default;

    std::uint32_t GetCode() const { return code_; }
    /// The host has done what was to be done.
    bool IsHandled() const { return is_handled_; }
    void SetHandled(bool handled) { is_handled_ = handled; }
    /// The host doesn't want it to happen.
    bool IsCancelled() const { return is_cancelled_; }
    /// It counts as handled, too.
    void Cancel() { is_cancelled_ = is_handled_ = true; }

private:
    std::uint32_t code_;
    bool is_handled_ = false;
    bool is_cancelled_ = false;
};

/// Where events go: to the host, or to the viewer on the way there.
class IViewerEvents {
public:
    virtual void OnEvent(ViewerEvent& event) = 0;

protected:
    ~IViewerEvents() = default;
};

struct DocumentEvent final : ViewerEvent {
    DocumentEvent(std::uint32_t code, IBaseDocument* new_source, IDocumentProvider* new_document)
        : ViewerEvent(code),
          source(new_source),
          document(new_document)
    {}
    IBaseDocument* source;
    IDocumentProvider* document;
};

/// The shown document has raised an event of its own. Handled here, it counts as handled there.
struct DocActivityEvent final : ViewerEvent {
    DocActivityEvent(IBaseDocument& new_source, IDocumentProvider& new_document, IDocEvent& new_event)
        : ViewerEvent(EventCode::DocActivity),
          source(new_source),
          document(new_document),
          event(new_event)
    {}
    IBaseDocument& source;
    IDocumentProvider& document;
    IDocEvent& event;
};

struct PageEvent final : ViewerEvent {
    PageEvent(std::uint32_t code, std::int32_t old_page, std::int32_t new_page, bool last = true)
        : ViewerEvent(code),
          left(old_page),
          page(new_page),
          is_last(last)
    {}
    /// -1 for none, here and below.
    std::int32_t left;
    std::int32_t page;
    /// No other page comes or leaves with it.
    bool is_last;
};

/// Something happens to a page that may have actions; see `ActionTrigger`.
struct PDFPageEvent final : ViewerEvent {
    PDFPageEvent(std::uint32_t new_trigger, IBaseDocument& new_document, IDocEvent& new_event, std::int32_t new_page)
        : ViewerEvent(EventCode::PDF),
          trigger(new_trigger),
          document(new_document),
          event(new_event),
          page(new_page)
    {}
    std::uint32_t trigger;
    IBaseDocument& document;
    IDocEvent& event;
    std::int32_t page;
};

/// The same for an annotation: pointer and focus. Widgets bring a `IDocFieldEventEx`.
struct PDFAnnotEvent final : ViewerEvent {
    PDFAnnotEvent(std::uint32_t new_trigger, IBaseDocument& new_document, IDocEvent& new_event,
                  PDF::IAnnot& new_annotation)
        : ViewerEvent(EventCode::PDF),
          trigger(new_trigger),
          document(new_document),
          event(new_event),
          annotation(new_annotation)
    {}
    std::uint32_t trigger;
    IBaseDocument& document;
    IDocEvent& event;
    PDF::IAnnot& annotation;
};

/// Hosts know the numbers.
enum class PopupActivity : std::uint32_t {
    /** Shown, hidden, or laid out for the first time. */ Shown = 0,
    Focus = 1,
    /** Moved or resized by the user. */ Moved = 2,
    /** Its text was written into the document. */ Committed = 3
};

/// The window for the text of a note.
struct PopupEvent final : ViewerEvent {
    PopupEvent(PopupActivity new_activity, const qv_rect& new_bounds, IRefObject* new_popup)
        : ViewerEvent(EventCode::Popup),
          activity(new_activity),
          bounds(new_bounds),
          popup(new_popup)
    {}
    PopupActivity activity;
    /// In pixels of the view.
    qv_rect bounds;
    IRefObject* popup;
    bool has_focus = false;
    bool is_visible = false;
    IRichTextEditor* editor = nullptr;
};

/// Hosts know the numbers.
enum class LinkAction : std::uint32_t { /** It is to be followed. */ Activate = 1, Press = 2, Enter = 4, Leave = 8 };

/// The pointer and a link of a document that is no PDF. Links that lead elsewhere are the host's to follow.
struct LinkEvent final : ViewerEvent {
    LinkEvent(ILinkItem& new_link, LinkAction new_action, std::uint32_t code = EventCode::Link)
        : ViewerEvent(code),
          link(new_link),
          action(new_action)
    {}
    ILinkItem& link;
    LinkAction action;
};

struct UndoEvent final : ViewerEvent {
    explicit UndoEvent(std::uint32_t new_value) : ViewerEvent(EventCode::Undo), value(new_value) {}
    /// 0 when something was recorded or dropped, 1 after an undo, 2 after a redo.
    std::uint32_t value;
};

struct SetPageEvent final : ViewerEvent {
    explicit SetPageEvent(std::int32_t new_page) : ViewerEvent(EventCode::SetPage), page(new_page) {}
    std::int32_t page;
};

struct PointerEvent final : ViewerEvent {
    PointerEvent(std::int32_t new_x, std::int32_t new_y, std::uint32_t new_message)
        : ViewerEvent(EventCode::Pointer),
          x(new_x),
          y(new_y),
          message(new_message)
    {}
    /// In pixels of the view, outside of it as well while a button is held.
    std::int32_t x;
    std::int32_t y;
    /// See `Pointer`.
    std::uint32_t message;
};

struct KeyEvent final : ViewerEvent {
    KeyEvent(std::uint32_t new_key, std::uint32_t new_flags)
        : ViewerEvent(EventCode::Key),
          key(new_key),
          flags(new_flags)
    {}
    /// 0 for text that comes without a key of the list, while nothing is being edited.
    std::uint32_t key;
    /// See `KeyFlag`.
    std::uint32_t flags;
};

/// What the tool is doing, see `IToolState::GetActivity`; or another tool was chosen.
struct ToolEvent final : ViewerEvent {
    explicit ToolEvent(IToolState& new_tool) : ViewerEvent(EventCode::Tool), tool(new_tool) {}
    IToolState& tool;
};

struct TextEditEvent final : ViewerEvent {
    TextEditEvent(std::uint32_t new_operation, IRichTextEditor& new_editor, std::u16string new_text)
        : ViewerEvent(EventCode::TextEdit),
          operation(new_operation),
          editor(new_editor),
          text(std::move(new_text))
    {}
    std::uint32_t operation;
    IRichTextEditor& editor;
    std::u16string text;
};

/// Typed text goes to this editor from now on; null for none.
struct TextEditorEvent final : ViewerEvent {
    explicit TextEditorEvent(IRichTextEditor* new_editor) : ViewerEvent(EventCode::TextEditor), editor(new_editor) {}
    IRichTextEditor* editor;
};

struct MediaEvent final : ViewerEvent {
    MediaEvent(std::uint32_t code, Media::IPlayerEx& new_player, bool start)
        : ViewerEvent(code),
          player(new_player),
          starts(start)
    {}
    Media::IPlayerEx& player;
    bool starts;
};

/// An object of the document is to be shown, or selected on a page.
struct NavigateEvent final : ViewerEvent {
    NavigateEvent(IRefObject& new_object, std::int32_t new_page)
        : ViewerEvent(EventCode::Navigate),
          object(new_object),
          page(new_page)
    {}
    IRefObject& object;
    /// -1 to show it.
    std::int32_t page;
};

/// Whoever knows the object says where it lies.
struct ObjectRegionEvent final : ViewerEvent {
    ObjectRegionEvent(IRefObject& new_object, std::int32_t new_page)
        : ViewerEvent(EventCode::ObjectRegion),
          object(new_object),
          page(new_page)
    {}
    IRefObject& object;
    std::int32_t page;
    Graphics::RegionPtr region;
};

} // namespace QV::Viewer
