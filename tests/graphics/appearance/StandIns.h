// Controls and notes with fixed places, as the renderers see them.
#pragma once

#include "content/Objects.h"
#include "graphics/appearance/Notes.h"
#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/appearance/controls/Controls.h"
#include "platform/App.h"
#include "platform/graphics/Ink.h"
#include "system/Locale.h"

#include <map>

namespace StandIns {

using namespace QV;
using namespace QV::Controls;

// An editor without text. It keeps the selection, the owner flag and the scroll offset that a test
// gives it, and its methods that would change text do nothing.
class Editor final : public Viewer::IRichTextEditor {
public:
    std::u16string GetText() const override { return {}; }
    std::uint32_t GetTextLength() const override { return 0; }
    XHTML::IRichText* GetRichText() override { return nullptr; }
    bool GetOwnerFlag() const override { return owner_flag; }
    void SetOwnerFlag(bool flag) override { owner_flag = flag; }
    bool IsReadOnly() const override { return false; }
    // The caret has no field of its own: it is the end of the selection, and setting it leaves an
    // empty selection at that place.
    std::uint32_t GetCaretPos() const override { return selection.end; }
    void SetCaretPos(std::uint32_t position) override { selection = {position, position}; }
    std::uint32_t GetSelectionStart() const override { return selection.start; }
    std::uint32_t GetSelectionEnd() const override { return selection.end; }
    void SetSelection(const Viewer::TextRange& range) override { selection = range; }
    void ClearSelection() override { selection = {}; }
    ISmartPtr<PDF::IAnnot> GetAnnotation() const override;
    ISmartPtr<Viewer::IDynNote> GetDynNote() const override { return nullptr; }
    void SetHost(Viewer::ITextEditorHost*) override {}
    qv_point GetScrollOffset() const override { return scroll; }
    qv_rect GetCaretRect() const override { return {}; }
    double GetCaretAngle() const override { return 0; }
    void InsertText(std::u16string_view) override {}
    // An empty or reversed range counts as no selection: {2, 5} is returned, {3, 3} is not. The
    // argument makes no difference.
    std::optional<Viewer::TextRange> GetSelection(bool) const override
    {
        return selection.start < selection.end ? std::optional(selection) : std::nullopt;
    }
    qv_rect GetTextRect() const override { return {}; }
    bool CanCopy() const override { return false; }
    bool CanEdit() const override { return true; }
    void DeleteSelection() override {}
    std::u16string GetSelectedText() const override { return {}; }

    bool owner_flag = false;
    Viewer::TextRange selection;
    qv_point scroll;
};

// What the controls have in common. A test sets the public fields and calls SetPlacement, which
// fixes the scale and lets the class lay out its text. Input is refused and focus is never taken.
template<class Interface, ControlKind Kind>
class Control : public CRefCounter<Interface> {
public:
    ControlKind GetControlKind() const override { return Kind; }
    ISmartPtr<IRefObject> GetSource() const override { return nullptr; }
    bool IsVisible() const override { return is_visible; }
    void SetVisible(bool visible) override { is_visible = visible; }
    bool KeepsAppearance() const override { return true; }
    bool IsHot() const override { return is_hot; }
    void SetFocus(bool, Viewer::IViewerEvents*) override {}
    bool HasFocus() const override { return false; }
    InputResult OnMouse(std::int32_t, std::int32_t, std::uint32_t) override { return InputResult::NotHandled; }
    InputResult OnKey(std::uint32_t, std::uint32_t) override { return InputResult::NotHandled; }
    bool HitTest(std::int32_t, std::int32_t) const override { return false; }
    // The matrix and the rectangle are ignored, because a control has its place from its
    // constructor. The scale must be set before Layout, which asks for parts that depend on it: 96
    // dots per inch give 1, 144 give 1.5.
    void SetPlacement(const qv_matrix&, const qv_rect&, const ControlLook& look) override
    {
        ++placements;
        scale = look.resolution / 96.0;
        Layout(look);
    }
    void Commit(bool) override {}
    void Reload() override {}

