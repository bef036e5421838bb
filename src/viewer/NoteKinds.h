// Notes of a viewer as hosts make and change them. They are no part of the document. What drawing asks for stands in
// `graphics/appearance/Notes.h`.
//
// Places are units of the page as it is shown at zoom 1. Changes of geometry and colours show after `NotifyChanged`.
#pragma once

#include "graphics/appearance/Notes.h"
#include "platform/graphics/Ink.h"

namespace QV::Viewer {

/// The window with the text of a note. Changes show at once while it is open.
class IDynPopup : public IRefObject {
public:
    virtual bool IsOpen() const = 0;
    virtual void SetOpen(bool open) = 0;
    virtual std::u16string GetTitle() const = 0;
    virtual void SetTitle(std::u16string_view title) = 0;
    virtual std::u16string GetText() const = 0;
    virtual void SetText(std::u16string_view text) = 0;
    virtual CColorValue GetColor() const = 0;
    virtual void SetColor(const CColorValue& color) = 0;
    virtual qv_rect GetRect() const = 0;
    virtual void SetRect(const qv_rect& rect) = 0;
    /// Null once the note is gone.
    virtual DynNotePtr GetNote() const = 0;

protected:
    ~IDynPopup() = default;
};

/// What all notes have: ask each for it with `QueryInterface`.
class IDynNoteEx {
public:
    virtual std::uint32_t GetPage() const = 0;
    virtual std::u16string GetContents() const = 0;
    virtual void SetContents(std::u16string_view text) = 0;
    virtual void SetVisible(bool visible) = 0;
    /// Null without one.
    virtual ISmartPtr<IDynPopup> GetPopup() const = 0;
    /// Gives it a new window, closed and without text, or only takes the old one away.
    virtual void ResetPopup(bool remove_only) = 0;
    virtual bool HitTest(const qv_point& point) = 0;
    virtual qv_rect GetBounds() = 0;
    virtual void NotifyChanged() = 0;

protected:
    ~IDynNoteEx() = default;
};

class IDynStickyNoteEx : public IDynStickyNote {
public:
    virtual qv_point GetPosition() const = 0;
    virtual void SetPosition(const qv_point& position) = 0;
    /// Null brings back the usual one. `hot_spot`, in its pixels, lies at the position. Code 0x4007 without a
    /// resolution.
    virtual void SetIcon(Graphics::IBitmapDataEx* icon, std::uint32_t dots_per_inch, const qv_point& hot_spot) = 0;

protected:
    ~IDynStickyNoteEx() = default;
};

class IDynTextMarkupEx : public IDynTextMarkup {
public:
    /// It is copied.
    virtual void SetRegion(const Graphics::IRegion& region) = 0;
    virtual void SetColor(const CColorValue& color) = 0;

protected:
    ~IDynTextMarkupEx() = default;
};

/// The pen of lines, boxes and polylines, for `QueryInterface`.
class IDynPathStyle {
public:
    virtual void SetLineWidth(double width) = 0;
    virtual void SetLineStyle(Graphics::DashCode style) = 0;
    virtual void SetStrokeColor(const CColorValue& color) = 0;
    virtual void SetFillColor(const CColorValue& color) = 0;

protected:
    ~IDynPathStyle() = default;
};

class IDynLineEx : public IDynLine {
public:
    virtual void SetStartPoint(const qv_point& point) = 0;
    virtual void SetEndPoint(const qv_point& point) = 0;

protected:
    ~IDynLineEx() = default;
};

class IDynBoxEx : public IDynBox {
public:
    virtual void SetRect(const qv_rect& rect) = 0;

protected:
    ~IDynBoxEx() = default;
};

class IDynPolylineEx : public IDynPolyline {
public:
    virtual void SetClosed(bool closed) = 0;

protected:
    ~IDynPolylineEx() = default;
};

class IDynInkEx : public IDynInk {
public:
    /// Empty at first.
    virtual ISmartPtr<Graphics::IInkImageEx> GetInk() = 0;
    virtual void SetInk(Graphics::IInkImageEx* ink) = 0;

protected:
    ~IDynInkEx() = default;
};

class IDynStampEx : public IDynStamp {
public:
    virtual qv_rect GetRect() const = 0;
    virtual void SetRect(const qv_rect& rect) = 0;
    virtual void SetImage(Graphics::IBitmapDataEx* image) = 0;

protected:
    ~IDynStampEx() = default;
};

/// How the windows of notes behave; hosts know the numbers.
enum class NotePopupMode : std::uint32_t { /** One is open at a time. */ One = 1, Read = 2, Write = 3 };

/// The notes of a viewer. Kinds are masks of `DynNoteKind`; whatever can be edited is shown, so that setting one mask
/// may widen the other.
class IDynNotes {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual DynNotePtr GetNote(std::uint32_t index) const = 0;
    virtual std::uint32_t GetShownKinds() const = 0;
    virtual void SetShownKinds(std::uint32_t kinds) = 0;
    virtual std::uint32_t GetEditableKinds() const = 0;
    virtual void SetEditableKinds(std::uint32_t kinds) = 0;
    virtual NotePopupMode GetPopupMode() const = 0;
    virtual void SetPopupMode(NotePopupMode mode) = 0;
    /// The first one of a page, or the one behind `after`; null at the end.
    virtual DynNotePtr FindNextNote(std::uint32_t page, const IDynNote* after) const = 0;
    /// Code 0x4008 for what is no kind.
    virtual DynNotePtr CreateNote(std::uint32_t page, DynNoteKind kind) = 0;
    virtual void RemoveNote(IDynNote& note) = 0;
    virtual void RemovePageNotes(std::uint32_t page) = 0;
    virtual void RemoveAll() = 0;

protected:
    ~IDynNotes() = default;
};

} // namespace QV::Viewer
