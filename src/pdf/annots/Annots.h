// The annotations of a page, as hosts hold them. What single kinds add stands in headers of their own: ask for it with
// `QueryInterface`.
#pragma once

#include "base/DateTime.h"
#include "base/Matrix.h"
#include "base/RefObject.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IAssociatedFiles;
class IFormField;
class ILayer;
class IPDFActions;
class IReplies;
class IRichValue;
class IWidget;
class IXOForm;

/// Texts that an annotation doesn't have are nothing, which is not the same as empty ones. Setters write only what
/// differs from what is there, so that nothing counts as changed without need.
class IAnnot : public IRefObject {
public:
    /// One bit, see `AnnotationTypes.h`; 0 for a kind that isn't known.
    virtual std::uint32_t GetType() const = 0;
    /// Whether it may have an author, a window for its text, and answers; then it is an `IMarkupAnnot`.
    virtual bool IsMarkup() const = 0;
    virtual std::optional<std::u16string> GetContents() const = 0;
    /// Takes formatting away, too: see `IMarkupAnnot::GetRichText`.
    virtual void SetContents(std::u16string_view text) = 0;
    /// Tells it apart from the others of its page.
    virtual std::optional<std::u16string> GetName() const = 0;
    virtual void SetName(std::u16string_view name) = 0;
    /// See `AnnotFlag` in `pdf/core/AnnotationTypes.h`.
    virtual std::uint32_t GetFlags() const = 0;
    virtual void SetFlags(std::uint32_t flags) = 0;
    /// From 0 to 1, else code 0x4007.
    virtual double GetOpacity() const = 0;
    virtual void SetOpacity(double opacity) = 0;
    /// The layer, or rule about layers, that it belongs to; null when it always shows.
    virtual ISmartPtr<ILayer> GetOptionalContent() const = 0;
    virtual void SetOptionalContent(ILayer* layer) = 0;
    /// Its place in the tree of logical structure; -1 for none.
    virtual std::int32_t GetStructParent() const = 0;
    virtual void SetStructParent(std::int32_t key) = 0;
    virtual ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const = 0;

    /// Nothing when it has no place yet.
    virtual std::optional<qv_rect> GetRect() const = 0;
    /// The points of lines, polygons, ink and marks on text stay where they are: move these by `TransformRect`.
    virtual void SetRect(const qv_rect& rect) = 0;
    /// Moves, turns or scales it with all that belongs to it. Code 0x4008 without a place.
    virtual void TransformRect(const qv_matrix& matrix) = 0;
    /// Nothing for none, and for a text that is no date.
    virtual std::optional<qv_datetime> GetModDate() const = 0;
    virtual void SetModDate(const qv_datetime& date) = 0;

    /// Shows it as this form from now on. With `fit` it gets the form's size, and keeps the corner that is the upper
    /// left one on the screen; the form is turned with the page. Code 0x4008 for a form of another document.
    virtual void SetAppearance(IXOForm& form, bool fit) = 0;
    /// What the file holds for its present state, or null.
    virtual ISmartPtr<IXOForm> GetAppearance() const = 0;
    /// Draws it anew from what it says and stores that, so that every program shows the same. Code 0x4008 for what
    /// can't be drawn.
    virtual void UpdateAppearance() = 0;

    /// What happens on an event of an annotation, see `ActionTrigger`. Code 0x4007 for others.
    virtual ISmartPtr<IPDFActions> GetActions(std::uint32_t trigger) = 0;

protected:
    ~IAnnot() = default;
};

class IPopup;

/// One that a person has put there to say something.
class IMarkupAnnot : public IAnnot {
public:
    /// The window for its text; null when there is none.
    virtual ISmartPtr<IPopup> GetPopup() const = 0;
    /// Of kind Gray, RGB, CMYK, or None.
    virtual CColorValue GetColor() const = 0;
    /// None takes it away.
    virtual void SetColor(const CColorValue& color) = 0;
    virtual std::optional<std::u16string> GetAuthor() const = 0;
    virtual void SetAuthor(std::u16string_view name) = 0;
    virtual std::optional<std::u16string> GetSubject() const = 0;
    virtual void SetSubject(std::u16string_view subject) = 0;
    /// Its text with formatting; see `RichValue.h`.
    virtual ISmartPtr<IRichValue> GetRichText() = 0;
    virtual std::optional<qv_datetime> GetCreationDate() const = 0;

protected:
    ~IMarkupAnnot() = default;
};

/// The window that shows the text of another annotation, from which it has text, name, date and colour: code 0x4008
/// when that is missing.
class IPopup : public IAnnot {
public:
    virtual bool IsOpen() const = 0;
    virtual void SetOpen(bool open) = 0;
    /// Whose text it shows; null when that is missing.
    virtual ISmartPtr<IAnnot> GetParent() const = 0;
    virtual CColorValue GetColor() const = 0;
    virtual void SetColor(const CColorValue& color) = 0;

protected:
    ~IPopup() = default;
};

/// The annotations of one page, the lowest one first: the last one lies on top. To insert "before" one is to put it
/// just below; without such a neighbour it goes on top.
///
/// Codes: 0x4007 for annotations of other pages or documents and for kinds that an operation refuses; 0x4003 for an
/// index that isn't there, 0x4005 for an entry that is no annotation. What fails has changed nothing.
class IAnnotsEx : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual ISmartPtr<IAnnot> GetItem(std::uint32_t index) = 0;
    /// -1 when it isn't here.
    virtual std::int32_t IndexOf(const IAnnot& annotation) const = 0;
    virtual bool HasName(std::u16string_view name) const = 0;
    /// The topmost one of these kinds under a point of the page, or the next one below `after`; null when there is
    /// none. Whether it is hidden is not asked.
    virtual ISmartPtr<IAnnot> HitTest(const qv_point& point, std::uint32_t mask, const IAnnot* after = nullptr) = 0;
    /// Who answered what, and in which state a review is.
    virtual ISmartPtr<IReplies> GetReplies() = 0;

    /// Without a place or an appearance yet. Windows, widgets and replies are made by other ways.
    virtual ISmartPtr<IAnnot> CreateItem(std::uint32_t type, const IAnnot* before = nullptr) = 0;
    /// Puts an annotation here that stands on no page.
    virtual void InsertItem(IAnnot& annotation, const IAnnot* before = nullptr) = 0;
    virtual void MoveItem(IAnnot& annotation, const IAnnot* before = nullptr) = 0;
    /// Its window and the answers to it go as well, and a field that loses its last widget leaves the form.
    virtual void RemoveItem(IAnnot& annotation) = 0;
    virtual void RemoveItems(std::uint32_t mask) = 0;
    /// Answers the copy of one from any page of the document. It lies as far from the upper left corner as there, and
    /// has a window of its own if that has one.
    virtual ISmartPtr<IAnnot> CopyItem(IAnnot& source, const IAnnot* before = nullptr) = 0;
    /// Gives it a new window for its text, or only takes the old one away.
    virtual void ResetPopup(IAnnot& annotation, bool remove_only = false) = 0;

    /// A place for a form field on this page.
    virtual ISmartPtr<IWidget> CreateWidget(IFormField& field, const IAnnot* before = nullptr) = 0;
    virtual ISmartPtr<IWidget> CopyWidget(IWidget& source, IFormField& field, const IAnnot* before = nullptr) = 0;

protected:
    ~IAnnotsEx() = default;
};

} // namespace QV::PDF