    bool is_visible = true, is_hot = false;
    // Goes up with each call of SetPlacement above and is not reset, so a test can tell whether a
    // control was placed again.
    int placements = 0;
    double scale = 1;

protected:
    // Called at the end of SetPlacement. Classes without text to lay out can leave it as it is.
    virtual void Layout(const ControlLook&) {}
    /// Places of this class are for 96 dots per inch.
    qv_rect Place(qv_rect rect) const
    {
        // The position grows along with the size: at scale 1.5, {10, 20, 100, 40} becomes {15, 30,
        // 150, 60}.
        rect.x *= scale, rect.y *= scale, rect.width *= scale, rect.height *= scale;
        return rect;
    }
};

// Adds what controls of form fields have: a matrix and two colours, which a test may change at any
// time, as the getters read the fields anew.
template<class Interface, ControlKind Kind>
class Widget : public Control<Interface, Kind> {
public:
    ISmartPtr<PDF::IXOFormEx> GetAppearance() const override;
    qv_rect GetWidgetRect() const override { return {}; }
    // Returns a reference to the field, so it is valid only as long as the control.
    const qv_matrix& GetWidgetMatrix() const override { return matrix; }
    bool GetBackgroundColor(CColorValue& color) const override
    {
        color = background;
        return true;
    }
    const CColorValue& GetTextColor() const override { return text_color; }

    qv_matrix matrix;
    CColorValue background = CColorValue::FromBytes(ColorKind::RGB8, {230, 240, 255});
    CColorValue text_color = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 90});
};

// A box with a real text layout, so that renderers have true lines to draw. The multiline flag
// goes to the layout alone, and the places of the parts are derived from there.
class TextBox final : public Widget<IControlTextBox, ControlKind::TextBox> {
public:
    // The letters are copied, but nothing is laid out yet. The layout gets them with the first
    // SetPlacement.
    TextBox(const qv_rect& place, std::u16string_view letters, bool multiline = false)
        : box(place),
          text(letters),
          layout(CreateTextLayout(multiline, TextAlignment::Left))
    {}
    ITextLayout* GetEditorLayout() const override { return layout.Get(); }
    Viewer::IRichTextEditor& GetTextEditor() override { return editor; }
    // Only a multiline box gives up room for a bar. At scale 1, {0, 0, 100, 60} then has its text
    // in {2, 2, 86, 56}, the track in {90, 0, 10, 60} and a thumb 20 high. With a single line,
    // track and thumb have no width.
    qv_rect GetPartRect(TextBoxPart part) const override
    {
        const bool has_bar = layout->IsMultiline();
        qv_rect rect = Place(box);
        const double bar = has_bar ? 10 * scale : 0;
        switch (part) {
        case TextBoxPart::Text: return {rect.x + 2, rect.y + 2, rect.width - 4 - bar, rect.height - 4};
        case TextBoxPart::ScrollTrack: return {rect.GetMaxX() - bar, rect.y, bar, rect.height};
        case TextBoxPart::ScrollThumb: return {rect.GetMaxX() - bar, rect.y, bar, rect.height / 3};
        default: return rect;
        }
    }

    qv_rect box;
    std::u16string text;
    TextLayoutPtr layout;
    Editor editor;

private:
    // Runs at each placement, so a changed `text` shows after the next one. Area and font size
    // come from the same scale and grow together.
    void Layout(const ControlLook& look) override
    {
        layout->SetLook(look);
        layout->SetTextFormat(GetPartRect(TextBoxPart::Text), 12 * scale, u"Arial", {});
        layout->LayoutPlainText(text, 1);
    }
};

// A list of twenty entries, scrolled by two. Entries are made up when they are asked for, and the
// calls are counted.
class List final : public Widget<IControlList, ControlKind::List> {
public:
    explicit List(const qv_rect& place) : box(place) {}
    // Items and track share the width without overlapping. The thumb sits a little below the top
    // of the track, as the list is scrolled.
    qv_rect GetPartRect(ListPart part) const override
    {
        const qv_rect rect = Place(box);
        const double bar = 10 * scale;
        switch (part) {
        case ListPart::Items: return {rect.x, rect.y, rect.width - bar, rect.height};
        case ListPart::ScrollTrack: return {rect.GetMaxX() - bar, rect.y, bar, rect.height};
        case ListPart::ScrollThumb: return {rect.GetMaxX() - bar, rect.y + 10, bar, rect.height / 3};
        default: return rect;
        }
    }
    std::uint32_t GetItemCount() const override { return 20; }
    // Has to agree with the 2 that GetItem subtracts, or the top entry would not lie at the top of
    // the items.
    std::uint32_t GetTopIndex() const override { return 2; }
    std::int32_t GetFocusIndex() const override { return 4; }
    // Places an entry by its distance from the top one: at scale 1, entry 2 is at the upper edge,
    // entry 3 is 16 below and entry 4 is 32 below. The index is unsigned, so it must be at least
    // 2. There is no upper check, and callers have to stop at GetItemCount themselves.
    std::optional<ListItem> GetItem(std::uint32_t index) const override
    {
        ++asked;
        const qv_rect items = GetPartRect(ListPart::Items);
        const double height = 16 * scale;
        // Entry 3 alone has a long text and the flag, which gives a test one row that differs from
        // the rest.
        return ListItem{{items.x, items.y + (index - 2) * height, items.width, height},
                        index == 3 ? u"A very long entry of this list" : u"Entry",
                        index == 3};
    }
    double GetScaledFontSize() const override { return 12 * scale; }
    SFontChoice GetItemFont() const override { return {u"Arial", RegularStyle}; }
    double GetScaledBorderWidth() const override { return 2 * scale; }
    TextAlignment GetAlignment() const override { return alignment; }

