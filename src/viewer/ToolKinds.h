// Tools as their hosts see them: what each kind adds to `IToolState`.
//
// A tool tells its steps with `ToolEvent`, and the host asks `GetActivity` which one it is. Each interface lists its
// own. A step that the host refuses isn't done, and the tool finishes.
#pragma once

#include "pdf/annots/Annots.h"
#include "platform/graphics/Ink.h"
#include "platform/graphics/Region.h"
#include "viewer/Tools.h"

namespace QV::Content {
class IObjectTrunk;
class IRichContent;
} // namespace QV::Content
namespace QV::Graphics {
class IBitmapData;
class IBitmapDataEx;
class IDrawingContext;
} // namespace QV::Graphics
namespace QV::XHTML {
class ITextBox;
}

namespace QV::Viewer {

class ITrackerStyle;

/// Selects text. What is selected is the canvas's highlight.
class IToolTextSelect : public IToolState {
public:
    /// Hosts know the numbers.
    enum Activity : std::uint32_t {
        Begun = 2,
        /** Something is selected. */ Completed = 3,
        Changed = 20,
        HandleTaken = 21,
        /** A press while nothing is selected. */ AboutToBegin = 22
    };

    virtual bool GetIgnoreDoubleClick() const = 0;
    virtual void SetIgnoreDoubleClick(bool on) = 0;
    /// A press selects the character under it at once.
    virtual bool GetWordMode() const = 0;
    virtual void SetWordMode(bool on) = 0;
    /// See `PDF::Content::TextOption`. Counts from the next page on.
    virtual std::uint32_t GetTextFlags() const = 0;
    virtual void SetTextFlags(std::uint32_t flags) = 0;
    /// Where it was pressed, on the page.
    virtual qv_point GetBeginPoint() const = 0;
    virtual std::u16string GetSelectedText() const = 0;
    /// On the page as it is shown at zoom 1; null without a selection.
    virtual Graphics::RegionPtr GetSelectionRegion() const = 0;
    /// In word mode: the press lies nearer to the end of the character.
    virtual bool IsEndInSecondHalf() const = 0;

protected:
    ~IToolTextSelect() = default;
};

enum class TrackerShape : std::uint32_t {
    Rectangle = 1,
    Ellipse = 2,
    Line = 3,
    // These show where the pointer is.
    SquareMarker = 6,
    CircleMarker = 7,
    CrossMarker = 8
};

/// Drags a shape over a page and tells where; what becomes of it is the host's matter. What it draws can only be chosen
/// before the first drag, else code 0x4008; the colour at any time.
class IToolTracker : public IToolState {
public:
    enum Activity : std::uint32_t { Begun = 2, /** The points are gone afterwards. */ Completed = 3, Moved = 10 };

    virtual TrackerShape GetShape() const = 0;
    virtual void SetShape(TrackerShape shape) = 0;
    /// In pixels, here and below.
    virtual double GetLineWidth() const = 0;
    virtual void SetLineWidth(double width) = 0;
    virtual double GetMarkerSize() const = 0;
    virtual void SetMarkerSize(double size) = 0;
    virtual CColorValue GetColor() const = 0;
    virtual void SetColor(const CColorValue& color) = 0;
    /// On the page as it is shown at zoom 1; (-1, -1) while nothing is dragged.
    virtual qv_point GetStartPoint() const = 0;
    virtual qv_point GetEndPoint() const = 0;

protected:
    ~IToolTracker() = default;
};

/// Keeps rectangles on one page, one of which can be selected, moved and resized. They count on the page as it is shown
/// at zoom 1, here and in all tools below.
class IToolRectMark : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** A press beside the selected one. */ Begun = 2,
        /** All are gone, and the page may be another one. */ Cleared = 5,
        Selected = 53,
        Added = 54,
        Edited = 55
    };

    virtual ITrackerStyle& GetTracker() = 0;
    /// A drag beside them makes a new one.
    virtual bool GetCreationEnabled() const = 0;
    virtual void SetCreationEnabled(bool on) = 0;
    /// Is stretched over each; null for none.
    virtual void SetMarkBitmap(Graphics::IBitmapData* picture) = 0;
    virtual std::uint32_t GetRectCount() const = 0;
    /// Code 0x4003 for an index that isn't there, here and when one is removed.
    virtual qv_rect GetRect(std::uint32_t index) const = 0;
    /// -1 for none.
    virtual std::int32_t GetSelected() const = 0;
    virtual void SetSelected(std::int32_t index) = 0;
    /// The first one goes to the current page, all others to where that is.
    virtual void AddRect(const qv_rect& rect) = 0;
    virtual void RemoveRect(std::uint32_t index) = 0;
    virtual void Clear() = 0;

