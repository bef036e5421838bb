// Tools as their hosts see them: what each kind adds to `IToolState`.
//
// A tool tells its steps with `ToolEvent`, and the host asks `GetActivity` which one it is. Each interface lists its
// own. A step that the host refuses isn't done, and the tool finishes.
#pragma once

#include "pdf/annots/Annots.h"
#include "platform/graphics/Ink.h"
#include "platform/graphics/Region.h"
#include "viewer/Tools.h"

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
        /** Nothing was drawn but a point. */ TooSmall = 52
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
        /** A box is drawn: the host makes the annotation and hands it over. */ Wanted = 42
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
        /** A press beside a picture with strokes. */ Completed = 3,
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

} // namespace QV::Viewer