    qv_rect box;
    TextAlignment alignment = TextAlignment::Left;
    // Counts the calls of GetItem, which is const, hence mutable. It shows whether a renderer asks
    // for more rows than it can draw.
    mutable int asked = 0;
};

// A combo box without an edit box. Its list is null until a test sets one.
class Combo final : public Widget<IControlCombo, ControlKind::Combo> {
public:
    explicit Combo(const qv_rect& place) : box(place) {}
    // The button is a strip at the right end, and any other part is the whole box. At scale 1.5,
    // {10, 10, 100, 20} becomes {15, 15, 150, 30} with the button in {129, 15, 36, 30}.
    qv_rect GetPartRect(ComboPart part) const override
    {
        const qv_rect rect = Place(box);
        return part == ComboPart::Button ? qv_rect(rect.GetMaxX() - 24 * scale, rect.y, 24 * scale, rect.height) : rect;
    }
    IControlList* GetDropList() const override { return list.Get(); }
    IControlTextBox* GetEditBox() const override { return nullptr; }

    qv_rect box;
    ISmartPtr<List> list;

private:
    void Layout(const ControlLook& look) override
    {
        // The list has a scale of its own and would stay at 1 without this. It knows its place
        // already, so matrix and rectangle can be empty.
        if (list) list->SetPlacement({}, {}, look);
    }
};

// A filled frame with rich text that can be turned inside it. The text and the angle are set by a
// test before the placement.
class FreeText final : public Control<IControlFreeText, ControlKind::FreeText> {
public:
    explicit FreeText(const qv_rect& place) : box(place) {}
    const CColorValue& GetFillColor() const override { return fill; }
    const CColorValue& GetBorderColor() const override { return border; }
    double GetBorderWidth() const override { return 3 * scale; }
    ITextLayout* GetTextLayout() const override { return layout.Get(); }
    Viewer::IRichTextEditor& GetTextEditor() override { return editor; }
    qv_rect GetPartRect(FreeTextPart part) const override
    {
        qv_rect rect = Place(box);
        if (part == FreeTextPart::Text) rect.Deflate(5 * scale, 5 * scale);
        return rect;
    }
    const qv_matrix& GetTextMatrix() const override { return matrix; }

    qv_rect box;
    qv_matrix matrix;
    CColorValue fill = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 200});
    CColorValue border = CColorValue::FromBytes(ColorKind::RGB8, {200, 0, 0});
    ISmartPtr<XHTML::IRichTextEx> text = CApp::Instance().CreateRichText();
    TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    Editor editor;

private:
    // Lays out the text as if it were not turned, in an area that the text matrix then turns onto
    // the visible one. For a quarter turn, a text area of {5, 5, 90, 40} has its centre at (50,
    // 25) and is laid out in {30, -20, 40, 90}, so lines break at 40 and not at 90.
    void Layout(const ControlLook& look) override
    {
        const qv_point center = GetPartRect(FreeTextPart::Text).GetCenter();
        // Starts afresh each time, or the turns of repeated placements would add up.
        matrix = {};
        matrix.RotateAt(center, turn, true);
        qv_rect area = GetPartRect(FreeTextPart::Text);
        area.Transform(matrix.GetInverse());
        layout->SetLook(look);
        layout->SetTextFormat(area, 1, {}, {});
        layout->LayoutRichText(*text, true);
    }