protected:
    ~IToolRectMark() = default;
};

/// Chooses a part of a page. The document stays as it is.
class IToolCropper : public IToolState {
public:
    enum Activity : std::uint32_t { Begun = 2, Completed = 3, PageChanged = 5 };

    virtual ITrackerStyle& GetTracker() = 0;
    virtual qv_rect GetCropRect() const = 0;
    /// Only what lies on the page counts. Code 0x4003 without a page.
    virtual void SetCropRect(const qv_rect& rect) = 0;

protected:
    ~IToolCropper() = default;
};

/// The same, and makes a picture of it as the view shows it. Code 0x4008 without a page or a part of it.
class IToolSnapshot : public IToolCropper {
public:
    enum SnapshotActivity : std::uint32_t { /** In place of `Completed`. */ AreaChosen = 15 };

    /// Null for one that would be too large.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap() = 0;
    virtual void RenderTo(Graphics::IDrawingContext* context) = 0;

protected:
    ~IToolSnapshot() = default;
};

/// A frame on a page, and a magnified picture of what lies in it, which the host shows wherever it wants to.
class IToolLens : public IToolState {
public:
    enum Activity : std::uint32_t { Begun = 2, Moved = 12, /** It has another size or page. */ Placed = 13 };

    virtual ITrackerStyle& GetTracker() = 0;
    virtual double GetMagnification() const = 0;
    /// Code 0x4007 below 1.
    virtual void SetMagnification(double factor) = 0;
    /// Of the picture, in pixels. Code 0x4007 below 1.
    virtual void SetLensSize(std::int32_t width, std::int32_t height) = 0;
    /// Null for the middle of the page. Code 0x4008 without a page.
    virtual void CenterLens(const qv_point* point) = 0;
    virtual qv_rect GetLensRect() const = 0;
    /// Code 0x4008 without a document, here and below.
    virtual ISmartPtr<Graphics::IBitmapDataEx> CreateBitmap() = 0;
    virtual void RenderTo(Graphics::IDrawingContext* context) = 0;

protected:
    ~IToolLens() = default;
};

/// Places a box with formatted text on a page, and edits it there. What is done with it then is the host's matter.
class IToolTextBox : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** A press beside it, without a box. */ Begun = 2,
        /** The same with a box, which is finished. Also before the tool goes, and before the document is saved. */
        Completed = 3,
        /** A new box is drawn, or a click wants one of usual size: the host hands one over. */
        Wanted = 48,
        /** It was moved or resized. */ Edited = 49
    };

    virtual ITrackerStyle& GetTracker() = 0;
    virtual bool GetCreationEnabled() const = 0;
    virtual void SetCreationEnabled(bool on) = 0;
    virtual bool GetEditable() const = 0;
    virtual void SetEditable(bool on) = 0;
    virtual bool GetWordWrap() const = 0;
    virtual void SetWordWrap(bool on) = 0;
    virtual ISmartPtr<XHTML::ITextBox> GetTextBox() const = 0;
    /// Null ends the editing. Code 0x4008 without a page.
    virtual void SetTextBox(XHTML::ITextBox* box) = 0;
    /// Null without a box.
    virtual IRichTextEditor* GetEditor() = 0;
    virtual qv_rect GetRect() const = 0;
    virtual void SetRect(const qv_rect& rect) = 0;
    /// After changes of the box.
    virtual void Refresh() = 0;

