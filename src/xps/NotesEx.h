// What readers of a package have noted on its pages: highlights, texts and ink.
//
// Changes go into the package at once; nobody but `SetModificationTime` touches the time. Dates are in the time zone of
// the application's settings.
#pragma once

#include "base/DateTime.h"
#include "platform/graphics/Ink.h"
#include "platform/graphics/Region.h"

#include <string>

namespace QV::XPS {

class IDocumentEx;
class IPageEx;

namespace NoteKind {
// The same bits as for notes in PDF files.
constexpr std::uint32_t Text = 1;
constexpr std::uint32_t Highlight = 0x100;
constexpr std::uint32_t Ink = 0x4000;
} // namespace NoteKind

/// Code 0x4008 for a note that was removed.
class IAnnot : public IRefObject {
public:
    /// One of `NoteKind`.
    virtual std::uint32_t GetType() const = 0;
    virtual IDocumentEx& GetDocument() const = 0;
    virtual IPageEx& GetPage() const = 0;
    /// Empty when there is none.
    virtual std::u16string GetId() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetId(std::u16string_view id) = 0;
    virtual bool GetCreationTime(qv_datetime& time) const = 0;
    virtual bool GetModificationTime(qv_datetime& time) const = 0;
    virtual void SetModificationTime(const qv_datetime& time) = 0;
    /// The text on the page that it is about, a box for each character; empty when it is about none.
    virtual Graphics::RegionPtr GetAnchorRegion() = 0;
    /// Code 0x4007 for null.
    virtual void SetAnchorRegion(const Graphics::RegionPtr& region) = 0;
};

class ITextMarkup : public IAnnot {
public:
    /// With alpha; transparent green when nobody has chosen one.
    virtual CColorValue GetColor() const = 0;
    virtual void SetColor(const CColorValue& color) = 0;
};

/// Notes that open beside the page.
class IPopupNote : public IAnnot {
public:
    /// As the host has set it; false for one without width or height.
    virtual bool GetPopupRect(qv_rect& rect) const = 0;
    virtual void SetPopupRect(const qv_rect& rect) = 0;
    virtual bool IsExpanded() const = 0;
    virtual void SetExpanded(bool expanded) = 0;
};

class IStickyNote : public IPopupNote {
public:
    virtual std::u16string GetText() const = 0;
    virtual void SetText(std::u16string_view text) = 0;
};

class IInkNote : public IPopupNote {
public:
    /// As ink files have it, with what was drawn since; null for none.
    virtual StreamPtr GetInkData() = 0;
    virtual void SetInkData(const StreamPtr& data) = 0;
    /// To be changed in place, and written back by `CommitInk`, which can also drop all strokes.
    virtual ISmartPtr<Graphics::IInkImageEx> GetInk() = 0;
    virtual void CommitInk(bool discard) = 0;
};

/// All notes of a package. Pages are counted through all documents, code 0x4003 for one that isn't there.
class IAnnots {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual ISmartPtr<IAnnot> GetAnnotation(std::uint32_t index) const = 0;
    // The one behind `after`, or the first one; null at the end. Code 0x4007 for a note that isn't here.
    virtual ISmartPtr<IAnnot> FindNextOnPage(std::uint32_t page, const IAnnot* after) const = 0;
    virtual ISmartPtr<IAnnot> FindNextOnPageAtPoint(std::uint32_t page, const qv_point& point,
                                                    const IAnnot* after) const = 0;
    /// Null for a kind that pages don't have; code 0x4007 for 0.
    virtual ISmartPtr<IAnnot> CreateAnnotation(std::uint32_t page, std::uint32_t kind) = 0;
    virtual void RemoveAnnotation(IAnnot& annotation) = 0;
    virtual void RemovePageAnnotations(std::uint32_t page) = 0;
    virtual void RemoveAll() = 0;

protected:
    ~IAnnots() = default;
};

} // namespace QV::XPS
