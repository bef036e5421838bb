// The editor of a text that is shown in place, as the window, the host and those who draw see it.
#pragma once

#include "base/Geometry.h"
#include "platform/text/RichText.h"

#include <optional>

namespace QV::PDF {
class IAnnot;
}

namespace QV::Viewer {

class IDynNote;

struct TextRange {
    std::uint32_t start = 0;
    std::uint32_t end = 0;
    bool operator==(const TextRange&) const = default;
};

/// What the viewer's events say of a text that is edited. Hosts know the numbers.
namespace TextOperation {
constexpr std::uint32_t FocusGained = 1;
constexpr std::uint32_t FocusLost = 2;
// These can be refused.
constexpr std::uint32_t Insert = 3;
constexpr std::uint32_t Delete = 4;
constexpr std::uint32_t Backspace = 5;
/// The caret or the selection has moved.
constexpr std::uint32_t Move = 6;
} // namespace TextOperation

/// Hears of each new place of the caret: the window, which shows it.
class ITextEditorHost {
public:
    /// `by_input` is true after keys and clicks, false after a layout or a change of the focus.
    virtual void OnCaretChanged(bool by_input) = 0;

protected:
    ~ITextEditorHost() = default;
};

/// Belongs to its control; nobody counts it. Positions are UTF-16 units, line breaks one "\r"; code 0x4003 for what
/// lies beyond the text. Each edit is announced to the viewer's events, which may refuse it, or end the control: who
/// edits holds that (`IViewerCanvas::GetHighlight`) meanwhile.
class IRichTextEditor {
public:
    virtual std::u16string GetText() const = 0;
    virtual std::uint32_t GetTextLength() const = 0;
    /// Null for plain text. Edits made there are announced, too.
    virtual XHTML::IRichText* GetRichText() = 0;
    /// For the owner's own use; page text may be dragged while it is set.
    virtual bool GetOwnerFlag() const = 0;
    virtual void SetOwnerFlag(bool flag) = 0;
    virtual bool IsReadOnly() const = 0;

    virtual std::uint32_t GetCaretPos() const = 0;
    /// Ends the selection.
    virtual void SetCaretPos(std::uint32_t position) = 0;
    /// Both are the caret's position when nothing is selected.
    virtual std::uint32_t GetSelectionStart() const = 0;
    virtual std::uint32_t GetSelectionEnd() const = 0;
    /// The caret goes to the end.
    virtual void SetSelection(const TextRange& range) = 0;
    virtual void ClearSelection() = 0;

    /// What is being edited; null when it is something else.
    virtual ISmartPtr<PDF::IAnnot> GetAnnotation() const = 0;
    virtual ISmartPtr<IDynNote> GetDynNote() const = 0;

    /// Not counted; null takes it away.
    virtual void SetHost(ITextEditorHost* host) = 0;
    /// How far the text is scrolled inside its rectangle.
    virtual qv_point GetScrollOffset() const = 0;
    /// In pixels of the view, before it is turned about its upper left corner by the angle in degrees. Empty while no
    /// caret shows.
    virtual qv_rect GetCaretRect() const = 0;
    virtual double GetCaretAngle() const = 0;
    /// Takes the place of the selection, as if it had been typed.
    virtual void InsertText(std::u16string_view text) = 0;
    /// Nothing when it is empty. With `as_shown` it counts what the layout shows, which may have more characters than
    /// the text: those of a mask.
    virtual std::optional<TextRange> GetSelection(bool as_shown) const = 0;
    virtual qv_rect GetTextRect() const = 0;
    /// False without a selection, and for passwords.
    virtual bool CanCopy() const = 0;
    virtual bool CanEdit() const = 0;
    virtual void DeleteSelection() = 0;
    /// To be read elsewhere: the text of a page has blanks and line ends where the page only shows gaps.
    virtual std::u16string GetSelectedText() const = 0;

protected:
    ~IRichTextEditor() = default;
};

} // namespace QV::Viewer