protected:
    ~IToolTextBox() = default;
};

/// Selects annotations of one page, and moves and resizes them together. While a change of the selection is told,
/// nothing can be selected: code 0x4008.
class IToolAnnot : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** There was no selection before. */ Begun = 2,
        /** Something was moved or resized. */ Edited = 3,
        PageChanged = 5,
        SelectionChanged = 30,
        // These are about to be done.
        Move = 31,
        Resize = 32
    };
    /// What a change of the selection means for one annotation.
    enum class Change : std::uint32_t { None = 0, Added = 1, Removed = 2 };

    virtual ITrackerStyle& GetTracker() = 0;
    /// Several can be selected, by Control and by dragging a frame.
    virtual bool GetMultiSelect() const = 0;
    virtual void SetMultiSelect(bool on) = 0;
    /// The kinds that it takes, one bit each. Hidden ones get a frame meanwhile.
    virtual std::uint32_t GetAnnotMask() const = 0;
    virtual void SetAnnotMask(std::uint32_t mask) = 0;

    virtual std::uint32_t GetSelectedCount() const = 0;
    /// Code 0x4003 for an index that isn't there, here and below.
    virtual ISmartPtr<PDF::IAnnot> GetSelected(std::uint32_t index) const = 0;
    virtual Change GetSelectedChange(std::uint32_t index) const = 0;
    /// The one that was clicked last among several; -1 for none.
    virtual std::int32_t GetPrimaryIndex() const = 0;
    /// Code 0x4008 without a page, and for annotations of other pages.
    virtual void SelectAnnot(PDF::IAnnot& annotation) = 0;
    virtual void DeselectAnnot(const PDF::IAnnot& annotation) = 0;
    /// On the page as it is shown at zoom 1; empty without a selection.
    virtual qv_rect GetSelectionRect() const = 0;
    /// What `Move` and `Resize` will do, with the way to that page.
    virtual qv_matrix GetTransform() const = 0;

protected:
    ~IToolAnnot() = default;
};

/// Draws strokes into an ink annotation, which the host hands over when it hears `Begun`.
class IToolInk : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** A press on a page, which is the tool's now. */ Begun = 2,
        Completed = 3,
        /** A stroke was added, and can still be changed. */ StrokeAdded = 75
    };

    /// Of the frame around the annotation.
    virtual ITrackerStyle& GetTrackerStyle() = 0;
    virtual bool GetFrameShown() const = 0;
    virtual void SetFrameShown(bool on) = 0;
    /// The average of the last moments, from 0 to 1; 0 without a pen.
    virtual double GetPressure() const = 0;
    /// How wide the line is with full pressure while it is drawn, at most 100; 0 leaves it to the annotation.
    virtual std::uint32_t GetPressureWidth() const = 0;
    virtual void SetPressureWidth(std::uint32_t width) = 0;
    /// Null for none; another page lets go of it.
    virtual ISmartPtr<PDF::IAnnot> GetAnnot() const = 0;
    /// Code 0x4007 for one that is no ink, 0x4008 for one of another page, and while a stroke is drawn.
    virtual void SetAnnot(PDF::IAnnot& annotation) = 0;
    /// Where the pointer was last, on the page as it is shown at zoom 1.
    virtual qv_point GetPagePoint() const = 0;

protected:
    ~IToolInk() = default;
};

/// Erases ink annotations, those that the host adds when it hears `Begun`.
class IToolEraser : public IToolState {
public:
    enum Activity : std::uint32_t { Begun = 2, /** Something was erased. */ Completed = 3 };

    /// Of the frames around the annotations.
    virtual ITrackerStyle& GetTracker() = 0;
    virtual bool GetFramesShown() const = 0;
    virtual void SetFramesShown(bool on) = 0;
    /// In units of the page.
    virtual double GetWidth() const = 0;
    virtual void SetWidth(double width) = 0;
    virtual std::uint32_t GetInkCount() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual ISmartPtr<PDF::IAnnot> GetInk(std::uint32_t index) const = 0;
    /// Until the page changes. Codes as for `IToolInk::SetAnnot`.
    virtual void AddInk(PDF::IAnnot& ink) = 0;
    virtual qv_point GetPagePoint() const = 0;

protected:
    ~IToolEraser() = default;
};

