// What a viewer shows over a page while something is edited in place: fields, notes, text boxes, page text.
//
// Rectangles of parts are pixels of the view, for controls of fields before their widget's matrix turns them. A part
// that isn't there is an empty rectangle. Layouts and editors belong to their control.
#pragma once

#include "base/DateTime.h"
#include "base/FontChoice.h"
#include "graphics/appearance/controls/TextEditor.h"
#include "graphics/appearance/controls/TextLayout.h"
#include "graphics/contexts/DrawingContext.h"
#include "platform/text/TextBox.h"

namespace QV::Content {
class IObjectTrunk;
}
namespace QV::OS {
class ILocale;
}
namespace QV::PDF {
class IXOFormEx;
}
namespace QV::Viewer {
class IViewerEvents;
}

namespace QV::Controls {

/// Hosts know the numbers.
enum class ControlKind : std::uint32_t {
    Popup = 0,
    TextBox = 1,
    Combo = 2,
    List = 3,
    Button = 4,
    FreeText = 5,
    Calendar = 6,
    RichTextBox = 7,
    PageText = 8,
    Redaction = 9
};

/// What became of a click or a key.
enum class InputResult : std::uint32_t {
    NotHandled = 0,
    Handled = 1,
    /** The control is to be closed. */ Finished = 2,
    /** It has to be drawn again. */ Changed = 3,
    /** Handled, but what else belongs to the click goes on: a button's actions. */ PassOn = 4
};

class IControl : public IRefObject {
public:
    virtual ControlKind GetControlKind() const = 0;
    /// The field, annotation or note that it edits; null for others.
    virtual ISmartPtr<IRefObject> GetSource() const = 0;
    virtual bool IsVisible() const = 0;
    virtual void SetVisible(bool visible) = 0;
    /// Whether the annotation is drawn as ever below it.
    virtual bool KeepsAppearance() const = 0;
    /// The pointer is over it.
    virtual bool IsHot() const = 0;

    /// The events get what the control's editor announces, until the next call. They aren't counted.
    virtual void SetFocus(bool focused, Viewer::IViewerEvents* events) = 0;
    virtual bool HasFocus() const = 0;

    // Pixels of the view, and flags as the viewer gets them.

    virtual InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) = 0;
    virtual InputResult OnKey(std::uint32_t key, std::uint32_t flags) = 0;
    virtual bool HitTest(std::int32_t x, std::int32_t y) const = 0;

    /// From the page to the view, and how much of that there is. The control lays itself out. Needed before the first
    /// input and after each change of the view; drawing does it, too.
    virtual void SetPlacement(const qv_matrix& matrix, const qv_rect& view, const ControlLook& look) = 0;
    /// Writes what the user has changed. Free text with `force` writes in any case.
    virtual void Commit(bool force) = 0;
    /// Reads the properties of what it shows again.
    virtual void Reload() = 0;

protected:
    ~IControl() = default;
};

using ControlPtr = ISmartPtr<IControl>;

/// For a widget of a form; buttons have no more than this.
class IControlWidget : public IControl {
public:
    /// Of buttons, as they look under the pointer.
    virtual ISmartPtr<PDF::IXOFormEx> GetAppearance() const = 0;
    /// On the page.
    virtual qv_rect GetWidgetRect() const = 0;
    /// Turns the parts about the middle of the widget.
    virtual const qv_matrix& GetWidgetMatrix() const = 0;
    /// False, and white, when the widget has none.
    virtual bool GetBackgroundColor(CColorValue& color) const = 0;
    virtual const CColorValue& GetTextColor() const = 0;

protected:
    ~IControlWidget() = default;
};

enum class TextBoxPart { Text, Box, /** Within the border. */ Inside, ScrollThumb, ScrollTrack };

class IControlTextBox : public IControlWidget {
public:
    /// Null before the first placement.
    virtual ITextLayout* GetEditorLayout() const = 0;
    virtual Viewer::IRichTextEditor& GetTextEditor() = 0;
    virtual qv_rect GetPartRect(TextBoxPart part) const = 0;

protected:
    ~IControlTextBox() = default;
};

enum class ListPart { ScrollZone, ItemsZone, Frame, /** Within the border. */ Inside, Items, ScrollThumb, ScrollTrack };

struct ListItem {
    qv_rect rect;
    std::u16string text;
    bool is_selected = false;
};

class IControlList : public IControlWidget {
public:
    virtual qv_rect GetPartRect(ListPart part) const = 0;
    virtual std::uint32_t GetItemCount() const = 0;
    /// The first one that shows.
    virtual std::uint32_t GetTopIndex() const = 0;
    /// -1 for none.
    virtual std::int32_t GetFocusIndex() const = 0;
    /// Nothing for those before the first one that shows.
    virtual std::optional<ListItem> GetItem(std::uint32_t index) const = 0;
    virtual double GetScaledFontSize() const = 0;
    /// Without a family, the one of the viewer.
    virtual SFontChoice GetItemFont() const = 0;
    virtual double GetScaledBorderWidth() const = 0;
    virtual TextAlignment GetAlignment() const = 0;

protected:
    ~IControlList() = default;
};

enum class ComboPart { DropZone, Text, Button, Box, /** Within the border. */ Inside };