public:
    // Read by Layout only, so a new angle has no effect before the next SetPlacement.
    double turn = 0;
};

// Shows a text box that the caller supplies and shares. Border and text are read from it, while
// the place is the one given here and not its own.
class RichTextBox final : public Control<IControlRichTextBox, ControlKind::RichTextBox> {
public:
    RichTextBox(const qv_rect& place, const ISmartPtr<XHTML::ITextBox>& content) : box(place), text_box(content) {}
    XHTML::ITextBox& GetTextBox() const override { return *text_box; }
    double GetBorderWidth() const override { return text_box->GetBorderWidth() * scale; }
    qv_rect GetPartRect(RichTextBoxPart part) const override
    {
        qv_rect rect = Place(box);
        if (part == RichTextBoxPart::Text) rect.Deflate(4 * scale, 4 * scale);
        return rect;
    }
    Viewer::IRichTextEditor& GetTextEditor() override { return editor; }
    ITextLayout* GetTextLayout() const override { return layout.Get(); }

    qv_rect box;
    ISmartPtr<XHTML::ITextBox> text_box;
    TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    Editor editor;

private:
    // The text is fetched from the box again at each placement, so changes to it show after the
    // next one. The box must have a rich text, as the pointer is not checked.
    void Layout(const ControlLook& look) override
    {
        layout->SetLook(look);
        layout->SetTextFormat(GetPartRect(RichTextBoxPart::Text), 1, {}, {});
        layout->LayoutRichText(*text_box->GetRichText(), true);
    }
};

// The window of a note with all its parts at fixed distances from its edges. The text is the same
// for every popup, whereas subject, title and colour can be set.
class Popup final : public Control<IControlPopup, ControlKind::Popup> {
public:
    // Both rectangles are for 96 dots per inch and are scaled when they are asked for.
    Popup(const qv_rect& place, const qv_rect& anchor_place) : box(place), anchor(anchor_place) {}
    void Attach(const ControlLook&, bool) override {}
    const CColorValue& GetTitleColor() const override { return color; }
    const std::u16string& GetSubject() const override { return subject; }
    const std::u16string& GetTitle() const override { return title; }
    double GetScrollOffset() const override { return 0; }
    ITextLayout* GetTextLayout() const override { return layout.Get(); }
    Viewer::IRichTextEditor* GetTextEditor() override { return &editor; }
    qv_rect GetPartRect(PopupPart part) const override
    {
        const double s = scale;
        const qv_rect window = Place(box);
        qv_rect frame = window, inside = window;
        frame.Deflate(4 * s, 4 * s);
        inside.Deflate(8 * s, 8 * s);
        // Leaves 16 for the subject, 14 for the title and a gap of 8.
        const double text_top = inside.y + 38 * s;
        switch (part) {
        case PopupPart::CloseButton: return {inside.GetMaxX() - 16 * s, inside.y, 16 * s, 16 * s};
        case PopupPart::LeftGrip: return {window.x + 4 * s, window.GetMaxY() - 20 * s, 16 * s, 16 * s};
        case PopupPart::RightGrip: return {window.GetMaxX() - 20 * s, window.GetMaxY() - 20 * s, 16 * s, 16 * s};
        // The 14 at the right make room for the bar of 10 and a gap of 4. Text and track have the
        // same top and height, so a change to one belongs in the other as well.
        case PopupPart::Text: return {inside.x, text_top, inside.width - 14 * s, inside.GetMaxY() - text_top - 16 * s};
        case PopupPart::ScrollTrack:
            return {inside.GetMaxX() - 10 * s, text_top, 10 * s, inside.GetMaxY() - text_top - 16 * s};
        case PopupPart::ScrollThumb: return {inside.GetMaxX() - 10 * s, text_top, 10 * s, 20 * s};
        // Subject and title stop 22 before the right edge: 16 for the close button and 6 between.
        case PopupPart::Subject: return {inside.x, inside.y, inside.width - 22 * s, 16 * s};
        case PopupPart::Title: return {inside.x, inside.y + 16 * s, inside.width - 22 * s, 14 * s};
        case PopupPart::Frame: return frame;
        default: return window;
        }
    }
    std::optional<qv_rect> GetAnchorRect() const override { return Place(anchor); }
    void SetClosed() override {}