/// Draws and edits lines, rectangles, ellipses, polygons and polylines. Each click adds a point to the latter two, and
/// a double click ends them.
class IToolShape : public IToolState {
public:
    enum Activity : std::uint32_t {
        Begun = 2,
        /** A new shape is drawn. */ Completed = 3,
        /** It was moved or changed. */ Edited = 50,
        /** A new shape begins: the host makes the annotation and hands it over. */ Wanted = 51,
        /** Too little was drawn for a shape. The host may remove what it has made for it. */ TooSmall = 52
    };

    virtual ITrackerStyle& GetTracker() = 0;
    virtual ISmartPtr<PDF::IAnnot> GetAnnot() const = 0;
    /// Null for none. Code 0x4008 for other kinds and for annotations of other pages.
    virtual void SetAnnot(PDF::IAnnot* annotation) = 0;
    /// Ends a new shape. False, and it is given up, when it has too few points.
    virtual bool CommitShape() = 0;
    virtual qv_point GetPagePoint() const = 0;

protected:
    ~IToolShape() = default;
};

/// Makes text boxes of the page, and edits them in place.
class IToolFreeText : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** A press beside the text. */ Begun = 2,
        /** A new one has its place. */ Completed = 3,
        /** It was moved or resized. */ Edited = 40,
        /** Its text is about to be written, see `GetText`. */ TextChanged = 41,
        /** A box is drawn, or a click wants a usual one: the host makes the annotation and hands it over. */
        Wanted = 42
    };

    /// A drag beside the text draws a box for a new one.
    virtual bool GetAutoCreate() const = 0;
    virtual void SetAutoCreate(bool on) = 0;
    virtual ITrackerStyle& GetTracker() = 0;
    virtual ISmartPtr<PDF::IAnnot> GetAnnotation() const = 0;
    /// Null ends the editing. The same one again when it looks different now. Codes: 0x4007 for other kinds, 0x4008 for
    /// annotations of other pages.
    virtual void SetAnnotation(PDF::IAnnot* annotation) = 0;
    /// Null while nothing is edited.
    virtual IRichTextEditor* GetTextEditor() = 0;
    virtual std::u16string GetText() const = 0;
    /// On the page as it is shown at zoom 1.
    virtual qv_point GetPressPoint() const = 0;

protected:
    ~IToolFreeText() = default;
};

/// Writes with a pen on a page, into a picture of its own. The host takes that when it hears `Completed`, and resets
/// the tool.
class IToolStylus : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** There is a new picture. */ Begun = 2,
        /** A press beside a picture with strokes. Also before the tool goes, and before the document is saved. */
        Completed = 3,
        StrokeBegun = 60,
        StrokeEnded = 61,
        Erased = 80
    };

    /// Null for none.
    virtual ISmartPtr<Graphics::IInkImageEx> GetInkImage() const = 0;
    virtual ITrackerStyle& GetTracker() = 0;
    /// On the page as it is shown at zoom 1. Code 0x4008 without a picture.
    virtual qv_rect GetInkBounds() const = 0;
    virtual void SetInkBounds(const qv_rect& bounds) = 0;
    /// See `IToolInk`, but in the picture's units and without a limit.
    virtual std::uint32_t GetPressureWidth() const = 0;
    virtual void SetPressureWidth(std::uint32_t width) = 0;
    /// A change ends the stroke that is being drawn.
    virtual bool GetEraseMode() const = 0;
    virtual void SetEraseMode(bool on) = 0;
    /// In units of the page, from 10 to 1000.
    virtual double GetEraserSize() const = 0;
    virtual void SetEraserSize(double size) = 0;
    virtual qv_point GetPointerPosition() const = 0;

protected:
    ~IToolStylus() = default;
};