class IControlCombo : public IControlWidget {
public:
    virtual qv_rect GetPartRect(ComboPart part) const = 0;
    /// While it is open, else null.
    virtual IControlList* GetDropList() const = 0;
    /// While text is typed, else null.
    virtual IControlTextBox* GetEditBox() const = 0;

protected:
    ~IControlCombo() = default;
};

enum class FreeTextPart { Text, Frame };

class IControlFreeText : public IControl {
public:
    virtual const CColorValue& GetFillColor() const = 0;
    virtual const CColorValue& GetBorderColor() const = 0;
    /// In pixels.
    virtual double GetBorderWidth() const = 0;
    virtual ITextLayout* GetTextLayout() const = 0;
    virtual Viewer::IRichTextEditor& GetTextEditor() = 0;
    virtual qv_rect GetPartRect(FreeTextPart part) const = 0;
    /// Turns the text inside its frame.
    virtual const qv_matrix& GetTextMatrix() const = 0;

protected:
    ~IControlFreeText() = default;
};

enum class RichTextBoxPart { Text, /** The middle of the border. */ Border, Box };

class IControlRichTextBox : public IControl {
public:
    virtual XHTML::ITextBox& GetTextBox() const = 0;
    /// In pixels.
    virtual double GetBorderWidth() const = 0;
    virtual qv_rect GetPartRect(RichTextBoxPart part) const = 0;
    virtual Viewer::IRichTextEditor& GetTextEditor() = 0;
    virtual ITextLayout* GetTextLayout() const = 0;

protected:
    ~IControlRichTextBox() = default;
};

/// Placed from the page as it is shown in its natural size, which is the space of `IObjectTrunk::GetMatrix`.
class IControlRCText : public IControl {
public:
    /// The text object.
    virtual Content::IObjectTrunk& GetRichObject() const = 0;
    virtual Viewer::IRichTextEditor& GetTextEditor() = 0;
    virtual ITextLayout* GetTextLayout() const = 0;
    /// From the text's own space to the view.
    virtual qv_matrix GetDeviceMatrix() const = 0;
    /// How far it has been dragged so far, in pixels.
    virtual qv_point GetMoveOffset() const = 0;
    /// How the frame around the text is filled, and its line.
    virtual Graphics::ShapeStyle GetFrameFill() const = 0;
    virtual Graphics::ShapeStyle GetFrameLine() const = 0;
    /// The corner of the frame, and how much it is turned, in degrees. The control keeps where the handle was drawn.
    virtual void DrawMoveHandle(Graphics::IDrawingContextEx& context, const qv_point& corner, double angle) = 0;

protected:
    ~IControlRCText() = default;
};

class IControlRedact : public IControl {
public:
    /// On the page.
    virtual qv_rect GetWidgetRect() const = 0;
    /// As it looks under the pointer.
    virtual ISmartPtr<PDF::IXOFormEx> GetAppearance() const = 0;

protected:
    ~IControlRedact() = default;
};

enum class PopupPart {
    LeftGripZone,
    RightGripZone,
    BottomZone,
    CloseZone,
    TitleZone,
    TextZone,
    ScrollZone,
    CloseButton,
    LeftGrip,
    RightGrip,
    ScrollThumb,
    ScrollTrack,
    Text,
    Window,
    /** In bold. */ Subject,
    /** Author and date. */ Title,
    Frame
};

class IControlPopup : public IControl {
public:
    /// Needed once, before the first placement.
    virtual void Attach(const ControlLook& look, bool editable) = 0;
    virtual const CColorValue& GetTitleColor() const = 0;
    virtual const std::u16string& GetSubject() const = 0;
    virtual const std::u16string& GetTitle() const = 0;
    /// How far down the text is scrolled.
    virtual double GetScrollOffset() const = 0;
    virtual ITextLayout* GetTextLayout() const = 0;
    /// Null before `Attach`.
    virtual Viewer::IRichTextEditor* GetTextEditor() = 0;
    virtual qv_rect GetPartRect(PopupPart part) const = 0;
    /// The annotation or note to which it belongs, in the view.
    virtual std::optional<qv_rect> GetAnchorRect() const = 0;
    /// The user has closed it in another way than by its button. The next commit writes that.
    virtual void SetClosed() = 0;

protected:
    ~IControlPopup() = default;
};

enum class CalendarPart { Previous, Next, Title, Today, Grid, Window };
enum class CalendarView { Days, Months, Years };

struct CalendarGrid {
    struct Cell {
        std::int32_t row = -1;
        std::int32_t column = -1;
        bool operator==(const Cell&) const = default;
    };

    qv_rect rect;
    qv_size cell_size;
    std::uint32_t rows = 0;
    std::uint32_t columns = 0;
    // -1 where there is none.
    Cell today{};
    Cell selected{};
    Cell hovered{};
    /// Row by row; that of the days begins with their names.
    std::vector<std::u16string> texts{};
};

class IControlCalendar : public IControl {
public:
    virtual bool IsOpen() const = 0;
    virtual qv_rect GetPartRect(CalendarPart part) const = 0;
    virtual const std::u16string& GetTitleText() const = 0;
    virtual const std::u16string& GetTodayText() const = 0;
    virtual const CalendarGrid& GetGrid() const = 0;
    virtual CalendarView GetView() const = 0;
    /// The one that is shown.
    virtual qv_datetime GetDate() const = 0;
    virtual const OS::ILocale& GetLocale() const = 0;

protected:
    ~IControlCalendar() = default;
};

} // namespace QV::Controls