    qv_rect box, anchor;
    CColorValue color = CColorValue(ColorKind::RGB, {1, 0.95f, 0.6f});
    std::u16string subject = u"Subject", title = u"Author [today]";
    TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    Editor editor;

private:
    void Layout(const ControlLook& look) override
    {
        layout->SetLook(look);
        layout->SetTextFormat(GetPartRect(PopupPart::Text), 0, {}, {});
        // The scale is passed on here, where TextBox puts it into the font size instead.
        layout->LayoutPlainText(u"What somebody has to say about this page, in several lines.", scale);
    }
};

// A calendar that shows one fixed month whatever the day or the settings of the machine. The
// constructor fills in the texts once, and a placement only moves and scales the grid.
class Calendar final : public Control<IControlCalendar, ControlKind::Calendar> {
public:
    explicit Calendar(const qv_point& place) : corner(place)
    {
        // Comes before the day names are asked for, as they depend on it.
        locale.SetLocaleId(1031);
        // One row for the names of the days and six for the weeks, so `texts` gets 7 and then 42
        // entries, row by row.
        grid.rows = grid.columns = 7;
        // Row first, then column, and the names are row 0. The 12th is cell 16 of the days, which
        // is column 2 of the third week, and so row 3.
        grid.today = {3, 2};
        grid.selected = {2, 4};
        grid.hovered = {5, 5};
        // The numbers asked for are 2 to 7 and then 1, which puts Monday first. The cells below
        // count on this, with the 1st in the sixth column.
        for (std::uint32_t day = 1; day <= 7; ++day) grid.texts.push_back(locale.GetDayName(day % 7 + 1, true));
        // August 2026 begins on a Saturday.
        for (int cell = 0; cell < 42; ++cell) {
            // Fills up with days of the months before and after. Cell 0 gives -4 and shows 27,
            // cell 5 is the 1st, cell 35 the 31st, and cell 36 gives 32 and shows 1. Adding 31 is
            // right because July has as many days.
            const int day = cell - 4, shown = day < 1 ? day + 31 : day > 31 ? day - 31 : day;
            std::u16string text;
            // Days below 10 get no leading zero.
            if (shown > 9) text += char16_t(u'0' + shown / 10);
            text += char16_t(u'0' + shown % 10);
            grid.texts.push_back(text);
        }
    }
    bool IsOpen() const override { return is_open; }
    // The title fills the gap between the buttons: it starts at 24 and ends at 176, where the next
    // one begins. The rows leave 4 between them, with the grid from 28 to 162 and today's line
    // from 166.
    qv_rect GetPartRect(CalendarPart part) const override
    {
        switch (part) {
        case CalendarPart::Previous: return Place({corner.x + 4, corner.y + 4, 20, 20});
        case CalendarPart::Next: return Place({corner.x + 176, corner.y + 4, 20, 20});
        case CalendarPart::Title: return Place({corner.x + 24, corner.y + 4, 152, 20});
        case CalendarPart::Today: return Place({corner.x + 4, corner.y + 166, 192, 20});
        default: return Place({corner.x, corner.y, 200, 190});
        }
    }
    const std::u16string& GetTitleText() const override { return title; }
    const std::u16string& GetTodayText() const override { return today; }
    const CalendarGrid& GetGrid() const override { return grid; }
    CalendarView GetView() const override { return CalendarView::Days; }
    qv_datetime GetDate() const override { return {2026, 8, 14}; }
    const OS::ILocale& GetLocale() const override { return locale; }

    qv_point corner;
    bool is_open = true;
    std::u16string title = u"August 2026", today = u"12.8.2026";
    CalendarGrid grid;
    OS::CSysLocale locale;

private:
    // The grid has no place before the first SetPlacement. Cells are a seventh of it each way, so
    // their sizes are fractions: about 27.4 by 19.1 at scale 1.
    void Layout(const ControlLook&) override
    {
        grid.rect = Place({corner.x + 4, corner.y + 28, 192, 134});
        grid.cell_size = {grid.rect.width / 7, grid.rect.height / 7};
    }
};