/// Hosts store the numbers. The second group inserts something: the tool tells where, and the host makes it.
enum class ContentMode : std::uint32_t {
    /** Selects, moves, resizes and turns objects. */ Select = 1,
    InsertPoint = 2,
    InsertRectangle = 3,
    InsertLine = 4,
    InsertEllipse = 5,
    /** The host makes an empty shape when it is pressed. */ DrawShape = 6,
    // These need one object that is selected.
    EditText = 7,
    EditPath = 8,
    EditShape = 9,
    /** Gives a composite another size, instead of stretching it. */ EditComposite = 10
};

/// What presses do in `ContentMode::Select`.
namespace SelectOption {
/// The tool goes to the page that is pressed.
constexpr std::uint32_t FollowsPress = 1;
constexpr std::uint32_t Selects = 2;
/// Composites are looked into, and groups are.
constexpr std::uint32_t InsideComposites = 4;
constexpr std::uint32_t InsideGroups = 8;
/// A drag beside all objects selects by a frame, and with the last one only what lies wholly inside.
constexpr std::uint32_t Frames = 0x10;
constexpr std::uint32_t WhollyInside = 0x20;
} // namespace SelectOption

/// Edits the objects of one page. Points count on the page as it is shown at zoom 1.
class IToolPageContent : public IToolState {
public:
    enum Activity : std::uint32_t {
        /** A press where something is to be inserted. */ Begun = 2,
        /** It can be inserted, or a shape is drawn. The points are the corners of a marked rectangle. */ Completed = 3,
        PageChanged = 5,
        DoubleClicked = 0x3F,
        SelectionChanged = 0x40,
        Edited = 0x41,
        TextOpened = 0x42,
        TextClosed = 0x43,
        // Clicks beside what is edited.
        BesideText = 0x44,
        BesideShape = 0x45,
        ShapeWanted = 0x46,
        FigureEdited = 0x47,
        ShapeEdited = 0x48,
        /** Nothing is selected any more, so that `Select` is the mode again. */ ModeEnded = 0x49,
        AboutToEdit = 0x4A
    };

    virtual ITrackerStyle& GetTracker() = 0;
    /// Null without a page.
    virtual ISmartPtr<Content::IRichContent> GetPageContent() const = 0;
    /// Null unless a text is edited.
    virtual IRichTextEditor* GetTextEditor() = 0;
    virtual bool GetMultiSelect() const = 0;
    /// Only the object that was selected last stays so.
    virtual void SetMultiSelect(bool on) = 0;
    virtual ContentMode GetMode() const = 0;
    /// Code 0x4008 when the selection isn't what the mode needs.
    virtual void SetMode(ContentMode mode) = 0;
    /// See `SelectOption`.
    virtual std::uint32_t GetOptions() const = 0;
    virtual void SetOptions(std::uint32_t options) = 0;
    /// For reading the next page, see `IDocumentProvider::GetPageContent`.
    virtual std::uint32_t GetContentFlags() const = 0;
    virtual void SetContentFlags(std::uint32_t flags) = 0;
    /// Edits can be undone.
    virtual bool IsUndoRecording() const = 0;
    virtual void SetUndoRecording(bool on) = 0;
    virtual qv_point GetPressPoint() const = 0;
    virtual qv_point GetCurrentPoint() const = 0;
    /// Draws the page anew, or only what lies over it.
    virtual void Invalidate(bool page) = 0;

    virtual std::uint32_t GetSelectionCount() const = 0;
    /// The last one; -1 for none.
    virtual std::int32_t GetFocusIndex() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual ISmartPtr<Content::IObjectTrunk> GetSelected(std::uint32_t index) const = 0;
    /// Adds an object, or takes it away. With `focus` one that is there already becomes the last one. Code 0x4008 for
    /// objects of other pages and for those that are gone.
    virtual void Select(Content::IObjectTrunk& object, bool add, bool focus) = 0;
    virtual void ClearSelection(bool keep_focus) = 0;

protected:
    ~IToolPageContent() = default;
};

} // namespace QV::Viewer