// Text of a page while it is edited. The places come from the text object and the view, not from a
// box.
class PageText final : public Control<IControlRCText, ControlKind::PageText> {
public:
    // The layout is made from the same object that GetRichObject returns, so the two belong
    // together.
    explicit PageText(const ISmartPtr<Content::IObjectTrunk>& object)
        : text(object),
          layout(CreateRichContentTextLayout(object))
    {}
    Content::IObjectTrunk& GetRichObject() const override { return *text; }
    Viewer::IRichTextEditor& GetTextEditor() override { return editor; }
    ITextLayout* GetTextLayout() const override { return layout.Get(); }
    // Leads from the coordinates of the text through those of the page to the device, so the
    // object's matrix has to come first.
    qv_matrix GetDeviceMatrix() const override { return text->GetMatrix() * view; }
    qv_point GetMoveOffset() const override { return offset; }
    Graphics::ShapeStyle GetFrameFill() const override { return {.color = color, .opacity = opacity}; }
    Graphics::ShapeStyle GetFrameLine() const override { return {.color = color, .opacity = opacity, .strokes = true}; }
    void DrawMoveHandle(Graphics::IDrawingContextEx&, const qv_point&, double) override {}

    ISmartPtr<Content::IObjectTrunk> text;
    TextLayoutPtr layout;
    Editor editor;
    qv_matrix view;
    qv_point offset;
    CColorValue color = CColorValue::FromBytes(ColorKind::RGB8, {0, 0, 200});
    // The frame's filling and its line both use this. At 0 neither can be seen, until a test
    // raises it.
    double opacity = 0;

private:
    // Replaces the one of Control altogether: only the view is kept, no placement is counted, the
    // scale stays 1 and Layout is not called.
    void SetPlacement(const qv_matrix& matrix, const qv_rect&, const ControlLook&) override { view = matrix; }
};

// The base of the notes that are drawn while somebody works on them. The kind is given at
// construction, since one class can stand for several kinds of the same shape.
template<class Interface>
class Note : public CRefCounter<Interface> {
public:
    explicit Note(Viewer::DynNoteKind note_kind) : kind(note_kind) {}
    Viewer::DynNoteKind GetNoteKind() const override { return kind; }
    bool IsVisible() const override { return true; }

    Viewer::DynNoteKind kind;
};

class TextMark final : public Note<Viewer::IDynTextMarkup> {
public:
    using Note::Note;
    Graphics::RegionPtr GetRegion() const override { return region; }
    CColorValue GetColor() const override { return color; }

    // Made anew for each mark, so filling the region of one leaves the others as they are.
    ISmartPtr<Graphics::CRegion> region = MakeRef<Graphics::CRegion>();
    CColorValue color = CColorValue::FromBytes(ColorKind::RGB8, {255, 0, 0});
};

// A fixed look for all shapes: an opaque blue line and a green filling with an alpha of 100 out of
// 255, through which about three fifths of the background show. Only the dashes can be changed.
template<class Interface>
class Path : public Note<Interface> {
public:
    using Note<Interface>::Note;
    double GetLineWidth() const override { return 3; }
    Graphics::DashCode GetLineStyle() const override { return dash; }
    CColorValue GetStrokeColor() const override { return CColorValue::FromBytes(ColorKind::RGBA8, {0, 0, 200, 255}); }
    CColorValue GetFillColor() const override { return CColorValue::FromBytes(ColorKind::RGBA8, {0, 200, 0, 100}); }

    Graphics::DashCode dash = Graphics::DashCode::Solid;
};

class Line final : public Path<Viewer::IDynLine> {
public:
    using Path::Path;
    qv_point GetStartPoint() const override { return from; }
    qv_point GetEndPoint() const override { return to; }
    qv_point from, to;
};

class Box final : public Path<Viewer::IDynBox> {
public:
    using Path::Path;
    qv_rect GetRect() const override { return rect; }
    qv_rect rect;
};

// Corners in a vector that the caller may also fill directly. Indexes are not checked.
class Polyline final : public Path<Viewer::IDynPolyline> {
public:
    using Path::Path;
    bool IsClosed() const override { return is_closed; }
    std::uint32_t GetCount() const override { return std::uint32_t(points.size()); }
    qv_point GetPoint(std::uint32_t index) const override { return points[index]; }
    void SetPoint(std::uint32_t index, const qv_point& point) override { points[index] = point; }
    // An index equal to the count appends, and a larger one is not allowed. RemovePoint needs one
    // below the count.
    void InsertPoint(std::uint32_t index, const qv_point& point) override
    {
        points.insert(points.begin() + index, point);
    }
    void RemovePoint(std::uint32_t index) override { points.erase(points.begin() + index); }

    std::vector<qv_point> points;
    bool is_closed = false;
};

} // namespace StandIns
